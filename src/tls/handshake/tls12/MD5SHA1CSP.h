// MD5 and SHA-1 side by side: the digest of the transcript up to TLS 1.1, 36 bytes long.
#pragma once

#include <memory>

#include "crypto/HashAlgorithm.h"
#include "crypto/Secret.h"

namespace vornask {

class TMD5SHA1CryptoServiceProvider : public THashAlgorithm {
 public:
  TMD5SHA1CryptoServiceProvider();

  // With a master secret it ends as SSL 3.0 wants it (RFC 6101, 5.6.8):
  // hash(secret + pad 2 + hash(data + secret + pad 1)).
  void SetMasterSecret(TByteView secret) { masterSecret_.assign(secret.begin(), secret.end()); }

  std::size_t GetHashSize() const override { return md5_->GetHashSize() + sha1_->GetHashSize(); }
  void Initialize() override;
  void TransformBlock(TByteView data) override;
  TBytes TransformFinalBlock(TByteView data) override;
  std::unique_ptr<THashAlgorithm> Clone() const override;

 private:
  std::unique_ptr<THashAlgorithm> md5_, sha1_;
  TSecretBytes masterSecret_;
};

}  // namespace vornask
