/*
 * Checks key agreement on X25519 and signatures with Ed25519 in two ways: against the examples of
 * RFC 7748 and RFC 8032, and against libcrypto with random keys. Ed25519 signatures are
 * deterministic, so they can be compared byte by byte and not just verified. Further tests change
 * a valid signature and expect Ed25519Verify to return false for each change. Keys and results
 * pass through hex in the fixed examples and stay raw in the comparison with libcrypto.
 */
#include <gtest/gtest.h>
#include <openssl/evp.h>

#include <algorithm>
#include <string>

#include "crypto/Curve25519.h"
#include "foundation/Hex.h"

namespace vornask {
namespace {

// The array starts as zeros, so no byte of the key is ever indeterminate.
T32Bytes Key(std::string_view hex) {
  T32Bytes key{};
  HexToBin(hex, key);
  return key;
}

TEST(X25519, YieldsTheSecretsOfRFC7748) {
  EXPECT_EQ(BytesToHex(X25519ScalarMult(
                Key("a546e36bf0527c9d3b16154b82465edd62144c0ac1fc5a18506a2244ba449ac4"),
                Key("e6db6867583030db3594c1a424b15f7c726624ec26b3353b10a903a6d0ab1c4c"))),
            "c3da55379de9c6908e94ea4df28d084f32eccf03491c71f754b4075577a28552");
  // The top bit of this u is set and doesn't count.
  EXPECT_EQ(BytesToHex(X25519ScalarMult(
                Key("4b66e9d4d1b4673c5ad22691957d6af5c11b6421e0ea01d42ca4169e7918ba0d"),
                Key("e5210f12786811d3f4b7959d0538ae2c31dbe7106fc03c3efc4cd549c715a493"))),
            "95cbde9476e8907d7aade45cb4b873f88b595a68799fa152e6f8f7647aac7957");

  // The iterated test of RFC 7748: scalar and u both start as 9, and each result becomes the next
  // scalar while the old scalar becomes the next u.
  T32Bytes scalar{9}, u{9};
  for (int round = 1; round <= 1000; ++round) {
    const T32Bytes result = X25519ScalarMult(scalar, u);
    // std::exchange hands the old scalar to u while storing the result, which needs no third
    // variable.
    u = std::exchange(scalar, result);
    // The RFC gives values after 1 and after 1000 rounds; the second is compared behind the loop.
    if (round > 1) continue;
    EXPECT_EQ(BytesToHex(result),
              "422c8e7a6227d7bca1350b3e2bb7279f7897b87bb6854b783c60e80311ae3079");
  }
  EXPECT_EQ(BytesToHex(scalar), "684cf59ba83309552800ef566f2f4d3c1c3887c49360e3875f2eb94d99532c51");
  // A u of zero yields a secret of zeros and no exception.
  EXPECT_EQ(X25519ScalarMult(scalar, T32Bytes{}), T32Bytes{});
}

// All fields are hex. A signature is 64 bytes: the encoded point R, then the number S with its
// lowest byte first.
constexpr struct {
  std::string_view PrivateKey, PublicKey, Message, Signature;
} kSignatures[] = {
    // RFC 8032, 7.1
    {"9d61b19deffd5a60ba844af492ec2cc44449c5697b326919703bac031cae7f60",
     "d75a980182b10ab7d54bfed3c964073a0ee172f3daa62325af021a68f707511a", "",
     "e5564300c360ac729086e2cc806e828a84877f1eb8e5d974d873e06522490155"
     "5fb8821590a33bacc61e39701cf9b46bd25bf5f0595bbe24655141438e7a100b"},
    {"4ccd089b28ff96da9db6c346ec114e0f5b8a319f35aba624da8cf6ed4fb8a6fb",
     "3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c", "72",
     "92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da"
     "085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00"},
    {"c5aa8df43f9f837bedb7442f31dcb7b166d38535076f094b85ce3a2e0b4458f7",
     "fc51cd8e6218a1a38da47ed00230f0580816ed13ba3303ac5deb911548908025", "af82",
     "6291d657deec24024827e69c3abe01a30ce548a284743a445e3680d7db5ac3ac"
     "18ff9b538d16f290ae67f760984dc6594a7c15e9716ed28dc027beceea1ec40a"},
};

TEST(Ed25519, SignsAsRFC8032Shows) {
  for (const auto& expected : kSignatures) {
    const T32Bytes privateKey = Key(expected.PrivateKey), publicKey = Key(expected.PublicKey);
    const TBytes message = HexToBytes(expected.Message);
    EXPECT_EQ(Ed25519PublicKey(privateKey), publicKey);
    const TEd25519Signature signature = Ed25519Sign(message, privateKey);
    EXPECT_EQ(BytesToHex(signature), expected.Signature);
    EXPECT_TRUE(Ed25519Verify(message, signature, publicKey));
  }
}

TEST(Ed25519, RefusesEveryOtherSignature) {
  const auto& example = kSignatures[2];
  const T32Bytes publicKey = Key(example.PublicKey);
  const TBytes message = HexToBytes(example.Message), signature = HexToBytes(example.Signature);
  // Flips each of the 512 bits once. Bit 13, for example, is in byte 1 with the mask 1 << 5 =
  // 0x20.
  for (std::size_t bit = 0; bit < 8 * signature.size(); ++bit) {
    TBytes changed = signature;
    changed[bit / 8] ^= static_cast<std::uint8_t>(1 << bit % 8);
    EXPECT_FALSE(Ed25519Verify(message, changed, publicKey)) << bit;
  }
  EXPECT_FALSE(Ed25519Verify({}, signature, publicKey));
  // A signature of the wrong length is refused with false, not with an exception.
  EXPECT_FALSE(Ed25519Verify(message, TByteView(signature).first(63), publicKey));
  EXPECT_FALSE(Ed25519Verify(message, signature, T32Bytes{2}));  // no point has this y

  // S + L satisfies the same equation.
  const TBytes order =
      HexToBytes("edd3f55c1a631258d69cf7a2def9de1400000000000000000000000000000010");
  // Adds the group order L to S, which fills the bytes from 32 on. The lowest byte comes first, so
  // the carry runs upwards: 0x18 + 0xED = 0x105 stores 0x05 and carries 1 into the next byte. S is
  // below L, so the sum still fits into 32 bytes.
  TBytes second = signature;
  for (int i = 0, carry = 0; i < 32; ++i, carry >>= 8) {
    carry += second[32 + i] + order[i];
    second[32 + i] = static_cast<std::uint8_t>(carry);
  }
  // The equation can't tell S from S + L, so refusing this one takes a separate check that S is
  // below L.
  EXPECT_FALSE(Ed25519Verify(message, second, publicKey));
}

// One deleter for the three kinds of handle; the pointer type selects the overload. unique_ptr
// doesn't call it for null.
struct TFreeEVP {
  void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
  void operator()(EVP_PKEY_CTX* context) const { EVP_PKEY_CTX_free(context); }
  void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};
using TKey = std::unique_ptr<EVP_PKEY, TFreeEVP>;

TEST(Curve25519, AgreesWithLibcrypto) {
  for (std::size_t i = 0; i < 50; ++i) {
    // Any 32 bytes are a valid private key, and X25519 accepts any 32 bytes as a peer's key, so
    // random ones will do.
    T32Bytes privateKey, peerKey;
    TVlRandom::Random(privateKey);
    TVlRandom::Random(peerKey);
    const TKey own(EVP_PKEY_new_raw_private_key(EVP_PKEY_X25519, nullptr, privateKey.data(), 32));
    const TKey peer(EVP_PKEY_new_raw_public_key(EVP_PKEY_X25519, nullptr, peerKey.data(), 32));
    const std::unique_ptr<EVP_PKEY_CTX, TFreeEVP> agreement(EVP_PKEY_CTX_new(own.get(), nullptr));
    T32Bytes secret;
    // Goes in as the room in the buffer and comes out as the length written.
    std::size_t size = 32;
    ASSERT_EQ(EVP_PKEY_derive_init(agreement.get()), 1);
    ASSERT_EQ(EVP_PKEY_derive_set_peer(agreement.get(), peer.get()), 1);
    ASSERT_EQ(EVP_PKEY_derive(agreement.get(), secret.data(), &size), 1);
    EXPECT_EQ(X25519ScalarMult(privateKey, peerKey), secret);

    // Lengths from 0 to 343 bytes, which go past the 128-byte blocks of the SHA-512 inside
    // Ed25519.
    const TBytes message(i * 7, static_cast<std::uint8_t>(i));
    const TKey signer(
        EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, privateKey.data(), 32));
    const std::unique_ptr<EVP_MD_CTX, TFreeEVP> signing(EVP_MD_CTX_new());
    TEd25519Signature signature;
    // size is used again and must first be set to the room for a signature, 64 bytes.
    size = signature.size();
    // Ed25519 hashes internally, so libcrypto wants no digest here and signs the message in a
    // single call.
    ASSERT_EQ(EVP_DigestSignInit(signing.get(), nullptr, nullptr, nullptr, signer.get()), 1);
    ASSERT_EQ(
        EVP_DigestSign(signing.get(), signature.data(), &size, message.data(), message.size()), 1);
    EXPECT_EQ(Ed25519Sign(message, privateKey), signature);
    EXPECT_TRUE(Ed25519Verify(message, signature, Ed25519PublicKey(privateKey)));
  }
}

}  // namespace
}  // namespace vornask
