/*
 * Writes converted text and bytes into a target of limited length, and tells whether the text of a
 * number fits such a limit. The Store overloads share StoreCut, which may shorten a value and can
 * write behind a part already stored. The checks only report: a loss behind the decimal point is
 * csFractionTruncated, a loss before it csValueOverflow. The GUID functions bring text and bytes
 * to one form with braces.
 */
#include "typemap/Texts.h"

#include <algorithm>
#include <utility>

#include "foundation/Guid.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

// How much of the value makes up its first `count` characters or bytes.
std::size_t SizeOf(const std::string& text, std::size_t count) {
  return TruncateUtf8(text, count).size();
}
std::size_t SizeOf(const std::u16string& text, std::size_t count) {
  return TruncateUtf16(text, count).size();
}
std::size_t SizeOf(const TBytes& bytes, std::size_t count) { return std::min(bytes.size(), count); }

template <class T>
TConvertStatus StoreCut(TConvertInfo& info, T value, TConvertStatus truncated) {
  TConvertStatus status = TConvertStatus::csSuccess;
  const std::int32_t offset = std::max(info.TargetOffset, 0);
  if (info.TargetLength >= 0) {
    // TargetLength bounds the whole target, not just the new part: a length of 10 and an offset of
    // 4 leave room for 6. A negative length means no limit.
    const auto room = static_cast<std::size_t>(std::max(info.TargetLength - offset, 0));
    const std::size_t size = SizeOf(value, room);
    if (size < value.size()) {
      // Nothing has been written yet, so a refused value leaves the target as it was.
      if (!info.AllowTruncation) return truncated;
      value.resize(size);
      status = truncated;
    }
  }
  // The old value's first `offset` characters stay in front: "abcdef" with offset 4 and the new
  // "XY" gives "abcdXY". If the old value is shorter, the new one follows right behind it; if it
  // is of another type, nothing of it is kept.
  if (const T* old = info.Target.GetIf<T>(); old && offset > 0)
    value.insert(
        value.begin(), old->begin(),
        old->begin() + static_cast<std::ptrdiff_t>(SizeOf(*old, static_cast<std::size_t>(offset))));
  info.Target = std::move(value);
  return status;
}

bool HasExponent(std::string_view number) { return number.find('E') != std::string_view::npos; }

// Behind it stand digits that may be cut: those of 1.5E16 may not.
std::size_t FindPoint(std::string_view number) {
  return HasExponent(number) ? std::string_view::npos : number.find('.');
}

}  // namespace

TConvertStatus Store(TConvertInfo& info, std::string text) {
  return StoreCut(info, std::move(text), TConvertStatus::csStringTruncated);
}
TConvertStatus Store(TConvertInfo& info, std::u16string text) {
  return StoreCut(info, std::move(text), TConvertStatus::csStringTruncated);
}
TConvertStatus Store(TConvertInfo& info, TBytes bytes) {
  return StoreCut(info, std::move(bytes), TConvertStatus::csBinaryTruncated);
}

TConvertStatus CheckNumberText(std::string_view text, const TConvertInfo& info) {
  if (info.TargetLength < 0) return TConvertStatus::csSuccess;
  // Unlike in StoreCut, an offset beyond the length isn't raised to 0. The negative room fits no
  // text, and the result is csValueOverflow.
  return CheckTextLength(text, info.TargetLength - std::max(info.TargetOffset, 0));
}

TConvertStatus CheckTextLength(std::string_view text, std::int32_t length) {
  if (std::cmp_less_equal(text.size(), length)) return TConvertStatus::csSuccess;
  // "123.45" in 4 characters loses only fraction digits, while in 2 it would lose integer digits
  // and overflows. The comparisons use std::cmp_less_equal because a plain one would turn a
  // negative length into a huge unsigned number.
  const std::size_t point = FindPoint(text);
  return point != std::string_view::npos && std::cmp_less_equal(point, length)
             ? TConvertStatus::csFractionTruncated
             : TConvertStatus::csValueOverflow;
}

TConvertStatus CheckTextPrecision(std::string_view text, std::int32_t precision,
                                  std::int32_t scale) {
  if (std::cmp_less_equal(text.size(), precision)) return TConvertStatus::csSuccess;
  if (text.starts_with('-')) text.remove_prefix(1);
  // A zero before the point isn't a digit of the precision: "-0.25" is measured as ".25".
  if (text.starts_with('0')) text.remove_prefix(1);
  if (std::cmp_less_equal(text.size(), precision)) return TConvertStatus::csSuccess;
  const std::size_t point = FindPoint(text);
  // With precision 5 and scale 2, three digits may stand before the point: "1234.5" overflows,
  // "123.456" loses a fraction digit and "123.45" fits.
  if (point == std::string_view::npos || std::cmp_less(precision - scale, point))
    return TConvertStatus::csValueOverflow;
  return std::cmp_less(scale, text.size() - point - 1) ? TConvertStatus::csFractionTruncated
                                                       : TConvertStatus::csSuccess;
}

TConvertStatus PadFractionCheckLength(std::string& text, std::int32_t scale, std::int32_t length) {
  // At scale 3, "1.5" becomes "1.500" and "7" becomes "7.000". Digits beyond the scale stay, since
  // max never lets resize shorten the text. An exponent rules out padding, as zeros at the end
  // would change its value.
  if (scale > 0 && !HasExponent(text)) {
    if (FindPoint(text) == std::string::npos) text += '.';
    text.resize(std::max(text.size(), FindPoint(text) + 1 + static_cast<std::size_t>(scale)), '0');
  }
  return CheckTextLength(text, length);
}

void ReplaceDecimalSeparator(std::string& text, char separator) {
  // Only the first mark is replaced, so the text must come without group separators.
  const std::size_t old = text.find_first_of(",.");
  if (old != std::string::npos) text[old] = separator;
}

TConverted<std::string> ToGuidText(std::string_view text) {
  std::string guid(Trim(text));
  if (!guid.starts_with('{')) guid.insert(0, "{");
  if (!guid.ends_with('}')) guid += '}';
  if (TGUID value; !TryStrToGUID(guid, value))
    return {GuidToStr({}), TConvertStatus::csInvalidGUIDValue};
  // The text keeps its own letter case and gains only the braces it lacked, while the overload for
  // bytes writes the GUID anew.
  return {guid};
}

TConverted<std::string> ToGuidText(std::span<const std::uint8_t> bytes) {
  // first<> requires that many bytes to exist, so the size must be checked before it.
  if (bytes.size() != sizeof(TGUID)) return {GuidToStr({}), TConvertStatus::csInvalidGUIDValue};
  return {GuidToStr(BytesToGUID(bytes.first<sizeof(TGUID)>()))};
}

TConverted<TBytes> GuidTextToBytes(std::string_view text) {
  const auto [guid, status] = ToGuidText(text);
  TGUID value;
  // The result needs no check: on failure ToGuidText hands over the text of an empty GUID, and its
  // status is passed on.
  TryStrToGUID(guid, value);
  return {GUIDToBytes(value), status};
}

}  // namespace vornask
