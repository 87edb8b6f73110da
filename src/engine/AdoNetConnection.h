// A connection whose provider is the managed engine. It keeps the options, writes them into the
// engine's connection string when it connects, and hands out the objects that work through the
// engine. A provider derives its own class and says which engine it uses.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "dataaccess/QXConnection.h"
#include "engine/bridge/IAdoNetConnection.h"
#include "foundation/QXTypes.h"

namespace vornask {

class TAdoNetFactoryLoader;
class TAdoNetMetaDataReader;

class TAdoNetConnection : public TQXConnection {
 public:
  TAdoNetConnection();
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
  void Assign(const TQXConnection& source) override;
  // Works over another one's engine connection, with its options and transaction. The other one
  // closes it.
  void AssignConnect(TAdoNetConnection& source);

  IAdoNetConnection& GetEngineConnection() const;  // Exception "Connection is not connected"

  // One of the engine's schema collections, such as "Tables", with a value or an empty text for
  // each of its restrictions; null when the engine has no such table.
  std::unique_ptr<TAdoNetMetaDataReader> GetSchema(
      std::string_view collection, std::span<const std::string> restrictions = {}) const;
  // The names of a table's key columns, separated by ";".
  std::string GetKeyFieldNames(std::string_view tableName) const;

 protected:
  virtual TAdoNetFactoryLoader& GetFactoryLoader() const = 0;

  // Appends every parameter that has a ProviderKey; a provider puts its own in front.
  virtual void BuildEngineConnectionString(std::string& text) const;
  // Appends one, unless its value is empty.
  static void AppendEngineParam(std::string& text, std::string_view name, std::string_view value);

  // How long the engine may use what it knows of the tables.
  virtual TCacheMetadata GetCacheMetadata() const { return TCacheMetadata::cmFalse; }

  std::unique_ptr<TQXTransaction> CreateTransaction() override;
  std::unique_ptr<TQXMapRules> CreateMapRules() override;
  std::unique_ptr<TSQLInfo> CreateSQLInfo() override;

 private:
  std::shared_ptr<IAdoNetConnection> CreateEngineConnection();
  void DisconnectQuietly();
  void ChooseProvider(TOption code, std::string_view name);

  std::shared_ptr<IAdoNetProviderFactory> providerFactory_;  // null until first needed
  std::shared_ptr<IAdoNetConnection> engineConnection_;      // null unless connected
  bool ownsEngineConnection_ = true;
  std::string extraText_;  // goes to the engine as it is
};

}  // namespace vornask
