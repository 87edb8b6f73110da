/*
 * Checks three ways of deriving keys against published results: HKDF with its steps ExtractKey and
 * ExpandKey, PBKDF2 through DeriveKeyFromPassword, and Argon2. In HKDF the extracted key is the
 * input of the expansion, so both are checked in one pass. Each test also covers the limits at
 * which parameters are refused with EVlError.
 */
#include <gtest/gtest.h>

#include "crypto/Argon2.h"
#include "crypto/KeyDerivation.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using enum TVlHashAlgorithm;

TEST(KeyDerivation, ExtractsAndExpandsAsRFC5869Shows) {
  // All texts are hex. Key is the result of the extraction and Expanded that of the expansion.
  const struct {
    TVlHashAlgorithm Hash;
    std::string_view Secret, Salt, Info, Key, Expanded;
  } cases[] = {
      {haSHA2_256, "0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b", "000102030405060708090a0b0c",
       "f0f1f2f3f4f5f6f7f8f9", "077709362c2e32df0ddc3f0dc47bba6390b6c73bb50f9c3122ec844ad7c2b3e5",
       "3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf34007208d5b887185865"},
      {haSHA2_256, "0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b0b", "", "",
       "19ef24a32c717b167f33a91d6f648bdf96596776afdb6377ac434c1c293ccb04",
       "8da4e775a563c18f715f802a063c5a31b8a11f5c5ee1879ec3454e5f3c738d2d9d201395faa4b61a96c8"},
      {haSHA1, "0b0b0b0b0b0b0b0b0b0b0b", "000102030405060708090a0b0c", "f0f1f2f3f4f5f6f7f8f9",
       "9b6c18c432a7bf8f0e71c8eb88f4b30baa2ba243",
       "085a01ea1b10f36933068b56efa5ad81a4f14b822f5b091568a9cdd4f155fda2c22e422478d305f3f896"},
  };
  for (const auto& expected : cases) {
    // The salt goes before the secret; swapping them compiles but yields another key.
    const TSecretBytes key =
        ExtractKey(expected.Hash, HexToBytes(expected.Salt), HexToBytes(expected.Secret));
    EXPECT_EQ(BytesToHex(key), expected.Key);
    // 84 hex digits ask for 42 bytes. SHA-256 makes 32 at a time, so the second block is cut to
    // 10.
    EXPECT_EQ(BytesToHex(ExpandKey(expected.Hash, key, HexToBytes(expected.Info),
                                   expected.Expanded.size() / 2)),
              expected.Expanded);
  }
  // HKDF numbers its blocks with a single byte, so 255 blocks are the limit: 255 * 20 = 5100 bytes
  // for SHA-1. One byte more must throw.
  EXPECT_EQ(ExpandKey(haSHA1, TBytes(20), {}, 255 * 20).size(), 255u * 20);
  EXPECT_THROW(ExpandKey(haSHA1, TBytes(20), {}, 255 * 20 + 1), EVlError);
}

TEST(KeyDerivation, DerivesKeysFromPasswordsAsRFC6070And7914Show) {
  const auto derive = [](TVlHashAlgorithm hash, std::string_view password, std::string_view salt,
                         std::uint64_t iterations, std::size_t size) {
    return BytesToHex(
        DeriveKeyFromPassword(hash, AsBytes(password), AsBytes(salt), iterations, size));
  };
  // The sizes cover one whole block here, then 25 = 20 + 5 bytes with a cut second block, and then
  // two whole blocks of SHA-256.
  EXPECT_EQ(derive(haSHA1, "password", "salt", 1, 20), "0c0420aeb2698345cf5eac70bf2d83c965ad8ee6");
  EXPECT_EQ(
      derive(haSHA1, "passwordPASSWORDpassword", "saltSALTsaltSALTsaltSALTsaltSALTsalt", 4096, 25),
      "3d2eec4fe41c849b80c8d83662c0e44a8b291a964cf2f07038");
  EXPECT_EQ(derive(haSHA2_256, "passwd", "salt", 1, 64),
            "55ac046e56e3089fec1691c22544b605f94185216dde0465e68b9d57c20dacbc"
            "49ca9cccf179b645991664b39d77ef317c71b845b1e30bd509112041d3a19783");
  // As Python's hashlib has it
  EXPECT_EQ(derive(haSHA1, "", "", 2, 8), "620c000a06fed9c1");
  // No iterations at all is an error and isn't taken as one.
  EXPECT_THROW(derive(haSHA1, "password", "salt", 0, 20), EVlError);
}

// The costs are memory in KiB, passes and lanes, in this order. The command-line example adds what
// the RFC's lacks: 1030 KiB is no multiple of four blocks per lane and counts as 1028, and 80
// bytes of output exceed the 64 that one BLAKE2b digest gives.
TEST(KeyDerivation, DerivesKeysWithArgon2AsRFC9106Shows) {
  const std::pair<TArgon2Type, std::string_view> cases[] = {
      {TArgon2Type::Argon2d, "512b391b6f1162975371d30919734294f868e3be3984f3c1a13a4db9fabe4acb"},
      {TArgon2Type::Argon2i, "c814d9d1dc7f37aa13f0d77f2494bda1c8de6b016dd388d29952a4c4672b6ce8"},
      {TArgon2Type::Argon2id, "0d640df58d78766c08c037a34a8b53c9d01ef0452d75b65eb52520e96b01e659"},
  };
  // Parentheses matter in TBytes(32, 1): 32 bytes of value 1, where braces would make two bytes.
  // Behind the output size come the secret and the associated data.
  for (const auto& [type, key] : cases)
    EXPECT_EQ(BytesToHex(DeriveKeyWithArgon2(type, TBytes(32, 1), TBytes(16, 2), {32, 3, 4}, 32,
                                             TBytes(8, 3), TBytes(12, 4))),
              key);
  // printf password | argon2 somesalt -id -t 2 -k 1030 -p 1 -l 80 -r
  EXPECT_EQ(BytesToHex(DeriveKeyWithArgon2(TArgon2Type::Argon2id, AsBytes("password"),
                                           AsBytes("somesalt"), {1030, 2, 1}, 80)),
            "757669aea15d32a141cb6af9fda3463ad23f92a7803bf2ad36d5a93094ad40765379440168c626c0dd051e"
            "7de4434d96e18deec1710fd9711b04fd36af4cf68e9fb2c612ac59eb4a4bc44d32592f4189");
  // Each entry breaks one rule: Argon2 needs 8 KiB per lane, so 4 lanes need 32 and 31 is too
  // little, and neither passes nor lanes may be zero.
  for (const TArgon2Costs costs : {TArgon2Costs{31, 3, 4}, {32, 0, 4}, {32, 3, 0}})
    EXPECT_THROW(DeriveKeyWithArgon2(TArgon2Type::Argon2id, {}, TBytes(16), costs, 32), EVlError);
}

}  // namespace
}  // namespace vornask
