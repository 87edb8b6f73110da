// One statement with its parameters, run as often as the host likes.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "Connection.h"
#include "DataReader.h"
#include "Database.h"
#include "Parameter.h"
#include "Registry.h"

namespace vornask::local_engine {

class Command {
 public:
  explicit Command(std::shared_ptr<Connection> connection) : connection_(std::move(connection)) {}
  ~Command();
  Command(const Command&) = delete;
  Command& operator=(const Command&) = delete;

  static Status ReleaseCommand(Handle handle) { return Registry::Get().Release<Command>(handle); }
  const std::string& GetCommandText() const { return text_; }
  void SetCommandText(std::string text);
  std::int32_t GetCommandTimeout() const { return timeout_; }
  void SetCommandTimeout(std::int32_t seconds);  // 0: no limit
  std::int32_t GetCommandType() const { return type_; }
  void SetCommandType(std::int32_t type);
  std::shared_ptr<Connection> GetCommandConnection() const { return connection_; }
  void SetCommandConnection(std::shared_ptr<Connection> connection);
  // A command always runs in its connection's transaction; this only remembers which one was named.
  std::shared_ptr<Transaction> GetCommandTransaction() const { return transaction_; }
  void SetCommandTransaction(std::shared_ptr<Transaction> transaction);
  std::shared_ptr<ParameterCollection> GetCommandParameters() const { return parameters_; }

  std::int32_t ExecuteCommandNonQuery();  // rows affected
  std::string ExecuteCommandScalar();     // the first value of the first row
  std::shared_ptr<DataReader> ExecuteCommandReader() { return ExecuteCommandReader2(0); }
  std::shared_ptr<DataReader> ExecuteCommandReader2(std::int32_t behavior);
  void PrepareCommand();
  void CancelCommand() { limits_->cancelled = true; }  // from any thread
  std::shared_ptr<Parameter> CreateCommandParameter() const;

 private:
  std::shared_ptr<Statement> Compile();
  void BindParameters(Statement& statement) const;

  std::shared_ptr<Connection> connection_;
  std::shared_ptr<Transaction> transaction_;
  std::string text_;
  std::int32_t type_ = 1;
  std::int32_t timeout_ = 30;  // seconds
  const std::shared_ptr<Limits> limits_ = std::make_shared<Limits>(std::chrono::seconds(timeout_));
  const std::shared_ptr<ParameterCollection> parameters_ = std::make_shared<ParameterCollection>();
  std::shared_ptr<Statement> statement_;  // kept for the next execution
  int tablesAge_ = -1;                    // at which it may be left to the next command
};

}  // namespace vornask::local_engine
