#include "engine/bridge/AdoNetFactoryLoader.h"

#include <filesystem>
#include <string_view>
#include <utility>

#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/EngineHost.h"
#include "engine/bridge/Messages.h"
#include "foundation/Format.h"

namespace vornask {
namespace {

bool FileExists(const std::string& path) {
  std::error_code ignored;
  return std::filesystem::exists(path, ignored);
}

std::string WithoutFirst(std::string text, std::string_view part) {
  const std::size_t position = text.find(part);
  if (position != std::string::npos) text.erase(position, part.size());
  return text;
}

std::string DefaultSubDirectory(const std::string& assemblyName) {
  return WithoutFirst(WithoutFirst(assemblyName, "Tarnel.Python."), "Engine.dll");
}

std::shared_ptr<IAdoNetProviderFactory> CreateFactory(const TAdoNetApi& api) {
  CheckEngineRuns();
  TAdoNetApi::Handle message = nullptr;
  IAdoNetProviderFactory::THandle factory(api, api.CreateFactory(&message));
  const std::string reason = EngineStringFromHandle(api, message);
  if (factory.Get()) return std::make_shared<IAdoNetProviderFactory>(std::move(factory));
  throw EInitializationError(message ? reason : std::string(adonetconsts::sInitializationError));
}

}  // namespace

TAdoNetFactoryLoader::TAdoNetFactoryLoader(std::string assemblyName,
                                           const std::string& subDirectory,
                                           std::string moduleDirectory)
    : assemblyName_(std::move(assemblyName)),
      directory_(std::move(moduleDirectory) +
                 (subDirectory.empty() ? DefaultSubDirectory(assemblyName_) : subDirectory) + "/") {
}

void TAdoNetFactoryLoader::LoadEngine() {
  const std::lock_guard guard(lock_);
  CheckEngineRuns();
  // A runtime that started but whose assembly lacked an entry is kept, and only resolved again.
  if (!loadAssembly_) loadAssembly_ = StartEngineRuntime();
  if (!api_) api_ = ResolveEngineEntries(loadAssembly_, directory_, assemblyName_);
  ++useCount_;
}

void TAdoNetFactoryLoader::ReleaseEngine() {
  const std::lock_guard guard(lock_);
  if (--useCount_ == 0) factory_.reset();
}

std::shared_ptr<IAdoNetProviderFactory> TAdoNetFactoryLoader::GetProviderFactory() {
  const std::lock_guard guard(lock_);
  if (!api_)
    throw EInitializationError(Format(adonetconsts::sadonetenginenotloaded, assemblyName_));
  if (!factory_) factory_ = CreateFactory(*api_);
  return factory_;
}

TLoadAssemblyDelegate TAdoNetFactoryLoader::StartEngineRuntime() const {
  const std::string library = directory_ + "libhostfxr.so";
  const std::string runtimeConfig =
      directory_ + assemblyName_.substr(0, assemblyName_.rfind('.')) + ".runtimeconfig.json";
  // From a relative directory, whoever chooses the current one would choose the code that runs.
  if (!directory_.starts_with('/') || !FileExists(library) || !FileExists(runtimeConfig))
    throw EInitializationError(Format(adonetconsts::sadonetenginenotfound, assemblyName_));
  const TLoadAssemblyDelegate loadAssembly = StartHostFxr(library, runtimeConfig, directory_);
  if (!loadAssembly)
    throw EInitializationError(Format(adonetconsts::sadonetenginenotloaded, assemblyName_));
  return loadAssembly;
}

}  // namespace vornask
