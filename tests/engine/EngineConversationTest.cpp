// What the engine is asked, in which order and with which arguments. The local engine forgives a
// lot; the conversations here are the ones that any engine understands.
#include <sstream>

#include "EngineRecorder.h"
#include "Provider.h"
#include "engine/bridge/AdoNetErrors.h"

namespace vornask {
namespace {

// Puts a recorder over the engine's functions and compares the calls as text, one to a line. The
// recorder also sees other connections that a test opens, and Take hands over the calls made since
// it was last asked.
class EngineConversation : public ProviderTest {
 protected:
  void SetUp() override {
    ProviderTest::SetUp();
    // Installed after the base class has connected, because it needs the API of an existing engine
    // connection.
    recorder = std::make_unique<EngineRecorder>(connection->GetEngineConnection().GetApi());
  }
  void TearDown() override {
    // Removed before the base class takes down the connection whose API it was built on.
    recorder.reset();
    ProviderTest::TearDown();
  }

  // The calls without those that only read values.
  static std::string TakeActions() {
    std::istringstream calls(EngineRecorder::Take());
    std::string actions;
    // Only the beginning of a line counts, so GetFieldName is dropped while
    // GetDataReaderFieldCount stays.
    for (std::string line; std::getline(calls, line);)
      if (!line.starts_with("GetField") && !line.starts_with("IndexOfColumnName"))
        actions += line + "\n";
    return actions;
  }

