// What the data type mapping knows of the engine: the names of its column types, and the data types
// that a mapping rule may ask of them.
#pragma once

#include <cstdint>

#include "engine/bridge/AdoNetTypes.h"
#include "typemap/ConverterManager.h"
#include "typemap/MapRules.h"

namespace vornask {

constexpr std::uint16_t AdoNetProviderBase = 3000;

// The database type of an engine type. The numbering closes the gap at 24.
constexpr std::uint16_t AdoNetDBType(TAdoNetType type) {
  const int number = static_cast<int>(type);
  return static_cast<std::uint16_t>(AdoNetProviderBase + number +
                                    (type < TAdoNetType::antXml ? 1 : 0));
}

class TAdoNetConverterManager final : public TConverterManager {
 public:
  TAdoNetConverterManager();
  std::uint16_t GetProviderBaseCode() const override { return AdoNetProviderBase; }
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
