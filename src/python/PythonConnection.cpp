/*
 * Manages one database connection behind the Python module, from the connection string to the
 * return to a pool. Open applies the string's options, then may swap the new connection for a
 * pooled one, and sets up the type mapping rules. Transactions and mapping changes move counters
 * and discard kept prepared statements that may no longer fit. Close undoes all this in order and
 * reports the first failure at the end.
 */
#include "python/PythonConnection.h"

#include <algorithm>
#include <utility>

#include "dataaccess/QXConnectionPool.h"
#include "dataaccess/QXTransaction.h"
#include "python/FirstError.h"
#include "python/PythonCursor.h"
#include "python/PythonModule.h"
#include "typemap/MapRules.h"

namespace vornask {

void TPythonConnection::Open(std::string_view connectionString) {
  // Has to exist before the string is read, because SetOption hands options it doesn't know to the
  // connection.
  connection_ = CreateConnection();
  connectStringBuilder_ = CreateConnectionStringBuilder(
      [this](TOption code) { return GetOption(code); },
      [this](TOption code, const TVariant& value) { SetOption(code, value); });
  connectStringBuilder_->SetConnectionString(connectionString);
  // Only after the string is applied, which can set the pool's number or disable pooling.
  pooled_ = TakeFromPool();
  connection_->Connect({});
  RebuildMapRules();
}

// True when the pool had an open connection. Without one, ours belongs to the pool from now on.
bool TPythonConnection::TakeFromPool() {
  TPythonConnectionPooling& pooling = CurrentModule().GetConnectionPooling();
  if (!pooling.Enabled || disablePooling_) return false;
  const TPythonConnectionPool& pool = pooling.Pools[poolId_];
  TQXConnectionParameters parameters;
  parameters.PoolId = poolId_;
  parameters.ConnectionString = connectStringBuilder_->GetConnectionString();
  parameters.MinPoolSize = pool.MinSize;
  parameters.MaxPoolSize = pool.MaxSize;
  parameters.ConnectionLifeTime = pool.Lifetime;
  parameters.Validate = pool.Validate;
  connection_ = CurrentModule().GetPoolManager().GetConnection(parameters, std::move(connection_));
  return connection_->GetConnected();
}

void TPythonConnection::Close() {
  // Each cursor's Close has to take it out of cursors_, even when it fails, or the loop would not
  // end.
  TFirstError errors;
  while (!cursors_.empty()) errors.Try([&] { cursors_.back()->Close(); });
  keptStatements_.clear();
  if (connection_) {
    // Without a transaction Rollback does nothing and counts as clean. After a failed one the
    // connection is disconnected, so the pool doesn't get it in an unknown state. A failure while
    // closing cursors doesn't count here.
    const bool clean = errors.Try([&] { Rollback(); });
    if (clean && connection_->HasPool())
      errors.Try([&] { TQXConnection::ReturnToPool(std::move(connection_)); });
    else
      errors.Try([&] { connection_->Disconnect(); });
  }
  // Runs after failures too, so a second Close finds nothing to do.
  connection_.reset();
  errors.Rethrow();
}

std::string TPythonConnection::HideSecrets(std::string_view connectionString) const {
  std::string result;
  bool hidden = false;
  for (const auto& [name, value] :
       TConnectionStringBuilder::ParseConnectionString(connectionString)) {
    // Null for an unknown name, whose value is then shown as it is.
    const TConnectionStringParam* param = connectStringBuilder_->FindParamByName(name);
    const bool secret = param && param->IsSecret;
    TConnectionStringBuilder::AppendNameValue(result, name, secret ? "***" : value);
    hidden |= secret;
  }
  // With nothing to hide, the caller's own spelling is returned, not the rebuilt string.
  return hidden ? result : std::string(connectionString);
}

constexpr TOptionField<TPythonConnection> TPythonConnection::kOptions[] = {
    {prAutocommit, &TPythonConnection::autocommit_},
    {prDisablePooling, &TPythonConnection::disablePooling_},
    {prPoolId, &TPythonConnection::poolId_},
};

TVariant TPythonConnection::GetOption(TOption code) const {
  TVariant value;
  return GetOptionField(kOptions, *this, code, value) ? value : connection_->GetProp(code);
}

void TPythonConnection::SetOption(TOption code, const TVariant& value) {
  if (code == prAutocommit) return SetAutocommit(value.ToBool());  // which may have to commit
  if (!SetOptionField(kOptions, *this, code, value)) connection_->SetProp(code, value);
}

void TPythonConnection::SetAutocommit(bool value) {
  // Before the flag changes: if the commit throws, autocommit stays off.
  if (value && !autocommit_) Commit();
  autocommit_ = value;
}

bool TPythonConnection::InTransaction() {
  return connection_->GetInternalTransaction().GetInTransaction();
}

void TPythonConnection::Commit() {
  if (!InTransaction()) return;
  ++commandAge_;
  connection_->GetInternalTransaction().Commit();
}

void TPythonConnection::Rollback() {
  if (!InTransaction()) return;
  ++commandAge_;
  // Different ages mean that statements were outdated during the transaction. Begun at age 5 and
  // now at 6, the rollback moves it to 7, so those prepared since are dropped as well.
  if (statementAge_ != ageAtTransaction_) OutdateStatements();  // altered tables come back
  connection_->GetInternalTransaction().Rollback();
}

// True only when this call started the transaction.
bool TPythonConnection::BeginOwnTransaction() {
  if (autocommit_ || InTransaction()) return false;
  ++commandAge_;
  ageAtTransaction_ = statementAge_;
  connection_->GetInternalTransaction().StartTransaction();
  return true;
}

void TPythonConnection::OutdateStatements() {
  // Clearing the list doesn't reach a statement that TakeStatement has handed out; the age moves
  // on for those.
  ++statementAge_;
  keptStatements_.clear();
}

void TPythonConnection::KeepStatement(std::unique_ptr<TPythonStatement> statement) {
  constexpr std::size_t kMostStatements = 64;
  // At 64 the one kept longest makes room.
  if (keptStatements_.size() == kMostStatements) keptStatements_.erase(keptStatements_.begin());
  keptStatements_.push_back(std::move(statement));
}

std::unique_ptr<TPythonStatement> TPythonConnection::TakeStatement(std::string_view sql) {
  const auto found = std::ranges::find(
      keptStatements_, sql, [](const auto& kept) -> std::string_view { return kept->SQL; });
  if (found == keptStatements_.end()) return nullptr;
  auto statement = std::move(*found);
  // The moved-from entry is null, and the next search would dereference it.
  keptStatements_.erase(found);
  return statement;
}

void TPythonConnection::RebuildMapRules() {
  OutdateStatements();
  TQXMapRules& rules = connection_->GetMapRules();
  rules.Clear();
  AddMapRules(rules);
  // Marks how many rules at the end of the list are the provider's; AddTypeCast relies on it.
  providerRuleCount_ = rules.Count();
}

void TPythonConnection::AddTypeCast(TQXMapRule rule) {
  OutdateStatements();
  TQXMapRules& rules = connection_->GetMapRules();
  rules.AddRule(std::move(rule));
  // Puts the new cast behind earlier casts but ahead of the provider's rules. With 4 of those and
  // 2 casts, the new rule moves from index 6 to 2.
  rules.Move(rules.Count() - 1, rules.Count() - 1 - providerRuleCount_);
}

void TPythonConnection::ClearTypeCast() { RebuildMapRules(); }

}  // namespace vornask
