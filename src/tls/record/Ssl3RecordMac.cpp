/*
 * Computes the nested hash with a single hash object, which between two MACs has already taken in
 * the secret and the first pad.
 */
#include "tls/record/Ssl3RecordMac.h"

#include "crypto/CipherFactory.h"
#include "foundation/VlErrors.h"

namespace vornask {

TBytes Ssl3Pad(TVlHashAlgorithm hash, std::uint8_t value) {
  return TBytes(hash == TVlHashAlgorithm::haMD5 ? 48 : 40, value);
}

TSsl3RecordMAC::TSsl3RecordMAC(TVlHashAlgorithm hash, TByteView secret)
    : hash_(hash), secret_(secret.begin(), secret.end()), inner_(CipherFactory::CreateHash(hash)) {
  if (secret.empty()) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  Initialize();
}

// The clone keeps the data taken in so far; Initialize would drop it.
TSsl3RecordMAC::TSsl3RecordMAC(const TSsl3RecordMAC& other)
    : hash_(other.hash_), secret_(other.secret_), inner_(other.inner_->Clone()) {}

void TSsl3RecordMAC::Initialize() {
  inner_->Initialize();
  inner_->TransformBlock(secret_);
  inner_->TransformBlock(Ssl3Pad(hash_, kSsl3Pad1));
}

TBytes TSsl3RecordMAC::TransformFinalBlock(TByteView data) {
  const TBytes digest = inner_->TransformFinalBlock(data);
  // Starts the outer hash without a reset, so it relies on the final block having left inner_
  // empty.
  inner_->TransformBlock(secret_);
  inner_->TransformBlock(Ssl3Pad(hash_, kSsl3Pad2));
  TBytes mac = inner_->TransformFinalBlock(digest);
  Initialize();
  return mac;
}

std::unique_ptr<THashAlgorithm> TSsl3RecordMAC::Clone() const {
  // The copy constructor is private, out of reach for std::make_unique.
  return std::unique_ptr<THashAlgorithm>(new TSsl3RecordMAC(*this));
}

}  // namespace vornask
