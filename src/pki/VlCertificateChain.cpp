/*
 * Checks certificates against their issuers and gathers the objections as flags in one status set,
 * which the code here only adds to. VerifyChain first judges each certificate with the next one as
 * its issuer, then lets each issuer's constraints bear on what stands below it, and leaves
 * revocation to the end, when the set tells whether the chain is proven. VerifyCertificate does
 * the same for a single pair, but without the constraints, which need the whole chain. An empty
 * set means that nothing was found against it.
 */
#include "pki/VlCertificateChain.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "foundation/VlErrors.h"
#include "pki/NameConstraints.h"
#include "pki/Revocation.h"
#include "pki/certificate/CRLExtensions.h"
#include "pki/certificate/CertificateExtensions.h"

namespace vornask {
namespace {

using enum TVlCertificateStatus;

void CheckValidity(const TVlCertificate& certificate, std::chrono::sys_seconds now,
                   TVlCertificateStatusSet& status) {
  // Both ends are included: with NotAfter at 12:00:00 the certificate is good at that second and
  // expired at 12:00:01. One that isn't valid yet gets the same flag.
  if (now < certificate.GetNotBefore() || now > certificate.GetNotAfter()) status.Add(csExpired);
}

void CheckSignatureStrength(const TVlCertificate& certificate, TVlCertificateStatusSet& status) {
  using enum TVlHashAlgorithm;
  TSignatureParams params;
  try {
    params = SignatureParamsOf(certificate.GetSignatureAlgorithm());
  } catch (const EVlError&) {  // nobody can check it
    status.Add(csInvalidSignature);
    // Without parameters there is no hash to judge.
    return;
  }
  if (params.Hash == haMD5 || params.Hash == haMD4 || params.Hash == haMD2)
    status.Add(csForbiddenSignature);
  if (params.Hash == haSHA1 && certificate.GetKey().GetAlgorithm() == TVlAsymmetricAlgorithm::aaRSA)
    status.Add(csInsecureSignature);
}

void CheckCriticalExtensions(const TVlCertificate& certificate, TVlCertificateStatusSet& status) {
  // An entry here silences the complaint about a critical extension of that kind, so add one only
  // together with code that honours it.
  constexpr std::array<std::string_view, 8> kKnown = {
      "2.5.29.10", "2.5.29.19",           // basic constraints, once and now
      "2.5.29.15", "2.5.29.37",           // key usages
      "2.5.29.17", "2.5.29.31",           // further names, revocation lists
      "2.5.29.32", kNameConstraintsOid};  // policies
  std::array<bool, kKnown.size()> isSeen = {};
  for (const auto& extension : certificate.GetExtensions()) {
    const auto known = std::ranges::find(kKnown, extension->OId.GetValue());
    // "A certificate MUST NOT include more than one instance of a particular extension." (RFC 5280,
    // 4.2): who copies them from a request would let its sender choose which one is read.
    if (known == kKnown.end() ? extension->Critical
                              : std::exchange(isSeen[known - kKnown.begin()], true))
      status.Add(csUnknownCriticalExtension);
  }
}

bool PermitsPolicies(const TVlCertPoliciesExtension& issuer,
                     const TVlCertPoliciesExtension& certificate) {
  // The identifier for any policy. In the issuer it admits all; in the certificate alone it is
  // treated like any other and must be listed above.
  constexpr std::string_view kAnyPolicy = "2.5.29.32.0";
  std::unordered_set<std::string_view> listed;
  for (const TVlPolicy& policy : issuer.Policies) listed.insert(policy.Identifier);
  return listed.contains(kAnyPolicy) ||
         std::ranges::all_of(certificate.Policies, [&](const TVlPolicy& policy) {
           // If the issuer lists A and B, a certificate with A passes and one with A and C
           // doesn't.
           return listed.contains(policy.Identifier);
         });
}

void CheckPolicies(const TVlCertificate& certificate, const TVlCertificate& issuer,
                   TVlCertificateStatusSet& status) {
  const auto* own = certificate.GetExtensions().Find<TVlCertPoliciesExtension>();
  // Policies bind only if the certificate marks them as critical.
  if (!own || !own->Critical) return;
  const auto* above = issuer.GetExtensions().Find<TVlCertPoliciesExtension>();
  // An issuer without policies can't vouch for critical ones below it, unless it is self-issued,
  // as roots are.
  if (above ? !PermitsPolicies(*above, *own) : !issuer.GetIsSelfIssued())
    status.Add(csInvalidPolicies);
}

void CheckIssuer(const TVlCertificate& certificate, const TVlCertificate& issuer,
                 TVlCertificateStatusSet& status) {
  if (certificate.GetIssuerName() != issuer.GetSubjectName()) status.Add(csIssuerNotEqualSubject);
  if (!issuer.GetIsCA()) status.Add(csInvalidBasicConstraints);
  if (!issuer.PermitsUsage(TVlKeyUsageFlag::kfKeyCertSign)) status.Add(csInvalidKeyUsage);
  CheckPolicies(certificate, issuer, status);
  // The length of the key matters only once the signature holds. The order also protects GetKey:
  // VerifySignedBy has caught the error of an unreadable key by then, so the second branch runs
  // only with a key that could be used.
  if (!certificate.VerifySignedBy(issuer))
    status.Add(csInvalidSignature);
  else if (issuer.GetKey().GetIsShort())
    status.Add(csInsecureSignature);
}

// What the issuer at `position` says of all that stands below it.
void CheckConstraints(std::span<const TCertificatePtr> chain, std::size_t position,
                      const TChainCheck& check, TVlCertificateStatusSet& status) {
  const TVlCertificate& issuer = *chain[position];
  // Counts the intermediate certificates between this issuer and the leaf; the leaf itself isn't
  // one of them.
  std::int64_t issuersBelow = 0;
  for (std::size_t i = 0; i < position; ++i) {
    // A certificate that an issuer gave itself, to change its key, is neither counted nor bound.
    const bool isLeaf = i == 0;
    // The leaf is bound even if it is self-issued.
    if (!isLeaf && chain[i]->GetIsSelfIssued()) continue;
    if (!isLeaf) ++issuersBelow;
    // Tells PermitsNames how to take the common name: as plain text in an issuer, as a host in a
    // leaf when a host name was given, and as a possible host in a leaf when none was.
    const auto commonName = !isLeaf                  ? TCommonName::cnText
                            : check.HostName.empty() ? TCommonName::cnPerhapsHost
                                                     : TCommonName::cnHost;
    if (!PermitsNames(issuer, *chain[i], commonName)) status.Add(csInvalidBasicConstraints);
  }
  // In the chain leaf, A, B, root the root has two issuers below it: a limit of 1 is exceeded, a
  // limit of 2 is not. If A is self-issued, the count is 1 and both pass. The first operand tests
  // that there is a limit, not its value, so a limit of 0 does apply.
  if (issuer.GetExtensions().HasAny<TVlCertBasicConstraintsExtension>([&](const auto& constraints) {
        return constraints.PathLenConstraint && issuersBelow > *constraints.PathLenConstraint;
      }))
    status.Add(csInvalidBasicConstraints);
}

void CheckPurpose(const TVlCertificate& certificate, const std::string& purpose,
                  TVlCertificateStatusSet& status) {
  const auto* usages = certificate.GetExtensions().Find<TVlCertExtendedKeyUsageExtension>();
  // Without the extension the key isn't limited to purposes, and an empty purpose asks for none.
  if (!usages || purpose.empty()) return;
  constexpr std::string_view kAnyPurpose = "2.5.29.37.0";
  // An extension that lists no usage at all fails here, since none of its entries can match.
  if (std::ranges::none_of(usages->Usages, [&](const TVlOId& usage) {
        return usage.GetValue() == purpose || usage.GetValue() == kAnyPurpose;
      }))
    status.Add(csInvalidKeyUsage);
}

// All that doesn't depend on the rest of the chain.
void CheckCertificate(const TVlCertificate& certificate, const TVlCertificate* issuer,
                      bool isTrusted, const TChainCheck& check, TVlCertificateStatusSet& status) {
  // Dates and purpose come before the early return, so they are checked for a root as well.
  CheckValidity(certificate, check.Now, status);
  CheckPurpose(certificate, check.Purpose, status);
  if (issuer) CheckIssuer(certificate, *issuer, status);
  // A root is trusted for its key, not for what it signed itself with.
  if (!issuer && (isTrusted || certificate.GetIsSelfSigned())) return;
  // Reached by every certificate that has an issuer here, even if the chain's end is trusted, and
  // by a last one that is neither trusted nor self-signed.
  CheckSignatureStrength(certificate, status);
  CheckCriticalExtensions(certificate, status);
}

}  // namespace

TVlCertificateStatusSet TVlCertificateChain::VerifyCertificate(const TCertificatePtr& certificate,
                                                               const TCertificatePtr& issuer,
                                                               const TChainCheck& check) {
  TVlCertificateStatusSet status;
  if (!issuer && !certificate->GetIsSelfSigned()) status.Add(csUntrustedRoot);
  // Passes false for trust, so with no issuer only a valid self-signature spares the certificate
  // the remaining checks.
  CheckCertificate(*certificate, issuer.get(), false, check, status);
  // The pair is handed over as a chain of two, leaf first. Without an issuer revocation isn't
  // checked.
  if (issuer) CheckRevocation(std::array{certificate, issuer}, check, status);
  return status;
}

TVlCertificateStatusSet TVlCertificateChain::VerifyChain(std::span<const TCertificatePtr> chain,
                                                         bool anchorIsTrusted,
                                                         const TChainCheck& check) {
  TVlCertificateStatusSet status;
  // An empty chain has no end to trust, whatever the caller says of it.
  if (!anchorIsTrusted || chain.empty()) status.Add(csUntrustedRoot);
  for (std::size_t i = 0; i < chain.size(); ++i) {
    const bool isLast = i + 1 == chain.size();
    CheckCertificate(*chain[i], isLast ? nullptr : chain[i + 1].get(), anchorIsTrusted, check,
                     status);
    // Position 0 is the leaf, which has nothing below it to constrain.
    if (i > 0) CheckConstraints(chain, i, check, status);
  }
  // Must follow the loop: the status passed in has to hold every earlier objection, because lists
  // are asked for only when the chain is proven.
  CheckRevocation(chain, check, status);
  return status;
}

}  // namespace vornask
