// What the engine bridge throws. A handle that the engine refuses is a plain Exception.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/Exceptions.h"

namespace vornask {

// An engine operation failed; the message is the engine's own.
class EAdoNetError : public EQXError {
 public:
  EAdoNetError(std::int32_t code, std::string_view message, std::string_view extraInfo = {})
      : EQXError(code, message), ExtraInfo(extraInfo) {}
  std::string ExtraInfo;
};

// The engine can't be started, or doesn't hand out its provider factory.
class EInitializationError : public Exception {
 public:
  using Exception::Exception;
};

}  // namespace vornask
