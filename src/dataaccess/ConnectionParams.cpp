#include "dataaccess/ConnectionParams.h"

#include <algorithm>
#include <utility>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Numbers.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

std::int32_t ParseInteger(std::string_view text) {
  std::int64_t value = 0;
  if (!TryTextToInt64(text, value) || !std::in_range<std::int32_t>(value))
    throw EConvertError(Format("'%s' is not a valid integer value", text));
  return static_cast<std::int32_t>(value);
}

bool ParseBoolean(std::string_view text) {
  try {
    return TVariant(text).ToBool();
  } catch (const EVariantError&) {
    throw EConvertError(Format("'%s' is not a valid boolean value", text));
  }
}

bool IsOrdinal(const TVariant& value) {
  switch (value.VarType()) {
    case TVarType::varBoolean:
    case TVarType::varShortInt:
    case TVarType::varSmallint:
    case TVarType::varInteger:
    case TVarType::varInt64:
    case TVarType::varByte:
    case TVarType::varWord:
    case TVarType::varUInt32:
    case TVarType::varUInt64:
      return true;
    default:
      return false;
  }
}

void Require(bool condition, const char* message) {
  if (!condition) throw Exception(message);
}

}  // namespace

bool TConnectionStringParam::IsNameMatch(std::string_view name) const {
  return SameTextAscii(name, Name) ||
         std::ranges::any_of(
             Synonyms, [&](const std::string& synonym) { return SameTextAscii(name, synonym); });
}

std::int32_t TConnectionStringParam::GetEnumValue(std::string_view text) const {
  for (const std::string& name : {std::string(text), std::string(EnumPrefix).append(text)})
    for (std::size_t ordinal = 0; ordinal < EnumNames.size(); ++ordinal)
      if (SameTextAscii(EnumNames[ordinal], name)) return static_cast<std::int32_t>(ordinal);
  return -1;
}

std::string TConnectionStringParam::GetEnumName(std::int64_t ordinal) const {
  if (!std::in_range<std::size_t>(ordinal) || static_cast<std::size_t>(ordinal) >= EnumNames.size())
    return std::to_string(ordinal);
  std::string_view name = EnumNames[static_cast<std::size_t>(ordinal)];
  if (name.starts_with(EnumPrefix)) name.remove_prefix(EnumPrefix.size());
  return std::string(name);
}

TVariant TConnectionStringParam::StringToValue(std::string_view text) const {
  switch (DataType) {
    case TConnectionStringParamType::ptInteger:
      return ParseInteger(text);
    case TConnectionStringParamType::ptBoolean:
      return ParseBoolean(text);
    case TConnectionStringParamType::ptEnumeration: {
      const std::int32_t ordinal = GetEnumValue(text);
      return ordinal < 0 ? DefaultValue : TVariant(ordinal);
    }
    case TConnectionStringParamType::ptString:
      break;
  }
  return text;
}

std::string TConnectionStringParam::ValueToString(const TVariant& value) const {
  Require(!value.IsEmpty(), "Value can't be Empty");
  Require(!value.IsNull(), "Value can't be Null");
  Require(!value.Is<TVariant::Object>(), "Value can't be Unknown");
  if (value.Is<std::string>() || value.Is<std::u16string>()) return value.ToText();
  switch (DataType) {
    case TConnectionStringParamType::ptInteger:
      Require(IsOrdinal(value), "Could not convert into ordinal value");
      return std::to_string(value.ToInt32());
    case TConnectionStringParamType::ptBoolean:
      Require(value.Is<bool>(), "Could not convert into boolean value");
      break;
    case TConnectionStringParamType::ptEnumeration:
      Require(IsOrdinal(value), "Could not convert into enumeration");
      return GetEnumName(value.ToInt64());
    case TConnectionStringParamType::ptString:
      break;
  }
  return value.ToText();
}

TVariant TConnectionStringParam::ToType(const TVariant& value) const {
  switch (DataType) {
    case TConnectionStringParamType::ptInteger:
      return value.ToInt32();
    case TConnectionStringParamType::ptBoolean:
      return value.ToBool();
    case TConnectionStringParamType::ptEnumeration:
      Assert(std::cmp_less(value.ToInt32(), EnumNames.size()) && value.ToInt32() >= 0,
             "Invalid value for " + Name);
      return value.ToInt32();
    case TConnectionStringParamType::ptString:
      break;
  }
  return value.ToText();
}

// ---- Values

void TConnectionParamValues::Add(const TConnectionStringParams& params) {
  entries_.reserve(entries_.size() + params.size());
  for (const TConnectionStringParam& param : params) {
    std::erase_if(entries_, [&](const TEntry& entry) { return entry.Param->Code == param.Code; });
    entries_.push_back({&param, param.DefaultValue});
  }
}

bool TConnectionParamValues::Set(TOption code, const TVariant& value) {
  for (TEntry& entry : entries_) {
    if (entry.Param->Code != code) continue;
    entry.Value = entry.Param->ToType(value);
    return true;
  }
  return false;
}

const TVariant* TConnectionParamValues::Find(TOption code) const {
  for (const TEntry& entry : entries_)
    if (entry.Param->Code == code) return &entry.Value;
  return nullptr;
}

}  // namespace vornask
