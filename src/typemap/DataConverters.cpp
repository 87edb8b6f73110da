/*
 * Implements the listed converters as instances of one template, Convert. It takes a value of kind
 * S out of info.Source, and ConvertValue picks the way by the target: guid, text, bytes, variant
 * or a value of fixed size. Values of fixed size come back together with a status and reach
 * info.Target through StoreNearest, while texts and bytes are handed to Store. Failures are
 * reported as a TConvertStatus, and an Exception from a variant's own conversion to a number, date
 * or text is turned into one. The kinds are told apart by chains of if constexpr, where the first
 * test that fits decides, so the order of the branches matters.
 */
#include "typemap/DataConverters.h"

#include <algorithm>
#include <cstring>
#include <type_traits>
#include <utility>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"
#include "typemap/Images.h"
#include "typemap/Moments.h"
#include "typemap/NumberRules.h"
#include "typemap/Texts.h"

namespace vornask {
namespace {

using enum TConvertStatus;

constexpr bool IsText(TDataType type) { return IsTextDataType(type) || IsWideTextDataType(type); }

// The status of a variant that can't become the target at all.
constexpr TConvertStatus FailureOf(TDataType target) {
  // Relies on the codes of the integer kinds lying side by side from dkInt8 to dkUInt64.
  if (target >= dkInt8 && target <= dkUInt64) return csInvalidIntegerValue;
  if (target == dkBoolean) return csInvalidBooleanValue;
  if (IsDateOrTime(target)) return csInvalidDateTimeValue;
  if (IsText(target) || IsBytesDataType(target)) return csInvalidDataMapping;
  return csInvalidNumericValue;
}

// --- To numbers, booleans, dates and times -----------------------------------------------------

// `value` is a number, a boolean, or text as UTF-8.
template <TDataType S, TDataType T, class V>
TConverted<TValueOf<T>> ToNumber(const V& value, const TConvertInfo& info) {
  using Value = TValueOf<T>;
  // Has to come before the integers, since bool is an integral type too and would end up in
  // ToInteger.
  if constexpr (T == dkBoolean) {
    return ToBoolean(value);
  } else if constexpr (std::is_integral_v<Value>) {
    return ToInteger<Value>(value);
  } else if constexpr (std::is_floating_point_v<Value>) {
    return ToFloat<Value>(value);
  } else {
    TConverted<Value> result;
    if constexpr (S == dkCurrency && T == dkBCD)
      result = ToCurrency(value, TResidue::SmallIgnored);
    else if constexpr (T == dkBCD)
      result = ToCurrency(value);
    else
      result = ToBcd(value);
    // The value stays in the result even if it doesn't fit the target's length and scale, so that
    // StoreNearest can still write it when truncation is allowed.
    result.Status =
        FirstFailure(result.Status, FitDecimal(result.Value, info.TargetLength, info.TargetScale));
    return result;
  }
}

// Cuts a full moment down to the kind T, or adds the local offset to it. S only matters for a time
// taken from text, where a date in front is accepted; from other sources the status of TimeOf
// stands.
template <TDataType S, TDataType T>
TConverted<TValueOf<T>> ToMomentOf(const TConverted<TSQLTimeStamp>& moment) {
  TConverted<TValueOf<T>> result;
  if constexpr (T == dkDate) {
    result = DateOf(moment.Value);
  } else if constexpr (T == dkTime) {
    result = TimeOf(moment.Value);
    if (IsText(S)) result.Status = csSuccess;  // a date in front of the time is no loss
  } else if constexpr (T == dkDateTime) {
    result.Value = SQLTimeStampToDateTime(moment.Value);
  } else if constexpr (T == dkSQLTimeStamp) {
    result.Value = moment.Value;
  } else {
    result.Value = WithLocalOffset(moment.Value);
  }
  // The moment may already carry a failure from being read, so its status is combined with that of
  // the cut.
  result.Status = FirstFailure(moment.Status, result.Status);
  return result;
}

template <TDataType T>
TConverted<TValueOf<T>> FromVariant(const TVariant& value, const TConvertInfo& info) {
  // The variant's own conversions report failure by throwing. Here that becomes a status with a
  // default value, so an Exception doesn't leave the converter.
  try {
    if constexpr (IsDateOrTime(T))
      return ToMomentOf<dkVariant, T>(ToMoment(value.ToDateTime()));
    else if constexpr (T == dkBoolean)
      return {value.ToBool()};
    else if constexpr (T == dkUInt64)
      return {value.ToUInt64()};
    else if constexpr (std::is_integral_v<TValueOf<T>>)
      return ToInteger<TValueOf<T>>(value.ToInt64());
    else if constexpr (std::is_floating_point_v<TValueOf<T>>)
      return ToFloat<TValueOf<T>>(value.ToDouble());
    else
      return ToNumber<dkVariant, T>(value.ToBcd(), info);
  } catch (const Exception&) {
    return {{}, FailureOf(T)};
  }
}

template <TDataType S, TDataType T>
TConverted<TValueOf<T>> ToFixedSize(const TValueOf<S>& value, const TConvertInfo& info) {
  // An empty blob gives the default value, whereas an empty value of another bytes kind goes to
  // FromBytes, where 0 bytes don't match the image's size and the status is csInvalidBinaryValue.
  if constexpr (S == dkVariant) {
    return FromVariant<T>(value, info);
  } else if constexpr (S == dkBlob) {
    if (value.empty()) return {};
    return FromBytes<T>(value, csInvalidBlobValue);
  } else if constexpr (IsBytesDataType(S)) {
    return FromBytes<T>(value, csInvalidBinaryValue);
  } else if constexpr (IsWideTextDataType(S)) {
    // Wide text starts over as dkString, so the parsing below deals with UTF-8 only.
    return ToFixedSize<dkString, T>(Utf16ToUtf8(value), info);
  } else if constexpr (!IsDateOrTime(T)) {
    return ToNumber<S, T>(value, info);
  } else if constexpr (!IsText(S)) {
    return ToMomentOf<S, T>(ToMoment(value));
  } else if constexpr (T == dkSQLTimeStampOffset) {
    // Text may name an offset of its own; by way of ToMomentOf it would get the local one instead.
    return ToMomentWithOffset(value, info);
  } else {
    return ToMomentOf<S, T>(ToMoment(value, info));
  }
}

// --- To text and bytes -------------------------------------------------------------------------

// What a number, date or variant is as text, and whether that text is whole.
template <TDataType S>
TConverted<std::string> ToText(const TValueOf<S>& value, const TConvertInfo& info) {
  if constexpr (S == dkVariant) {
    try {
      return {value.ToText()};
    } catch (const Exception&) {
      return {{}, csInvalidDataMapping};
    }
  } else if constexpr (S == dkSQLTimeStampOffset) {
    const auto clock = ToText<dkSQLTimeStamp>(value, info);
    return {clock.Value + " " + OffsetToText(value), clock.Status};
  } else if constexpr (IsDateOrTime(S)) {
    const auto moment = ToMoment(value);
    if (moment.Status != csSuccess) return {{}, moment.Status};
    return {MomentToText(moment.Value, S, info)};
  } else {
    std::string text = NumberToText(value);
    // Checked before the text is moved into the result.
    const TConvertStatus status = CheckNumberText(text, info);
    return {std::move(text), status};
  }
}

// The bytes as the characters of a text. A field of fixed length is filled up with zeros, which
// aren't part of it.
template <TDataType S, class Text>
Text CharactersOf(const TBytes& bytes) {
  constexpr std::size_t kWidth = sizeof(typename Text::value_type);
  // Rounds up to whole characters: 5 bytes become 3 characters of UTF-16, and the byte that is
  // missing from the last one stays zero.
  Text text((bytes.size() + kWidth - 1) / kWidth, 0);
  if (!bytes.empty()) std::memcpy(text.data(), bytes.data(), bytes.size());
  // If the text is all zeros, find_last_not_of gives npos, and npos + 1 is 0, so everything is
  // erased.
  if constexpr (S == dkBytes || S == dkHeapBytes)
    text.erase(text.find_last_not_of(typename Text::value_type{0}) + 1);
  return text;
}

// Between texts of the same width the characters are taken over unchanged; only a change of width
// converts between UTF-8 and UTF-16.
void Recode(std::string from, std::string& to) { to = std::move(from); }
void Recode(std::u16string from, std::u16string& to) { to = std::move(from); }
void Recode(const std::string& from, std::u16string& to) { to = Utf8ToUtf16(from); }
void Recode(const std::u16string& from, std::string& to) { to = Utf16ToUtf8(from); }

template <class T>
T From(T value, std::int32_t offset) {
  // Counts in elements of T, so in UTF-16 units for wide text. With "abcdef", an offset of 2
  // leaves "cdef", 9 leaves an empty text and -1 leaves it whole.
  const auto skipped = std::min(value.size(), static_cast<std::size_t>(std::max(offset, 0)));
  value.erase(value.begin(), value.begin() + static_cast<std::ptrdiff_t>(skipped));
  return value;
}

template <TDataType S, TDataType T>
TConvertStatus StoreAsText(TConvertInfo& info, const TValueOf<S>& value) {
  TValueOf<T> text;
  if constexpr (IsText(S)) {
    Recode(value, text);
  } else if constexpr (IsBytesDataType(S) && IsWideTextDataType(T) && T != dkWideMemo) {
    text = CharactersOf<S, std::u16string>(value);
  } else if constexpr (IsBytesDataType(S)) {
    // By way of UTF-16, so that bytes that are no UTF-8 don't pass for it.
    Recode(Utf8ToUtf16(CharactersOf<S, std::string>(value)), text);
  } else {
    auto made = ToText<S>(value, info);
    // Without AllowTruncation nothing is stored, and the target keeps what it had.
    if (made.Status != csSuccess && !info.AllowTruncation) return made.Status;
    Recode(std::move(made.Value), text);
    const TConvertStatus stored = Store(info, std::move(text));
    // A number or date that is cut short is a different value, not a shorter text: 12345 cut to
    // 123 must count as an overflow. SourceOffset isn't applied on this way.
    return FirstFailure(made.Status, stored == csStringTruncated ? csValueOverflow : stored);
  }
  return Store(info, From(std::move(text), info.SourceOffset));
}

TBytes BytesOf(const void* data, std::size_t size) {
  const auto* bytes = static_cast<const std::uint8_t*>(data);
  return {bytes, bytes + size};
}

template <class... Kinds>
bool TryImageOf(const TVariant& value, TBytes& bytes) {
  const auto tryKind = [&](const auto* held) {
    if (held) bytes = BytesOf(held, sizeof *held);
    return held != nullptr;
  };
  // The fold stops at the first kind that the variant holds; bytes stays untouched if it holds
  // none of them.
  return (tryKind(value.GetIf<Kinds>()) || ...);
}

// The bytes of a variant as it holds its value; false for kinds that have no such form.
bool TryBytesOf(const TVariant& value, TBytes& bytes) {
  if (const auto* text = value.GetIf<std::u16string>()) {
    bytes = BytesOf(text->data(), text->size() * sizeof(char16_t));
  } else if (value.Is<std::string>() || value.Is<TBytes>() || value.IsEmptyOrNull()) {
    bytes = value.ToBytes();
  } else {
    return TryImageOf<bool, std::int8_t, std::int16_t, std::int32_t, std::int64_t, std::uint8_t,
                      std::uint16_t, std::uint32_t, std::uint64_t, float, double, TCurrency,
                      TDateTime>(value, bytes);
  }
  return true;
}

template <TDataType S>
TConvertStatus StoreAsBytes(TConvertInfo& info, const TValueOf<S>& value) {
  TBytes bytes;
  if constexpr (IsBytesDataType(S)) {
    bytes = value;
  } else if constexpr (S == dkGuid) {
    // A guid becomes the bytes it stands for, not the characters of its text, and text that is no
    // guid stores nothing.
    auto guid = GuidTextToBytes(value);
    if (guid.Status != csSuccess) return guid.Status;
    bytes = std::move(guid.Value);
  } else if constexpr (IsText(S)) {
    bytes = BytesOf(value.data(), value.size() * sizeof value[0]);
  } else if constexpr (S == dkVariant) {
    if (!TryBytesOf(value, bytes)) return csInvalidDataMapping;
  } else {
    // ToImage returns no status, so a date or time out of range has to be caught before it.
    if constexpr (IsDateOrTime(S) && std::is_same_v<TValueOf<S>, TDateTime>)
      if (const auto status = ToMoment(value).Status; status != csSuccess) return status;
    const auto image = ToImage<S>(value);
    // An image is stored from its first byte; SourceOffset applies only to sources of variable
    // length and to variants.
    return Store(info, BytesOf(&image, sizeof image));
  }
  return Store(info, From(std::move(bytes), info.SourceOffset));
}

// --- The frame ---------------------------------------------------------------------------------

template <class T>
TConvertStatus StoreNearest(TConvertInfo& info, TConverted<T> result) {
  // With AllowTruncation the target is written even on failure, and the status still tells the
  // caller. After a failed variant conversion that value is the default one.
  if (result.Status == csSuccess || info.AllowTruncation) info.Target = std::move(result.Value);
  return result.Status;
}

template <TDataType S, TDataType T>
TConvertStatus ConvertValue(TConvertInfo& info, const TValueOf<S>& value) {
  // Settled ahead of the text kinds, so that a guid passes through ToGuidText instead of being
  // stored as any text.
  if constexpr (T == dkGuid) {
    if constexpr (IsWideTextDataType(S))
      return StoreNearest(info, ToGuidText(Utf16ToUtf8(value)));
    else
      return StoreNearest(info, ToGuidText(value));
  } else if constexpr (IsText(T)) {
    return StoreAsText<S, T>(info, value);
  } else if constexpr (IsBytesDataType(T)) {
    return StoreAsBytes<S>(info, value);
  } else if constexpr (T == dkVariant) {
    info.Target = value;
    return csSuccess;
  } else {
    return StoreNearest(info, ToFixedSize<S, T>(value, info));
  }
}

template <TDataType S, TDataType T>
TConvertStatus Convert(TConvertInfo& info) {
  if constexpr (S == dkVariant) {
    // A variant is passed on whole, whatever it holds, since the steps behind decide what they can
    // use.
    return ConvertValue<S, T>(info, info.Source);
  } else {
    // The held type must be exactly that of S; nothing is coerced, and on a mismatch the target
    // stays as it was.
    const auto* value = info.Source.GetIf<TValueOf<S>>();
    return value ? ConvertValue<S, T>(info, *value) : csInvalidDataMapping;
  }
}

}  // namespace

// The list also declares these methods and fills the managers' table, so a new pair needs just its
// line there, as long as the branches above compile for it.
#define CONVERTER(name, source, target, size) \
  TConvertStatus TDataConverters::name(TConvertInfo& info) { return Convert<source, target>(info); }
#include "typemap/DataConverters.def"
#undef CONVERTER

}  // namespace vornask
