/*
 * Feeds server key exchange bodies to TServerKeyExchange::Read and checks which alert answers
 * broken, unoffered or weak parameters. It then completes real exchanges with
 * WriteClientKeyExchange to see leading zeros dropped from the secret. The Read helper offers
 * secp256r1 alone and demands primes of 1024 bits, and the table is built around these two limits.
 */
#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "tls/handshake/tls12/KeyExchangeMessages.h"

namespace vornask {
namespace {

using enum TVlAlertDescription;
using enum TVlSSLCipherAlgorithm;

constexpr int kMinPrimeBits = 1024;

TServerKeyExchange Read(const TBytes& body, TVlSSLCipherAlgorithm suite) {
  TTLSSupportedGroupsExtension offered;
  offered.AddGroup(TVlKExNamedGroupType::kex_secp256r1);
  TByteReader reader(body, RaiseInvalidMessage);
  return TServerKeyExchange::Read(reader, TCipherSuites::Get(suite), &offered, kMinPrimeBits);
}

TEST(KeyExchangeMessages, RefuseWeakAndUnaskedGroups) {
  // The length 0x007f is 127 bytes, and 254 hex digits fill them: 127 * 8 = 1016 bits, one byte
  // short of the minimum.
  const std::string prime1016 = "007f" + std::string(254, 'f');
  // Elliptic curve bodies begin with a curve type, a two-byte group and a one-byte point length:
  // 0300174104 promises 0x41 = 65 bytes and holds one. The others are three vectors with two-byte
  // lengths, so 000102000104 is a generator of 2 and a public value of 4. Behind zeros, the prime
  // fills 0x80 = 128 bytes but still has only 1016 significant bits, and these are what must
  // count.
  const struct {
    const char* Fault;
    TVlSSLCipherAlgorithm Suite;
    std::string Body;
    TVlAlertDescription Alert;
  } cases[] = {
      {"nothing", caECDHE_RSA_AES_128_GCM_SHA256, "", adDecodeError},
      {"a curve described by numbers", caECDHE_RSA_AES_128_GCM_SHA256, "01", adHandshakeFailure},
      {"a curve that wasn't offered", caECDHE_RSA_AES_128_GCM_SHA256, "03001d20",
       adIllegalParameter},
      {"a prime as a curve", caECDHE_RSA_AES_128_GCM_SHA256, "03010020", adIllegalParameter},
      {"a point longer than the message", caECDHE_RSA_AES_128_GCM_SHA256, "0300174104",
       adDecodeError},
      {"a prime of 1016 bits", caDHE_RSA_AES_128_CBC_SHA, prime1016 + "000102000104",
       adInsufficientSecurity},
      {"the same behind zeros", caDHE_RSA_AES_128_CBC_SHA,
       "0080"
       "00" +
           prime1016.substr(4) + "000102000104",
       adInsufficientSecurity},
      {"a prime without a generator", caDHE_RSA_AES_128_CBC_SHA, prime1016, adDecodeError},
  };
  for (const auto& c : cases) {
    try {
      Read(HexToBytes(c.Body), c.Suite);
      ADD_FAILURE() << c.Fault << " was accepted";
    } catch (const EVlAlertError& error) {
      EXPECT_EQ(error.Alert, c.Alert) << c.Fault;
    }
  }
}

TEST(KeyExchangeMessages, DropTheZerosBeforeASharedSecret) {
  // RFC 5246, 8.1.2; one secret in 256 begins with one. Here the server's value is g ^ 8.
  const auto prime = GetFFDHEPrime(TVlKExNamedGroupType::kex_ffDHE2048);
  TByteWriter body;
  body.WriteVector(2, [&] { body.WriteBytes(prime); });
  body.WriteVector(2, [&] { body.Write<std::uint8_t>(2); });
  body.WriteVector(2, [&] { body.Write<std::uint16_t>(256); });
  const auto& suite = TCipherSuites::Get(caDHE_RSA_AES_128_CBC_SHA);
  bool hadZeros = false;
  // Each turn needs a new client key, or the secret would never change. With a chance of 1 in 256
  // per turn, 5000 turns without a leading zero happen about 3 times in a billion runs.
  for (int i = 0; i < 5000 && !hadZeros; ++i) {
    const TServerKeyExchange exchange = Read(body.Bytes, caDHE_RSA_AES_128_CBC_SHA);
    EXPECT_EQ(exchange.Parameters.size(), body.Bytes.size());
    TByteWriter message;
    const TSecretBytes secret =
        WriteClientKeyExchange(message, suite, *exchange.Agreement, exchange.ServerValue);
    ASSERT_NE(secret.at(0), 0);
    // Only the secret loses its zeros. The public value is sent at the full length of the prime,
    // here 2 + 256 bytes.
    EXPECT_EQ(message.Bytes.size(), 2 + prime.size());
    hadZeros = secret.size() < prime.size();
  }
  EXPECT_TRUE(hadZeros);
}

}  // namespace
}  // namespace vornask
