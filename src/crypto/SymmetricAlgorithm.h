//  In place; chaining and key stream go on from call to call. CBC masks a last partial block
// with the encryption of the ciphertext block before it (or of the IV): stored users end in one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "crypto/Algorithms.h"
#include "foundation/Bytes.h"

namespace vornask {

class TSymmetricAlgorithm {
 public:
  virtual ~TSymmetricAlgorithm() = default;
  virtual std::size_t GetBlockSize() const = 0;
  virtual void SetIV(TByteView iv) = 0;
  virtual void Encrypt(std::span<std::uint8_t> data) = 0;
  virtual void Decrypt(std::span<std::uint8_t> data) = 0;
};
class TAeadCipher {  // AES-GCM and ChaCha20-Poly1305: one key, a nonce for each call, data in place
 public:
  TAeadCipher(TCipherKind cipher, TByteView key);
  void Seal(TByteView nonce, TByteView additionalData, std::span<std::uint8_t> data,
            std::span<std::uint8_t, 16> tag);
  [[nodiscard]] bool Open(TByteView nonce, TByteView additionalData, std::span<std::uint8_t> data,
                          TByteView tag);
};
class TCBCRecordCipher {  // TLS 1.0 to 1.2, MAC then CBC: whole records in constant time, by
                          // libcrypto's own means
 public:
  TCBCRecordCipher(TCipherKind cipher, TVlHashAlgorithm mac, std::uint16_t version, TByteView key,
                   TByteView macKey, TByteView iv);
  // `covered`: sequence number, type and version; the length, which the MAC covers too, is added
  // here.
  std::size_t Seal(TByteView covered, TByteView text, std::span<std::uint8_t> target);
  [[nodiscard]] std::optional<std::span<std::uint8_t>> Open(TByteView covered,
                                                            std::span<std::uint8_t> record);
};

}  // namespace vornask
