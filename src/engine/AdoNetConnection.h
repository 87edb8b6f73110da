// A connection whose provider is the managed engine. It keeps the options, writes them into the
// engine's connection string when it connects, and hands out the objects that work through the
// engine. A provider derives its own class and says which engine it uses.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "dataaccess/QXConnection.h"
#include "engine/bridge/IAdoNetConnection.h"
#include "foundation/QXTypes.h"

namespace vornask {

class TAdoNetFactoryLoader;

class TAdoNetConnection : public TQXConnection {
 public:
  ~TAdoNetConnection() override;  // disconnects

  std::unique_ptr<TQXCommand> CreateCommand() override;
  std::unique_ptr<TQXRecordSet> CreateRecordSet() override;
  std::unique_ptr<TQXMetaData> CreateMetaData() const override;

  // Options reach the engine only here. A failure leaves no engine connection behind.
  void Connect(std::string_view connectionString) override;
  void Disconnect() override;  // the engine connection is gone even if this throws
  void Ping() override;
  bool CheckIsValid() override;

  void SetProp(TOption code, const TVariant& value) override;
  TVariant GetProp(TOption code) const override;

  IAdoNetConnection& GetEngineConnection() const;  // Exception "Connection is not connected"

  // The names of a table's key columns, separated by ";".
  std::string GetKeyFieldNames(std::string_view tableName) const;

 protected:
  virtual TAdoNetFactoryLoader& GetFactoryLoader() const = 0;

  // Appends the engine's keys; a provider puts its own in front.
  virtual void BuildEngineConnectionString(std::string& text) const;
  // Appends one, unless its value is empty.
  static void AppendEngineParam(std::string& text, std::string_view name, std::string_view value);

  std::unique_ptr<TQXTransaction> CreateTransaction() override;
  std::unique_ptr<TQXMapRules> CreateMapRules() override;
  std::unique_ptr<TSQLInfo> CreateSQLInfo() override;

  TCacheMetadata cacheMetadata_ = TCacheMetadata::cmFalse;

 private:
  std::shared_ptr<IAdoNetConnection> CreateEngineConnection();
  void DisconnectQuietly();
  void SetProviderText(std::string& text, const TVariant& value);

  std::shared_ptr<IAdoNetProviderFactory> providerFactory_;  // null until first needed
  std::shared_ptr<IAdoNetConnection> engineConnection_;      // null unless connected
  std::string providerAssembly_, connectionClass_;
  std::string extraText_;  // goes to the engine as it is
  std::int32_t connectionTimeout_ = 15;
  std::int32_t port_ = 0;
  bool utcDates_ = false;
};

}  // namespace vornask
