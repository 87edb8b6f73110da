// The MAC of SSL 3.0 (RFC 6101, 5.2.3.1), which came before HMAC:
// hash(secret + pad 2 + hash(secret + pad 1 + data)).
#pragma once

#include <memory>

#include "crypto/Algorithms.h"
#include "crypto/HashAlgorithm.h"
#include "crypto/Secret.h"

namespace vornask {

// 48 bytes with MD5, 40 with SHA-1: what fills the digest's first block behind the secret.
TBytes Ssl3Pad(TVlHashAlgorithm hash, std::uint8_t value);
constexpr std::uint8_t kSsl3Pad1 = 0x36, kSsl3Pad2 = 0x5C;

class TSsl3RecordMAC : public THashAlgorithm {
 public:
  TSsl3RecordMAC(TVlHashAlgorithm hash, TByteView secret);

  std::size_t GetHashSize() const override { return inner_->GetHashSize(); }
  void Initialize() override;
  void TransformBlock(TByteView data) override { inner_->TransformBlock(data); }
  TBytes TransformFinalBlock(TByteView data) override;
  std::unique_ptr<THashAlgorithm> Clone() const override;

 private:
  TSsl3RecordMAC(const TSsl3RecordMAC& other);

  TVlHashAlgorithm hash_;
  TSecretBytes secret_;
  std::unique_ptr<THashAlgorithm> inner_;
};

}  // namespace vornask
