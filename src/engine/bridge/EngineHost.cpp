#include "engine/bridge/EngineHost.h"

#include <dlfcn.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>

namespace vornask {
namespace {

// The hosting library's own declarations.
struct hostfxr_initialize_parameters {
  std::size_t size;
  const char* host_path;
  const char* dotnet_root;
};
using hostfxr_initialize_for_runtime_config_fn =
    std::int32_t (*)(const char* configPath, const hostfxr_initialize_parameters*, void** context);
using hostfxr_get_runtime_delegate_fn = std::int32_t (*)(void* context, std::int32_t type,
                                                         void** function);
using hostfxr_close_fn = std::int32_t (*)(void* context);
constexpr std::int32_t kLoadAssemblyAndGetFunctionPointer = 5;

struct TUnload {
  void operator()(void* library) const { dlclose(library); }
};

template <class Function>
Function Find(void* library, const char* name) {
  return reinterpret_cast<Function>(dlsym(library, name));
}

void StopEngineAtExit() {
  // Registered after the runtime's own handlers, and therefore run before them.
  static const int registered = std::atexit([] { EngineStopped = true; });
  static_cast<void>(registered);
}

}  // namespace

TLoadAssemblyDelegate StartHostFxr(const std::string& library, const std::string& runtimeConfig,
                                   const std::string& directory) {
  std::unique_ptr<void, TUnload> host(dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL));
  if (!host) return nullptr;
  const auto initialize = Find<hostfxr_initialize_for_runtime_config_fn>(
      host.get(), "hostfxr_initialize_for_runtime_config");
  const auto getDelegate =
      Find<hostfxr_get_runtime_delegate_fn>(host.get(), "hostfxr_get_runtime_delegate");
  const auto close = Find<hostfxr_close_fn>(host.get(), "hostfxr_close");
  if (!initialize || !getDelegate || !close) return nullptr;

  // From here on the library may hold a runtime, even after a failure, and can't be unloaded.
  static_cast<void>(host.release());
  const hostfxr_initialize_parameters parameters{sizeof(parameters), directory.c_str(),
                                                 directory.c_str()};
  void* context = nullptr;
  const std::int32_t initialized = initialize(runtimeConfig.c_str(), &parameters, &context);
  if (!context) return nullptr;

  void* load = nullptr;
  const bool found =
      initialized >= 0 && getDelegate(context, kLoadAssemblyAndGetFunctionPointer, &load) >= 0;
  close(context);  // always: an open context can block the next start for ever
  if (!found || !load) return nullptr;
  StopEngineAtExit();
  return reinterpret_cast<TLoadAssemblyDelegate>(load);
}

}  // namespace vornask
