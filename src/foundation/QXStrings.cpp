#include "foundation/QXStrings.h"

namespace vornask {
namespace {

// The place where a search starts, which may lie beyond the text.
std::size_t Place(int position) { return static_cast<std::size_t>(std::max(position, 1)) - 1; }

int Position(std::size_t place) {
  return place == std::string_view::npos ? 0 : static_cast<int>(place) + 1;
}

}  // namespace

int PosEx(std::string_view part, std::string_view text, int start) {
  return part.empty() ? 0 : Position(text.find(part, Place(start)));
}

int FindFirstOf(std::string_view set, std::string_view text, int start) {
  return Position(text.find_first_of(set, Place(start)));
}

int FindFirstNotOf(std::string_view set, std::string_view text, int start) {
  return Position(text.find_first_not_of(set, Place(start)));
}

int IndexOfString(std::string_view text, std::span<const std::string_view> texts) {
  const auto found = std::find(texts.begin(), texts.end(), text);
  return found == texts.end() ? -1 : static_cast<int>(found - texts.begin());
}

std::string_view CopyUntil(std::string_view text, std::string_view separator) {
  const int position = PosEx(separator, text);
  return position == 0 ? text : CopyFirst(text, position - 1);
}

std::string ExtractFirstPart(std::string& text, std::string_view separator) {
  std::string part(CopyUntil(text, separator));
  text.erase(0, part.size() + separator.size());
  return part;
}

std::vector<std::string> SplitAtDelimiters(std::string_view text, std::string_view delimiters) {
  std::vector<std::string> parts;
  if (text.empty()) return parts;
  for (std::size_t start = 0, end = 0; end != std::string_view::npos; start = end + 1) {
    end = text.find_first_of(delimiters, start);
    parts.emplace_back(text.substr(start, end - start));
  }
  return parts;
}

std::string DequotedStr(std::string_view text, char quote) {
  if (!text.starts_with(quote)) return std::string(text);
  std::string part;
  bool isClosed = false;
  for (std::size_t i = 1; i < text.size() && !isClosed; ++i) {
    if (text[i] == quote && text.substr(i + 1).starts_with(quote))
      ++i;
    else
      isClosed = text[i] == quote;
    if (!isClosed) part += text[i];
  }
  const bool isQuoted = text.ends_with(quote) || (isClosed && !part.empty());
  return isQuoted ? part : std::string(text);
}

}  // namespace vornask
