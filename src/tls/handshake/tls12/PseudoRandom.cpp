/*
 * Turns a secret and a seed into as many bytes as are asked for. GetBytes cuts them out of blocks
 * that NextBlock of the derived class makes, and each call moves the stream on, so the order of
 * requests decides what each one gets. The TLS streams draw on TExpansionDeriveBytes, which chains
 * HMACs; the SSL 3.0 one hashes with growing salts of letters.
 */
#include "tls/handshake/tls12/PseudoRandom.h"

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "foundation/VlErrors.h"

namespace vornask {

namespace {

TSecretBytes JoinSecrets(TByteView first, TByteView second) {
  TSecretBytes bytes;
  bytes.reserve(first.size() + second.size());
  bytes.insert(bytes.end(), first.begin(), first.end());
  bytes.insert(bytes.end(), second.begin(), second.end());
  return bytes;
}

TSecretBytes ToSecret(const TBytes& bytes) { return {bytes.begin(), bytes.end()}; }

// With an odd length the byte in the middle belongs to both halves.
std::size_t HalfSize(TByteView secret) { return (secret.size() + 1) / 2; }

}  // namespace

TSecretBytes TPseudoRandomDeriveBytes::GetBytes(std::size_t count) {
  TSecretBytes result;
  result.reserve(count);
  while (result.size() < count) {
    // True at the very start too, when both are 0. What is left of a block serves the next call:
    // with blocks of 32, a request for 48 ends at byte 16 of the second.
    if (position_ == block_.size()) {
      block_ = NextBlock();
      position_ = 0;
    }
    const std::size_t part = std::min(count - result.size(), block_.size() - position_);
    const auto begin = block_.begin() + static_cast<std::ptrdiff_t>(position_);
    result.insert(result.end(), begin, begin + static_cast<std::ptrdiff_t>(part));
    position_ += part;
  }
  return result;
}

TExpansionDeriveBytes::TExpansionDeriveBytes(TVlHashAlgorithm hash, TByteView secret,
                                             TByteView seed)
    : hmac_(CipherFactory::CreateHMAC(hash, secret)), seed_(seed.begin(), seed.end()), a_(seed_) {}

TSecretBytes TExpansionDeriveBytes::NextBlock() {
  // a_ starts as the seed, so the first step gives A(1). It must move on before it is hashed with
  // the seed.
  a_ = ToSecret(hmac_->ComputeHash(a_));
  hmac_->TransformBlock(a_);
  return ToSecret(hmac_->TransformFinalBlock(seed_));
}

// A secret of 48 bytes gives two halves of 24; one of 5 gives its first 3 and its last 3.
TPseudoRandomDeriveBytes1::TPseudoRandomDeriveBytes1(TByteView secret, std::string_view label,
                                                     TByteView seed)
    : md5_(TVlHashAlgorithm::haMD5, secret.first(HalfSize(secret)),
           JoinSecrets(AsBytes(label), seed)),
      sha1_(TVlHashAlgorithm::haSHA1, secret.last(HalfSize(secret)),
            JoinSecrets(AsBytes(label), seed)) {}

TSecretBytes TPseudoRandomDeriveBytes1::NextBlock() {
  // Five MD5 digests of 16 bytes or four SHA-1 digests of 20.
  constexpr std::size_t kBlockSize = 80;  // whole blocks of both
  TSecretBytes block = md5_.GetBytes(kBlockSize);
  const TSecretBytes other = sha1_.GetBytes(kBlockSize);
  std::transform(block.begin(), block.end(), other.begin(), block.begin(), std::bit_xor<>());
  return block;
}

TPseudoRandomDeriveBytes12::TPseudoRandomDeriveBytes12(TVlHashAlgorithm suiteHash, TByteView secret,
                                                       std::string_view label, TByteView seed)
    : expansion_(
          suiteHash == TVlHashAlgorithm::haSHA2_384 ? suiteHash : TVlHashAlgorithm::haSHA2_256,
          secret, JoinSecrets(AsBytes(label), seed)) {}

// This needn't be a multiple of the digest: expansion_ keeps the rest of a SHA-256 block for the
// next call.
TSecretBytes TPseudoRandomDeriveBytes12::NextBlock() { return expansion_.GetBytes(48); }

TSsl3DeriveBytes::TSsl3DeriveBytes(TByteView secret, TByteView seed)
    : secret_(secret.begin(), secret.end()),
      seed_(seed.begin(), seed.end()),
      md5_(CipherFactory::CreateHash(TVlHashAlgorithm::haMD5)),
      sha1_(CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1)) {}

TSecretBytes TSsl3DeriveBytes::NextBlock() {
  // The letters end at Z, after 26 blocks of 16 bytes: 416 bytes are the most that one stream
  // gives.
  if (count_ == 26) throw EVlError(TVlErrorCode::seSsl3PseudoRandomError);
  const TBytes salt(count_ + 1, static_cast<std::uint8_t>('A' + count_));
  ++count_;
  sha1_->TransformBlock(salt);
  sha1_->TransformBlock(secret_);
  const TSecretBytes inner = ToSecret(sha1_->TransformFinalBlock(seed_));
  md5_->TransformBlock(secret_);
  return ToSecret(md5_->TransformFinalBlock(inner));
}

}  // namespace vornask
