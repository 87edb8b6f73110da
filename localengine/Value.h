// Values as SQLite stores them, and their conversions to what the engine's entries ask for. A
// value that doesn't fit the asked type is a failure, never a cut.
#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Moment.h"

namespace vornask::local_engine {

using Bytes = std::vector<std::uint8_t>;

// A cell borrows its text and bytes, a value owns them. The first kind is NULL.
using Cell = std::variant<std::monostate, std::int64_t, double, std::string_view,
                          std::span<const std::uint8_t>>;
using Value = std::variant<std::monostate, std::int64_t, double, std::string, Bytes>;

Cell Borrow(const Value& value);
Value Own(const Cell& cell);

inline bool IsNull(const Cell& cell) { return cell.index() == 0; }

// Numbers, also out of text that is one.
template <std::integral T>
T ToInteger(const Cell& cell);
double ToDouble(const Cell& cell);
float ToFloat(const Cell& cell);
inline bool ToBoolean(const Cell& cell) {
  const auto* integer = std::get_if<std::int64_t>(&cell);
  return integer ? *integer != 0 : ToDouble(cell) != 0;
}

// Texts; NULL becomes the empty text. Numbers and bytes convert as far as they are text. The result
// is the cell's own text where that will do; else it is put into `built`.
std::string_view ToText(const Cell& cell, std::string& built);
std::span<const std::uint8_t> ToBytes(const Cell& cell);
char16_t ToCharacter(const Cell& cell);  // the one unit of a text
Moment ToMoment(const Cell& cell);

// "0f8fad5b-d9cb-469f-a165-70867728950e": lower case, no braces, whichever way it was written.
std::string_view ToGuid(const Cell& cell, std::string& built);

// Every digit, no exponent, with the host's decimal separator.
std::string_view ToDecimalText(const Cell& cell, char separator, std::string& built);

// A number out of decimal text, as SQLite would compare it: an integer or a double where that keeps
// every digit, else the text itself.
Value FromDecimalText(std::string text, char separator);

// 64-bit numbers that SQLite's integer doesn't hold are kept as digits.
Value FromUnsigned(std::uint64_t number);

}  // namespace vornask::local_engine
