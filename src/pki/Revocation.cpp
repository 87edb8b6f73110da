#include "pki/Revocation.h"

#include <optional>

#include "foundation/Exceptions.h"
#include "pki/VlCRL.h"

namespace vornask {
namespace {

using enum TVlCertificateStatus;
using enum TVlCRLReason;

class TRevocationCheck {
 public:
  TRevocationCheck(const TVlCertificate& certificate, const TVlCertificate& issuer,
                   const TChainCheck& check)
      : certificate_(certificate), issuer_(issuer), check_(check) {}

  void Run(TVlCertificateStatusSet& status, std::string& missing) {
    const TVlExtensions& extensions = certificate_.GetExtensions();
    const auto* points = extensions.Find<TVlCertCRLDistributionPointsExtension>();
    if (!points || points->Points.empty()) return;
    const auto* freshest = extensions.Find<TVlCertFreshestCRLExtension>();
    TVlCertificateStatusSet faults;  // they don't count if other points have what is needed
    TVlCRLReasons covered;           // a list may speak of some reasons only
    for (std::size_t i = 0; i < points->Points.size(); ++i) {
      const bool hasDelta = freshest && i < freshest->Points.size();
      const TVerdict verdict = Judge(points->Points[i], hasDelta ? &freshest->Points[i] : nullptr);
      faults = faults | verdict.Faults;
      if (verdict.Reason && verdict.Reason != crRemoveFromCRL) {
        status = status | faults | TVlCertificateStatusSet{csCertificateIsRevoked};
        return;
      }
      covered = covered | verdict.Covered;
      if (covered == kAllCRLReasons) return;
    }
    status = status | (faults.IsEmpty() ? TVlCertificateStatusSet{csCRLNotFound} : faults);
    missing += (missing.empty() || missing_.empty() ? "" : ", ") + missing_;
  }

 private:
  struct TVerdict {  // of a point's lists; nothing at all when there are none
    TVlCertificateStatusSet Faults;
    std::optional<TVlCRLReason> Reason;  // for which the certificate is listed
    TVlCRLReasons Covered;
  };

  TVerdict Judge(const TVlCRLDistributionPoint& point, const TVlCRLDistributionPoint* delta) {
    TVerdict verdict;
    const TCRLPtr list = Obtain(point);
    if (!list) {
      AddMissing(point);
      return verdict;
    }
    if (!IsFullListFor(*list, point)) verdict.Faults.Add(csCRLIsNotValid);
    CheckList(*list, verdict.Faults);
    verdict.Reason = list->FindRevocation(certificate_);
    if (delta) CheckDelta(*list, *delta, verdict);
    if (const auto* own = list->GetExtensions().Find<TVlCertFreshestCRLExtension>())
      for (const TVlCRLDistributionPoint& changes : own->Points)
        CheckDelta(*list, changes, verdict);
    if (verdict.Faults.IsEmpty()) verdict.Covered = list->GetReasons(point);
    return verdict;
  }

  bool IsStale(const TVlCRL& list) const {
    return !list.GetNextUpdate() || *list.GetNextUpdate() < check_.Now;
  }

  TCRLPtr Ask(const TVlCRLDistributionPoint& point, bool update) const {
    try {
      return check_.ObtainCRL(certificate_, &issuer_, point.DistributionPoint, update);
    } catch (const Exception&) {  // as if there were none
      return nullptr;
    }
  }
  // Whoever answers for the issuer's server could send another of its lists.
  bool IsFullListFor(const TVlCRL& list, const TVlCRLDistributionPoint& point) const {
    return !list.GetIsDelta() && list.CoversCertificate(certificate_, point);
  }
  TCRLPtr Obtain(const TVlCRLDistributionPoint& point) const {
    if (point.DistributionPoint.GetCount() == 0) return nullptr;
    const TCRLPtr list = Ask(point, false);
    return list && (IsStale(*list) || !IsFullListFor(*list, point)) ? Ask(point, true) : list;
  }

  void CheckList(const TVlCRL& list, TVlCertificateStatusSet& faults) const {
    // One that names no next update is the newest there is.
    if (list.GetNextUpdate() && IsStale(list)) faults.Add(csCRLIsNotValid);
    if (list.HasUnknownCriticalExtension()) faults.Add(csCRLIsNotValid);
    list.CheckIssuer(issuer_, faults);
  }

  void AddMissing(const TVlCRLDistributionPoint& point) {
    for (const TVlGeneralName& name : point.DistributionPoint)
      missing_ += (missing_.empty() ? "" : ", ") + name.Value;
  }

  // Changes since the last full list. To have none is no fault while the full one holds.
  void CheckDelta(const TVlCRL& base, const TVlCRLDistributionPoint& point, TVerdict& verdict) {
    if (point.DistributionPoint.GetCount() == 0) {
      verdict.Faults.Add(csCRLIsNotValid);
      return;
    }
    TCRLPtr delta = Ask(point, false);
    if (!delta) return;
    if (IsStale(*delta)) delta = Ask(point, true);
    if (!delta) {
      AddMissing(point);
      verdict.Faults.Add(csCRLNotFound);
      return;
    }
    // What it says has been overtaken: it might free whom the full list has revoked since.
    if (delta->GetThisUpdate() < base.GetThisUpdate()) return;
    if (!base.MatchesDelta(*delta)) verdict.Faults.Add(csCRLIsNotValid);
    CheckList(*delta, verdict.Faults);
    const auto reason = delta->FindRevocation(certificate_);
    if (reason && verdict.Reason != crRemoveFromCRL) verdict.Reason = reason;
  }

  const TVlCertificate& certificate_;
  const TVlCertificate& issuer_;
  const TChainCheck& check_;
  std::string missing_;
};

}  // namespace

std::string CheckRevocation(std::span<const TCertificatePtr> chain, const TChainCheck& check,
                            TVlCertificateStatusSet& status) {
  const TVlCertificateStatusSet unproven = {csUntrustedRoot, csInvalidSignature,
                                            csIssuerNotEqualSubject};
  if (!check.ObtainCRL || !(status & unproven).IsEmpty()) return {};
  std::string missing;
  for (std::size_t i = 0; i + 1 < chain.size(); ++i)
    TRevocationCheck(*chain[i], *chain[i + 1], check).Run(status, missing);
  return missing;
}

}  // namespace vornask
