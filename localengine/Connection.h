// Connections, their transactions, and the factory that makes connections.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "ConnectionString.h"
#include "DataReader.h"
#include "Database.h"
#include "Registry.h"

namespace vornask::local_engine {

class Command;
class Transaction;

// A connection to one SQLite database, the "Server" of its connection string.
class Connection : public std::enable_shared_from_this<Connection> {
 public:
  explicit Connection(char decimalSeparator) : decimalSeparator_(decimalSeparator) {}
  ~Connection();
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  const std::shared_ptr<Database>& GetDatabase() const;  // a failure while closed
  const Limits& GetLimits() const { return limits_; }
  char DecimalSeparator() const { return decimalSeparator_; }
  // A reader with rows ends with its connection, so that no lock outlives it.
  void CloseWithConnection(const std::shared_ptr<DataReader>& reader);
  // To call before each statement. A transaction that writes waits for the disk, mostly for the
  // journal file that comes and goes with it: the file stays from the first of them on. But it
  // slows every reader down, so that it goes after many reads, and when the connection ends.
  void TendJournal(bool reads);

  // To call before each statement that writes: some failures end the whole transaction, after which
  // SQLite would commit each statement by itself.
  void RequireTransaction() const;

  // Compiled statements that commands leave behind, each for the next command with its text.
  void KeepStatement(std::string sql, std::shared_ptr<Statement> statement);
  std::shared_ptr<Statement> TakeStatement(std::string_view sql);  // null: there is none
  // Tables may be others from now on.
  void DropStatements() {
    statements_.clear();
    ++tablesAge_;
  }
  int GetTablesAge() const { return tablesAge_; }

  static Status ReleaseConnection(Handle handle) {
    return Registry::Get().Release<Connection>(handle);
  }
  const std::string& GetConnectionString() const { return connectionString_; }
  void SetConnectionString(std::string text);
  std::int32_t GetConnectionTimeout() const { return settings_.timeout; }
  std::string_view GetConnectionDatabase() const { return "main"; }
  std::int32_t GetConnectionState() const { return database_ ? 1 : 0; }  // open or closed
  void OpenConnection();
  void PingConnection() const;
  void CloseConnection();
  void ChangeConnectionDatabase(const std::string& name) const;
  std::shared_ptr<Transaction> BeginTransaction();
  std::shared_ptr<Transaction> BeginTransaction2(std::int32_t isolationLevel);
  std::shared_ptr<Command> CreateConnectionCommand();
  std::shared_ptr<DataTable> GetConnectionSchema() const;  // the list of collections
  std::shared_ptr<DataTable> GetConnectionSchema2(const std::string& collection) const;
  std::shared_ptr<DataTable> GetConnectionSchema3(const std::string& collection,
                                                  const std::uint8_t* restrictions) const;
  bool IsSchemaPattern(const std::string& text) const {
    return text.find_first_of("%_") != std::string::npos;
  }
  void SetLogFileName(const std::string& name) const;
  // SQLite knows at once when a table changes: there is nothing to keep or to expire.
  void SetMetadataCacheLifeTime(std::int32_t) const {}

 private:
  void KeepJournal();

  struct KeptStatement {
    std::string sql;
    std::shared_ptr<Statement> statement;
  };

  const char decimalSeparator_;
  std::string connectionString_;
  ConnectionSettings settings_;
  Limits limits_;                           // of what runs outside a command
  std::shared_ptr<Database> database_;      // null while closed
  std::weak_ptr<Transaction> transaction_;  // the latest
  std::vector<std::weak_ptr<DataReader>> readers_;
  std::vector<KeptStatement> statements_;  // the latest last
  int tablesAge_ = 0;
  std::optional<bool> keepsJournal_;  // nothing before a statement that writes
  int readsSinceWrite_ = 0;
};

// Rolled back when it is released before its end.
class Transaction {
 public:
  Transaction(std::shared_ptr<Connection> connection, std::int32_t isolationLevel);
  ~Transaction();
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;

  static Status ReleaseTransaction(Handle handle) {
    return Registry::Get().Release<Transaction>(handle);
  }
  std::shared_ptr<Connection> GetTransactionConnection() const { return connection_; }
  std::int32_t GetTransactionIsolationLevel() const { return isolationLevel_; }
  void CommitTransaction();  // after a failure it can still be rolled back
  void RollbackTransaction();
  void RequireIntact() const;  // fails if a failure has ended it unasked

 private:
  void RequireActive() const;

  std::shared_ptr<Connection> connection_;
  std::shared_ptr<Database> database_;  // the one it began on, null once ended
  std::int32_t isolationLevel_;
};

class Factory {
 public:
  static Status ReleaseFactory(Handle handle) { return Registry::Get().Release<Factory>(handle); }
  std::shared_ptr<Connection> CreateConnection() const {
    return std::make_shared<Connection>(decimalSeparator_);
  }
  std::shared_ptr<Connection> CreateConnection2(std::int32_t index) const;
  void SetDecimalSeparator(char16_t separator);  // of the connections made from now on

 private:
  std::atomic<char> decimalSeparator_{'.'};
};

}  // namespace vornask::local_engine
