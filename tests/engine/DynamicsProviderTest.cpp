// The whole road of a program: connect, execute, describe, fetch, commit, roll back, close.
#include "Provider.h"

namespace vornask {
namespace {

using DynamicsProvider = ProviderTest;

TEST_F(DynamicsProvider, FetchesWhatWasInserted) {
  connection->ExecuteSQL(
      "CREATE TABLE t (id INT PRIMARY KEY, name TEXT VARCHAR(100), share FLOAT, done BIT, "
      "since TEXT DateTime)");
  connection->ExecuteSQL(
      "INSERT INTO t VALUES (1, 'Zoë', 2.5, 1, '2024-02-29 13:05:07'), (2, NULL, NULL, 0, NULL)");
  const std::vector<TRow> expected{{"1", "Zoë", "2.5", "True", "2024-02-29 13:05:07"},
                                   {"2", "NULL", "NULL", "False", "NULL"}};
  EXPECT_EQ(Query("SELECT * FROM t ORDER BY id"), expected);
}

TEST_F(DynamicsProvider, CommitsAndRollsBack) {
  connection->ExecuteSQL("CREATE TABLE t (id INT)");
  TQXTransaction& transaction = connection->GetInternalTransaction();
  transaction.StartTransaction();
  connection->ExecuteSQL("INSERT INTO t VALUES (1)");
  transaction.Commit();
  transaction.StartTransaction();
  connection->ExecuteSQL("INSERT INTO t VALUES (2)");
  transaction.Rollback();
  EXPECT_EQ(Query("SELECT id FROM t"), (std::vector<TRow>{{"1"}}));
}

}  // namespace
}  // namespace vornask
