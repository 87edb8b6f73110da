// What depends on the dialect of SQL: how names are quoted, folded and split. A dialect overrides
// the answers.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vornask {

enum class TIdentCase : std::uint8_t { icUpper, icLower, icMixed, icMixedCaseSensitive };

class TSQLInfo {
 public:
  virtual ~TSQLInfo() = default;

  virtual char LeftQuote() const { return '"'; }
  virtual char RightQuote() const { return '"'; }
  virtual TIdentCase IdentCase() const { return TIdentCase::icMixed; }
  virtual bool ParamQuoteAllowed() const { return true; }    // names of parameters may be quoted
  virtual bool ReturningSupported() const { return false; }  // INSERT and UPDATE ... RETURNING

  // One name, without a qualifier. A quote inside a quoted name is doubled, so that no name can end
  // its own quotes; a name that stands in quotes already stays as it is.
  bool IsQuoted(std::string_view name) const;
  std::string Quote(std::string_view name) const;
  std::string QuotePlain(std::string_view name) const;  // quotes in the name are part of it
  // In the quotes of another dialect.
  std::string QuoteWith(std::string_view name, char left, char right) const;
  std::string UnQuote(std::string_view name) const;
  bool QuotesNeeded(std::string_view name) const;
  std::string QuoteIfNeeded(std::string_view name) const;

  // Every part of a dotted name: quoted where it needs it; with one flag always quoted, or never;
  // with both quoted anew where it needs it. An unquoted part takes the dialect's case.
  std::string NormalizeName(std::string_view name, bool quoteNames = false,
                            bool unQuoteNames = false) const;
  std::string NormalizeNameWith(std::string_view name, char left, char right,
                                bool quoteNames = false, bool unQuoteNames = false) const;
  // Names separated by "," or ";", normalized on request: without their quotes in the list, with
  // those that they need in the text.
  std::vector<std::string> NamesToList(std::string_view text, bool normalize) const;
  std::string NamesFromList(std::span<const std::string> names, bool normalize,
                            std::string_view delimiter) const;
  static std::string QuoteString(std::string_view text);  // as a constant: 'it''s'

  // The object's name, its schema, its catalog: as many as there are, with their quotes.
  std::vector<std::string_view> SplitObjectName(std::string_view name) const;

 private:
  std::vector<std::string_view> SplitName(std::string_view name) const;
  std::string NormalizePart(std::string_view part, char left, char right, bool quoteNames,
                            bool unQuoteNames) const;
};

}  // namespace vornask
