// The order of field values, by the kind of the value that they are compared with.
#include "foundation/Exceptions.h"
#include "memdata/Data.h"
#include "memdata/Messages.h"
#include "memdata/VariantMath.h"

namespace vornask {
namespace {

int Sign(std::weak_ordering order) { return order < 0 ? -1 : order > 0; }

int CompareNulls(bool isFirstNull, bool isSecondNull, TCompareOptions options) {
  // With only the first value null this is 0 - 1 = -1, so nulls come first; two nulls give 0.
  // coInvertNullOrder turns the -1 into 1 and puts nulls last.
  const int order = isSecondNull - isFirstNull;
  return options & coInvertNullOrder ? -order : order;
}

// Fixed-length bytes are filled up with zeros.
std::span<const std::uint8_t> WithoutFiller(std::span<const std::uint8_t> bytes,
                                            std::size_t minimum) {
  while (bytes.size() > minimum && bytes.back() == 0) bytes = bytes.first(bytes.size() - 1);
  // Zeros are removed no further than the other value's length, so a zero that both hold still
  // counts.
  return bytes;
}

TVariant TextOf(const TFieldDesc& field, const TVariant& value) {
  if (field.DataType == dkBlob) {
    const TBytes bytes = value.ToBytes();
    return std::string(bytes.begin(), bytes.end());
  }
  // Truth values and bytes have no text to compare with. A text is returned as it is, so a wide
  // one stays wide.
  if (value.Is<bool>() || value.Is<TBytes>()) throw EConvertError(daconsts::scannotconverttype);
  return IsTextVariant(value) ? value : value.ToText();
}

// Of two values of any kinds, as dkVariant fields hold them. Kinds that have nothing in common go
// by their codes, the higher first.
int CompareVariants(const TVariant& value, const TVariant& other, TCompareOptions options) {
  // Relies on the order of the codes in TVarType, where the numbers lie in two separate ranges.
  const auto isNumber = [](const TVariant& variant) {
    const TVarType type = variant.VarType();
    return (type >= TVarType::varSmallint && type <= TVarType::varCurrency) ||
           (type >= TVarType::varShortInt && type <= TVarType::varUInt64);
  };
  const bool hasBytes = value.Is<TBytes>() || other.Is<TBytes>();
  // One text is enough to compare both as texts: 10 and '9' are compared as "10" and "9". Bytes
  // are kept out and go by their codes when the other value is of another kind.
  if (!hasBytes && (IsTextVariant(value) || IsTextVariant(other)))
    return MatchStr(value.ToText(), other.ToText(), options);
  if (value.VarType() == other.VarType() || (isNumber(value) && isNumber(other)))
    return Sign(VarCompare(value, other));
  // A lower code gives 1, which puts that value behind the other.
  return value.VarType() < other.VarType() ? 1 : -1;
}

}  // namespace

int TData::CompareFieldValue(const TVariant& value, const TFieldDesc& field, TRecord record,
                             TCompareOptions options) const {
  const bool isNull = GetNull(field, record);
  // The value is the first operand throughout, so a negative result places it before the record's.
  // Nulls are settled here, and CompareValues gets two values that exist.
  if (isNull || value.IsEmptyOrNull()) return CompareNulls(value.IsEmptyOrNull(), isNull, options);
  return CompareValues(Counted(field, value), field, ValueOf(field, record), options);
}

int TData::CompareRecordField(const TFieldDesc& field, TRecord first, TRecord second,
                              TCompareOptions options) const {
  const bool isFirstNull = GetNull(field, first), isSecondNull = GetNull(field, second);
  if (isFirstNull || isSecondNull) return CompareNulls(isFirstNull, isSecondNull, options);
  // Texts needn't be copied for this.
  if (!field.ParentField && IsTextDataType(field.DataType) && !IsTrimmed(field))
    return MatchStr(first.GetText(field), second.GetText(field), options);
  // Attributes and trimmed fields are left to CompareValues, because their texts aren't what lies
  // in the record: the first come out of an object, the second must be trimmed before they are
  // compared.
  if (!field.ParentField && IsWideTextDataType(field.DataType) && !IsTrimmed(field))
    return MatchWideStr(first.GetWideText(field), second.GetWideText(field), options);
  return CompareValues(ValueOf(field, first), field, ValueOf(field, second), options);
}

int TData::CompareValues(const TVariant& value, const TFieldDesc& field, const TVariant& fieldValue,
                         TCompareOptions options) const {
  // Comes first because a variant field goes by the kinds of the two values and not by that of the
  // field.
  if (field.DataType == dkVariant) return CompareVariants(value, fieldValue, options);
  if (IsTextVariant(value)) {
    // The hexadecimal digits of a GUID mean the same in either case.
    if (field.DataType == dkGuid) options |= coCaseInsensitive;
    // A text key makes the comparison one of texts even for a number field: key '7' meets the
    // number 7 as "7". Both sides are trimmed alike, and the key decides between wide and narrow.
    const TVariant key = Trimmed(field, value), text = Trimmed(field, TextOf(field, fieldValue));
    return key.Is<std::u16string>() ? MatchWideStr(key.ToWideText(), text.ToWideText(), options)
                                    : MatchStr(key.ToText(), text.ToText(), options);
  }
  const TBytes *bytes = value.GetIf<TBytes>(), *fieldBytes = fieldValue.GetIf<TBytes>();
  if (!bytes || !fieldBytes) return Sign(VarCompare(value, fieldValue));
  const bool isFilled = field.DataType == dkBytes;
  // Each side is cut with the other's full size as the limit: {1, 2, 0, 0} against {1, 2} loses
  // two zeros and is equal. Bytes of other kinds keep their zeros.
  return CompareBytes(isFilled ? WithoutFiller(*bytes, fieldBytes->size()) : *bytes,
                      isFilled ? WithoutFiller(*fieldBytes, bytes->size()) : *fieldBytes, options);
}

}  // namespace vornask
