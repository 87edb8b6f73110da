// What the check of a certificate and its chain can find wrong.
#pragma once

#include <array>
#include <cstdint>

#include "foundation/EnumSet.h"
#include "foundation/VlErrors.h"

namespace vornask {

enum class TVlCertificateStatus : std::uint8_t {  // of several, the highest is reported
  csValid,
  csOtherError,
  csExpired,
  csInsecureSignature,
  csForbiddenSignature,
  csInvalidPolicies,
  csUnknownCriticalExtension,
  csCRLNotFound,
  csCRLIsNotValid,
  csCertificateIsRevoked,
  csInvalidBasicConstraints,
  csInvalidKeyUsage,
  csIssuerNotEqualSubject,
  csInvalidSubjectName,
  csUntrustedRoot,
  csInvalidSignature
};
using TVlCertificateStatusSet = TEnumSet<TVlCertificateStatus>;

// What is thrown for a set of them that isn't empty.
constexpr TVlErrorCode GetStatusErrorCode(TVlCertificateStatusSet status) {
  using enum TVlErrorCode;
  constexpr std::array kCodes = {
      seCertificateNotValid,  // csValid alone is no error
      seCertificateNotValid, seCertNotValidityPeriod, seInsecureSignature,
      seForbiddenSignature,  seInvalidPolicies,       seUnknownCriticalExtension,
      seCRLNotFound,         seCRLIsNotValid,         seCertificateIsRevoked,
      seCertCANotValid,      seCertKeyUsageNotValid,  seIssuerNotEqualSubject,
      seInvalidSubjectName,  seCertNotTrusted,        seCertSignatureNotValid};
  std::size_t highest = kCodes.size() - 1;
  while (highest > 0 && !status.Contains(static_cast<TVlCertificateStatus>(highest))) --highest;
  return kCodes[highest];
}

}  // namespace vornask
