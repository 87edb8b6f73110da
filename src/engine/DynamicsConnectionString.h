// The connection-string parameters of the Dynamics 365 provider.
#pragma once

#include "engine/AdoNetConnectionString.h"

namespace vornask {

// The table of those that it adds to what every provider understands. To add a parameter, number it
// in Options.h and write its row: the connection keeps the value and, under the row's ProviderKey,
// tells it to the engine.
const TConnectionStringParams& DynamicsParams();

class TDynamicsConnectionStringBuilder final : public TCustomAdoNetConnectionStringBuilder {
 public:
  TDynamicsConnectionStringBuilder(TGetPropProc getProp, TSetPropProc setProp);
};

}  // namespace vornask
