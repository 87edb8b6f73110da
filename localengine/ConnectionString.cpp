/*
 * Turns a connection string into settings, one pair at a time. Each round of ParseConnectionString
 * splits off a key, then TakeValue, with TakeQuoted for quoted values, cuts what it consumes from
 * the front of the same view, leaving the next pair there. A failure is thrown, so no partial
 * settings come back.
 */
#include "ConnectionString.h"

#include <algorithm>
#include <iterator>

#include "Value.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

constexpr std::string_view kServer = "Server";
constexpr std::string_view kTimeout = "Connection Timeout";
constexpr std::string_view kKeys[] = {
    kServer,          "User Id",      "Password",   "Authentication Type", "Refresh Token",
    "ClientId",       "ClientSecret", "Proxy Host", "Proxy Port",          "Proxy User",
    "Proxy Password", kTimeout,       "UTC Dates"};

// Expects the opening quote at the front and leaves the text just behind the closing one. Two
// quotes in a row count as one character: 'it''s' gives it's.
std::string TakeQuoted(std::string_view& text) {
  const char quote = text.front();
  std::string value;
  for (text.remove_prefix(1); !text.empty(); text.remove_prefix(1)) {
    if (text.front() == quote) {
      text.remove_prefix(1);
      if (!text.starts_with(quote)) return value;
    }
    value += text.front();
  }
  throw Exception("A quoted value of the connection string has no end.");
}

// Takes the value and the ";" behind it.
std::string TakeValue(std::string_view& text) {
  while (text.starts_with(' ')) text.remove_prefix(1);
  const bool quoted = text.starts_with('"') || text.starts_with('\'');
  std::string value = quoted ? TakeQuoted(text) : std::string();
  // Behind a quoted value only blanks may stand before the ";". An unquoted value ends at the
  // first ";", so one that holds a ";" needs quotes.
  const auto end = std::min(text.find(';'), text.size());
  const std::string_view plain = Trim(text.substr(0, end));
  // The last pair may lack its ";", and end + 1 would then lie past the text.
  text.remove_prefix(std::min(end + 1, text.size()));
  if (!quoted) return std::string(plain);
  if (!plain.empty()) throw Exception("A quoted value of the connection string goes on.");
  return value;
}

}  // namespace

ConnectionSettings ParseConnectionString(std::string_view text) {
  ConnectionSettings settings;
  while (!Trim(text).empty()) {
    const auto equals = text.find('=');
    const std::string_view key = Trim(text.substr(0, equals));
    const bool known = std::any_of(std::begin(kKeys), std::end(kKeys),
                                   [&](std::string_view name) { return SameTextAscii(name, key); });
    if (!known || equals == std::string_view::npos)
      throw Exception("Keyword not supported: '" + std::string(key) + "'.");
    text.remove_prefix(equals + 1);
    const std::string value = TakeValue(text);
    // A key given twice keeps its later value.
    if (SameTextAscii(key, kServer)) settings.server = value;
    if (SameTextAscii(key, kTimeout))
      settings.timeout = ToInteger<std::int32_t>(std::string_view(value));
  }
  return settings;
}

}  // namespace vornask::local_engine
