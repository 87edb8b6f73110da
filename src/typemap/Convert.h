// The conversion of one value from one data type to another: what a converter is told, what it
// answers, and how a failure reads. Converters keep no state and throw nothing for bad values.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/FormatSettings.h"
#include "foundation/Variant.h"
#include "typemap/DataTypes.h"

namespace vornask {

enum class TConvertStatus : std::uint8_t {
  csSuccess,
  csBinaryTruncated,
  csStringTruncated,
  csDataTruncated,      // a date or time part was lost
  csFractionTruncated,  // decimal places were lost
  csInvalidBinaryValue,
  csInvalidBlobValue,
  csInvalidDataMapping,  // the value can't be converted at all
  csInvalidValueScale,
  csValueOverflow,  // the text of a number or date doesn't fit its target
  csValueOutOfRange,
  csInvalidBooleanValue,
  csInvalidGUIDValue,
  csInvalidIntervalValue,
  csInvalidDateTimeValue,
  csInvalidSQLTimeStampValue,
  csInvalidIntegerValue,
  csInvalidNumericValue
};

// Whether the nearest value is the given one without its last part, and not another value: the text
// of a moment may end early, but not that of a number.
constexpr bool IsTruncation(TConvertStatus status, TDataType source) {
  using enum TConvertStatus;
  return status == csBinaryTruncated || status == csStringTruncated || status == csDataTruncated ||
         status == csFractionTruncated || status == csInvalidValueScale ||
         (IsDateOrTime(source) && status == csValueOverflow);
}

// The message of a failed conversion; "%s" stands for the value as text. Empty for csSuccess.
std::string_view ConvertStatusMessage(TConvertStatus status);

// Values travel as variants, each of the type that DataTypes.def names for its kind; a dkVariant
// may be any of these. Null is the caller's: a converter gets a value.
struct TConvertInfo {
  TVariant Source;
  std::int32_t SourceOffset = 0;  // where reading starts in a text or in bytes
  std::int32_t SourceScale = 0;

  TVariant Target;                // left as it was when the conversion fails
  std::int32_t TargetOffset = 0;  // how much of a text or of bytes in Target stays in front
  // Room for text (characters) or bytes, TargetOffset included, or a decimal's precision; -1 for no
  // limit, as for its places.
  std::int32_t TargetLength = -1;
  std::int32_t TargetScale = -1;

  // Stores the nearest value that fits: a cut text, a clamped number. The status tells all the
  // same.
  bool AllowTruncation = false;

  std::string_view Format;  // of dates and times; empty: the default one
  const TFormatSettings* FormatSettings = &DefaultFormatSettings;
};

using TConvertProc = TConvertStatus (*)(TConvertInfo&);

}  // namespace vornask
