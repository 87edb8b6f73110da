#include "python/PythonAdoNet.h"

#include "engine/AdoNetDataTypeMap.h"
#include "engine/bridge/AdoNetFactoryLoader.h"
#include "typemap/PythonConverters.h"

namespace vornask {

void TPythonAdoNetModule::StartEngine() {
  // The first use of the manager makes the engine's column types known. Its table of converters
  // lives as long as the process, but an import can fail and be tried again.
  TConverterManager& converters = AdoNetConverterManager();
  if (!converters.FindOnDemandConverter(dkPythonTime, dkString))
    RegisterPythonConverters(converters);
  GetEngineLoader().LoadEngine();
}

void TPythonAdoNetModule::ReleaseEngine() { GetEngineLoader().ReleaseEngine(); }

std::span<const std::uint16_t> TPythonAdoNetModule::GetDbTypeCodes(TPythonDbType group) const {
  using enum TAdoNetType;
  static constexpr std::uint16_t kString[] = {AdoNetDBType(antAnsiString), AdoNetDBType(antString),
                                              AdoNetDBType(antAnsiStringFixedLength),
                                              AdoNetDBType(antStringFixedLength)};
  static constexpr std::uint16_t kBinary[] = {AdoNetDBType(antBinary)};
  static constexpr std::uint16_t kNumber[] = {AdoNetDBType(antDecimal), AdoNetDBType(antDouble),
                                              AdoNetDBType(antInt16),   AdoNetDBType(antInt32),
                                              AdoNetDBType(antInt64),   AdoNetDBType(antUInt16),
                                              AdoNetDBType(antUInt32),  AdoNetDBType(antUInt64)};
  static constexpr std::uint16_t kDateTime[] = {AdoNetDBType(antDate), AdoNetDBType(antDateTime),
                                                AdoNetDBType(antTime), AdoNetDBType(antDateTime2),
                                                AdoNetDBType(antDateTimeOffset)};
  static constexpr std::uint16_t kRowId[] = {AdoNetDBType(antGuid)};
  switch (group) {
    case TPythonDbType::pdString:
      return kString;
    case TPythonDbType::pdBinary:
      return kBinary;
    case TPythonDbType::pdNumber:
      return kNumber;
    case TPythonDbType::pdDateTime:
      return kDateTime;
    case TPythonDbType::pdRowId:
      return kRowId;
    default:
      return {};
  }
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
