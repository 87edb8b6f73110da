/*
 * Registers converters and finds them again. Fetch converters are kept in a sequence and matched
 * by database type, data type and bounds; on-demand converters are kept in a map under a key made
 * of source and target type. The Duplicate methods give a further type the converters of a known
 * one and add them through AddOnDemandConverter, so the ban on duplicates holds for them too.
 */
#include "typemap/ConverterManager.h"

#include <algorithm>

#include "typemap/Messages.h"

namespace vornask {
namespace {

constexpr std::uint32_t PairKey(TDataType source, TDataType target) {
  // The source fills the upper 16 bits and the target the lower: 2 and 5 give 0x00020005. A type's
  // value must fit in 16 bits, or different pairs could share a key.
  return std::uint32_t{source} << 16 | target;
}

// Only equal bounds make a duplicate; overlapping ones are accepted.
bool SameKey(const TFetchConverter& a, const TFetchConverter& b) {
  return a.DBType == b.DBType && a.DataType == b.DataType && a.DBBounds == b.DBBounds;
}

[[noreturn]] void ThrowDuplicate() { throw EDataTypeMappingError(daconsts::sDuplicatesNotAllowed); }

}  // namespace

void TConverterManager::AddFetchConverter(const TFetchConverter& converter) {
  if (std::ranges::any_of(fetchConverters_,
                          [&](const TFetchConverter& other) { return SameKey(converter, other); }))
    ThrowDuplicate();
  fetchConverters_.push_back(converter);
}

void TConverterManager::AddOnDemandConverter(const TOnDemandConverter& converter) {
  const auto key = PairKey(converter.SourceType, converter.TargetType);
  // try_emplace leaves an existing entry untouched, so the first converter stays registered when
  // this throws.
  if (!onDemandConverters_.try_emplace(key, converter).second) ThrowDuplicate();
}

void TConverterManager::DuplicateOnDemandConverterWithSource(TDataType source, TDataType target,
                                                             TDataType newSource) {
  const TOnDemandConverter* known = FindOnDemandConverter(source, target);
  // A pair without a converter is no error; nothing is added.
  if (!known) return;
  TOnDemandConverter copy = *known;
  copy.SourceType = newSource;
  AddOnDemandConverter(copy);
}

void TConverterManager::DuplicateOnDemandConverterWithTarget(TDataType source, TDataType target,
                                                             TDataType newTarget) {
  const TOnDemandConverter* known = FindOnDemandConverter(source, target);
  if (!known) return;
  TOnDemandConverter copy = *known;
  copy.TargetType = newTarget;
  AddOnDemandConverter(copy);
}

void TConverterManager::DuplicateOnDemandConverters(TDataType type, TDataType newType) {
  // The copies are gathered first, because adding to the map while walking through it could
  // disturb the walk or reach the new entries.
  std::vector<TOnDemandConverter> copies;
  for (const auto& [key, converter] : onDemandConverters_) {
    if (converter.SourceType != type && converter.TargetType != type) continue;
    // Only one side is replaced, the source if both match: a converter from type to itself yields
    // newType to type, but not the reverse.
    TOnDemandConverter& copy = copies.emplace_back(converter);
    (copy.SourceType == type ? copy.SourceType : copy.TargetType) = newType;
  }
  // If one copy is a duplicate, the exception leaves those before it registered.
  for (const TOnDemandConverter& copy : copies) AddOnDemandConverter(copy);
}

const TFetchConverter* TConverterManager::FindFetchConverter(std::uint16_t dbType,
                                                             std::int32_t length,
                                                             std::int32_t scale,
                                                             TDataType dataType) const {
  // Where bounds overlap, the converter added first wins, so narrower bounds must be registered
  // before wider ones.
  const auto found = std::ranges::find_if(fetchConverters_, [&](const TFetchConverter& converter) {
    return converter.DBType == dbType && converter.DataType == dataType &&
           converter.DBBounds.Fit(length, scale);
  });
  return found == fetchConverters_.end() ? nullptr : &*found;
}

const TOnDemandConverter* TConverterManager::FindOnDemandConverter(TDataType source,
                                                                   TDataType target) const {
  const auto found = onDemandConverters_.find(PairKey(source, target));
  return found == onDemandConverters_.end() ? nullptr : &found->second;
}

}  // namespace vornask
