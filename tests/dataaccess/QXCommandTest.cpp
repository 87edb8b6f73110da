/*
 * Checks commands, batches, transactions and parameters against the fake provider, with no
 * database behind them. SetSQL turns a statement into rewritten text and a parameter list, which
 * the first tests compare with tables of expected results. The batch tests read one log shared by
 * the connection, its transaction and the command, so the order of start, execute, commit and
 * rollback can be checked as a string. Errors are compared by their message through ErrorOf.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "FakeProvider.h"
#include "dataaccess/QXCommand.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// Each name is followed by a space, so two unnamed markers give "p0 p1 " and no parameters give an
// empty string.
std::string ParamNames(TQXCommand& command) {
  std::string names;
  for (const auto& param : command.GetParams()) names += param->GetName() + " ";
  return names;
}

// Returns an empty string when nothing was thrown, so an action that wrongly succeeds fails the
// comparison with the expected message. Exceptions of other types pass through to the test
// framework.
template <class Action>
std::string ErrorOf(Action action) {
  try {
    action();
  } catch (const Exception& error) {
    return error.Message();
  }
  return {};
}

TEST(Command, RewritesItsMarkersAndNamesTheParameters) {
  // An unnamed marker is called p plus its index among all parameters, so the fifth one in the
  // third row becomes p4. Casts with "::", assignments with ":=", quoted text and line comments
  // hold no markers, but a comment ends at the newline and the :order after it counts.
  struct {
    std::string_view Text, SQL, Names;
  } const cases[] = {
      {"SELECT * FROM t", "SELECT * FROM t", ""},
      {"SELECT ? , ?", "SELECT ? , ?", "p0 p1 "},
      {"f(:x,:@y,:\"z z\",:1a,?)", "f(?,?,?,?,?)", "x @y z z 1a p4 "},
      {":1order, :2\"a\"", "?, ?\"a\"", "1order 2 "},
      {"a::int, b := 1, ':c', -- ?\n :order", "a::int, b := 1, ':c', -- ?\n ?", "order "},
      {"a=?;", "a=?;", "p0 "},
      {"?=?+?", "?=?+?", "p0 p1 p2 "},
  };
  TLog log;
  TFakeCommand command(log);
  // One command serves all rows, so SetSQL must also drop the parameters of the row before.
  for (const auto& test : cases) {
    command.SetSQL(test.Text);
    EXPECT_EQ(command.GetSQL(), test.SQL);
    EXPECT_EQ(command.GetUserSQL(), test.Text);
    EXPECT_EQ(ParamNames(command), test.Names);
  }
  // With a prefix, names are written in place of the markers. The unnamed one is second and
  // becomes @p1, while the quoted ':y' stays as it is.
  EXPECT_EQ(command.ParseSQL("f(:x, ?, ':y')", "@"), "f(@x, @p1, ':y')");
  command.SetSQL("f('?', :x, ?)");
  const auto infos = command.GetParamsInfo();
  ASSERT_EQ(infos.size(), 2U);
  EXPECT_EQ(infos[1].ParamName, "p1");
  // Positions index the rewritten text, not the user's. In "f('?', ?, ?)" the second marker starts
  // at 10 and ends at 11, one past its single character.
  EXPECT_EQ(command.GetSQL().substr(infos[1].StartPosition), "?)");
  EXPECT_EQ(infos[1].EndPosition, infos[1].StartPosition + 1);
  command.SetProp(prSQLParsed, true);
  command.SetSQL(":x, :Order, :x");  // which are two parameters to a database that knows names
  EXPECT_EQ(command.GetParamsInfo()[1].ParamName, "Order");
  // A repeated name gets an entry of its own, so index 2 is x again.
  EXPECT_EQ(command.GetParamsInfo()[2].ParamName, "x");
}

TEST(Command, FindsTheParametersThatSQLiteFinds) {
  TLog log;
  TFakeCommand command(log);
  std::ifstream file(TEST_DATA "/markers.txt");
  int count = 0;
  for (std::string line; std::getline(file, line); ++count) {
    // Each line of the file holds a statement, a tab, and the markers expected in it, separated by
    // spaces.
    const std::size_t tab = line.find('\t');
    std::string text = line.substr(0, tab);
    // A backslash followed by n stands for a line break, so that a statement with a line comment
    // fits on one line. Each replacement shortens the text, so the loop ends.
    for (std::size_t at; (at = text.find("\\n")) != std::string::npos;) text.replace(at, 2, "\n");
    command.SetSQL(text);
    std::string names;
    // A name that starts with p is taken for a generated one and compared as "?", so p0 and id
    // become "? :id". Named markers in the file must therefore not start with p.
    for (const auto& param : command.GetParams())
      names += (names.empty() ? "" : " ") +
               (param->GetName().starts_with('p') ? "?" : ":" + param->GetName());
    EXPECT_EQ(names, line.substr(tab + 1)) << text;
  }
  // Without this count a file that is absent or cut short would pass, because the loop would
  // simply run less often.
  EXPECT_EQ(count, 200);
}

TEST(Command, LeavesTextAndParametersAloneOnRequest) {
  TLog log;
  TFakeCommand command(log);
  command.SetSQL("SELECT :a");
  command.SetProp(prParamCheck, false);
  command.SetSQL("SELECT :b, :c");
  // With the check off, the new text leaves the old parameter list in place. Switching it on again
  // reads the current text, which is why b and c appear without another SetSQL.
  EXPECT_EQ(ParamNames(command), "a ");
  command.SetProp(prParamCheck, true);
  EXPECT_EQ(ParamNames(command), "b c ");
  command.SetProp(prSQLParsed, true);
  command.SetSQL("SELECT :d");
  // Text declared as parsed already keeps its :d instead of getting a "?".
  EXPECT_EQ(command.GetSQL(), "SELECT :d");
}

TEST(Command, TellsTheKindOfAStatement) {
  using enum TParsedSQLType;
  // A SELECT without FROM counts as qtSelectProc, and an INTO counts even inside parentheses. A
  // RETURNING within quotes does not, so that UPDATE stays qtUpdate.
  struct {
    std::string_view Text;
    TParsedSQLType Kind;
  } const cases[] = {
      {"/* c */ select 1", qtSelectProc},
      {"SELECT a INTO b FROM c", qtSelectInto},
      {"SELECT a FROM b", qtSelect},
      {"SELECT (SELECT a FROM b) FROM c WHERE d = (1 INTO e)", qtSelectInto},
      {"WITH a AS (SELECT 1) SELECT * FROM a", qtSelect},
      {"INSERT INTO t VALUES (1)", qtInsert},
      {"INSERT INTO t VALUES (1) RETURNING id", qtInsertReturning},
      {"UPDATE t SET a = 'RETURNING'", qtUpdate},
      {"DELETE FROM t", qtDelete},
      {"PRAGMA x", qtUnknown},
      {"", qtUnknown},
  };
  TLog log;
  TFakeCommand command(log);
  for (const auto& test : cases) EXPECT_EQ(command.ParseSQLType(test.Text), test.Kind) << test.Text;
}

