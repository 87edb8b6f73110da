#include "pki/ObtainCRL.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <ranges>
#include <span>
#include <utility>
#include <vector>

#include "crypto/CipherFactory.h"
#include "foundation/Hex.h"
#include "pki/VlCRL.h"
#include "pki/VlFileStorage.h"
#include "pki/certificate/CRLExtensions.h"

namespace vornask {
namespace {

using TMilliseconds = std::chrono::milliseconds;

constexpr std::size_t kSizeLimit = 64 << 20;
constexpr TMilliseconds kTimeLimit{15'000};
constexpr std::size_t kMaxReplacements = 10;  // for each of thousands that a certificate can name

std::vector<std::string> GetAddresses(const TVlGeneralNames& point, std::size_t limit = SIZE_MAX) {
  std::vector<std::string> addresses;
  for (const TVlGeneralName& name : point) {
    if (addresses.size() == limit) break;
    if (name.Value.starts_with("http")) addresses.push_back(name.Value);
  }
  return addresses;
}

// Each has a list that is enough for the certificate: mostly, two addresses are two points.
std::vector<std::string> GetFullListAddresses(const TVlCertificate& certificate) {
  std::vector<std::string> addresses;
  const auto* points = certificate.GetExtensions().Find<TVlCertCRLDistributionPointsExtension>();
  if (!points) return addresses;
  for (const TVlCRLDistributionPoint& point : points->Points | std::views::take(kMaxReplacements)) {
    if (!point.Reasons.IsEmpty() || point.CRLIssuer.GetCount() > 0) continue;
    std::ranges::move(GetAddresses(point.DistributionPoint, kMaxReplacements - addresses.size()),
                      std::back_inserter(addresses));
  }
  return addresses;
}

class TCRLProvider {
 public:
  explicit TCRLProvider(TCRLSources sources) : sources_(std::move(sources)) {}

  TCRLPtr Obtain(const TVlCertificate& certificate, const TVlCertificate* issuer,
                 const TVlGeneralNames& point, bool update) {
    const std::vector<std::string> own = GetAddresses(point),
                                   all = GetFullListAddresses(certificate);
    const bool isFullList = std::ranges::find_first_of(own, all) != own.end();
    // Another list of the issuer is none to keep: it would hide the one that is wanted.
    const TIsWanted isWanted = [&](const TVlCRL& list) {
      return list.CoversCertificate(certificate, {point, {}, {}}) &&
             !(isFullList && list.GetIsDelta()) && IsGenuine(list, issuer);
    };
    if (TCRLPtr kept = update ? nullptr : FindKept(isFullList ? all : own, isWanted)) return kept;
    TCRLPtr newest;  // an expired one is better than none
    for (const std::string& url : own) {
      const bool isLast = !sources_.OnObtainCRL && !all.empty() && url == all.back();
      TCRLPtr list = Download(url, issuer, isLast ? 1 : 2);
      if (list && isWanted(*list)) list = KeepNewest(url, list, isWanted);
      if (list && (!newest || list->GetThisUpdate() >= newest->GetThisUpdate())) newest = list;
      if (newest && !HasExpired(*newest)) return newest;
    }
    const TCRLPtr given =
        sources_.OnObtainCRL ? sources_.OnObtainCRL(certificate, issuer, point, update) : nullptr;
    return given ? given : newest;
  }

 private:
  using TIsWanted = std::function<bool(const TVlCRL& list)>;

  static bool IsGenuine(const TVlCRL& list, const TVlCertificate* issuer) {
    return !issuer || list.VerifySignedBy(*issuer);
  }

  static auto TimesOf(const TVlCRL& list) {
    return std::pair(list.GetThisUpdate(), list.GetNextUpdate());
  }

  bool HasExpired(const TVlCRL& list) const {
    return list.GetNextUpdate() && *list.GetNextUpdate() < sources_.Now();
  }

  static TCRLPtr Find(TVlStorage* storage, const std::string& name, const TIsWanted& isWanted) {
    try {
      const TCRLPtr list = storage ? storage->GetCRLs().FindItem(name) : nullptr;
      return list && isWanted(*list) ? list : nullptr;
    } catch (const Exception&) {  // a file that can't be read is written anew
      return nullptr;
    }
  }

  // The newest: an older one that holds longer may be from before a revocation.
  TCRLPtr FindKept(std::span<const std::string> urls, const TIsWanted& isWanted) const {
    TCRLPtr best;
    for (const std::string& url : urls) {
      for (TVlStorage* const storage : {sources_.Storage, sources_.Cache}) {
        const TCRLPtr list = Find(storage, GetCacheName(url), isWanted);
        if (list && (!best || TimesOf(*list) > TimesOf(*best))) best = list;
      }
    }
    return best;
  }

  // `share`: into how many parts the time is divided that is left, of which this download gets one.
  TCRLPtr Download(const std::string& url, const TVlCertificate* issuer, int share) {
    const TDeadline end =
        TDeadline::Earlier(TDeadline::After(kTimeLimit - spent_.load()), sources_.Deadline);
    const TMilliseconds left(end.PollTimeout() / share);
    if (!sources_.Download || left == TMilliseconds::zero()) return nullptr;
    const auto start = TDeadline::TClock::now();
    TCRLPtr list;
    try {
      list = TVlCRL::Import(sources_.Download(
          {url, sources_.Proxy, kSizeLimit, TDeadline::After(left), sources_.Token}));
    } catch (const Exception&) {  // the next source may have it
    }
    spent_ = spent_.load() + std::chrono::ceil<TMilliseconds>(TDeadline::TClock::now() - start);
    return list && IsGenuine(*list, issuer) ? list : nullptr;
  }

  // Whoever answers could send an earlier list than the one that we have: that stays then, unless
  // the issuer's clock was wrong, and it would stay for long.
  TCRLPtr KeepNewest(const std::string& url, const TCRLPtr& list, const TIsWanted& isWanted) const {
    const TCRLPtr kept = FindKept({&url, 1}, isWanted);
    if (kept && list->GetThisUpdate() < kept->GetThisUpdate() &&
        kept->GetThisUpdate() <= sources_.Now())
      return kept;
    Keep(GetCacheName(url), list);
    return list;
  }

  void Keep(const std::string& name, const TCRLPtr& list) const {
    const auto keep = [&](TVlStorage* storage, bool onlyAgain) {
      try {
        // Even a read-only one would take an equal list in place of its own.
        if (!storage || storage->GetReadOnly()) return;
        if (onlyAgain && !storage->GetCRLs().Contains(name)) return;
        storage->GetCRLs().SetItem(name, list);
      } catch (const std::exception&) {  // a full or read-only disk doesn't make the list worse
      }
    };
    keep(sources_.Cache, false);
    keep(sources_.Storage, true);
  }

  const TCRLSources sources_;
  std::atomic<TMilliseconds> spent_{TMilliseconds::zero()};
};

}  // namespace

TVlStorage* CRLCache() {
  static TVlStorage* const cache = []() -> TVlStorage* {  // lives as long as any connection
    const char* home = std::getenv("HOME");
    return home && *home ? new TVlFileStorage(std::string(home) + "/CRL") : nullptr;
  }();
  return cache;
}

TVlObtainCRLEvent MakeCRLProvider(TCRLSources sources) {
  return [provider = std::make_shared<TCRLProvider>(std::move(sources))](
             const TVlCertificate& certificate, const TVlCertificate* issuer,
             const TVlGeneralNames& point,
             bool update) { return provider->Obtain(certificate, issuer, point, update); };
}

std::string GetCacheName(std::string_view url) {
  return BytesToHex(CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1)->ComputeHash(AsBytes(url)));
}

}  // namespace vornask
