// What a certificate says of itself: what its key may do, who issued it under which policies, its
// further names.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "foundation/EnumSet.h"
#include "pki/certificate/VlASN1Attribute.h"
#include "pki/certificate/VlExtensions.h"
#include "pki/certificate/VlGeneralNames.h"

namespace vornask {

class TVlCertBasicConstraintsExtension : public TExtension<TVlCertBasicConstraintsExtension> {
 public:
  bool CA = false;
  // Unset when the certificate sets no limit; 0 lets a CA issue to end entities only.
  std::optional<std::int64_t> PathLenConstraint;

  void Decode() override;
  std::string GetText() const override;
};

// In the order of the extension's bits, from 0, and of kKeyUsageNames. Decode casts a bit number
// to a flag, so none may be moved.
enum class TVlKeyUsageFlag : std::uint8_t {
  kfDigitalSignature,
  kfNonRepudiation,
  kfKeyEncipherment,
  kfDataEncipherment,
  kfKeyAgreement,
  kfKeyCertSign,
  kfCRLSign,
  // This and the next mean something only together with kfKeyAgreement.
  kfEncipherOnly,
  kfDecipherOnly,
};
using TVlKeyUsageFlags = TEnumSet<TVlKeyUsageFlag>;

class TVlCertKeyUsageExtension : public TExtension<TVlCertKeyUsageExtension> {
 public:
  // Empty before Decode and when no bit is set.
  TVlKeyUsageFlags KeyUsage;

  void Decode() override;
  std::string GetText() const override;
};

class TVlCertExtendedKeyUsageExtension : public TExtension<TVlCertExtendedKeyUsageExtension> {
 public:
  std::vector<TVlOId> Usages;

  void Decode() override;
  std::string GetText() const override;
};

class TVlCertSubjectKeyIdExtension : public TExtension<TVlCertSubjectKeyIdExtension> {
 public:
  std::string KeyIdentifier;  // 01ab

  void Decode() override;
  std::string GetText() const override { return KeyIdentifier; }
};

class TVlCertAuthorityKeyIdExtension : public TExtension<TVlCertAuthorityKeyIdExtension> {
 public:
  // Of the issuer's key; to be matched with the KeyIdentifier in the issuer's
  // TVlCertSubjectKeyIdExtension.
  std::string KeyIdentifier;  // 01ab
  // With SerialNumber it names the issuer's certificate: this is who issued that one, not who
  // issued the certificate at hand.
  TVlGeneralNames Issuer;
  std::string SerialNumber;  // 01AB

  void Decode() override;
  std::string GetText() const override;
};

struct TVlQualifier {
  // QualifierId tells which are filled: CPSuri for a CPS, the other two for a user notice.
  // ReadQualifier sets them by position, so their order matters.
  std::string QualifierId, CPSuri, Organization, ExplicitText;
};
struct TVlPolicy {
  std::string Identifier;
  std::vector<TVlQualifier> Qualifiers;
};

class TVlCertPoliciesExtension : public TExtension<TVlCertPoliciesExtension> {
 public:
  std::vector<TVlPolicy> Policies;

  void Decode() override;
  std::string GetText() const override;
};

struct TVlPolicyMapping {
  // The issuer takes its own policy, the first, as equal to the second in the domain of the
  // subject.
  TVlOId IssuerDomainPolicy, SubjectDomainPolicy;
};

class TVlCertPolicyMappingsExtension : public TExtension<TVlCertPolicyMappingsExtension> {
 public:
  std::vector<TVlPolicyMapping> Mappings;

  void Decode() override;
  std::string GetText() const override;
};

class TVlCertAlternativeNameExtension : public TExtension<TVlCertAlternativeNameExtension> {
 public:
  TVlGeneralNames Names;

  void Decode() override;
  std::string GetText() const override { return Names.GetText(); }
};
// This and the next add nothing to the base but a type of their own, as the value has the same
// form.
class TVlCertSubjectAlternativeNameExtension
    : public TExtension<TVlCertSubjectAlternativeNameExtension, TVlCertAlternativeNameExtension> {};
class TVlCertIssuerAlternativeNameExtension
    : public TExtension<TVlCertIssuerAlternativeNameExtension, TVlCertAlternativeNameExtension> {};

class TVlCertSubjectDirectoryAttributesExtension
    : public TExtension<TVlCertSubjectDirectoryAttributesExtension> {
 public:
  TVlPKCS7Attributes Attributes;

  void Decode() override;
  std::string GetText() const override;
};

struct TVlInfoAccess {
  // Tells what is found at AccessLocation, such as a responder or the issuer's certificate.
  TVlOId AccessMethod;
  TVlGeneralName AccessLocation;
};

// Where to ask about the issuer of a certificate, or its subject.
class TVlCertInfoAccessExtension : public TExtension<TVlCertInfoAccessExtension> {
 public:
  std::vector<TVlInfoAccess> Accesses;

 protected:
  // Called by the Decode of a derived class with its description; appends to Accesses.
  void DecodeAccesses(TVlASN1Description description);
  // The title is put after each number, as in [1]Authority Info Access.
  std::string GetAccessesText(std::string_view title) const;
};
class TVlCertAuthorityInfoAccessExtension
    : public TExtension<TVlCertAuthorityInfoAccessExtension, TVlCertInfoAccessExtension> {
 public:
  void Decode() override;
  std::string GetText() const override { return GetAccessesText("Authority Info Access"); }
};
class TVlCertSubjectInfoAccessExtension
    : public TExtension<TVlCertSubjectInfoAccessExtension, TVlCertInfoAccessExtension> {
 public:
  void Decode() override;
  std::string GetText() const override { return GetAccessesText("Subject Info Access"); }
};

}  // namespace vornask
