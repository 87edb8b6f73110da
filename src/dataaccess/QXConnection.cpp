/*
 * Holds the part of a connection that doesn't depend on the provider. Options travel by code
 * through VisitOption, which pairs a code with a field; SetProp and GetProp fall back to
 * providerParams_ for codes without one, and Assign copies through both. The transaction, mapping
 * rules and SQL dialect come from the provider's factories when first asked for. ExecuteSQL and
 * OpenSQL borrow a command or record set from a one-place store under idleLock_ and put it back
 * when done, unless there are rows for the caller.
 */
#include "dataaccess/QXConnection.h"

#include <type_traits>
#include <utility>

#include "dataaccess/QXCommand.h"
#include "dataaccess/QXConnectionPool.h"
#include "dataaccess/QXRecordSet.h"
#include "dataaccess/QXTransaction.h"
#include "dataaccess/SQLInfo.h"
#include "foundation/Exceptions.h"
#include "typemap/MapRules.h"

namespace vornask {

namespace {

// Numbers below 32 bits, and enumerations, take the low byte.
template <class Field>
void Store(Field& field, const TVariant& value) {
  if constexpr (std::is_same_v<Field, std::string>) {
    field = value.ToText();
  } else if constexpr (std::is_same_v<Field, bool>) {
    field = value.ToBool();
  } else if constexpr (std::is_same_v<Field, std::int32_t>) {
    field = value.ToInt32();
  } else {
    // Just the low eight bits survive before the cast, so 257 is stored as 1.
    field = static_cast<Field>(static_cast<std::uint8_t>(value.ToInt64()));
  }
}

template <class Field>
TVariant Load(const Field& field) {
  if constexpr (std::is_same_v<Field, std::string> || std::is_same_v<Field, bool>) {
    return field;
  } else {
    // Enumerations and small integers widen to 32 bits, which Store accepts again, so a value from
    // GetProp can go straight to SetProp.
    return static_cast<std::int32_t>(field);
  }
}

// The others ignore them.
bool IsOfSomeProviders(TOption code) { return code == prConnectionTimeout || code == prPort; }

}  // namespace

// Defined here, where the types that the header only declares are complete, because the unique_ptr
// members need that to destroy them.
TQXConnection::TQXConnection() = default;
// Destroying a lent connection destroys its TPoolLease too, which frees its place in the pool.
TQXConnection::~TQXConnection() = default;

// The pool measures ConnectionLifeTime from this moment. The flag is set again because a failed
// check on an earlier session may have cleared it.
void TQXConnection::Connect(std::string_view) {
  connectTime_ = std::chrono::steady_clock::now();
  isValid_ = true;
}

// Connection is deduced as const or not, so one switch serves both reading and writing. A new
// field needs its case here, or SetProp and GetProp take its code for one of the provider's.
template <class Connection, class Visitor>
bool TQXConnection::VisitOption(Connection& c, TOption code, Visitor visit) {
  // clang-format off
  switch (code) {
    case prUsername: visit(c.username_); break;
    case prPassword: visit(c.password_); break;
    case prServer: visit(c.server_); break;
    case prDatabase: visit(c.database_); break;
    case prConvertEOL: visit(c.convertEOL_); break;
    case prIsolationLevel: visit(c.isolationLevel_); break;
    case prEnableBCD: visit(c.enableBCD_); break;
    case prEnableFmtBCD: visit(c.enableFmtBCD_); break;
    case prDefaultSortType: visit(c.defaultSortType_); break;
    case prTimeKind: visit(c.timeKind_); break;

    case prHttpEnabled: visit(c.httpOptions_.Enabled); break;
    case prHttpUrl: visit(c.httpOptions_.Url); break;
    case prHttpUsername: visit(c.httpOptions_.Username); break;
    case prHttpPassword: visit(c.httpOptions_.Password); break;
    case prHttpTrustServerCertificate: visit(c.httpOptions_.TrustServerCertificate); break;

    case prProxyHostname: visit(c.proxyOptions_.Hostname); break;
    case prProxyPort: visit(c.proxyOptions_.Port); break;
    case prProxyUsername: visit(c.proxyOptions_.Username); break;
    case prProxyPassword: visit(c.proxyOptions_.Password); break;
    case prProxySocksVersion: visit(c.proxyOptions_.SocksVersion); break;
    case prProxyResolveDNS: visit(c.proxyOptions_.ResolveDNS); break;

    case prSSLEnabled: visit(c.sslOptions_.Enabled); break;
    case prSSLCA: visit(c.sslOptions_.CA); break;
    case prSSLCert: visit(c.sslOptions_.Cert); break;
    case prSSLKey: visit(c.sslOptions_.Key); break;
    case prSSLCipher: visit(c.sslOptions_.Cipher); break;
    case prSSLIgnoreServerCertificateValidity:
      visit(c.sslOptions_.IgnoreServerCertificateValidity); break;
    case prSSLIgnoreServerCertificateConstraints:
      visit(c.sslOptions_.IgnoreServerCertificateConstraints); break;
    case prSSLTrustServerCertificate: visit(c.sslOptions_.TrustServerCertificate); break;
    case prSSLIgnoreServerCertificateInsecurity:
      visit(c.sslOptions_.IgnoreServerCertificateInsecurity); break;

    case prSSHEnabled: visit(c.sshOptions_.Enabled); break;
    case prSSHHostname: visit(c.sshOptions_.Hostname); break;
    case prSSHPort: visit(c.sshOptions_.Port); break;
    case prSSHUsername: visit(c.sshOptions_.Username); break;
    case prSSHPassword: visit(c.sshOptions_.Password); break;
    case prSSHClientKey: visit(c.sshOptions_.ClientKey); break;
    case prSSHServerKey: visit(c.sshOptions_.ServerKey); break;
    case prSSHPath: visit(c.sshOptions_.Path); break;
    case prSSHClientKeyPassword: visit(c.sshOptions_.ClientKeyPassword); break;
    default: return false;
  }
  // clang-format on
  return true;
}

void TQXConnection::SetProp(TOption code, const TVariant& value) {
  // The provider's table is asked only when no field matched. A timeout or port that it doesn't
  // know is accepted without being stored; any other code fails the assertion.
  const bool known = VisitOption(*this, code, [&](auto& field) { Store(field, value); }) ||
                     providerParams_.Set(code, value) || IsOfSomeProviders(code);
  Assert(known, std::to_string(code));
}

TVariant TQXConnection::GetProp(TOption code) const {
  TVariant value;
  if (VisitOption(*this, code, [&](const auto& field) { value = Load(field); })) return value;
  if (const TVariant* found = providerParams_.Find(code)) return *found;
  // A timeout or port that this provider lacks reads as 0, in step with SetProp, which ignores it.
  Assert(IsOfSomeProviders(code), std::to_string(code));
  return 0;
}

void TQXConnection::Assign(const TQXConnection& source) {
  // The empty visitor only tests whether a code has a field, so gaps in the range are skipped.
  // Values pass through the virtual GetProp and SetProp, so a provider's overrides take part.
  for (TOption code = prUsername; code <= prTimeKind; ++code)
    if (VisitOption(*this, code, [](const auto&) {})) SetProp(code, source.GetProp(code));
  // A parameter is copied only if this connection's own table has its code too, which lets
  // connections of different providers be assigned.
  for (const auto& [param, _] : source.providerParams_.GetEntries())
    if (providerParams_.Find(param->Code)) SetProp(param->Code, source.GetProp(param->Code));
  OnError = source.OnError;
}

TQXTransaction& TQXConnection::GetInternalTransaction() {
  if (!internalTransaction_) {
    internalTransaction_ = CreateTransaction();
    internalTransaction_->AddConnection(*this);
  }
  return *internalTransaction_;
}

TQXMapRules& TQXConnection::GetMapRules() {
  if (!mapRules_) mapRules_ = CreateMapRules();
  return *mapRules_;
}

TSQLInfo& TQXConnection::GetSQLInfo() {
  if (!sqlInfo_) sqlInfo_ = CreateSQLInfo();
  return *sqlInfo_;
}

void TQXConnection::ReturnToPool(std::unique_ptr<TQXConnection> connection) {
  Assert(connection && connection->HasPool(), "The connection belongs to no pool");
  // A copy of the pointer, since PutConnection takes the lease out of the connection and destroys
  // it; the pool has to outlive its own method.
  const std::shared_ptr<TQXConnectionPool> pool = connection->poolLease_->Pool();
  // The hooks belong to the borrower who set them, and the next one must not trigger them.
  connection->OnError = nullptr;
  connection->OnConnectionLost = connection->OnReconnected = nullptr;
  pool->PutConnection(std::move(connection));
}

// ---- Statements without parameters

std::unique_ptr<TQXCommand> TQXConnection::GetSQLCommand() {
  {
    const std::lock_guard lock(idleLock_);
    // The move empties the slot, so a second caller in the meantime makes its own command below,
    // outside the lock.
    if (idleSQLCommand_) return std::move(idleSQLCommand_);
  }
  std::unique_ptr<TQXCommand> command = CreateCommand();
  command->SetConnection(this);
  return command;
}

void TQXConnection::ReleaseSQLCommand(std::unique_ptr<TQXCommand> command) {
  if (!command) return;
  command->Unprepare();  // unread rows would keep their table locked
  const std::lock_guard lock(idleLock_);
  // With two commands in use, the first to come back is kept and the second is destroyed on
  // return.
  if (!idleSQLCommand_) idleSQLCommand_ = std::move(command);
}

std::unique_ptr<TQXRecordSet> TQXConnection::GetSQLRecordSet() {
  {
    const std::lock_guard lock(idleLock_);
    if (idleSQLRecordSet_) return std::move(idleSQLRecordSet_);
  }
  std::unique_ptr<TQXRecordSet> records = CreateRecordSet();
  records->SetConnection(this);
  records->SetProp(prInlineLongValues, false);
  records->SetProp(prFetchAllOnExecute, true);
  return records;
}

void TQXConnection::ReleaseSQLRecordSet(std::unique_ptr<TQXRecordSet> recordSet) {
  if (!recordSet) return;
  // Done before the slot is filled, so that the next caller doesn't receive a record set with open
  // rows.
  recordSet->Close();
  recordSet->Unprepare();
  const std::lock_guard lock(idleLock_);
  if (!idleSQLRecordSet_) idleSQLRecordSet_ = std::move(recordSet);
}

void TQXConnection::ExecuteSQL(std::string_view text) {
  // If Execute throws, the command isn't put back but destroyed with this variable.
  std::unique_ptr<TQXCommand> command = GetSQLCommand();
  command->SetSQL(text);
  command->Execute();
  ReleaseSQLCommand(std::move(command));
}

std::unique_ptr<TQXRecordSet> TQXConnection::OpenSQL(std::string_view text) {
  std::unique_ptr<TQXRecordSet> records = GetSQLRecordSet();
  records->SetSQL(text);
  records->Open();
  // With rows, the record set is the caller's, who may hand it to ReleaseSQLRecordSet later.
  // Without, it returns to the slot at once.
  if (records->GetRecordCount() > 0) return records;
  ReleaseSQLRecordSet(std::move(records));
  return nullptr;
}

}  // namespace vornask
