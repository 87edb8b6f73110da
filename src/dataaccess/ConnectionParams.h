// The parameters of connection strings. Each provider lists its own in one table, where a row says
// all of a parameter: its names, type and default, and how it reaches the provider's engine. The
// code is numbered in Options.h.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/Options.h"
#include "foundation/Variant.h"

namespace vornask {

// Parameters are applied and written from the highest priority down.
enum TConnectionStringParamPriotity { ppLowest, ppLow, ppNormal, ppHigh, ppHighest };

enum class TConnectionStringParamType { ptInteger, ptBoolean, ptString, ptEnumeration };

struct TConnectionStringParam {
  TConnectionStringParamPriotity Priority = ppNormal;
  std::string Name = {};
  std::vector<std::string> Synonyms = {};
  TOption Code = 0;
  TConnectionStringParamType DataType = TConnectionStringParamType::ptString;
  TVariant DefaultValue = {};                        // isn't written; null: always written
  std::vector<TVariant> AlternativeDefaults = {};    // aren't written either
  std::span<const std::string_view> EnumNames = {};  // by ordinal
  std::string_view EnumPrefix = {};   // begins the names, but is left out in connection strings
  bool IsSecret = false;              // no message, representation or log may show the value
  std::string_view ProviderKey = {};  // under which the provider's engine is told the value, if any

  bool IsNameMatch(std::string_view name) const;  // without regard to case
  // EConvertError for a text that isn't of the type; an unknown enumeration name is the default.
  TVariant StringToValue(std::string_view text) const;
  std::string ValueToString(const TVariant& value) const;
  TVariant ToType(const TVariant& value) const;

 private:
  std::int32_t GetEnumValue(std::string_view text) const;  // -1 when there is none
  std::string GetEnumName(std::int64_t ordinal) const;
};

using TConnectionStringParams = std::vector<TConnectionStringParam>;

// The values that a connection has for the parameters of its provider.
class TConnectionParamValues {
 public:
  struct TEntry {
    const TConnectionStringParam* Param;
    TVariant Value;  // always of the parameter's type
  };

  // Each gets its default value, and takes the place of an earlier one with its code. The table has
  // to live on.
  void Add(const TConnectionStringParams& params);

  // False when no parameter has the code. An enumeration takes only ordinals that it has.
  bool Set(TOption code, const TVariant& value);
  const TVariant* Find(TOption code) const;
  const std::vector<TEntry>& GetEntries() const { return entries_; }

 private:
  std::vector<TEntry> entries_;
};

}  // namespace vornask
