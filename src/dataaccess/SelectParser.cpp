#include "dataaccess/SelectParser.h"

#include <algorithm>

#include "dataaccess/SQLInfo.h"
#include "dataaccess/parser/SQLParser.h"
#include "foundation/Text.h"

namespace vornask {

namespace {

// Moves behind the outermost SELECT, past the tables of a WITH.
bool ToSelect(TSQLParser& parser) {
  parser.SkipComments = true;
  parser.UpperKeywords = false;  // they may be names
  const int code = parser.SkipToAny({lxWITH, lxSELECT});
  return code == lxSELECT || (code == lxWITH && parser.SkipTo(lxSELECT, true) == lxSELECT);
}

// Moves behind the FROM of the SELECT, which isn't that of IS DISTINCT FROM.
bool ToFrom(TSQLParser& parser) {
  int code;
  while ((code = parser.SkipToAny({lxDISTINCT, lxFROM})) == lxDISTINCT)
    if (parser.GetNext() != lxFROM) parser.Back();
  return code == lxFROM;
}

// What may follow a table without being its alias, beside the keywords.
bool FollowsTable(std::string_view word) {
  constexpr std::string_view kWords[] = {"CROSS",   "EXCEPT", "INTERSECT",
                                         "NATURAL", "USING",  "WINDOW"};
  return std::ranges::any_of(kWords, [&](auto known) { return SameTextAscii(known, word); });
}

// Reads a FROM list. `code_` is always the lexeme to look at next.
class TTableReader {
 public:
  TTableReader(const TSQLInfo& dialect, TSQLParser& parser, TQXTablesInfo& tables)
      : dialect_(dialect), parser_(parser), tables_(tables) {}

  void Read() {
    Next();
    while (code_ != lxEnd) {
      if (code_ == lxComma || code_ == lxJOIN) {
        Next();
      } else if (code_ == lxLeftParen) {
        ReadParenthesis();
      } else {
        if (TSQLParser::IsWord(code_) && !TSQLParser::IsClauseLexem(code_)) ReadTable();
        if (!SkipToNextTable()) return;
      }
    }
  }

 private:
  void Next() { code_ = parser_.GetNext(); }

  // A derived table has no name of its own; other parentheses only group joins.
  void ReadParenthesis() {
    Next();
    if (code_ != lxSELECT && code_ != lxWITH) {
      ++depth_;
      return;
    }
    parser_.SkipTo(lxRightParen, true);
    Next();
    if (!SkipToNextTable()) code_ = lxEnd;
  }

  void ReadTable() {
    std::string name(parser_.GetText());
    for (Next(); code_ == lxPoint; Next()) {
      Next();
      name += '.';
      if (TSQLParser::IsWord(code_)) name += parser_.GetText();
    }
    std::string alias;
    const bool hasAs = code_ == lxAS;
    if (hasAs) Next();
    if (hasAs ? TSQLParser::IsWord(code_) : code_ == lxIdent && !FollowsTable(parser_.GetText())) {
      alias = parser_.GetText();
      Next();
    }
    if (code_ == lxLeftParen) return;  // a function
    name = dialect_.NormalizeName(name);
    alias = dialect_.NormalizeName(alias);
    if (!tables_.FindByNameAndAlias(name, alias, false)) tables_.Add(name, alias);
  }

  // Passes join conditions and the like; false at the end of the list.
  bool SkipToNextTable() {
    for (; code_ != lxEnd && code_ != lxComma && code_ != lxJOIN; Next()) {
      if (code_ == lxLeftParen) {
        parser_.SkipTo(lxRightParen, true);
      } else if (code_ == lxRightParen) {
        if (--depth_ < 0) return false;
      } else if (depth_ == 0 && TSQLParser::IsClauseLexem(code_)) {
        return false;
      }
    }
    return true;
  }

