// Reads the input as one of the structures, which its last byte picks, and writes it back. What was
// written must read as it stands.
#include <cstdlib>

#include "foundation/VlErrors.h"
#include "pki/asn1/VlASN1.h"

using namespace vornask;

namespace {

constexpr int kDescriptionCount =
    static_cast<int>(TVlASN1Description::asn1_SAFE_BAG_VALUE_DESC) + 1;

TBytes WriteBack(TVlASN1Description description, TByteView bytes) {
  TVlASN1Compiler compiler;
  return compiler.ParseData(description, bytes) ? compiler.Build() : TBytes();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  const auto description = static_cast<TVlASN1Description>(data[size - 1] % kDescriptionCount);
  TBytes written;
  try {
    written = WriteBack(description, {data, size - 1});
  } catch (const EVlError&) {
    return 0;
  }
  if (WriteBack(description, written) != written) std::abort();
  return 0;
}
