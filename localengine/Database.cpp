#include "Database.h"

#include <algorithm>
#include <mutex>
#include <new>
#include <thread>
#include <unordered_set>
#include <utility>

#include "dataaccess/parser/SQLParser.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

// Virtual-machine steps between two looks at the limits: some 20 microseconds.
constexpr int kStepsBetweenChecks = 1000;

constexpr const char* kCancelled = "Operation cancelled.";

// From how many on SQLite takes long to look for the name of each among all others.
constexpr std::ptrdiff_t kManyParameters = 100;

// SQLite reads text up to its first zero character, so the rest would be lost unnoticed.
void RefuseZeroCharacter(const std::string& text) {
  if (text.find('\0') != std::string::npos) throw Exception("The text holds a zero character.");
}

// SQLite knows no parameters with names in quotes. Each becomes a "?", with `all` each other one
// too, and `names` are those of all "?" in their order.
std::string ReplaceParameters(const std::string& sql, bool all, std::vector<std::string>& names) {
  TStatementParser parser(sql);
  parser.SkipBlanks = false;
  std::string replaced;
  std::size_t copied = 0;
  bool afterColon = false;
  for (int code = parser.GetNext(); code != lxEnd; code = parser.GetNext()) {
    std::string_view name = parser.GetText();
    if (code == lxQuestionMark) names.emplace_back("?");
    const bool isQuoted = name.starts_with('"');
    if (std::exchange(afterColon, code == lxColon) && code == lxIdent && (all || isQuoted)) {
      replaced.append(sql, copied, static_cast<std::size_t>(parser.PrevPos()) - 1 - copied) += '?';
      copied = static_cast<std::size_t>(parser.CurrPos());
      std::string& plain = names.emplace_back();
      if (isQuoted) name = name.substr(1, name.size() - 2);
      for (; !name.empty(); name.remove_prefix(1)) {
        if (name.starts_with("\"\"")) name.remove_prefix(1);
        plain += name.front();
      }
    }
  }
  // Only by its name does SQLite know that one which stands twice is the same.
  if (all &&
      std::unordered_set<std::string_view>(names.begin(), names.end()).size() < names.size()) {
    names.clear();
    return ReplaceParameters(sql, false, names);
  }
  return replaced.append(sql, copied);
}

// SQLite counts the rows that the last such statement changed, whatever ran after it.
bool IsRowChange(const std::string& sql) {
  TStatementParser parser(sql);
  parser.SkipComments = true;
  int depth = 0;
  bool first = true;
  for (int code = parser.GetNext(); code != lxEnd; code = parser.GetNext()) {
    if (code == lxLeftParen) ++depth;
    if (code == lxRightParen) --depth;
    if (depth > 0) continue;
    if (code == lxINSERT || code == lxUPDATE || code == lxDELETE) return true;
    if (code == lxIdent && SameTextAscii(parser.GetText(), "REPLACE")) return true;
    // Any first word but WITH decides; the names of its tables come before the statement's own.
    if ((first && code != lxWITH) || code == lxSELECT) return false;
    first = false;
  }
  return false;
}

// The open databases of this process.
struct OpenDatabases {
  std::mutex mutex;
  std::vector<const Database*> databases;
};
OpenDatabases& AllOpen() {
  static auto& all = *new OpenDatabases;  // as long-lived as the entries
  return all;
}

}  // namespace

void CheckCancelled(const Limits& limits) {
  if (limits.cancelled) throw Interrupted(kCancelled);
}

