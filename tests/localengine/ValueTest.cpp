// Types of columns, and values that go in as parameters and come out as cells.

#include <limits>

#include "EngineTest.h"

namespace {

// The number that a schema table's row holds in the named column; -1 for NULL.
std::int32_t SchemaNumber(Handle schemaReader, const std::u16string& name) {
  std::int32_t column = 0, null = 0, value = 0;
  EXPECT_EQ(Engine().GetFieldOrdinal(schemaReader, TEXT(name), &column), 0);
  EXPECT_EQ(Engine().GetFieldIsDBNull(schemaReader, column, &null), 0);
  // NULL is answered before the number is fetched, so the tables of expected values below can
  // write -1 where a column has no size, precision or scale.
  if (null) return -1;
  EXPECT_EQ(Engine().GetFieldAsInt32(schemaReader, column, &value), 0);
  return value;
}

// Both helpers pass the reader they open to Keep, together with the function that releases it, so
// a test can use the returned handle inside a larger expression.
class ValueTest : public EngineTest {
 protected:
  // Stands on the first row of the table that describes the reader's columns.
  Handle Describe(Handle reader) {
    Handle table = nullptr, rows = nullptr;
    std::int32_t more = 0;
    EXPECT_EQ(Engine().GetDataReaderSchemaTable(reader, &table), 0) << Error(reader);
    EXPECT_EQ(Engine().CreateDataTableReader(table, &rows), 0);
    // The schema table has one row for each column of the reader, so a query of one column is
    // fully described by the row reached here. A test with several columns goes on reading from
    // this position.
    EXPECT_EQ(Engine().ReadDataReader(rows, &more), 0);
    // The table's own handle is given up while its reader is still in use, so the reader has to
    // work without it.
    Engine().ReleaseDataTable(table);
    return Keep(rows, Engine().ReleaseDataReader);
  }

