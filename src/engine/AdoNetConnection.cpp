/*
 * Opens, shares and closes an engine connection according to the options it is given. Connect gets
 * a connection from the provider's factory, turns the options into the engine's own text and opens
 * it; a failed Connect, the destructor and a change of provider all go through Disconnect.
 * Commands for the engine and schema queries start from GetEngineConnection, which throws while
 * there is no connection. ownsEngineConnection_ tells a connection made here from one borrowed by
 * AssignConnect, which must not be closed here.
 */
#include "engine/AdoNetConnection.h"

#include <utility>

#include "engine/AdoNetCommand.h"
#include "engine/AdoNetConnectionString.h"
#include "engine/AdoNetDataTypeMap.h"
#include "engine/AdoNetMetaData.h"
#include "engine/AdoNetRecordSet.h"
#include "engine/AdoNetSQLInfo.h"
#include "engine/AdoNetTransaction.h"
#include "engine/Messages.h"
#include "engine/bridge/AdoNetDataReader.h"
#include "engine/bridge/AdoNetFactoryLoader.h"
#include "engine/bridge/AdoNetValues.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

// The enumerator's value is the index, so the seconds must stand in the order of TCacheMetadata:
// 0, an hour, a day, 30 days and the largest number.
std::int32_t LifeTimeSeconds(TCacheMetadata value) {
  constexpr std::int32_t kSeconds[] = {0, 3600, 86400, 2592000, 2147483647};
  return kSeconds[static_cast<std::size_t>(value)];
}

}  // namespace

TAdoNetConnection::TAdoNetConnection() {
  providerParams_.Add(AdoNetParams());
  providerParams_.Add(ProviderChoiceParams());
  providerParams_.Set(prConnectionTimeout, 15);  // until a connection string sets its default
}

TAdoNetConnection::~TAdoNetConnection() { DisconnectQuietly(); }

std::unique_ptr<TQXCommand> TAdoNetConnection::CreateCommand() {
  return std::make_unique<TAdoNetCommand>();
}

std::unique_ptr<TQXRecordSet> TAdoNetConnection::CreateRecordSet() {
  return std::make_unique<TAdoNetRecordSet>();
}

std::unique_ptr<TQXMetaData> TAdoNetConnection::CreateMetaData() const {
  return std::make_unique<TAdoNetMetaData>(*this);
}

std::unique_ptr<TQXTransaction> TAdoNetConnection::CreateTransaction() {
  return std::make_unique<TAdoNetTransaction>();
}

std::unique_ptr<TQXMapRules> TAdoNetConnection::CreateMapRules() {
  return std::make_unique<TAdoNetMapRules>();
}

std::unique_ptr<TSQLInfo> TAdoNetConnection::CreateSQLInfo() {
  return std::make_unique<TAdoNetSQLInfo>();
}

IAdoNetConnection& TAdoNetConnection::GetEngineConnection() const {
  if (!engineConnection_) throw Exception(adonetconsts::sConnectionNotConnected);
  return *engineConnection_;
}

std::unique_ptr<TAdoNetMetaDataReader> TAdoNetConnection::GetSchema(
    std::string_view collection, std::span<const std::string> restrictions) const {
  IAdoNetConnection& connection = GetEngineConnection();
  auto table = restrictions.empty() ? connection.GetConnectionSchema2(collection)
                                    : connection.GetConnectionSchema3(collection, restrictions);
  return table ? std::make_unique<TAdoNetMetaDataReader>(std::move(table)) : nullptr;
}

// Names the table itself as the command but asks only for schema and keys, then reads the
// description, which has one row for each table column. Key columns OrderID and LineNo give
// "OrderID;LineNo"; a table without a key gives an empty text.
std::string TAdoNetConnection::GetKeyFieldNames(std::string_view tableName) const {
  const auto command = GetEngineConnection().CreateConnectionCommand();
  command->SetCommandType(TAdoNetCommandType::anctTableDirect);
  command->SetCommandText(tableName);
  TAdoNetDataReader reader(command->ExecuteCommandReader2(TAdoNetCommandBehavior::ancbSchemaOnly |
                                                          TAdoNetCommandBehavior::ancbKeyInfo));
  const auto columns = reader.GetSchemaTable();
  const std::int32_t isKey = columns->IndexOfColumn("IsKey");
  const std::int32_t columnName = columns->IndexOfColumn("ColumnName");
  std::string names;
  while (columns->Read())
    if (columns->GetBoolean(isKey))
      TConnectionStringBuilder::AppendText(names, columns->GetString(columnName));
  return names;
}

// ---- Connecting

std::shared_ptr<IAdoNetConnection> TAdoNetConnection::CreateEngineConnection() {
  if (!providerFactory_) {
    auto factory = GetFactoryLoader().GetProviderFactory();
    // Set before the factory is stored: if this throws, the next attempt gets a factory again
    // instead of using one without the separator.
    factory->SetDecimalSeparator(EngineDecimalSeparator);
    providerFactory_ = std::move(factory);
  }
  return providerFactory_->CreateConnection();
}

