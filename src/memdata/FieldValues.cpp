// Values of a record as variants: as they lie there, and as a user reads and writes them.
#include <cmath>
#include <string>
#include <type_traits>
#include <utility>

#include "foundation/DataAccessUtils.h"
#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Guid.h"
#include "foundation/Text.h"
#include "memdata/Data.h"
#include "memdata/LineBreaks.h"
#include "memdata/Messages.h"
#include "typemap/Convert.h"

namespace vornask {
namespace {

[[noreturn]] void ThrowNoConversion(TDataType type) {
  throw EConvertError(std::string(daconsts::scannotconverttype) + " " + std::to_string(type));
}

// Converts nothing: a variant that holds any other type than T throws, even if its number would
// fit. The reference lives no longer than the variant.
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

// Reads the value as the widest integer of T's signedness and narrows it only after the range
// check. In a field stored as uint8_t, 300 throws; the bare cast would store 44.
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

// Integers have no fraction to round, and `exact` keeps the fraction of any other number.
// Otherwise a text such as "2.346" in a field of scale 2 becomes 2.35.
double ToRoundedDouble(const TFieldDesc& field, const TVariant& value, bool exact) {
  CheckNumeric(field, value);
  return exact || IsInteger(value) ? value.ToDouble() : RoundToScale(field.Scale, value.ToDouble());
}

// Bytes are kept as they are, but kinds with a limit refuse those longer than the field. That
// happens before CutToField could shorten them, which thus matters for bytes that PutField passes
// on unconverted. Any other value needs a dkBlob field, which gets the bytes of its text.
TBytes ToFieldBytes(const TFieldDesc& field, const TVariant& value) {
  if (const TBytes* bytes = value.GetIf<TBytes>()) {
    Assert(field.DataType == dkBlob || field.DataType == dkHeapVarBytes ||
               bytes->size() <= field.Length,
           daconsts::sInvalidDataSize);
    return *bytes;
  }
  Assert(field.DataType == dkBlob, daconsts::sInvalidVType);
  const std::string text = value.ToText();
  return {text.begin(), text.end()};
}

// The value as the type that the field's kind is stored as.
TVariant ToFieldType(const TFieldDesc& field, const TVariant& value, bool exact) {
  // WithValueType calls this with the C++ type that belongs to the kind. The order of the branches
  // counts: bool is an integral type too, and std::in_range in ToInteger doesn't accept it, so it
  // has to be caught first.
  return WithValueType(field.DataType, [&]<class T>(std::type_identity<T>) -> TVariant {
    if constexpr (std::is_same_v<T, bool>) {
      if (!value.Is<bool>()) CheckNumeric(field, value);
      return value.ToBool();
    } else if constexpr (std::is_integral_v<T>) {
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
    } else if constexpr (std::is_base_of_v<TSQLTimeStamp, T>) {
      if (value.Is<T>()) return value;
      T timeStamp;
      static_cast<TSQLTimeStamp&>(timeStamp) = DateTimeToSQLTimeStamp(value.ToDateTime());
      return timeStamp;
    } else if constexpr (std::is_same_v<T, std::string>) {
      return value.ToText();
    } else if constexpr (std::is_same_v<T, std::u16string>) {
      return value.ToWideText();
    } else if constexpr (std::is_same_v<T, TBytes>) {
      return ToFieldBytes(field, value);
    } else {
      return value;
    }
  });
}

// What a user writes is cut to the length of its field, texts between whole characters. Columns
// whose length the driver didn't tell have no limit, nor have large objects.
TVariant CutToField(const TFieldDesc& field, const TVariant& value) {
  if (field.Length == 0 || IsBlobDataType(field.DataType) || field.DataType == dkHeapVarBytes)
    return value;
  if (const auto* text = value.GetIf<std::string>()) return TruncateUtf8(*text, field.Length);
  if (const auto* text = value.GetIf<std::u16string>()) return TruncateUtf16(*text, field.Length);
  if (const auto* bytes = value.GetIf<TBytes>(); bytes && bytes->size() > field.Length)
    return TBytes(bytes->begin(), bytes->begin() + field.Length);
  return value;
}

}  // namespace

TVariant TRecord::GetValue(const TFieldDesc& field) const {
  if (IsNull(field)) return TVariant::Null();
  return WithValueType(field.DataType, [&]<class T>(std::type_identity<T>) -> TVariant {
    if constexpr (kIsInRecord<T>) {
      return Get<T>(field);
    } else if constexpr (std::is_same_v<T, std::string>) {
      return GetText(field);
    } else if constexpr (std::is_same_v<T, std::u16string>) {
      return GetWideText(field);
    } else if constexpr (std::is_same_v<T, TBytes>) {
      const auto bytes = GetBytes(field);
      return TBytes(bytes.begin(), bytes.end());
    } else if constexpr (std::is_same_v<T, TVariant>) {
      return GetVariant(field);
    } else {
      ThrowNoConversion(field.DataType);
    }
  });
}

// Takes a value only in the type that the field is stored as, so converting is up to the caller:
// PutFieldAsVariant does it with ToFieldType, while PutField hands on the type it got.
void TRecord::SetValue(const TFieldDesc& field, const TVariant& value) {
  if (value.IsEmptyOrNull()) return SetNull(field);
  WithValueType(field.DataType, [&]<class T>(std::type_identity<T>) {
    if constexpr (kIsInRecord<T>)
      Set(field, Exactly<T>(value, field));
    else if constexpr (std::is_same_v<T, std::string>)
      SetText(field, Exactly<T>(value, field));
    else if constexpr (std::is_same_v<T, std::u16string>)
      SetWideText(field, Exactly<T>(value, field));
    else if constexpr (std::is_same_v<T, TBytes>)
      SetBytes(field, Exactly<T>(value, field));
    else if constexpr (std::is_same_v<T, TVariant>)
      SetVariant(field, value);
    else
      ThrowNoConversion(field.DataType);
  });
}

// Rounds halves away from zero: 0.125 at scale 2 gives 12.5, then 13 and 0.13, and -0.125 gives
// -0.13. A value that is whole after scaling comes back untouched, so that the division adds no
// error to it; so do zero, infinities, NaN and magnitudes from 2^50 up. A scale of 0 means no
// rounding at all, not rounding to whole numbers.
double RoundToScale(int scale, double value) {
  const double factor = std::pow(10.0, scale);
  const double scaled = value * factor;
  const bool hasFraction = std::isnormal(value) && std::abs(value) < 0x1p50 &&
                           std::isfinite(scaled) && scaled != std::trunc(scaled);
  return scale > 0 && hasFraction ? std::trunc(scaled + std::copysign(0.5, value)) / factor : value;
}

// Drops the part that the kind doesn't count: a dkDate loses its time of day, and a dkTime gets
// kDateDelta as its day. Two dkTime values of 14:30 on different days thus become equal, which the
// sort keys of TItemSort rely on.
TDateTime TData::Counted(const TFieldDesc& field, TDateTime value) {
  const bool isDate = field.DataType == dkDate;
  if (!isDate && field.DataType != dkTime) return value;
  const TTimeStamp parts = DateTimeToTimeStamp(value);
  return TimeStampToDateTime(isDate ? TTimeStamp{parts.Date, 0}
                                    : TTimeStamp{kDateDelta, parts.Time});
}

TVariant TData::Counted(const TFieldDesc& field, TVariant value) {
  if (const auto* moment = value.GetIf<TDateTime>()) return Counted(field, *moment);
  return value;
}

TVariant TData::ValueOf(const TFieldDesc& field, TRecord record) const {
  return Counted(field, StoredValue(field, record));
}

TVariant TData::StoredValue(const TFieldDesc& field, TRecord record) const {
  return field.ParentField ? GetChildFieldData(field, record) : record.GetValue(field);
}

void TData::StoreValue(const TFieldDesc& field, TRecord record, const TVariant& value) const {
  // Only kinds from dkString to dkHeapWideString turn empty text into null, so the order of the
  // TDataType values matters. Child fields are passed on as they come, neither cut nor made null
  // here.
  const bool isNoValue = EmptyStrAsNull && field.DataType >= dkString &&
                         field.DataType <= dkHeapWideString && value.ToText().empty();
  if (field.ParentField)
    PutChildField(field, record, value);
  else
    record.SetValue(field, isNoValue ? TVariant::Null() : CutToField(field, value));
  // Comes last, so that a write that throws doesn't mark the field as changed.
  SetFieldChanged(field, record, true);
}

// Reads through StoredValue, not ValueOf, so a date or time still has the parts that Counted would
// drop.
TVariant TData::GetField(const TFieldDesc& field, TRecord record) const {
  TVariant value = Trimmed(field, StoredValue(field, record));
  if (!NeedConvertEOL()) return value;
  if (const auto* text = value.GetIf<std::string>()) return ConvertLFToCRLF<char>(*text);
  if (const auto* text = value.GetIf<std::u16string>()) return ConvertLFToCRLF<char16_t>(*text);
  return value;
}

void TData::PutField(const TFieldDesc& field, TRecord record, const TVariant& value) {
  // The constraint sees the value as it was passed, before rounding and cutting. One that refers
  // to other fields isn't checked here.
  if (field.FieldConstraint && !field.FieldConstraint->RefersToOtherFields())
    CheckFieldConstraint(field, record, value, *field.FieldConstraint);
  const double* number = field.DataType == dkDouble ? value.GetIf<double>() : nullptr;
  StoreValue(field, record, number ? TVariant(RoundToScale(field.Scale, *number)) : value);
}

// Sorting asks this too, so that its keys are trimmed by the same rule as the values read.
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
  // Named, so that it lasts until the function returns: a temporary would be gone before ValueOf
  // reads the record.
  const TRollbackView view(fromRollback && !field.ParentField ? record.FindBlob(field) : nullptr);
  TVariant value = Trimmed(field, ValueOf(field, record));
  // Null stays null whatever the kind, whereas an empty text in a dkGuid field reads as the text
  // of a default GUID.
  if (value.IsNull()) return value;
  switch (field.DataType) {
    case dkSingle:
      return value.ToDouble();
    case dkDateTime:
      // The way through TTimeStamp leaves whole milliseconds.
      return TimeStampToDateTime(DateTimeToTimeStamp(value.ToDateTime()));
    case dkGuid:
      return value.ToText().empty() ? TVariant(GuidToStr({})) : value;
    default:
      return value;
  }
}

// Converts first, so it takes values that SetValue would refuse. Unlike PutField, it checks no
// constraint.
void TData::PutFieldAsVariant(const TFieldDesc& field, TRecord record, const TVariant& value,
                              bool exact) const {
  StoreValue(field, record, value.IsEmptyOrNull() ? value : ToFieldType(field, value, exact));
}

}  // namespace vornask
