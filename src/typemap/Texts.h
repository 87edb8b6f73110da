// Storing texts and byte strings, which may be too long for their target, and the texts of numbers
// and GUIDs.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "typemap/Converted.h"

namespace vornask {

// Puts the value into info.Target behind the part of it that TargetOffset keeps. What exceeds
// TargetLength is cut between whole characters if truncation is allowed, and else nothing is
// stored: csStringTruncated, csBinaryTruncated.
TConvertStatus Store(TConvertInfo& info, std::string text);
TConvertStatus Store(TConvertInfo& info, std::u16string text);
TConvertStatus Store(TConvertInfo& info, TBytes bytes);

// How the text of a number fits: csFractionTruncated when only decimal places must go,
// csValueOverflow when more must.
TConvertStatus CheckNumberText(std::string_view text, const TConvertInfo& info);
TConvertStatus CheckTextLength(std::string_view text, std::int32_t length);
// The same by digits: a sign and a zero in front don't count, and `scale` places are kept.
TConvertStatus CheckTextPrecision(std::string_view text, std::int32_t precision,
                                  std::int32_t scale);
// Fills a number up with zeros to `scale` places first: 1.5 becomes 1.500.
TConvertStatus PadFractionCheckLength(std::string& text, std::int32_t scale, std::int32_t length);

// Makes the first comma or point of a number the given separator: 1,5 becomes 1.5.
void ReplaceDecimalSeparator(std::string& text, char separator = '.');

// A GUID in its 38 characters, whatever braces and outer blanks it came with.
TConverted<std::string> ToGuidText(std::string_view text);
TConverted<std::string> ToGuidText(std::span<const std::uint8_t> bytes);
// The 16 bytes in the order of the text.
TConverted<TBytes> GuidTextToBytes(std::string_view text);

}  // namespace vornask
