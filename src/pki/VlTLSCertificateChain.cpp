/*
 * Finds the best way from a server's or client's own certificate up to a trusted one and reports
 * what is wrong with it. CheckChain runs TChainSearch, which tries issuers depth first, has each
 * complete chain judged and keeps the one with the least grave faults. Only that chain then goes
 * through the revocation check, the rule for self-signed certificates and CheckLeaf, in this
 * order, each working on the same status.
 */
#include "pki/VlTLSCertificateChain.h"

#include <algorithm>

#include "foundation/VlErrors.h"
#include "pki/HostName.h"
#include "pki/Revocation.h"
#include "pki/SystemRootStore.h"
#include "pki/certificate/CertificateExtensions.h"

namespace vornask {
namespace {

using enum TVlCertificateStatus;

// Certificates that name each other in circles and by the dozen must not keep us busy.
constexpr std::size_t kMaxChainLength = 10;
// Counts signature checks in FindIssuers and the length of each judged chain. It is tested between
// steps, so the count can pass it: a chain of 10 judged at 95 ends the search at 105.
constexpr int kMaxSignatures = 100;

// Compares the encoded bytes, as the same certificate may be here as several objects, one received
// and one from a store.
bool IsSame(const TCertificatePtr& a, const TCertificatePtr& b) {
  return std::ranges::equal(a->GetRawData(), b->GetRawData());
}
bool Contains(std::span<const TCertificatePtr> certificates, const TCertificatePtr& certificate) {
  return std::ranges::any_of(certificates, [&](const auto& c) { return IsSame(c, certificate); });
}

// Keeps references to its arguments, which must outlive it, and serves for one Run. `received`
// must not be empty.
class TChainSearch {
 public:
  TChainSearch(std::span<const TCertificatePtr> received, const TTrustAnchors& trust,
               const TChainCheck& check)
      : received_(received), trust_(trust), check_(check) {}

  TVlTLSCertificateChain Run() {
    chain_ = {received_.front()};
    Extend();
    // best_ is set by now: the first descent ends at a certificate without further issuers at the
    // latest, and that chain is judged.
    return std::move(*best_);
  }

 private:
  // Tries all ways on from the end of the chain. True once a chain without a fault is found, or too
  // much was tried.
  bool Extend() {
    // A copy of the pointer, since push_back below may move the elements of chain_.
    const TCertificatePtr end = chain_.back();
    const bool isTrusted = IsTrusted(end);
    // A trusted certificate ends the chain even if it isn't self-signed, as a named CA may be an
    // intermediate one.
    if (isTrusted || end->GetIsSelfSigned()) return Judge(isTrusted);
    bool isEnd = true;
    for (const TCertificatePtr& issuer : FindIssuers(*end)) {
      isEnd = false;
      chain_.push_back(issuer);
      const bool isFound = Extend();
      chain_.pop_back();
      if (isFound) return true;
    }
    // Where there were issuers, the longer chains through them have been judged already; the
    // shorter one would add nothing.
    return isEnd && Judge(false);
  }

  bool IsTrusted(const TCertificatePtr& certificate) const {
    // Once a CA is named, it alone counts, and a null one means that nothing is trusted. Without
    // it, a self-signed certificate must be among the known ones, byte for byte.
    if (const auto& named = trust_.CACertificate) return *named && IsSame(*named, certificate);
    return certificate->GetIsSelfSigned() &&
           Contains(FindKnown(certificate->GetSubjectName()), certificate);
  }

  std::vector<TCertificatePtr> FindKnown(const TVlDistinguishedName& name) const {
    // The named CA comes first, then the system's certificates, then the application's. With a CA
    // named, the others still serve as links of a chain, though IsTrusted refuses them.
    std::vector<TCertificatePtr> found = SystemRootStore().FindCertificatesBySubject(name);
    const TCertificatePtr named = trust_.CACertificate.value_or(nullptr);
    if (named && named->GetSubjectName() == name) found.insert(found.begin(), named);
    if (trust_.TrustedStorage) {
      const auto stored = trust_.TrustedStorage->FindCertificatesBySubject(name);
      found.insert(found.end(), stored.begin(), stored.end());
    }
    return found;
  }

