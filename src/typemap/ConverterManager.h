// Which conversions exist. A fetch converter says in which data type a column must be read so that
// its field can become the type that a mapping rule asks for; an on-demand converter turns a value
// of one data type into another when it is read, written or bound. Every provider has one manager,
// filled while the module starts and only read afterwards.
#pragma once

#include <cstdint>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "typemap/Convert.h"
#include "typemap/DBTypeInfos.h"
#include "typemap/DataTypes.h"
#include "typemap/MapErrors.h"

namespace vornask {

struct TFetchConverter {
  std::uint16_t DBType = 0;
  TDBBounds DBBounds{};
  TDataType DataType = dkUnknown;       // wanted by a rule
  TDataType FetchDataType = dkUnknown;  // read from the provider
};

// The length or scale of the target field, computed from the source field's.
using TCalcSizeProc = std::int32_t (*)(std::int32_t);

struct TSizeConverters {
  static std::int32_t SameSize(std::int32_t size) { return size; }
  static std::int32_t DoubleSize(std::int32_t size) { return size * 2; }
  static std::int32_t HalfSize(std::int32_t size) { return size / 2; }
  static std::int32_t ZeroSize(std::int32_t) { return 0; }
  static std::int32_t GuidTextSize(std::int32_t) { return 38; }
  static std::int32_t Size20(std::int32_t) { return 20; }
  static std::int32_t Size32(std::int32_t) { return 32; }
};

struct TOnDemandConverter {
  TDataType SourceType = dkUnknown;
  TDataType TargetType = dkUnknown;
  TConvertProc ConvertProc = nullptr;
  TConvertProc ReverseConvertProc = nullptr;  // from TargetType to SourceType
  TCalcSizeProc CalcLength = nullptr;         // null: the field's user decides
  TCalcSizeProc CalcScale = nullptr;
};

class TConverterManager {
 public:
  TConverterManager();  // knows all on-demand converters of the system
  virtual ~TConverterManager() = default;
  TConverterManager(const TConverterManager&) = delete;
  TConverterManager& operator=(const TConverterManager&) = delete;

  // Formats for mapping rules to dates and times that give none.
  virtual std::string_view GetDateFormat() const { return {}; }
  virtual std::string_view GetTimeFormat() const { return {}; }
  virtual std::string_view GetDateTimeFormat() const { return {}; }
  // The provider's block of database types.
  virtual std::uint16_t GetProviderBaseCode() const { return 0; }

  // EDataTypeMappingError "List does not allow duplicates" for a second one of the same database
  // type, bounds and wanted type, or of the same pair of data types.
  void AddFetchConverter(const TFetchConverter& converter);
  void AddOnDemandConverter(const TOnDemandConverter& converter);

  // Let a data type convert as another one does whose values are held alike: in one pair of types,
  // or in all pairs that have it. A pair that isn't known adds nothing.
  void DuplicateOnDemandConverterWithSource(TDataType source, TDataType target,
                                            TDataType newSource);
  void DuplicateOnDemandConverterWithTarget(TDataType source, TDataType target,
                                            TDataType newTarget);
  void DuplicateOnDemandConverters(TDataType type, TDataType newType);

  // While no field uses a converter.
  void ClearFetchConverters() { fetchConverters_.clear(); }
  void ClearOnDemandConverters() { onDemandConverters_.clear(); }

  // Null when there is none. Of several fetch converters that fit, the first one added; a length or
  // scale of -1 fits every bound.
  const TFetchConverter* FindFetchConverter(std::uint16_t dbType, std::int32_t length,
                                            std::int32_t scale, TDataType dataType) const;
  const TOnDemandConverter* FindOnDemandConverter(TDataType source, TDataType target) const;

 private:
  std::vector<TFetchConverter> fetchConverters_;
  std::unordered_map<std::uint32_t, TOnDemandConverter> onDemandConverters_;  // by pair of types
};

}  // namespace vornask
