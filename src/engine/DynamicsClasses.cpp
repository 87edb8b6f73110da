#include "engine/DynamicsClasses.h"

#include "engine/bridge/AdoNetFactoryLoader.h"
#include "foundation/Exceptions.h"

namespace vornask {

TAdoNetFactoryLoader& DynamicsEngineLoader() {
  // Never destroyed: engine objects may outlive everything else while the process ends.
  static auto* const loader =
      new TAdoNetFactoryLoader("Tarnel.Python.DynamicsEngine.dll", "Vornask");
  return *loader;
}

std::unique_ptr<TQXCommand> TDynamicsConnection::CreateCommand() {
  return std::make_unique<TDynamicsCommand>();
}

std::unique_ptr<TQXRecordSet> TDynamicsConnection::CreateRecordSet() {
  return std::make_unique<TDynamicsRecordSet>();
}

void TDynamicsConnection::BuildEngineConnectionString(std::string& text) const {
  const auto orBuiltIn = [](const std::string& given, std::string_view builtIn) {
    return given.empty() ? builtIn : std::string_view(given);
  };
  AppendEngineParam(text, "Server", server_);
  if (authentication_ == TAuthenticationType::atLogin) {
    AppendEngineParam(text, "User Id", username_);
    AppendEngineParam(text, "Password", password_);
  } else {
    AppendEngineParam(text, "Authentication Type", "RefreshToken");
    AppendEngineParam(text, "Refresh Token", refreshToken_);
    AppendEngineParam(text, "ClientId", orBuiltIn(clientId_, SignInApplication.ClientId));
    AppendEngineParam(text, "ClientSecret",
                      orBuiltIn(clientSecret_, SignInApplication.ClientSecret));
  }
  TAdoNetConnection::BuildEngineConnectionString(text);
}

void TDynamicsConnection::SetProp(TOption code, const TVariant& value) {
  switch (code) {
    case prAuthentication: {
      const std::int32_t ordinal = value.ToInt32();
      Assert(ordinal == 0 || ordinal == 1, "Invalid authentication type");
      authentication_ = static_cast<TAuthenticationType>(ordinal);
      return;
    }
    case prRefreshToken:
      refreshToken_ = value.ToText();
      return;
    case prClientId:
      clientId_ = value.ToText();
      return;
    case prClientSecret:
      clientSecret_ = value.ToText();
      return;
    default:
      TAdoNetConnection::SetProp(code, value);
  }
}

TVariant TDynamicsConnection::GetProp(TOption code) const {
  switch (code) {
    case prAuthentication:
      return static_cast<std::int32_t>(authentication_);
    case prRefreshToken:
      return refreshToken_;
    case prClientId:
      return clientId_;
    case prClientSecret:
      return clientSecret_;
    default:
      return TAdoNetConnection::GetProp(code);
  }
}

}  // namespace vornask