  // Those who signed the certificate, known ones first: they make the shortest chains. When
  // nobody did, one who is called so: the chain then shows what is wrong.
  std::vector<TCertificatePtr> FindIssuers(const TVlCertificate& certificate) {
    // No issuers makes Extend judge the chain as it stands. The tenth certificate can still be a
    // trusted one, as that is tested before.
    if (chain_.size() == kMaxChainLength) return {};
    std::vector<TCertificatePtr> candidates = FindKnown(certificate.GetIssuerName());
    for (const TCertificatePtr& other : received_)
      if (other->GetSubjectName() == certificate.GetIssuerName()) candidates.push_back(other);

    std::vector<TCertificatePtr> issuers, namesakes;
    for (const TCertificatePtr& candidate : candidates) {
      // Skipping those in the chain breaks circles, and doing so before the count spends no
      // signature check on them.
      if (Contains(chain_, candidate) || Contains(issuers, candidate)) continue;
      if (signatureCount_++ >= kMaxSignatures) break;
      (certificate.VerifySignedBy(*candidate) ? issuers : namesakes).push_back(candidate);
    }
    if (issuers.empty() && !namesakes.empty()) issuers.push_back(namesakes.front());
    return issuers;
  }

  bool Judge(bool isTrusted) {
    const TVlCertificateStatusSet status =
        TVlCertificateChain::VerifyChain(chain_, isTrusted, check_);
    // The set's bits are in the order of gravity.
    if (!best_ || status.GetBits() < best_->Status.GetBits()) best_ = {status, chain_};
    signatureCount_ += static_cast<int>(chain_.size());
    return status.IsEmpty() || signatureCount_ >= kMaxSignatures;
  }

  std::span<const TCertificatePtr> received_;
  const TTrustAnchors& trust_;
  const TChainCheck& check_;
  std::vector<TCertificatePtr> chain_;
  std::optional<TVlTLSCertificateChain> best_;
  int signatureCount_ = 0;
};

void CheckLeaf(const TVlCertificate& leaf, const std::string& hostName,
               TVlCertificateStatusSet& status) {
  // An empty host name means that no name is checked.
  if (!hostName.empty() && !IsForHost(leaf, hostName)) status.Add(csInvalidSubjectName);
  if (!leaf.PermitsUsage(TVlKeyUsageFlag::kfDigitalSignature)) status.Add(csInvalidKeyUsage);
}

}  // namespace

EVlError TVlTLSCertificateChain::MakeError(TVlCertificateStatusSet errors) const {
  const TVlErrorCode code = GetStatusErrorCode(errors);
  if (code != TVlErrorCode::seCRLNotFound || MissingCRLs.empty()) return EVlError(code);
  return {code, std::string(VlErrorMessage(code)) + ": " + MissingCRLs};
}

TVlTLSCertificateChain TVlTLSCertificateChain::CheckChain(std::span<const TCertificatePtr> received,
                                                          const TTrustAnchors& trust,
                                                          const TChainCheck& check) {
  // The search starts from the first certificate, so there must be one.
  if (received.empty()) throw EVlError(TVlErrorCode::seCertificateNotExists);
  TChainCheck withoutLists = check;  // they are for the chain that is found
  withoutLists.ObtainCRL = nullptr;
  TVlTLSCertificateChain result = TChainSearch(received, trust, withoutLists).Run();
  result.Time = check.Now;
  result.MissingCRLs = CheckRevocation(result.Chain, check, result.Status);
  // A single certificate can also be one whose issuer wasn't found, so the length alone doesn't
  // show that it is self-signed.
  if (result.Chain.size() == 1 && received.front()->GetIsSelfSigned()) {
    if (trust.TrustSelfSignedCertificate)
      result.Status = {};
    else if (result.Status.Contains(csUntrustedRoot))
      result.Status = {csOtherError, csUntrustedRoot};
  }
  // Comes last because the rule above may replace the whole status: even a self-signed certificate
  // that is accepted must fit the host and the usage.
  CheckLeaf(*received.front(), check.HostName, result.Status);
  return result;
}

}  // namespace vornask
