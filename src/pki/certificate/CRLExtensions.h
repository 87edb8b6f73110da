// Revocation: where a certificate's issuer publishes its lists, and what lists and their entries
// say of themselves.
#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "foundation/EnumSet.h"
#include "pki/certificate/VlExtensions.h"
#include "pki/certificate/VlGeneralNames.h"

namespace vornask {

// The values are row numbers of kReasons in CRLExtensions.cpp, and the first eight are the bits of
// a BIT STRING less one. A new value needs a row at the same place.
enum class TVlCRLReason : std::uint8_t {
  crKeyCompromise,
  crCACompromise,
  crAffiliationChanged,
  crSuperseded,
  crCessationOfOperation,
  crCertificateHold,
  crPrivilegeWithdrawn,
  crAACompromise,
  crRemoveFromCRL,
  crUnspecified,
};
using TVlCRLReasons = TEnumSet<TVlCRLReason>;

struct TVlCRLDistributionPoint {
  TVlGeneralNames DistributionPoint;
  TVlCRLReasons Reasons;      // empty: all
  TVlGeneralNames CRLIssuer;  // empty: the certificate's

  static TVlCRLReasons ReadReasons(const TVlLexemInfo& node);  // of a BIT STRING
  static std::string ReasonsToText(TVlCRLReasons reasons);     // Key Compromise, Superseded
};

class TVlCertCRLDistributionPointsExtension
    : public TExtension<TVlCertCRLDistributionPointsExtension> {
 public:
  // Decode appends, so it is to run once on an object.
  std::vector<TVlCRLDistributionPoint> Points;

  void Decode() override;
  std::string GetText() const override;
};
// Has the syntax of its base and takes over Decode and GetText, so its text bears the base's title
// too.
class TVlCertFreshestCRLExtension
    : public TExtension<TVlCertFreshestCRLExtension, TVlCertCRLDistributionPointsExtension> {};

class TVlCRLNumberExtension : public TExtension<TVlCRLNumberExtension> {
 public:
  std::string CRLNumber;  // 01AB

  void Decode() override;
  std::string GetText() const override { return "CRL Number: " + CRLNumber; }
};

class TVlCRLDeltaIndicatorExtension : public TExtension<TVlCRLDeltaIndicatorExtension> {
 public:
  // Of the complete list that this one adds its changes to.
  std::string BaseCRLNumber;  // 01AB

  void Decode() override;
  std::string GetText() const override { return "Base CRL Number: " + BaseCRLNumber; }
};

class TVlCRLIssuingDistributionPointExtension
    : public TExtension<TVlCRLIssuingDistributionPointExtension> {
 public:
  TVlGeneralNames DistributionPoint;
  // Empty when the list isn't limited to certain reasons.
  TVlCRLReasons OnlySomeReasons;
  // The list may hold certificates of other issuers, which its entries then name by
  // TVlCRLCertificateIssuerExtension.
  bool IndirectCRL = false;
  bool OnlyContainsUserCerts = false;
  bool OnlyContainsCACerts = false;
  bool OnlyContainsAttributeCerts = false;

  void Decode() override;
  std::string GetText() const override;
};

class TVlCRLReasonCodeExtension : public TExtension<TVlCRLReasonCodeExtension> {
 public:
  // Also the result for a code that Decode doesn't know.
  TVlCRLReason Reason = TVlCRLReason::crUnspecified;

  void Decode() override;
  std::string GetText() const override;
};

class TVlCRLInvalidityDateExtension : public TExtension<TVlCRLInvalidityDateExtension> {
 public:
  // In UTC; the start of 1970 until Decode has run.
  std::chrono::sys_seconds InvalidityDate;

  void Decode() override;
  std::string GetText() const override;
};

class TVlCRLCertificateIssuerExtension : public TExtension<TVlCRLCertificateIssuerExtension> {
 public:
  // Holds for the entries after it too, until one names another issuer, so whoever walks a list
  // has to carry it along.
  TVlGeneralNames Issuer;

  void Decode() override;
  std::string GetText() const override { return "Certificate Issuer: \r\n" + Issuer.GetText(); }
};

}  // namespace vornask
