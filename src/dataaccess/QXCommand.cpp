/*
 * Turns the SQL a user gives into the text for the provider, and runs it once or as a batch.
 * SetSQL passes the text through ParseSQL, which finds the markers with a lexer, writes "?" for
 * each and, while parameter checking is on, adds one parameter per marker in the same order. The
 * kind of statement is worked out on first need and kept until the next SetSQL. ExecuteBatch
 * depends on that kind, sets the range of iterations for Execute, and guards the run with a
 * transaction or savepoint if the provider asks for one.
 */
#include "dataaccess/QXCommand.h"

#include <cstdio>
#include <mutex>
#include <optional>
#include <utility>

#include "dataaccess/Messages.h"
#include "dataaccess/QXConnection.h"
#include "dataaccess/QXTransaction.h"
#include "dataaccess/SQLInfo.h"
#include "dataaccess/parser/SQLParser.h"
#include "foundation/Exceptions.h"

namespace vornask {

namespace {

// Reads what follows a marker: its name, empty when the parameter has none. Nothing when the marker
// is text: a cast "::", an assignment ":=".
std::optional<std::string> ReadMarker(TSQLParser& parser, const TSQLInfo& dialect, int marker) {
  std::string name;
  int code = parser.GetNext();
  // In ":@name" the at sign becomes part of the name.
  if (marker == lxColon && code == lxAtSign) {
    name = "@";
    code = parser.GetNext();
  }
  if (code == lxNumber || TSQLParser::IsWord(code))
    return name + ReadParamName(parser, dialect, code);
  // Both colons of a cast are consumed by now, so the second one can't be taken for the start of a
  // marker.
  if (marker == lxColon && code == lxColon) return std::nullopt;
  // The lexeme behind a nameless marker isn't part of it; put back, it stays outside the
  // parameter's end position.
  parser.Back();
  const bool isDelimiter =
      code == lxComma || code == lxRightParen || code == lxBlank || code == lxEnd;
  if (marker == lxQuestionMark || (name.empty() && isDelimiter)) return "";
  return std::nullopt;
}

// Finds the parameters of a text. Those without a name are called by their number.
void VisitParams(std::string_view text, const TSQLInfo& dialect,
                 const std::function<void(TDAParamInfo param)>& visit) {
  if (text.find_first_of(":?") == std::string_view::npos) return;
  TSQLParser parser(text);
  // Blanks must arrive as lexemes: in "? AND" the blank ends the marker, and without it AND would
  // be read as its name.
  parser.SkipBlanks = false;
  parser.UpperKeywords = false;
  int markers = 0;
  for (int code = parser.GetNext(); code != lxEnd; code = parser.GetNext()) {
    if (code != lxColon && code != lxQuestionMark) continue;
    // Taken before ReadMarker moves the parser on.
    const auto start = static_cast<std::size_t>(parser.PrevPos());
    std::optional<std::string> name = ReadMarker(parser, dialect, code);
    // Named markers and casts advance the number as well: in ":id, ?" the second parameter is
    // called p1, not p0.
    const int number = markers++;
    if (!name) continue;
    if (name->empty()) name = "p" + std::to_string(number);
    visit({*std::move(name), start, static_cast<std::size_t>(parser.CurrPos())});
  }
}

// The text with what `write` answers for its name in place of each parameter.
std::string RewriteMarkers(std::string_view text, const TSQLInfo& dialect,
                           const std::function<std::string(const std::string& name)>& write) {
  // `copied` is the end of the last marker. For "a=:x" the text "a=" is copied, then the
  // replacement, and what follows the last marker is added at the end.
  std::string sql;
  std::size_t copied = 0;
  VisitParams(text, dialect, [&](const TDAParamInfo& param) {
    sql.append(text.substr(copied, param.StartPosition - copied)) += write(param.ParamName);
    copied = param.EndPosition;
  });
  return sql.append(text.substr(copied));
}

// ExecuteBatch lets at most one of the two steps apply: a savepoint belongs to a transaction that
// was active before, `whole` to one the batch began.
void RollBackBatch(TQXTransaction& transaction, const std::string& savepoint, bool whole) {
  try {
    if (!savepoint.empty()) transaction.RollbackToSavepoint(savepoint);
    if (whole && transaction.GetInTransaction()) transaction.Rollback();
  } catch (const std::exception&) {
    // The batch's own failure is the one to report.
  }
}

}  // namespace

std::string ReadParamName(TSQLParser& parser, const TSQLInfo& dialect, int code) {
  if (code != lxNumber)
    return TSQLParser::IsWord(code) ? dialect.UnQuote(parser.GetText()) : std::string();
  // Copied before GetNext, after which GetText answers for the next lexeme.
  std::string name(parser.GetText());
  if (TSQLParser::IsWord(parser.GetNext()) && !parser.IsIdentQuote(parser.GetText().front()))
    name += parser.GetText();  // ":1abc", but not ":1[abc]"
  else
    parser.Back();
  return name;
}

TQXCommand::TQXCommand() = default;
TQXCommand::~TQXCommand() = default;

void TQXCommand::Unprepare() { SetCursorState(TCursorState::csInactive); }

TSQLInfo& TQXCommand::GetSQLInfo() {
  if (connection_) return connection_->GetSQLInfo();
  // Made on first use, so a text can be parsed before there is a connection; the constructor
  // couldn't call the pure virtual CreateSQLInfo.
  if (!sqlInfo_) sqlInfo_ = CreateSQLInfo();
  return *sqlInfo_;
}

std::unique_ptr<TParamDesc> TQXCommand::CreateParamDesc() const {
  return std::make_unique<TParamDesc>();
}

void TQXCommand::SetSQL(std::string_view text) {
  parsedSQLType_ = TParsedSQLType::qtUnparsed;
  batchIters_ = 1;
  batchOffset_ = 0;
  userSQL_ = text;
  // With sqlParsed_ set, the parameters stay as they were.
  sql_ = sqlParsed_ ? userSQL_ : ParseSQL(userSQL_);
}

std::string TQXCommand::ParseSQL(std::string_view text) {
  if (paramCheck_) params_.Clear();
  return RewriteMarkers(text, GetSQLInfo(), [this](const std::string& name) {
    // A name that occurs twice adds two parameters, which keeps the nth "?" paired with the nth
    // parameter.
    if (paramCheck_) AddParam().SetName(name);
    return "?";
  });
}

std::string TQXCommand::ParseSQL(std::string_view text, std::string_view prefix) {
  return RewriteMarkers(text, GetSQLInfo(),
                        [&](const std::string& name) { return std::string(prefix) + name; });
}

std::vector<TDAParamInfo> TQXCommand::GetParamsInfo() {
  std::vector<TDAParamInfo> infos;
  VisitParams(sql_, GetSQLInfo(), [&](TDAParamInfo param) {
    const int index = static_cast<int>(infos.size());
    // A "?" has lost its name in the rewriting, so it is looked up by position; beyond the last
    // parameter the numbered name stays.
    if (sql_[param.StartPosition] == '?' && index < params_.Count())
      param.ParamName = params_[index].GetName();
    infos.push_back(std::move(param));
  });
  return infos;
}

TParsedSQLType TQXCommand::ParseSQLType(std::string_view text) {
  using enum TParsedSQLType;
  TSQLParser parser(text);
  parser.SkipComments = true;
  const auto hasReturning = [&] {
    return GetSQLInfo().ReturningSupported() && parser.SkipTo(lxRETURNING, false) == lxRETURNING;
  };
  switch (parser.GetNext()) {
    case lxDELETE:
      return qtDelete;
    case lxINSERT:
      return hasReturning() ? qtInsertReturning : qtInsert;
    case lxUPDATE:
      return hasReturning() ? qtUpdateReturning : qtUpdate;
    case lxWITH:
      return qtSelect;
    case lxSELECT: {
      const int code = parser.SkipToAny({lxFROM, lxINTO});
      // "SELECT f(1)" has neither FROM nor INTO and counts as a procedure call. INTO may stand
      // before FROM or behind it, hence the second search below.
      if (code == lxEnd) return qtSelectProc;
      return code == lxINTO || parser.SkipTo(lxINTO, false) == lxINTO ? qtSelectInto : qtSelect;
    }
    default:
      return qtUnknown;
  }
}

bool TQXCommand::IsDMLStatement() {
  using enum TParsedSQLType;
  if (parsedSQLType_ == qtUnparsed) parsedSQLType_ = ParseSQLType(sql_);
  // Relies on the order of the enumerators: those from qtInsert to qtUpdateReturning can run as a
  // batch, and a kind moved across these bounds changes that.
  return parsedSQLType_ >= qtInsert && parsedSQLType_ <= qtUpdateReturning;
}

void TQXCommand::ExecuteOnce() {
  batchIters_ = 1;
  batchOffset_ = 0;
  Execute();
}

void TQXCommand::ExecuteBatch(std::int32_t iterations, std::int32_t offset) {
  if (!IsDMLStatement()) throw Exception(daconsts::sinvalidbatchoperation);
  // Added in 64 bits, because the sum of two large 32-bit counts could overflow.
  if (params_.Count() > 0 &&
      params_[0].GetArraySize() < std::int64_t{iterations} + std::int64_t{offset})
    throw Exception(daconsts::sinvalidbatchparameters);
  Assert(connection_ != nullptr, "A batch needs a connection");

  TQXTransaction& transaction = connection_->GetInternalTransaction();
  const bool wasActive = transaction.GetInTransaction();
  std::unique_lock<std::recursive_mutex> lock;
  // A transaction that was already active is locked from before the savepoint until the batch is
  // over or rolled back.
  if (wasActive) lock = transaction.Lock();
  const bool ownsTransaction = !wasActive && UseBatchTransaction();
  std::string savepoint;
  if (ownsTransaction) transaction.StartTransaction();
  if (wasActive && UseBatchSavepoint()) {
    char name[32];
    // The command's address makes the name differ between commands that exist at the same time.
    // The 13 characters of the prefix, 16 digits and the final zero take 30 of the 32 bytes.
    std::snprintf(name, sizeof name, "SAVEPOINT_BU_%016zX", reinterpret_cast<std::size_t>(this));
    savepoint = name;
    transaction.Savepoint(savepoint);
  }
  // These stay set after the batch; ExecuteOnce or SetSQL puts them back to a single run.
  batchIters_ = iterations;
  batchOffset_ = offset;
  try {
    Execute();
    // Inside the try, so that a failed commit is rolled back and reported like a failed execution.
    if (ownsTransaction) transaction.Commit();
  } catch (...) {
    RollBackBatch(transaction, savepoint, ownsTransaction);
    AfterBatchExecute(false);
    throw;
  }
  // Released first, so the handler for success runs without this lock.
  if (lock) lock.unlock();
  AfterBatchExecute(true);
}

constexpr TOptionField<TQXCommand> TQXCommand::kOptions[] = {
    {prParamCheck, &TQXCommand::paramCheck_}, {prSQLParsed, &TQXCommand::sqlParsed_},
    {prEnableBCD, &TQXCommand::enableBCD_},   {prEnableFmtBCD, &TQXCommand::enableFmtBCD_},
    {prBatchIters, &TQXCommand::batchIters_}, {prBatchOffset, &TQXCommand::batchOffset_},
};

void TQXCommand::SetProp(TOption code, const TVariant& value) {
  const bool checkedParams = paramCheck_;
  const bool known = SetOptionField(kOptions, *this, code, value) ||
                     code == prCommandTimeout;  // of a provider that has one
  Assert(known, std::to_string(code));
  // Markers read while checking was off added no parameters, so switching it on reads the user's
  // text again to fill them.
  if (paramCheck_ && !checkedParams && !userSQL_.empty()) sql_ = ParseSQL(userSQL_);
}

TVariant TQXCommand::GetProp(TOption code) const {
  // Zero is the answer for prCommandTimeout, which has no field here.
  TVariant value = 0;
  const bool known = GetOptionField(kOptions, *this, code, value) || code == prCommandTimeout;
  Assert(known, std::to_string(code));
  return value;
}

}  // namespace vornask
