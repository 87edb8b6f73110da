// Small types that the data-access areas share.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "foundation/Exceptions.h"

namespace vornask {

// How long fetched metadata is kept.
enum class TCacheMetadata : std::uint8_t { cmFalse, cmHour, cmDay, cmMonth, cmTrue };

std::string_view CacheMetadataToStr(TCacheMetadata value);  // False, Hour, Day, Month, True

// A list that owns its objects.
template <class T>
using TQXObjectList = std::vector<std::unique_ptr<T>>;

// Failures of an operation on a variant array, by its result code.
class ESafeArrayError : public Exception {
 public:
  // An empty message becomes one that names the code.
  explicit ESafeArrayError(std::int32_t code, std::string_view message = {});
  std::int32_t ErrorCode;
};
class ESafeArrayCreateError : public ESafeArrayError {
 public:
  using ESafeArrayError::ESafeArrayError;
};
class ESafeArrayBoundsError : public ESafeArrayError {
 public:
  using ESafeArrayError::ESafeArrayError;
};
class ESafeArrayLockedError : public ESafeArrayError {
 public:
  using ESafeArrayError::ESafeArrayError;
};

[[noreturn]] void RaiseSafeArrayError(std::int32_t code);
inline void CheckSafeArrayResult(std::int32_t code) {  // only negative codes are failures
  if (code < 0) RaiseSafeArrayError(code);
}

}  // namespace vornask