  const TSQLInfo& dialect_;
  TSQLParser& parser_;
  TQXTablesInfo& tables_;
  int code_ = lxEnd;
  int depth_ = 0;  // of parentheses around joins
};

struct TPiece {
  int Code;
  std::string Text;
};

// Reads one item of a select list, up to the "," or FROM behind it; answers that lexeme.
int ReadItem(TSQLParser& parser, std::vector<TPiece>& pieces) {
  int depth = 0;
  for (int previous = lxEnd, code;; previous = code) {
    code = parser.GetNext();
    const bool isEnd = code == lxComma || (code == lxFROM && previous != lxDISTINCT);
    if (code == lxEnd || (depth == 0 && isEnd)) return code;
    if (code == lxLeftParen) ++depth;
    if (code == lxRightParen) --depth;
    if (!pieces.empty() || !TSQLParser::IsSelectModifier(code))
      pieces.push_back({code, std::string(parser.GetText())});
  }
}

// The last word is an alias after AS, or where an operand is complete without it. A word between
// two operands is an operator (LIKE, IN).
bool EndsWithAlias(const std::vector<TPiece>& pieces) {
  if (pieces.size() < 2 || !TSQLParser::IsWord(pieces.back().Code)) return false;
  if (pieces[pieces.size() - 2].Code == lxAS) return true;
  bool complete = false;
  for (const TPiece& piece : pieces) {
    const bool follows = complete && piece.Code == lxIdent;
    if (&piece == &pieces.back()) return follows;
    complete =
        !follows && (piece.Code == lxIdent || piece.Code == lxNumber || piece.Code == lxString ||
                     piece.Code == lxRightParen || piece.Code == lxEND);
  }
  return false;
}

// name, table.name, schema.table.*
bool IsColumnName(const std::vector<TPiece>& pieces) {
  if (pieces.size() % 2 == 0 || (pieces.size() == 1 && TSQLParser::IsNullKeyword(pieces[0].Text)))
    return false;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    const int code = pieces[i].Code;
    if (i % 2 == 1 ? code != lxPoint : !TSQLParser::IsWord(code) && code != lxAsterisk)
      return false;
  }
  return true;
}

// The pieces as one text, with a blank only where two words would run together.
std::string Join(const std::vector<TPiece>& pieces, std::size_t count) {
  const auto isWordLike = [](int code) { return TSQLParser::IsWord(code) || code == lxNumber; };
  std::string text;
  for (std::size_t i = 0; i < count; ++i) {
    if (i > 0 && isWordLike(pieces[i].Code) && isWordLike(pieces[i - 1].Code)) text += ' ';
    text += pieces[i].Text;
  }
  return text;
}

}  // namespace

void ParseTablesInfo(const TSQLInfo& dialect, std::string_view sql, TQXTablesInfo& tables) {
  TSQLParser parser(sql);
  if (ToSelect(parser) && ToFrom(parser)) TTableReader(dialect, parser, tables).Read();
}

void ParseColumnsInfo(const TSQLInfo& dialect, std::string_view sql, TQXColumnsInfo& columns) {
  TSQLParser parser(sql);
  parser.KeepQuotes = true;
  if (!ToSelect(parser)) return;
  int end;
  do {
    std::vector<TPiece> pieces;
    end = ReadItem(parser, pieces);
    if (pieces.empty()) continue;
    TQXColumnInfo column;
    if (EndsWithAlias(pieces)) {
      column.Alias = dialect.NormalizeName(pieces.back().Text, false, true);
      pieces.pop_back();
      if (pieces.size() > 1 && pieces.back().Code == lxAS) pieces.pop_back();
    }
    if (IsColumnName(pieces)) {
      column.Name = dialect.NormalizeName(pieces.back().Text, false, true);
      if (pieces.size() > 1)
        column.Table = dialect.NormalizeName(Join(pieces, pieces.size() - 2), false, true);
    } else {
      column.Expr = Join(pieces, pieces.size());
    }
    columns.push_back(std::move(column));
  } while (end == lxComma);
}

}  // namespace vornask
