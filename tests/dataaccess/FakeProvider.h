// A provider without a database: it writes down what it is asked to do.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "dataaccess/QXCommand.h"
#include "dataaccess/QXConnection.h"
#include "dataaccess/QXMetaData.h"
#include "dataaccess/QXRecordSet.h"
#include "dataaccess/QXTransaction.h"
#include "dataaccess/SQLInfo.h"
#include "typemap/MapRules.h"

namespace vornask {

using TLog = std::string;

// Its entries end in a space, so a test can compare the whole log as one string, such as "start
// commit ". Savepoint names are left out of the log.
class TFakeTransaction : public TQXTransaction {
 public:
  explicit TFakeTransaction(TLog& log) : log_(log) {}

  // CheckInactive comes first, so a refused second start leaves no entry in the log. The ownership
  // flag set here is what lets End write its word later.
  void StartTransaction() override {
    CheckInactive();
    log_ += "start ";
    inTransaction_ = true;
    ownsNativeTransaction_ = true;
  }
  void Commit() override { End("commit "); }
  void Rollback() override { End("rollback "); }
  void Savepoint(std::string_view) override { log_ += "savepoint "; }
  void RollbackToSavepoint(std::string_view) override { log_ += "rollback-to-savepoint "; }

 private:
  // A transaction that took over another through AssignConnect is active without owning the native
  // transaction. Ending it then clears its own flag and logs nothing, because the commit belongs
  // to the owner.
  void End(const char* how) {
    CheckActive();
    if (ownsNativeTransaction_) log_ += how;
    inTransaction_ = false;
  }

  // Held by reference and shared with the commands and the connection, so the log must outlive
  // them all.
  TLog& log_;
};

class TFakeSQLInfo : public TSQLInfo {
  bool ReturningSupported() const override { return true; }
};

class TFakeCommand : public TQXCommand {
 public:
  explicit TFakeCommand(TLog& log) : log_(log) {}

  // Derived from the cursor state, so SetCursorState is enough to make a command count as
  // prepared.
  bool GetPrepared() const override { return state_ > TCursorState::csParsed; }
  void Execute() override {
    // Logs iterations and offset, so ExecuteBatch(10, 5) shows up as "execute 10@5 ". The entry is
    // written before OnExecute runs, so it remains even when the hook throws.
    log_ += "execute " + std::to_string(batchIters_) + "@" + std::to_string(batchOffset_) + " ";
    if (OnExecute) OnExecute();
  }
  TCursorState GetCursorState() const override { return state_; }
  void SetCursorState(TCursorState state) override { state_ = state; }

  using TQXCommand::ParseSQL;

  std::function<void()> OnExecute;
  bool Atomic = false;  // batches

 protected:
  std::unique_ptr<TSQLInfo> CreateSQLInfo() const override {
    return std::make_unique<TFakeSQLInfo>();
  }
  // One switch answers both questions: the batch asks for a transaction of its own when none is
  // active, and for a savepoint inside one that is.
  bool UseBatchTransaction() const override { return Atomic; }
  bool UseBatchSavepoint() const override { return Atomic; }

 private:
  TLog& log_;
  TCursorState state_ = TCursorState::csInactive;
};

class TFakeConnection : public TQXConnection {
 public:
  explicit TFakeConnection(TLog& log) : log_(log) {}
  // The call names its class because a virtual call in a destructor goes no further down than the
  // class being destroyed. A derived class with its own Disconnect must call it from its own
  // destructor.
  ~TFakeConnection() override { TFakeConnection::Disconnect(); }

  std::unique_ptr<TQXCommand> CreateCommand() override {
    return std::make_unique<TFakeCommand>(log_);
  }
  // Record sets, metadata and map rules are not provided, so a test on this connection must not
  // take a path that uses them.
  std::unique_ptr<TQXRecordSet> CreateRecordSet() override { return nullptr; }
  std::unique_ptr<TQXMetaData> CreateMetaData() const override { return nullptr; }

  void Connect(std::string_view text) override {
    connected_ = true;
    TQXConnection::Connect(text);
  }
  void Disconnect() override { connected_ = false; }
  void Ping() override {}
  bool CheckIsValid() override { return isValid_; }

 protected:
  std::unique_ptr<TQXTransaction> CreateTransaction() override {
    return std::make_unique<TFakeTransaction>(log_);
  }
  std::unique_ptr<TQXMapRules> CreateMapRules() override { return nullptr; }
  std::unique_ptr<TSQLInfo> CreateSQLInfo() override { return std::make_unique<TFakeSQLInfo>(); }

 private:
  TLog& log_;
};

}  // namespace vornask
