// A Dynamics connection to a database of the test's own, with the local engine behind it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "bridge/LocalEngine.h"
#include "dataaccess/QXTransaction.h"
#include "engine/DynamicsClasses.h"
#include "foundation/Hex.h"

namespace vornask {

class ProviderTest : public LocalEngineTest {
 protected:
  using TRow = std::vector<std::string>;

  void SetUp() override {
    loader.LoadEngine();
    DynamicsEngineLoader().LoadEngine();
    connection = std::make_unique<TDynamicsConnection>();
    connection->SetProp(prServer, ":memory:");
    connection->Connect({});
  }
  void TearDown() override {
    connection.reset();
    DynamicsEngineLoader().ReleaseEngine();
    LocalEngineTest::TearDown();
  }

  // Every row of a result, its values as text: null as "NULL", bytes as hexadecimal digits.
  std::vector<TRow> Query(std::string_view sql) {
    const std::unique_ptr<TQXRecordSet> records = Open(sql);
    return ReadAll(*records);
  }
  std::unique_ptr<TQXRecordSet> Open(std::string_view sql) {
    std::unique_ptr<TQXRecordSet> records = connection->CreateRecordSet();
    records->SetConnection(connection.get());
    records->SetSQL(sql);
    records->Open();
    return records;
  }
  static std::vector<TRow> ReadAll(TMemData& records) {
    std::vector<TRow> rows;
    records.SetToBegin();
    for (records.GetNextRecord(); !records.GetEOF(); records.GetNextRecord()) {
      TRow row;
      for (const auto& field : records.GetFields()) {
        row.push_back(Text(records.GetField(*field, records.CurrentRecord())));
      }
      rows.push_back(std::move(row));
    }
    return rows;
  }

  static std::string Text(const TVariant& value) {
    if (const auto* bytes = value.GetIf<TBytes>()) return BinToHex(*bytes);
    return value.IsNull() ? "NULL" : value.ToText();
  }

  std::unique_ptr<TDynamicsConnection> connection;
};

}  // namespace vornask
