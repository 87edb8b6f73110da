/*
 * Makes self-signed certificates for a P-256, an RSA and an Ed25519 key and has the openssl
 * program verify them as a server's. A certificate must pass for its own host name or address, and
 * fail for another name or after its end.
 */
#include <gtest/gtest.h>

#include "Workbench.h"
#include "pubkey/Pem.h"
#include "pubkey/SelfSignedCertificate.h"

namespace vornask {
namespace {

TEST(SelfSignedCertificate, PassesTheCheckOfAnotherProgram) {
  if (!test::HasProgram("openssl")) GTEST_SKIP() << "openssl isn't there";
  const test::TWorkbench bench;
  // Certificate times have no fractions of a second, and -attime below takes a count of seconds,
  // which is what count() gives after this rounding.
  const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  const struct {
    TVlKey Key;
    const char *HostName, *Check;
  } cases[] = {
      {TVlKey::GenerateEC(TVlECName::secp256r1), "localhost", "-verify_hostname localhost"},
      {test::ReadKey("rsa.pem"), "127.0.0.1", "-verify_ip 127.0.0.1"},
      {TVlKey::GenerateEC(TVlECName::ed25519), "::1", "-verify_ip ::1"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.HostName);
    bench.Write("certificate.pem",
                AsBytes(WritePEMBlock("CERTIFICATE",
                                      MakeSelfSignedCertificate(c.Key, c.HostName, now,
                                                                now + std::chrono::hours(24)))));
    const std::string verify =
        "openssl verify -x509_strict -purpose sslserver "
        "-check_ss_sig -CAfile certificate.pem ";
    EXPECT_TRUE(bench.Run(verify + c.Check + " certificate.pem"));
    EXPECT_FALSE(bench.Run(verify + "-verify_hostname elsewhere certificate.pem"));
    // The certificate lasts 24 hours, so 25 hours from now it has been over for one.
    EXPECT_FALSE(
        bench.Run(verify + "-attime " +
                  std::to_string((now + std::chrono::hours(25)).time_since_epoch().count()) +
                  " certificate.pem"));
  }
}

}  // namespace
}  // namespace vornask
