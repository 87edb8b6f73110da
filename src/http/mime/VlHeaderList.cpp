#include "http/mime/VlHeaderList.h"

#include "foundation/VlUtils.h"

namespace vornask {

void TVlHeaderList::SetValue(std::string_view name, std::string value) {
  if (value.empty())
    Remove(name);
  else
    TStrValueStringList::SetValue(name, std::move(value));
}

std::string TVlHeaderList::GetTextWithSeparator(std::string_view separator) const {
  std::string text;
  for (const auto& [name, value] : *this)
    text.append(name).append(separator).append(value).append("\r\n");
  return text;
}

void TVlHeaderList::SetNameValueText(std::string_view text) {
  BeginUpdate();
  Clear();
  for (const std::string& line : SplitString(text, '\n', true)) {
    const std::size_t separator = line.find('=');
    if (separator == 0 || separator == std::string::npos)
      Add(line, {});
    else
      Add(line.substr(0, separator), line.substr(separator + 1));
  }
  EndUpdate();
}

}  // namespace vornask
