/*
 * Tests the key agreement of named groups and of finite-field groups given by prime and generator.
 * Two ends exchange public values and must reach the same secret. Peer values that would make the
 * secret predictable, and unusable group parameters, must raise an alert error.
 */
#include <gtest/gtest.h>

#include "pubkey/BigInteger.h"
#include "tls/handshake/KeyAgreement.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {
namespace {

using enum TVlKExNamedGroupType;

void ExpectRefused(const TKeyAgreement& agreement, const TBytes& value, const char* what) {
  try {
    agreement.Agree(value);
    ADD_FAILURE() << what << " was accepted";
  } catch (const EVlAlertError& error) {
    EXPECT_EQ(error.Alert, TVlAlertDescription::adIllegalParameter) << what;
  }
}

TEST(KeyAgreement, GivesBothEndsTheSameSecret) {
  // Relies on the groups being numbered without gaps from 0; those behind kex_ffDHE3072 are not
  // run here.
  for (int i = 0; i <= static_cast<int>(kex_ffDHE3072); ++i) {
    const auto group = static_cast<TVlKExNamedGroupType>(i);
    const auto a = TKeyAgreement::Create(group), b = TKeyAgreement::Create(group);
    const TSecretBytes secret = a->Agree(b->GetPublicValue());
    EXPECT_EQ(secret, b->Agree(a->GetPublicValue())) << i;
    // The size is fixed for each group, so leading zeros of a secret must be kept.
    EXPECT_EQ(secret.size(), GetNamedGroupParams(group).Size) << i;
  }
}

TEST(KeyAgreement, RefusesValuesThatGiveTheSecretAway) {
  const auto x25519 = TKeyAgreement::Create(kex_x25519);
  // With 32 zero bytes the shared secret would be zero whatever the private key is.
  ExpectRefused(*x25519, TBytes(32), "an element of small order");
  ExpectRefused(*x25519, TBytes(31, 9), "a short value");

  const auto curve = TKeyAgreement::Create(kex_secp256r1);
  TBytes point = TKeyAgreement::Create(kex_secp256r1)->GetPublicValue();
  // Changes the lowest bit of y while x stays the same.
  point.back() ^= 1;
  ExpectRefused(*curve, point, "a point off the curve");
  ExpectRefused(*curve, {0}, "the point at infinity");

  const auto prime = TKeyAgreement::Create(kex_ffDHE2048);
  // The valid values run from 2 to p - 2, as 1 and p - 1 have only 1 and p - 1 as powers. The
  // prime is odd, so lowering its last byte needs no borrow.
  TBytes p = GetFFDHEPrime(kex_ffDHE2048);
  ExpectRefused(*prime, {}, "nothing");
  ExpectRefused(*prime, {1}, "1");
  ExpectRefused(*prime, p, "p");
  --p.back();
  ExpectRefused(*prime, p, "p - 1");
}

TEST(KeyAgreement, RefusesGroupsThatAreNone) {
  EXPECT_THROW(TKeyAgreement::Create(TBytes{0x80, 0x00}, TBytes{2}), EVlAlertError);  // even
  EXPECT_THROW(TKeyAgreement::Create(TBytes(2049, 0xFF), TBytes{2}), EVlAlertError);  // huge
  // With 1 as generator every public value would be 1.
  EXPECT_THROW(TKeyAgreement::Create(TBytes{0xFF, 0x01}, TBytes{1}), EVlAlertError);
  EXPECT_THROW(TKeyAgreement::Create(TBytes{}, TBytes{2}), EVlAlertError);
}

}  // namespace
}  // namespace vornask