  std::unique_ptr<EngineRecorder> recorder;
};

// The settings must reach the engine before OpenConnection. The end of the inner block destroys
// the connection, which has to close it before it releases the handle.
TEST_F(EngineConversation, ConnectsAndCloses) {
  {
    TDynamicsConnection other;
    other.SetProp(prServer, ":memory:");
    other.Connect({});
    EXPECT_EQ(EngineRecorder::Take(),
              "SetDecimalSeparator 46\n"
              "CreateConnection\n"
              "SetConnectionString 'Server=:memory:;Connection Timeout=15'\n"
              "SetMetadataCacheLifeTime 86400\n"
              "OpenConnection\n");
  }
  EXPECT_EQ(EngineRecorder::Take(), "CloseConnection\nReleaseConnection\n");
}

// No server is given, so Connect throws. The handle exists by then and must still be closed and
// released; only the end of the conversation is compared.
TEST_F(EngineConversation, ClosesAConnectionThatDidNotOpen) {
  TDynamicsConnection other;
  EXPECT_THROW(other.Connect({}), EAdoNetError);
  EXPECT_TRUE(
      EngineRecorder::Take().ends_with("OpenConnection\nCloseConnection\nReleaseConnection\n"));
}

// A prepared insert runs twice in one transaction. The first run creates the parameters and adds
// them to the command; the second only sets their values again. The parameters and the command
// outlive the transaction and are released by Unprepare.
TEST_F(EngineConversation, ChangesDataInATransaction) {
  connection->ExecuteSQL("CREATE TABLE t (id INT, name TEXT)");
  // Discards the calls that created the table.
  EngineRecorder::Take();
  TQXTransaction& transaction = connection->GetInternalTransaction();
  transaction.StartTransaction();
  const auto insert = connection->CreateCommand();
  insert->SetConnection(connection.get());
  // Mixes both kinds of marker, so the engine gets :p1 for the first. The second never receives a
  // value and is cleared on each run, which stores NULL.
  insert->SetSQL("INSERT INTO t VALUES (?, :name)");
  insert->Prepare();
  insert->GetParams()[0].SetDataType(dkInt64);
  insert->GetParams()[0].SetValue(std::int64_t{7});
  insert->Execute();
  insert->GetParams()[0].SetValue(std::int64_t{8});
  insert->Execute();  // with the same parameters
  transaction.Commit();
  insert->Unprepare();
  EXPECT_EQ(EngineRecorder::Take(),
            "BeginTransaction2 4096\n"
            "CreateConnectionCommand\n"
            "SetCommandTimeout 60\n"
            "SetCommandType 1\n"
            "SetCommandText 'INSERT INTO t VALUES (:p1, :name)'\n"
            "PrepareCommand\n"
            "GetCommandParameters\n"
            "ClearParameters\n"
            "CreateCommandParameter\n"
            "SetParameterName 'p1'\n"
            "SetParameterDirection 1\n"
            "SetParameterDbType 12\n"
            "SetParameterAsInt64 7\n"
            "AddParameter\n"
            "CreateCommandParameter\n"
            "SetParameterName 'name'\n"
            "SetParameterDirection 1\n"
            "ClearParameter\n"
            "AddParameter\n"
            "ReleaseParameterCollection\n"
            "ExecuteCommandReader2 4\n"
            "GetDataReaderFieldCount\n"
            "GetDataReaderRecordsAffected\n"
            "CloseDataReader\n"
            "ReleaseDataReader\n"
            "SetParameterAsInt64 8\n"
            "ClearParameter\n"
            "ExecuteCommandReader2 4\n"
            "GetDataReaderFieldCount\n"
            "GetDataReaderRecordsAffected\n"
            "CloseDataReader\n"
            "ReleaseDataReader\n"
            "CommitTransaction\n"
            "ReleaseTransaction\n"
            "ReleaseParameter\n"
            "ReleaseParameter\n"
            "ReleaseCommand\n");
}

// Follows one statement through Prepare, ExecCommand, Open and Close. The reader that described
// the columns stays open after Prepare and is closed only when the statement is executed.
TEST_F(EngineConversation, DescribesAResultBeforeItRunsTheStatement) {
  const auto records = connection->CreateRecordSet();
  records->SetConnection(connection.get());
  records->SetSQL("SELECT 1");
  records->Prepare();
  EXPECT_EQ(TakeActions(),
            "CreateConnectionCommand\n"
            "SetCommandTimeout 60\n"
            "SetCommandType 1\n"
            "SetCommandText 'SELECT 1'\n"
            "PrepareCommand\n"
            "ExecuteCommandReader2 6\n"
            "GetDataReaderFieldCount\n"
            "GetDataReaderSchemaTable\n"
            "CreateDataTableReader\n"
            "GetDataTableColumns\n"
            "ReadDataReader\n"  // a row for the only column
            "ReadDataReader\n"
            "ReleaseColumnCollection\n"
            "ReleaseDataTable\n"
            "CloseDataReader\n"
            "ReleaseDataReader\n");
  records->ExecCommand();
  EXPECT_EQ(TakeActions(),
            "CloseDataReader\n"
            "ReleaseDataReader\n"
            "ExecuteCommandReader2 4\n"
            "GetDataReaderFieldCount\n");
  // The result of ExecCommand is already waiting, so Open does not execute again. It checks type
  // and name of the column and then fetches: one read finds the row, the next one the end.
  records->Open();
  EXPECT_EQ(EngineRecorder::Take(),
            "GetDataReaderFieldCount\n"
            "GetFieldDBType 0\n"
            "GetFieldName 0\n"  // still the columns that were described
            "ReadDataReader\n"
            "GetFieldIsDBNull 0\n"
            "GetFieldAsInt64 0\n"
            "ReadDataReader\n");
  records->Close();
  records->Unprepare();
  EXPECT_EQ(TakeActions(), "CloseDataReader\nReleaseDataReader\nReleaseCommand\n");
}

// The second Open runs the statement again but asks for no schema table. It compares the type and
// name of the column with what it already knows.
TEST_F(EngineConversation, DescribesARepeatedQueryOnce) {
  const auto records = connection->CreateRecordSet();
  records->SetConnection(connection.get());
  records->SetSQL("SELECT 1 AS a");
  records->GetCommand().SetCommandType(TCommandType::ctUnknown);  // its result will describe it
  records->Prepare();
  records->Open();
  records->Close();
  // Drops the first round, in which the columns were described.
  EngineRecorder::Take();
  records->Open();
  EXPECT_EQ(EngineRecorder::Take(),
            "ExecuteCommandReader2 4\n"
            "GetDataReaderFieldCount\n"
            "GetDataReaderFieldCount\n"
            "GetFieldDBType 0\n"
            "GetFieldName 0\n"
            "ReadDataReader\n"
            "GetFieldIsDBNull 0\n"
            "GetFieldAsInt64 0\n"
            "ReadDataReader\n");
}

// Each case gives the two calls that follow the name and direction: the engine's type and the
// setter with its value. Byte arrays are recorded by their length alone.
TEST_F(EngineConversation, EachDataTypeHasItsEngineTypeAndItsSetter) {
  // Day zero of TDateTime, from which the tick values below can be checked. A day has 864000000000
  // ticks, so 1.5 adds 1296000000000. In a negative value the fraction still counts forwards:
  // -2.75 is two days back plus 0.75, that is 1.25 days before day zero.
  const TSQLTimeStamp epoch{1899, 12, 30, 0, 0, 0, 0};
  const struct {
    TDataType type;
    TVariant value;
    const char* calls;
  } cases[] = {
      {dkString, "a", "DbType 16 AsString 'a'"},
      {dkString, "", "DbType 16 AsString ''"},
      {dkFixedWideString, u"a", "DbType 23 AsString 'a'"},
      {dkInt8, 1, "DbType 11 AsSByte 1"},
      {dkInt16, 1, "DbType 11 AsInt16 1"},
      {dkInt32, 1, "DbType 11 AsInt32 1"},
      {dkInt64, 1, "DbType 12 AsInt64 1"},
      {dkUInt8, 1, "DbType 11 AsByte 1"},
      {dkUInt16, 1, "DbType 11 AsUInt16 1"},
      {dkUInt32, 1, "DbType 19 AsUInt32 1"},
      {dkUInt64, 1, "DbType 20 AsUInt64 1"},
      {dkSingle, 0.5, "DbType 8 AsFloat 0.500000"},
      {dkDouble, 0.5, "DbType 8 AsDouble 0.500000"},
      {dkCurrency, 12.5, "DbType 4 AsCurrency '12.5'"},
      {dkBCD, TCurrency{30000}, "DbType 4 AsCurrency '3'"},
      {dkFmtBCD, StrToBcd("1.25"), "DbType 8 AsDecimal '1.25'"},
      {dkDate, TDateTime{1.5}, "DbType 5 AsCharpTicks 599265648000000000"},
      {dkTime, TDateTime{0.5}, "DbType 17 AsCharpTicks 599264784000000000"},
      {dkDateTime, TDateTime{-2.75}, "DbType 6 AsCharpTicks 599263272000000000"},
      {dkSQLTimeStamp, epoch, "DbType 6 AsCharpTicks 599264352000000000"},
      {dkSQLTimeStampOffset, TSQLTimeStampOffset{epoch, 5, 30},
       "DbType 27 AsCharpTicksOffset 599264352000000000 330"},
      {dkBoolean, true, "DbType 3 AsBoolean -1"},
      {dkBoolean, false, "DbType 3 AsBoolean 0"},
      {dkBytes, TBytes{1, 2}, "DbType 1 AsBytes 2"},
      {dkBlob, TBytes{}, "DbType 1 AsBytes 0"},
      {dkMemo, "a", "DbType 16 AsString 'a'"},
      {dkGuid, "{0F8FAD5B-D9CB-469F-A165-70867728950E}",
       "DbType 9 AsGuid '{0F8FAD5B-D9CB-469F-A165-70867728950E}'"},
      {dkXml, "<a/>", "DbType 25 AsXML '<a/>'"},
  };
  const auto command = connection->GetEngineConnection().CreateConnectionCommand();
  for (const auto& [type, value, calls] : cases) {
    TDynamicsParamDesc param;
    param.SetDataType(type);
    param.SetValue(value);
    const auto engineParam = command->CreateCommandParameter();
    // Drops the call that created the parameter, so that only those of BindTo remain.
    EngineRecorder::Take();
    param.BindTo(*engineParam);
    std::string expected = "SetParameterName ''\nSetParameterDirection 1\n";
    const std::string_view text = calls;
    // Splits the text before the setter: "DbType 11 AsInt32 1" becomes SetParameterDbType 11 and
    // SetParameterAsInt32 1. The search includes the space, which the second part then skips.
    const std::size_t setter = text.find(" As");
    expected.append("SetParameter").append(text.substr(0, setter)) += '\n';
    expected.append("SetParameter").append(text.substr(setter + 1)) += '\n';
    EXPECT_EQ(EngineRecorder::Take(), expected) << type;
  }
}

}  // namespace
}  // namespace vornask
