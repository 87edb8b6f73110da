#include "foundation/QXStrings.h"

namespace vornask {

std::string_view CopyUntil(std::string_view text, std::string_view separator) {
  return text.substr(0, text.find(separator));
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
