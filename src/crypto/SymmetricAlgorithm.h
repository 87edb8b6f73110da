// Ciphers. All work in place, and one object serves one thread at a time and one direction. Wrong
// sizes of keys, nonces and IVs throw EVlError; a forged message is an answer, not an exception.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "crypto/Algorithms.h"
#include "crypto/CipherContext.h"
#include "foundation/Bytes.h"

namespace vornask {

// Made by CipherFactory. Chaining and key stream go on from call to call: a message may come in
// pieces of whole blocks. Nothing is padded. Only the last piece may end in a partial block: CBC
// masks it with the encryption of the ciphertext block before it (or of the IV), as stored users
// need it; ECB refuses it.
class TSymmetricAlgorithm {
 public:
  virtual ~TSymmetricAlgorithm() = default;
  virtual std::size_t GetBlockSize() const = 0;  // 1 for a stream cipher
  virtual void SetIV(TByteView iv) = 0;          // for another message
  virtual void Encrypt(std::span<std::uint8_t> data) = 0;
  virtual void Decrypt(std::span<std::uint8_t> data) = 0;
};

// AES-GCM and ChaCha20-Poly1305: one key, and 12 bytes of nonce that never come twice under it.
class TAeadCipher {
 public:
  static constexpr std::size_t kNonceSize = 12, kTagSize = 16;

  TAeadCipher(TCipherKind cipher, TByteView key);
  void Seal(TByteView nonce, TByteView additionalData, std::span<std::uint8_t> data,
            std::span<std::uint8_t, kTagSize> tag);
  // False for a forged message, whose data is then wiped.
  [[nodiscard]] bool Open(TByteView nonce, TByteView additionalData, std::span<std::uint8_t> data,
                          TByteView tag);

 private:
  void Start(TByteView nonce, TByteView additionalData, bool seal);

  TCipherContext context_;
};

// The CBC suites of TLS 1.0 to 1.2: MAC, padding, encryption. Opening takes the same time whatever
// is wrong with a record's padding or MAC.
class TCBCRecordCipher {
 public:
  // AES, TripleDES or DES; `version` as on the wire. From TLS 1.1 on each record has an IV of its
  // own and `iv` may be empty.
  TCBCRecordCipher(TCipherKind cipher, TVlHashAlgorithm mac, std::uint16_t version, TByteView key,
                   TByteView macKey, TByteView iv);
  // `covered`: sequence number, type and version; the length, which the MAC covers too, is added
  // here. Answers the length of the record, which is at most GetOverhead() longer than the text.
  std::size_t Seal(TByteView covered, TByteView text, std::span<std::uint8_t> target);
  // The text within the record; nothing when it is forged.
  [[nodiscard]] std::optional<std::span<std::uint8_t>> Open(TByteView covered,
                                                            std::span<std::uint8_t> record);
  std::size_t GetOverhead() const;

 private:
  TCipherContext sealer_, opener_;
  TMacContext mac_;  // with its key, for each record's copy
  std::size_t blockSize_, ivSize_, macSize_;
};

}  // namespace vornask
