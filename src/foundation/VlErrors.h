// Errors of the secure library: one exception class with a code, whose text comes from one table.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"

namespace vornask {

enum class TVlErrorCode : std::uint16_t {
#define VL_ERROR(name, message) name,
#include "foundation/VlErrors.def"
#undef VL_ERROR
};

// The text of a code with its placeholders; empty for a number that is no code.
std::string_view VlErrorMessage(TVlErrorCode code);

// For seObjectNotFound where the object has a kind and a name.
constexpr std::string_view sObjNameNotFound = "%s \"%s\" not found";

class EVlError : public Exception {
 public:
  // With the text of the code, placeholders and all.
  explicit EVlError(TVlErrorCode code) : EVlError(code, VlErrorMessage(code)) {}
  EVlError(TVlErrorCode code, std::string_view message) : Exception(message), ErrorCode(code) {}
  // An internal error with a text of its own.
  explicit EVlError(std::string_view message) : EVlError(TVlErrorCode::seInternalError, message) {}

  // With the text of the code and its placeholders filled.
  template <class... Args>
  static EVlError CreateFmt(TVlErrorCode code, const Args&... arguments) {
    return {code, Format(VlErrorMessage(code), arguments...)};
  }

  TVlErrorCode ErrorCode;
};

}  // namespace vornask
