// Certificate revocation lists: immutable once read, shared by all threads.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>

#include "foundation/Bytes.h"
#include "pki/CertificateStatus.h"
#include "pki/RevokedEntries.h"
#include "pki/VlCertificate.h"
#include "pki/certificate/CRLExtensions.h"

namespace vornask {

class TVlCRL;
using TCRLPtr = std::shared_ptr<const TVlCRL>;

// Those for which an issuer may keep lists of their own
constexpr auto kAllCRLReasons = TVlCRLReasons::FromBits(0xFF);

class TVlCRL {
 public:
  // PEM wherever it stands in the text, or DER. seWrongCRLContext
  static TCRLPtr Import(TByteView file);
  TBytes Export(TVlCertificateEncoding encoding) const;
  ~TVlCRL();

  TByteView GetRawData() const;  // in DER
  int GetVersion() const;        // 2 for all that have extensions
  const TVlDistinguishedName& GetIssuerName() const;
  std::string GetIssuer() const;  // as people call it
  TVlASN1AlgorithmIdentifier GetSignatureAlgorithm() const;
  TByteView GetSignature() const;
  std::chrono::sys_seconds GetThisUpdate() const;
  std::optional<std::chrono::sys_seconds> GetNextUpdate() const;
  const TVlExtensions& GetExtensions() const;
  TVlRevokedCertificates GetRevokedCertificates() const;

  // Why the certificate is revoked; nothing when it isn't listed. A delta list may say that it no
  // longer is: crRemoveFromCRL.
  std::optional<TVlCRLReason> FindRevocation(const TVlCertificate& certificate) const;
  // Whether the list speaks of such certificates, as published at that point.
  bool CoversCertificate(const TVlCertificate& certificate,
                         const TVlCRLDistributionPoint& point) const;
  // For which reasons certificates are listed there.
  TVlCRLReasons GetReasons(const TVlCRLDistributionPoint& point) const;
  bool GetIsDelta() const;                       // holds only changes
  bool HasUnknownCriticalExtension() const;      // means something else than we'd read
  bool MatchesDelta(const TVlCRL& delta) const;  // whether it amends this list
  // Whether it amends only later ones: what changed before is missing there.
  bool IsBeforeBaseOf(const TVlCRL& delta) const;
  bool VerifySignedBy(const TVlCertificate& issuer) const;
  void CheckIssuer(const TVlCertificate& issuer, TVlCertificateStatusSet& status) const;
  bool IsEqual(const TVlCRL& other) const;

 private:
  struct TContent;

  explicit TVlCRL(TBytes file);

  std::unique_ptr<const TContent> content_;
};

}  // namespace vornask
