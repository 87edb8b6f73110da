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
      const TVlCRLDistributionPoint& point = points->Points[i];
      const TCRLPtr list = Obtain(point);
      if (!list) {
        AddMissing(point);
        continue;
      }
      faults_ = {};
      if (!IsFullListFor(*list, point)) faults_.Add(csCRLIsNotValid);
      CheckList(*list);
      reason_ = list->FindRevocation(certificate_);
      if (freshest && i < freshest->Points.size()) CheckDelta(*list, freshest->Points[i]);
      if (const auto* own = list->GetExtensions().Find<TVlCertFreshestCRLExtension>())
        for (const TVlCRLDistributionPoint& delta : own->Points) CheckDelta(*list, delta);
      faults = faults | faults_;
      if (reason_ && reason_ != crRemoveFromCRL) {
        status = status | faults | TVlCertificateStatusSet{csCertificateIsRevoked};
        return;
      }
      if (faults_.IsEmpty()) covered = covered | list->GetReasons(point);
      if (covered == kAllCRLReasons) return;
    }
    status = status | (faults.IsEmpty() ? TVlCertificateStatusSet{csCRLNotFound} : faults);
    missing += (missing.empty() || missing_.empty() ? "" : ", ") + missing_;
  }

 private:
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

  void CheckList(const TVlCRL& list) {
    // One that names no next update is the newest there is.
    if (list.GetNextUpdate() && IsStale(list)) faults_.Add(csCRLIsNotValid);
    if (list.HasUnknownCriticalExtension()) faults_.Add(csCRLIsNotValid);
    list.CheckIssuer(issuer_, faults_);
  }

  void AddMissing(const TVlCRLDistributionPoint& point) {
    for (const TVlGeneralName& name : point.DistributionPoint)
      missing_ += (missing_.empty() ? "" : ", ") + name.Value;
  }

  // Changes since the last full list. To have none is no fault while the full one holds.
  void CheckDelta(const TVlCRL& base, const TVlCRLDistributionPoint& point) {
    if (point.DistributionPoint.GetCount() == 0) {
      faults_.Add(csCRLIsNotValid);
      return;
    }
    TCRLPtr delta = Ask(point, false);
    if (!delta) return;
    if (IsStale(*delta)) delta = Ask(point, true);
    if (!delta) {
      AddMissing(point);
      faults_.Add(csCRLNotFound);
      return;
    }
    // What it says has been overtaken: it might free whom the full list has revoked since.
    if (delta->GetThisUpdate() < base.GetThisUpdate()) return;
    if (!base.MatchesDelta(*delta)) faults_.Add(csCRLIsNotValid);
    CheckList(*delta);
    const auto reason = delta->FindRevocation(certificate_);
    if (reason && reason_ != crRemoveFromCRL) reason_ = reason;
  }

  const TVlCertificate& certificate_;
  const TVlCertificate& issuer_;
  const TChainCheck& check_;
  std::string missing_;
  // Of the point that is looked at
  TVlCertificateStatusSet faults_;
  std::optional<TVlCRLReason> reason_;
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
