/*
 * Runs AcceptRemoteCertificate over self-signed and issued certificates and checks which error
 * code or alert a refusal carries. Judge folds acceptance and refusal into one code, so a test can
 * change an option and compare again. The options object is kept from step to step, so each
 * expectation depends on the lines before it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>

#include "../../pki/TestAuthority.h"
#include "pubkey/SelfSignedCertificate.h"
#include "tls/handshake/RemoteCertificate.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlErrorCode;

// The validity always spans 48 hours and begins age ago: 1h leaves 47 hours to go, while 72h gives
// a certificate that ended 24 hours ago. The key is static, so certificates made here share key
// and name and differ in their dates.
TBytes MakeCertificate(std::chrono::hours age) {
  static const TVlKey key = TVlKey::GenerateEC(TVlECName::secp256r1);
  const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  return MakeSelfSignedCertificate(key, "localhost", now - age, now - age + 48h);
}

// What ends the session; seSuccess when the certificate is accepted.
TVlErrorCode Judge(const TVlSecurityOptions& options, const TBytes& certificate) {
  const TByteView chain[] = {certificate};
  try {
    EXPECT_TRUE(AcceptRemoteCertificate(chain, options, TVlSSLProtocol::spTls12).GetLeaf());
  } catch (const EVlAlertError& error) {
    // The peer is told bad_certificate whatever the reason was; only the local error code tells
    // the cases apart.
    EXPECT_EQ(error.Alert, TVlAlertDescription::adBadCertificate);
    return error.ErrorCode;
  }
  return seSuccess;
}

TEST(RemoteCertificate, IsTrustedOnlyAsTheOptionsSay) {
  const TBytes certificate = MakeCertificate(1h), expired = MakeCertificate(72h);
  TVlSecurityOptions options;
  options.HostName = "localhost";
  EXPECT_EQ(Judge(options, certificate), seCertNotTrusted);

  // The expired certificate becomes its own trust anchor, so the trust error goes away and the
  // dates are what is left to refuse.
  options.Trust.CACertificate = TVlCertificate::Import(expired);
  EXPECT_EQ(Judge(options, expired), seCertNotValidityPeriod);
  options.IgnoreRemoteCertificateValidity = true;
  EXPECT_EQ(Judge(options, expired), seSuccess);
  options.Trust.CACertificate = TVlCertificate::Import(certificate);
  EXPECT_EQ(Judge(options, certificate), seSuccess);

  options.HostName = "elsewhere";
  EXPECT_EQ(Judge(options, certificate), seInvalidSubjectName);
  // The handler gets the error set by reference, and the verdict rests on what it leaves in the
  // set. Removing the one error found here is therefore enough.
  options.OnRemoteCertificateValidation = [](auto&, auto, TVlCertificateStatusSet& errors) {
    errors.Remove(TVlCertificateStatus::csInvalidSubjectName);
  };
  EXPECT_EQ(Judge(options, certificate), seSuccess);
  options.OnRemoteCertificateValidation = nullptr;
  options.TrustRemoteCertificate = true;
  EXPECT_EQ(Judge(options, certificate), seSuccess);
}

// A peer may add whatever it likes to what it sends.
TEST(RemoteCertificate, IsShownToTheOwnerWithTheChainThatWasChecked) {
  const TRevocable made("localhost", "http://issuer.example/list.crl");
  const TBytes leaf = DerOf(made.Leaf.Object.get()), foreign = MakeCertificate(1h);
  TVlSecurityOptions options;
  options.HostName = "localhost";
  options.Trust.CACertificate = made.Root.Import();
  std::vector<TBytes> shown;
  options.OnRemoteCertificateValidation = [&](auto&, auto chain, auto&) {
    for (const TCertificatePtr& certificate : chain)
      shown.emplace_back(certificate->GetRawData().begin(), certificate->GetRawData().end());
  };
  // The foreign certificate is sent but has no part in the path, and the root is not sent but
  // comes from the options. The handler must see exactly leaf and root.
  const TByteView received[] = {leaf, foreign};
  AcceptRemoteCertificate(received, options, TVlSSLProtocol::spTls12);
  EXPECT_EQ(shown, (std::vector{leaf, DerOf(made.Root.Object.get())}));
}

TEST(RemoteCertificate, MustHaveAKeyThatCanBeRead) {
  TBytes certificate = MakeCertificate(1h);
  const TBytes ecPublicKey = {0x2A, 0x86, 0x48, 0xCE, 0x3D, 0x02, 0x01};
  // Overwriting one byte in place keeps the lengths of the encoding intact, so it is the key that
  // fails to load. TrustRemoteCertificate doesn't excuse that.
  std::ranges::search(certificate, ecPublicKey).back() = 0x7F;
  TVlSecurityOptions options;
  options.TrustRemoteCertificate = true;
  EXPECT_EQ(Judge(options, certificate), seBadKeyData);
}

TEST(RemoteCertificate, MayBeMissingOnlyWhereTheOwnerOfAServerForgivesIt) {
  TVlSecurityOptions options;
  EXPECT_THROW(AcceptRemoteCertificate({}, options, TVlSSLProtocol::spTls13), EVlAlertError);
  // Being a server is not enough; the handler must also clear the errors. Acceptance then leaves a
  // null leaf, which callers have to expect.
  options.IsServer = true;
  EXPECT_THROW(AcceptRemoteCertificate({}, options, TVlSSLProtocol::spTls13), EVlAlertError);
  options.OnRemoteCertificateValidation = [](auto&, auto, TVlCertificateStatusSet& errors) {
    errors = {};
  };
  EXPECT_EQ(AcceptRemoteCertificate({}, options, TVlSSLProtocol::spTls13).GetLeaf(), nullptr);
}

}  // namespace
}  // namespace vornask
