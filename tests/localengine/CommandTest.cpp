// Commands: their parameters, how they are prepared and run again, and how they end early.

#include <sqlite3.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <ctime>
#include <thread>

#include "EngineTest.h"

namespace {

// The recursion has no end and count(*) needs its last row, so not even the first row of the
// result comes: the statement runs until something stops it.
constexpr const char* kEndless =
    "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT count(*) FROM n";

TEST_F(EngineTest, ParametersAreFoundByTheirNames) {
  // Neither the case nor the sign before a name counts. Setting ":First" therefore gives both
  // :first and $first their 1, and "second" without a sign gives @SECOND its 2.
  const Handle command = Command("SELECT :first, @SECOND, $first");
  std::int32_t affected = 0;
  Engine().SetParameterAsInt32(Parameter(command, ":First"), 1);
  // One missing value is enough to refuse the run, and the message has the name as the SQL writes
  // it, without its sign.
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), kFailure);
  EXPECT_EQ(Error(command), "The parameter 'SECOND' has no value.");
  Engine().SetParameterAsInt32(Parameter(command, "second"), 2);
  // A parameter that the SQL doesn't mention, and that has no value, is no error.
  Parameter(command, "unused");
  Handle reader = nullptr;
  ASSERT_EQ(Engine().ExecuteCommandReader(command, &reader), 0) << Error(command);
  EXPECT_EQ(Rows(Keep(reader, Engine().ReleaseDataReader)), "1|2|1");
  // A bare ? has no name by which a value could be found, so it is refused.
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(Command("SELECT ?"), &affected), kFailure);
}

TEST_F(EngineTest, ParametersMayHaveNamesInQuotes) {
  // What looks like a parameter inside a string or after -- must be left alone, and the apostrophe
  // in [it's] must not open a string. :b and :"b" are the same parameter, and a doubled quote in a
  // quoted name stands for one, so the values are 1, 2, 2, 1 after the literal.
  const Handle command = Command(
      "SELECT ':\"a\"' AS [it's], :\"the \"\"first\"\"\", :b, :\"b\", :\"the \"\"first\"\"\" -- "
      ":\"c\"");
  Engine().SetParameterAsInt32(Parameter(command, "the \"first\""), 1);
  Engine().SetParameterAsInt32(Parameter(command, "b"), 2);
  Handle reader = nullptr;
  ASSERT_EQ(Engine().ExecuteCommandReader(command, &reader), 0) << Error(command);
  EXPECT_EQ(Rows(Keep(reader, Engine().ReleaseDataReader)), ":\"a\"|1|2|2|1");
}

// The 150 further parameters put the same rules for strings, comments, quoted names and keywords
// such as :order to the test in a long statement. In the first case x149 is 149, so the last
// column is 1. In the second x0 is 0, so the row 0 joins the row 1 + 1.
TEST_F(EngineTest, ManyParametersMeanTheSameAsFew) {
  std::string others;
  for (int i = 0; i < 150; ++i) others += ", :x" + std::to_string(i);
  const struct {
    std::string sql;
    const char* rows;
  } cases[] = {
      {"SELECT ':a', :\"b \"\"c\"\"\", :order, :a, 149 IN (0" + others + ") -- :c", ":a|2|3|1|1"},
      {"SELECT :a + 1 UNION SELECT 0 WHERE 0 IN (1" + others + ") ORDER BY :a + 1", "0\n2"},
  };
  // In the second case SQLite accepts an ORDER BY expression after a UNION only if it matches a
  // result column, so both places of :a must still look alike to it when the statement is
  // compiled.
  for (const auto& [sql, rows] : cases) {
    const Handle command = Command(sql);
    for (int i = 0; i < 150; ++i)
      Engine().SetParameterAsInt32(Parameter(command, "x" + std::to_string(i)), i);
    Engine().SetParameterAsInt32(Parameter(command, "a"), 1);
    Engine().SetParameterAsInt32(Parameter(command, "b \"c\""), 2);
    Engine().SetParameterAsInt32(Parameter(command, "order"), 3);
    Handle reader = nullptr;
    ASSERT_EQ(Engine().ExecuteCommandReader(command, &reader), 0) << Error(command);
    EXPECT_EQ(Rows(Keep(reader, Engine().ReleaseDataReader)), rows);
  }
}

