// Executing statements: what the engine is given, what it gives back, and what a failure leaves.
#include "Provider.h"
#include "engine/bridge/AdoNetErrors.h"

namespace vornask {
namespace {

// Builds commands on the fixture's connection, which they get as a bare pointer, so it has to
// outlive them. Count expects the test to have made a table t.
class AdoNetCommand : public ProviderTest {
 protected:
  std::unique_ptr<TDynamicsCommand> Command(std::string_view sql) {
    auto command = std::make_unique<TDynamicsCommand>();
    command->SetConnection(connection.get());
    command->SetSQL(sql);
    return command;
  }
  static void Set(TParamDesc& param, TDataType type, const TVariant& value) {
    param.SetDataType(type);
    param.SetValue(value);
  }
  std::string Count() { return Query("SELECT count(*) FROM t").at(0).at(0); }
};

TVariant BlobOf(std::u16string_view text) {
  auto blob = MakeRef<TBlob>(true);
  blob->SetAsWideString(text);
  return TVariant::Object(blob);
}

const TBytes kGuidBytes{0x5B, 0xAD, 0x8F, 0x0F, 0xCB, 0xD9, 0x9F, 0x46,
                        0xA1, 0x65, 0x70, 0x86, 0x77, 0x28, 0x95, 0x0E};

// SQLite's quote() shows what it was given. The value then comes back through the same parameter.
TEST_F(AdoNetCommand, BindsEveryDataType) {
  const TSQLTimeStamp stamp{2024, 2, 29, 13, 5, 7, 123456};
  // The sign sits in the hours: -5 and 30 stand for -05:30.
  const TSQLTimeStampOffset west{stamp, -5, 30};
  const TBcd decimal = StrToBcd("12345678901234567890.5");
  // A TCurrency counts ten-thousandths, so 125000 is 12.5. UINT64_MAX and the long decimal fit
  // none of SQLite's number types exactly and are expected as text.
  const struct {
    TDataType type;
    TVariant value;
    const char* bound;
  } cases[] = {
      {dkString, "it's ë \U0001F600", "'it''s ë \U0001F600'"},
      {dkString, "", "''"},
      {dkWideString, u"wide ë", "'wide ë'"},
      {dkInt8, std::int8_t{-128}, "-128"},
      {dkInt16, std::int16_t{-32768}, "-32768"},
      {dkInt32, std::int32_t{-7}, "-7"},
      {dkInt64, INT64_MIN, "-9223372036854775808"},
      {dkUInt8, std::uint8_t{255}, "255"},
      {dkUInt16, std::uint16_t{65535}, "65535"},
      {dkUInt32, std::uint32_t{4294967295}, "4294967295"},
      {dkUInt64, std::uint64_t{UINT64_MAX}, "'18446744073709551615'"},
      {dkSingle, 0.5f, "0.5"},
      {dkDouble, 0.1, "0.1"},
      {dkCurrency, TCurrency{125000}, "12.5"},
      {dkBCD, TCurrency{-30000}, "-3"},
      {dkFmtBCD, decimal, "'12345678901234567890.5'"},
      {dkDate, EncodeDate(2024, 2, 29), "'2024-02-29'"},
      {dkTime, EncodeTime(13, 5, 7, 0), "'13:05:07'"},
      {dkDateTime, EncodeDateTime({1850, 2, 28}, {13, 5, 7, 250}), "'1850-02-28 13:05:07.25'"},
      {dkSQLTimeStamp, stamp, "'2024-02-29 13:05:07.123456'"},
      {dkSQLTimeStampOffset, west, "'2024-02-29 13:05:07.123456-05:30'"},
      {dkBoolean, true, "1"},
      {dkVarBytes, TBytes{0, 255}, "X'00FF'"},
      {dkVarBytes, kGuidBytes, "X'5BAD8F0FCBD99F46A16570867728950E'"},
      {dkWideMemo, BlobOf(u"long ë"), "'long ë'"},
      {dkGuid, "{0F8FAD5B-D9CB-469F-A165-70867728950E}", "'0f8fad5b-d9cb-469f-a165-70867728950e'"},
      {dkXml, "<a/>", "'<a/>'"},
  };
  const auto records = connection->CreateRecordSet();
  records->SetConnection(connection.get());
  for (const auto& [type, value, bound] : cases) {
    records->SetSQL("SELECT quote(?)");
    // The parameter belongs to the statement just set, so it is fetched again for each case. The
    // input and output direction is what brings the value back into it for the comparison below.
    TParamDesc& param = records->GetCommand().GetParams()[0];
    Set(param, type, value);
    param.SetParamType(TParamDirection::pdInputOutput);
    records->Open();
    EXPECT_EQ(ReadAll(*records).at(0).at(0), bound);
    records->Close();
    if (type == dkGuid) continue;  // in another spelling
    // A blob is an object, so its text is compared and not the variant.
    if (value.Is<TVariant::Object>())
      EXPECT_EQ(param.GetItemBlob(0).GetAsWideString(), u"long ë");
    else
      EXPECT_EQ(param.GetValue(), value) << bound;
  }
}

TEST_F(AdoNetCommand, TheEngineHasADirectionForEachOfOurs) {
  using enum TParamDirection;
  for (const TParamDirection type : {pdInput, pdOutput, pdInputOutput, pdResult})
    EXPECT_EQ(AdoNetDirectionToParamType(ParamTypeToAdoNetDirection(type)), type);
  // An unknown direction goes out as input and would come back as pdInput, so it is kept out of
  // the loop above.
  EXPECT_EQ(ParamTypeToAdoNetDirection(pdUnknown), TAdoNetParameterDirection::anpdInput);
  EXPECT_THROW(AdoNetDirectionToParamType(TAdoNetParameterDirection{4}), Exception);
}

TEST_F(AdoNetCommand, SixteenBytesAreAGuidWhereTheSizeSaysSo) {
  connection->ExecuteSQL("CREATE TABLE t (v TEXT)");
  const auto insert = Command("INSERT INTO t VALUES (quote(:v))");
  TParamDesc& param = insert->GetParams()[0];
  // The value stays the same and the declared size decides: at 16 the bytes arrive as a GUID text,
  // at 20 as a blob. In the text the first three groups show their bytes in reverse, 5B AD 8F 0F
  // as 0f8fad5b.
  Set(param, dkBytes, kGuidBytes);
  param.SetSize(16);
  insert->Execute();
  param.SetSize(20);
  insert->Execute();
  EXPECT_EQ(Query("SELECT v FROM t"), (std::vector<TRow>{{"'0f8fad5b-d9cb-469f-a165-70867728950e'"},
                                                         {"X'5BAD8F0FCBD99F46A16570867728950E'"}}));
}

TEST_F(AdoNetCommand, ExecutesOnceForEachResultThatIsRead) {
  connection->ExecuteSQL("CREATE TABLE t (id INTEGER PRIMARY KEY)");
  // RETURNING makes this INSERT a cursor, so executing it writes a row and opens a result at once.
  // A second Execute while that result is open must not write again; after Close it does.
  const auto insert = Command("INSERT INTO t DEFAULT VALUES RETURNING id");
  insert->Execute();
  EXPECT_EQ(insert->GetCommandType(), TCommandType::ctCursor);
  insert->Execute();  // as whoever opens a result does
  EXPECT_EQ(Count(), "1");
  insert->Close();
  insert->Execute();
  EXPECT_EQ(Count(), "2");
}

TEST_F(AdoNetCommand, APreparedStatementRunsWithEachSetOfParameters) {
  connection->ExecuteSQL("CREATE TABLE t (id INT, name TEXT)");
  const auto insert = Command("INSERT INTO t VALUES (?, ?)");
  insert->Prepare();
  // The second parameter is left without a value and has to arrive as NULL.
  for (const std::int32_t id : {1, 2}) {
    Set(insert->GetParams()[0], dkInt32, id);
    insert->Execute();
    EXPECT_EQ(insert->GetProp(prRowsAffected), TVariant(1));
    EXPECT_TRUE(insert->GetPrepared());
  }
  EXPECT_EQ(Query("SELECT id, name FROM t"), (std::vector<TRow>{{"1", "NULL"}, {"2", "NULL"}}));
  const auto update = Command("UPDATE t SET name = 'x'");
  update->Execute();
  EXPECT_EQ(update->GetProp(prRowsAffected), TVariant(2));
  EXPECT_FALSE(update->GetPrepared());
}

TEST_F(AdoNetCommand, ReportsHowAStatementWithoutRowsEnded) {
  connection->ExecuteSQL("CREATE TABLE t (a INT UNIQUE)");
  std::string reports;
  // The second INSERT breaks the UNIQUE rule and reports a failure. SELECT returns rows and
  // reports nothing, which leaves two reports for three statements.
  for (const char* sql : {"INSERT INTO t VALUES (1)", "INSERT INTO t VALUES (1)", "SELECT 1"}) {
    const auto command = Command(sql);
    command->AfterBatchExecute = [&](bool success) { reports += success ? "done " : "failed "; };
    try {
      command->Execute();
    } catch (const EAdoNetError&) {
    }
  }
  EXPECT_EQ(reports, "done failed ");
}

TEST_F(AdoNetCommand, TheEngineTellsWhetherAStatementReturnsRows) {
  connection->ExecuteSQL("CREATE TABLE t AS SELECT 1 AS id");
  // The first word does not settle it: WITH can lead to an INSERT, and VALUES returns rows without
  // any SELECT. The type is asked for before the first Execute.
  const auto insert = Command("WITH x AS (SELECT 2) INSERT INTO t SELECT * FROM x");
  EXPECT_EQ(insert->GetCommandType(), TCommandType::ctStatement);
  insert->Execute();
  EXPECT_EQ(Count(), "2");
  EXPECT_EQ(Query("VALUES (7)"), (std::vector<TRow>{{"7"}}));
}

TEST_F(AdoNetCommand, RefusesWhatItCannotRun) {
  const auto failure = [](TDynamicsCommand& command) {
    return Failure<Exception>([&] { command.Execute(); });
  };
  EXPECT_EQ(failure(*Command("  ")), "No SQL statement provided");
  // One command is spoilt in one way after another, so each refusal has to leave it fit for the
  // next attempt.
  const auto command = Command("SELECT ?");
  command->GetParams()[0].SetValue(1);  // without a data type
  EXPECT_EQ(failure(*command), "Parameter: p1 Unsupported data type");
  // A memo expects a blob, and a bare TVariantObject is none. The next value, 200, lies above 127,
  // the largest dkInt8.
  Set(command->GetParams()[0], dkMemo, TVariant::Object(MakeRef<TVariantObject>()));
  EXPECT_EQ(failure(*command), "Parameter: p1 Cannot convert type");
  Set(command->GetParams()[0], dkInt8, 200);
  EXPECT_EQ(failure(*command), "Parameter: p1 Cannot convert type");
  EXPECT_EQ(Failure<Exception>([&] { command->ExecuteBatch(1, 0); }),
            "Execute Batch is not supported");
  command->SetConnection(nullptr);
  EXPECT_EQ(failure(*command), "Connection is not defined");
  TDynamicsConnection closed;
  command->SetConnection(&closed);
  EXPECT_EQ(failure(*command), "Connection is not connected");
}

// Every engine call on the way fails once; afterwards the same command does its work, and nothing
// of the engine is left.
TEST_F(AdoNetCommand, AFailureAnywhereLeavesTheCommandUsable) {
  connection->ExecuteSQL("CREATE TABLE t (id INT)");
  connection->ExecuteSQL("CREATE TABLE one (id INT)");
  connection->ExecuteSQL("INSERT INTO one VALUES (1)");
  const auto insert = Command("INSERT INTO t VALUES (?)");
  Set(insert->GetParams()[0], dkInt32, 1);
  const auto select = connection->CreateRecordSet();
  select->SetConnection(connection.get());
  select->SetSQL("SELECT id FROM one WHERE id = ?");
  Set(select->GetCommand().GetParams()[0], dkInt32, 1);
  // Counted while both commands exist, so that a surplus later comes from one of the runs.
  const std::int32_t handles = LiveHandles();

  const std::vector<std::string> execution{
      "CreateConnectionCommand", "SetCommandTimeout",      "SetCommandType",
      "SetCommandText",          "GetCommandParameters",   "ClearParameters",
      "CreateCommandParameter",  "SetParameterName",       "SetParameterDirection",
      "SetParameterDbType",      "SetParameterAsInt32",    "AddParameter",
      "ExecuteCommandReader2",   "GetDataReaderFieldCount"};
  std::vector<std::string> entries = execution;
  entries.insert(entries.end(),
                 {"PrepareCommand", "GetDataReaderRecordsAffected", "CloseDataReader"});
  for (const bool isPrepared : {false, true})
    for (const std::string& entry : entries) {
      // Without Prepare this entry is not called, so the fault would not strike and would stay
      // ordered.
      if (!isPrepared && entry == "PrepareCommand") continue;
      const auto run = [&] {
        if (isPrepared) insert->Prepare();
        insert->Execute();
        insert->Unprepare();
      };
      // The fault strikes the first call of the entry and is then spent. The first run breaks off
      // partway, and the second has to cope with whatever that left.
      OrderFaults((entry + "@1:fail=broken").c_str());
      EXPECT_TRUE(Failure<EAdoNetError>(run).ends_with("broken")) << entry;
      // Failure gives an empty text when nothing is thrown.
      EXPECT_EQ(Failure<Exception>(run), "") << entry;
      EXPECT_EQ(LiveHandles(), handles) << entry;
    }

  entries = execution;
  entries.insert(entries.end(),
                 {"GetDataReaderSchemaTable", "CreateDataTableReader", "GetDataTableColumns",
                  "IndexOfColumnName", "ReadDataReader", "GetFieldAsString", "GetFieldAsInt32"});
  for (const bool isPrepared : {false, true})
    for (const std::string& entry : entries) {
      const auto run = [&] {
        if (isPrepared) select->Prepare();
        select->Open();
        EXPECT_EQ(ReadAll(*select), (std::vector<TRow>{{"1"}}));
      };
      OrderFaults((entry + "@1:fail=broken").c_str());
      EXPECT_TRUE(Failure<EAdoNetError>(run).ends_with("broken")) << entry;
      // A run leaves its result open, and a failed one may leave half of it, so both are cleared
      // here before the next run and before the handles are counted.
      select->Close();
      select->Unprepare();
      EXPECT_EQ(Failure<Exception>(run), "") << entry;
      select->Close();
      select->Unprepare();
      EXPECT_EQ(LiveHandles(), handles) << entry;
    }
}

TEST_F(AdoNetCommand, ALineThatBreaksWhileRowsAreFetchedIsAnError) {
  const auto records =
      Open("WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 60) SELECT i FROM n");
  // A read that fails must not pass for the end of the rows, or FetchAll would stop short without
  // a word. Afterwards the same record set has to deliver all 60 again.
  OrderFaults("ReadDataReader@10:fail=line broke");
  EXPECT_EQ(Failure<EAdoNetError>([&] { records->FetchAll(); }), "line broke");
  records->Close();
  records->Open();
  records->FetchAll();
  EXPECT_EQ(records->GetRecordCount(), 60);
}

TEST_F(AdoNetCommand, StopsAfterItsTimeOut) {
  // The recursion has no end, and max needs all rows before it can give one, so Execute itself is
  // held up until the time-out. That is lowered from 60 to keep the test short.
  const auto command =
      Command("WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT max(i) FROM n");
  EXPECT_EQ(command->GetProp(prCommandTimeout), TVariant(60));
  command->SetProp(prCommandTimeout, 1);
  EXPECT_EQ(Failure<EAdoNetError>([&] { command->Execute(); }), "Timeout expired.");
}

}  // namespace
}  // namespace vornask
