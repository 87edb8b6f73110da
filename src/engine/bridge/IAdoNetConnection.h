// The engine's connections and what they make: transactions and commands. Each object is released
// in the engine when its last std::shared_ptr goes, in any order.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "engine/bridge/AdoNetTypes.h"
#include "engine/bridge/EngineHandle.h"
#include "engine/bridge/IAdoNetDataReader.h"
#include "engine/bridge/IAdoNetParameter.h"

namespace vornask {

class IAdoNetTransaction;
class IAdoNetCommand;

class IAdoNetConnection final : public TEngineObject<&TAdoNetApi::ReleaseConnection> {
 public:
  using TEngineObject::TEngineObject;

  std::string GetConnectionString();
  void SetConnectionString(std::string_view value);
  std::int32_t GetConnectionTimeout();
  std::string GetConnectionDatabase();
  TAdoNetConnectionState GetConnectionState();
  void OpenConnection();
  void PingConnection();
  void CloseConnection();
  void ChangeConnectionDatabase(std::string_view value);
  std::shared_ptr<IAdoNetTransaction> BeginTransaction();
  std::shared_ptr<IAdoNetTransaction> BeginTransaction2(TAdoNetIsolationLevel level);
  std::shared_ptr<IAdoNetCommand> CreateConnectionCommand();
  std::shared_ptr<IAdoNetDataTable> GetConnectionSchema();
  std::shared_ptr<IAdoNetDataTable> GetConnectionSchema2(std::string_view collectionName);
  std::shared_ptr<IAdoNetDataTable> GetConnectionSchema3(std::string_view collectionName,
                                                         std::span<const std::string> restrictions);
  bool IsSchemaPattern(std::string_view pattern);
  void SetLogFileName(std::string_view fileName);
  void SetMetadataCacheLifeTime(std::int32_t lifeTime);
};

// Ends by commit or rollback; releasing it while it is active rolls back.
class IAdoNetTransaction final : public TEngineObject<&TAdoNetApi::ReleaseTransaction> {
 public:
  using TEngineObject::TEngineObject;

  std::shared_ptr<IAdoNetConnection> GetTransactionConnection();
  TAdoNetIsolationLevel GetTransactionIsolationLevel();
  void CommitTransaction();
  void RollbackTransaction();
};

class IAdoNetCommand final : public TEngineObject<&TAdoNetApi::ReleaseCommand> {
 public:
  using TEngineObject::TEngineObject;

  std::string GetCommandText();
  void SetCommandText(std::string_view value);
  std::int32_t GetCommandTimeout();
  void SetCommandTimeout(std::int32_t value);
  TAdoNetCommandType GetCommandType();
  void SetCommandType(TAdoNetCommandType value);
  std::shared_ptr<IAdoNetConnection> GetCommandConnection();
  void SetCommandConnection(const IAdoNetConnection& connection);
  std::shared_ptr<IAdoNetTransaction> GetCommandTransaction();
  void SetCommandTransaction(const IAdoNetTransaction& transaction);
  std::shared_ptr<IAdoNetParameterCollection> GetCommandParameters();
  std::int32_t ExecuteCommandNonQuery();
  std::shared_ptr<IAdoNetDataReader> ExecuteCommandReader();
  std::shared_ptr<IAdoNetDataReader> ExecuteCommandReader2(TAdoNetCommandBehavior behavior);
  void PrepareCommand();
  void CancelCommand();
  std::shared_ptr<IAdoNetParameter> CreateCommandParameter();
};

// The root of all engine objects; AdoNetFactoryLoader.h hands it out.
class IAdoNetProviderFactory final : public TEngineObject<&TAdoNetApi::ReleaseFactory> {
 public:
  using TEngineObject::TEngineObject;

  std::shared_ptr<IAdoNetConnection> CreateConnection();
  std::shared_ptr<IAdoNetConnection> CreateConnection2(std::int32_t index);
  void SetDecimalSeparator(char16_t value);
};

}  // namespace vornask
