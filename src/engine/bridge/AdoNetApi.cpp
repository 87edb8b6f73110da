#include "engine/bridge/AdoNetApi.h"

#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/Messages.h"
#include "foundation/Format.h"

namespace vornask {
namespace {

class TEntryResolver {
 public:
  TEntryResolver(TLoadAssemblyDelegate load, const std::string& directory,
                 const std::string& assemblyName)
      : load_(load),
        assemblyName_(assemblyName),
        assemblyPath_(directory + assemblyName),
        baseName_(assemblyName.substr(0, assemblyName.rfind('.'))) {}

  void* Find(const std::string& group, const std::string& name) const {
    // The factory belongs to the engine itself, everything else to the wrapper that it shares.
    const std::string space = group == "DynamicsApi" ? baseName_ : "Tarnel.AdoNetWrapper";
    const std::string type = space + "." + group;
    const std::string inAssembly = ", " + baseName_;
    void* entry = nullptr;
    const int result =
        load_(assemblyPath_.c_str(), (type + inAssembly).c_str(), name.c_str(),
              (type + "+" + name + "Delegate" + inAssembly).c_str(), nullptr, &entry);
    if (result < 0 || !entry)
      throw EInitializationError(Format(adonetconsts::sadonetenginenotloaded, assemblyName_));
    return entry;
  }

 private:
  TLoadAssemblyDelegate load_;
  std::string assemblyName_;
  std::string assemblyPath_;
  std::string baseName_;
};

}  // namespace

std::unique_ptr<const TAdoNetApi> ResolveEngineEntries(TLoadAssemblyDelegate load,
                                                       const std::string& directory,
                                                       const std::string& assemblyName) {
  const TEntryResolver resolver(load, directory, assemblyName);
  auto api = std::make_unique<TAdoNetApi>();
#define ENTRY(group, name, result, parameters) \
  api->name = reinterpret_cast<decltype(api->name)>(resolver.Find(#group, #name));
#include "engine/bridge/engine_entries.def"
  return api;
}

}  // namespace vornask
