/*
 * Keeps the registered database types in one vector and searches it in order of registration, by
 * code or by name. Add uses the search by code to keep codes unique, and CheckTypeMapping uses it
 * to reject a rule whose type isn't registered. The searches return pointers into the vector, so
 * they must not be kept across a later Add, Delete or Clear.
 */
#include "typemap/DBTypeInfos.h"

#include <algorithm>

#include "foundation/Format.h"
#include "foundation/Text.h"
#include "typemap/Messages.h"

namespace vornask {

void TDBTypeInfos::Add(const TDBTypeInfo& info) {
  if (!FindTypeInfo(info.Code)) infos_.push_back(info);
}

void TDBTypeInfos::Add(std::span<const TDBTypeInfo> table) {
  for (const TDBTypeInfo& info : table) Add(info);
}

const TDBTypeInfo* TDBTypeInfos::FindTypeInfo(std::uint16_t code) const {
  const auto found = std::ranges::find(infos_, code, &TDBTypeInfo::Code);
  return found == infos_.end() ? nullptr : &*found;
}

const TDBTypeInfo* TDBTypeInfos::FindTypeInfoByName(std::string_view name,
                                                    std::uint16_t providerBase) const {
  const std::string_view wanted = Trim(name);
  const auto found = std::ranges::find_if(infos_, [&](const TDBTypeInfo& info) {
    // With providerBase 0, providers may share a name; the type registered first is found.
    return (providerBase == 0 || GetProviderBaseCode(info.Code) == providerBase) &&
           SameTextAscii(info.Name, wanted);
  });
  return found == infos_.end() ? nullptr : &*found;
}

std::optional<EInvalidDBTypeMapping> TDBTypeInfos::CheckTypeMapping(std::uint16_t dbType,
                                                                    const TDBBounds& bounds,
                                                                    bool noFieldName) const {
  if (dbType == 0) {
    if (noFieldName) return EInvalidDBTypeMapping(daconsts::snotdefineddbtype);
    return std::nullopt;
  }
  const TDBTypeInfo* info = FindTypeInfo(dbType);
  if (!info) return EInvalidDBTypeMapping(Format(daconsts::sunsupporteddbtype, dbType));
  // One closed bound is enough to refuse: LengthMin 5 with LengthMax -1 fails for a type without
  // lengths.
  if (!info->HasLength && (bounds.LengthMin != -1 || bounds.LengthMax != -1))
    return EInvalidDBTypeMapping(Format(daconsts::sinvaliddblength, info->Name));
  if (!info->HasScale && (bounds.ScaleMin != -1 || bounds.ScaleMax != -1))
    return EInvalidDBTypeMapping(Format(daconsts::sinvaliddbscale, info->Name));
  return std::nullopt;
}

TDBTypeInfos& DBTypeInfos() {
  // Made at the first call, so a provider can register during startup whatever the order of
  // initialization.
  static TDBTypeInfos infos;
  return infos;
}

}  // namespace vornask
