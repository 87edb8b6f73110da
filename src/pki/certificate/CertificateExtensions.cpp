/*
 * Decodes extensions that a certificate carries and writes them as text. DecodeValue parses the
 * value by a description, and Decode copies names, numbers and identifiers into members; GetText
 * reads only those, so it comes after Decode. Two extensions are read in an old and a new form,
 * and their own identifier, OId, picks the description. Lists are appended to, so Decode is to run
 * once on an object.
 */
#include "pki/certificate/CertificateExtensions.h"

#include <array>

#include "foundation/Format.h"
#include "foundation/Hex.h"
#include "foundation/JoinTexts.h"
#include "pki/asn1/OidNames.h"

namespace vornask {
namespace {

using enum TVlASN1Description;

constexpr std::string_view kNextLine = "; \r\n";

// The index is both the bit in the extension and the value of TVlKeyUsageFlag, so the order is
// fixed.
constexpr std::array<std::string_view, 9> kKeyUsageNames = {
    "Digital Signature", "Non-Repudiation", "Key Encipherment",
    "Data Encipherment", "Key Agreement",   "Certificate Signing",
    "CRL Signing",       "Encipher Only",   "Decipher Only"};

constexpr std::string_view kCPSQualifier = "1.3.6.1.5.5.7.2.1";
constexpr std::string_view kUserNoticeQualifier = "1.3.6.1.5.5.7.2.2";

// The identifier and the chosen alternative must agree. A CPS identifier with a user notice, or an
// identifier other than these two, throws and ends the Decode of the whole extension.
TVlQualifier ReadQualifier(const TVlLexemInfo& node) {
  TVlQualifier qualifier{node.GetValueByName("QualifierId").GetAsOID(), {}, {}, {}};
  const TVlLexemInfo& content = node.GetValueByName("Qualifier");
  if (qualifier.QualifierId == kCPSQualifier && content.GetName() == "CPSuri") {
    qualifier.CPSuri = content.GetAsString();
  } else if (qualifier.QualifierId == kUserNoticeQualifier && content.GetName() == "UserNotice") {
    qualifier.Organization = content.GetValueByName("Organization").GetAsString();
    qualifier.ExplicitText = content.GetValueByName("ExplicitText").GetAsString();
  } else {
    throw EVlError(TVlErrorCode::seWrongExtensionData);
  }
  return qualifier;
}

std::string NameOrOid(const std::string& oid) { return std::string(TVlOId(oid).GetName()); }

}  // namespace

void TVlCertBasicConstraintsExtension::Decode() {
  // The old form has a BIT STRING in place of the flag CA.
  const bool isOldForm = OId.GetValue() == "2.5.29.10";
  const TVlASN1Compiler value = DecodeValue(isOldForm ? asn1_BASIC_CONSTRAINTS_EXTENSION_DESC
                                                      : asn1_BASIC_CONSTRAINTS2_EXTENSION_DESC);
  if (isOldForm) {
    const TBytes subjectType = value.GetValueByName("SubjectType").GetAsBytes();
    // Bit 0, the highest of the first octet, marks a CA: 0x80 sets it, 0x40 doesn't. The test for
    // an empty value must come first.
    CA = !subjectType.empty() && (subjectType[0] & 0x80) != 0;
  } else {
    CA = value.GetValueByName("CA").GetAsBoolean();
  }
  const TVlLexemInfo& length = value.GetValueByName("Len");
  // An absent length must stay unset, as 0 would forbid any further CA below this one.
  if (!length.GetIsNull()) PathLenConstraint = length.GetAsInteger();
}

std::string TVlCertBasicConstraintsExtension::GetText() const {
  return std::string("Subject Type=") + (CA ? "CA" : "End Entity") + "; Path Length Constraint=" +
         (PathLenConstraint ? std::to_string(*PathLenConstraint) : "None");
}

// Reads bits as ReadReasons does, but here bit 0 counts, so the bit number is the flag itself. The
// octet 0x06 has bits 5 and 6 and gives kfKeyCertSign and kfCRLSign.
void TVlCertKeyUsageExtension::Decode() {
  const TBytes bits = DecodeValue(asn1_KEY_USAGE_EXTENSION_DESC).GetRoot().GetAsBytes();
  // The value may end early, as DER drops zero bits at the end. kfDecipherOnly, bit 8, lies in the
  // second octet.
  for (std::size_t i = 0; i < kKeyUsageNames.size() && i / 8 < bits.size(); ++i)
    if ((bits[i / 8] << i % 8 & 0x80) != 0) KeyUsage.Add(static_cast<TVlKeyUsageFlag>(i));
}

std::string TVlCertKeyUsageExtension::GetText() const {
  std::vector<std::string_view> names;
  for (std::size_t i = 0; i < kKeyUsageNames.size(); ++i)
    if (KeyUsage.Contains(static_cast<TVlKeyUsageFlag>(i))) names.push_back(kKeyUsageNames[i]);
  return JoinTexts(names, ", ", [](std::string_view name) { return name; });
}

void TVlCertExtendedKeyUsageExtension::Decode() {
  const TVlASN1Compiler value = DecodeValue(asn1_EXTENDED_KEY_USAGE_EXTENSION_DESC);
  for (const TVlLexemInfo& item : value.GetRoot().GetItems())
    Usages.emplace_back(item.GetValueByName("ID").GetAsOID());
}

std::string TVlCertExtendedKeyUsageExtension::GetText() const {
  return JoinTexts(Usages, ", ", [](const TVlOId& usage) {
    return std::string(usage.GetName()) + " (" + usage.GetValue() + ")";
  });
}

void TVlCertSubjectKeyIdExtension::Decode() {
  // The content without tag and length, in the same form as the KeyIdentifier of the authority key
  // extension, so the two can be compared.
  KeyIdentifier =
      BytesToHex(DecodeValue(asn1_SUBJECT_KEY_ID_EXTENSION_DESC).GetRoot().GetAsBytes());
}

void TVlCertAuthorityKeyIdExtension::Decode() {
  const bool isOldForm = OId.GetValue() == "2.5.29.1";
  const TVlASN1Compiler value = DecodeValue(isOldForm ? asn1_AUTHORITY_KEY_ID_EXTENSION_DESC2
                                                      : asn1_AUTHORITY_KEY_ID_EXTENSION_DESC);
  KeyIdentifier = BytesToHex(value.GetValueByName("KeyID").GetAsBytes());
  // As text, since a serial number may be longer than the 8 octets of GetAsInteger.
  SerialNumber = value.GetValueByName("SerialNumber").GetAsString();
  const TVlLexemInfo& issuer = value.GetValueByName("Issuer");
  // The new form holds general names. In the old one each element wraps a directory name, for
  // which the loop below builds the general name itself, its Value included.
  if (!isOldForm) {
    Issuer = TVlGeneralNames::Parse(issuer);
    return;
  }
  for (const TVlLexemInfo& item : issuer.GetItems()) {
    TVlGeneralName name;
    name.DirectoryName = TVlDistinguishedName::Parse(item.GetValueByName("DirectoryName"));
    name.Value = name.DirectoryName.GetText();
    Issuer.Add(std::move(name));
  }
}

std::string TVlCertAuthorityKeyIdExtension::GetText() const {
  // Written even when empty; the other two parts appear only with a value.
  std::string text = "KeyID=" + KeyIdentifier;
  if (Issuer.GetCount() > 0) text += "; \r\nCertificate Issuer: \r\n" + Issuer.GetText();
  if (!SerialNumber.empty()) text += "; \r\nCertificate SerialNumber=" + SerialNumber;
  return text;
}

void TVlCertPoliciesExtension::Decode() {
  const TVlASN1Compiler value = DecodeValue(asn1_CERTIFICATE_POLICIES_EXTENSION_DESC);
  for (const TVlLexemInfo& item : value.GetRoot().GetItems()) {
    TVlPolicy policy{item.GetValueByName("Identifier").GetAsOID(), {}};
    for (const TVlLexemInfo& qualifier : item.GetValueByName("Qualifiers").GetItems())
      policy.Qualifiers.push_back(ReadQualifier(qualifier));
    // Added only when its qualifiers are read. If one of them throws, the policies before it stay
    // in the list.
    Policies.push_back(std::move(policy));
  }
}

std::string TVlCertPoliciesExtension::GetText() const {
  int policyNumber = 0;
  return JoinTexts(Policies, kNextLine, [&](const TVlPolicy& policy) {
    // Counted up before the qualifiers, which use it as their first number: [1], [1,1], [1,2],
    // [2], [2,1]. This needs JoinTexts to go through the policies once and in order.
    std::string text = Format("[%d]Certificate Policy: \r\nPolicy Identifier=%s", ++policyNumber,
                              NameOrOid(policy.Identifier));
    int number = 0;
    for (const TVlQualifier& qualifier : policy.Qualifiers) {
      text += Format("; \r\n[%d,%d]Policy Qualifier Info: \r\nPolicy Qualifier Id=%s; Qualifier: ",
                     policyNumber, ++number, NameOrOid(qualifier.QualifierId));
      // ReadQualifier lets only two kinds through, so what isn't a CPS is a user notice.
      if (qualifier.QualifierId == kCPSQualifier) {
        text += qualifier.CPSuri;
        continue;
      }
      if (!qualifier.Organization.empty()) text += "Organization=" + qualifier.Organization + "; ";
      text += "Explicit Text=" + qualifier.ExplicitText;
    }
    return text;
  });
}

void TVlCertPolicyMappingsExtension::Decode() {
  const TVlASN1Compiler value = DecodeValue(asn1_POLICY_MAPPINGS_EXTENSION_DESC);
  for (const TVlLexemInfo& mapping : value.GetRoot().GetItems()) {
    Mappings.push_back({TVlOId(mapping.GetValueByName("IssuerDomainPolicy").GetAsOID()),
                        TVlOId(mapping.GetValueByName("SubjectDomainPolicy").GetAsOID())});
  }
}

std::string TVlCertPolicyMappingsExtension::GetText() const {
  return JoinTexts(Mappings, kNextLine, [](const TVlPolicyMapping& mapping) {
    return Format("Issuer Domain Policy=%s, Subject Domain Policy=%s",
                  mapping.IssuerDomainPolicy.GetName(), mapping.SubjectDomainPolicy.GetName());
  });
}

void TVlCertAlternativeNameExtension::Decode() {
  Names = TVlGeneralNames::Parse(DecodeValue(asn1_ALTERNATIVE_NAME_EXTENSION_DESC).GetRoot());
}

void TVlCertSubjectDirectoryAttributesExtension::Decode() {
  // The attributes have the form of those in PKCS #7, a type with a set of values, so that parser
  // serves here.
  Attributes =
      ParsePKCS7Attributes(DecodeValue(asn1_SUBJECT_DIRECTORY_ATTRIBUTES_EXTENSION_DESC).GetRoot());
}

std::string TVlCertSubjectDirectoryAttributesExtension::GetText() const {
  return JoinTexts(Attributes, kNextLine, [](const TVlPKCS7Attribute& attribute) {
    return std::string(attribute.OId.GetName()) + ": " +
           JoinTexts(attribute.Values, ", ", [](const auto& value) { return value.GetAsString(); });
  });
}

// Both kinds of access have the same fields and differ in the description that the caller passes.
void TVlCertInfoAccessExtension::DecodeAccesses(TVlASN1Description description) {
  const TVlASN1Compiler value = DecodeValue(description);
  for (const TVlLexemInfo& access : value.GetRoot().GetItems()) {
    Accesses.push_back({TVlOId(access.GetValueByName("AccessMethod").GetAsOID()),
                        TVlGeneralName::Parse(access.GetValueByName("AccessLocation"))});
  }
}

std::string TVlCertInfoAccessExtension::GetAccessesText(std::string_view title) const {
  int number = 0;
  return JoinTexts(Accesses, kNextLine, [&](const TVlInfoAccess& access) {
    return Format("[%d]%s \r\nAccess Method=%s (%s); \r\nAlternative Name: %s", ++number, title,
                  access.AccessMethod.GetName(), access.AccessMethod.GetValue(),
                  access.AccessLocation.GetText());
  });
}

void TVlCertAuthorityInfoAccessExtension::Decode() {
  DecodeAccesses(asn1_AUTHORITY_INFO_ACCESS_EXTENSION_DESC);
}
void TVlCertSubjectInfoAccessExtension::Decode() {
  DecodeAccesses(asn1_SUBJECT_INFO_ACCESS_EXTENSION_DESC);
}

}  // namespace vornask
