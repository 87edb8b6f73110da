// Reads the input as a key file. A key that comes out must survive being written.
#include <cstdlib>

#include "foundation/VlErrors.h"
#include "pubkey/VlKey.h"

using namespace vornask;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    const TVlKey key = TVlKey::ImportFrom({data, size}, "s3cret");
    const TSecretBytes file = key.ExportTo(TVlKeyFormat::kfPKCS8, !key.GetIsPrivate());
    if (!TVlKey::ImportFrom(file).IsEqual(key)) std::abort();
  } catch (const EVlError&) {
  }
  return 0;
}
