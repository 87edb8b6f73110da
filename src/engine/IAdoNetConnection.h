// The engine's connections and what they make: transactions and commands. Each object is released
// in the engine when its last std::shared_ptr goes, in any order.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "engine/AdoNetTypes.h"
#include "engine/EngineCall.h"
#include "engine/IAdoNetDataReader.h"
#include "engine/IAdoNetParameter.h"

namespace vornask {

class IAdoNetTransaction;
class IAdoNetCommand;

class IAdoNetConnection final : public TEngineObject<&TAdoNetApi::ReleaseConnection> {
 public:
  using TEngineObject::TEngineObject;

  std::string GetConnectionString() { return Call<&Api::GetConnectionString>(); }
  void SetConnectionString(std::string_view value) { Call<&Api::SetConnectionString>(value); }
  std::int32_t GetConnectionTimeout() { return Call<&Api::GetConnectionTimeout>(); }
  std::string GetConnectionDatabase() { return Call<&Api::GetConnectionDatabase>(); }
  TAdoNetConnectionState GetConnectionState() { return Call<&Api::GetConnectionState>(); }
  void OpenConnection() { Call<&Api::OpenConnection>(); }
  void PingConnection() { Call<&Api::PingConnection>(); }
  void CloseConnection() { Call<&Api::CloseConnection>(); }
  void ChangeConnectionDatabase(std::string_view value) {
    Call<&Api::ChangeConnectionDatabase>(value);
  }
  std::shared_ptr<IAdoNetTransaction> BeginTransaction();
  std::shared_ptr<IAdoNetTransaction> BeginTransaction2(TAdoNetIsolationLevel level);
  std::shared_ptr<IAdoNetCommand> CreateConnectionCommand();
  std::shared_ptr<IAdoNetDataTable> GetConnectionSchema() {
    return Call<&Api::GetConnectionSchema>();
  }
  std::shared_ptr<IAdoNetDataTable> GetConnectionSchema2(std::string_view collectionName) {
    return Call<&Api::GetConnectionSchema2>(collectionName);
  }
  std::shared_ptr<IAdoNetDataTable> GetConnectionSchema3(
      std::string_view collectionName, std::span<const std::string> restrictions) {
    return Call<&Api::GetConnectionSchema3>(collectionName, restrictions);
  }
  bool IsSchemaPattern(std::string_view pattern) { return Call<&Api::IsSchemaPattern>(pattern); }
  void SetLogFileName(std::string_view fileName) { Call<&Api::SetLogFileName>(fileName); }
  void SetMetadataCacheLifeTime(std::int32_t lifeTime) {
    Call<&Api::SetMetadataCacheLifeTime>(lifeTime);
  }
};

// Ends by commit or rollback; releasing it while it is active rolls back.
class IAdoNetTransaction final : public TEngineObject<&TAdoNetApi::ReleaseTransaction> {
 public:
  using TEngineObject::TEngineObject;

  std::shared_ptr<IAdoNetConnection> GetTransactionConnection() {
    return Call<&Api::GetTransactionConnection>();
  }
  TAdoNetIsolationLevel GetTransactionIsolationLevel() {
    return Call<&Api::GetTransactionIsolationLevel>();
  }
  void CommitTransaction() { Call<&Api::CommitTransaction>(); }
  void RollbackTransaction() { Call<&Api::RollbackTransaction>(); }
};

class IAdoNetCommand final : public TEngineObject<&TAdoNetApi::ReleaseCommand> {
 public:
  using TEngineObject::TEngineObject;

  std::string GetCommandText() { return Call<&Api::GetCommandText>(); }
  void SetCommandText(std::string_view value) { Call<&Api::SetCommandText>(value); }
  std::int32_t GetCommandTimeout() { return Call<&Api::GetCommandTimeout>(); }
  void SetCommandTimeout(std::int32_t value) { Call<&Api::SetCommandTimeout>(value); }
  TAdoNetCommandType GetCommandType() { return Call<&Api::GetCommandType>(); }
  void SetCommandType(TAdoNetCommandType value) { Call<&Api::SetCommandType>(value); }
  std::shared_ptr<IAdoNetConnection> GetCommandConnection() {
    return Call<&Api::GetCommandConnection>();
  }
  void SetCommandConnection(const IAdoNetConnection& connection) {
    Call<&Api::SetCommandConnection>(connection);
  }
  std::shared_ptr<IAdoNetTransaction> GetCommandTransaction() {
    return Call<&Api::GetCommandTransaction>();
  }
  void SetCommandTransaction(const IAdoNetTransaction& transaction) {
    Call<&Api::SetCommandTransaction>(transaction);
  }
  std::shared_ptr<IAdoNetParameterCollection> GetCommandParameters() {
    return Call<&Api::GetCommandParameters>();
  }
  std::int32_t ExecuteCommandNonQuery() { return Call<&Api::ExecuteCommandNonQuery>(); }
  std::shared_ptr<IAdoNetDataReader> ExecuteCommandReader() {
    return Call<&Api::ExecuteCommandReader>();
  }
  std::shared_ptr<IAdoNetDataReader> ExecuteCommandReader2(TAdoNetCommandBehavior behavior) {
    return Call<&Api::ExecuteCommandReader2>(behavior);
  }
  void PrepareCommand() { Call<&Api::PrepareCommand>(); }
  void CancelCommand() { Call<&Api::CancelCommand>(); }
  std::shared_ptr<IAdoNetParameter> CreateCommandParameter() {
    return Call<&Api::CreateCommandParameter>();
  }
};

// The root of all engine objects; AdoNetFactoryLoader.h hands it out.
class IAdoNetProviderFactory final : public TEngineObject<&TAdoNetApi::ReleaseFactory> {
 public:
  using TEngineObject::TEngineObject;

  std::shared_ptr<IAdoNetConnection> CreateConnection() { return Call<&Api::CreateConnection>(); }
  std::shared_ptr<IAdoNetConnection> CreateConnection2(std::int32_t index) {
    return Call<&Api::CreateConnection2>(index);
  }
  void SetDecimalSeparator(char16_t value) { Call<&Api::SetDecimalSeparator>(value); }
};

inline std::shared_ptr<IAdoNetTransaction> IAdoNetConnection::BeginTransaction() {
  return Call<&Api::BeginTransaction>();
}

inline std::shared_ptr<IAdoNetTransaction> IAdoNetConnection::BeginTransaction2(
    TAdoNetIsolationLevel level) {
  return Call<&Api::BeginTransaction2>(level);
}

inline std::shared_ptr<IAdoNetCommand> IAdoNetConnection::CreateConnectionCommand() {
  return Call<&Api::CreateConnectionCommand>();
}

}  // namespace vornask
