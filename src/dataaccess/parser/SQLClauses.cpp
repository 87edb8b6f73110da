/*
 * Takes a SELECT apart into clauses and splices new text between them. ReadClauses runs the lexer
 * over the statement and records byte offsets for each clause at parenthesis depth 0; Find picks
 * one, and Replace builds a new string around it, leaving the rest as written. The offsets fit
 * only the sql they were read from, so after a change the clauses must be read again.
 */
#include "dataaccess/parser/SQLClauses.h"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "dataaccess/parser/SQLParser.h"
#include "foundation/Text.h"

namespace vornask {

namespace {

constexpr std::string_view kMacro = "&";

struct TClause {
  int Code;
  std::size_t Before;      // where the text before its keyword ends
  std::size_t KeywordEnd;  // "ORDER BY" is one
  std::size_t Begin, End;  // of its own text, without the blanks around
  bool EndsInComment = false;

  bool IsEmpty() const { return Begin == End; }
};

// What may follow the clauses of a SELECT.
bool IsTail(int code) {
  return code == lxLIMIT || code == lxOFFSET || code == lxFETCH || code == lxFOR;
}

// GROUP also stands in WITHIN GROUP (...), and FROM in IS DISTINCT FROM.
bool BeginsClause(TSQLParser& parser, int code, int previous) {
  if (code == lxFROM) return previous != lxDISTINCT;
  if (code != lxORDER && code != lxGROUP) return TSQLParser::IsClauseLexem(code) || IsTail(code);
  // BY is read here so that position() then marks the end of the whole keyword. Without BY, Back()
  // lets the main loop read that lexeme as ordinary text.
  if (parser.GetNext() == lxBY) return true;
  parser.Back();
  return false;
}

// The clauses in their order, the first being SELECT; none when the text is no SELECT.
std::vector<TClause> ReadClauses(std::string_view sql) {
  TSQLParser parser(sql);
  // Offsets are computed from the lexeme's length, so strings must keep their quotes. This also
  // keeps the string '&' from looking like a macro sign.
  parser.KeepQuotes = true;
  const auto position = [&] { return static_cast<std::size_t>(parser.CurrPos()); };
  const int first = parser.SkipToAny({lxWITH, lxSELECT});
  if (first == lxEnd || (first == lxWITH && parser.SkipTo(lxSELECT, true) == lxEnd)) return {};

  std::vector<TClause> clauses = {{lxSELECT, 0, position(), position(), position()}};
  int depth = 0;
  int previous = lxSELECT;
  bool afterMacro = false;
  for (int code = parser.GetNext(); code != lxEnd; code = parser.GetNext()) {
    if (depth == 0 && code == lxSemicolon) break;
    // These are taken before BeginsClause, which may read one lexeme further and change GetText().
    const std::size_t begin = position() - parser.GetText().size();
    const std::size_t end = position();
    const bool isMacro = parser.GetText() == kMacro;
    TClause& clause = clauses.back();
    if (depth == 0 && !afterMacro && BeginsClause(parser, code, previous)) {
      // In "SELECT a FROM t", FROM gets Before 8 and KeywordEnd 13, then Begin 14 and End 15 once
      // t is read. Until then Begin and End are both 13, which marks it empty.
      clauses.push_back({code, clause.End, position(), position(), position()});
    } else {
      if (code == lxLeftParen) ++depth;
      if (code == lxRightParen) --depth;
      if (clause.IsEmpty()) clause.Begin = begin;
      clause.End = end;
      clause.EndsInComment = code == lxComment;
    }
    previous = code;
    afterMacro = isMacro;
  }
  return clauses;
}

// For codes other than ORDER the search ends at the first UNION or MINUS, since what follows
// belongs to another SELECT; ORDER BY sorts the whole union. The pointer is valid only as long as
// the vector.
const TClause* Find(const std::vector<TClause>& clauses, int code) {
  for (const TClause& clause : clauses) {
    if (clause.Code == code) return &clause;
    if (code != lxORDER && (clause.Code == lxUNION || clause.Code == lxMINUS)) return nullptr;
  }
  return nullptr;
}

bool EndsInComment(std::string_view text) {
  TSQLParser parser(text);
  int last = lxEnd;
  for (int code = parser.GetNext(); code != lxEnd; code = parser.GetNext()) last = code;
  return last == lxComment;
}

// Text that can be followed by more: a comment at its end must not take that in.
std::string Closed(std::string_view text) {
  return std::string(text) + (EndsInComment(text) ? "\n" : "");
}

// A condition that AND can join to another.
std::string Operand(std::string_view condition) {
  // AND binds tighter than OR, so "a OR b" gets parentheses; "(a OR b)" doesn't, as its OR is at
  // depth 1.
  const bool hasOr = TSQLParser(condition).SkipToAny({lxOR}) == lxOR;
  return hasOr ? "(" + Closed(condition) + ")" : Closed(condition);
}

// The old text may have ended in a ")" right before the next keyword.
std::string Replace(std::string_view sql, std::size_t begin, std::size_t end,
                    std::string_view text) {
  const std::string_view rest = sql.substr(end);
  // In "WHERE (a)ORDER BY b", a new condition c would run into ORDER without the added space. A
  // rest that is empty or begins with a blank or ";" needs none.
  const bool touches =
      !text.empty() && text.back() != ' ' && rest.find_first_not_of(" \t\r\n;") == 0;
  return std::string(sql.substr(0, begin)).append(text).append(touches ? " " : "").append(rest);
}

// Where a WHERE clause goes in a statement that has none.
std::size_t WherePosition(const std::vector<TClause>& clauses) {
  const TClause* from = Find(clauses, lxFROM);
  return from ? from->End : clauses.front().End;
}

// Behind everything but LIMIT and the like.
const TClause& ClauseBeforeOrder(const std::vector<TClause>& clauses) {
  const auto tail = std::ranges::find_if(clauses, [](const TClause& c) { return IsTail(c.Code); });
  // The list must not be empty. Its first clause is SELECT, which is no tail, so there is one to
  // step back to; with no tail this is the last clause.
  return *(tail - 1);
}

}  // namespace

std::string GetStatementClause(std::string_view sql, int keyword) {
  const std::vector<TClause> clauses = ReadClauses(sql);
  const TClause* clause = Find(clauses, keyword);
  return clause ? std::string(sql.substr(clause->Begin, clause->End - clause->Begin)) : "";
}

std::string GetFromClause(std::string_view sql) { return GetStatementClause(sql, lxFROM); }

std::string GetWhereClause(std::string_view sql) { return GetStatementClause(sql, lxWHERE); }

bool IsPlainSelect(std::string_view sql) {
  // Any "(" in the select list rules it out, even one in a string or comment, so the answer errs
  // towards false.
  if (GetStatementClause(sql, lxSELECT).find('(') != std::string::npos) return false;
  TSQLParser parser(sql);
  const int first = parser.SkipToAny({lxWITH, lxSELECT});
  if (first == lxWITH) parser.SkipTo(lxSELECT, true);
  // A further SELECT outside parentheses means a union; one in a subquery doesn't count.
  return first != lxEnd && parser.SkipTo(lxSELECT, true) == lxEnd;
}

std::string SetSelectList(std::string_view sql, std::string_view list) {
  const std::vector<TClause> clauses = ReadClauses(sql);
  if (clauses.empty()) return std::string(sql);
  const TClause& select = clauses.front();
  return Replace(sql, select.KeywordEnd, select.End, " " + Closed(list));
}

std::string AddWhereCondition(std::string_view sql, std::string_view condition) {
  condition = Trim(condition);
  const std::vector<TClause> clauses = ReadClauses(sql);
  if (condition.empty() || clauses.empty()) return std::string(sql);
  const TClause* where = Find(clauses, lxWHERE);
  if (!where || where->IsEmpty()) return SetWhereCondition(sql, condition);
  const std::string_view old = sql.substr(where->Begin, where->End - where->Begin);
  // Parentheses keep an old OR together: "x = 1 OR y = 2" plus "z = 3" becomes "(x = 1 OR y = 2)
  // AND z = 3".
  return Replace(sql, where->Begin, where->End,
                 "(" + Closed(old) + ") AND " + Operand(condition) + " ");
}

std::string SetWhereCondition(std::string_view sql, std::string_view condition) {
  condition = Trim(condition);
  const std::vector<TClause> clauses = ReadClauses(sql);
  if (condition.empty() || clauses.empty()) return std::string(sql);
  if (const TClause* where = Find(clauses, lxWHERE))
    return Replace(sql, where->KeywordEnd, where->End, " " + Closed(condition));
  const std::size_t position = WherePosition(clauses);
  // The line break ends a "--" comment that may close the text before it.
  return Replace(sql, position, position, "\nWHERE " + Closed(condition) + " ");
}

std::string SetOrderByClause(std::string_view sql, std::string_view list) {
  const std::vector<TClause> clauses = ReadClauses(sql);
  if (clauses.empty()) return std::string(sql);
  std::string order = Closed(Trim(list));
  // Only a ";" outside quotes becomes a comma: a;"x;y" turns into a,"x;y". A quote of the other
  // kind inside a quoted part changes nothing.
  for (char quote = 0; char& c : order) {
    if (c == ';' && quote == 0) c = ',';
    if (c == '"' || c == '\'') quote = quote == 0 ? c : quote == c ? char{0} : quote;
  }
  if (const TClause* old = Find(clauses, lxORDER)) {
    return order.empty() ? Replace(sql, old->Before, old->End, "")
                         : Replace(sql, old->KeywordEnd, old->End, " " + order);
  }
  if (order.empty()) return std::string(sql);
  const TClause& last = ClauseBeforeOrder(clauses);
  return Replace(sql, last.End, last.End,
                 (last.EndsInComment ? "\n" : " ") + ("ORDER BY " + order));
}

bool OrdersByNumber(std::string_view sql) {
  const std::string order = GetStatementClause(sql, lxORDER);
  TSQLParser parser(order);
  int depth = 0;
  // A number counts only as the first lexeme of a column: "name, 2" is true, while "a + 2" and
  // "f(a, 2)" are false, the latter because its comma is at depth 1.
  bool beginsColumn = true;
  for (int code = parser.GetNext(); code != lxEnd; code = parser.GetNext()) {
    if (beginsColumn && code == lxNumber) return true;
    if (code == lxLeftParen) ++depth;
    if (code == lxRightParen) --depth;
    beginsColumn = depth == 0 && code == lxComma;
  }
  return false;
}

std::string RemoveRowLimit(std::string_view sql) {
  const std::vector<TClause> clauses = ReadClauses(sql);
  const auto tail = std::ranges::find_if(clauses, [](const TClause& c) { return IsTail(c.Code); });
  // Cuts from the first such clause to the end of the last, so of "LIMIT 5 OFFSET 10;" only the
  // ";" stays.
  return tail == clauses.end() ? std::string(sql)
                               : Replace(sql, tail->Before, clauses.back().End, "");
}

}  // namespace vornask
