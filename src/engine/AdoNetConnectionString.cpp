#include "engine/AdoNetConnectionString.h"

#include <utility>

#include "foundation/Text.h"

namespace vornask {

using enum TConnectionStringParamType;

TCustomAdoNetConnectionStringBuilder::TCustomAdoNetConnectionStringBuilder(TGetPropProc getProp,
                                                                           TSetPropProc setProp)
    : TConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
  const auto add = [this](TOption code, TConnectionStringParamType type, TVariant defaultValue,
                          std::string name, std::vector<std::string> synonyms = {}) {
    AddParam({.Name = std::move(name),
              .Synonyms = std::move(synonyms),
              .Code = code,
              .DataType = type,
              .DefaultValue = std::move(defaultValue)});
  };
  add(prServer, ptString, "", "Data Source", {"DataSource", "Server"});
  add(prUsername, ptString, "", "User ID", {"UserID", "UID", "User", "User Name", "UserName"});
  add(prPassword, ptString, "", "Password", {"PWD"});
  add(prDatabase, ptString, "", "Database", {"System Database"});
  add(prPort, ptInteger, 0, "Port");
  add(prConnectionTimeout, ptInteger, 60, "Connection Timeout",
      {"ConnectionTimeout", "Connect Timeout", "ConnectTimeout"});
  add(prUTCDates, ptBoolean, false, "UTC Dates", {"UTCDates"});
  add(prProxyHostname, ptString, "", "Proxy Server",
      {"ProxyServer", "Proxy Host", "ProxyHost", "ProxyHostName"});
  add(prProxyPort, ptInteger, 0, "Proxy Port", {"ProxyPort"});
  add(prProxyUsername, ptString, "", "Proxy User",
      {"ProxyUser", "Proxy UID", "ProxyUID", "Proxy User ID", "ProxyUserID", "Proxy User Name",
       "Proxy UserName", "ProxyUserName"});
  add(prProxyPassword, ptString, "", "Proxy Password", {"ProxyPassword", "Proxy PWD", "ProxyPWD"});
}

TAdoNetConnectionStringBuilder::TAdoNetConnectionStringBuilder(TGetPropProc getProp,
                                                               TSetPropProc setProp)
    : TConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
  AddParam({.Priority = ppHigh,
            .Name = "ProviderAssembly",
            .Code = prProviderAssembly,
            .DefaultValue = ""});
  AddParam({.Name = "DbConnectionClass", .Code = prConnectionClass, .DefaultValue = ""});
}

void TAdoNetConnectionStringBuilder::ApplyExtraParams(TPairs& pairs) {
  std::string text;
  for (const auto& [name, value] : std::exchange(pairs, {})) AppendNameValue(text, name, value);
  SetProp(prExtraText, text);
}

void TAdoNetConnectionStringBuilder::AppendExtraParams(std::string& text) const {
  AppendText(text, GetProp(prExtraText).ToText());
}

std::string TEngineConnectionStringBuilder::QuoteValue(std::string_view value) {
  std::string quotingChars = "\";='";
  // The engine trims what stands outside quotes.
  if (Trim(value).size() != value.size()) quotingChars.append({value.front(), value.back()});
  return TConnectionStringBuilder::QuoteValue(value, quotingChars);
}

}  // namespace vornask
