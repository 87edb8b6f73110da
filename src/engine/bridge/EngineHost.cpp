#include "engine/bridge/EngineHost.h"

#include <dlfcn.h>
#include <pthread.h>
#include <signal.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>

#include "engine/bridge/Messages.h"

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

// The runtime answers these signals itself from its start on, and the program would never hear of
// them.
class TEndSignals {
 public:
  TEndSignals() {
    for (TSignal& signal : signals_) sigaction(signal.Number, nullptr, &signal.Action);
  }
  ~TEndSignals() {
    for (const TSignal& signal : signals_) sigaction(signal.Number, &signal.Action, nullptr);
  }
  TEndSignals(const TEndSignals&) = delete;
  TEndSignals& operator=(const TEndSignals&) = delete;

 private:
  struct TSignal {
    int Number;
    struct sigaction Action {};
  };
  TSignal signals_[3] = {{SIGINT}, {SIGQUIT}, {SIGTERM}};
};

void WatchForTheEnd() {
  static const bool registered = [] {
    // Registered after the runtime's own handlers, and therefore run before them.
    std::atexit([] { EngineStopped = adonetconsts::sEngineStopped; });
    pthread_atfork(nullptr, nullptr, [] { EngineStopped = adonetconsts::sEngineForked; });
    return true;
  }();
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
  const TEndSignals kept;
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
  WatchForTheEnd();
  return reinterpret_cast<TLoadAssemblyDelegate>(load);
}

}  // namespace vornask
