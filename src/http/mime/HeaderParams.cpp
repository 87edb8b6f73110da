/*
 * Reads and changes parameters in header values such as "text/plain; charset=utf-8".
 * SetHeaderParam cuts one parameter after another off the front of a view with TakeParam and
 * builds a new header from them; GetHeaderParam makes the same walk and keeps only the old value.
 * The quoting type decides where plain values end and which new ones need quotes.
 */
#include "http/mime/HeaderParams.h"

#include <algorithm>

#include "foundation/Text.h"

namespace vornask {
namespace {

std::string_view GetSpecials(TVlHeaderQuotingType quoting) {
  constexpr std::string_view kSpecials[] = {"", "()<>@,;:\\\"./",
                                            "()<>@,;:\\\"/[]?=", "()<>@,;:\\\"/[]?={} \t"};
  // Indexed by the enum's value, so the order here must follow its declaration.
  return kSpecials[static_cast<std::size_t>(quoting)];
}

// Where char is signed, bytes from 0x80 on are negative; the first test keeps them from passing as
// blanks.
bool IsBlankOrControl(char c) { return (c >= 0 && c <= ' ') || c == 0x7F; }

bool IsDelimiter(char c, TVlHeaderQuotingType quoting) {
  return IsBlankOrControl(c) || GetSpecials(quoting).find(c) != std::string::npos;
}

// Many leave out the quotes that "/" or "=" ask for: boundary=----=_Part_1. So a value without them
// ends only where something else can begin.
bool EndsPlainValue(char c, TVlHeaderQuotingType quoting) {
  constexpr std::string_view kEnds = ";,(";
  return IsBlankOrControl(c) ||
         (quoting != TVlHeaderQuotingType::qtPlain && kEnds.find(c) != std::string::npos);
}

bool IsEscaped(char c, TVlHeaderQuotingType quoting) {
  const bool isMail =
      quoting == TVlHeaderQuotingType::qtRFC822 || quoting == TVlHeaderQuotingType::qtMIME;
  return c == '"' || c == '\\' || (isMail && c == '\r');
}

std::string_view TrimStart(std::string_view text) {
  while (!text.empty() && text[0] >= 0 && text[0] <= ' ') text.remove_prefix(1);
  return text;
}

// Without a match the position is npos, and the view becomes empty.
void DropThrough(std::string_view& text, std::size_t position) {
  text.remove_prefix(position < text.size() ? position + 1 : text.size());
}

// With its quotes; empty when they don't end.
std::string_view TakeQuotedValue(std::string_view& text) {
  // Starts behind the opening quote. A backslash takes the next character along, so \" doesn't end
  // the value.
  std::size_t end = 1;
  while (end < text.size() && text[end] != '"') end += text[end] == '\\' ? 2 : 1;
  std::string_view value;
  if (end < text.size()) {
    value = text.substr(0, end + 1);
    text.remove_prefix(end + 1);
  }
  // Drops what stands between the closing quote and the next ";". Without a closing quote the view
  // hasn't moved, so this goes to the first ";" inside the value.
  DropThrough(text, text.find(';'));
  return value;
}

std::string_view TakePlainValue(std::string_view& text, TVlHeaderQuotingType quoting) {
  const auto end =
      std::find_if(text.begin(), text.end(), [&](char c) { return EndsPlainValue(c, quoting); });
  std::string_view value = text.substr(0, static_cast<std::size_t>(end - text.begin()));
  // Taken off before the trimming below, so those semicolons are gone from the text too: "a;b;
  // c=d" as qtPlain gives "a;b" and leaves " c=d".
  text.remove_prefix(value.size());
  // In a plain value ";" may stand, but not at its end: there the next parameter follows.
  while (value.ends_with(';')) value.remove_suffix(1);
  return value;
}

std::string QuoteParamValue(std::string_view value, TVlHeaderQuotingType quoting) {
  // A value that is one complete quoted string stays as it is, so it isn't escaped twice. Others
  // are escaped as needed: a"b becomes "a\"b".
  if (std::string_view rest = value; value.starts_with('"') && TakeQuotedValue(rest) == value)
    return std::string(value);
  std::string escaped;
  // A plain value would lose a ";" at its end when read back.
  bool needsQuotes = value.ends_with(';');
  for (const char c : value) {
    if (IsEscaped(c, quoting)) escaped += '\\';
    escaped += c;
    needsQuotes |= IsEscaped(c, quoting) || IsDelimiter(c, quoting);
  }
  return needsQuotes ? '"' + escaped + '"' : escaped;
}

struct TParam {
  std::string_view Name, Value;  // empty: not well formed
};

// Takes at least one character off a text that isn't empty, which is what ends the loop in
// SetHeaderParam.
TParam TakeParam(std::string_view& text, TVlHeaderQuotingType quoting) {
  const std::size_t nameEnd = text.find_first_of("=;");
  const bool hasValue = nameEnd < text.size() && text[nameEnd] == '=';
  TParam param{Trim(text.substr(0, nameEnd)), {}};
  DropThrough(text, nameEnd);
  if (!hasValue) return {};
  text = TrimStart(text);
  if (!text.empty())
    param.Value = text[0] == '"' ? TakeQuotedValue(text) : TakePlainValue(text, quoting);
  return param;
}

}  // namespace

std::string HeaderMainValue(std::string_view header) {
  return std::string(Trim(header.substr(0, header.find(';'))));
}

// Replaces "a" in "text/plain; charset=a; x=1" by utf-8 and gives "text/plain; charset=utf-8;
// x=1", with "a" as oldValue. An empty newValue removes the parameter, and a missing one is
// appended. If the name occurs twice, both are changed and oldValue is the last.
std::string SetHeaderParam(std::string_view header, std::string_view name,
                           std::string_view newValue, std::string& oldValue,
                           TVlHeaderQuotingType quoting) {
  oldValue.clear();
  if (header.empty() || name.empty()) return std::string(header);
  std::string result(header.substr(0, header.find(';')));
  const auto add = [&](std::string_view paramName, std::string_view value) {
    if (!value.empty()) result.append("; ").append(paramName).append("=").append(value);
  };
  const std::string quoted = QuoteParamValue(newValue, quoting);
  bool isFound = false;
  std::string_view rest = header;
  DropThrough(rest, rest.find(';'));
  while (!(rest = TrimStart(rest)).empty()) {
    const TParam param = TakeParam(rest, quoting);
    // Also skips the empty piece before a ";" that a plain value left standing. Parameters without
    // a value are missing from the result.
    if (param.Name.empty() || param.Value.empty()) continue;
    if (!SameTextAscii(param.Name, name)) {
      add(param.Name, param.Value);
      continue;
    }
    isFound = true;
    // Keeps its quotes and escapes, if it had them.
    oldValue = param.Value;
    add(param.Name, quoted);
  }
  if (!isFound) add(name, quoted);
  return result;
}

std::string GetHeaderParam(std::string_view header, std::string_view name,
                           TVlHeaderQuotingType quoting) {
  std::string value;
  SetHeaderParam(header, name, {}, value, quoting);
  return value;
}

// A type without "/" matches the whole family: "text" fits "text/html", but neither "text" nor
// "textual/x". Parameters must be cut off before, as with HeaderMainValue, or a full type won't
// match.
bool MediaTypeMatches(std::string_view mediaType, std::string_view type) {
  if (type.find('/') != std::string_view::npos) return SameTextAscii(mediaType, type);
  return mediaType.size() > type.size() && mediaType[type.size()] == '/' &&
         SameTextAscii(mediaType.substr(0, type.size()), type);
}

}  // namespace vornask
