/*
 * Makes and checks Ed25519 signatures. TExpandedKey turns the private key into a scalar and a
 * prefix: the scalar gives the public key and enters the second half of a signature, and the
 * prefix gives the secret number behind the first half. Verification rebuilds that first half from
 * public values and compares.
 */
#include "crypto/CipherFactory.h"
#include "crypto/Curve25519.h"
#include "crypto/Edwards25519.h"
#include "crypto/Scalar25519.h"

namespace vornask {
namespace {

TSecretArray<64> Sha512(std::initializer_list<TByteView> parts) {
  const auto hash = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA2_512);
  for (const TByteView part : parts) hash->TransformBlock(part);
  TBytes digest = hash->TransformFinalBlock({});
  TSecretArray<64> result;
  std::copy(digest.begin(), digest.end(), result.begin());
  // The digest came in an ordinary buffer, and it may hold a key's scalar or a secret number.
  CleanseMemory(digest.data(), digest.size());
  return result;
}

// RFC 8032, 5.1.5: the scalar, and the prefix that goes into each signature's secret number.
struct TExpandedKey {
  explicit TExpandedKey(T32ByteView privateKey) : Bytes(Sha512({privateKey})) {
    // Makes the scalar a multiple of 8; the next line clears bit 255 and sets bit 254, so a last
    // byte of 0xFF becomes 0x7F. That keeps the scalar below 2^255, as MultiplyBase requires.
    Bytes[0] &= 248;
    Bytes[31] = (Bytes[31] & 63) | 64;
  }
  T32ByteView Scalar() const { return std::span(Bytes).first<32>(); }
  T32ByteView Prefix() const { return std::span(Bytes).last<32>(); }

  TSecretArray<64> Bytes;
};

}  // namespace

T32Bytes Ed25519PublicKey(T32ByteView privateKey) {
  return TEdwardsPoint::MultiplyBase(TExpandedKey(privateKey).Scalar()).Encode();
}

TEd25519Signature Ed25519Sign(TByteView message, T32ByteView privateKey) {
  const TExpandedKey key(privateKey);
  const T32Bytes publicKey = TEdwardsPoint::MultiplyBase(key.Scalar()).Encode();
  TSecretArray<32> number;
  // Derived from the prefix and the message instead of drawn at random: one number used for two
  // different messages would reveal the scalar.
  static_cast<T32Bytes&>(number) = ReduceScalar(Sha512({key.Prefix(), message}));
  const T32Bytes r = TEdwardsPoint::MultiplyBase(number).Encode();
  const T32Bytes k = ReduceScalar(Sha512({r, publicKey, message}));
  const T32Bytes s = MultiplyAddScalars(k, key.Scalar(), number);

  TEd25519Signature signature;
  std::copy(r.begin(), r.end(), signature.begin());
  std::copy(s.begin(), s.end(), signature.begin() + 32);
  return signature;
}

bool Ed25519Verify(TByteView message, TByteView signature, T32ByteView publicKey) {
  if (signature.size() != 64) return false;
  const auto r = signature.first<32>(), s = signature.last<32>();
  // "S in the range 0 <= s < L": otherwise anybody could make a second signature out of one.
  std::array<std::uint8_t, 64> wide{};
  std::copy(s.begin(), s.end(), wide.begin());
  // Reduction leaves s unchanged exactly when it is below L.
  if (!EqualSecrets(ReduceScalar(wide), s)) return false;
  const auto point = TEdwardsPoint::Decode(publicKey);
  if (!point) return false;
  const T32Bytes k = ReduceScalar(Sha512({r, publicKey, message}));
  // In a genuine signature s * B - k * A gives back the point of r, so r is compared as bytes and
  // never decoded.
  return EqualSecrets(TEdwardsPoint::MultiplyAddBase(k, -*point, s).Encode(), r);
}

}  // namespace vornask