// Sets up an update with one array parameter and an atomic command. The callback adds the outcome
// to the same log, so its place after commit or rollback is checked too.
class Batch : public testing::Test {
 protected:
  Batch() {
    Command.SetConnection(&Connection);
    Command.SetSQL("UPDATE t SET a = ?");
    // Exactly enough for 10 iterations from offset 5. An offset of 6 would need 16 values and is
    // refused.
    Command.GetParams()[0].SetArraySize(15);
    Command.Atomic = true;
    Command.AfterBatchExecute = [this](bool success) { Log += success ? "done " : "failed "; };
  }

  // Declared first because the connection and the command keep references to it; members are
  // destroyed in reverse order, so it also goes last.
  TLog Log;
  TFakeConnection Connection{Log};
  TFakeCommand Command{Log};
};

TEST_F(Batch, NeedsAChangeAndEnoughValues) {
  EXPECT_EQ(ErrorOf([&] { Command.ExecuteBatch(10, 6); }), "Invalid batch parameters count");
  // The sum of these two does not fit into 32 bits and would wrap to -2, which looks smaller than
  // 15. The check must refuse it all the same.
  EXPECT_EQ(ErrorOf([&] { Command.ExecuteBatch(INT32_MAX, INT32_MAX); }),
            "Invalid batch parameters count");
  Command.SetSQL("SELECT ?");
  EXPECT_EQ(ErrorOf([&] { Command.ExecuteBatch(1, 0); }),
            "The SQL statement is not allowable for a bulk operation");
  // Both refusals come before any work: no transaction was started and the callback was not
  // called.
  EXPECT_EQ(Log, "");
}

