#include "python/PythonAdoNet.h"

#include <optional>

#include "engine/AdoNetColumnTypes.h"
#include "engine/AdoNetDataTypeMap.h"
#include "engine/bridge/AdoNetFactoryLoader.h"
#include "typemap/PythonConverters.h"

namespace vornask {
namespace {

std::optional<TPythonDbType> PythonGroup(TAdoNetGroup group) {
  switch (group) {
    case TAdoNetGroup::agString:
      return TPythonDbType::pdString;
    case TAdoNetGroup::agBinary:
      return TPythonDbType::pdBinary;
    case TAdoNetGroup::agNumber:
      return TPythonDbType::pdNumber;
    case TAdoNetGroup::agDateTime:
      return TPythonDbType::pdDateTime;
    case TAdoNetGroup::agRowId:
      return TPythonDbType::pdRowId;
    default:
      return std::nullopt;
  }
}

}  // namespace

void TPythonAdoNetModule::StartEngine() {
  // The first use of the manager makes the engine's column types known. Its table of converters
  // lives as long as the process, but an import can fail and be tried again.
  TConverterManager& converters = AdoNetConverterManager();
  if (!converters.FindOnDemandConverter(dkPythonTime, dkString))
    RegisterPythonConverters(converters);
  GetEngineLoader().LoadEngine();
}

void TPythonAdoNetModule::ReleaseEngine() { GetEngineLoader().ReleaseEngine(); }

std::vector<std::uint16_t> TPythonAdoNetModule::GetDbTypeCodes(TPythonDbType group) const {
  std::vector<std::uint16_t> codes;
  for (const TAdoNetColumnType& column : AdoNetColumnTypes())
    if (PythonGroup(column.Group) == group) codes.push_back(AdoNetDBType(column.Type));
  return codes;
}

// Long text columns become large objects.
void TPythonAdoNetConnection::AddMapRules(TQXMapRules& rules) const {
  constexpr TDBBounds kShort{0, 4000, -1, -1};
  constexpr TDBBounds kLong{4001, -1, -1, -1};
  for (const auto& [type, bounds, dataType] :
       {std::tuple(TAdoNetType::antString, kShort, dkString),
        std::tuple(TAdoNetType::antString, kLong, dkMemo),
        std::tuple(TAdoNetType::antStringFixedLength, kShort, dkFixedString),
        std::tuple(TAdoNetType::antStringFixedLength, kLong, dkMemo)})
    rules.AddRule({.DBType = AdoNetDBType(type), .DBBounds = bounds, .DataType = dataType});
}

}  // namespace vornask
