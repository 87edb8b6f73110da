// The protection of one direction: its keys, and the number of the next record.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "tls/types/CipherSuites.h"

namespace vornask {

// What a key schedule yields, and what published traces show.
struct TRecordKeys {
  TVlSSLProtocol Protocol = {};
  TVlSSLCipherAlgorithm CipherAlgorithm = TVlSSLCipherAlgorithm::caNone;  // caNone: plain records
  TSecretBytes MacKey = {}, Key = {}, IV = {};
};

constexpr std::size_t RecordHeaderSize = 5;
constexpr std::size_t MaxRecordText = 16384;         // RFC 8446, 5.1
constexpr std::size_t MaxRecordOverhead = 5 + 2048;  // the header, and what older versions allow

class TRecordProtection {
 public:
  static std::unique_ptr<TRecordProtection> Create(const TRecordKeys& keys);
  virtual ~TRecordProtection() = default;

  // Writes the whole record, header included, and answers its length, which exceeds the text's by
  // MaxRecordOverhead at most.
  virtual std::size_t Protect(TVlContentType type, TByteView text,
                              std::span<std::uint8_t> target) = 0;
  // The text, in place, and its true type; nothing when the record is forged, whatever is wrong
  // with it.
  virtual std::optional<TByteView> Unprotect(TVlContentType& type,
                                             std::span<std::uint8_t> record) = 0;

  // How many records went through it.
  std::uint64_t GetSequence() const { return sequence_; }

 protected:
  std::uint64_t sequence_ = 0;
};

}  // namespace vornask