TEST_F(EngineTest, ManyParametersTakeLittleTime) {
  sqlite3* database = nullptr;
  sqlite3_open(":memory:", &database);
  // A limit of -1 asks for the present value without changing it. The 0 in the list is a literal,
  // so the statement has exactly count parameters, as many as SQLite takes unless that is over
  // 100,000.
  const int count = std::min(sqlite3_limit(database, SQLITE_LIMIT_VARIABLE_NUMBER, -1), 100'000);
  sqlite3_close(database);
  std::string sql = "SELECT 7 IN (0";
  for (int i = 0; i < count; ++i) sql += ", :p" + std::to_string(i);
  // std::clock counts processor time, so a machine busy with other programs doesn't fail the test.
  const std::clock_t start = std::clock();
  const Handle command = Command(sql + ")");
  for (int i = 0; i < count; ++i)
    Engine().SetParameterAsInt32(Parameter(command, "p" + std::to_string(i)), i);
  Handle reader = nullptr;
  ASSERT_EQ(Engine().ExecuteCommandReader(command, &reader), 0) << Error(command);
  // p7 has the value 7, so 7 is in the list.
  EXPECT_EQ(Rows(Keep(reader, Engine().ReleaseDataReader)), "1");
  EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
}

TEST_F(EngineTest, ACommandDoesNotMeetWhatAnotherWithItsTextLeft) {
  // Each call makes, runs and releases a command of its own, so that a later one with the same
  // text could meet whatever the engine kept of it. The checks are EXPECT, as ASSERT can't be used
  // in a function that returns a value.
  const auto answer = [&](const char* sql) {
    const std::u16string text = Wide(sql);
    Handle command = nullptr, reader = nullptr;
    EXPECT_EQ(Engine().CreateConnectionCommand(connection_, &command), 0);
    EXPECT_EQ(Engine().SetCommandText(command, TEXT(text)), 0);
    EXPECT_EQ(Engine().ExecuteCommandReader(command, &reader), 0) << sql << Error(command);
    const std::string rows = Rows(reader);
    Engine().ReleaseDataReader(reader);
    Engine().ReleaseCommand(command);
    return rows;
  };
  const struct {
    const char *sql, *rows;
  } steps[] = {
      {"CREATE TABLE t (a INT)", ""},
      {"INSERT INTO t VALUES (1)", ""},
      {"SELECT * FROM t", "1"},
      {"ALTER TABLE t ADD b INT DEFAULT 2", ""},
      {"SELECT * FROM t", "1|2"},
      {"DROP TABLE t", ""},
      {"CREATE VIEW t AS SELECT 3 UNION SELECT 'x'", ""},
      {"SELECT * FROM t", "3\nx"},
      {"PRAGMA foreign_keys", "0"},
      {"PRAGMA foreign_keys = ON", ""},
      {"PRAGMA foreign_keys", "1"},
  };
  for (const auto& [sql, rows] : steps) EXPECT_EQ(answer(sql), rows) << sql;
}

TEST_F(EngineTest, TheParameterCollectionKeepsItsOrder) {
  const Api& engine = Engine();
  const Handle command = Command("SELECT 1");
  // Parameter puts what it makes into the command's collection, so the list begins as a, b.
  const Handle a = Parameter(command, "a"), b = Parameter(command, "b");
  Handle list = nullptr, found = nullptr;
  std::int32_t value = 0;
  ASSERT_EQ(engine.GetCommandParameters(command, &list), 0);
  Keep(list, engine.ReleaseParameterCollection);
  const std::u16string nameOfB = u":B", unknown = u"c";

  EXPECT_EQ(engine.AddParameter(list, a, &value), kFailure) << "it is there already";
  EXPECT_EQ(engine.RemoveParameter(list, a), 0);
  // Without a the list holds b alone, so index 1 is its end and still allowed. The order is now b,
  // a, which the next checks of the indexes rely on.
  EXPECT_EQ(engine.InsertParameter(list, 1, a), 0);
  EXPECT_EQ(engine.IndexOfParameter(list, a, &value), 0);
  EXPECT_EQ(value, 1);
  // Names are compared as in the SQL: ":B" finds b.
  EXPECT_EQ(engine.IndexOfParameterName(list, TEXT(nameOfB), &value), 0);
  EXPECT_EQ(value, 0);
  // Asking for an unknown name succeeds and answers 0, while getting a parameter by that name,
  // further down, is a failure.
  EXPECT_EQ(engine.ContainsParameterName(list, TEXT(unknown), &value), 0);
  EXPECT_EQ(value, 0);
  EXPECT_EQ(engine.GetParameterByIndex(list, 1, &found), 0);
  Handle name = nullptr;
  EXPECT_EQ(engine.GetParameterName(found, &name), 0);
  EXPECT_EQ(Text(name), "a");
  // The getter gave a handle that the caller has to release, apart from the one that the test
  // holds for a.
  EXPECT_EQ(engine.ReleaseParameter(found), 0);
  // The list has two entries, so 2 is the first index out of range.
  EXPECT_EQ(engine.GetParameterByIndex(list, 2, &found), kFailure);
  EXPECT_EQ(engine.GetParameterByName(list, TEXT(unknown), &found), kFailure);
  EXPECT_EQ(engine.RemoveParameterAtName(list, TEXT(nameOfB)), 0);
  // b has left the list, but its handle can still be asked about.
  EXPECT_EQ(engine.ContainsParameter(list, b, &value), 0);
  EXPECT_EQ(value, 0);
  EXPECT_EQ(engine.ClearParameters(list), 0);
  EXPECT_EQ(engine.RemoveParameterAt(list, 0), kFailure);
  EXPECT_EQ(engine.GetParametersCount(list, &value), 0);
  EXPECT_EQ(value, 0);
}

TEST_F(EngineTest, APreparedCommandRunsAgainWithOtherValues) {
  Run("CREATE TABLE t (a)");
  const Handle insert = Command("INSERT INTO t VALUES (:a)");
  const Handle parameter = Parameter(insert, "a");
  // Prepared before the parameter has a value: only a run needs one.
  ASSERT_EQ(Engine().PrepareCommand(insert), 0);
  for (std::int32_t i = 0; i < 3; ++i) {
    std::int32_t affected = 0;
    Engine().SetParameterAsInt32(parameter, i);
    EXPECT_EQ(Engine().ExecuteCommandNonQuery(insert, &affected), 0);
    EXPECT_EQ(affected, 1);
  }

  // A second reader doesn't disturb the first, and a changed table is seen.
  const Handle select = Command("SELECT * FROM t");
  // Both readers come from one command and are open together. The second is read to its end first,
  // so if they shared a statement, the first would have lost its place.
  Handle first = nullptr, second = nullptr, third = nullptr;
  ASSERT_EQ(Engine().ExecuteCommandReader(select, &first), 0);
  ASSERT_EQ(Engine().ExecuteCommandReader(select, &second), 0);
  EXPECT_EQ(Rows(Keep(second, Engine().ReleaseDataReader)), "0\n1\n2");
  EXPECT_EQ(Rows(Keep(first, Engine().ReleaseDataReader)), "0\n1\n2");
  // The command was compiled when * meant one column, so its next run has to see the new one too.
  Run("ALTER TABLE t ADD COLUMN b DEFAULT 'new'");
  ASSERT_EQ(Engine().ExecuteCommandReader(select, &third), 0);
  EXPECT_EQ(Rows(Keep(third, Engine().ReleaseDataReader)), "0|new\n1|new\n2|new");
}

TEST_F(EngineTest, AReaderKeepsTheValuesThatItStartedWith) {
  Run("CREATE TABLE t (a TEXT)");
  Run("INSERT INTO t VALUES ('one'), ('two'), ('three')");
  const Handle command = Command("SELECT a FROM t WHERE a <> :without");
  const Handle parameter = Parameter(command, "without");
  // The first value leaves out no row, the second would leave out "two". It is set while the
  // reader is open and unread, so a reader that looked at the parameter again would return two
  // rows, not three.
  const std::u16string before(50, u'x'), after = u"two";
  EXPECT_EQ(Engine().SetParameterAsString(parameter, TEXT(before)), 0);
  Handle reader = nullptr;
  ASSERT_EQ(Engine().ExecuteCommandReader(command, &reader), 0) << Error(command);
  EXPECT_EQ(Engine().SetParameterAsString(parameter, TEXT(after)), 0);
  EXPECT_EQ(Rows(Keep(reader, Engine().ReleaseDataReader)), "one\ntwo\nthree");
}

TEST_F(EngineTest, ACommandIsOneStatementOrATable) {
  Run("CREATE TABLE \"odd \"\" name\" (a)");
  Run("INSERT INTO \"odd \"\" name\" VALUES (7)");
  // Type 1 takes the text as SQL, 512 as the name of a table, which the engine has to quote: the
  // name here holds a quote itself. A semicolon inside a comment begins no second statement, while
  // "nonsense" counts as one before anybody compiles it. The length 16 is 8 for "SELECT 1", 1 for
  // the zero and 7 for the rest; without it the string would end at the zero.
  struct {
    std::u16string text;
    std::int32_t type;
    const char *rows, *error;
  } const kCases[] = {
      {u"SELECT 1; -- done ;", 1, "1", ""},
      {u"odd \" name", 512, "7", ""},
      {u"SELECT 1; SELECT 2", 1, "", "Only one statement can run at a time."},
      {u"SELECT 1; nonsense", 1, "", "Only one statement can run at a time."},
      {u"-- nothing", 1, "", "The command text holds no statement."},
      {std::u16string(u"SELECT 1\0WHERE 0", 16), 1, "", "The text holds a zero character."},
      {u"SELEC 1", 1, "", "near \"SELEC\": syntax error"},
      {u"no such table", 512, "", "no such table: no such table"},
  };
  for (const auto& test : kCases) {
    const Handle command = Command("");
    Handle reader = nullptr;
    EXPECT_EQ(Engine().SetCommandType(command, test.type), 0);
    EXPECT_EQ(Engine().SetCommandText(command, TEXT(test.text)), 0);
    const Status status = Engine().ExecuteCommandReader(command, &reader);
    EXPECT_EQ(status, *test.error ? kFailure : 0);
    if (status == 0)
      EXPECT_EQ(Rows(Keep(reader, Engine().ReleaseDataReader)), test.rows);
    else
      EXPECT_EQ(Error(command), test.error);
  }
  constexpr std::int32_t kStoredProcedure = 4;
  // The type is refused as soon as it is set, not when the command runs.
  EXPECT_EQ(Engine().SetCommandType(Command(""), kStoredProcedure), kFailure);
}

TEST_F(EngineTest, AStatementEndsWhenItsTimeIsOver) {
  const Handle command = Command(kEndless);
  Handle reader = nullptr;
  const auto start = std::chrono::steady_clock::now();
  ASSERT_EQ(Engine().SetCommandTimeout(command, 1), 0);
  // The failure comes from this call and not from a later read, because the first row already
  // needs the endless count.
  EXPECT_EQ(Engine().ExecuteCommandReader(command, &reader), kFailure);
  EXPECT_EQ(Error(command), "Timeout expired.");
  const auto elapsed = std::chrono::steady_clock::now() - start;
  EXPECT_GE(elapsed, std::chrono::seconds(1));
  EXPECT_LT(elapsed, std::chrono::seconds(10));
  // The time-out ended the statement, not the connection.
  EXPECT_EQ(Rows(Query("SELECT 'goes on'")), "goes on");
}

TEST_F(EngineTest, AnotherThreadCancelsARunningStatement) {
  const Handle command = Command(kEndless);
  std::atomic<bool> ended = false;
  std::thread cancel([&] {
    // The thread can't know when the statement has begun, so it cancels again and again until the
    // main thread says that it has ended.
    while (!ended) {  // a cancel before the start ends nothing
      Engine().CancelCommand(command);
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  });
  Handle reader = nullptr;
  // Not ASSERT: leaving here would destroy a thread that hasn't been joined, which ends the
  // program.
  EXPECT_EQ(Engine().ExecuteCommandReader(command, &reader), kFailure);
  ended = true;
  cancel.join();
  EXPECT_EQ(Error(command), "Operation cancelled.");

  // A cancelled reader stops, and doesn't start again from its first row.
  const Handle values = Command("VALUES (1), (2), (3)");
  std::int32_t more = 0;
  ASSERT_EQ(Engine().ExecuteCommandReader(values, &reader), 0);
  Keep(reader, Engine().ReleaseDataReader);
  ASSERT_EQ(Engine().ReadDataReader(reader, &more), 0);
  ASSERT_EQ(Engine().CancelCommand(values), 0);
  // The cancel shows once, as a failure. SQLite would begin a statement anew if it were stepped
  // after an error, so the engine has to remember the end: the read after this one succeeds with
  // more at 0, where a new start would give the row 1 again.
  EXPECT_EQ(Engine().ReadDataReader(reader, &more), kFailure);
  ASSERT_EQ(Engine().ReadDataReader(reader, &more), 0);
  EXPECT_EQ(more, 0);
}

}  // namespace
