// What the data type mapping knows of the engine: the names of its column types, and the data types
// that a mapping rule may ask of them.
#pragma once

#include <cstdint>

#include "typemap/ConverterManager.h"
#include "typemap/MapRules.h"

namespace vornask {

class TAdoNetConverterManager final : public TConverterManager {
 public:
  TAdoNetConverterManager();
  std::uint16_t GetProviderBaseCode() const override;
};

// The one manager of the process. The first call, made while the module starts, also registers the
// engine's types with DBTypeInfos().
TAdoNetConverterManager& AdoNetConverterManager();

class TAdoNetMapRules final : public TQXMapRules {
 public:
  TAdoNetMapRules() { AdoNetConverterManager(); }  // rules are checked against the engine's types
  const TConverterManager& GetConverterManager() const override { return AdoNetConverterManager(); }
};

}  // namespace vornask
