#include <map>
#include <optional>

#include "pki/VlTLSCertificateChain.h"
#include "pki/asn1/DerReader.h"

namespace vornask {
namespace {
struct TParts {
  TBytes Der;
  std::optional<TVlKey> Key;
};
std::map<const TVlCertificate*, TParts>& Parts() {
  static std::map<const TVlCertificate*, TParts> parts;
  return parts;
}
}  // namespace
TCertificatePtr TVlCertificate::Import(TByteView text, std::size_t*) {
  auto certificate = std::make_shared<const TVlCertificate>();
  TDerReader tbs(TDerReader(TDerReader(text).Read().Content).Read().Content);
  tbs.ReadIf(0xA0);
  for (int i = 0; i < 5; ++i) tbs.Read();
  Parts()[certificate.get()] = {{text.begin(), text.end()},
                                TVlKey::ImportPublicKeyInfo(tbs.Read().Encoded)};
  return certificate;
}
TCertificatePtr TVlCertificate::WithPrivateKey(const TVlKey& key) const {
  auto certificate = std::make_shared<const TVlCertificate>();
  Parts()[certificate.get()] = {Parts().at(this).Der, key};
  return certificate;
}
TByteView TVlCertificate::GetRawData() const { return Parts().at(this).Der; }
const TVlKey& TVlCertificate::GetKey() const { return Parts().at(this).Key.value(); }
TVlTLSCertificateChain TVlTLSCertificateChain::CheckChain(std::span<const TCertificatePtr>,
                                                          const TTrustAnchors&,
                                                          const TChainCheck&) {
  return {};
}
}  // namespace vornask
