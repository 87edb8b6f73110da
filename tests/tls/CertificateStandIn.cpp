// Certificates as far as a handshake looks at them, and a check that trusts each: the library
// declares both, but has neither yet. Goes when it does.
#include <map>
#include <optional>

#include "pki/VlTLSCertificateChain.h"
#include "pki/asn1/DerReader.h"

namespace vornask {
namespace {

struct TContent {
  TBytes Der;
  std::optional<TVlKey> Key;
};

TContent& ContentOf(const TVlCertificate* certificate) {
  static std::map<const TVlCertificate*, TContent> contents;
  return contents[certificate];
}

TCertificatePtr MakeCertificate(TByteView der, const TVlKey& key) {
  auto certificate = std::make_shared<const TVlCertificate>();
  ContentOf(certificate.get()) = {{der.begin(), der.end()}, key};
  return certificate;
}

}  // namespace

TCertificatePtr TVlCertificate::Import(TByteView der, std::size_t*) {
  TDerReader fields(TDerReader(TDerReader(der).Read().Content).Read().Content);
  fields.ReadIf(0xA0);  // version
  // serialNumber, signature, issuer, validity, subject
  for (int i = 0; i < 5; ++i) fields.Read();
  return MakeCertificate(der, TVlKey::ImportPublicKeyInfo(fields.Read().Encoded));
}

TCertificatePtr TVlCertificate::WithPrivateKey(const TVlKey& key) const {
  return MakeCertificate(GetRawData(), key);
}

TByteView TVlCertificate::GetRawData() const { return ContentOf(this).Der; }
const TVlKey& TVlCertificate::GetKey() const { return ContentOf(this).Key.value(); }

TVlTLSCertificateChain TVlTLSCertificateChain::CheckChain(std::span<const TCertificatePtr>,
                                                          const TTrustAnchors&,
                                                          const TChainCheck&) {
  return {};
}

}  // namespace vornask