  // The reader of "SELECT :v", standing on its row.
  Handle ReadBack(Handle command) {
    // Each call executes the command again with the value its parameter has at that moment, so a
    // test can set a new value and read it back through the same command.
    Handle reader = nullptr;
    std::int32_t more = 0;
    EXPECT_EQ(Engine().ExecuteCommandReader(command, &reader), 0) << Error(command);
    EXPECT_EQ(Engine().ReadDataReader(reader, &more), 0);
    // The cell getters need a current row, so a missing row is reported here and not as a puzzling
    // failure of the getter.
    EXPECT_EQ(more, 1);
    return Keep(reader, Engine().ReleaseDataReader);
  }
};

// A number in brackets means different things by type: it is the size for texts and binaries, as
// in varchar(30), but the precision for VarNumeric(9). A leading TEXT leaves the type to the word
// after it, so "TEXT Decimal(30, 10)" is still 7. The SQL names share numbers with the others:
// INTEGER gives 12 like Int64, varchar gives 16 like String, and DOUBLE PRECISION gives 8 like
// Double.
TEST_F(ValueTest, TheDeclaredTypeNamesTheColumnsType) {
  struct {
    const char* declared;
    std::int32_t type, size, precision, scale;
  } constexpr kCases[] = {
      {"AnsiString(20)", 0, 20, -1, -1},
      {"Binary(8)", 1, 8, -1, -1},
      {"Byte", 2, -1, -1, -1},
      {"Boolean", 3, -1, -1, -1},
      {"Currency", 4, -1, -1, -1},
      {"Date", 5, -1, -1, -1},
      {"DateTime", 6, -1, -1, -1},
      {"TEXT Decimal(30, 10)", 7, -1, 30, 10},
      {"Double", 8, -1, -1, -1},
      {"Guid", 9, -1, -1, -1},
      {"Int16", 10, -1, -1, -1},
      {"Int32", 11, -1, -1, -1},
      {"Int64", 12, -1, -1, -1},
      {"Object", 13, -1, -1, -1},
      {"SByte", 14, -1, -1, -1},
      {"Single", 15, -1, -1, -1},
      {"TEXT String(4000)", 16, 4000, -1, -1},
      {"Time", 17, -1, -1, -1},
      {"UInt16", 18, -1, -1, -1},
      {"UInt32", 19, -1, -1, -1},
      {"TEXT UInt64", 20, -1, -1, -1},
      {"VarNumeric(9)", 21, -1, 9, -1},
      {"AnsiStringFixedLength(3)", 22, 3, -1, -1},
      {"StringFixedLength(3)", 23, 3, -1, -1},
      {"Xml", 25, -1, -1, -1},
      {"DateTime2", 26, -1, -1, -1},
      {"DateTimeOffset", 27, -1, -1, -1},
      {"INTEGER", 12, -1, -1, -1},
      {"varchar(30)", 16, 30, -1, -1},
      {"DOUBLE PRECISION", 8, -1, -1, -1},
  };
  for (const auto& [declared, type, size, precision, scale] : kCases) {
    // The table stays empty, so no stored value can influence the answer and the declaration alone
    // decides it.
    Run("CREATE TABLE t (c " + std::string(declared) + ")");
    const Handle schema = Describe(Query("SELECT c FROM t"));
    EXPECT_EQ(SchemaNumber(schema, u"ProviderType"), type) << declared;
    EXPECT_EQ(SchemaNumber(schema, u"ColumnSize"), size) << declared;
    EXPECT_EQ(SchemaNumber(schema, u"NumericPrecision"), precision) << declared;
    EXPECT_EQ(SchemaNumber(schema, u"NumericScale"), scale) << declared;
    // Every case creates a table of the same name, so it has to be gone before the next turn.
    Run("DROP TABLE t");
  }
}

// NULL has no say in the type: NULL, 10 and 2.5 together give 8, the type of 1.5. A mixture of a
// number and a text gives 16, and so does a result without rows or with nothing but NULL. The
// recursive query counts from 1 to 20000 and yields 0.5 in its last row alone, so a look at the
// first rows would wrongly give 12.
TEST_F(ValueTest, AnExpressionTakesTheTypeOfAllItsValues) {
  struct {
    const char* sql;
    std::int32_t type;
  } constexpr kCases[] = {
      {"SELECT count(*)", 12},
      {"SELECT 1.5", 8},
      {"SELECT x'00'", 1},
      {"SELECT 'a' || 'b'", 16},
      {"SELECT NULL", 16},
      {"SELECT 1 WHERE 0", 16},
      {"VALUES (NULL), (10), (2.5)", 8},
      {"VALUES (1), ('one')", 16},
      {"WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 20000) "
       "SELECT iif(i < 20000, i, 0.5) FROM n",
       8},
  };
  for (const auto& [sql, type] : kCases)
    EXPECT_EQ(SchemaNumber(Describe(Query(sql)), u"ProviderType"), type) << sql;
}

// The declared type stands as long as the values fit it. Otherwise the column gets a wider type,
// and text (16) when nothing narrower can hold everything.
TEST_F(ValueTest, ADeclaredTypeGivesWayToValuesThatItDoesNotHold) {
  Run("CREATE TABLE t (flag BIT, small INT, large BIGINT, price FLOAT, day DATE, name TEXT)");
  // These values fit their declarations. 9999999999 is beyond 32 bits, but its column is a BIGINT.
  Run("INSERT INTO t VALUES (1, 2, 9999999999, 2.5, '2024-02-29', 'a')");
  Run("CREATE TABLE loose (small INT, day DATE, at DATETIME, ratio FLOAT)");
  // Three of these values break their declaration: 9999999999 is too large for INT, so small
  // becomes 12; day holds a plain number and becomes 12 too; the offset in at makes it 27. The
  // text 'NaN' is still a value of a FLOAT, so ratio stays 8.
  Run("INSERT INTO loose VALUES (9999999999, 1709164800, '2024-02-29 13:05+02:00', 'NaN')");
  // The views put the union one level down, so the type has to be found through a view as well:
  // BIGINT with INT gives 12, and text with FLOAT gives 16.
  Run("CREATE VIEW numbers AS SELECT large AS n FROM t UNION ALL SELECT small FROM t");
  Run("CREATE VIEW mixed AS SELECT name AS n FROM t UNION ALL SELECT price FROM t");
  // Dates widen step by step. A NULL or a midnight in zone Z leaves a DATE at 5, a time of
  // 13:05:07 makes it 6, and an offset of +02:00 makes it 27. Midnight Z beside '13:05' is 27 as
  // well, since the zone counts once a time has to be kept. '007' turns a number column into text,
  // because as a number it would come back as 7.
  struct {
    const char* sql;
    std::int32_t type;
  } constexpr kCases[] = {
      {"SELECT price FROM t UNION ALL SELECT 'total'", 16},
      {"SELECT day FROM t UNION ALL SELECT name FROM t", 16},
      {"SELECT day FROM t UNION ALL SELECT NULL", 5},
      {"SELECT day FROM t UNION ALL SELECT '2024-02-29 13:05:07'", 6},
      {"SELECT day FROM t UNION ALL SELECT '2024-02-29 00:00+02:00' UNION ALL SELECT '13:05'", 27},
      {"SELECT day FROM t UNION ALL SELECT '2024-02-29 00:00Z' UNION ALL SELECT '13:05'", 27},
      {"SELECT day FROM t UNION ALL SELECT '2024-02-29 00:00Z'", 5},
      {"SELECT flag FROM t UNION ALL SELECT small FROM t", 12},
      {"SELECT small FROM t UNION ALL SELECT price FROM t", 8},
      {"SELECT small FROM t UNION ALL SELECT 3", 11},
      {"SELECT small FROM t UNION ALL SELECT '007'", 16},
      {"SELECT n FROM numbers", 12},
      {"SELECT n FROM mixed", 16},
      {"SELECT small FROM loose", 12},
      {"SELECT day FROM loose", 12},
      {"SELECT at FROM loose", 27},
      {"SELECT at FROM loose UNION ALL SELECT 'never'", 16},
      {"SELECT ratio FROM loose", 8},
      {"SELECT price FROM t UNION ALL SELECT '007'", 16},
  };
  for (const auto& [sql, type] : kCases)
    EXPECT_EQ(SchemaNumber(Describe(Query(sql)), u"ProviderType"), type) << sql;
}

// While the parameter has no value, an expression whose rows depend on it is described as text,
// 16. The count is known to be 12 in advance, and the query without a parameter can be judged by
// its rows at once: 10 * 2 and 2.5 * 2 give 8.
TEST_F(ValueTest, AnExpressionWithAParameterHasItsTypeOnceItRuns) {
  Run("CREATE TABLE t (id INTEGER PRIMARY KEY, price DECIMAL(9, 2))");
  Run("INSERT INTO t VALUES (1, 10), (2, 2.5)");
  struct {
    const char* sql;
    std::int32_t before, running;
  } constexpr kCases[] = {
      {"SELECT price * 2 FROM t", 8, 8},
      {"SELECT count(*) FROM t WHERE id = :v", 12, 12},
      {"SELECT price * 2 FROM t WHERE id = :v", 16, 8},
      {"SELECT id + 1 FROM t ORDER BY id LIMIT :v", 16, 12},  // which can't be NULL
      {"SELECT :v", 16, 12},
  };
  for (const auto& [sql, before, running] : kCases) {
    const Handle command = Command(sql);
    constexpr std::int32_t kSchemaOnly = 2;
    // The same command is executed for both descriptions, so they differ just in the behavior and
    // in whether the parameter has been set.
    const auto type = [&](std::int32_t behavior) {
      Handle reader = nullptr;
      EXPECT_EQ(Engine().ExecuteCommandReader2(command, behavior, &reader), 0) << Error(command);
      return SchemaNumber(Describe(Keep(reader, Engine().ReleaseDataReader)), u"ProviderType");
    };
    // This has to come before the parameter gets its value, or there would be no undecided state
    // left to describe.
    EXPECT_EQ(type(kSchemaOnly), before) << sql;
    // With 2 as the id, the third query yields 2.5 * 2 and becomes 8. As a plain value the 2 is
    // described as 12, not 11, although it was set as a 32-bit integer.
    Engine().SetParameterAsInt32(Parameter(command, "v"), 2);
    EXPECT_EQ(type(0), running) << sql;
  }
}

// The statement inserts a row when it runs, so preparing and describing it must both stop short of
// running it. Its parameter is deliberately left without a value.
TEST_F(ValueTest, ADescriptionChangesNothing) {
  Run("CREATE TABLE t (id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL, note TEXT)");
  const Handle command = Command("INSERT INTO t (name) VALUES (:name) RETURNING *, id + 1");
  // This includes the bit 2 that the test above calls kSchemaOnly.
  constexpr std::int32_t kSchemaAndKeys = 6;
  Handle reader = nullptr;
  ASSERT_EQ(Engine().PrepareCommand(command), 0);
  ASSERT_EQ(Engine().ExecuteCommandReader2(command, kSchemaAndKeys, &reader), 0) << Error(command);
  const Handle schema = Describe(Keep(reader, Engine().ReleaseDataReader));
  // Name, table, ordinal, size, precision, scale, type, nullable, key, auto-increment.
  std::string rows;
  // Describe already stands on the first row, so the loop starts as if a read had succeeded and
  // reads the next row at the end of each turn.
  std::int32_t more = 1;
  for (; more; Engine().ReadDataReader(schema, &more)) {
    Handle name = nullptr;
    Engine().GetFieldAsString(schema, 0, &name);
    rows += Text(name);
    for (const char16_t* flag : {u"AllowDBNull", u"IsKey", u"IsAutoIncrement"})
      rows += " " + std::to_string(SchemaNumber(schema, flag));
    rows += "; ";
  }
  // The flags follow each name in the order of the loop: id is not nullable, is the key and counts
  // by itself. The expression id + 1 comes from no column, so it is nullable and has neither of
  // the other two.
  EXPECT_EQ(rows, "id 0 1 1; name 0 0 0; note 1 0 0; id + 1 1 0 0; ");
  // Had the statement run, RETURNING would have given a row here, and the count below would be 1.
  EXPECT_EQ(Rows(reader), "");
  EXPECT_EQ(Rows(Query("SELECT count(*) FROM t")), "0");
}

TEST_F(ValueTest, NumbersComeBackAsTheyWentIn) {
  const Api& engine = Engine();
  const Handle command = Command("SELECT :v");
  const Handle parameter = Parameter(command, "v");
  // Takes the setter and getter as arguments, so one body serves every number type. The value's
  // own type decides the type of the variable that the getter fills.
  const auto roundTrip = [&](auto value, auto set, auto get) {
    auto back = value;
    // The copy gives the variable its type, and the zero makes sure that a getter which writes
    // nothing is noticed, as none of the values tested is zero.
    back = 0;
    EXPECT_EQ(set(parameter, value), 0);
    EXPECT_EQ(get(parameter, &back), 0) << Error(parameter);
    EXPECT_EQ(back, value);
  };
  // The parameter must hold the value before the command runs, so the round trip through the
  // parameter comes first and the cell is read after it.
  const auto throughACell = [&](auto value, auto set, auto get, auto getField) {
    roundTrip(value, set, get);
    auto back = value;
    back = 0;
    const Handle reader = ReadBack(command);
    EXPECT_EQ(getField(reader, 0, &back), 0) << Error(reader);
    EXPECT_EQ(back, value);
  };
  constexpr auto kLowest = std::numeric_limits<std::int64_t>::min();
  constexpr auto kHighest = std::numeric_limits<std::uint64_t>::max();
  throughACell(1, engine.SetParameterAsBoolean, engine.GetParameterAsBoolean,
               engine.GetFieldAsBoolean);
  throughACell(std::uint8_t{255}, engine.SetParameterAsByte, engine.GetParameterAsByte,
               engine.GetFieldAsByte);
  throughACell(std::int16_t{-32768}, engine.SetParameterAsInt16, engine.GetParameterAsInt16,
               engine.GetFieldAsInt16);
  // Written as a subtraction because 2147483648 doesn't fit an int: its negation would have a
  // wider type, and the variable behind the getter's pointer would be of the wrong type.
  throughACell(-2147483647 - 1, engine.SetParameterAsInt32, engine.GetParameterAsInt32,
               engine.GetFieldAsInt32);
  throughACell(kLowest, engine.SetParameterAsInt64, engine.GetParameterAsInt64,
               engine.GetFieldAsInt64);
  // The comparison is exact, so a float must come back with the same bits even if it was widened
  // to a double on the way.
  throughACell(0.1f, engine.SetParameterAsFloat, engine.GetParameterAsFloat,
               engine.GetFieldAsFloat);
  throughACell(0.1, engine.SetParameterAsDouble, engine.GetParameterAsDouble,
               engine.GetFieldAsDouble);
  // From here on the values go through the parameter alone, without a cell getter of their own
  // type.
  roundTrip(std::int8_t{-128}, engine.SetParameterAsSByte, engine.GetParameterAsSByte);
  roundTrip(std::uint16_t{65535}, engine.SetParameterAsUInt16, engine.GetParameterAsUInt16);
  roundTrip(4294967295u, engine.SetParameterAsUInt32, engine.GetParameterAsUInt32);
  // This has to stay the last value set, since the decimal below is read from a command that still
  // holds it.
  roundTrip(kHighest, engine.SetParameterAsUInt64, engine.GetParameterAsUInt64);
  Handle digits = nullptr;
  EXPECT_EQ(engine.GetFieldAsDecimal(ReadBack(command), 0, &digits), 0);
  // The highest value, 2 to the power of 64 less 1, is too large for a signed 64-bit integer, and
  // a double would round it to ...616. The exact digits show that it took neither way.
  EXPECT_EQ(Text(digits), "18446744073709551615");
}

TEST_F(ValueTest, TextsComeBackAsTheyWentIn) {
  const Api& engine = Engine();
  // The members are pointers to entries of Api, so each case names the setter, getter and cell
  // getter it goes through. Their types are taken from the string functions, so an entry with
  // another signature wouldn't compile.
  struct {
    const char *in, *out;
    decltype(Api::SetParameterAsString) Api::*set;
    decltype(Api::GetParameterAsString) Api::*get;
    decltype(Api::GetFieldAsString) Api::*getField;
  } const kCases[] = {
      {"Łódź 🗼", "Łódź 🗼", &Api::SetParameterAsString, &Api::GetParameterAsString,
       &Api::GetFieldAsString},
      {"", "", &Api::SetParameterAsString, &Api::GetParameterAsString, &Api::GetFieldAsString},
      {"ansi", "ansi", &Api::SetParameterAsAnsiString, &Api::GetParameterAsAnsiString,
       &Api::GetFieldAsString},
      {"<a/>", "<a/>", &Api::SetParameterAsXML, &Api::GetParameterAsXML, &Api::GetFieldAsXML},
      {"{0F8FAD5B-D9CB-469F-A165-70867728950E}", "0f8fad5b-d9cb-469f-a165-70867728950e",
       &Api::SetParameterAsGuid, &Api::GetParameterAsGuid, &Api::GetFieldAsGuid},
      {"12.5", "12.5", &Api::SetParameterAsCurrency, &Api::GetParameterAsCurrency,
       &Api::GetFieldAsDecimal},
      {"-0.00001", "-0.00001", &Api::SetParameterAsDecimal, &Api::GetParameterAsDecimal,
       &Api::GetFieldAsDecimal},
      {"1234567890123456789012345678.0123456789", "1234567890123456789012345678.0123456789",
       &Api::SetParameterAsDecimal, &Api::GetParameterAsDecimal, &Api::GetFieldAsDecimal},
  };
  const Handle command = Command("SELECT :v");
  const Handle parameter = Parameter(command, "v");
  for (const auto& test : kCases) {
    const std::u16string in = Wide(test.in);
    Handle out = nullptr;
    EXPECT_EQ((engine.*test.set)(parameter, TEXT(in)), 0) << Error(parameter);
    EXPECT_EQ((engine.*test.get)(parameter, &out), 0) << Error(parameter);
    EXPECT_EQ(Text(out), test.out);
    const Handle reader = ReadBack(command);
    // Starts as 1, so the check below fails if the call leaves it untouched.
    std::int32_t null = 1;
    EXPECT_EQ((engine.*test.getField)(reader, 0, &out), 0) << Error(reader);
    EXPECT_EQ(Text(out), test.out);
    EXPECT_EQ(engine.GetFieldIsDBNull(reader, 0, &null), 0);
    EXPECT_EQ(null, 0) << "an empty text is not NULL";
  }

  // The length is given because the content starts with a zero byte, at which a plain literal
  // would end.
  const std::string content("\0\xff\x01", 3);
  Handle out = nullptr;
  for (const std::string& bytes : {content, std::string()}) {
    // An empty content is passed as a null pointer with size 0, which has to be accepted and to
    // read back as empty.
    const auto* data = bytes.empty() ? nullptr : reinterpret_cast<const std::uint8_t*>(&bytes[0]);
    const auto size = static_cast<std::int32_t>(bytes.size());
    EXPECT_EQ(engine.SetParameterAsBytes(parameter, data, size), 0);
    EXPECT_EQ(engine.GetParameterAsBytes(parameter, &out), 0);
    EXPECT_EQ(Content(out), bytes);
    EXPECT_EQ(engine.GetFieldAsBytes(ReadBack(command), 0, &out), 0);
    EXPECT_EQ(Content(out), bytes);
  }
}

TEST_F(ValueTest, DecimalsUseTheHostsSeparator) {
  // The separator is set on the factory before the connection is opened, and the connection used
  // below is made from then on.
  ASSERT_EQ(Engine().SetDecimalSeparator(factory_, u','), 0);
  const Handle connection = Connect("Server=:memory:");
  const Handle command = Command("SELECT :v * 2", connection);
  // The comma must be understood on the way in, or the multiplication couldn't work: 1,25 is taken
  // as one and a quarter, doubled, and written with a comma again as 2,5.
  const std::u16string value = u"1,25";
  EXPECT_EQ(Engine().SetParameterAsDecimal(Parameter(command, "v"), TEXT(value)), 0);
  Handle doubled = nullptr;
  EXPECT_EQ(Engine().GetFieldAsDecimal(ReadBack(command), 0, &doubled), 0);
  EXPECT_EQ(Text(doubled), "2,5");
}

TEST_F(ValueTest, AValueThatDoesNotFitIsAFailure) {
  const Api& engine = Engine();
  // A failure has to show twice: in the status of the call and in a message left on the reader.
  const auto fails = [&](const char* sql, auto get) {
    const Handle reader = Query(sql);
    std::int32_t more = 0;
    EXPECT_EQ(engine.ReadDataReader(reader, &more), 0);
    // The type of the value is deduced from the getter's last parameter, so one helper can call
    // getters for numbers, texts and bytes alike.
    const auto call = [&]<class T>(Status (*entry)(Handle, std::int32_t, T*)) {
      T value{};
      return entry(reader, 0, &value);
    };
    EXPECT_EQ(call(get), kFailure) << sql;
    EXPECT_NE(Error(reader), "");
  };
  // The first four values lie one above the highest that their type holds: 255, 32767, 2147483647
  // and 9223372036854775807. They must not wrap around or be cut to the limit.
  fails("SELECT 256", engine.GetFieldAsByte);
  fails("SELECT 32768", engine.GetFieldAsInt16);
  fails("SELECT 2147483648", engine.GetFieldAsInt32);
  fails("SELECT 9223372036854775808.0", engine.GetFieldAsInt64);
  // No part of a value may be dropped to make it fit: neither the half of 2.5 nor the word after
  // 12.
  fails("SELECT 2.5", engine.GetFieldAsInt32);
  fails("SELECT '12 apples'", engine.GetFieldAsInt32);
  fails("SELECT NULL", engine.GetFieldAsInt32);
  // A float ends near 3.4e38, and the value must not turn into infinity.
  fails("SELECT 1e300", engine.GetFieldAsFloat);
  // Bytes are not turned into numbers or texts, nor a number into bytes.
  fails("SELECT x'00'", engine.GetFieldAsDouble);
  fails("SELECT x'00'", engine.GetFieldAsString);
  fails("SELECT 1", engine.GetFieldAsBytes);
  fails("SELECT 'ab'", engine.GetFieldAsChar);
  fails("SELECT 'one'", engine.GetFieldAsDecimal);
  fails("SELECT '0f8fad5b'", engine.GetFieldAsGuid);
  // A plain number is not taken for a count of days, although a parameter can be set by one.
  fails("SELECT 45000", engine.GetFieldAsCharpTicks);
}

// A tick is 100 nanoseconds, counted from 0001-01-01, so the seven digits of .1234567 are exactly
// 1234567 ticks. The clock ticks leave the offset out: 13:05:07 gives the same number with +05:30,
// -05:30 and Z, and the offset comes separately in minutes.
TEST_F(ValueTest, DatesAreIsoTextAndTicks) {
  struct {
    const char* text;
    std::int64_t ticks;  // from Python's datetime
    std::int32_t zone;
  } constexpr kCases[] = {
      {"2024-02-29 13:05:07.1234567", 638448087071234567, 0},
      {"2024-02-29T13:05:07", 638448087070000000, 0},
      {"2024-02-29 13:05:07+05:30", 638448087070000000, 330},
      {"2024-02-29 13:05:07-05:30", 638448087070000000, -330},
      {"2024-02-29 13:05:07Z", 638448087070000000, 0},
      {"2024-02-29", 638447616000000000, 0},
      {"0001-01-01", 0, 0},
      {"9999-12-31 23:59:59.9999999", 3155378975999999999, 0},
      {"08:30", 599264658000000000, 0},  // on the day 1899-12-30
  };
  for (const auto& [text, ticks, zone] : kCases) {
    const Handle reader = Query("SELECT '" + std::string(text) + "'");
    // The variables start at -1 because 0 is a proper answer, both for the offset and for the
    // ticks of 0001-01-01.
    std::int32_t more = 0, minutes = -1;
    std::int64_t clock = -1, utc = -1;
    Engine().ReadDataReader(reader, &more);
    EXPECT_EQ(Engine().GetFieldAsCharpTicksOffset(reader, 0, &clock, &minutes), 0)
        << text << Error(reader);
    EXPECT_EQ(clock, ticks) << text;
    EXPECT_EQ(minutes, zone) << text;
    EXPECT_EQ(Engine().GetFieldAsUtcCharpTicks(reader, 0, &utc), 0);
    // A minute has 600,000,000 ticks. For +05:30 that makes 330 * 600,000,000 = 198,000,000,000
    // ticks, which are taken off the clock time to reach UTC.
    EXPECT_EQ(utc, ticks - std::int64_t{zone} * 600'000'000) << text;
  }
  // Each text is nearly a date but has to be refused as a whole: 2023 has no 29 February, there is
  // no year 0, months and days need two digits, the hour ends at 23, a zone can't be a name, and
  // an offset of 15 hours is too far. A valid beginning, as in 2024-02-29x, is not enough.
  for (const char* text :
       {"2023-02-29", "0000-01-01", "2024-1-1", "24:00", "2024-02-29 13:05:07 CET",
        "2024-02-29 13:05:07+15:00", "2024-02-29x", "yesterday", ""}) {
    const Handle reader = Query("SELECT '" + std::string(text) + "'");
    std::int32_t more = 0;
    std::int64_t ticks = 0;
    Engine().ReadDataReader(reader, &more);
    EXPECT_EQ(Engine().GetFieldAsCharpTicks(reader, 0, &ticks), kFailure) << text;
  }
}

TEST_F(ValueTest, TheParametersTypeDecidesWhichPartOfADateIsStored) {
  const Handle command = Command("SELECT :date, :time, :both, :zone");
  // The same moment, 2024-02-29 13:05:07.1234567, goes into all four parameters, so differences in
  // the stored texts come from the parameters' types and the offset.
  constexpr std::int64_t kMoment = 638448087071234567;
  constexpr std::int32_t kDate = 5, kDateTime = 6, kTime = 17, kOffset = 27;
  const Api& engine = Engine();
  EXPECT_EQ(engine.SetParameterAsCharpTicks(Parameter(command, "date", kDate), kMoment), 0);
  EXPECT_EQ(engine.SetParameterAsCharpTicks(Parameter(command, "time", kTime), kMoment), 0);
  const Handle both = Parameter(command, "both", kDateTime);
  const Handle zone = Parameter(command, "zone", kOffset);
  EXPECT_EQ(engine.SetParameterAsCharpTicks(both, kMoment), 0);
  // The offset is added to the text and doesn't move the clock: -330 minutes appear as -05:30
  // after an unchanged 13:05:07.
  EXPECT_EQ(engine.SetParameterAsCharpTicksOffset(zone, kMoment, -330), 0);
  Handle reader = nullptr;
  ASSERT_EQ(engine.ExecuteCommandReader(command, &reader), 0) << Error(command);
  EXPECT_EQ(Rows(Keep(reader, engine.ReleaseDataReader)),
            "2024-02-29|13:05:07.1234567|2024-02-29 13:05:07.1234567|"
            "2024-02-29 13:05:07.1234567-05:30");

  // The other form: days since 1899-12-30, whose fraction counts forward from midnight.
  for (const double days : {45351.5, -2.75, 0.0}) {
    double back = -1;
    EXPECT_EQ(engine.SetParameterAsDateTime(both, days), 0);
    EXPECT_EQ(engine.GetParameterAsDateTime(both, &back), 0);
    EXPECT_EQ(back, days);
  }
  std::int64_t ticks = 0;
  EXPECT_EQ(engine.SetParameterAsDateTime(both, -2.75), 0);
  EXPECT_EQ(engine.GetParameterAsCharpTicks(both, &ticks), 0);
  // For -2.75 the whole part leads back two days to 1899-12-28 and the .75 then counts forward to
  // 18:00. Taken as a plain distance it would have led to 06:00 on the 27th.
  EXPECT_EQ(ticks, 599263272000000000) << "1899-12-28 18:00";
  // Values outside the years 1 to 9999 are refused: -1 lies just before the first tick, and three
  // million days lead past the year 10000. NaN is no day at all.
  EXPECT_EQ(engine.SetParameterAsCharpTicks(both, -1), kFailure);
  EXPECT_EQ(engine.SetParameterAsDateTime(both, 3e6), kFailure);
  EXPECT_EQ(engine.SetParameterAsDateTime(both, std::numeric_limits<double>::quiet_NaN()),
            kFailure);
  // 900 minutes are the same 15 hours that are refused in a text above.
  EXPECT_EQ(engine.SetParameterAsCharpTicksOffset(zone, kMoment, 900), kFailure);
}

}  // namespace
