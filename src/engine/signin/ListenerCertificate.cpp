#include "engine/signin/ListenerCertificate.h"

#include <chrono>

#include "pubkey/SelfSignedCertificate.h"

namespace vornask {

TVlStorage& ListenerCertificate() {
  static TVlStorage& storage = []() -> TVlStorage& {
    const TVlKey key = TVlKey::GenerateEC(TVlECName::secp256r1);
    const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
    const TBytes certificate = MakeSelfSignedCertificate(
        key, "localhost", now - std::chrono::days(1), now + std::chrono::years(1));
    auto* made = new TVlMemoryStorage;  // connections may outlive all statics
    made->GetCertificates().Add(kListenerCertificate,
                                TVlCertificate::Import(certificate)->WithPrivateKey(key));
    return *made;
  }();
  return storage;
}

}  // namespace vornask
