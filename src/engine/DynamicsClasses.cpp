#include "engine/DynamicsClasses.h"

#include <filesystem>

#include "engine/DynamicsConnectionString.h"
#include "engine/bridge/AdoNetFactoryLoader.h"

namespace vornask {
namespace {

// pip installs the local engine under a name of its own: what users put into Vornask/ is theirs,
// and no update may replace it. Even a link that leads nowhere says that they want another engine.
const char* EngineSubDirectory() {
  std::error_code ignored;
  const auto users = std::filesystem::symlink_status(GetModuleDirectory() + "Vornask", ignored);
  return users.type() == std::filesystem::file_type::not_found ? "VornaskLocal" : "Vornask";
}

}  // namespace

TAdoNetFactoryLoader& DynamicsEngineLoader() {
  // Never destroyed: engine objects may outlive everything else while the process ends.
  static auto* const loader =
      new TAdoNetFactoryLoader("Tarnel.Python.DynamicsEngine.dll", EngineSubDirectory());
  return *loader;
}

std::unique_ptr<TQXCommand> TDynamicsConnection::CreateCommand() {
  return std::make_unique<TDynamicsCommand>();
}

std::unique_ptr<TQXRecordSet> TDynamicsConnection::CreateRecordSet() {
  return std::make_unique<TDynamicsRecordSet>();
}

TDynamicsConnection::TDynamicsConnection() { providerParams_.Add(DynamicsParams()); }

TCacheMetadata TDynamicsConnection::GetCacheMetadata() const {
  return static_cast<TCacheMetadata>(GetProp(prCacheMetadata).ToInt32());
}

void TDynamicsConnection::BuildEngineConnectionString(std::string& text) const {
  const auto append = [&](std::string_view name, TOption code, std::string_view otherwise = {}) {
    const std::string value = GetProp(code).ToText();
    AppendEngineParam(text, name, value.empty() ? otherwise : std::string_view(value));
  };
  append("Server", prServer);
  if (GetProp(prAuthentication) ==
      TVariant(static_cast<std::int32_t>(TAuthenticationType::atLogin))) {
    append("User Id", prUsername);
    append("Password", prPassword);
  } else {
    AppendEngineParam(text, "Authentication Type", "RefreshToken");
    append("Refresh Token", prRefreshToken);
    append("ClientId", prClientId, SignInApplication.ClientId);
    append("ClientSecret", prClientSecret, SignInApplication.ClientSecret);
  }
  TAdoNetConnection::BuildEngineConnectionString(text);
}

}  // namespace vornask
