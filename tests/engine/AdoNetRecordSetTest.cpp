// Columns as the record set describes and fetches them.
#include "EngineRecorder.h"
#include "Provider.h"
#include "engine/bridge/AdoNetErrors.h"

namespace vornask {
namespace {

using AdoNetRecordSet = ProviderTest;

const TQXFieldDesc& FieldOf(const TQXRecordSet& records) { return records.Field(0); }

TEST_F(AdoNetRecordSet, FetchesEveryTypeOfTheEngine) {
  const EngineRecorder recorder(connection->GetEngineConnection().GetApi());
  const struct {
    const char* getter;
    const char* type;
    const char* literal;
    std::uint16_t dbType;
    TDataType dataType;
    int length, scale;
    const char* value;
  } cases[] = {
      {"String", "TEXT AnsiString(20)", "'Zoë'", 3001, dkString, 20, 0, "Zoë"},
      {"Bytes", "BLOB Binary(8)", "X'4100FF'", 3002, dkVarBytes, 8, 0, "4100FF"},
      {"Byte", "Byte", "255", 3003, dkUInt8, 0, 0, "255"},
      {"Boolean", "Boolean", "1", 3004, dkBoolean, 0, 0, "True"},
      {"Double", "Currency", "922337203685477", 3005, dkCurrency, 0, 0, "922337203685477"},
      {"CharpTicks", "TEXT Date", "'2024-02-29'", 3006, dkDate, 0, 0, "2024-02-29"},
      {"CharpTicks", "TEXT DateTime", "'1899-12-28 18:00:00.5'", 3007, dkDateTime, 0, 0,
       "1899-12-28 18:00:00.500000"},
      {"Double", "TEXT Decimal(9,2)", "'1234567.89'", 3008, dkDouble, 9, 2, "1234567.89"},
      {"Double", "Double", "0.1", 3009, dkDouble, 0, 0, "0.1"},
      {"String", "TEXT Guid", "'0F8FAD5B-D9CB-469F-A165-70867728950E'", 3010, dkGuid, 38, 0,
       "0F8FAD5B-D9CB-469F-A165-70867728950E"},
      {"Int16", "Int16", "-32768", 3011, dkInt16, 0, 0, "-32768"},
      {"Int32", "Int32", "-2147483648", 3012, dkInt32, 0, 0, "-2147483648"},
      {"Int64", "Int64", "-9223372036854775808", 3013, dkInt64, 0, 0, "-9223372036854775808"},
      {"Int16", "SByte", "-128", 3015, dkInt8, 0, 0, "-128"},
      {"Float", "Single", "0.5", 3016, dkSingle, 0, 0, "0.5"},
      {"String", "TEXT String(20)", "'Zoë \U0001F600'", 3017, dkWideString, 20, 0,
       "Zoë \U0001F600"},
      {"CharpTicks", "TEXT Time", "'13:05:07'", 3018, dkTime, 0, 0, "1899-12-30 13:05:07"},
      {"Int32", "UInt16", "65535", 3019, dkUInt16, 0, 0, "65535"},
      {"Int64", "UInt32", "4294967295", 3020, dkUInt32, 0, 0, "4294967295"},
      {"Int64", "UInt64", "9223372036854775807", 3021, dkUInt64, 0, 0, "9223372036854775807"},
      {"String", "TEXT AnsiStringFixedLength(4)", "'ab'", 3023, dkString, 4, 0, "ab"},
      {"String", "TEXT StringFixedLength(4)", "'ab'", 3024, dkWideString, 4, 0, "ab"},
      {"String", "TEXT Xml", "'<a>ë</a>'", 3025, dkString, 0, 0, "<a>ë</a>"},
      {"CharpTicks", "TEXT DateTime2", "'2024-02-29 13:05:07.123456'", 3026, dkSQLTimeStamp, 0, 0,
       "2024-02-29 13:05:07.123456"},
      {"CharpTicksOffset", "TEXT DateTimeOffset", "'2024-02-29 13:05:07-05:30'", 3027,
       dkSQLTimeStampOffset, 0, 0, "2024-02-29 13:05:07 -05:30"},
  };
  for (const auto& [getter, type, literal, dbType, dataType, length, scale, value] : cases) {
    connection->ExecuteSQL("DROP TABLE IF EXISTS t");
    connection->ExecuteSQL(std::string("CREATE TABLE t (v ") + type + ")");
    connection->ExecuteSQL(std::string("INSERT INTO t VALUES (") + literal + "), (NULL)");
    const auto records = Open("SELECT v FROM t");
    const std::string calls = EngineRecorder::Take();
    EXPECT_NE(calls.find(std::string("GetFieldAs") + getter + " 0\nReadDataReader\n"), calls.npos)
        << type;
    const TQXFieldDesc& field = FieldOf(*records);
    EXPECT_EQ(field.DBType, dbType) << type;
    EXPECT_EQ(field.DataType, dataType) << type;
    EXPECT_EQ(field.Length, length) << type;
    EXPECT_EQ(field.Scale, scale) << type;
    const auto rows = ReadAll(*records);
    ASSERT_EQ(rows.size(), 2u) << type;
    EXPECT_EQ(rows[0][0], value) << type;
    EXPECT_EQ(rows[1][0], "NULL") << type;
  }
}

TEST_F(AdoNetRecordSet, OptionsAndLengthDecideHowLongValuesAreHeld) {
  using TOptions = std::vector<TOption>;
  const struct {
    const char* type;
    TOptions on, off;
    TDataType dataType;
    int length, scale, size;
  } cases[] = {
      {"String(20)", {}, {prInlineLongValues}, dkWideString, 20, 0, 44},
      {"String(100)", {}, {prInlineLongValues}, dkHeapWideString, 100, 0, 10},
      {"String(100)", {}, {}, dkWideString, 100, 0, 204},
      {"String(300)", {}, {}, dkWideString, 300, 0, 604},
      {"String(300)", {}, {prLongTextAsString}, dkWideMemo, 0, 0, 8},
      {"String(4001)", {}, {}, dkWideMemo, 0, 0, 8},
      {"String", {}, {}, dkWideMemo, 0, 0, 8},
      {"AnsiString(100)", {}, {prInlineLongValues}, dkHeapString, 100, 0, 10},
      {"Binary(5000)", {}, {}, dkBlob, 0, 0, 8},
      {"Decimal(40,10)", {}, {}, dkDouble, 40, 10, 8},
      {"Decimal(40,10)", {prEnableFmtBCD, prEnableBCD}, {}, dkFmtBCD, 32, 10, 34},
      {"Decimal(40,10)", {prEnableBCD}, {}, dkBCD, 18, 4, 8},
  };
  for (const auto& [type, on, off, dataType, length, scale, size] : cases) {
    connection->ExecuteSQL("DROP TABLE IF EXISTS t");
    connection->ExecuteSQL(std::string("CREATE TABLE t (v TEXT ") + type + ")");
    const auto records = connection->CreateRecordSet();
    records->SetConnection(connection.get());
    for (const TOption option : on) records->GetCommand().SetProp(option, true);
    for (const TOption option : off) records->SetProp(option, false);
    records->SetSQL("SELECT v FROM t");
    records->InitFieldDescs();
    const TQXFieldDesc& field = FieldOf(*records);
    EXPECT_EQ(field.DataType, dataType) << type;
    EXPECT_EQ(field.Length, length) << type;
    EXPECT_EQ(field.Scale, scale) << type;
    EXPECT_EQ(field.Size, size) << type;
  }
}

TEST_F(AdoNetRecordSet, KeepsEveryDigitOfADecimal) {
  connection->ExecuteSQL("CREATE TABLE t (v TEXT Decimal(30,10))");
  connection->ExecuteSQL("INSERT INTO t VALUES ('12345678901234567890.0123456789')");
  connection->SetProp(prEnableFmtBCD, true);
  EXPECT_EQ(Query("SELECT v FROM t"), (std::vector<TRow>{{"12345678901234567890.0123456789"}}));
  connection->ExecuteSQL("UPDATE t SET v = '-12345678901234.56785'");
  connection->SetProp(prEnableFmtBCD, false);
  connection->SetProp(prEnableBCD, true);
  EXPECT_EQ(Query("SELECT v FROM t"), (std::vector<TRow>{{"-12345678901234.5679"}}));
}

TEST_F(AdoNetRecordSet, ColumnsKnowTheirTableAndTheirPart) {
  connection->ExecuteSQL(
      "CREATE TABLE orders (id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT String(9) NOT NULL, "
      "note TEXT String(9))");
  connection->ExecuteSQL("CREATE TABLE \"order lines\" (id INT)");
  const auto records =
      Open("SELECT o.id, name AS n, note, l.id, 1 AS one FROM orders o, \"order lines\" l");
  const struct {
    const char *name, *actualName, *table;
    bool isKey, isAutoIncrement, isRequired;
  } expected[] = {
      {"id", "id", "orders", true, true, false},
      {"n", "name", "orders", false, false, true},
      {"note", "note", "orders", false, false, false},
      {"id_1", "id", "\"order lines\"", false, false, false},
      {"one", "", nullptr, false, false, false},
  };
  ASSERT_EQ(records->GetFields().Count(), 5);
  for (int i = 0; i < 5; ++i) {
    const TQXFieldDesc& field = records->Field(i);
    const auto& [name, actualName, table, isKey, isAutoIncrement, isRequired] = expected[i];
    EXPECT_EQ(field.Name, name);
    EXPECT_EQ(field.ActualName, actualName) << name;
    EXPECT_EQ(field.IsKey, isKey) << name;
    EXPECT_EQ(field.IsAutoIncrement, isAutoIncrement) << name;
    EXPECT_EQ(field.Required, isRequired) << name;
    ASSERT_EQ(field.TableInfo != nullptr, table != nullptr) << name;
    if (table) {
      EXPECT_EQ(field.TableInfo->TableName, table);
    }
  }
  ASSERT_EQ(records->GetKeyFieldDescs().size(), 1u);
  EXPECT_EQ(records->GetKeyFieldDescs()[0]->Name, "id");
}

TEST_F(AdoNetRecordSet, AMappingRuleChangesHowAColumnIsFetched) {
  connection->ExecuteSQL("CREATE TABLE t (g TEXT Guid, n TEXT Decimal(9,0))");
  connection->ExecuteSQL("INSERT INTO t VALUES ('0f8fad5b-d9cb-469f-a165-70867728950e', '-7')");
  connection->GetMapRules().AddRule({.DBType = 3010, .DataType = dkString});
  connection->GetMapRules().AddRule({.DBType = 3008, .DataType = dkInt64});
  const auto records = Open("SELECT g, n FROM t");
  EXPECT_EQ(records->Field(0).DataType, dkString);
  EXPECT_EQ(records->Field(1).DataType, dkInt32);
  EXPECT_EQ(records->Field(1).MapDataType, dkInt64);
  EXPECT_EQ(ReadAll(*records), (std::vector<TRow>{{"0f8fad5b-d9cb-469f-a165-70867728950e", "-7"}}));
}

TEST_F(AdoNetRecordSet, TextsLongerThanTheirColumnStayWhole) {
  connection->ExecuteSQL("CREATE TABLE t (a TEXT AnsiString(3), w TEXT String(3))");
  connection->ExecuteSQL("INSERT INTO t VALUES ('äöüß', 'ab😀')");
  EXPECT_EQ(Query("SELECT a, w FROM t"), (std::vector<TRow>{{"äöüß", "ab😀"}}));
}

TEST_F(AdoNetRecordSet, FetchesBlockByBlock) {
  const auto records =
      Open("WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 60) SELECT i FROM n");
  EXPECT_EQ(records->GetRecordCount(), 25);
  records->SetToEnd();
  EXPECT_EQ(records->GetRecordCount(), 60);
  const auto rows = ReadAll(*records);
  EXPECT_EQ(rows.front(), TRow{"1"});
  EXPECT_EQ(rows.back(), TRow{"60"});
}

TEST_F(AdoNetRecordSet, OpenedAgainItKeepsItsFieldsAndClonesWhileTheyFit) {
  for (const bool isPrepared : {false, true}) {
    connection->ExecuteSQL("DROP TABLE IF EXISTS t");
    connection->ExecuteSQL("CREATE TABLE t (a INT)");
    connection->ExecuteSQL("INSERT INTO t VALUES (1), (3)");
    const auto records = connection->CreateRecordSet(), clone = connection->CreateRecordSet();
    records->SetConnection(connection.get());
    records->SetSQL("SELECT * FROM t");
    if (isPrepared) records->Prepare();
    records->SetProp(prFetchRows, 1);
    records->SetFilterText("a < 3");
    records->SetProp(prIndexFieldNames, "a DESC");
    records->Open();
    clone->AssignSourceData(*records);
    int descriptions = 0;
    records->FieldsChangedHook = [&] { ++descriptions; };
    connection->ExecuteSQL("INSERT INTO t VALUES (2)");
    records->Reopen();
    EXPECT_EQ(descriptions, 0);
    EXPECT_EQ(ReadAll(*clone), (std::vector<TRow>{{"2"}, {"1"}}));

    records->GetMapRules().AddRule({.FieldName = "a", .DataType = dkString});
    records->Reopen();
    records->Reopen();
    EXPECT_EQ(records->Field(0).MapDataType, dkString);
    EXPECT_EQ(descriptions, 1);
    connection->ExecuteSQL("ALTER TABLE t ADD b INT DEFAULT 5");
    records->Reopen();
    EXPECT_EQ(ReadAll(*clone), (std::vector<TRow>{{"2", "5"}, {"1", "5"}}));
    connection->ExecuteSQL("UPDATE t SET b = 'text'");
    records->Reopen();
    EXPECT_EQ(ReadAll(*clone), (std::vector<TRow>{{"2", "text"}, {"1", "text"}}));

    records->GetMapRules().Enabled = false;
    clone->FieldsChangedHook = [&] { descriptions = 0; };
    records->Reopen();
    EXPECT_EQ(records->Field(0).GetMapDataType(), dkInt32);
    EXPECT_EQ(descriptions, 0) << "a clone has the same fields";
    connection->ExecuteSQL("DROP TABLE t");
    connection->ExecuteSQL("CREATE TABLE t (a INT, b TEXT String(5))");
    records->Reopen();
    connection->ExecuteSQL("DROP TABLE t");
    connection->ExecuteSQL("CREATE TABLE t (a INT, b TEXT String(50))");
    records->Reopen();
    EXPECT_EQ(records->Field(1).Length, 50) << "what is written would be cut";

    connection->ExecuteSQL("DROP TABLE t");
    EXPECT_THROW(records->Reopen(), EAdoNetError);
    EXPECT_FALSE(records->GetActive() || clone->GetActive());
  }
}

TEST_F(AdoNetRecordSet, APreparedQueryHasTheColumnsThatItsTableHasNow) {
  const auto records = connection->CreateRecordSet();
  const auto create = [&](std::string_view columns) {
    connection->ExecuteSQL("DROP TABLE IF EXISTS t");
    connection->ExecuteSQL("CREATE TABLE t (" + std::string(columns) + ")");
    connection->ExecuteSQL("INSERT INTO t DEFAULT VALUES");
  };
  create("a INT DEFAULT 1, b TEXT String(9) DEFAULT 'x'");
  records->SetConnection(connection.get());
  records->SetSQL("SELECT * FROM t");
  records->Prepare();
  const struct {
    const char *columns, *names;
    TRow row;
  } tables[] = {
      {"b TEXT String(9) DEFAULT 'x', a INT DEFAULT 1", "b a ", {"x", "1"}},
      {"c INT DEFAULT 2, a INT DEFAULT 1", "c a ", {"2", "1"}},
      {"c TEXT String(9) DEFAULT 'x'", "c ", {"x"}},
      {"c TEXT String(9) DEFAULT 'x', d INT DEFAULT 3", "c d ", {"x", "3"}},
  };
  for (const auto& [columns, names, row] : tables) {
    create(columns);
    records->Open();
    std::string found;
    for (const auto& field : records->GetFields()) found += field->Name + " ";
    EXPECT_EQ(found, names);
    EXPECT_EQ(ReadAll(*records), std::vector<TRow>{row});
    records->Close();
  }
  records->Open();
  records->Unprepare();
  records->Reopen();
  EXPECT_EQ(ReadAll(*records), (std::vector<TRow>{{"x", "3"}}));
}

TEST_F(AdoNetRecordSet, OpensAgainAfterAHookClosedIt) {
  connection->ExecuteSQL("CREATE TABLE t (a INT)");
  connection->ExecuteSQL("INSERT INTO t VALUES (1), (2)");
  for (const bool isPrepared : {false, true}) {
    const auto records = connection->CreateRecordSet();
    records->SetConnection(connection.get());
    records->SetSQL("SELECT a FROM t");
    records->SetProp(prFetchRows, 1);
    if (isPrepared) records->Prepare();
    records->Open();
    records->FetchCancelHook = [&] {
      records->Close();
      return false;
    };
    records->FetchAll();
    records->FetchCancelHook = nullptr;
    records->Open();
    EXPECT_EQ(ReadAll(*records), (std::vector<TRow>{{"1"}, {"2"}}));
  }
}

TEST_F(AdoNetRecordSet, AStatementWithoutRowsHasNoColumns) {
  connection->ExecuteSQL("CREATE TABLE t (v)");
  const auto open = [&] { Open("INSERT INTO t VALUES (1)"); };
  EXPECT_EQ(Failure<EAdoNetError>(open), "SQL statement doesn't return rows");
}

}  // namespace
}  // namespace vornask
