#include "dataaccess/SQLInfo.h"

#include <algorithm>

#include "foundation/Text.h"

namespace vornask {

namespace {

bool IsUpper(char c) { return c >= 'A' && c <= 'Z'; }
bool IsLower(char c) { return c >= 'a' && c <= 'z'; }

bool IsLetterOf(char c, TIdentCase identCase) {
  return (IsUpper(c) && identCase != TIdentCase::icLower) ||
         (IsLower(c) && identCase != TIdentCase::icUpper);
}

std::string Enclose(std::string_view text, char left, char right) {
  std::string quoted(1, left);
  for (const char c : text) quoted.append(c == right ? 2 : 1, c);
  return quoted += right;
}

}  // namespace

bool TSQLInfo::IsQuoted(std::string_view name) const {
  if (name.size() < 2 || name.front() != LeftQuote() || name.back() != RightQuote()) return false;
  name = name.substr(1, name.size() - 2);
  for (std::size_t i = 0; i < name.size(); ++i)
    if (name[i] == RightQuote() && (++i == name.size() || name[i] != RightQuote())) return false;
  return true;
}

std::string TSQLInfo::Quote(std::string_view name) const {
  return QuoteWith(name, LeftQuote(), RightQuote());
}

std::string TSQLInfo::QuotePlain(std::string_view name) const {
  return Enclose(name, LeftQuote(), RightQuote());
}

std::string TSQLInfo::QuoteWith(std::string_view name, char left, char right) const {
  return IsQuoted(name) ? std::string(name) : Enclose(name, left, right);
}

std::string TSQLInfo::QuoteString(std::string_view text) { return Enclose(text, '\'', '\''); }

std::string TSQLInfo::UnQuote(std::string_view name) const {
  if (!IsQuoted(name)) return std::string(name);
  std::string plain;
  for (std::size_t i = 1; i + 1 < name.size(); ++i) {
    plain += name[i];
    if (name[i] == RightQuote()) ++i;
  }
  return plain;
}

bool TSQLInfo::QuotesNeeded(std::string_view name) const {
  if (name.empty()) return false;
  const TIdentCase identCase = IdentCase();
  return !IsLetterOf(name.front(), identCase) || !std::ranges::all_of(name, [&](char c) {
    return IsLetterOf(c, identCase) || (c >= '0' && c <= '9') || c == '$' || c == '_';
  });
}

std::string TSQLInfo::QuoteIfNeeded(std::string_view name) const {
  return QuotesNeeded(name) ? Quote(name) : std::string(name);
}

std::string TSQLInfo::NormalizeName(std::string_view name, bool quoteNames,
                                    bool unQuoteNames) const {
  return NormalizeNameWith(name, LeftQuote(), RightQuote(), quoteNames, unQuoteNames);
}

std::string TSQLInfo::NormalizeNameWith(std::string_view name, char left, char right,
                                        bool quoteNames, bool unQuoteNames) const {
  std::string result;
  for (const std::string_view part : SplitName(name)) {
    if (part.data() != name.data()) result += '.';
    result += NormalizePart(part, left, right, quoteNames, unQuoteNames);
  }
  return result;
}

std::string TSQLInfo::NormalizePart(std::string_view part, char left, char right, bool quoteNames,
                                    bool unQuoteNames) const {
  if (part.empty()) return {};
  std::string name(part);
  if (!quoteNames && !IsQuoted(name)) {
    if (IdentCase() == TIdentCase::icUpper) name = UpperAscii(name);
    if (IdentCase() == TIdentCase::icLower) name = LowerAscii(name);
  }
  if (unQuoteNames) name = UnQuote(name);
  const bool isQuoted = quoteNames != unQuoteNames ? quoteNames : QuotesNeeded(name);
  return isQuoted ? QuoteWith(name, left, right) : name;
}

std::vector<std::string> TSQLInfo::NamesToList(std::string_view text, bool normalize) const {
  std::vector<std::string> names;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find_first_of(";,"), text.size());
    const std::string_view name = Trim(text.substr(0, end));
    if (!name.empty())
      names.push_back(normalize ? NormalizeName(name, false, true) : std::string(name));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return names;
}

std::string TSQLInfo::NamesFromList(std::span<const std::string> names, bool normalize,
                                    std::string_view delimiter) const {
  std::string text;
  for (const std::string& name : names) {
    if (&name != names.data()) text += delimiter;
    text += normalize ? NormalizeName(name) : name;
  }
  return text;
}

// At the dots that don't stand in quotes.
std::vector<std::string_view> TSQLInfo::SplitName(std::string_view name) const {
  std::vector<std::string_view> parts;
  std::size_t start = 0;
  bool quoted = false;
  for (std::size_t i = 0; i < name.size(); ++i) {
    if (quoted) {
      if (name[i] != RightQuote()) continue;
      if (i + 1 < name.size() && name[i + 1] == RightQuote()) {
        ++i;
      } else {
        quoted = false;
      }
    } else if (name[i] == LeftQuote()) {
      quoted = true;
    } else if (name[i] == '.') {
      parts.push_back(name.substr(start, i - start));
      start = i + 1;
    }
  }
  parts.push_back(name.substr(start));
  return parts;
}

std::vector<std::string_view> TSQLInfo::SplitObjectName(std::string_view name) const {
  std::vector<std::string_view> parts = SplitName(name);
  std::ranges::reverse(parts);
  if (parts.size() > 3) parts.resize(3);
  return parts;
}

}  // namespace vornask
