// The record protocol: cuts what is sent into records, joins what arrives to records, and protects
// both. It knows neither handshakes nor alerts.
//
// Only the thread that reads the session calls the operations for reading. Those for writing may be
// called from any thread: each holds the write lock, and who needs several in one piece takes it
// for them all.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>

#include "foundation/Bytes.h"
#include "tls/record/RecordProtection.h"

namespace vornask {

struct TReceivedRecord {
  TVlContentType Type;
  TByteView Text;  // until the next record is read
};

class TRecordLayer {
 public:
  using TSend = std::function<void(TByteView)>;

  explicit TRecordLayer(TSend send);

  // For plain records, and as the version in the headers of all: the version that was agreed on.
  void SetProtocol(TVlSSLProtocol protocol);

  // Writing. What is queued leaves with the next Flush, or earlier when it is much.
  std::recursive_timed_mutex& GetWriteLock() { return writeLock_; }
  void SetLocalKeys(const TRecordKeys& keys);
  void Queue(TVlContentType type, TByteView data);  // at least one record, an empty one for no data
  void Flush();
  void SetMaxSentLength(std::size_t length);  // of a record's text, as the peer wants it
  std::uint64_t GetSentRecords() const;       // under these keys

  // Reading: take the space, fill its beginning from the transport, report how much came, and read
  // records until there is none.
  std::span<std::uint8_t> GetSpace();
  void AddReceived(std::size_t count);
  std::optional<TReceivedRecord> ReadRecord();
  void SetRemoteKeys(const TRecordKeys& keys);
  void SetMaxReceivedLength(std::size_t length);  // as we have announced it
  std::uint64_t GetReceivedRecords() const;       // under these keys
  bool HasReceivedBytes() const;                  // a part of a record, or whole ones

 private:
  void CheckHeader(TByteView header) const;
  void Append(TVlContentType type, TByteView text);

  TSend send_;
  std::recursive_timed_mutex writeLock_;
  std::unique_ptr<TRecordProtection> local_, remote_;
  TVlSSLProtocol protocol_ = {};
  bool localIsPlain_ = true, remoteIsPlain_ = true;
  std::size_t maxSent_ = MaxRecordText, maxReceived_ = MaxRecordText;
  TBytes outgoing_, incoming_;
  std::size_t outgoingEnd_ = 0, incomingBegin_ = 0, incomingEnd_ = 0;
};

}  // namespace vornask
