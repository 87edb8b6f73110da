#include "pki/NameConstraints.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/HostName.h"
#include "pki/asn1/DerReader.h"
#include "pki/certificate/CertificateExtensions.h"

namespace vornask {
namespace {

// The tags of GeneralName
constexpr std::uint8_t kMailbox = 0x81, kHost = 0x82, kDirectoryName = 0xA4, kAddress = 0x87;
constexpr std::uint8_t kInParts = 0x20;  // added to the tag of a text or an address

struct TName {
  std::uint8_t Tag;
  TBytes Content;

  std::string_view GetText() const { return AsText(Content); }
};

// What a directory name is compared by: each level with its length, so that one name stands above
// another when the other starts with it. Whatever their string types, case and blanks, names are
// the same as people read them: else a subordinate could spell itself out of an exclusion.
std::string Normalized(const TVlASN1Attribute& attribute) {
  const std::string value = attribute.Value.GetAsString();
  std::string text = attribute.OId.GetValue() + '=';
  for (const char c : Trim(value))
    if (c != ' ' || text.back() != ' ') text += LowerAscii(c);
  return text;
}
std::string Normalized(TByteView name) {
  const auto withLength = [](const std::string& text) {
    return std::to_string(text.size()) + ':' + text;
  };
  TVlDistinguishedName decoded;
  if (!decoded.Decode(name)) throw EVlError(TVlErrorCode::seWrongExtensionData);
  std::string levels;
  for (const TVlRelativeDistinguishedName& level : decoded.Levels) {
    std::vector<std::string> attributes;
    for (const TVlASN1Attribute& attribute : level.Attributes)
      attributes.push_back(withLength(Normalized(attribute)));
    std::ranges::sort(attributes);
    std::string text;
    for (const std::string& attribute : attributes) text += attribute;
    levels += withLength(text);
  }
  return levels;
}

void AddName(std::vector<TName>& names, std::uint8_t tag, TByteView content) {
  // BER lets texts and addresses come in parts, under another tag that no constraint has.
  for (const std::uint8_t whole : {kMailbox, kHost, kAddress})
    if (tag == (whole | kInParts)) throw EVlError(TVlErrorCode::seWrongExtensionData);
  const std::string directoryName = tag == kDirectoryName ? Normalized(content) : "";
  if (tag == kDirectoryName) content = AsBytes(directoryName);
  names.push_back({tag, {content.begin(), content.end()}});
}

// As what a common name can be compared with a host that is asked for
void AddCommonName(std::vector<TName>& names, const std::string& text, TCommonName kind) {
  const bool isHost = kind == TCommonName::cnHost || (kind == TCommonName::cnPerhapsHost &&
                                                      text.find('.') != text.npos && IsAscii(text));
  // People, mailboxes and companies have dots too, but also signs that no host has.
  if (!isHost || text.find_first_of(" \"&'()+,/;@\\") != text.npos) return;
  AddName(names, kHost, AsBytes(text));
  const TBytes address = ParseAddress(text);
  if (!address.empty()) AddName(names, kAddress, address);
}

std::vector<TName> NamesOf(const TVlCertificate& certificate, TCommonName commonName) {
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
      if (!hasHosts && attribute.OId.GetValue() == "2.5.4.3")
        AddCommonName(names, text, commonName);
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
      return name.GetText().starts_with(base.GetText());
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

bool PermitsNames(const TVlCertificate& issuer, const TVlCertificate& certificate,
                  TCommonName commonName) {
  const TVlCertificateExtension* extension = issuer.GetExtensions().FindByOid(kNameConstraintsOid);
  if (!extension) return true;
  std::vector<TName> names, permitted, excluded;
  try {
    names = NamesOf(certificate, commonName);
    // NameConstraints ::= SEQUENCE {permittedSubtrees [0] OPTIONAL, excludedSubtrees [1] OPTIONAL}
    TDerReader fields(TDerReader(extension->Value).Read().Content);
    if (const auto subtrees = fields.ReadIf(0xA0)) permitted = ReadSubtrees(subtrees->Content);
    if (const auto subtrees = fields.ReadIf(0xA1)) excluded = ReadSubtrees(subtrees->Content);
  } catch (const EVlError&) {
    return false;
  }

  // A peer chooses both numbers, and waits for their product.
  constexpr std::size_t kMaxComparisons = 1 << 20;
  if (names.size() * (permitted.size() + excluded.size()) > kMaxComparisons) return false;
  return std::ranges::all_of(
      names, [&](const TName& name) { return IsPermitted(name, permitted, excluded); });
}

}  // namespace vornask
