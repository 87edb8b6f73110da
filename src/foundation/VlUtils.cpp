/*
 * Splits, trims, quotes and percent-encodes text, and asks the system for errno, the home
 * directory and temporary files. The text functions read from views and return strings of their
 * own, so a result doesn't depend on its input staying alive. Nothing is kept between calls.
 */
#include "foundation/VlUtils.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <filesystem>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

std::string_view TrimBlanks(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\n";
  const std::size_t first = text.find_first_not_of(kBlanks);
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(kBlanks) - first + 1);
}

bool IsUnreserved(char c) {
  return IsAsciiLetter(c) || IsDigit(c) || c == '-' || c == '.' || c == '_' || c == '~';
}

}  // namespace

std::vector<std::string> SplitString(std::string_view text, char delimiter, bool trim) {
  std::vector<std::string> parts;
  // Without another delimiter, end is the size of the text and the step behind it ends the loop.
  // "a,,b" gives "a" and "b": the empty part between the commas is dropped.
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t end = std::min(text.find(delimiter, at), text.size());
    const std::string_view part = text.substr(at, end - at);
    if (const std::string_view kept = trim ? TrimBlanks(part) : part; !kept.empty())
      parts.emplace_back(kept);
    at = end + 1;
  }
  return parts;
}

std::string RemoveBlanks(std::string_view text) {
  std::string result(text);
  // Only spaces go, wherever they stand; tabs and line ends stay, unlike in TrimBlanks.
  std::erase(result, ' ');
  return result;
}

std::string EnsureAngleBrackets(std::string_view text) {
  if (text.empty()) return {};
  return (text.starts_with('<') ? "" : "<") + std::string(text) + (text.ends_with('>') ? "" : ">");
}

std::string UnquoteString(std::string_view text) {
  if (text.starts_with('"')) {
    text.remove_prefix(1);
    // If no closing quote follows, find gives npos and the whole rest is kept.
    text = text.substr(0, text.find('"'));
  }
  return std::string(text);
}

std::string PercentEncode(std::string_view text) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string result;
  for (const char c : text) {
    // Unsigned, so that a byte from 0x80 up can't become a negative index: 0xE9 gives "%E9".
    const auto byte = static_cast<std::uint8_t>(c);
    if (IsUnreserved(c))
      result += c;
    else
      result += {'%', kDigits[byte >> 4], kDigits[byte & 0x0F]};
  }
  return result;
}

int GetLastSystemError() { return errno; }

std::string GetHomeDirectory() {
  const char* home = std::getenv("HOME");
  return home ? home : "";
}

std::string CreateTempFileName(std::string_view directory) {
  const std::filesystem::path place =
      directory.empty() ? std::filesystem::temp_directory_path() : std::filesystem::path(directory);
  std::string name = place / "CmantleXXXXXX.tmp";
  // The 4 is the length of ".tmp". The six X before it are replaced in place, so name holds the
  // real file name afterwards.
  const int file = mkostemps(name.data(), 4, O_CLOEXEC);
  if (file < 0) throw EStreamError(Format("Cannot create file \"%s\"", name));
  close(file);
  return name;
}

}  // namespace vornask
