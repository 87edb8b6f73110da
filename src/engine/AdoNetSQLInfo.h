// The SQL dialect of the engine.
#pragma once

#include "dataaccess/SQLInfo.h"

namespace vornask {

class TAdoNetSQLInfo final : public TSQLInfo {
 public:
  bool ParamQuoteAllowed() const override { return false; }
  bool ReturningSupported() const override { return true; }
};

}  // namespace vornask
