#include "http/VlHttpParser.h"

#include <algorithm>

#include "foundation/Hex.h"
#include "foundation/JoinTexts.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

// What stands before the position, and from there on; nothing and the whole for npos.
std::string TakeBefore(std::string_view& text, std::size_t position) {
  const std::string taken(text.substr(0, position));
  text.remove_prefix(taken.size());
  return taken;
}
std::string TakeFrom(std::string_view& text, std::size_t position) {
  if (position == std::string_view::npos) return {};
  const std::string taken(text.substr(position));
  text.remove_suffix(taken.size());
  return taken;
}

std::string TakeScheme(std::string_view& text) {
  const auto isSchemeCharacter = [](char c) {
    return IsAsciiLetter(c) || IsDigit(c) || c == '+' || c == '-' || c == '.';
  };
  const auto end = std::find_if_not(text.begin(), text.end(), isSchemeCharacter);
  const auto length = static_cast<std::size_t>(end - text.begin());
  return text.substr(length).starts_with(":/") ? TakeBefore(text, length + 1) : std::string();
}

std::string TakeAuthority(std::string_view& text) {
  if (text.starts_with("//")) {
    text.remove_prefix(2);
    return TakeBefore(text, text.find('/'));
  }
  return TakeBefore(text, text.find('/'));
}

void SplitAuthority(std::string_view authority, TVlUrl& url) {
  if (const std::size_t at = authority.rfind('@'); at != std::string_view::npos) {
    const std::string_view userInfo = authority.substr(0, at);
    const std::size_t colon = std::min(userInfo.find(':'), userInfo.size());
    url.User = userInfo.substr(0, colon);
    url.Password = userInfo.substr(std::min(colon + 1, userInfo.size()));
    authority.remove_prefix(at + 1);
  }
  const std::size_t address = authority.starts_with('[') ? authority.find(']') : 0;
  url.Port = TakeFrom(authority, authority.find(':', address));
  url.Host = authority;
}

bool IsUrlSafe(char c) {
  return IsAsciiLetter(c) || IsDigit(c) || std::string_view("*-._").find(c) != std::string::npos;
}

std::string_view Unquote(std::string_view text) {
  if (text.starts_with('"')) text.remove_prefix(1);
  if (text.ends_with('"')) text.remove_suffix(1);
  return text;
}

}  // namespace

TVlUrl TVlHttpParser::ParseURL(std::string_view text) {
  TVlUrl url;
  url.Scheme = TakeScheme(text);
  url.Fragment = TakeFrom(text, text.find('#'));
  url.Query = TakeFrom(text, text.find('?'));
  SplitAuthority(TakeAuthority(text), url);
  url.Parameters = TakeFrom(text, text.find(';'));
  if (text.find('.') != std::string_view::npos && text.find('/') != std::string_view::npos)
    url.Document = TakeFrom(text, text.rfind('/') + 1);
  url.Path = text.empty() ? "/" : text;
  return url;
}

void TVlHttpParser::SplitHeaderLine(std::string_view line, std::string& name, std::string& value) {
  const std::size_t colon = std::min(line.find(':'), line.size());
  name = line.substr(0, colon);
  value = Trim(line.substr(std::min(colon + 1, line.size())));
}

std::string TVlHttpParser::GetList(const TStrValueStringList& headers, std::string_view name) {
  std::string list;
  for (const auto& [header, value] : headers)
    if (SameTextAscii(header, name)) list += (list.empty() ? "" : ", ") + value;
  return list;
}

std::vector<std::string> TVlHttpParser::Split(std::string_view text, char delimiter) {
  std::vector<std::string> pieces;
  while (!text.empty()) pieces.emplace_back(Trim(TakePart(text, delimiter)));
  return pieces;
}

std::string TVlHttpParser::GetToken(std::string_view text, char delimiter, int index) {
  for (; index > 1 && !text.empty(); --index) TakePart(text, delimiter);
  return std::string(TakePart(text, delimiter));
}

int TVlHttpParser::CountChar(std::string_view text, char character) {
  return text.empty() ? 0 : 1 + static_cast<int>(std::count(text.begin(), text.end(), character));
}

bool TVlHttpParser::CommaListContains(std::string_view value, std::string_view list) {
  const auto pieces = Split(list, ',');
  return std::any_of(pieces.begin(), pieces.end(),
                     [&](const std::string& piece) { return SameTextAscii(piece, value); });
}

std::string TVlHttpParser::ReplaceListItem(std::string_view list, std::string_view oldItem,
                                           std::string_view newItem) {
  auto pieces = Split(list, ',');
  const auto found = std::find_if(pieces.begin(), pieces.end(), [&](const std::string& piece) {
    return SameTextAscii(piece, oldItem);
  });
  if (found == pieces.end())
    pieces.emplace_back(newItem);
  else
    *found = newItem;
  std::erase(pieces, "");
  return JoinTexts(pieces, ", ", [](std::string_view piece) { return piece; });
}

TStrValueStringList TVlHttpParser::ParseParameters(std::string_view text) {
  TStrValueStringList parameters;
  text = Trim(text);
  if (text.size() >= 2 && text.front() == '{' && text.back() == '}')
    text = Trim(text.substr(1, text.size() - 2));
  while (!text.empty()) {
    bool isQuoted = false;
    std::size_t separator = std::string_view::npos, end = 0;
    for (; end < text.size() && (isQuoted || text[end] != ','); ++end) {
      if (text[end] == '"') isQuoted = !isQuoted;
      if (!isQuoted && (text[end] == '=' || text[end] == ':')) separator = end;
      if (text[end] == '\\') ++end;
    }
    const std::string_view item = text.substr(0, end);
    const std::string_view name = Unquote(item.substr(0, separator));
    if (!name.empty())
      parameters.Add(name, separator == std::string_view::npos
                               ? std::string()
                               : std::string(Unquote(Trim(item.substr(separator + 1)))));
    text = Trim(text.substr(std::min(end + 1, text.size())));
  }
  return parameters;
}

std::string TVlHttpParser::UrlEncode(std::string_view text, const Encoding& encoding) {
  std::string result;
  for (std::size_t i = 0; i < text.size();) {
    int length = 1;
    const char32_t code = GetUtf32Char(text, static_cast<int>(i) + 1, length);
    const std::string_view character = text.substr(i, static_cast<std::size_t>(length));
    i += character.size();
    if (character == " ") {
      result += '+';
    } else if (IsUrlSafe(character[0])) {
      result += character;
    } else if (const TBytes bytes = encoding.GetAnsiBytes(character);
               character != "?" && ByteInArray('?', bytes)) {
      result += UrlEncode("&#" + std::to_string(static_cast<std::uint32_t>(code)) + ';');
    } else {
      for (const std::uint8_t byte : bytes) result += '%' + BinToHex({&byte, 1});
    }
  }
  return result;
}

}  // namespace vornask
