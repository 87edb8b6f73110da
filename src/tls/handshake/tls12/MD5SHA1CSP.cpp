/*
 * Feeds the same data to MD5 and SHA-1 and joins the digests, MD5's 16 bytes first and SHA-1's 20
 * after them. Without a master secret the digests are plain; once one is set, TransformFinalBlock
 * ends both through FinishSsl3.
 */
#include "tls/handshake/tls12/MD5SHA1CSP.h"

#include "crypto/CipherFactory.h"
#include "tls/record/Ssl3RecordMac.h"

namespace vornask {

namespace {

// Needs the data to be in the hash already. The same object then makes the outer hash, which
// relies on TransformFinalBlock leaving it ready for a new text.
TBytes FinishSsl3(THashAlgorithm& hash, TVlHashAlgorithm algorithm, TByteView masterSecret) {
  hash.TransformBlock(masterSecret);
  const TBytes inner = hash.TransformFinalBlock(Ssl3Pad(algorithm, kSsl3Pad1));
  hash.TransformBlock(masterSecret);
  hash.TransformBlock(Ssl3Pad(algorithm, kSsl3Pad2));
  return hash.TransformFinalBlock(inner);
}

}  // namespace

TMD5SHA1CryptoServiceProvider::TMD5SHA1CryptoServiceProvider()
    : md5_(CipherFactory::CreateHash(TVlHashAlgorithm::haMD5)),
      sha1_(CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1)) {}

void TMD5SHA1CryptoServiceProvider::Initialize() {
  md5_->Initialize();
  sha1_->Initialize();
}

void TMD5SHA1CryptoServiceProvider::TransformBlock(TByteView data) {
  md5_->TransformBlock(data);
  sha1_->TransformBlock(data);
}

TBytes TMD5SHA1CryptoServiceProvider::TransformFinalBlock(TByteView data) {
  TransformBlock(data);
  TBytes digest, sha1;
  if (masterSecret_.empty()) {
    digest = md5_->TransformFinalBlock({});
    sha1 = sha1_->TransformFinalBlock({});
  } else {
    digest = FinishSsl3(*md5_, TVlHashAlgorithm::haMD5, masterSecret_);
    sha1 = FinishSsl3(*sha1_, TVlHashAlgorithm::haSHA1, masterSecret_);
  }
  digest.insert(digest.end(), sha1.begin(), sha1.end());
  return digest;
}

std::unique_ptr<THashAlgorithm> TMD5SHA1CryptoServiceProvider::Clone() const {
  auto copy = std::make_unique<TMD5SHA1CryptoServiceProvider>();
  copy->md5_ = md5_->Clone();
  copy->sha1_ = sha1_->Clone();
  // The secret goes along, or the copy would end with plain digests.
  copy->masterSecret_ = masterSecret_;
  return copy;
}

}  // namespace vornask
