// Taking apart and putting together the texts of HTTP: URLs, header lines, lists, form data.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/Encoding.h"
#include "foundation/ValueStringList.h"

namespace vornask {

// Each part with the delimiter that belongs to it, so that path, document, parameters, query and
// fragment joined are what follows the host.
struct TVlUrl {
  std::string Scheme;  // "https:"
  std::string User;
  std::string Password;
  std::string Host;        // an IPv6 address stands in its brackets
  std::string Port;        // ":8080"
  std::string Path;        // "/a/"
  std::string Document;    // "page.html"
  std::string Parameters;  // ";a=b"
  std::string Query;       // "?c=d"
  std::string Fragment;    // "#e"
};

struct TVlHttpParser {
  static TVlUrl ParseURL(std::string_view url);

  // The value is trimmed; a line without ":" is a name.
  static void SplitHeaderLine(std::string_view line, std::string& name, std::string& value);
  // The values of all headers of that name: several lines are one list.
  static std::string GetList(const TStrValueStringList& headers, std::string_view name);
  // The trimmed pieces, empty ones too. A delimiter at the end adds none.
  static std::vector<std::string> Split(std::string_view text, char delimiter);
  static std::string GetToken(std::string_view text, char delimiter, int index);  // from 1
  static int CountChar(std::string_view text, char character);  // plus 1, but 0 in an empty text

  // Lists with commas, whose items are found in either case.
  static bool CommaListContains(std::string_view value, std::string_view list);
  // The new item in place of the old one or at the end; an empty one removes the old.
  static std::string ReplaceListItem(std::string_view list, std::string_view oldItem,
                                     std::string_view newItem);
  // The pairs of an authentication challenge: name="value", name=value
  static TStrValueStringList ParseParameters(std::string_view text);

  // Form data. A character that the encoding lacks becomes its HTML entity, as browsers send it.
  static std::string UrlEncode(std::string_view text, const Encoding& encoding = Encoding::UTF8());
};

// Reads form data: "+", "%41", "%u0041", "&#65;". EArgumentOutOfRangeException for what starts like
// one of them and is none.
std::string UrlDecode(std::string_view text, const Encoding& encoding = Encoding::UTF8());

}  // namespace vornask
