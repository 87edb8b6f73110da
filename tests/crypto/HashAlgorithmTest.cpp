/*
 * Checks the hash algorithms and the HMACs built on them against published values. Objects come
 * from CipherFactory and are used either in one call, ComputeHash, or in pieces, TransformBlock
 * and then TransformFinalBlock. The table of digests serves two tests: one compares the results,
 * the other checks that cloning, splitting and reusing an object don't change them.
 */
#include <gtest/gtest.h>

#include "crypto/CipherFactory.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using enum TVlHashAlgorithm;

// RFC 1319, 1320 and 1321; FIPS 180-4's examples
constexpr struct {
  // Digest is hex, so its length divided by two is the size of the digest in bytes.
  TVlHashAlgorithm Hash;
  std::string_view Text, Digest;
} kDigests[] = {
    {haMD2, "", "8350e5a3e24c153df2275c9f80692773"},
    {haMD2, "abc", "da853b0d3f88d99b30283a69e6ded6bb"},
    {haMD2, "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789",
     "da33def2a42df13975352846c30338cd"},
    {haMD2, "12345678901234567890123456789012345678901234567890123456789012345678901234567890",
     "d5976f79d83d3a0dc9806c3c66f3efd8"},
    {haMD4, "", "31d6cfe0d16ae931b73c59d7e0c089c0"},
    {haMD4, "abc", "a448017aaf21d8525fc10ae87aa6729d"},
    {haMD4, "12345678901234567890123456789012345678901234567890123456789012345678901234567890",
     "e33b4ddc9c38f2199c3e7b164fcc0536"},
    {haMD5, "abc", "900150983cd24fb0d6963f7d28e17f72"},
    {haSHA1, "abc", "a9993e364706816aba3e25717850c26c9cd0d89d"},
    {haSHA2_224, "abc", "23097d223405d8228642a477bda255b32aadbce4bda0b3f7e36c9da7"},
    {haSHA2_256, "abc", "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
    {haSHA2_384, "abc",
     "cb00753f45a35e8bb5a03d699ac65007272c32ab0eded1631a8b605a43ff5bed"
     "8086072ba1e7cc2358baeca134c825a7"},
    {haSHA2_512, "abc",
     "ddaf35a193617abacc417349ae20413112e6fa4e89a97ea20a9eeee64b55d39a"
     "2192992a274fc1a836ba3c23a3feebbd454d4423643ce80e2a9ac94fa54ca49f"},
};

TEST(HashAlgorithm, YieldsThePublishedDigests) {
  for (const auto& expected : kDigests) {
    const auto hash = CipherFactory::CreateHash(expected.Hash);
    EXPECT_EQ(BytesToHex(hash->ComputeHash(AsBytes(expected.Text))), expected.Digest);
    // The object and the factory must agree on the size, which callers can ask for without
    // creating a hash: 40 hex digits for SHA-1 mean 20 bytes.
    EXPECT_EQ(hash->GetHashSize(), expected.Digest.size() / 2);
    EXPECT_EQ(CipherFactory::GetHashSize(expected.Hash), hash->GetHashSize());
  }
  EXPECT_THROW(CipherFactory::CreateHash(haNone), EVlError);
}

TEST(HashAlgorithm, GoesOnFromACloneAndStartsAnewAfterTheEnd) {
  for (const auto& expected : kDigests) {
    // An empty text has no first byte to split off, and substr(1) would throw std::out_of_range.
    if (expected.Text.empty()) continue;
    // The plain hash and the HMAC go through the same steps. For the HMAC, a clone and a restart
    // must keep the key as well.
    for (const auto& hash :
         {CipherFactory::CreateHash(expected.Hash),
          CipherFactory::CreateHMAC(expected.Hash, AsBytes(std::string_view("key")))}) {
      // The result of a single call is the reference for all that follows. It must also leave the
      // object ready for a new text.
      const TBytes whole = hash->ComputeHash(AsBytes(expected.Text));
      hash->TransformBlock(AsBytes(expected.Text.substr(0, 1)));
      // The clone is taken with one byte already hashed. The original then finishes twice before
      // the clone goes on, so any state the two shared would spoil the clone's result.
      const auto clone = hash->Clone();
      EXPECT_EQ(hash->TransformFinalBlock(AsBytes(expected.Text.substr(1))), whole);
      // The whole text again, without any reset in between: the final block alone must have
      // brought the object back to its start.
      EXPECT_EQ(hash->TransformFinalBlock(AsBytes(expected.Text)), whole);
      EXPECT_EQ(clone->TransformFinalBlock(AsBytes(expected.Text.substr(1))), whole);
    }
  }
}

// RFC 2202 and 4231: short keys, and one longer than a block
TEST(HMAC, YieldsThePublishedCodes) {
  // Longer than the 64-byte block of SHA-256 and the 128-byte block of SHA-512, so in both cases
  // HMAC hashes the key first and uses the digest in its place.
  const TBytes longKey(131, 0xAA);
  const std::string_view question = "what do ya want for nothing?";
  const std::string_view larger = "Test Using Larger Than Block-Size Key - Hash Key First";
  // Key is a view, so longKey has to outlive the table.
  const struct {
    TVlHashAlgorithm Hash;
    TByteView Key;
    std::string_view Text, Code;
  } cases[] = {
      {haMD5, AsBytes("Jefe"), question, "750c783e6ab0b503eaa86e310a5db738"},
      {haSHA1, AsBytes("Jefe"), question, "effcdf6ae5eb2fa2d27416d5f184df9c259a7c79"},
      {haSHA2_224, AsBytes("Jefe"), question,
       "a30e01098bc6dbbf45690f3a7e9e6d0f8bbea2a39e6148008fd05e44"},
      {haSHA2_256, AsBytes("Jefe"), question,
       "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843"},
      {haSHA2_384, AsBytes("Jefe"), question,
       "af45d2e376484031617f78d2b58a6b1b9c7ef464f5a01b47e42ec3736322445e"
       "8e2240ca5e69e2c78b3239ecfab21649"},
      {haSHA2_512, longKey, larger,
       "80b24263c7c1a3ebb71493c1dd7be8b49b46d1f41b4aeec1121b013783f8f352"
       "6b56d037e05f2598bd0fd2215d6a1e5295e64f73f63f0aec8b915a985d786598"},
      {haSHA2_256, longKey, larger,
       "60e431591ee0b67f0d8a26aacbf5b77f8e0bc6213728c5140546040f0ee37f54"},
      // An empty key counts as zeros.
      {haSHA2_256, {}, "", "b613679a0814d9ec772f95d778c35fc5ff1697c493715653c6c712144292c5ad"},
  };
  for (const auto& expected : cases) {
    // The key is given once at creation, and ComputeHash then takes the text alone.
    const auto mac = CipherFactory::CreateHMAC(expected.Hash, expected.Key);
    EXPECT_EQ(BytesToHex(mac->ComputeHash(AsBytes(expected.Text))), expected.Code);
  }
}

}  // namespace
}  // namespace vornask
