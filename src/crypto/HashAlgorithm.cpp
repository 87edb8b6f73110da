/*
 * Gives the digests of libcrypto, MD2 and MD4 one interface, and builds HMAC on top of it.
 * CipherFactory picks the class; callers then feed blocks and finish, after which the object is
 * back at its start. Clone copies the running state, and HMAC depends on that: it keeps two
 * digests that have absorbed the key and works on clones of them.
 */
#include "crypto/HashAlgorithm.h"

#include <openssl/evp.h>

#include "crypto/CipherFactory.h"
#include "crypto/LibCrypto.h"
#include "crypto/Md2.h"
#include "crypto/OldAlgorithms.h"
#include "crypto/StateDigest.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using TDigestContext = std::unique_ptr<EVP_MD_CTX, TFreedBy<EVP_MD_CTX_free>>;

class TLibCryptoDigest : public THashAlgorithm {
 public:
  explicit TLibCryptoDigest(const EVP_MD* digest) : digest_(digest) { Initialize(); }
  // The new context is made by the member's initializer; the copy then brings over the state in
  // the middle of a message.
  TLibCryptoDigest(const TLibCryptoDigest& other) : digest_(other.digest_) {
    CheckLibCrypto(EVP_MD_CTX_copy_ex(context_.get(), other.context_.get()));
  }

  std::size_t GetHashSize() const override {
    return static_cast<std::size_t>(EVP_MD_get_size(digest_));
  }
  void Initialize() override {
    CheckLibCrypto(EVP_DigestInit_ex2(context_.get(), digest_, nullptr));
  }
  void TransformBlock(TByteView data) override {
    CheckLibCrypto(EVP_DigestUpdate(context_.get(), data.data(), data.size()));
  }
  TBytes TransformFinalBlock(TByteView data) override {
    TransformBlock(data);
    TBytes digest(GetHashSize());
    CheckLibCrypto(EVP_DigestFinal_ex(context_.get(), digest.data(), nullptr));
    // A finished context takes no more data until it is initialized again.
    Initialize();
    return digest;
  }
  std::unique_ptr<THashAlgorithm> Clone() const override {
    return std::make_unique<TLibCryptoDigest>(*this);
  }

 private:
  // Not owned: the digests come from statics that are kept until the process ends, so copies can
  // share the pointer.
  const EVP_MD* digest_;
  TDigestContext context_{EVP_MD_CTX_new()};
};

// RFC 2104. The two halves of the key are absorbed once; each message starts from copies of them.
class THMAC : public THashAlgorithm {
 public:
  THMAC(TVlHashAlgorithm hash, TByteView key)
      : inner_(CipherFactory::CreateHash(hash)), outer_(inner_->Clone()) {
    TSecretBytes block(key.begin(), key.end());
    // A key of exactly one block is used as it is. With SHA-256, a key of 65 bytes is replaced by
    // its digest of 32, and the resize below fills up with zeros to 64. ComputeHash leaves
    // `inner_` fresh for the padded key.
    if (key.size() > BlockSize(hash)) {
      const TBytes digest = inner_->ComputeHash(key);
      block.assign(digest.begin(), digest.end());
    }
    block.resize(BlockSize(hash));
    for (std::uint8_t& byte : block) byte ^= 0x36;
    inner_->TransformBlock(block);
    // Undoes the first mask and puts on the second in one step, so the plain key needn't be kept.
    for (std::uint8_t& byte : block) byte ^= 0x36 ^ 0x5C;
    outer_->TransformBlock(block);
    Initialize();
  }
  THMAC(const THMAC& other)
      : inner_(other.inner_->Clone()),
        outer_(other.outer_->Clone()),
        message_(other.message_->Clone()) {}

  std::size_t GetHashSize() const override { return inner_->GetHashSize(); }
  // `inner_` itself is never fed after the constructor; it is the keyed start for each message.
  void Initialize() override { message_ = inner_->Clone(); }
  void TransformBlock(TByteView data) override { message_->TransformBlock(data); }
  TBytes TransformFinalBlock(TByteView data) override {
    const TBytes digest = message_->TransformFinalBlock(data);
    Initialize();
    // Finishing resets a digest to its unkeyed start, so `outer_` is cloned and the clone is
    // finished.
    return outer_->Clone()->TransformFinalBlock(digest);
  }
  std::unique_ptr<THashAlgorithm> Clone() const override { return std::make_unique<THMAC>(*this); }

 private:
  // The block size of the digest, not its output size. A new hash with blocks other than 64 bytes
  // needs a case here, or its MACs come out wrong.
  static std::size_t BlockSize(TVlHashAlgorithm hash) {
    switch (hash) {
      case TVlHashAlgorithm::haMD2:
        return 16;
      case TVlHashAlgorithm::haSHA2_384:
      case TVlHashAlgorithm::haSHA2_512:
        return 128;
      default:
        return 64;
    }
  }

  // The order counts: the constructor makes `outer_` by cloning `inner_`, which must exist by
  // then.
  std::unique_ptr<THashAlgorithm> inner_, outer_, message_;
};

}  // namespace

// Starting anew drops whatever was fed before and not finished. An HMAC keeps its key.
TBytes THashAlgorithm::ComputeHash(TByteView data) {
  Initialize();
  return TransformFinalBlock(data);
}

std::unique_ptr<THashAlgorithm> CipherFactory::CreateHash(TVlHashAlgorithm hash) {
  if (hash == TVlHashAlgorithm::haMD2) return std::make_unique<TStateDigest<TMd2>>();
  if (hash == TVlHashAlgorithm::haMD4) return CreateMd4();
  return std::make_unique<TLibCryptoDigest>(LibCryptoDigest(hash));
}

std::unique_ptr<THashAlgorithm> CipherFactory::CreateSHA512_256() {
  // Fetched by name, because the table behind LibCryptoDigest has no entry for it.
  static const EVP_MD* const digest = EVP_MD_fetch(LibCryptoContext(), "SHA512-256", nullptr);
  CheckLibCrypto(digest != nullptr);
  return std::make_unique<TLibCryptoDigest>(digest);
}

std::unique_ptr<THashAlgorithm> CipherFactory::CreateHMAC(TVlHashAlgorithm hash, TByteView key) {
  return std::make_unique<THMAC>(hash, key);
}

}  // namespace vornask
