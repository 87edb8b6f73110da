// The registry of database types: the providers' own type numbers with their names and with what a
// mapping rule may say about them. A provider registers its table while the module starts;
// afterwards the registry is only read.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "typemap/MapErrors.h"

namespace vornask {

// Providers number their types in blocks of 100: 3017 belongs to block 3000.
constexpr std::uint16_t GetProviderBaseCode(std::uint16_t dbType) {
  return static_cast<std::uint16_t>(dbType / 100 * 100);
}

struct TDBTypeInfo {
  std::uint16_t Code = 0;
  std::string_view Name;   // a literal: the registry doesn't copy it
  bool HasLength = false;  // a mapping rule may give a range of lengths
  bool HasScale = false;   // likewise of scales
};

// Which columns of a database type are meant: bounds of length (for decimals, the precision) and
// scale, both inclusive; -1 leaves a bound open.
struct TDBBounds {
  std::int32_t LengthMin = -1, LengthMax = -1;
  std::int32_t ScaleMin = -1, ScaleMax = -1;

  bool operator==(const TDBBounds&) const = default;
  // A length or scale of -1 is unknown and fits every bound.
  constexpr bool Fit(std::int32_t length, std::int32_t scale) const {
    return Within(length, LengthMin, LengthMax) && Within(scale, ScaleMin, ScaleMax);
  }

 private:
  static constexpr bool Within(std::int32_t value, std::int32_t min, std::int32_t max) {
    return value == -1 || ((min == -1 || min <= value) && (max == -1 || max >= value));
  }
};

class TDBTypeInfos {
 public:
  // The first registration of a code wins; later ones are ignored.
  void Add(const TDBTypeInfo& info);
  void Add(std::span<const TDBTypeInfo> table);
  void Delete(int index) { infos_.erase(infos_.begin() + index); }
  void Clear() { infos_.clear(); }

  int Count() const { return static_cast<int>(infos_.size()); }
  const TDBTypeInfo& operator[](int index) const { return infos_[static_cast<std::size_t>(index)]; }

  // Null when there is none. By name: without regard to case and outer blanks, within one
  // provider's block or, for 0, in all.
  const TDBTypeInfo* FindTypeInfo(std::uint16_t code) const;
  const TDBTypeInfo* FindTypeInfoByName(std::string_view name, std::uint16_t providerBase) const;

  // What is wrong with a mapping rule for this database type, if anything. Type 0 is no type, which
  // only a rule that names a field may have.
  std::optional<EInvalidDBTypeMapping> CheckTypeMapping(std::uint16_t dbType,
                                                        const TDBBounds& bounds,
                                                        bool noFieldName) const;

 private:
  std::vector<TDBTypeInfo> infos_;
};

// The one registry of the process.
TDBTypeInfos& DBTypeInfos();

}  // namespace vornask