Database::Database(const std::string& address) {
  RefuseZeroCharacter(address);
  int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX;
  if (address.starts_with("file:")) flags |= SQLITE_OPEN_URI;
  sqlite3* connection = nullptr;
  const int result = sqlite3_open_v2(address.c_str(), &connection, flags, nullptr);
  connection_.reset(connection);  // SQLite gives one back after a failure too
  if (!connection) throw std::bad_alloc();
  if (result != SQLITE_OK) Fail();
  sqlite3_progress_handler(
      connection, kStepsBetweenChecks,
      [](void* self) { return static_cast<int>(static_cast<Database*>(self)->MustStop()); }, this);
  sqlite3_busy_handler(
      connection,
      [](void* self, int attempts) {
        auto& database = *static_cast<Database*>(self);
        database.isBlockedHere_ = database.WaitsForThisProcess();
        const bool mayWait = database.running_ && !database.isBlockedHere_;
        if (!mayWait || database.MustStop()) return 0;
        std::this_thread::sleep_for(std::chrono::milliseconds(std::min(attempts + 1, 25)));
        return 1;
      },
      this);
  // SQLite names the view behind each column that a statement reads nowhere else.
  sqlite3_set_authorizer(
      connection,
      [](void* self, int action, const char*, const char*, const char*, const char* view) {
        if (action == SQLITE_READ && view) static_cast<Database*>(self)->viewRead_ = true;
        return SQLITE_OK;
      },
      this);
  file_ = sqlite3_db_filename(connection, "main");
  const std::lock_guard lock(AllOpen().mutex);
  AllOpen().databases.push_back(this);
}

Database::~Database() {
  const std::lock_guard lock(AllOpen().mutex);
  std::erase(AllOpen().databases, this);
}

bool Database::WaitsForThisProcess() const {
  if (file_.empty()) return false;
  // Readers are in the way only of a transaction that is written to the file.
  const bool writes = sqlite3_txn_state(Get(), "main") == SQLITE_TXN_WRITE;
  const int least = writes ? SQLITE_TXN_READ : SQLITE_TXN_WRITE;
  const std::lock_guard lock(AllOpen().mutex);
  return std::ranges::any_of(AllOpen().databases, [&](const Database* other) {
    return other != this && other->lock_ >= least && other->file_ == file_;
  });
}

bool Database::MustStop() {
  if (!running_) return false;
  if (running_->cancelled) return true;
  const std::chrono::milliseconds limit = running_->time;
  if (limit.count() <= 0) return false;
  const auto now = std::chrono::steady_clock::now();
  if (!deadline_) deadline_ = now + limit;  // only slow steps ever read the clock
  return now >= *deadline_;
}

template <class Call>
int Database::CallWithin(const Limits& limits, Call call) {
  CheckCancelled(limits);
  running_ = &limits;
  isBlockedHere_ = false;
  deadline_.reset();
  const int result = call();
  running_ = nullptr;
  if (result != SQLITE_ROW) NoteLock();
  if (result == SQLITE_OK || result == SQLITE_ROW || result == SQLITE_DONE) return result;
  if (result == SQLITE_INTERRUPT)
    throw Interrupted(limits.cancelled ? kCancelled : "Timeout expired.");
  Fail();
}

bool Database::Step(sqlite3_stmt* statement, const Limits& limits) {
  return CallWithin(limits, [&] { return sqlite3_step(statement); }) == SQLITE_ROW;
}

Compiled Database::Compile(const char* text, const Limits& limits, const char** rest) {
  sqlite3_stmt* compiled = nullptr;
  CallWithin(limits, [&] { return sqlite3_prepare_v2(Get(), text, -1, &compiled, rest); });
  return Compiled(compiled);
}

void Database::NoteLock() {
  // A transaction that has written keeps its lock until it ends.
  const bool keepsLock = lock_ == SQLITE_TXN_WRITE && InTransaction();
  if (!keepsLock) lock_ = sqlite3_txn_state(Get(), "main");
}

bool Database::CompilesToNothing(const char* text, const Limits& limits) {
  try {
    return !Compile(text, limits);
  } catch (const Interrupted&) {
    throw;
  } catch (const Exception&) {
    return false;
  }
}

void Database::RunTransaction(const char* sql, const Limits& limits) {
  Compiled& kept = transactionStatements_[sql];
  Compiled statement = std::move(kept);  // after a failure it ends, lest it count as running
  if (!statement) statement = Compile(sql, limits);
  Step(statement.get(), limits);
  sqlite3_reset(statement.get());
  kept = std::move(statement);
}

void Database::Fail() const {
  // The failure may have ended the transaction that waited.
  if (sqlite3_errcode(Get()) == SQLITE_BUSY && (isBlockedHere_ || WaitsForThisProcess()))
    throw Exception(
        "Another connection of this program has locked the database: end its transaction with "
        "commit() or rollback().");
  throw Exception(sqlite3_errmsg(Get()));
}

