// The engine's call table: one typed function pointer for each entry that engine_entries.def lists.
// It is filled once, when the engine starts, and only read afterwards. Nobody calls an entry
// directly: EngineCall.h is the one road through the table.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

namespace vornask {

struct TAdoNetApi {
  using Handle = void*;  // null stands for no object, an empty text or an empty byte array
  using Status = std::int32_t;

#define ENTRY(group, name, result, parameters) result(*name) parameters = nullptr;
#include "engine/bridge/engine_entries.def"
};

// The hosting library's function that finds a managed method and makes it callable.
using TLoadAssemblyDelegate = int (*)(const char* assemblyPath, const char* typeName,
                                      const char* methodName, const char* delegateTypeName,
                                      void* reserved, void** entry);

// Finds every entry in `directory` + `assemblyName`; EInitializationError at the first that lacks.
std::unique_ptr<const TAdoNetApi> ResolveEngineEntries(TLoadAssemblyDelegate load,
                                                       const std::string& directory,
                                                       const std::string& assemblyName);

// Why the engine can't be called any more; null while it can. When the process begins to exit, the
// managed runtime goes down, and a call into it could hang or crash. In a forked process it has
// lost its threads, and what it writes into its code would break the parent, which shares that
// memory. Objects that are released later leave the engine alone.
inline std::atomic<const char*> EngineStopped{nullptr};

}  // namespace vornask
