// The parts of SQLite's C interface that the engine uses, each owned by an object: an open database
// and a compiled statement. Every failure is an exception with SQLite's own text. A database and
// its statements belong to one thread at a time.
#pragma once

#include <sqlite3.h>

#include <atomic>
#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ColumnInfo.h"
#include "Value.h"
#include "foundation/Exceptions.h"

namespace vornask::local_engine {

// How long one call into SQLite may take, and whether it shall end now. The one thing here that
// another thread may change while a statement runs.
struct Limits {
  explicit Limits(std::chrono::milliseconds limit = {}) : time(limit) {}

  std::atomic<std::chrono::milliseconds> time;  // 0: no limit
  std::atomic<bool> cancelled{false};
};

// A statement that its limits ended.
class Interrupted : public Exception {
 public:
  using Exception::Exception;
};

void CheckCancelled(const Limits& limits);

struct Finalize {
  void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
using Compiled = std::unique_ptr<sqlite3_stmt, Finalize>;

class Database {
 public:
  // A file name, ":memory:" or a "file:" address. A missing file is created.
  explicit Database(const std::string& address);
  ~Database();
  Database(const Database&) = delete;
  Database& operator=(const Database&) = delete;

  sqlite3* Get() const { return connection_.get(); }
  bool InTransaction() const { return sqlite3_get_autocommit(Get()) == 0; }

  // One step of a statement: true for a row, false at the end. While another process holds a lock,
  // it waits as long as the limits allow. For a transaction of this process it doesn't wait: the
  // host's threads may take turns, so that the one that could end it waits for this one.
  bool Step(sqlite3_stmt* statement, const Limits& limits);

  // Compiles the first statement of the text, which reads from the file what tables there are.
  // Null for blanks and comments; `rest` becomes what follows the statement.
  Compiled Compile(const char* text, const Limits& limits, const char** rest = nullptr);

  // Whether the text holds nothing but blanks and comments.
  bool CompilesToNothing(const char* text, const Limits& limits);

  // Runs BEGIN, COMMIT or ROLLBACK, which stays compiled for the next transaction.
  void RunTransaction(const char* sql, const Limits& limits);

  // Whether any statement that was compiled since the last call reads from a view.
  bool TakeViewRead() { return std::exchange(viewRead_, false); }

  // Throws SQLite's text for the last failed call.
  [[noreturn]] void Fail() const;

 private:
  struct Close {
    void operator()(sqlite3* connection) const { sqlite3_close_v2(connection); }
  };

  // The result of a call into SQLite that reads from the file. Only here does one wait for locks.
  template <class Call>
  int CallWithin(const Limits& limits, Call call);
  void NoteLock();  // after whatever may have locked the file, so that others of this process know
  bool MustStop();
  bool WaitsForThisProcess() const;

  std::unique_ptr<sqlite3, Close> connection_;
  std::map<std::string, Compiled> transactionStatements_;
  std::string file_;                        // empty for a database in memory
  std::atomic<int> lock_{SQLITE_TXN_NONE};  // of the open transaction
  bool isBlockedHere_ = false;              // by a transaction of this process, at the last call
  bool viewRead_ = false;
  const Limits* running_ = nullptr;  // of the call that runs now
  std::optional<std::chrono::steady_clock::time_point> deadline_;
};

class Statement {
 public:
  // Compiles the one statement that the text holds.
  Statement(std::shared_ptr<Database> database, const std::string& sql, const Limits& limits);

  const std::shared_ptr<Database>& GetDatabase() const { return database_; }
  sqlite3_stmt* Get() const { return statement_.get(); }

  const std::vector<std::string>& Parameters() const { return parameters_; }  // names, or "?"
  // Parameters count from 1. A text or bytes must live until the next Next().
  void Bind(int number, const Cell& value);
  void ClearBindings() { sqlite3_clear_bindings(Get()); }

  int ColumnCount() const { return sqlite3_column_count(Get()); }
  // What is known without the values. SQLite notices a changed table at the first Next().
  const std::vector<ColumnInfo>& Columns(const Limits& limits);
  bool ReadOnly() const { return sqlite3_stmt_readonly(Get()) != 0; }
  bool ReadsView() const { return readsView_; }
  bool ChangesRows() const { return changesRows_; }  // INSERT, UPDATE, DELETE or REPLACE

  // Whether a column has shown a value that its declared type doesn't hold.
  bool IsMixed() const { return isMixed_; }
  void SetMixed(bool mixed) { isMixed_ = mixed; }

  // The next row, or no cells at the end; then Reset() before it runs again. The cells live until
  // the next call.
  std::span<const Cell> Next(const Limits& limits);
  void Reset() { sqlite3_reset(Get()); }

 private:
  void ReadCell(int column, Cell& cell) const;

  std::shared_ptr<Database> database_;
  Compiled statement_;
  bool readsView_ = false;
  bool changesRows_;
  bool isMixed_ = false;
  std::vector<std::string> parameters_;
  std::vector<Cell> row_;
  std::vector<ColumnInfo> columns_;
  int describedAfter_ = -1;  // so many times had SQLite compiled the statement anew
};

}  // namespace vornask::local_engine
