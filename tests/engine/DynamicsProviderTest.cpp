// The whole road of a program: connect, execute, describe, fetch, commit, roll back, close.
#include <atomic>
#include <thread>

#include "Provider.h"
#include "dataaccess/QXConnectionPool.h"

namespace vornask {
namespace {

using DynamicsProvider = ProviderTest;

// The declared types decide how values are read: the 1 in a BIT column comes back as True, and the
// DateTime column, stored as text, as a time stamp.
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
  // This is the connection's own transaction, so ExecuteSQL takes part in it without being told.
  // Only row 2 is undone.
  TQXTransaction& transaction = connection->GetInternalTransaction();
  transaction.StartTransaction();
  connection->ExecuteSQL("INSERT INTO t VALUES (1)");
  transaction.Commit();
  transaction.StartTransaction();
  connection->ExecuteSQL("INSERT INTO t VALUES (2)");
  transaction.Rollback();
  EXPECT_EQ(Query("SELECT id FROM t"), (std::vector<TRow>{{"1"}}));
}

// Each thread has a connection of its own, while the pool checks those that lie idle.
TEST_F(DynamicsProvider, ThreadsShareAPool) {
  TQXConnectionPoolManager pools(TPoolKind::pkLocal, std::chrono::milliseconds(1));
  TQXConnectionParameters parameters;
  // Fewer than the six threads, so they compete for the connections.
  parameters.MaxPoolSize = 3;
  std::atomic<int> answers = 0;
  const auto work = [&] {
    for (int i = 0; i < 20; ++i) {
      // Ownership goes to the pool, and the connection to use is the one that GetConnection
      // returns.
      auto own = std::make_unique<TDynamicsConnection>();
      own->SetProp(prServer, ":memory:");
      std::unique_ptr<TQXConnection> lent = pools.GetConnection(parameters, std::move(own));
      lent->Connect({});
      answers += lent->OpenSQL("SELECT 1")->GetRecordCount();
      // Handed back explicitly, as letting the pointer go would destroy the connection instead.
      TQXConnection::ReturnToPool(std::move(lent));
    }
  };
  {
    // A jthread joins when it is destroyed, so the end of this block waits for all the work. Then
    // 6 threads with 20 rounds of one row each make 120.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 6; ++i) threads.emplace_back(work);
  }
  EXPECT_EQ(answers, 120);
}

}  // namespace
}  // namespace vornask
