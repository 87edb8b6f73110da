#include "foundation/VlErrors.h"

#include <array>

namespace vornask {
namespace {

constexpr std::array kMessages = std::to_array<std::string_view>({
#define VL_ERROR(name, message) message,
#include "foundation/VlErrors.def"
#undef VL_ERROR
});

}  // namespace

std::string_view VlErrorMessage(TVlErrorCode code) {
  const auto index = static_cast<std::size_t>(code);
  return index < kMessages.size() ? kMessages[index] : std::string_view();
}

}  // namespace vornask
