#include "pki/HostName.h"

#include <arpa/inet.h>

#include <algorithm>

#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "pki/certificate/CertificateExtensions.h"

namespace vornask {
namespace {

// As general names show it; empty for the name of a host.
std::string AddressToText(const std::string& hostName) {
  std::array<std::uint8_t, 16> address;
  std::size_t size = 4;
  if (inet_pton(AF_INET, hostName.c_str(), address.data()) != 1) {
    size = 16;
    if (inet_pton(AF_INET6, hostName.c_str(), address.data()) != 1) return "";
  }
  return BytesToHexWithSeparator(std::span(address).first(size), " ");
}

}  // namespace

bool MatchHostName(std::string_view hostName, std::string_view certificateName) {
  if (!certificateName.starts_with("*.")) return SameTextAscii(hostName, certificateName);
  const std::string_view domain = certificateName.substr(1);
  const std::size_t firstDot = hostName.find('.');
  return domain.find('.', 1) != domain.npos && firstDot != hostName.npos && firstDot > 0 &&
         SameTextAscii(hostName.substr(firstDot), domain);
}

bool IsForHost(const TVlCertificate& certificate, std::string_view hostName) {
  if (hostName.ends_with('.')) hostName.remove_suffix(1);  // as absolute names are written
  const std::string address = AddressToText(std::string(hostName));
  const auto* extension =
      certificate.GetExtensions().Find<TVlCertSubjectAlternativeNameExtension>();
  const TVlGeneralNames names = extension ? extension->Names : TVlGeneralNames();

  const bool hasHosts = names.FindByKind("DNSName") != nullptr;
  const bool hasAddresses = names.FindByKind("IPAddress") != nullptr;
  if (hasHosts || (hasAddresses && !address.empty())) {
    return std::any_of(names.begin(), names.end(), [&](const TVlGeneralName& name) {
      if (!address.empty()) return name.Kind == "IPAddress" && name.Value == address;
      return name.Kind == "DNSName" && MatchHostName(hostName, name.Value);
    });
  }
  const TVlASN1Attribute* commonName = certificate.GetSubjectName().FindAttribute("2.5.4.3");
  if (!commonName) return false;
  const std::string name = commonName->Value.GetAsString();
  return address.empty() ? MatchHostName(hostName, name) : SameTextAscii(hostName, name);
}

}  // namespace vornask
