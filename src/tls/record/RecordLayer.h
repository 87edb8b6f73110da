// The record protocol: cuts what is sent into records, finds the records in what arrives, and
// protects both. It knows neither handshakes nor alerts.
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
#include <utility>

#include "foundation/Bytes.h"
#include "tls/record/RecordProtection.h"
#include "tls/record/WriteLock.h"

namespace vornask {

struct TReceivedRecord {
  TVlContentType Type;
  TByteView Text;  // until the next record is read
};

class TRecordLayer {
 public:
  using TSend = std::function<void(TByteView)>;

  explicit TRecordLayer(TSend send) : send_(std::move(send)) {}

  // The version in the headers of plain records: the one that was agreed on, or is assumed.
  void SetProtocol(TVlSSLProtocol protocol);

  // Writing.
  TWriteLock& GetWriteLock() { return writeLock_; }
  void SetLocalKeys(const TRecordKeys& keys);
  // As many records as it takes, and an empty one for no data. They leave with the next Flush, or
  // earlier when they are many. A ChangeCipherSpec is never protected in TLS 1.3.
  void Queue(TVlContentType type, TByteView data);
  void Flush();
  void SetMaxSentLength(std::size_t length);  // of a record's text, as the peer wants it
  std::uint64_t GetSentRecords() const { return local_ ? local_->GetSequence() : 0; }

  // Reading: fill the beginning of GetSpace from the transport, say how much came, and read records
  // until there is none. A record that breaks the protocol throws the alert to send.
  std::span<std::uint8_t> GetSpace();
  void AddReceived(std::size_t count) { incomingEnd_ += count; }
  std::optional<TReceivedRecord> ReadRecord();
  void SetRemoteKeys(const TRecordKeys& keys);
  // As we announced it. It counts for protected records only (RFC 8449, 4).
  void SetMaxReceivedLength(std::size_t length) { maxReceived_ = length; }
  std::uint64_t GetReceivedRecords() const { return remote_ ? remote_->GetSequence() : 0; }
  // RFC 8446, 4.2.10: a client may send data that we can't read before it knows our answer. So much
  // of it is passed over, up to the first record that can be read.
  void SkipEarlyData(std::size_t limit) { earlyDataLeft_ = limit; }
  // False: what follows a record stays in the transport until the record is read.
  void SetReadsAhead(bool value) { readsAhead_ = value; }

 private:
  std::size_t CheckHeader(TByteView header) const;
  std::span<std::uint8_t> TakeRecord();
  bool IsPlain(TByteView record) const;
  void ReserveOutgoing(std::size_t size);
  bool TrySkip(TByteView record, bool isReadable);
  std::span<std::uint8_t> GetReceived() const {
    return {incoming_.get() + incomingBegin_, incomingEnd_ - incomingBegin_};
  }
  std::size_t GetMaxReceived() const { return remote_ ? maxReceived_ : MaxRecordText; }

  TSend send_;
  TWriteLock writeLock_;
  // Without keys all records are plain, and in TLS 1.3 some are even with them.
  std::unique_ptr<TRecordProtection> plain_ = TRecordProtection::Create({});
  const std::unique_ptr<TRecordProtection> plainRemote_ = TRecordProtection::Create({});
  std::unique_ptr<TRecordProtection> local_, remote_;
  std::optional<TVlSSLProtocol> localKeys_, remoteKeys_;  // which version they are for
  std::size_t maxSent_ = MaxRecordText, maxReceived_ = MaxRecordText;
  std::size_t earlyDataLeft_ = 0;
  bool readsAhead_ = true;
  // Memory that nobody fills in advance: most connections need little of it.
  std::unique_ptr<std::uint8_t[]> outgoing_, incoming_;
  std::size_t outgoingSize_ = 0, outgoingEnd_ = 0, incomingBegin_ = 0, incomingEnd_ = 0;
};

}  // namespace vornask
