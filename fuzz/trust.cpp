// Reads the input as a certificate, in a chain with itself, and as a revocation list.
#include "foundation/VlErrors.h"
#include "pki/HostName.h"
#include "pki/VlCRL.h"
#include "pki/VlCertificateChain.h"
#include "pubkey/SelfSignedCertificate.h"

using namespace vornask;

static void JudgeCertificate(TByteView input) {
  const TCertificatePtr certificate = TVlCertificate::Import(input);
  // The input holds only one certificate, so it stands in both places; that gives the chain code a
  // second link to look at.
  const std::vector<TCertificatePtr> chain = {certificate, certificate};
  TVlCertificateChain::VerifyChain(
      chain, true, {.Purpose = "1.3.6.1.5.5.7.3.1", .HostName = "www.server.example"});
  IsForHost(*certificate, "www.server.example");
}

static void AskList(TByteView input) {
  // Made once, on the first call, since a new key for each input would slow the run. The key
  // differs from one run to the next.
  static const TCertificatePtr certificate = TVlCertificate::Import(
      MakeSelfSignedCertificate(TVlKey::GenerateEC(TVlECName::secp256r1), "server", {}, {}));
  const TCRLPtr list = TVlCRL::Import(input);
  list->FindRevocation(*certificate);
  list->CoversCertificate(*certificate, {});
  for (const TVlRevokedCertificate& entry : list->GetRevokedCertificates()) {
    entry.GetSerialNumber();
    entry.GetRevocationDate();
    entry.GetExtensions();
  }
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // The try stands inside the loop, so an input refused as a certificate is still read as a list.
  // Exceptions other than EVlError leave the function and end the run.
  for (const auto read : {JudgeCertificate, AskList}) {
    try {
      read({data, size});
    } catch (const EVlError&) {
    }
  }
  return 0;
}
