/*
 * Puts quotes around a text or takes them off, and turns hexadecimal text into an object id.
 */
#include "json/JSONConversions.h"

#include <charconv>
#include <cstddef>
#include <system_error>

#include "foundation/OperationExceptions.h"
#include "foundation/StringBuilder.h"

namespace vornask {

bool TJSONConversions::IsQuotedString(std::string_view text) {
  // A lone quote is front and back at once; the size test keeps it from counting as a pair.
  return text.size() >= 2 && text.front() == '"' && text.back() == '"';
}

std::string TJSONConversions::QuoteString(std::string_view text) {
  return IsQuotedString(text) ? std::string(text) : '"' + std::string(text) + '"';
}

std::string TJSONConversions::UnquoteString(std::string_view text) {
  return std::string(IsQuotedString(text) ? text.substr(1, text.size() - 2) : text);
}

TObjectIdBytes TJSONConversions::ObjectIdFromString(std::string_view text) {
  AnsiStringBuilder digits(text, 0);
  // {"$oid":"..."} loses its wrapping here; other characters that remain make the length or the
  // digits wrong.
  for (const char* part : {" ", "\"", ":", "{", "}", "$oid"}) digits.Replace(part, "");
  TObjectIdBytes id;
  if (!ReadObjectIdDigits(digits.ToString(), id)) throw JSONException("Invalid ObjectId");
  return id;
}

bool TJSONConversions::ReadObjectIdDigits(std::string_view digits, TObjectIdBytes& id) {
  if (digits.size() != 2 * id.size()) return false;
  for (std::size_t i = 0; i < id.size(); ++i) {
    const char* const next = digits.data() + 2 * i;
    const auto [stop, error] = std::from_chars(next, next + 2, id[i], 16);
    // from_chars stops at the first character that is no digit, so "1g" gives 1 with one character
    // left over and is refused.
    if (error != std::errc{} || stop != next + 2) return false;
  }
  return true;
}

}  // namespace vornask