void TAdoNetConnection::Connect(std::string_view connectionString) {
  if (GetConnected()) return;
  engineConnection_ = CreateEngineConnection();
  try {
    std::string text;
    // connectionString itself isn't sent to the engine: the text is built from the options, and
    // the base class gets the argument once the connection is open.
    BuildEngineConnectionString(text);
    engineConnection_->SetConnectionString(text);
    engineConnection_->SetMetadataCacheLifeTime(LifeTimeSeconds(GetCacheMetadata()));
    engineConnection_->OpenConnection();
  } catch (...) {
    DisconnectQuietly();
    throw;
  }
  connected_ = true;
  TQXConnection::Connect(connectionString);
}

void TAdoNetConnection::Disconnect() {
  // Tests the engine connection, not connected_, so that Connect can also clean up one that failed
  // to open.
  if (!engineConnection_) return;
  connected_ = false;
  GetInternalTransaction().Reset();
  const auto engineConnection = std::exchange(engineConnection_, nullptr);
  // Back to true for the next connection, which Connect will own; a borrowed one is only released.
  if (std::exchange(ownsEngineConnection_, true)) engineConnection->CloseConnection();
}

void TAdoNetConnection::AssignConnect(TAdoNetConnection& source) {
  // Otherwise Disconnect would close the very connection that is to be shared.
  if (&source == this) return;
  Disconnect();
  Assign(source);
  if (!source.engineConnection_) return;
  engineConnection_ = source.engineConnection_;
  ownsEngineConnection_ = false;
  connected_ = true;
  GetInternalTransaction().AssignConnect(source.GetInternalTransaction());
}

void TAdoNetConnection::DisconnectQuietly() {
  try {
    // Named with its class so that no override runs: in the destructor the derived part is gone
    // already.
    TAdoNetConnection::Disconnect();
  } catch (const std::exception&) {
    // Nobody is left to hear of it, or another failure is the one to report.
  }
}

void TAdoNetConnection::Ping() { GetEngineConnection().PingConnection(); }

bool TAdoNetConnection::CheckIsValid() {
  if (!isValid_) return false;
  try {
    Ping();
  } catch (const std::exception&) {
    isValid_ = false;
  }
  return isValid_;
}

// ---- The engine's connection string

void TAdoNetConnection::AppendEngineParam(std::string& text, std::string_view name,
                                          std::string_view value) {
  if (value.empty()) return;
  if (!text.empty() && !text.ends_with(';')) text += ';';
  text.append(name).append("=").append(TEngineConnectionStringBuilder::QuoteValue(value));
}

// An empty text, 0 and false are what the engine assumes anyway.
void TAdoNetConnection::BuildEngineConnectionString(std::string& text) const {
  for (const auto& [param, _] : providerParams_.GetEntries()) {
    // Server, user, password, database and port have no ProviderKey in AdoNetParams, so they are
    // left to the provider's override.
    if (param->ProviderKey.empty()) continue;
    const TVariant value = GetProp(param->Code);
    // A timeout of 15 is written, a proxy port of 0 isn't. Texts pass whatever they hold, as
    // AppendEngineParam leaves out empty ones.
    const bool isTold =
        value.Is<bool>() ? value.ToBool() : value.Is<std::string>() || value.ToInt32() > 0;
    if (isTold) AppendEngineParam(text, param->ProviderKey, param->ValueToString(value));
  }
  TConnectionStringBuilder::AppendText(text, extraText_);
}

// ---- Options

void TAdoNetConnection::SetProp(TOption code, const TVariant& value) {
  if (code == prExtraText)
    extraText_ = value.ToText();
  else if (code == prProviderAssembly || code == prConnectionClass)
    ChooseProvider(code, value.ToText());
  else
    TQXConnection::SetProp(code, value);
}

TVariant TAdoNetConnection::GetProp(TOption code) const {
  return code == prExtraText ? TVariant(extraText_) : TQXConnection::GetProp(code);
}

void TAdoNetConnection::Assign(const TQXConnection& source) {
  TQXConnection::Assign(source);
  // extraText_ is a member of this class that the base class can't copy, and only a connection of
  // this kind has one to give.
  if (const auto* other = dynamic_cast<const TAdoNetConnection*>(&source))
    extraText_ = other->extraText_;
}

// Another provider needs another factory.
void TAdoNetConnection::ChooseProvider(TOption code, std::string_view name) {
  if (GetProp(code) == TVariant(Trim(name))) return;
  Disconnect();
  providerFactory_.reset();
  // Calls the base class, since this class's own SetProp would lead straight back here.
  TQXConnection::SetProp(code, Trim(name));
}

}  // namespace vornask
