/*
 * Decides whether a certificate fits the host that was asked for. IsForHost finds out through
 * ParseAddress whether that is an address, then searches the alternative names, or else takes the
 * subject's common name. Names of hosts are compared by MatchHostName.
 */
#include "pki/HostName.h"

#include <arpa/inet.h>

#include <algorithm>
#include <utility>

#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "pki/certificate/CertificateExtensions.h"

namespace vornask {

TBytes ParseAddress(const std::string& hostName) {
  for (const auto& [family, size] : {std::pair(AF_INET, 4), std::pair(AF_INET6, 16)}) {
    TBytes address(static_cast<std::size_t>(size));
    if (inet_pton(family, hostName.c_str(), address.data()) == 1) return address;
  }
  return {};
}

bool MatchHostName(std::string_view hostName, std::string_view certificateName) {
  if (!certificateName.starts_with("*.")) return SameTextAscii(hostName, certificateName);
  const std::string_view domain = certificateName.substr(1);
  const std::size_t firstDot = hostName.find('.');
  return domain.find('.', 1) != domain.npos && firstDot != hostName.npos && firstDot > 0 &&
         SameTextAscii(hostName.substr(firstDot), domain);
}

bool IsForHost(const TVlCertificate& certificate, std::string_view hostName) {
  if (hostName.ends_with('.')) hostName.remove_suffix(1);  // as absolute names are written
  // As general names show it
  const std::string address = BytesToHexWithSeparator(ParseAddress(std::string(hostName)), " ");
  const auto* extension =
      certificate.GetExtensions().Find<TVlCertSubjectAlternativeNameExtension>();
  const TVlGeneralNames names = extension ? extension->Names : TVlGeneralNames();

  const bool hasHosts = names.FindByKind("DNSName") != nullptr;
  const bool hasAddresses = names.FindByKind("IPAddress") != nullptr;
  // With host names present, an address that isn't listed is refused here, without a look at the
  // common name.
  if (hasHosts || (hasAddresses && !address.empty())) {
    return std::any_of(names.begin(), names.end(), [&](const TVlGeneralName& name) {
      if (!address.empty()) return name.Kind == "IPAddress" && name.Value == address;
      return name.Kind == "DNSName" && MatchHostName(hostName, name.Value);
    });
  }
  const TVlASN1Attribute* commonName = certificate.GetSubjectName().FindAttribute("2.5.4.3");
  if (!commonName) return false;
  const std::string name = commonName->Value.GetAsString();
  // An address is compared as text, so a wildcard can't match it.
  return address.empty() ? MatchHostName(hostName, name) : SameTextAscii(hostName, name);
}

}  // namespace vornask
