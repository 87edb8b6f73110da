// The comparison of a value that somebody looks for with the value of a field: texts and bytes. The
// answer is below 0, 0 or above 0 as the value comes before, equals or comes after the field's.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace vornask {

enum TCompareOption : unsigned {
  coCaseInsensitive = 1,
  coPartialKey = 2,       // the value equals the start of the field's
  coPartialCompare = 4,   // the value occurs in the field's; otherwise it is greater
  coOrdinalCompare = 8,   // by the characters' codes, whatever the language and case
  coInvertNullOrder = 16  // null comes last
};
using TCompareOptions = unsigned;

// Texts compare in the order of the user's language unless told otherwise. An empty value occurs in
// no text; as a key it matches every UTF-16 text but only an empty 8-bit one.
int MatchStr(std::string_view value, std::string_view field, TCompareOptions options);
int MatchWideStr(std::u16string_view value, std::u16string_view field, TCompareOptions options);

// Only the partial options count here.
int CompareBytes(std::span<const std::uint8_t> value, std::span<const std::uint8_t> field,
                 TCompareOptions options);

}  // namespace vornask
