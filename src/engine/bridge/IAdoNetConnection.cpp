#include "engine/bridge/IAdoNetConnection.h"

#include "engine/bridge/EngineCall.h"

namespace vornask {

using Api = TAdoNetApi;

// ---- IAdoNetConnection

std::string IAdoNetConnection::GetConnectionString() {
  return Call<&Api::GetConnectionString>(*this);
}
void IAdoNetConnection::SetConnectionString(std::string_view value) {
  Call<&Api::SetConnectionString>(*this, value);
}
std::int32_t IAdoNetConnection::GetConnectionTimeout() {
  return Call<&Api::GetConnectionTimeout>(*this);
}
std::string IAdoNetConnection::GetConnectionDatabase() {
  return Call<&Api::GetConnectionDatabase>(*this);
}
TAdoNetConnectionState IAdoNetConnection::GetConnectionState() {
  return Call<&Api::GetConnectionState>(*this);
}
void IAdoNetConnection::OpenConnection() { Call<&Api::OpenConnection>(*this); }
void IAdoNetConnection::PingConnection() { Call<&Api::PingConnection>(*this); }
void IAdoNetConnection::CloseConnection() { Call<&Api::CloseConnection>(*this); }
void IAdoNetConnection::ChangeConnectionDatabase(std::string_view value) {
  Call<&Api::ChangeConnectionDatabase>(*this, value);
}
std::shared_ptr<IAdoNetTransaction> IAdoNetConnection::BeginTransaction() {
  return Call<&Api::BeginTransaction>(*this);
}
std::shared_ptr<IAdoNetTransaction> IAdoNetConnection::BeginTransaction2(
    TAdoNetIsolationLevel level) {
  return Call<&Api::BeginTransaction2>(*this, level);
}
std::shared_ptr<IAdoNetCommand> IAdoNetConnection::CreateConnectionCommand() {
  return Call<&Api::CreateConnectionCommand>(*this);
}
std::shared_ptr<IAdoNetDataTable> IAdoNetConnection::GetConnectionSchema() {
  return Call<&Api::GetConnectionSchema>(*this);
}
std::shared_ptr<IAdoNetDataTable> IAdoNetConnection::GetConnectionSchema2(
    std::string_view collectionName) {
  return Call<&Api::GetConnectionSchema2>(*this, collectionName);
}
std::shared_ptr<IAdoNetDataTable> IAdoNetConnection::GetConnectionSchema3(
    std::string_view collectionName, std::span<const std::string> restrictions) {
  return Call<&Api::GetConnectionSchema3>(*this, collectionName, restrictions);
}
bool IAdoNetConnection::IsSchemaPattern(std::string_view pattern) {
  return Call<&Api::IsSchemaPattern>(*this, pattern);
}
void IAdoNetConnection::SetLogFileName(std::string_view fileName) {
  Call<&Api::SetLogFileName>(*this, fileName);
}
void IAdoNetConnection::SetMetadataCacheLifeTime(std::int32_t lifeTime) {
  Call<&Api::SetMetadataCacheLifeTime>(*this, lifeTime);
}

// ---- IAdoNetTransaction

std::shared_ptr<IAdoNetConnection> IAdoNetTransaction::GetTransactionConnection() {
  return Call<&Api::GetTransactionConnection>(*this);
}
TAdoNetIsolationLevel IAdoNetTransaction::GetTransactionIsolationLevel() {
  return Call<&Api::GetTransactionIsolationLevel>(*this);
}
void IAdoNetTransaction::CommitTransaction() { Call<&Api::CommitTransaction>(*this); }
void IAdoNetTransaction::RollbackTransaction() { Call<&Api::RollbackTransaction>(*this); }

// ---- IAdoNetCommand

std::string IAdoNetCommand::GetCommandText() { return Call<&Api::GetCommandText>(*this); }
void IAdoNetCommand::SetCommandText(std::string_view value) {
  Call<&Api::SetCommandText>(*this, value);
}
std::int32_t IAdoNetCommand::GetCommandTimeout() { return Call<&Api::GetCommandTimeout>(*this); }
void IAdoNetCommand::SetCommandTimeout(std::int32_t value) {
  Call<&Api::SetCommandTimeout>(*this, value);
}
TAdoNetCommandType IAdoNetCommand::GetCommandType() { return Call<&Api::GetCommandType>(*this); }
void IAdoNetCommand::SetCommandType(TAdoNetCommandType value) {
  Call<&Api::SetCommandType>(*this, value);
}
std::shared_ptr<IAdoNetConnection> IAdoNetCommand::GetCommandConnection() {
  return Call<&Api::GetCommandConnection>(*this);
}
void IAdoNetCommand::SetCommandConnection(const IAdoNetConnection& connection) {
  Call<&Api::SetCommandConnection>(*this, connection);
}
std::shared_ptr<IAdoNetTransaction> IAdoNetCommand::GetCommandTransaction() {
  return Call<&Api::GetCommandTransaction>(*this);
}
void IAdoNetCommand::SetCommandTransaction(const IAdoNetTransaction& transaction) {
  Call<&Api::SetCommandTransaction>(*this, transaction);
}
std::shared_ptr<IAdoNetParameterCollection> IAdoNetCommand::GetCommandParameters() {
  return Call<&Api::GetCommandParameters>(*this);
}
std::int32_t IAdoNetCommand::ExecuteCommandNonQuery() {
  return Call<&Api::ExecuteCommandNonQuery>(*this);
}
std::shared_ptr<IAdoNetDataReader> IAdoNetCommand::ExecuteCommandReader() {
  return Call<&Api::ExecuteCommandReader>(*this);
}
std::shared_ptr<IAdoNetDataReader> IAdoNetCommand::ExecuteCommandReader2(
    TAdoNetCommandBehavior behavior) {
  return Call<&Api::ExecuteCommandReader2>(*this, behavior);
}
void IAdoNetCommand::PrepareCommand() { Call<&Api::PrepareCommand>(*this); }
void IAdoNetCommand::CancelCommand() { Call<&Api::CancelCommand>(*this); }
std::shared_ptr<IAdoNetParameter> IAdoNetCommand::CreateCommandParameter() {
  return Call<&Api::CreateCommandParameter>(*this);
}

// ---- IAdoNetProviderFactory

std::shared_ptr<IAdoNetConnection> IAdoNetProviderFactory::CreateConnection() {
  return Call<&Api::CreateConnection>(*this);
}
std::shared_ptr<IAdoNetConnection> IAdoNetProviderFactory::CreateConnection2(std::int32_t index) {
  return Call<&Api::CreateConnection2>(*this, index);
}
void IAdoNetProviderFactory::SetDecimalSeparator(char16_t value) {
  Call<&Api::SetDecimalSeparator>(*this, value);
}

}  // namespace vornask
