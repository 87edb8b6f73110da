#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "tls/handshake/tls12/PseudoRandom.h"

namespace vornask {
namespace {

// An odd number of bytes: the halves of TLS 1.0 share the one in the middle.
const TBytes kSecret = HexToBytes("000102030405060708090a0b0c0d0e0f1011121314");
const TBytes kSeed = HexToBytes("a0a1a2a3");
constexpr std::string_view kLabel = "key expansion";

// Taken in two parts, which must join.
std::string TakeHex(TPseudoRandomDeriveBytes&& prf) {
  const std::string first = BytesToHex(prf.GetBytes(33));
  return first + BytesToHex(prf.GetBytes(67));
}

// openssl kdf -keylen 100 -kdfopt digest:... -kdfopt hexsecret:00..14 -kdfopt 'seed:key expansion'
// -kdfopt hexseed:a0a1a2a3 TLS1-PRF
TEST(PseudoRandom, AgreesWithOpenSSL) {
  EXPECT_EQ(TakeHex(TPseudoRandomDeriveBytes1(kSecret, kLabel, kSeed)),
            "9bd48b1a4c3ccdb97be2d5d997fccf8623bfc0f1cb80c4f399b0e6322111022edd9c33e475c52037441d33"
            "4141952428613239fc7ca42d1f8f97eac9b48fd8222a27900e5a2420f921bbddc15f73255ba26ed747065a"
            "ca0d743ae30e80ea994d06e1a652");
  EXPECT_EQ(
      TakeHex(TPseudoRandomDeriveBytes12(TVlHashAlgorithm::haSHA1, kSecret, kLabel, kSeed)),
      "1d697e686ce2016b4d79f8095a0809c9b0b894c2dd4fcd48fa2433a13a2795c2bd48cdf1f9c857366f6474e2eb1d"
      "3222ff88a720ef16b7529e4aecfb4d0c9c1c31fe41eff1af8400175c134085190309b6bca848b6c69fd28ca91427"
      "6404e1f28ca2d067");
  EXPECT_EQ(
      TakeHex(TPseudoRandomDeriveBytes12(TVlHashAlgorithm::haSHA2_384, kSecret, kLabel, kSeed)),
      "85323286b4177ac2aaa90abc9f117b1b221964839a7f7bd3f91815fd25703f8685df7e3602d3dc5be5b4988e80ff"
      "2ea6f2190cfee99b1dbcc5863c390779181b5d96173c9561d6c8015fcc96194a82a548f412c140642b48ad862c83"
      "bbc4e88a367f2699");
}

TEST(PseudoRandom, EndsAfter26BlocksInSsl3) {
  EXPECT_EQ(TSsl3DeriveBytes(kSecret, kSeed).GetBytes(416).size(), 416u);
  EXPECT_THROW(TSsl3DeriveBytes(kSecret, kSeed).GetBytes(417), EVlError);
}

}  // namespace
}  // namespace vornask
