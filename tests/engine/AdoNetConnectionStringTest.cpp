#include <gtest/gtest.h>

#include "bridge/LocalEngine.h"
#include "engine/DynamicsClasses.h"
#include "engine/DynamicsConnectionString.h"

namespace vornask {
namespace {

template <class Builder>
struct TOwner {
  TDynamicsConnection connection;
  Builder builder{[this](TOption code) { return connection.GetProp(code); },
                  [this](TOption code, const TVariant& value) { connection.SetProp(code, value); }};

  // The text in the builder's own words, without defaults.
  std::string Apply(std::string_view text) {
    builder.SetConnectionString(text);
    return builder.GetConnectionString();
  }
};

TEST(AdoNetConnectionString, TheDynamicsProviderKnowsItsParameters) {
  TOwner<TDynamicsConnectionStringBuilder> owner;
  const struct {
    TOption code;
    std::string value;
    std::vector<std::string> names;
  } cases[] = {
      {prServer, "x", {"Data Source", "DataSource", "Server", "Host"}},
      {prUsername, "x", {"User ID", "UserID", "UID", "User", "User Name", "UserName", "user id"}},
      {prPassword, "x", {"Password", "PWD"}},
      {prConnectionTimeout,
       "7",
       {"Connection Timeout", "ConnectionTimeout", "Connect Timeout", "ConnectTimeout"}},
      {prUTCDates, "True", {"UTC Dates", "UTCDates"}},
      {prProxyHostname, "x", {"Proxy Server", "ProxyServer", "Proxy Host", "ProxyHost"}},
      {prProxyPort, "7", {"Proxy Port", "ProxyPort"}},
      {prProxyUsername,
       "x",
       {"Proxy User", "ProxyUser", "Proxy UID", "ProxyUID", "Proxy User ID", "ProxyUserID",
        "Proxy User Name", "Proxy UserName", "ProxyUserName"}},
      {prProxyPassword, "x", {"Proxy Password", "ProxyPassword", "Proxy PWD", "ProxyPWD"}},
      {prRefreshToken, "x", {"Refresh Token", "RefreshToken"}},
      {prClientId, "x", {"Client Id", "ClientId", "Application Id", "ApplicationId"}},
      {prClientSecret, "x", {"Client Secret", "ClientSecret"}},
  };
  for (const auto& [code, value, names] : cases)
    for (const std::string& name : names) {
      EXPECT_EQ(owner.Apply(name + "=" + value), names.front() + "=" + value);
      EXPECT_EQ(owner.connection.GetProp(code).ToText(), value) << name;
    }
  for (const char* unknown : {"Port=1", "Database=x"})
    EXPECT_NE(Failure<EConnectionStringError>([&] { owner.Apply(unknown); }), "") << unknown;
}

TEST(AdoNetConnectionString, EnumerationsHaveShortNames) {
  TOwner<TDynamicsConnectionStringBuilder> owner;
  for (const char* text :
       {"Auth=OAuth;CacheMetadata=True", "Authentication=atOAuth;Cache Metadata=cmTrue"})
    EXPECT_EQ(owner.Apply(text), "Authentication=OAuth;Cache Metadata=True");
  EXPECT_EQ(owner.connection.GetProp(prAuthentication), TVariant(1));
  EXPECT_EQ(owner.connection.GetProp(prCacheMetadata), TVariant(4));
}

TEST(AdoNetConnectionString, DefaultsAreThoseOfTheService) {
  TOwner<TDynamicsConnectionStringBuilder> owner;
  owner.Apply("Server=x");
  EXPECT_EQ(owner.connection.GetProp(prConnectionTimeout), TVariant(60));
  EXPECT_EQ(owner.connection.GetProp(prCacheMetadata), TVariant(2));
  EXPECT_EQ(owner.connection.GetProp(prAuthentication), TVariant(0));
}

TEST(AdoNetConnectionString, AnyProviderTakesWhatItsEngineKnows) {
  TOwner<TAdoNetConnectionStringBuilder> owner;
  const std::string text = "ProviderAssembly=p;DbConnectionClass=c;Data Source=s;Options=\"a;b=c\"";
  EXPECT_EQ(owner.Apply(text), text);
  EXPECT_EQ(owner.connection.GetProp(prExtraText), TVariant("Data Source=s;Options=\"a;b=c\""));
}

}  // namespace
}  // namespace vornask
