// The code with which an action fails; nothing when it succeeds.
#pragma once

#include <optional>

#include "foundation/VlErrors.h"

namespace vornask {

template <class Action>
std::optional<TVlErrorCode> ErrorOf(const Action& action) {
  try {
    action();
  } catch (const EVlError& error) {
    return error.ErrorCode;
  }
  return std::nullopt;
}

}  // namespace vornask
