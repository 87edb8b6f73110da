// The engine objects against a running engine.
#include <gtest/gtest.h>

#include "LocalEngine.h"
#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/IAdoNetConnection.h"

namespace vornask {
namespace {

class EngineObjects : public LocalEngineTest {
 protected:
  void SetUp() override {
    loader.LoadEngine();
    connection = loader.GetProviderFactory()->CreateConnection();
    connection->SetConnectionString("Server=:memory:");
    connection->OpenConnection();
  }
  void TearDown() override {
    connection.reset();
    LocalEngineTest::TearDown();
  }

  std::shared_ptr<IAdoNetCommand> Command(std::string_view sql) {
    auto command = connection->CreateConnectionCommand();
    command->SetCommandText(sql);
    return command;
  }
  std::shared_ptr<IAdoNetDataReader> Query(std::string_view sql) {
    return Command(sql)->ExecuteCommandReader2(TAdoNetCommandBehavior::ancbKeyInfo);
  }

  std::shared_ptr<IAdoNetConnection> connection;
};

template <class Value>
void Bind(IAdoNetCommand& command, std::string_view name, TAdoNetType type,
          void (IAdoNetParameter::*set)(Value), Value value) {
  const auto parameter = command.CreateCommandParameter();
  parameter->SetParameterName(name);
  parameter->SetParameterDbType(type);
  ((*parameter).*set)(value);
  command.GetCommandParameters()->AddParameter(*parameter);
}

TEST_F(EngineObjects, ValuesComeBackAsTheyWentIn) {
  Command("CREATE TABLE t (name TEXT VARCHAR(20), number BIGINT, share FLOAT, data BLOB)")
      ->ExecuteCommandNonQuery();
  const auto insert = Command("INSERT INTO t VALUES (:name, :number, :share, :data)");
  const TBytes bytes{0, 255, 7};
  Bind<std::string_view>(*insert, "name", TAdoNetType::antString,
                         &IAdoNetParameter::SetParameterAsString, "Zoë \U0001F600");
  Bind<std::int64_t>(*insert, "number", TAdoNetType::antInt64,
                     &IAdoNetParameter::SetParameterAsInt64, INT64_MIN);
  Bind<double>(*insert, "share", TAdoNetType::antDouble, &IAdoNetParameter::SetParameterAsDouble,
               0.1);
  Bind<std::span<const std::uint8_t>>(*insert, "data", TAdoNetType::antBinary,
                                      &IAdoNetParameter::SetParameterAsBytes, bytes);
  EXPECT_EQ(insert->ExecuteCommandNonQuery(), 1);

  const auto rows = Query("SELECT name, number, share, data, NULL FROM t");
  ASSERT_EQ(rows->GetDataReaderFieldCount(), 5);
  ASSERT_TRUE(rows->ReadDataReader());
  EXPECT_EQ(rows->GetFieldAsString(0), "Zoë \U0001F600");
  EXPECT_EQ(rows->ReadFieldText(0).Get(), u"Zoë \U0001F600");
  EXPECT_EQ(rows->GetFieldAsInt64(1), INT64_MIN);
  EXPECT_EQ(rows->GetFieldAsDouble(2), 0.1);
  EXPECT_EQ(rows->GetFieldAsBytes(3), bytes);
  EXPECT_FALSE(rows->GetFieldIsDBNull(3));
  EXPECT_TRUE(rows->GetFieldIsDBNull(4));
  EXPECT_FALSE(rows->ReadDataReader());
}

TEST_F(EngineObjects, TheRecordKeepsItsReaderAlive) {
  std::shared_ptr<IAdoNetDataRecord> record;
  {
    const auto reader = Query("SELECT 'kept'");
    ASSERT_TRUE(reader->ReadDataReader());
    record = reader;
  }
  EXPECT_EQ(record->GetFieldAsString(0), "kept");
}

TEST_F(EngineObjects, ATableIsFoundByItsRestriction) {
  Command("CREATE TABLE first (a)")->ExecuteCommandNonQuery();
  Command("CREATE TABLE second (a)")->ExecuteCommandNonQuery();
  const std::vector<std::string> restrictions{"second"};
  const auto tables = connection->GetConnectionSchema3("Tables", restrictions);
  const std::int32_t name = tables->GetDataTableColumns()->IndexOfColumnName("TABLE_NAME");
  const auto rows = tables->CreateDataTableReader();
  ASSERT_TRUE(rows->ReadDataReader());
  EXPECT_EQ(rows->GetFieldAsString(name), "second");
  EXPECT_FALSE(rows->ReadDataReader());
}

TEST_F(EngineObjects, AFailureLeavesNothingBehindAndTheObjectUsable) {
  const auto command = Command("SELECT 1");
  const auto run = [&] { command->ExecuteCommandReader(); };
  const std::int32_t before = LiveHandles();
  OrderFaults("ExecuteCommandReader:fail=line broke");
  EXPECT_EQ(Failure<EAdoNetError>(run), "line broke");
  OrderFaults("ExecuteCommandReader:fail");
  EXPECT_EQ(Failure<EAdoNetError>(run), "Unknown error");
  OrderFaults("ExecuteCommandReader:badhandle");
  EXPECT_EQ(Failure<Exception>(run), "Invlid handle");
  OrderFaults("");
  EXPECT_EQ(Failure<Exception>(run), "");
  EXPECT_EQ(LiveHandles(), before);
}

TEST_F(EngineObjects, AnImpossibleTextLengthIsNoText) {
  const auto rows = Query("SELECT 'text'");
  ASSERT_TRUE(rows->ReadDataReader());
  for (const char* fault : {"GetStringPtr:len=-1", "GetStringPtr:null"}) {
    OrderFaults(fault);
    EXPECT_EQ(rows->GetFieldAsString(0), "") << fault;
  }
}

}  // namespace
}  // namespace vornask
