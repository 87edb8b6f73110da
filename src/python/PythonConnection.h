// The working side of a Python "connection" object. It owns the provider's connection, reads the
// connection string into its options, and knows its open cursors, which it closes before itself.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/OptionFields.h"
#include "dataaccess/QXConnection.h"
#include "python/PythonConnectionStringBuilder.h"
#include "python/PythonDbObject.h"
#include "python/PythonStatement.h"

namespace vornask {

class TPythonCursor;

class TPythonConnection : public TPythonDbObject {
 public:
  // Applies the connection string and connects. Once for each object.
  void Open(std::string_view connectionString);
  bool IsConnected() const { return connection_ && connection_->GetConnected(); }

  // Closes the cursors, rolls back a pending transaction and disconnects, or gives the connection
  // back to its pool. All of that is tried, whatever fails on the way; the first failure is thrown.
  // Must have run before the destructor.
  void Close();

  // A connection string that may be shown: passwords and tokens in it are replaced by "***".
  std::string HideSecrets(std::string_view connectionString) const;

  TQXConnection& Connection() { return *connection_; }
  std::uint64_t GetId() const { return reinterpret_cast<std::uintptr_t>(connection_.get()); }
  bool GetPooled() const { return pooled_; }  // the provider's connection was open already
  std::int32_t GetPoolId() const { return poolId_; }

  // With autocommit off, a transaction stays open after a change until commit or rollback.
  bool GetAutocommit() const { return autocommit_; }
  void SetAutocommit(bool value);  // turning it on commits what is pending
  bool SupportsAutocommit() const { return connectStringBuilder_->SupportsAutocommit(); }

  // Without an active transaction, Commit and Rollback do nothing.
  bool InTransaction();
  void Commit();
  void Rollback();

  // The transaction that a statement needs when autocommit is off; false when it needs none, or one
  // is active already.
  bool BeginOwnTransaction();

  // Grows whenever statements that are prepared may no longer fit: with altered tables, which a
  // rollback brings back, and with type casts.
  std::uint64_t GetStatementAge() const { return statementAge_; }
  void OutdateStatements();
  // Grows with each start and end of a transaction, to which the engine may tie its commands. What
  // is known of a statement's columns still holds.
  std::uint64_t GetCommandAge() const { return commandAge_; }

  // Prepared statements that no cursor has any more, for the next one that runs the same text: most
  // programs make a cursor for each.
  void KeepStatement(std::unique_ptr<TPythonStatement> statement);
  std::unique_ptr<TPythonStatement> TakeStatement(std::string_view sql);  // null without one

  // The user's rules stand before the provider's, in the order in which they were added.
  void AddTypeCast(TQXMapRule rule) override;
  void ClearTypeCast() override;

  void AddCursor(TPythonCursor& cursor) { cursors_.push_back(&cursor); }
  void RemoveCursor(TPythonCursor& cursor) { std::erase(cursors_, &cursor); }

 protected:
  // What a provider's layer supplies.
  virtual std::unique_ptr<TQXConnection> CreateConnection() const = 0;
  virtual std::unique_ptr<TPythonConnectionStringBuilder> CreateConnectionStringBuilder(
      TConnectionStringBuilder::TGetPropProc getProp,
      TConnectionStringBuilder::TSetPropProc setProp) const = 0;
  virtual void AddMapRules(TQXMapRules& rules) const = 0;

 private:
  static const TOptionField<TPythonConnection> kOptions[];

  TVariant GetOption(TOption code) const;
  void SetOption(TOption code, const TVariant& value);
  void RebuildMapRules();
  bool TakeFromPool();

  std::unique_ptr<TQXConnection> connection_;
  std::unique_ptr<TPythonConnectionStringBuilder> connectStringBuilder_;
  std::vector<TPythonCursor*> cursors_;
  std::deque<std::unique_ptr<TPythonStatement>> keptStatements_;  // the last one stands last
  std::uint64_t statementAge_ = 0, commandAge_ = 0;
  std::uint64_t ageAtTransaction_ = 0;  // of the statements, when the last one began
  int providerRuleCount_ = 0;
  std::int32_t poolId_ = 0;
  bool disablePooling_ = false;
  bool pooled_ = false;
  bool autocommit_ = true;
};

}  // namespace vornask
