/*
 * Opens an SQLite file for the host, runs transactions on it and winds everything up at the end. A
 * set database_ means that the connection is open, and a Transaction's own database_ that it is
 * still active. The connection refers to its readers and its transaction only weakly, while a
 * transaction holds the connection and so keeps it alive. Commands borrow compiled statements from
 * here, give them back when they are destroyed, and call TendJournal before each execution.
 */
#include "Connection.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "Command.h"
#include "Schema.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

constexpr std::int32_t kReadCommitted = 4096;
// BeginTransaction2 refuses other values. The choice among these changes nothing for SQLite:
// Transaction remembers the level and sends the same BEGIN.
constexpr std::int32_t kIsolationLevels[] = {-1, 16, 256, kReadCommitted, 65536, 1048576, 16777216};

void Run(const std::shared_ptr<Database>& database, const char* sql, const Limits& limits) {
  // Takes a single step and drops the row, if there is one. The statement is gone at the end of
  // the line, so it holds no lock afterwards.
  Statement(database, sql, limits).Next(limits);
}

// "https://myorg.crm4.dynamics.com/", with or without what stands around the host's name.
bool IsOrganisation(std::string_view server) {
  // Without a scheme, only the part before the first slash counts: "myorg.crm4.dynamics.com/main"
  // is an organisation, "data/x.dynamics.com" is a file.
  const std::string address = LowerAscii(server);
  return address.starts_with("https://") || address.starts_with("http://") ||
         address.substr(0, address.find('/')).ends_with(".dynamics.com");
}

std::string JournalMode(const std::shared_ptr<Database>& database, const Limits& limits) {
  Statement mode(database, "PRAGMA journal_mode", limits);
  std::string built;
  return std::string(ToText(mode.Next(limits)[0], built));
}

// If the database is locked, whoever writes next removes the file instead.
void DropJournal(const std::shared_ptr<Database>& database) {
  try {
    const Limits limits(std::chrono::seconds(1));  // SQLite may read first what tables there are
    // A program may have chosen another mode meanwhile.
    if (JournalMode(database, limits) == "persist")
      Run(database, "PRAGMA journal_mode = DELETE", limits);
  } catch (const Exception&) {
  }
}

}  // namespace

Connection::~Connection() {
  try {
    CloseConnection();
  } catch (...) {  // nobody is left to hear of it; closing the file ends the transaction too
  }
}

const std::shared_ptr<Database>& Connection::GetDatabase() const {
  if (!database_) throw Exception("The connection is not open.");
  return database_;
}

void Connection::CloseWithConnection(const std::shared_ptr<DataReader>& reader) {
  // Sweeps out readers that are gone only when the vector would have to grow, so most calls just
  // append.
  if (readers_.size() == readers_.capacity())
    std::erase_if(readers_, [](const auto& held) { return held.expired(); });
  readers_.push_back(reader);
}

void Connection::RequireTransaction() const {
  // Once a failure has undone the transaction, SQLite would commit the next write by itself, and a
  // later rollback couldn't take it back. Without a transaction there is nothing to check.
  if (const auto transaction = transaction_.lock()) transaction->RequireIntact();
}

// In the mode PERSIST SQLite keeps the journal file between transactions, which spares each write
// its creation and removal. After 100 reads without a write the file is dropped again. If the
// hundredth read falls into a transaction, the count goes on and the first read after its end does
// it.
void Connection::TendJournal(bool reads) {
  constexpr int kMany = 100;
  if (!reads) {
    readsSinceWrite_ = 0;
    KeepJournal();
  } else if (keepsJournal_ == true && ++readsSinceWrite_ >= kMany && !database_->InTransaction()) {
    DropJournal(database_);
    keepsJournal_.reset();
  }
}

void Connection::KeepJournal() {
  // Empty means not yet looked at. False counts as an answer too, so a file with another mode
  // isn't asked again at each write.
  if (keepsJournal_) return;
  // A write-ahead log, for one, has been chosen for the file and stays.
  keepsJournal_ = JournalMode(GetDatabase(), limits_) == "delete";
  if (*keepsJournal_) Run(GetDatabase(), "PRAGMA journal_mode = PERSIST", limits_);
}

void Connection::KeepStatement(std::string sql, std::shared_ptr<Statement> statement) {
  constexpr std::size_t kMost = 64, kLongest = 16384;
  if (!database_ || statement->GetDatabase() != database_ || sql.size() > kLongest) return;
  // Otherwise the next command with this text would start with the values of the last one.
  statement->ClearBindings();
  // The front holds the statement that was given back first.
  if (statements_.size() == kMost) statements_.erase(statements_.begin());
  statements_.push_back({std::move(sql), std::move(statement)});
}

std::shared_ptr<Statement> Connection::TakeStatement(std::string_view sql) {
  const auto found = std::ranges::find(statements_, sql, &KeptStatement::sql);
  if (found == statements_.end()) return nullptr;
  // The statement leaves the list, so two commands can't run the same one at once. It must be
  // moved out before erase destroys its entry.
  auto statement = std::move(found->statement);
  statements_.erase(found);
  return statement;
}

