#include "engine/bridge/EngineHandle.h"

#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/Messages.h"
#include "foundation/Text.h"

namespace vornask {

void ThrowEngineStopped() { throw EAdoNetError(0, EngineStopped.load()); }

std::string EngineStringFromHandle(const TAdoNetApi& api, TAdoNetApi::Handle handle) {
  return Utf16ToUtf8(TEngineText(api, handle).Get());
}

TBytes EngineBytesFromHandle(const TAdoNetApi& api, TAdoNetApi::Handle handle) {
  const TEngineBytes bytes(api, handle);
  return {bytes.Get().begin(), bytes.Get().end()};
}

void ThrowEngineError(const TAdoNetApi& api, TAdoNetApi::Status status, TAdoNetApi::Handle handle) {
  constexpr TAdoNetApi::Status kInvalidHandle = -100;
  if (status == kInvalidHandle) throw Exception(adonetconsts::sInvalidHandle);
  const TAdoNetApi::Handle text = api.GetLastError(handle);
  if (!text) throw EAdoNetError(0, adonetconsts::sUnknownError);
  throw EAdoNetError(0, EngineStringFromHandle(api, text));
}

}  // namespace vornask
