// Finds the SQL engine beside the module, starts it and hands out its provider factory, from which
// every engine connection is made. The process has one loader; it must outlive all engine objects.
// Any thread may call it.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "engine/bridge/AdoNetApi.h"
#include "engine/bridge/IAdoNetConnection.h"
#include "foundation/QXRuntime.h"

namespace vornask {

class TAdoNetFactoryLoader {
 public:
  // The engine lies in `moduleDirectory` (absolute, ending in "/") + `subDirectory`. Without a name
  // for that, it is the part of the assembly's name that tells the engine apart. Starts nothing.
  TAdoNetFactoryLoader(std::string assemblyName, const std::string& subDirectory,
                       std::string moduleDirectory = GetModuleDirectory());

  // Counts one user; the first starts the runtime and resolves the call table. A failure throws
  // EInitializationError and counts nobody, and the next call tries again.
  void LoadEngine();

  // Counts one user less. When the last has gone, the cached factory goes too; the runtime stays.
  void ReleaseEngine();

  // One factory, shared by all. Throws EInitializationError with the engine's reason when there is
  // none to be had; the next call asks again.
  std::shared_ptr<IAdoNetProviderFactory> GetProviderFactory();

  const std::string& EngineDirectory() const { return directory_; }

 private:
  TLoadAssemblyDelegate StartEngineRuntime() const;

  const std::string assemblyName_;
  const std::string directory_;
  std::mutex lock_;
  std::int32_t useCount_ = 0;
  TLoadAssemblyDelegate loadAssembly_ = nullptr;
  std::unique_ptr<const TAdoNetApi> api_;
  std::shared_ptr<IAdoNetProviderFactory> factory_;  // after api_: released through it
};

}  // namespace vornask
