#include "pki/NameConstraints.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/DerReader.h"
#include "pki/certificate/CertificateExtensions.h"

namespace vornask {
namespace {

// The tags of GeneralName
constexpr std::uint8_t kMailbox = 0x81, kHost = 0x82, kDirectoryName = 0xA4, kAddress = 0x87;

struct TName {
  std::uint8_t Tag;
  TBytes Content;

  std::string_view GetText() const {
    return {reinterpret_cast<const char*>(Content.data()), Content.size()};
  }
};

void AddName(std::vector<TName>& names, std::uint8_t tag, TByteView content) {
  names.push_back({tag, {content.begin(), content.end()}});
}

std::vector<TName> NamesOf(const TVlCertificate& certificate, bool isLeaf) {
  std::vector<TName> names;
  const auto* alternatives =
      certificate.GetExtensions().Find<TVlCertSubjectAlternativeNameExtension>();
  if (alternatives) {
    TDerReader list(TDerReader(alternatives->Value).Read().Content);
    while (!list.AtEnd()) {
      const TDerElement name = list.Read();
      AddName(names, name.Tag, name.Content);
    }
  }
  const bool hasHosts =
      std::ranges::any_of(names, [](const TName& name) { return name.Tag == kHost; });

  const TVlDistinguishedName& subject = certificate.GetSubjectName();
  if (!subject.Levels.empty()) AddName(names, kDirectoryName, subject.Encode());
  for (const auto& level : subject.Levels) {
    for (const TVlASN1Attribute& attribute : level.Attributes) {
      const std::string text = attribute.Value.GetAsString();
      if (attribute.OId.GetValue() == "1.2.840.113549.1.9.1")
        AddName(names, kMailbox, AsBytes(text));
      const bool isHost = attribute.OId.GetValue() == "2.5.4.3" && text.find('.') != text.npos &&
                          text.find(' ') == text.npos;
      if (isLeaf && !hasHosts && isHost) AddName(names, kHost, AsBytes(text));
    }
  }
  return names;
}

// "example.com" covers itself and what lies below, ".example.com" only the latter.
bool CoversHost(std::string_view base, std::string_view host) {
  if (base.empty()) return true;
  if (base.size() > host.size()) return false;
  const std::size_t start = host.size() - base.size();
  return SameTextAscii(host.substr(start), base) &&
         (start == 0 || base.front() == '.' || host[start - 1] == '.');
}

// One mailbox, all of a host, or all of the hosts below ".example.com".
bool CoversMailbox(std::string_view base, std::string_view mailbox) {
  const std::size_t at = mailbox.rfind('@');
  const std::string_view host = mailbox.substr(at == mailbox.npos ? 0 : at + 1);
  if (base.starts_with('.')) return CoversHost(base, host);
  const std::size_t baseAt = base.rfind('@');
  if (baseAt == base.npos) return SameTextAscii(host, base);
  return at != mailbox.npos && mailbox.substr(0, at) == base.substr(0, baseAt) &&
         SameTextAscii(host, base.substr(baseAt + 1));
}

std::optional<bool> CoversAddress(TByteView base, TByteView address) {
  if (base.size() != 8 && base.size() != 32) return std::nullopt;
  const std::size_t size = base.size() / 2;  // an address, then its mask
  if (address.size() != size) return false;
  for (std::size_t i = 0; i < size; ++i)
    if (((address[i] ^ base[i]) & base[size + i]) != 0) return false;
  return true;
}

// Names are compared here as people read them, whatever their string types, case and blanks: else a
// subordinate could spell itself out of an exclusion.
std::string Normalized(const TVlASN1Attribute& attribute) {
  std::string text = attribute.OId.GetValue() + '=';
  for (const char c : Trim(attribute.Value.GetAsString()))
    if (c != ' ' || text.back() != ' ') text += LowerAscii(c);
  return text;
}

std::vector<std::string> Normalized(const TVlRelativeDistinguishedName& level) {
  std::vector<std::string> attributes;
  for (const TVlASN1Attribute& attribute : level.Attributes)
    attributes.push_back(Normalized(attribute));
  std::ranges::sort(attributes);
  return attributes;
}

std::optional<bool> CoversDirectoryName(TByteView base, TByteView name) {
  TVlDistinguishedName top, full;
  if (!top.Decode(base) || !full.Decode(name)) return std::nullopt;
  return top.Levels.size() <= full.Levels.size() &&
         std::equal(top.Levels.begin(), top.Levels.end(), full.Levels.begin(),
                    [](const auto& a, const auto& b) { return Normalized(a) == Normalized(b); });
}

// Nothing when the constraint isn't understood.
std::optional<bool> Covers(const TName& base, const TName& name) {
  switch (name.Tag) {
    case kHost:
      return CoversHost(base.GetText(), name.GetText());
    case kMailbox:
      return CoversMailbox(base.GetText(), name.GetText());
    case kAddress:
      return CoversAddress(base.Content, name.Content);
    case kDirectoryName:
      return CoversDirectoryName(base.Content, name.Content);
    default:
      return std::nullopt;
  }
}

// "*.example.com" must not open "secret.example.com" when that is excluded.
bool WildcardReaches(const TName& excluded, const TName& name) {
  const std::string_view text = name.GetText(), host = excluded.GetText();
  const std::size_t dot = host.find('.');
  return name.Tag == kHost && text.starts_with("*.") && dot != host.npos &&
         SameTextAscii(text.substr(1), host.substr(dot));
}

// GeneralSubtrees ::= SEQUENCE OF SEQUENCE {
//   base GeneralName, minimum [0] INTEGER DEFAULT 0, maximum [1] INTEGER OPTIONAL}
std::vector<TName> ReadSubtrees(TByteView list) {
  std::vector<TName> subtrees;
  TDerReader reader(list);
  while (!reader.AtEnd()) {
    TDerReader subtree(reader.Read().Content);
    const TDerElement base = subtree.Read();
    // Nobody uses the limits; some write the least one out.
    const auto minimum = subtree.ReadIf(0x80);
    if ((minimum && std::ranges::count(minimum->Content, 0) != std::ssize(minimum->Content)) ||
        !subtree.AtEnd())
      throw EVlError(TVlErrorCode::seWrongExtensionData);
    AddName(subtrees, base.Tag, base.Content);
  }
  return subtrees;
}

bool IsPermitted(const TName& name, const std::vector<TName>& permitted,
                 const std::vector<TName>& excluded) {
  bool isLimited = false, isCovered = false;
  for (const TName& base : permitted) {
    if (base.Tag != name.Tag) continue;
    isLimited = true;
    isCovered = isCovered || Covers(base, name).value_or(false);
  }
  if (isLimited && !isCovered) return false;
  return std::ranges::none_of(excluded, [&](const TName& base) {
    return base.Tag == name.Tag &&
           (Covers(base, name).value_or(true) || WildcardReaches(base, name));
  });
}

}  // namespace

bool PermitsNames(const TVlCertificate& issuer, const TVlCertificate& certificate, bool isLeaf) {
  const TVlCertificateExtension* extension = issuer.GetExtensions().FindByOid(kNameConstraintsOid);
  if (!extension) return true;
  std::vector<TName> permitted, excluded;
  try {
    // NameConstraints ::= SEQUENCE {permittedSubtrees [0] OPTIONAL, excludedSubtrees [1] OPTIONAL}
    TDerReader fields(TDerReader(extension->Value).Read().Content);
    if (const auto subtrees = fields.ReadIf(0xA0)) permitted = ReadSubtrees(subtrees->Content);
    if (const auto subtrees = fields.ReadIf(0xA1)) excluded = ReadSubtrees(subtrees->Content);
  } catch (const EVlError&) {
    return false;
  }

  const std::vector<TName> names = NamesOf(certificate, isLeaf);
  // A peer chooses both numbers, and waits for their product.
  constexpr std::size_t kMaxComparisons = 1 << 20;
  if (names.size() * (permitted.size() + excluded.size()) > kMaxComparisons) return false;
  return std::ranges::all_of(
      names, [&](const TName& name) { return IsPermitted(name, permitted, excluded); });
}

}  // namespace vornask
