/*
 * Defines connection parameters with their names, option codes and defaults, and the builders that
 * translate between connection text and options. The tables serve twice: the builders get them
 * through AddParams, and TAdoNetConnection registers them as its options. What a builder is handed
 * as extra parameters travels as one text in prExtraText and is appended again from there.
 */
#include "engine/AdoNetConnectionString.h"

#include <utility>

#include "foundation/Text.h"

namespace vornask {

using enum TConnectionStringParamType;

const TConnectionStringParams& AdoNetParams() {
  // Entries with a ProviderKey are written into the engine's text under that key, so "Proxy
  // Server" arrives as "Proxy Host". A default has to match its DataType, since
  // BuildEngineConnectionString treats booleans, texts and numbers differently.
  static const TConnectionStringParams params = {
      {.Name = "Data Source",
       .Synonyms = {"DataSource", "Server"},
       .Code = prServer,
       .DefaultValue = ""},
      {.Name = "User ID",
       .Synonyms = {"UserID", "UID", "User", "User Name", "UserName"},
       .Code = prUsername,
       .DefaultValue = ""},
      {.Name = "Password",
       .Synonyms = {"PWD"},
       .Code = prPassword,
       .DefaultValue = "",
       .IsSecret = true},
      {.Name = "Database", .Synonyms = {"System Database"}, .Code = prDatabase, .DefaultValue = ""},
      {.Name = "Port", .Code = prPort, .DataType = ptInteger, .DefaultValue = 0},
      {.Name = "Proxy Server",
       .Synonyms = {"ProxyServer", "Proxy Host", "ProxyHost", "ProxyHostName"},
       .Code = prProxyHostname,
       .DefaultValue = "",
       .ProviderKey = "Proxy Host"},
      {.Name = "Proxy Port",
       .Synonyms = {"ProxyPort"},
       .Code = prProxyPort,
       .DataType = ptInteger,
       .DefaultValue = 0,
       .ProviderKey = "Proxy Port"},
      {.Name = "Proxy User",
       .Synonyms = {"ProxyUser", "Proxy UID", "ProxyUID", "Proxy User ID", "ProxyUserID",
                    "Proxy User Name", "Proxy UserName", "ProxyUserName"},
       .Code = prProxyUsername,
       .DefaultValue = "",
       .ProviderKey = "Proxy User"},
      {.Name = "Proxy Password",
       .Synonyms = {"ProxyPassword", "Proxy PWD", "ProxyPWD"},
       .Code = prProxyPassword,
       .DefaultValue = "",
       .IsSecret = true,
       .ProviderKey = "Proxy Password"},
      {.Name = "Connection Timeout",
       .Synonyms = {"ConnectionTimeout", "Connect Timeout", "ConnectTimeout"},
       .Code = prConnectionTimeout,
       .DataType = ptInteger,
       .DefaultValue = 60,
       .ProviderKey = "Connection Timeout"},
      {.Name = "UTC Dates",
       .Synonyms = {"UTCDates"},
       .Code = prUTCDates,
       .DataType = ptBoolean,
       .DefaultValue = false,
       .ProviderKey = "UTC Dates"},
  };
  return params;
}

const TConnectionStringParams& ProviderChoiceParams() {
  // Like the table above, built at the first call and kept to the end of the program, so
  // references to it stay valid.
  static const TConnectionStringParams params = {
      {.Priority = ppHigh,
       .Name = "ProviderAssembly",
       .Code = prProviderAssembly,
       .DefaultValue = ""},
      {.Name = "DbConnectionClass", .Code = prConnectionClass, .DefaultValue = ""},
  };
  return params;
}

TCustomAdoNetConnectionStringBuilder::TCustomAdoNetConnectionStringBuilder(TGetPropProc getProp,
                                                                           TSetPropProc setProp)
    : TConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
  AddParams(AdoNetParams());
}

TAdoNetConnectionStringBuilder::TAdoNetConnectionStringBuilder(TGetPropProc getProp,
                                                               TSetPropProc setProp)
    : TConnectionStringBuilder(std::move(getProp), std::move(setProp)) {
  AddParams(ProviderChoiceParams());
}

void TAdoNetConnectionStringBuilder::ApplyExtraParams(TPairs& pairs) {
  std::string text;
  // Takes the pairs away from the caller, which finds the list empty afterwards. The text is set
  // even when there were none, so that an older one doesn't linger.
  for (const auto& [name, value] : std::exchange(pairs, {})) AppendNameValue(text, name, value);
  SetProp(prExtraText, text);
}

void TAdoNetConnectionStringBuilder::AppendExtraParams(std::string& text) const {
  AppendText(text, GetProp(prExtraText).ToText());
}

// " ab" is trimmed from 3 characters to 2, so its first and last are added to the quoting
// characters and the blank forces quotes. "ab cd" keeps its 5 and needs none. An empty value has
// equal sizes, so front and back are never asked of it.
std::string TEngineConnectionStringBuilder::QuoteValue(std::string_view value) {
  std::string quotingChars = "\";='";
  // The engine trims what stands outside quotes.
  if (Trim(value).size() != value.size()) quotingChars.append({value.front(), value.back()});
  return TConnectionStringBuilder::QuoteValue(value, quotingChars);
}

}  // namespace vornask
