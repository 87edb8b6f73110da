/*
 * Supplies the lexer's SQL tables and the rank of a SELECT's clauses. The constructor points the
 * base class at the two tables, so GetNext answers SQL codes for words and symbols, and ToChar
 * extends the search for a closing quote to names with doubled quotes.
 */
#include "dataaccess/parser/SQLParser.h"

#include <algorithm>
#include <array>

namespace vornask {

namespace {

// With single characters only, "<=" comes as two lexemes: "<" with lxSymbol and "=" with
// lxEqualSign.
constexpr TLexem kSQLSymbols[] = {{"(", lxLeftParen},    {")", lxRightParen}, {"*", lxAsterisk},
                                  {",", lxComma},        {".", lxPoint},      {"/", lxSlash},
                                  {":", lxColon},        {";", lxSemicolon},  {"=", lxEqualSign},
                                  {"?", lxQuestionMark}, {"@", lxAtSign}};

// A new word needs a code of at least lxALL, which IsKeyword relies on. A word that isn't here,
// such as NULL, comes as lxIdent.
constexpr TLexem kKeywords[] = {
    {"ALL", lxALL},
    {"AND", lxAND},
    {"AS", lxAS},
    {"BEGIN", lxBEGIN},
    {"BY", lxBY},
    {"CASE", lxCASE},
    {"COMMIT", lxCOMMIT},
    {"CONFLICT", lxCONFLICT},
    {"DELETE", lxDELETE},
    {"DESC", lxDESC},
    {"DISTINCT", lxDISTINCT},
    {"ELSE", lxELSE},
    {"END", lxEND},
    {"EXECUTE", lxEXECUTE},
    {"FETCH", lxFETCH},
    {"FOR", lxFOR},
    {"FROM", lxFROM},
    {"FULL", lxFULL},
    {"GROUP", lxGROUP},
    {"HAVING", lxHAVING},
    {"INNER", lxINNER},
    {"INSERT", lxINSERT},
    {"INTO", lxINTO},
    {"IS", lxIS},
    {"JOIN", lxJOIN},
    {"LEFT", lxLEFT},
    {"LIMIT", lxLIMIT},
    {"LOCK", lxLOCK},
    {"MINUS", lxMINUS},
    {"NOT", lxNOT},
    {"OFFSET", lxOFFSET},
    {"ON", lxON},
    {"OR", lxOR},
    {"ORDER", lxORDER},
    {"OUTER", lxOUTER},
    {"RELEASE", lxRELEASE},
    {"RETURNING", lxRETURNING},
    {"RIGHT", lxRIGHT},
    {"ROLLBACK", lxROLLBACK},
    {"SAVEPOINT", lxSAVEPOINT},
    {"SELECT", lxSELECT},
    {"SET", lxSET},
    {"THEN", lxTHEN},
    {"TO", lxTO},
    {"TRANSACTION", lxTRANSACTION},
    {"UNION", lxUNION},
    {"UPDATE", lxUPDATE},
    {"VALUES", lxVALUES},
    {"WHEN", lxWHEN},
    {"WHERE", lxWHERE},
    {"WITH", lxWITH},
};

constinit const TLexemList SQLSymbolLexems(kSQLSymbols);
constinit const TLexemList SQLKeywordLexems(kKeywords);

constexpr std::array<int, 6> SQLClauseOrder = {lxWHERE, lxGROUP, lxHAVING,
                                               lxUNION, lxMINUS, lxORDER};

}  // namespace

TSQLParser::TSQLParser(std::string_view text) : TParser(text) {
  SymbolTable = &SQLSymbolLexems;
  KeywordTable = &SQLKeywordLexems;
}

void TSQLParser::ToChar(char c) {
  TParser::ToChar(c);
  // In "a""b" the first stop is at 2 and the quote at 3 doubles it, so the search resumes at 4 and
  // ends at 5. Strings don't do this: 'it''s' gives two lexemes, 'it' and 's'.
  while (IsIdentQuote(c) && CharAt(1) == c) {
    Advance(2);
    TParser::ToChar(c);
  }
}

bool TSQLParser::IsClauseLexem(int code) {
  return std::ranges::find(SQLClauseOrder, code) != SQLClauseOrder.end();
}

int TSQLParser::CompareClauses(int a, int b) {
  // -2 is below 0 too, so callers must test for it before the sign. ORDER against WHERE gives 1,
  // FROM against either gives -2.
  if (!IsClauseLexem(a) || !IsClauseLexem(b)) return -2;
  const auto first = std::ranges::find(SQLClauseOrder, a);
  const auto second = std::ranges::find(SQLClauseOrder, b);
  return (first > second) - (first < second);
}

}  // namespace vornask
