#include "engine/DynamicsConnectionString.h"

#include <utility>

#include "engine/DynamicsConsts.h"
#include "foundation/QXTypes.h"

namespace vornask {
namespace {

constexpr std::string_view kAuthenticationTypes[] = {"atLogin", "atOAuth"};
constexpr std::string_view kCacheMetadata[] = {"cmFalse", "cmHour", "cmDay", "cmMonth", "cmTrue"};

}  // namespace

const TConnectionStringParams& DynamicsParams() {
  static const TConnectionStringParams params = {
      {.Priority = ppHighest,
       .Name = "Authentication",
       .Synonyms = {"Auth"},
       .Code = prAuthentication,
       .DataType = TConnectionStringParamType::ptEnumeration,
       .DefaultValue = static_cast<std::int32_t>(TAuthenticationType::atLogin),
       .EnumNames = kAuthenticationTypes,
       .EnumPrefix = "at"},
      {.Name = "Data Source",
       .Synonyms = {"DataSource", "Server", "Host"},
       .Code = prServer,
       .DefaultValue = ""},
      {.Name = "Refresh Token",
       .Synonyms = {"RefreshToken"},
       .Code = prRefreshToken,
       .DefaultValue = "",
       .IsSecret = true},
      {.Name = "Cache Metadata",
       .Synonyms = {"CacheMetadata"},
       .Code = prCacheMetadata,
       .DataType = TConnectionStringParamType::ptEnumeration,
       .DefaultValue = static_cast<std::int32_t>(TCacheMetadata::cmDay),
       .EnumNames = kCacheMetadata,
       .EnumPrefix = "cm"},
      {.Name = "Client Id",
       .Synonyms = {"ClientId", "Application Id", "ApplicationId"},
       .Code = prClientId,
       .DefaultValue = ""},
      {.Name = "Client Secret",
       .Synonyms = {"ClientSecret"},
       .Code = prClientSecret,
       .DefaultValue = "",
       .IsSecret = true},
  };
  return params;
}

TDynamicsConnectionStringBuilder::TDynamicsConnectionStringBuilder(TGetPropProc getProp,
                                                                   TSetPropProc setProp)
    : TCustomAdoNetConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
  DeleteParam(prPort);
  DeleteParam(prDatabase);
  AddParams(DynamicsParams());
}

}  // namespace vornask
