// The connection-string parameters of the Dynamics 365 provider.
#pragma once

#include "engine/AdoNetConnectionString.h"

namespace vornask {

class TDynamicsConnectionStringBuilder final : public TCustomAdoNetConnectionStringBuilder {
 public:
  TDynamicsConnectionStringBuilder(TGetPropProc getProp, TSetPropProc setProp);
};

}  // namespace vornask
