/*
 * Turns the DER values of revocation extensions into fields, and the fields into text. A Decode
 * parses the value with DecodeValue and copies what it needs out of the tree, which is gone when
 * it returns; GetText works from the fields alone. Reasons come as bits in distribution points and
 * as codes in entries, and kReasons ties both to the enumeration.
 */
#include "pki/certificate/CRLExtensions.h"

#include <algorithm>
#include <array>

#include "foundation/JoinTexts.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Values.h"

namespace vornask {
namespace {

using enum TVlASN1Description;

// In the order of the enumeration, which is that of the flags too, one behind. Codes of entries
// count differently.
struct TReasonInfo {
  std::string_view Name;
  int Code;
};
// A row's index is the value of TVlCRLReason, so rows and enumeration must change together.
// Privilege Withdrawn is row 6, bit 7 and code 9. The last two rows have no bit.
constexpr std::array kReasons = std::to_array<TReasonInfo>({
    {"Key Compromise", 1},
    {"CA Compromise", 2},
    {"Affiliation Changed", 3},
    {"Superseded", 4},
    {"Cessation Of Operation", 5},
    {"Certificate Hold", 6},
    {"Privilege Withdrawn", 9},
    {"AA Compromise", 10},
    {"Remove From CRL", 8},
    {"Unspecified", 0},
});
constexpr std::size_t kFlagCount = 9;  // the first isn't used

// GetName gives the alternative that was chosen. With neither of the two the result is empty, and
// the texts leave the name out.
TVlGeneralNames ReadPointName(const TVlLexemInfo& node) {
  if (node.GetName() == "FullName") return TVlGeneralNames::Parse(node);
  TVlGeneralNames names;
  if (node.GetName() == "NameRelativeToCRLIssuer")
    names.Add({"Relative Name", TVlRelativeDistinguishedName::Parse(node).GetText(), {}});
  return names;
}

std::string FlagText(std::string_view name, bool value) {
  return std::string(name) + (value ? "=True" : "=False");
}

}  // namespace

// Bit 0 of a BIT STRING is the highest of its first octet, so the shift brings bit i to 0x80. The
// octet 0x60 has bits 1 and 2 and gives crKeyCompromise and crCACompromise.
TVlCRLReasons TVlCRLDistributionPoint::ReadReasons(const TVlLexemInfo& node) {
  TVlCRLReasons reasons;
  const TBytes bits = node.GetAsBytes();
  // DER drops zero bits at the end, so the value may be shorter than the flags; bits beyond it
  // count as unset. Bit 8 needs a second octet.
  for (std::size_t i = 1; i < kFlagCount && i / 8 < bits.size(); ++i)
    if ((bits[i / 8] << i % 8 & 0x80) != 0) reasons.Add(static_cast<TVlCRLReason>(i - 1));
  return reasons;
}

std::string TVlCRLDistributionPoint::ReasonsToText(TVlCRLReasons reasons) {
  std::vector<std::string_view> names;
  for (std::size_t i = 0; i < kReasons.size(); ++i)
    if (reasons.Contains(static_cast<TVlCRLReason>(i))) names.push_back(kReasons[i].Name);
  return JoinTexts(names, ", ", [](std::string_view name) { return name; });
}

void TVlCertCRLDistributionPointsExtension::Decode() {
  // Held in a variable because the loop walks references into its tree, which a temporary could
  // take away before the first pass. The one-line reads below use theirs up within one expression.
  const TVlASN1Compiler value = DecodeValue(asn1_CRL_DISTRIBUTION_POINTS_EXTENSION_DESC);
  for (const TVlLexemInfo& point : value.GetRoot().GetItems()) {
    Points.push_back({ReadPointName(point.GetValueByName("DistributionPoint")),
                      TVlCRLDistributionPoint::ReadReasons(point.GetValueByName("Reasons")),
                      TVlGeneralNames::Parse(point.GetValueByName("CRLIssuer"))});
  }
}

std::string TVlCertCRLDistributionPointsExtension::GetText() const {
  int number = 0;
  return JoinTexts(Points, "; \r\n", [&](const TVlCRLDistributionPoint& point) {
    std::string text = "[" + std::to_string(++number) + "]CRL Distribution Point \r\n";
    // Drops the title together with an empty content, so an absent field leaves no trace.
    const auto add = [&](std::string_view title, const std::string& content) {
      if (!content.empty()) text.append(title).append(content);
    };
    add("Distribution Point Name: \r\n", point.DistributionPoint.GetText());
    add("; \r\nCRL Reasons=", TVlCRLDistributionPoint::ReasonsToText(point.Reasons));
    add("; \r\nCRL Issuer: \r\n", point.CRLIssuer.GetText());
    return text;
  });
}

// Kept as text, since a list number may have 20 octets and GetAsInteger holds 8.
void TVlCRLNumberExtension::Decode() {
  CRLNumber = DecodeValue(asn1_CRL_NUMBER_EXTENSION_DESC).GetRoot().GetAsString();
}
void TVlCRLDeltaIndicatorExtension::Decode() {
  BaseCRLNumber = DecodeValue(asn1_CRL_NUMBER_EXTENSION_DESC).GetRoot().GetAsString();
}

void TVlCRLIssuingDistributionPointExtension::Decode() {
  const TVlASN1Compiler value = DecodeValue(asn1_CRL_ISSUING_DISTRIBUTION_POINT_EXTENSION_DESC);
  DistributionPoint = ReadPointName(value.GetValueByName("DistributionPoint"));
  OnlySomeReasons = TVlCRLDistributionPoint::ReadReasons(value.GetValueByName("OnlySomeReasons"));
  // The flags default to false in the standard, and GetAsBoolean gives false for an absent one.
  IndirectCRL = value.GetValueByName("IndirectCRL").GetAsBoolean();
  OnlyContainsUserCerts = value.GetValueByName("OnlyContainsUserCerts").GetAsBoolean();
  OnlyContainsCACerts = value.GetValueByName("OnlyContainsCACerts").GetAsBoolean();
  OnlyContainsAttributeCerts = value.GetValueByName("OnlyContainsAttributeCerts").GetAsBoolean();
}

std::string TVlCRLIssuingDistributionPointExtension::GetText() const {
  std::string text = "Issuing CRL Distribution Point \r\n";
  if (const std::string names = DistributionPoint.GetText(); !names.empty())
    text += "Distribution Point Name: \r\n" + names + "\r\n";
  text += FlagText("Only Contains User Certs", OnlyContainsUserCerts) + "; \r\n";
  text += FlagText("Only Contains CA Certs", OnlyContainsCACerts) + "; \r\n";
  // An empty set means no limit to certain reasons, so its line is left out, while the flags are
  // written even when false.
  if (!OnlySomeReasons.IsEmpty())
    text +=
        "Only Some Reasons=" + TVlCRLDistributionPoint::ReasonsToText(OnlySomeReasons) + "; \r\n";
  text += FlagText("Indirect CRL", IndirectCRL) + "; \r\n";
  return text + FlagText("Only Contains Attribute Certs", OnlyContainsAttributeCerts);
}

void TVlCRLReasonCodeExtension::Decode() {
  const auto code = DecodeValue(asn1_CRL_REASON_EXTENSION_DESC).GetRoot().GetAsInteger();
  const auto* row = std::find_if(kReasons.begin(), kReasons.end(),
                                 [=](const TReasonInfo& reason) { return reason.Code == code; });
  // Code 9 is found in row 6 and becomes crPrivilegeWithdrawn. A code without a row, such as 7,
  // leaves Reason as it was, crUnspecified on a new object.
  if (row != kReasons.end()) Reason = static_cast<TVlCRLReason>(row - kReasons.begin());
}

std::string TVlCRLReasonCodeExtension::GetText() const {
  return "CRL Reason: " + std::string(kReasons[static_cast<std::size_t>(Reason)].Name);
}

void TVlCRLInvalidityDateExtension::Decode() {
  const auto date = DecodeValue(asn1_CRL_INVALIDITY_DATE_EXTENSION_DESC).GetRoot().GetAsDateTime();
  // An absent date comes back as none, which mustn't be dereferenced below.
  if (!date) throw EVlError(TVlErrorCode::seWrongExtensionData);
  InvalidityDate = *date;
}

std::string TVlCRLInvalidityDateExtension::GetText() const {
  return "Invalidity Date: " + TimeToText(InvalidityDate);
}

void TVlCRLCertificateIssuerExtension::Decode() {
  Issuer =
      TVlGeneralNames::Parse(DecodeValue(asn1_CRL_CERTIFICATE_ISSUER_EXTENSION_DESC).GetRoot());
}

}  // namespace vornask