TEST_F(Batch, IsTakenBackWhenItFails) {
  Command.ExecuteBatch(10, 5);
  EXPECT_EQ(Log, "start execute 10@5 commit done ");

  // The hook throws after "execute" is logged, as a statement failing halfway would. The batch
  // rolls back, reports failure to the callback and lets the original error reach the caller.
  Command.OnExecute = [] { throw Exception("Row 7"); };
  Log.clear();
  EXPECT_EQ(ErrorOf([&] { Command.ExecuteBatch(10, 5); }), "Row 7");
  EXPECT_EQ(Log, "start execute 10@5 rollback failed ");

  // Inside a transaction of the caller, the batch may undo only its own work. It goes back to its
  // savepoint and leaves the outer transaction active, for the caller to end.
  Connection.GetInternalTransaction().StartTransaction();
  Log.clear();
  EXPECT_EQ(ErrorOf([&] { Command.ExecuteBatch(10, 5); }), "Row 7");
  EXPECT_EQ(Log, "savepoint execute 10@5 rollback-to-savepoint failed ");
  EXPECT_TRUE(Connection.GetInternalTransaction().GetInTransaction());
}

TEST(Transaction, TakesPartOnceAndChecksItsState) {
  TLog log;
  TFakeConnection connection(log);
  TFakeTransaction transaction(log);
  EXPECT_TRUE(transaction.AddConnection(connection));
  // Adding twice or removing twice is no error; the result tells whether anything changed.
  EXPECT_FALSE(transaction.AddConnection(connection));
  EXPECT_TRUE(transaction.RemoveConnection(connection));
  EXPECT_FALSE(transaction.RemoveConnection(connection));
  EXPECT_EQ(ErrorOf([&] { transaction.Commit(); }),
            "Can't perform operation on inactive transaction");
  transaction.StartTransaction();
  EXPECT_EQ(ErrorOf([&] { transaction.StartTransaction(); }),
            "Can't perform operation on active transaction");
}

TEST(Transaction, ThatTookOverAnotherLeavesTheDatabaseToIt) {
  TLog log;
  TFakeTransaction first(log), second(log);
  first.StartTransaction();
  // The second transaction becomes active without owning the native one, so its commit ends only
  // its own state and adds nothing to the log.
  second.AssignConnect(first);
  EXPECT_TRUE(second.GetInTransaction());
  second.Commit();
  EXPECT_EQ(log, "start ");
  first.Commit();
  EXPECT_EQ(log, "start commit ");
}

TEST(Param, HoldsOneValueOrAnArray) {
  TParamDesc param;
  EXPECT_TRUE(param.GetNull());
  param.SetValue(5);
  param.SetDataType(dkInt32);
  EXPECT_EQ(param.GetValue(), TVariant(5));

  param.SetArraySize(3);
  // Sizing the array discards the single value 5; the new items start as null.
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(param.GetItemNull(i));
  param.SetItemValue(2, "x");
  // Valid indexes run from 0 to 2, so 3 is the first one refused at the upper end.
  EXPECT_EQ(ErrorOf([&] { param.SetItemValue(3, 1); }), "Array index out of range");
  EXPECT_EQ(ErrorOf([&] { param.GetItemValue(-1); }), "Array index out of range");
  // A change of type empties the items, since "x" was stored under the old type, but keeps the
  // array size.
  param.SetDataType(dkString);
  EXPECT_EQ(param.GetArraySize(), 3);
  EXPECT_TRUE(param.GetItemNull(2));

  TParamDesc other;
  other.SetValue(7);
  // Assign takes over the description, here the data type, and leaves the receiver's value of 7
  // alone.
  other.Assign(param);
  EXPECT_EQ(other.GetDataType(), dkString);
  EXPECT_EQ(other.GetValue(), TVariant(7));
  param.Clear();
  EXPECT_EQ(param.GetArraySize(), 1);
}

TEST(Param, KeepsLargeValuesInBlobs) {
  TParamDesc param;
  param.SetDataType(dkWideMemo);
  EXPECT_TRUE(param.GetItemBlob(0).IsUnicode());
  // The memo type supplies a blob at once, and while nothing has been written to it the parameter
  // still counts as null. Writing through the blob is enough to change that.
  EXPECT_TRUE(param.GetNull());
  param.GetItemBlob(0).SetAsString("text");
  EXPECT_FALSE(param.GetNull());
  EXPECT_EQ(param.GetItemBlob(0).GetAsString(), "text");
  param.SetItemNull(0);
  EXPECT_TRUE(param.GetItemBlob(0).IsNull());
}

}  // namespace
}  // namespace vornask
