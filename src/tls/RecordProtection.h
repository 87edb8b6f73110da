// The keys of one direction, with their sequence number.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "tls/VlSSLTypes.h"

namespace vornask {

struct TRecordKeys {  // what a key schedule yields, and what published traces show
  TVlSSLProtocol Protocol;
  TVlSSLCipherAlgorithm CipherAlgorithm;  // caNone: plain records
  TSecretBytes MacKey, Key, IV;
};
class TRecordProtection {  // none, stream, CBC, AEAD of TLS 1.2, AEAD of TLS 1.3
 public:
  static std::unique_ptr<TRecordProtection> Create(const TRecordKeys& keys, bool forWriting);
  virtual ~TRecordProtection() = default;
  virtual std::size_t GetOverhead() const = 0;  // the most that a record grows
  // Writes the whole record, header included, and answers its length.
  virtual std::size_t Protect(TVlContentType type, TByteView text,
                              std::span<std::uint8_t> target) = 0;
  // The text, in place, and its true type; nothing when the record is forged, whatever is wrong
  // with it.
  virtual std::optional<TByteView> Unprotect(TVlContentType& type,
                                             std::span<std::uint8_t> record) = 0;
};

}  // namespace vornask
