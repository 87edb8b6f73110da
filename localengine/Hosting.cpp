// What the library exports: the functions with which a program hosts the engine's runtime, and two
// for tests. They answer as the runtime's own hosting library does, its error numbers included, so
// that a host finds this engine and the real one in the same way.

#include <unistd.h>

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>

#include "Entries.h"
#include "Faults.h"
#include "Registry.h"

#define EXPORT extern "C" __attribute__((visibility("default")))

namespace vornask::local_engine {
namespace {

// Results of the hosting functions. 0 and above is success.
enum Result : std::uint32_t {
  kStarted = 0,
  kAlreadyStarted = 1,
  kInvalidArgument = 0x80008081,
  kInvalidConfiguration = 0x80008093,
  kHostBusy = 0x800080a3,
  kNoAssembly = 0x80070002,
  kNoMethod = 0x80131513,
  kNoType = 0x80131522,
};

constexpr std::int32_t kLoadAssemblyAndGetFunctionPointer = 5;

std::int32_t Answer(Result result) { return static_cast<std::int32_t>(result); }

// Whether the call ends here because a test ordered a fault.
bool Fails(std::string_view point) {
  try {
    FaultPoint(point);
    return false;
  } catch (...) {
    return true;
  }
}

// Between initialising the host and taking its delegate or closing it, no other host may start. The
// runtime's library waits there, possibly for ever; this one says so.
struct Host {
  std::mutex mutex;
  bool started = false;
  bool pending = false;
};
Host host;

struct InitializeParameters {
  std::size_t size;
  const char* hostPath;
  const char* runtimeRoot;
};

bool IsFile(const char* path) { return path && path[0] == '/' && access(path, R_OK) == 0; }

// "GROUP, ASSEMBLY" and "GROUP+NAMEDelegate, ASSEMBLY", each group within its namespace.
bool TypesMatch(const Entry& entry, std::string_view type, std::string_view delegateType) {
  constexpr std::string_view kAssembly = "Tarnel.Python.DynamicsEngine";
  const std::string_view space =
      entry.name == "CreateFactory" ? kAssembly : std::string_view("Tarnel.AdoNetWrapper");
  const std::string group = std::string(space) + '.' + std::string(entry.group);
  const std::string end = ", " + std::string(kAssembly);
  return type == group + end &&
         delegateType == group + '+' + std::string(entry.name) + "Delegate" + end;
}

std::int32_t LoadEntry(const char* assemblyPath, const char* typeName, const char* methodName,
                       const char* delegateType, void* reserved, void** function) {
  if (!typeName || !methodName || !delegateType || reserved || !function)
    return Answer(kInvalidArgument);
  *function = nullptr;
  if (!IsFile(assemblyPath)) return Answer(kNoAssembly);
  const Entry* entry = FindEntry(methodName);
  if (!entry || Fails("resolve " + std::string(methodName))) return Answer(kNoMethod);
  if (!TypesMatch(*entry, typeName, delegateType)) return Answer(kNoType);
  *function = entry->function;
  return Answer(kStarted);
}

}  // namespace
}  // namespace vornask::local_engine

using namespace vornask::local_engine;

EXPORT std::int32_t hostfxr_initialize_for_runtime_config(const char* configurationPath,
                                                          const InitializeParameters* parameters,
                                                          void** context) {
  if (!configurationPath || !context || (parameters && parameters->size < sizeof *parameters))
    return Answer(kInvalidArgument);
  *context = nullptr;
  if (!IsFile(configurationPath) || Fails("initialize")) return Answer(kInvalidConfiguration);
  const std::lock_guard lock(host.mutex);
  if (host.pending) return Answer(kHostBusy);
  host.pending = true;
  *context = &host;
  return Answer(host.started ? kAlreadyStarted : kStarted);
}

EXPORT std::int32_t hostfxr_get_runtime_delegate(void* context, std::int32_t type,
                                                 void** delegate) {
  if (context != &host || type != kLoadAssemblyAndGetFunctionPointer || !delegate)
    return Answer(kInvalidArgument);
  *delegate = nullptr;
  if (Fails("delegate")) return Answer(kInvalidArgument);
  const std::lock_guard lock(host.mutex);
  host.started = true;
  host.pending = false;
  *delegate = reinterpret_cast<void*>(&LoadEntry);
  return Answer(kStarted);
}

EXPORT std::int32_t hostfxr_close(void* context) {
  if (context != &host) return Answer(kInvalidArgument);
  const std::lock_guard lock(host.mutex);
  host.pending = false;
  return Answer(kStarted);
}

// Orders faults; Faults.h says how. False for a malformed text.
EXPORT bool local_engine_faults(const char* rules) { return SetFaults(rules ? rules : ""); }

// How many handles were given out and not yet released.
EXPORT std::int32_t local_engine_live_handles() { return Registry::Get().LiveHandles(); }
