#include "pki/certificate/VlExtensions.h"

#include <algorithm>
#include <array>

#include "foundation/Hex.h"
#include "pki/certificate/CRLExtensions.h"
#include "pki/certificate/CertificateExtensions.h"
#include "pki/certificate/SignedCertificateTimestamps.h"

namespace vornask {
namespace {

using TExtensionPtr = std::unique_ptr<TVlCertificateExtension>;

template <class Extension>
TExtensionPtr Make() {
  return std::make_unique<Extension>();
}

struct TExtensionClass {
  std::string_view OId;
  TExtensionPtr (*Make)();
};

constexpr std::array kClasses = std::to_array<TExtensionClass>({
    {"2.5.29.10", Make<TVlCertBasicConstraintsExtension>},
    {"2.5.29.19", Make<TVlCertBasicConstraintsExtension>},
    {"2.5.29.15", Make<TVlCertKeyUsageExtension>},
    {"2.5.29.37", Make<TVlCertExtendedKeyUsageExtension>},
    {"2.5.29.14", Make<TVlCertSubjectKeyIdExtension>},
    {"2.5.29.35", Make<TVlCertAuthorityKeyIdExtension>},
    {"2.5.29.1", Make<TVlCertAuthorityKeyIdExtension>},
    {"2.5.29.17", Make<TVlCertSubjectAlternativeNameExtension>},
    {"2.5.29.18", Make<TVlCertIssuerAlternativeNameExtension>},
    {"2.5.29.9", Make<TVlCertSubjectDirectoryAttributesExtension>},
    {"2.5.29.32", Make<TVlCertPoliciesExtension>},
    {"2.5.29.33", Make<TVlCertPolicyMappingsExtension>},
    {"2.5.29.31", Make<TVlCertCRLDistributionPointsExtension>},
    {"2.5.29.46", Make<TVlCertFreshestCRLExtension>},
    {"1.3.6.1.5.5.7.1.1", Make<TVlCertAuthorityInfoAccessExtension>},
    {"1.3.6.1.5.5.7.1.11", Make<TVlCertSubjectInfoAccessExtension>},
    {"2.5.29.20", Make<TVlCRLNumberExtension>},
    {"2.5.29.27", Make<TVlCRLDeltaIndicatorExtension>},
    {"2.5.29.28", Make<TVlCRLIssuingDistributionPointExtension>},
    {"2.5.29.21", Make<TVlCRLReasonCodeExtension>},
    {"2.5.29.24", Make<TVlCRLInvalidityDateExtension>},
    {"2.5.29.29", Make<TVlCRLCertificateIssuerExtension>},
    {"1.3.6.1.4.1.11129.2.4.2", Make<TVlCertSignedCertificateTimestampListExtension>},
});

TExtensionPtr MakeExtension(std::string_view oid) {
  const auto* row = std::find_if(kClasses.begin(), kClasses.end(),
                                 [&](const TExtensionClass& c) { return c.OId == oid; });
  return row == kClasses.end() ? Make<TVlCertificateExtension>() : row->Make();
}

}  // namespace

TExtensionPtr TVlCertificateExtension::Create(std::string_view oid, bool critical, TBytes value) {
  TExtensionPtr extension = MakeExtension(oid);
  extension->OId.SetValue(oid);
  extension->Critical = critical;
  extension->Value = std::move(value);
  extension->Decode();
  return extension;
}

std::string TVlCertificateExtension::GetText() const { return BytesToHex(Value); }

TVlASN1Compiler TVlCertificateExtension::DecodeValue(TVlASN1Description description) const {
  TVlASN1Compiler compiler;
  if (!compiler.ParseData(description, Value)) throw EVlError(TVlErrorCode::seWrongExtensionData);
  return compiler;
}

TVlExtensions TVlExtensions::Parse(const TVlLexemInfo& node) {
  TVlExtensions extensions;
  for (const TVlLexemInfo& field : node.GetItems())
    extensions.Add(TVlCertificateExtension::Create(field.GetValueByName("ExtnID").GetAsOID(),
                                                   field.GetValueByName("Critical").GetAsBoolean(),
                                                   field.GetValueByName("ExtnValue").GetAsBytes()));
  return extensions;
}

const TVlCertificateExtension* TVlExtensions::FindByOid(std::string_view oid) const {
  const auto found =
      std::find_if(begin(), end(), [=](const auto& e) { return e->OId.GetValue() == oid; });
  return found == end() ? nullptr : found->get();
}

const TVlCertificateExtension* TVlExtensions::FindExtensionByClass(
    const std::type_info& type) const {
  const auto found = std::find_if(begin(), end(), [&](const auto& extension) {
    const TVlCertificateExtension& object = *extension;
    return typeid(object) == type;
  });
  return found == end() ? nullptr : found->get();
}

}  // namespace vornask
