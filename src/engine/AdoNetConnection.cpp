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
#include "engine/bridge/AdoNetFactoryLoader.h"
#include "engine/bridge/AdoNetValues.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

std::int32_t LifeTimeSeconds(TCacheMetadata value) {
  constexpr std::int32_t kSeconds[] = {0, 3600, 86400, 2592000, 2147483647};
  return kSeconds[static_cast<std::size_t>(value)];
}

TCacheMetadata ToCacheMetadata(const TVariant& value) {
  const std::int32_t ordinal = value.ToInt32();
  Assert(ordinal >= 0 && ordinal <= static_cast<std::int32_t>(TCacheMetadata::cmTrue),
         "Invalid life time of metadata");
  return static_cast<TCacheMetadata>(ordinal);
}

}  // namespace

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
    BuildEngineConnectionString(text);
    engineConnection_->SetConnectionString(text);
    engineConnection_->SetMetadataCacheLifeTime(LifeTimeSeconds(cacheMetadata_));
    engineConnection_->OpenConnection();
  } catch (...) {
    DisconnectQuietly();
    throw;
  }
  connected_ = true;
  TQXConnection::Connect(connectionString);
}

void TAdoNetConnection::Disconnect() {
  if (!engineConnection_) return;
  connected_ = false;
  GetInternalTransaction().Reset();
  std::exchange(engineConnection_, nullptr)->CloseConnection();
}

void TAdoNetConnection::DisconnectQuietly() {
  try {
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

void TAdoNetConnection::BuildEngineConnectionString(std::string& text) const {
  AppendEngineParam(text, "Proxy Host", proxyOptions_.Hostname);
  if (proxyOptions_.Port != 0)
    AppendEngineParam(text, "Proxy Port", std::to_string(proxyOptions_.Port));
  AppendEngineParam(text, "Proxy User", proxyOptions_.Username);
  AppendEngineParam(text, "Proxy Password", proxyOptions_.Password);
  if (connectionTimeout_ > 0)
    AppendEngineParam(text, "Connection Timeout", std::to_string(connectionTimeout_));
  if (utcDates_) AppendEngineParam(text, "UTC Dates", "True");
  TConnectionStringBuilder::AppendText(text, extraText_);
}

// ---- Options

// Another provider needs another factory.
void TAdoNetConnection::SetProviderText(std::string& text, const TVariant& value) {
  const std::string given = value.ToText();
  if (Trim(given) == text) return;
  Disconnect();
  providerFactory_.reset();
  text = Trim(given);
}

void TAdoNetConnection::SetProp(TOption code, const TVariant& value) {
  switch (code) {
    case prConnectionTimeout:
      connectionTimeout_ = value.ToInt32();
      return;
    case prPort:
      port_ = value.ToInt32();
      return;
    case prCacheMetadata:
      cacheMetadata_ = ToCacheMetadata(value);
      return;
    case prUTCDates:
      utcDates_ = value.ToBool();
      return;
    case prProviderAssembly:
      return SetProviderText(providerAssembly_, value);
    case prConnectionClass:
      return SetProviderText(connectionClass_, value);
    case prExtraText:
      extraText_ = value.ToText();
      return;
    default:
      TQXConnection::SetProp(code, value);
  }
}

TVariant TAdoNetConnection::GetProp(TOption code) const {
  switch (code) {
    case prConnectionTimeout:
      return connectionTimeout_;
    case prPort:
      return port_;
    case prCacheMetadata:
      return static_cast<std::int32_t>(cacheMetadata_);
    case prUTCDates:
      return utcDates_;
    case prProviderAssembly:
      return providerAssembly_;
    case prConnectionClass:
      return connectionClass_;
    case prExtraText:
      return extraText_;
    default:
      return TQXConnection::GetProp(code);
  }
}

}  // namespace vornask
