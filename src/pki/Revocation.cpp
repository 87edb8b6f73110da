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
                   const TChainCheck& check, TVlCertificateStatusSet& status)
      : certificate_(certificate), issuer_(issuer), check_(check), status_(status) {}

  void Run() {
    const TVlExtensions& extensions = certificate_.GetExtensions();
    const auto* points = extensions.Find<TVlCertCRLDistributionPointsExtension>();
    if (!points || points->Points.empty()) return;
    const auto* freshest = extensions.Find<TVlCertFreshestCRLExtension>();
    bool isFound = false;
    for (std::size_t i = 0; i < points->Points.size(); ++i) {
      const TVlCRLDistributionPoint& point = points->Points[i];
      const TCRLPtr list = Obtain(point);
      if (!list) continue;
      isFound = true;
      if (!list->CoversCertificate(certificate_, point)) status_.Add(csCRLIsNotValid);
      CheckList(*list);
      reason_ = list->FindRevocation(certificate_);
      if (freshest && i < freshest->Points.size()) CheckDelta(*list, freshest->Points[i]);
      if (const auto* own = list->GetExtensions().Find<TVlCertFreshestCRLExtension>())
        for (const TVlCRLDistributionPoint& delta : own->Points) CheckDelta(*list, delta);
      if (!reason_ || reason_ == crRemoveFromCRL) continue;
      status_.Add(csCertificateIsRevoked);
      return;
    }
    if (!isFound) status_.Add(csCRLNotFound);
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
  TCRLPtr Obtain(const TVlCRLDistributionPoint& point) const {
    if (point.DistributionPoint.GetCount() == 0) return nullptr;
    const TCRLPtr list = Ask(point, false);
    return list && IsStale(*list) ? Ask(point, true) : list;
  }

  void CheckList(const TVlCRL& list) {
    // One that names no next update is the newest there is.
    if (list.GetNextUpdate() && IsStale(list)) status_.Add(csCRLIsNotValid);
    list.CheckIssuer(issuer_, status_);
  }

  // Changes since the last full list. To have none is no fault while the full one holds.
  void CheckDelta(const TVlCRL& base, const TVlCRLDistributionPoint& point) {
    if (point.DistributionPoint.GetCount() == 0) {
      status_.Add(csCRLIsNotValid);
      return;
    }
    TCRLPtr delta = Ask(point, false);
    if (!delta) return;
    if (IsStale(*delta)) delta = Ask(point, true);
    if (!delta) {
      status_.Add(csCRLNotFound);
      return;
    }
    if (!base.MatchesDelta(*delta)) status_.Add(csCRLIsNotValid);
    CheckList(*delta);
    const auto reason = delta->FindRevocation(certificate_);
    if (reason && reason_ != crRemoveFromCRL) reason_ = reason;
  }

  const TVlCertificate& certificate_;
  const TVlCertificate& issuer_;
  const TChainCheck& check_;
  TVlCertificateStatusSet& status_;
  std::optional<TVlCRLReason> reason_;
};

}  // namespace

void CheckRevocation(std::span<const TCertificatePtr> chain, const TChainCheck& check,
                     TVlCertificateStatusSet& status) {
  const TVlCertificateStatusSet unproven = {csUntrustedRoot, csInvalidSignature,
                                            csIssuerNotEqualSubject};
  if (!check.ObtainCRL || !(status & unproven).IsEmpty()) return;
  for (std::size_t i = 0; i + 1 < chain.size(); ++i)
    TRevocationCheck(*chain[i], *chain[i + 1], check, status).Run();
}

}  // namespace vornask