void Connection::SetConnectionString(std::string text) {
  if (database_)
    throw Exception("The connection string can't change while the connection is open.");
  // Parsed before anything is stored: if the text is refused, the old settings and the old string
  // both stay.
  settings_ = ParseConnectionString(text);
  connectionString_ = std::move(text);
  limits_.time = std::chrono::seconds(settings_.timeout);
}

void Connection::OpenConnection() {
  if (database_) throw Exception("The connection is open already.");
  if (settings_.server.empty())
    throw Exception("The connection string names no Server, the file of the database.");
  std::error_code ignored;
  // An existing file wins, even if its name looks like a host's.
  if (IsOrganisation(settings_.server) && !std::filesystem::exists(settings_.server, ignored))
    throw Exception("The local engine can't reach '" + settings_.server +
                    "': its Server is a file. An organisation needs the Dynamics engine.");
  auto database = std::make_shared<Database>(settings_.server);
  // SQLite looks into the file at the first statement only.
  Run(database, "PRAGMA schema_version", limits_);
  // Set only now, so a file that can't be read leaves the connection closed.
  database_ = std::move(database);
}

void Connection::PingConnection() const { Run(GetDatabase(), "PRAGMA schema_version", limits_); }

// May be called again, as the destructor does: it then finds nothing left to do. Readers are
// closed before the ROLLBACK so that none still reads when the transaction ends, and database_ is
// emptied first, so the connection counts as closed even if the ROLLBACK fails. A Transaction that
// is still held notices through InTransaction.
void Connection::CloseConnection() {
  DropStatements();
  transaction_.reset();
  for (const auto& held : std::exchange(readers_, {}))
    if (const auto reader = held.lock()) reader->CloseDataReader();
  const auto database = std::exchange(database_, nullptr);
  if (database && database->InTransaction()) Run(database, "ROLLBACK", limits_);
  if (database && std::exchange(keepsJournal_, {}).value_or(false)) DropJournal(database);
}

void Connection::ChangeConnectionDatabase(const std::string& name) const {
  if (name != GetConnectionDatabase())
    throw Exception("The connection has no database '" + name + "'.");
}

std::shared_ptr<Transaction> Connection::BeginTransaction() {
  return BeginTransaction2(kReadCommitted);
}

std::shared_ptr<Transaction> Connection::BeginTransaction2(std::int32_t isolationLevel) {
  if (std::find(std::begin(kIsolationLevels), std::end(kIsolationLevels), isolationLevel) ==
      std::end(kIsolationLevels))
    throw Exception("There is no isolation level " + std::to_string(isolationLevel) + ".");
  auto transaction = std::make_shared<Transaction>(shared_from_this(), isolationLevel);
  transaction_ = transaction;
  return transaction;
}

std::shared_ptr<Command> Connection::CreateConnectionCommand() {
  return std::make_shared<Command>(shared_from_this());
}

// Unlike the two below, this works on a closed connection too.
std::shared_ptr<DataTable> Connection::GetConnectionSchema() const {
  return ReadSchemaCollections();
}

std::shared_ptr<DataTable> Connection::GetConnectionSchema2(const std::string& collection) const {
  return ReadSchema(GetDatabase(), limits_, collection, {});
}

std::shared_ptr<DataTable> Connection::GetConnectionSchema3(
    const std::string& collection, const std::uint8_t* restrictions) const {
  return ReadSchema(GetDatabase(), limits_, collection, UnpackRestrictions(restrictions));
}

void Connection::SetLogFileName(const std::string&) const {
  throw Exception("The local engine writes no log.");
}

Transaction::Transaction(std::shared_ptr<Connection> connection, std::int32_t isolationLevel)
    : connection_(std::move(connection)), isolationLevel_(isolationLevel) {
  const auto& database = connection_->GetDatabase();
  database->RunTransaction("BEGIN", connection_->GetLimits());
  database_ = database;
}

Transaction::~Transaction() {
  try {
    if (database_) RollbackTransaction();
  } catch (...) {  // nobody is left to hear of it; closing the file ends the transaction too
  }
}

void Transaction::CommitTransaction() {
  RequireActive();
  RequireIntact();
  database_->RunTransaction("COMMIT", connection_->GetLimits());
  // Reached only if COMMIT succeeded. After a failure, such as a locked file, the transaction
  // stays active and can be committed again or rolled back.
  database_.reset();
}

void Transaction::RollbackTransaction() {
  RequireActive();
  // Some failures roll back by themselves, as closing the connection does.
  if (database_->InTransaction()) database_->RunTransaction("ROLLBACK", connection_->GetLimits());
  database_.reset();
}

void Transaction::RequireIntact() const {
  if (database_ && !database_->InTransaction())
    throw Exception("A failure has undone the whole transaction: end it with rollback().");
}

void Transaction::RequireActive() const {
  if (!database_) throw Exception("The transaction has ended already.");
}

std::shared_ptr<Connection> Factory::CreateConnection2(std::int32_t index) const {
  if (index != 0) throw Exception("There is no provider " + std::to_string(index) + ".");
  return CreateConnection();
}

void Factory::SetDecimalSeparator(char16_t separator) {
  if (separator != u'.' && separator != u',')
    throw Exception("The decimal separator is neither '.' nor ','.");
  // Nothing is lost by the cast, as only two ASCII characters get this far.
  decimalSeparator_ = static_cast<char>(separator);
}

}  // namespace vornask::local_engine
