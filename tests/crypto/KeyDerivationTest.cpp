#include <gtest/gtest.h>

#include "crypto/KeyDerivation.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using enum TVlHashAlgorithm;

TEST(KeyDerivation, ExtractsAndExpandsAsRFC5869Shows) {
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
    const TSecretBytes key =
        ExtractKey(expected.Hash, HexToBytes(expected.Salt), HexToBytes(expected.Secret));
    EXPECT_EQ(BytesToHex(key), expected.Key);
    EXPECT_EQ(BytesToHex(ExpandKey(expected.Hash, key, HexToBytes(expected.Info),
                                   expected.Expanded.size() / 2)),
              expected.Expanded);
  }
  EXPECT_EQ(ExpandKey(haSHA1, TBytes(20), {}, 255 * 20).size(), 255u * 20);
  EXPECT_THROW(ExpandKey(haSHA1, TBytes(20), {}, 255 * 20 + 1), EVlError);
}

TEST(KeyDerivation, DerivesKeysFromPasswordsAsRFC6070And7914Show) {
  const auto derive = [](TVlHashAlgorithm hash, std::string_view password, std::string_view salt,
                         std::uint64_t iterations, std::size_t size) {
    return BytesToHex(
        DeriveKeyFromPassword(hash, AsBytes(password), AsBytes(salt), iterations, size));
  };
  EXPECT_EQ(derive(haSHA1, "password", "salt", 1, 20), "0c60c80f961f0e71f3a9b524af6012062fe037a6");
  EXPECT_EQ(
      derive(haSHA1, "passwordPASSWORDpassword", "saltSALTsaltSALTsaltSALTsaltSALTsalt", 4096, 25),
      "3d2eec4fe41c849b80c8d83662c0e44a8b291a964cf2f07038");
  EXPECT_EQ(derive(haSHA2_256, "passwd", "salt", 1, 64),
            "55ac046e56e3089fec1691c22544b605f94185216dde0465e68b9d57c20dacbc"
            "49ca9cccf179b645991664b39d77ef317c71b845b1e30bd509112041d3a19783");
  // As Python's hashlib has it
  EXPECT_EQ(derive(haSHA1, "", "", 2, 8), "620c000a06fed9c1");
  EXPECT_THROW(derive(haSHA1, "password", "salt", 0, 20), EVlError);
}

}  // namespace
}  // namespace vornask
