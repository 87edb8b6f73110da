#include "Command.h"

#include <utility>

#include "RowSource.h"
#include "dataaccess/parser/SQLParser.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

constexpr std::int32_t kText = 1;
constexpr std::int32_t kTableDirect = 512;

// Of the execution flags only these two ask for something; the others are hints, and key
// information always comes along.
constexpr std::int32_t kSchemaOnly = 2;
constexpr std::int32_t kCloseConnection = 32;

std::string QuoteName(const std::string& name) {
  std::string quoted = "\"";
  for (const char letter : name) quoted.append(letter == '"' ? 2 : 1, letter);
  return quoted + '"';
}

// Whoever begins a transaction by a statement has none on the connection that could be committed:
// its changes would be lost with the connection.
void RefuseTransactions(std::string_view sql, const Connection& connection) {
  TStatementParser parser(sql);
  parser.SkipComments = true;
  const int first = parser.GetNext();
  // A savepoint outside a transaction begins one.
  const bool isBegin =
      first == lxBEGIN || (first == lxSAVEPOINT && !connection.GetDatabase()->InTransaction());
  const bool isEnd = first == lxCOMMIT || first == lxEND || first == lxROLLBACK;
  if (!isBegin && !isEnd) return;
  for (int code = first; code != lxEnd; code = parser.GetNext())
    if (code == lxTO) return;  // back to a savepoint
  connection.RequireTransaction();
  throw Exception(
      "Transactions don't begin and end by a statement: turn autocommit off, and end them with "
      "commit() or rollback().");
}

// Any other statement may alter tables, or what a PRAGMA answered when it was compiled.
bool LeavesTables(std::string_view sql) {
  TStatementParser parser(sql);
  parser.SkipComments = true;
  const int first = parser.GetNext();
  return first == lxSELECT || first == lxWITH || first == lxINSERT || first == lxUPDATE ||
         first == lxDELETE || first == lxSAVEPOINT || first == lxRELEASE ||
         SameTextAscii(parser.GetText(), "REPLACE");
}

}  // namespace

Command::~Command() {
  // SQLite notices when a table changes, but not when another one takes its name.
  if (statement_.use_count() == 1 && tablesAge_ == connection_->GetTablesAge())
    connection_->KeepStatement(std::move(text_), std::move(statement_));
}

void Command::SetCommandText(std::string text) {
  if (text == text_) return;  // the compiled statement still serves
  statement_.reset();
  text_ = std::move(text);
}

void Command::SetCommandTimeout(std::int32_t seconds) {
  if (seconds < 0) throw Exception("A command's time-out can't be negative.");
  timeout_ = seconds;
  limits_->time = std::chrono::seconds(seconds);
}

void Command::SetCommandType(std::int32_t type) {
  if (type != kText && type != kTableDirect)
    throw Exception("A command is a statement or the name of a table.");
  statement_.reset();
  type_ = type;
}

void Command::SetCommandConnection(std::shared_ptr<Connection> connection) {
  statement_.reset();
  transaction_.reset();
  connection_ = std::move(connection);
}

void Command::SetCommandTransaction(std::shared_ptr<Transaction> transaction) {
  if (transaction->GetTransactionConnection() != connection_)
    throw Exception("The transaction belongs to another connection.");
  transaction_ = std::move(transaction);
}

std::int32_t Command::ExecuteCommandNonQuery() {
  const auto reader = ExecuteCommandReader();
  while (reader->ReadDataReader()) {
  }
  return reader->GetDataReaderRecordsAffected();
}

std::string Command::ExecuteCommandScalar() {
  const auto reader = ExecuteCommandReader();
  return std::string(reader->ReadDataReader() ? reader->GetFieldAsString(0) : "");
}

std::shared_ptr<DataReader> Command::ExecuteCommandReader2(std::int32_t behavior) {
  if (behavior & kCloseConnection)
    throw Exception("A reader can't close the connection at its end.");
  limits_->cancelled = false;
  auto statement = Compile();
  std::unique_ptr<RowSource> source;
  if (behavior & kSchemaOnly) {
    source = std::make_unique<StatementDescription>(statement, limits_);
  } else {
    if (!statement->ReadOnly()) connection_->RequireTransaction();
    BindParameters(*statement);
    connection_->TendJournal(statement->ReadOnly());
    source = std::make_unique<StatementRows>(std::move(statement), limits_);
  }
  auto reader = std::make_shared<DataReader>(std::move(source), connection_->DecimalSeparator());
  if (reader->GetDataReaderHasRows()) connection_->CloseWithConnection(reader);
  return reader;
}

void Command::PrepareCommand() {
  limits_->cancelled = false;
  Compile();
}

std::shared_ptr<Parameter> Command::CreateCommandParameter() const {
  return std::make_shared<Parameter>(connection_->DecimalSeparator());
}

std::shared_ptr<Statement> Command::Compile() {
  const auto& database = connection_->GetDatabase();
  // A reader may still read from the last execution; then this one needs a statement of its own.
  const bool idle = statement_.use_count() == 1;
  if (idle && statement_->GetDatabase() == database) return statement_;
  tablesAge_ = type_ == kText ? connection_->GetTablesAge() : -1;
  if (type_ == kText) {
    statement_ = connection_->TakeStatement(text_);
    if (statement_) return statement_;
    RefuseTransactions(text_, *connection_);
    if (!LeavesTables(text_)) connection_->DropStatements();
  }
  auto statement = std::make_shared<Statement>(
      database, type_ == kTableDirect ? "SELECT * FROM " + QuoteName(text_) : text_, *limits_);
  // What neither writes nor answers may be a savepoint, to be refused once the transaction is over.
  const bool isKept = !statement->ReadOnly() || statement->ColumnCount() > 0;
  statement_ = isKept ? statement : nullptr;
  return statement;
}

void Command::BindParameters(Statement& statement) const {
  int number = 0;
  for (const std::string& name : statement.Parameters()) {
    const Parameter* parameter = parameters_->Find(name, static_cast<std::size_t>(number));
    if (!parameter) throw Exception("The parameter '" + name + "' has no value.");
    statement.Bind(++number, parameter->GetValue());
  }
}

}  // namespace vornask::local_engine
