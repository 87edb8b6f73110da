/*
 * Joins the pairs of a list into lines of text and cuts such lines into pairs again; only the form
 * with ": " is checked for line breaks first.
 */
#include "http/mime/VlHeaderList.h"

#include "foundation/OperationExceptions.h"
#include "foundation/VlUtils.h"

namespace vornask {
namespace {

// A lone "\r" or "\n" counts too: "a\r\n b" passes, "a\nb" and "a\r\n" don't.
bool EndsLine(std::string_view text) {
  for (std::size_t at = 0; (at = text.find_first_of("\r\n", at)) != text.npos; at += 3) {
    const std::string_view lineBreak = text.substr(at, 3);
    if (lineBreak != "\r\n " && lineBreak != "\r\n\t") return true;
  }
  return false;
}

}  // namespace

void TVlHeaderList::SetValue(std::string_view name, std::string value) {
  if (value.empty())
    Remove(name);
  else
    TStrValueStringList::SetValue(name, std::move(value));
}

std::string GetHeaderText(const TStrValueStringList& headers) {
  for (const auto& [name, value] : headers)
    if (EndsLine(name) || EndsLine(value))
      throw ArgumentException("A line break is not allowed in a header");
  return GetTextWithSeparator(headers, ": ");
}

std::string GetTextWithSeparator(const TStrValueStringList& headers, std::string_view separator) {
  std::string text;
  for (const auto& [name, value] : headers)
    text.append(name).append(separator).append(value).append("\r\n");
  return text;
}

void SetNameValueText(TStrValueStringList& headers, std::string_view text) {
  // The pairs gather in a list of their own, so that headers stays as it was until the whole text
  // is split.
  TStrValueStringList pairs;
  for (const std::string& line : SplitString(text, '\n', true)) {
    const std::size_t separator = line.find('=');
    // "a=b=c" gives the name "a" and the value "b=c"; "=c" has nothing before the sign and is kept
    // whole as a name.
    if (separator == 0 || separator == std::string::npos)
      pairs.Add(line, {});
    else
      pairs.Add(line.substr(0, separator), line.substr(separator + 1));
  }
  headers.Assign(pairs);
}

}  // namespace vornask
