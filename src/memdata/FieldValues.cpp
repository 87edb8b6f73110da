// Values of a record as variants: as they lie there, and as a user reads and writes them.
#include <cmath>
#include <string>
#include <type_traits>
#include <utility>

#include "foundation/DataAccessUtils.h"
#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "memdata/Data.h"
#include "memdata/LineBreaks.h"
#include "memdata/Messages.h"
#include "typemap/Convert.h"

namespace vornask {
namespace {

constexpr const char* kNullGuid = "{00000000-0000-0000-0000-000000000000}";

[[noreturn]] void ThrowNoConversion(TDataType type) {
  throw EConvertError(std::string(daconsts::scannotconverttype) + " " + std::to_string(type));
}

// Calls `f` with a value of the type in which a kind of fixed size is stored and given out; kinds
// that aren't go to `other`.
template <class F, class Other>
auto WithStoredType(TDataType type, F f, Other other) {
  switch (type) {
    case dkInt8:
      return f(std::int8_t{});
    case dkInt16:
      return f(std::int16_t{});
    case dkInt32:
      return f(std::int32_t{});
    case dkInt64:
      return f(std::int64_t{});
    case dkUInt8:
      return f(std::uint8_t{});
    case dkUInt16:
      return f(std::uint16_t{});
    case dkUInt32:
      return f(std::uint32_t{});
    case dkUInt64:
      return f(std::uint64_t{});
    case dkSingle:
      return f(float{});
    case dkDouble:
    case dkCurrency:
      return f(double{});
    case dkBCD:
      return f(TCurrency{});
    case dkFmtBCD:
      return f(TBcd{});
    case dkDate:
    case dkTime:
    case dkDateTime:
      return f(TDateTime{});
    case dkSQLTimeStamp:
    case dkPythonTime:
    case dkPythonTimeStamp:
      return f(TSQLTimeStamp{});
    case dkSQLTimeStampOffset:
      return f(TSQLTimeStampOffset{});
    default:
      return other();
  }
}

template <class T>
const T& Exactly(const TVariant& value, const TFieldDesc& field) {
  if (const T* exact = value.GetIf<T>()) return *exact;
  ThrowNoConversion(field.DataType);
}

bool IsInteger(const TVariant& value) {
  const TVarType type = value.VarType();
  return type == TVarType::varSmallint || type == TVarType::varInteger ||
         (type >= TVarType::varShortInt && type <= TVarType::varUInt64);
}

// Numbers take numbers and their texts, but neither dates nor booleans.
void CheckNumeric(const TFieldDesc& field, const TVariant& value) {
  if (!IsInteger(value) && !value.Is<float>() && !value.Is<double>() && !value.Is<TCurrency>() &&
      !value.Is<std::string>() && !value.Is<std::u16string>())
    ThrowNoConversion(field.DataType);
}

template <class T>
T ToInteger(const TVariant& value) {
  const auto widest = [&] {
    if constexpr (std::is_signed_v<T>)
      return value.ToInt64();
    else
      return value.ToUInt64();
  }();
  if (!std::in_range<T>(widest))
    throw EConvertError(
        Format(ConvertStatusMessage(TConvertStatus::csValueOutOfRange), value.ToText()));
  return static_cast<T>(widest);
}

double ToRoundedDouble(const TFieldDesc& field, const TVariant& value, bool exact) {
  CheckNumeric(field, value);
  return exact || IsInteger(value) ? value.ToDouble() : RoundToScale(field.Scale, value.ToDouble());
}

TBytes ToFieldBytes(const TFieldDesc& field, const TVariant& value) {
  if (const TBytes* bytes = value.GetIf<TBytes>()) {
    Assert(field.DataType == dkBlob || field.DataType == dkHeapVarBytes ||
               bytes->size() <= field.Length,
           "Invalid data size");
    return *bytes;
  }
  Assert(field.DataType == dkBlob, "Invalid VType");
  const std::string text = value.ToText();
  return {text.begin(), text.end()};
}

// The value as the type that the field's kind is stored as.
TVariant ToFieldType(const TFieldDesc& field, const TVariant& value, bool exact) {
  return WithStoredType(
      field.DataType,
      [&](auto kind) -> TVariant {
        using T = decltype(kind);
        if constexpr (std::is_integral_v<T>) {
          CheckNumeric(field, value);
          return ToInteger<T>(value);
        } else if constexpr (std::is_floating_point_v<T>) {
          return static_cast<T>(ToRoundedDouble(field, value, exact));
        } else if constexpr (std::is_same_v<T, TCurrency>) {
          return value.ToCurrency();
        } else if constexpr (std::is_same_v<T, TBcd>) {
          return value.ToBcd();
        } else if constexpr (std::is_same_v<T, TDateTime>) {
          return value.ToDateTime();
        } else if (const T* exactly = value.GetIf<T>()) {
          return *exactly;
        } else {
          T timeStamp;
          static_cast<TSQLTimeStamp&>(timeStamp) = DateTimeToSQLTimeStamp(value.ToDateTime());
          return timeStamp;
        }
      },
      [&]() -> TVariant {
        if (IsTextDataType(field.DataType)) return value.ToText();
        if (IsWideTextDataType(field.DataType)) return value.ToWideText();
        if (IsBytesDataType(field.DataType)) return ToFieldBytes(field, value);
        if (field.DataType == dkExtended) return ToRoundedDouble(field, value, exact);
        if (field.DataType == dkBoolean) {
          if (!value.Is<bool>()) CheckNumeric(field, value);
          return value.ToBool();
        }
        return value;
      });
}

}  // namespace

TVariant TRecord::GetValue(const TFieldDesc& field) const {
  if (IsNull(field)) return TVariant::Null();
  return WithStoredType(
      field.DataType, [&](auto kind) -> TVariant { return Get<decltype(kind)>(field); },
      [&]() -> TVariant {
        if (IsTextDataType(field.DataType)) return GetText(field);
        if (IsWideTextDataType(field.DataType)) return std::u16string(GetWideText(field));
        if (IsBytesDataType(field.DataType)) {
          const auto bytes = GetBytes(field);
          return TBytes(bytes.begin(), bytes.end());
        }
        if (field.DataType == dkBoolean) return GetBoolean(field);
        if (field.DataType == dkExtended) return static_cast<double>(Get<long double>(field));
        if (field.DataType == dkVariant) return GetVariant(field);
        ThrowNoConversion(field.DataType);
      });
}

void TRecord::SetValue(const TFieldDesc& field, const TVariant& value) {
  if (value.IsEmptyOrNull()) return SetNull(field);
  WithStoredType(
      field.DataType, [&](auto kind) { Set(field, Exactly<decltype(kind)>(value, field)); },
      [&] {
        if (IsTextDataType(field.DataType))
          return SetText(field, Exactly<std::string>(value, field));
        if (IsWideTextDataType(field.DataType))
          return SetWideText(field, Exactly<std::u16string>(value, field));
        if (IsBytesDataType(field.DataType)) return SetBytes(field, Exactly<TBytes>(value, field));
        if (field.DataType == dkBoolean) return SetBoolean(field, Exactly<bool>(value, field));
        if (field.DataType == dkExtended)
          return Set<long double>(field, Exactly<double>(value, field));
        if (field.DataType == dkVariant) return SetVariant(field, value);
        ThrowNoConversion(field.DataType);
      });
}

double RoundToScale(int scale, double value) {
  const double factor = std::pow(10.0, scale);
  const double scaled = value * factor;
  const bool hasFraction = std::isnormal(value) && std::abs(value) < 0x1p50 &&
                           std::isfinite(scaled) && scaled != std::trunc(scaled);
  return scale > 0 && hasFraction ? std::trunc(scaled + std::copysign(0.5, value)) / factor : value;
}

TVariant TData::ValueOf(const TFieldDesc& field, TRecord record) const {
  return field.ParentField ? GetChildFieldData(field, record) : record.GetValue(field);
}

void TData::StoreValue(const TFieldDesc& field, TRecord record, const TVariant& value) const {
  field.ParentField ? PutChildField(field, record, value) : record.SetValue(field, value);
}

TVariant TData::GetField(const TFieldDesc& field, TRecord record) const {
  TVariant value = Trimmed(field, ValueOf(field, record));
  if (!NeedConvertEOL()) return value;
  if (const auto* text = value.GetIf<std::string>()) return ConvertLFToCRLF<char>(*text);
  if (const auto* text = value.GetIf<std::u16string>()) return ConvertLFToCRLF<char16_t>(*text);
  return value;
}

void TData::PutField(const TFieldDesc& field, TRecord record, const TVariant& value) {
  if (field.FieldConstraint && !field.FieldConstraint->RefersToOtherFields())
    CheckFieldConstraint(field, record, value, *field.FieldConstraint);
  const double* number = field.DataType == dkDouble ? value.GetIf<double>() : nullptr;
  StoreValue(field, record, number ? TVariant(RoundToScale(field.Scale, *number)) : value);
}

bool TData::IsTrimmed(const TFieldDesc& field) const {
  return (field.Fixed ? TrimFixedChar : TrimVarChar) && !IsBlobDataType(field.DataType);
}

TVariant TData::Trimmed(const TFieldDesc& field, TVariant value) const {
  if (!IsTrimmed(field)) return value;
  if (const auto* text = value.GetIf<std::string>()) return RightTrimToStr(*text);
  if (const auto* text = value.GetIf<std::u16string>()) return RightTrimToStr(*text);
  return value;
}

TVariant TData::GetFieldAsVariant(const TFieldDesc& field, TRecord record,
                                  bool fromRollback) const {
  const TRollbackView view(fromRollback && !field.ParentField ? record.FindBlob(field) : nullptr);
  TVariant value = Trimmed(field, ValueOf(field, record));
  if (value.IsNull()) return value;
  switch (field.DataType) {
    case dkSingle:
      return value.ToDouble();
    case dkDate:
      return TimeStampToDateTime({DateTimeToTimeStamp(value.ToDateTime()).Date, 0});
    case dkTime:
      return TimeStampToDateTime({kDateDelta, DateTimeToTimeStamp(value.ToDateTime()).Time});
    case dkDateTime:
      return TimeStampToDateTime(DateTimeToTimeStamp(value.ToDateTime()));
    case dkGuid:
      return value.ToText().empty() ? TVariant(kNullGuid) : value;
    default:
      return value;
  }
}

void TData::PutFieldAsVariant(const TFieldDesc& field, TRecord record, const TVariant& value,
                              bool exact) const {
  StoreValue(field, record, value.IsEmptyOrNull() ? value : ToFieldType(field, value, exact));
}

}  // namespace vornask
