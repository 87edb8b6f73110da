// The key derivation of TLS 1.3: HKDF (RFC 5869) with the labels of RFC 8446, 7.1.
#pragma once

#include <cstddef>
#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/KeyDerivation.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

class THkdf {
 public:
  explicit THkdf(TVlHashAlgorithm hash) : hash_(hash) {}

  std::size_t GetHashSize() const;
  TBytes Hash(TByteView data) const;
  TSecretBytes Hmac(TByteView key, TByteView data) const;

  TSecretBytes HkdfExtract(TByteView salt, TByteView keyingMaterial) const {
    return ExtractKey(hash_, salt, keyingMaterial);
  }
  TSecretBytes HkdfExpandLabel(TByteView secret, std::string_view label, TByteView context,
                               std::size_t length) const;
  // `transcriptHash` is the digest of the messages so far.
  TSecretBytes DeriveSecret(TByteView secret, std::string_view label,
                            TByteView transcriptHash) const {
    return HkdfExpandLabel(secret, label, transcriptHash, GetHashSize());
  }

 private:
  TVlHashAlgorithm hash_;
};

}  // namespace vornask
