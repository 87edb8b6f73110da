#include "crypto/OldAlgorithms.h"

#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/md4.h>

#include "crypto/StateDigest.h"

namespace vornask {
namespace {

struct TMd4 {
  static constexpr std::size_t kHashSize = MD4_DIGEST_LENGTH;

  TMd4() { MD4_Init(&State); }
  void Update(TByteView data) { MD4_Update(&State, data.data(), data.size()); }
  TBytes Finish() {
    TBytes digest(kHashSize);
    MD4_Final(digest.data(), &State);
    return digest;
  }

  MD4_CTX State;
};

}  // namespace

std::unique_ptr<THashAlgorithm> CreateMd4() { return std::make_unique<TStateDigest<TMd4>>(); }

}  // namespace vornask
