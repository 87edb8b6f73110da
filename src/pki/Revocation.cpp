#include "pki/Revocation.h"

#include <algorithm>
#include <functional>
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
    std::optional<std::chrono::sys_seconds> revoked;  // as of then
    TVlCRLReasons covered;  // by newer lists: each may speak of some reasons only
    for (std::size_t i = 0; i < points->Points.size(); ++i) {
      const bool hasDelta = freshest && i < freshest->Points.size();
      const TVlCRLDistributionPoint& point = points->Points[i];
      const TVerdict verdict =
          Judge(Ask(point, false), point, hasDelta ? &freshest->Points[i] : nullptr);
      faults = faults | verdict.Faults;
      if (Revokes(verdict.Reason)) {
        revoked = std::max(revoked, std::optional(verdict.Time));
        covered = {};
        if (verdict.Faults.IsEmpty()) break;  // else a later list may say otherwise
      } else if (verdict.Time > revoked) {
        covered = covered | verdict.Covered;
        if (covered == kAllCRLReasons) return;
      }
    }
    if (revoked) {
      status = status | faults | TVlCertificateStatusSet{csCertificateIsRevoked};
      return;
    }
    status = status | (faults.IsEmpty() ? TVlCertificateStatusSet{csCRLNotFound} : faults);
    missing += (missing.empty() || missing_.empty() ? "" : ", ") + missing_;
  }

 private:
  struct TVerdict {  // of a point's lists; nothing at all when there are none
    TVlCertificateStatusSet Faults;
    std::optional<TVlCRLReason> Reason;  // for which the certificate is listed
    std::chrono::sys_seconds Time = {};  // of the list that says so
    TVlCRLReasons Covered;
    bool IsOutdated = false;  // new changes have come that count from a later full list
  };

  // Whether a list is the one that was asked for.
  using TIsWanted = std::function<bool(const TVlCRL& list)>;

  static bool Revokes(std::optional<TVlCRLReason> reason) {
    return reason && reason != crRemoveFromCRL;
  }

  TVerdict Judge(const TCRLPtr& kept, const TVlCRLDistributionPoint& point,
                 const TVlCRLDistributionPoint* delta) {
    TVerdict verdict;
    // Whoever answers for the issuer's server could send another of its lists.
    const TIsWanted isWanted = [&](const TVlCRL& list) {
      return !list.GetIsDelta() && list.CoversCertificate(certificate_, point);
    };
    const TCRLPtr current = Renew(kept, point, isWanted);
    if (!current) AddMissing(point);
    // An old list stays the base for its changes, which may have revoked more.
    const TCRLPtr& list = current ? current : kept;
    if (!list) return verdict;
    if (!isWanted(*list)) verdict.Faults.Add(csCRLIsNotValid);
    CheckList(*list, verdict.Faults);
    verdict.Reason = list->FindRevocation(certificate_);
    verdict.Time = list->GetThisUpdate();
    if (delta) CheckDelta(*list, *delta, verdict);
    if (const auto* own = list->GetExtensions().Find<TVlCertFreshestCRLExtension>())
      for (const TVlCRLDistributionPoint& changes : own->Points)
        CheckDelta(*list, changes, verdict);
    if (!current && !Revokes(verdict.Reason)) return {};
    // Only when they come: a server that is late would hold up every connection.
    if (verdict.IsOutdated) {
      const TCRLPtr later = Ask(point, true);
      if (later && isWanted(*later) && later->GetThisUpdate() > list->GetThisUpdate())
        return Judge(later, point, delta);
    }
    if (verdict.Faults.IsEmpty()) verdict.Covered = list->GetReasons(point);
    return verdict;
  }

  bool IsStale(const TVlCRL& list) const {
    return !list.GetNextUpdate() || *list.GetNextUpdate() < check_.Now;
  }

  TCRLPtr Ask(const TVlCRLDistributionPoint& point, bool update) const {
    if (point.DistributionPoint.GetCount() == 0) return nullptr;
    try {
      return check_.ObtainCRL(certificate_, &issuer_, point.DistributionPoint, update);
    } catch (const Exception&) {  // as if there were none
      return nullptr;
    }
  }
  // The list itself while it holds, else a newer one, or null. An old one stays when the answer is
  // not the list that is wanted, and still revokes when nothing has overtaken it.
  TCRLPtr Renew(const TCRLPtr& list, const TVlCRLDistributionPoint& point,
                const TIsWanted& isWanted) const {
    if (!list || (!IsStale(*list) && isWanted(*list))) return list;
    const TCRLPtr newer = Ask(point, true);
    if (newer && isWanted(*list) && !isWanted(*newer)) return list;
    const bool isOvertaken =
        newer && isWanted(*newer) && newer->GetThisUpdate() >= list->GetThisUpdate();
    return isOvertaken || !Revokes(list->FindRevocation(certificate_)) ? newer : list;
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
    const TIsWanted isWanted = [&](const TVlCRL& list) { return base.MatchesDelta(list); };
    const TCRLPtr kept = Ask(point, false);
    if (!kept) return;
    const TCRLPtr delta = Renew(kept, point, isWanted);
    if (!delta) {
      AddMissing(point);
      verdict.Faults.Add(csCRLNotFound);
      return;
    }
    // What it says has been overtaken: it might free whom another list has revoked since.
    if (delta->GetThisUpdate() < verdict.Time) return;
    if (delta->GetThisUpdate() > kept->GetThisUpdate() && base.IsBeforeBaseOf(*delta))
      verdict.IsOutdated = true;
    TVlCertificateStatusSet faults;
    if (!isWanted(*delta)) faults.Add(csCRLIsNotValid);
    CheckList(*delta, faults);
    verdict.Faults = verdict.Faults | faults;
    const auto reason = delta->FindRevocation(certificate_);
    if (!reason || (!Revokes(reason) && !verdict.Faults.IsEmpty())) return;
    verdict.Reason = reason;
    verdict.Time = delta->GetThisUpdate();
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
