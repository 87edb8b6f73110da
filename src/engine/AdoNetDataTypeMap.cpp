/*
 * Turns the one list that AdoNetColumnTypes() gives into what the data type mapping needs. The
 * first call of the manager function registers the names of the types and then builds the manager,
 * whose constructor makes fetch converters from the same list; later calls return that manager.
 */
#include "engine/AdoNetDataTypeMap.h"

#include "engine/AdoNetColumnTypes.h"

namespace vornask {
namespace {

// A number without decimal places becomes any integer, read in the width that its digits need.
constexpr struct {
  // Digits from and to, then decimal places from and to; -1 sets no upper limit. Four digits reach
  // 9999, which an Int16 holds, and nine reach 999999999, which still fits an Int32.
  TDBBounds Bounds;
  TDataType FetchDataType;
} kWholeNumbers[] = {
    {{1, 4, 0, 0}, dkInt16},
    {{5, 9, 0, 0}, dkInt32},
    {{10, -1, 0, 0}, dkInt64},
};
constexpr TDataType kIntegers[] = {dkBoolean, dkInt8,  dkUInt8,  dkInt16,
                                   dkUInt16,  dkInt32, dkUInt32, dkInt64};

}  // namespace

TAdoNetConverterManager::TAdoNetConverterManager() {
  for (const TAdoNetColumnType& column : AdoNetColumnTypes()) {
    const std::uint16_t dbType = AdoNetDBType(column.Type);
    // A scaled type whose own data type is dkUnknown gets only the readings listed for it.
    if (column.Measure == TAdoNetMeasure::amScaledDigits && column.DataType != dkUnknown)
      for (const auto& number : kWholeNumbers)
        for (const TDataType integer : kIntegers)
          AddFetchConverter({dbType, number.Bounds, integer, number.FetchDataType});
    for (const TAdoNetReading& reading : column.Readings)
      AddFetchConverter({dbType, reading.Bounds, reading.DataType, reading.FetchDataType});
  }
}

std::uint16_t TAdoNetConverterManager::GetProviderBaseCode() const { return AdoNetProviderBase; }

TAdoNetConverterManager& AdoNetConverterManager() {
  // Never destroyed: records may still look up their converters while the process ends.
  static TAdoNetConverterManager* const manager = [] {
    for (const TAdoNetColumnType& column : AdoNetColumnTypes()) {
      const bool isScaled = column.Measure == TAdoNetMeasure::amScaledDigits;
      const bool hasLength = isScaled || column.Measure == TAdoNetMeasure::amSize;
      // A type without a name isn't registered, though the constructor still gives it converters.
      if (!column.Name.empty())
        DBTypeInfos().Add({AdoNetDBType(column.Type), column.Name, hasLength, isScaled});
    }
    return new TAdoNetConverterManager;
  }();
  return *manager;
}

}  // namespace vornask
