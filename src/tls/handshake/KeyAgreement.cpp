/*
 * Creates a fresh key pair for a curve, a named prime group or a prime that the server describes,
 * and computes the shared secret from the peer's public value. The Create methods choose the
 * class; each object makes its private part in its constructor and uses it for both GetPublicValue
 * and Agree. Values that can't be used end in illegal_parameter.
 */
#include "tls/handshake/KeyAgreement.h"

#include <utility>

#include "pubkey/BigInteger.h"
#include "pubkey/VlKey.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {
namespace {

[[noreturn]] void RaiseIllegalValue() {
  SendAlert(TVlAlertDescription::adIllegalParameter, TVlErrorCode::seIllegalKeyShareParameters);
}

class TCurveAgreement final : public TKeyAgreement {
 public:
  explicit TCurveAgreement(TVlECName curve) : curve_(curve), key_(TVlKey::GenerateEC(curve)) {}

  TBytes GetPublicValue() const override { return key_.GetPublicPoint(); }

  TSecretBytes Agree(TByteView peerValue) const override {
    // Import and agreement share one handler, so a malformed point and a failed computation end in
    // the same alert.
    try {
      return key_.Agree(TVlKey::ImportECPublicKey(curve_, peerValue));
    } catch (const EVlError&) {
      RaiseIllegalValue();
    }
  }

 private:
  TVlECName curve_;
  TVlKey key_;
};

class TPrimeAgreement final : public TKeyAgreement {
 public:
  TPrimeAgreement(TByteView prime, const TBigInteger& generator)
      : prime_(TBigInteger::CreateFromBytes(prime)) {
    // Twice the strength of the largest groups (RFC 7919, 5.2): more would only take longer.
    TSecretBytes random(64);
    TVlRandom::Random(random);
    // Sets the top bit, so the exponent has its full 512 bits whatever was drawn.
    random[0] |= 0x80;
    exponent_ = TBigInteger::CreateFromBytes(random);
    publicValue_ = TBigInteger::ModPow(generator, exponent_, prime_);
  }

  TBytes GetPublicValue() const override {
    // Padded with leading zeros to the prime's length, since a result can happen to be shorter.
    const TSecretBytes value = publicValue_.ToBytesPadded(GetSize());
    return {value.begin(), value.end()};
  }

  TSecretBytes Agree(TByteView peerValue) const override {
    // For p = 23 the values 2 to 21 pass: 0 and 1 have fewer than two bits, and 22 is p - 1.
    const TBigInteger value = TBigInteger::CreateFromBytes(peerValue);
    // 0, 1 and p - 1 would leave but one or two possible secrets.
    if (value.BitCount() < 2 || value >= GetPrimeMinusOne()) RaiseIllegalValue();
    return TBigInteger::ModPow(value, exponent_, prime_).ToBytesPadded(GetSize());
  }

 private:
  std::size_t GetSize() const { return prime_.ToBytes().size(); }
  TBigInteger GetPrimeMinusOne() const {
    TSecretBytes bytes = prime_.ToBytes();
    // Clearing the lowest bit of an odd number subtracts one without a borrow: 0x17 becomes 0x16.
    // Both ways to create a group must therefore supply an odd prime.
    bytes.back() &= 0xFE;  // primes are odd
    return TBigInteger::CreateFromBytes(bytes);
  }

  TBigInteger prime_, exponent_, publicValue_;
};

}  // namespace

std::unique_ptr<TKeyAgreement> TKeyAgreement::Create(TVlKExNamedGroupType group) {
  if (IsFiniteFieldGroup(group))
    return std::make_unique<TPrimeAgreement>(GetFFDHEPrime(group), TBigInteger(2));
  return std::make_unique<TCurveAgreement>(NamedGroupToECName(group));
}

std::unique_ptr<TKeyAgreement> TKeyAgreement::Create(TByteView prime, TByteView generator) {
  const TBigInteger p = TBigInteger::CreateFromBytes(prime);
  const TBigInteger g = TBigInteger::CreateFromBytes(generator);
  constexpr int kMaxBits = 16384;  // more would keep us busy for seconds
  // The test for an empty prime comes first, as back() needs a byte. The generator has to lie
  // between 2 and p - 1, which also rules out p = 1.
  if (prime.empty() || prime.back() % 2 == 0 || p.BitCount() > kMaxBits || g.BitCount() < 2 ||
      g >= p)
    RaiseIllegalValue();
  return std::make_unique<TPrimeAgreement>(prime, g);
}

}  // namespace vornask
