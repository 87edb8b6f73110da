// The connection-string parameters of the engine's providers, and how values are written into the
// engine's own connection string.
#pragma once

#include <string>
#include <string_view>

#include "dataaccess/QXConnectionString.h"

namespace vornask {

// The tables: what every provider on the engine understands, and what chooses one.
const TConnectionStringParams& AdoNetParams();
const TConnectionStringParams& ProviderChoiceParams();

// Server, login, time-out, proxy.
class TCustomAdoNetConnectionStringBuilder : public TConnectionStringBuilder {
 public:
  TCustomAdoNetConnectionStringBuilder(TGetPropProc getProp, TSetPropProc setProp);
};

// For a provider that the connection string names. Every parameter that nobody knows goes to the
// engine as it is.
class TAdoNetConnectionStringBuilder : public TConnectionStringBuilder {
 public:
  TAdoNetConnectionStringBuilder(TGetPropProc getProp, TSetPropProc setProp);

 protected:
  void ApplyExtraParams(TPairs& pairs) override;
  void AppendExtraParams(std::string& text) const override;
};

struct TEngineConnectionStringBuilder {
  // In double quotes wherever the engine would otherwise read something else than the value.
  static std::string QuoteValue(std::string_view value);
};

}  // namespace vornask