Statement::Statement(std::shared_ptr<Database> database, const std::string& sql,
                     const Limits& limits)
    : database_(std::move(database)) {
  RefuseZeroCharacter(sql);
  const char* rest = nullptr;
  database_->TakeViewRead();
  std::string replaced;
  std::vector<std::string> names;
  const bool hasMany = std::ranges::count(sql, ':') > kManyParameters;
  if (hasMany || sql.find(":\"") != std::string::npos)
    replaced = ReplaceParameters(sql, hasMany, names);
  const std::string& known = replaced.empty() ? sql : replaced;
  statement_ = database_->Compile(known.c_str(), limits, &rest);
  if (!statement_) throw Exception("The command text holds no statement.");
  readsView_ = database_->TakeViewRead();
  // What follows may be blanks and comments, which compile to nothing.
  if (!database_->CompilesToNothing(rest, limits))
    throw Exception("Only one statement can run at a time.");
  changesRows_ = !ReadOnly() && IsRowChange(sql);
  auto nameless = names.begin();
  for (int number = 1; number <= sqlite3_bind_parameter_count(Get()); ++number) {
    const char* name = sqlite3_bind_parameter_name(Get(), number);
    parameters_.emplace_back(name ? name + 1 : nameless != names.end() ? *nameless++ : "?");
  }
}

const std::vector<ColumnInfo>& Statement::Columns(const Limits& limits) {
  const int recompiled = sqlite3_stmt_status(Get(), SQLITE_STMTSTATUS_REPREPARE, 0);
  if (std::exchange(describedAfter_, recompiled) != recompiled) {
    readsView_ |= database_->TakeViewRead();  // a view may stand where there was a table
    columns_ = DescribeColumns(*this, limits);
  }
  return columns_;
}

void Statement::Bind(int number, const Cell& value) {
  // Without columns, the first step is the last one. Else SQLite needs a copy.
  const auto lifetime = ColumnCount() == 0 ? SQLITE_STATIC : SQLITE_TRANSIENT;
  const auto bind = [&](const auto& held) {
    using Held = std::decay_t<decltype(held)>;
    if constexpr (std::is_same_v<Held, std::monostate>) {
      return sqlite3_bind_null(Get(), number);
    } else if constexpr (std::is_same_v<Held, std::int64_t>) {
      return sqlite3_bind_int64(Get(), number, held);
    } else if constexpr (std::is_same_v<Held, double>) {
      return sqlite3_bind_double(Get(), number, held);
    } else if constexpr (std::is_same_v<Held, std::string_view>) {
      // A null pointer would make an empty text NULL.
      return sqlite3_bind_text64(Get(), number, held.data() ? held.data() : "", held.size(),
                                 lifetime, SQLITE_UTF8);
    } else {
      return held.empty() ? sqlite3_bind_zeroblob(Get(), number, 0)
                          : sqlite3_bind_blob64(Get(), number, held.data(), held.size(), lifetime);
    }
  };
  if (std::visit(bind, value) != SQLITE_OK) database_->Fail();
}

std::span<const Cell> Statement::Next(const Limits& limits) {
  if (!database_->Step(Get(), limits)) return {};
  // A changed table may have given a "SELECT *" other columns than it was compiled with.
  row_.resize(static_cast<std::size_t>(sqlite3_data_count(Get())));
  for (std::size_t i = 0; i < row_.size(); ++i) ReadCell(static_cast<int>(i), row_[i]);
  return row_;
}

void Statement::ReadCell(int column, Cell& cell) const {
  // SQLite guards this value from other threads only by the lock that the database goes without.
  sqlite3_value* value = sqlite3_column_value(Get(), column);
  const auto size = [value] { return static_cast<std::size_t>(sqlite3_value_bytes(value)); };
  switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER:
      cell = std::int64_t{sqlite3_value_int64(value)};
      break;
    case SQLITE_FLOAT:
      cell = sqlite3_value_double(value);
      break;
    case SQLITE_TEXT: {
      const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
      if (!text) throw std::bad_alloc();
      cell = std::string_view(text, size());
      break;
    }
    case SQLITE_BLOB: {
      const auto* bytes = static_cast<const std::uint8_t*>(sqlite3_value_blob(value));
      cell = std::span(bytes, size());
      break;
    }
    default:
      cell = {};
  }
}

}  // namespace vornask::local_engine
