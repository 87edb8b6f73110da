#include "pki/ObtainCRL.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>

#include "crypto/CipherFactory.h"
#include "foundation/Hex.h"
#include "pki/VlCRL.h"
#include "pki/VlFileStorage.h"
#include "pki/certificate/VlGeneralNames.h"

namespace vornask {
namespace {

using TMilliseconds = std::chrono::milliseconds;

constexpr std::size_t kSizeLimit = 64 << 20;
constexpr TMilliseconds kTimeLimit{15'000};

class TCRLProvider {
 public:
  explicit TCRLProvider(TCRLSources sources) : sources_(std::move(sources)) {}

  TCRLPtr Obtain(const TVlCertificate& certificate, const TVlCertificate* issuer,
                 const TVlGeneralNames& point, bool update) {
    const auto isAddress = [](const TVlGeneralName& name) {
      return name.Value.starts_with("http");
    };
    const auto address = std::find_if(point.begin(), point.end(), isAddress);
    if (address != point.end()) {
      if (TCRLPtr kept = update ? nullptr : FindKept(address->Value, issuer)) return kept;
      if (TCRLPtr fresh = Download(address->Value, issuer)) return fresh;
    }
    return sources_.OnObtainCRL ? sources_.OnObtainCRL(certificate, issuer, point, update)
                                : nullptr;
  }

 private:
  static bool IsGenuine(const TVlCRL& list, const TVlCertificate* issuer) {
    return !issuer || list.VerifySignedBy(*issuer);
  }

  static TCRLPtr Find(TVlStorage* storage, const std::string& name, const TVlCertificate* issuer) {
    try {
      const TCRLPtr list = storage ? storage->GetCRLs().FindItem(name) : nullptr;
      return list && IsGenuine(*list, issuer) ? list : nullptr;
    } catch (const Exception&) {  // a file that can't be read is written anew
      return nullptr;
    }
  }

  // The one that holds longer.
  TCRLPtr FindKept(const std::string& url, const TVlCertificate* issuer) const {
    const std::string name = GetCacheName(url);
    const TCRLPtr cached = Find(sources_.Cache, name, issuer);
    const TCRLPtr stored = Find(sources_.Storage, name, issuer);
    if (!cached || !stored) return cached ? cached : stored;
    return cached->GetNextUpdate() > stored->GetNextUpdate() ? cached : stored;
  }

  TCRLPtr Download(const std::string& url, const TVlCertificate* issuer) {
    const TMilliseconds left = kTimeLimit - spent_.load();
    if (!sources_.Download || left <= TMilliseconds::zero() || sources_.Deadline.HasPassed())
      return nullptr;
    const auto start = TDeadline::TClock::now();
    TCRLPtr list;
    try {
      list = TVlCRL::Import(sources_.Download(
          {url, sources_.Proxy, kSizeLimit,
           TDeadline::Earlier(TDeadline::After(left), sources_.Deadline), sources_.Token}));
    } catch (const Exception&) {  // the next source may have it
    }
    spent_ = spent_.load() + std::chrono::ceil<TMilliseconds>(TDeadline::TClock::now() - start);
    if (!list || !IsGenuine(*list, issuer)) return nullptr;
    Keep(GetCacheName(url), list);
    return list;
  }

  void Keep(const std::string& name, const TCRLPtr& list) const {
    const auto keep = [&](TVlStorage* storage, bool onlyAgain) {
      try {
        if (!storage || (onlyAgain && !storage->GetCRLs().Contains(name))) return;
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
