#include "engine/AdoNetStatement.h"

#include <cstddef>
#include <unordered_set>
#include <utility>

#include "dataaccess/SQLInfo.h"
#include "dataaccess/parser/SQLParser.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr char kParameterMarker = ':';

// Tells the kind of a statement from its first word; after WITH, from the first one outside
// parentheses that begins a statement. A word that isn't known decides nothing: the engine tells
// whether such a statement returns rows.
class TKindReader {
 public:
  void Take(int code) {
    using enum TParsedSQLType;
    if (code == lxLeftParen) ++depth_;
    if (code == lxRightParen) --depth_;
    if (!isDecided_ && !IsBeforeWords(code)) Decide(code);
    if (code != lxRETURNING) return;
    if (Kind == qtInsert) Kind = qtInsertReturning;
    if (Kind == qtUpdate) Kind = qtUpdateReturning;
  }

  TParsedSQLType Kind = TParsedSQLType::qtUnknown;

 private:
  static bool IsBeforeWords(int code) {
    return code == lxBlank || code == lxComment || code == lxLeftParen || code == lxSemicolon;
  }

  void Decide(int code) {
    using enum TParsedSQLType;
    if (isAfterWith_ && depth_ > 0) return;
    Kind = code == lxSELECT   ? qtSelect
           : code == lxINSERT ? qtInsert
           : code == lxUPDATE ? qtUpdate
           : code == lxDELETE ? qtDelete
                              : qtUnknown;
    isAfterWith_ |= code == lxWITH;
    isDecided_ = Kind != qtUnknown || !isAfterWith_ || code == lxINTO;  // of REPLACE INTO
  }

  bool isDecided_ = false;
  bool isAfterWith_ = false;
  int depth_ = 0;
};

bool IsNameCharacter(char c) {
  return IsDigit(c) || IsAsciiLetter(c) || c == '_' || c == '$' ||
         static_cast<unsigned char>(c) >= 0x80;
}

}  // namespace

TAdoNetStatement ParseStatement(std::string_view sql, const TSQLInfo& dialect, bool readNames) {
  TStatementParser parser(sql);
  parser.SkipBlanks = false;
  parser.UpperKeywords = false;
  TKindReader kind;
  TAdoNetStatement statement;
  std::vector<std::string>& names = statement.ParamNames;
  std::unordered_set<std::string> taken;  // without regard to case
  struct TQuestionMark {
    std::size_t Position, Index;
  };
  std::vector<TQuestionMark> questionMarks;
  for (int code = parser.GetNext(); code != lxEnd; code = parser.GetNext()) {
    kind.Take(code);
    if (code == lxQuestionMark) {
      questionMarks.push_back({static_cast<std::size_t>(parser.PrevPos()), names.size()});
      names.emplace_back();
    } else if (code == lxColon && readNames) {
      std::string name = ReadParamName(parser, dialect, parser.GetNext());
      if (!name.empty() && taken.insert(UpperAscii(name)).second) names.push_back(std::move(name));
    }
  }
  statement.Kind = kind.Kind;

  std::size_t copied = 0;
  for (const auto& [position, index] : questionMarks) {
    std::size_t number = index + 1;
    do {
      names[index] = "p" + std::to_string(number++);
    } while (!taken.insert(UpperAscii(names[index])).second);
    statement.SQL.append(sql.substr(copied, position - copied)) += kParameterMarker;
    statement.SQL += names[index];
    copied = position + 1;
    // What stood close behind the "?" mustn't become part of the name: "a = ?AND b".
    if (copied < sql.size() && IsNameCharacter(sql[copied])) statement.SQL += ' ';
  }
  statement.SQL.append(sql.substr(copied));
  return statement;
}

}  // namespace vornask
