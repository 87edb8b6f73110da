/*
 * Checks how the pool lends, takes back, checks and closes connections, counting what happens on a
 * pretended server. A borrower passes in a fresh, unconnected connection and gets back either that
 * one or an idle one that is already open, so GetConnected tells them apart. Connections return
 * through ReturnToPool or simply by being destroyed. TServer counts open connections and validity
 * checks, and its Answers flag makes the checks fail. Several tests use short waits to show that a
 * caller is blocked or that background work has run.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <future>
#include <thread>

#include "FakeProvider.h"
#include "dataaccess/QXConnectionPool.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

// The counters are atomic because borrowers and the manager's background passes change them from
// different threads. OnCheck is a plain function object, so set it only while no check can be
// running.
struct TServer {
  std::atomic<int> Open = 0;
  std::atomic<int> Checks = 0;
  std::atomic<bool> Answers = true;
  std::function<void()> OnCheck;
};

class TServerConnection : public TFakeConnection {
 public:
  // The base binds a reference to log_ before log_ is constructed, so its constructor must not
  // write there. Each connection has its own log, which keeps threads from sharing one string.
  explicit TServerConnection(TServer& server) : TFakeConnection(log_), server_(server) {}
  // By the time the base destructor runs, calls no longer reach this class, and Open would stay
  // too high. Disconnecting here lowers it once; the base then finds the connection closed.
  ~TServerConnection() override { TServerConnection::Disconnect(); }

  void Connect(std::string_view text) override {
    // Counts only the step from closed to open, and Disconnect only the reverse, so repeated calls
    // do not distort the number.
    if (!GetConnected()) ++server_.Open;
    TFakeConnection::Connect(text);
  }
  void Disconnect() override {
    if (GetConnected()) --server_.Open;
    TFakeConnection::Disconnect();
  }
  bool CheckIsValid() override {
    ++server_.Checks;
    if (server_.OnCheck) server_.OnCheck();
    return isValid_ = server_.Answers;
  }

 private:
  TLog log_;
  TServer& server_;
};

class ConnectionPool : public testing::Test {
 protected:
  std::unique_ptr<TQXConnection> Make() { return std::make_unique<TServerConnection>(Server); }
  // Connects only when the pool handed back the fresh connection; an idle one comes back open.
  std::unique_ptr<TQXConnection> Get(TQXConnectionPool& pool) {
    std::unique_ptr<TQXConnection> connection = pool.GetConnection(Make());
    if (!connection->GetConnected()) connection->Connect({});
    return connection;
  }
  std::shared_ptr<TQXConnectionPool> MakePool(TPoolKind kind = TPoolKind::pkOverflow) {
    return std::make_shared<TQXConnectionPool>(kind, Parameters);
  }
  // Leaves that many connections idle.
  void Fill(TQXConnectionPool& pool, int count) {
    // All are borrowed before the first is returned. Returning each one inside the first loop
    // would lend the same connection again and leave just one idle.
    std::vector<std::unique_ptr<TQXConnection>> connections;
    for (int i = 0; i < count; ++i) connections.push_back(Get(pool));
    for (auto& connection : connections) TQXConnection::ReturnToPool(std::move(connection));
  }

  TServer Server;
  TQXConnectionParameters Parameters;
};

TEST_F(ConnectionPool, LendsAConnectionAgainForEqualParameters) {
  TQXConnectionPoolManager manager;
  Parameters.ConnectionString = "Server=a;Password=b";
  Parameters.Server = "Host";
  auto first = manager.GetConnection(Parameters, Make());
  first->Connect({});
  // The idle connection stays alive in its pool, so a fresh one cannot have the same address and
  // comparing pointers shows reuse.
  const TQXConnection* address = first.get();
  TQXConnection::ReturnToPool(std::move(first));

  const auto isReused = [&](const TQXConnectionParameters& parameters) {
    auto connection = manager.GetConnection(parameters, Make());
    const bool reused = connection.get() == address;
    // Given back so that the next comparison can find it idle. A fresh connection is destroyed
    // unconnected and leaves Open at 1.
    if (reused) TQXConnection::ReturnToPool(std::move(connection));
    return reused;
  };
  auto other = Parameters;
  // The server name is compared without regard to case, but the connection string is not: "b" and
  // "B" may be different passwords.
  other.Server = "HOST";
  EXPECT_TRUE(isReused(other));
  other.ConnectionString = "Server=a;Password=B";
  EXPECT_FALSE(isReused(other));
  other = Parameters;
  other.ProxyOptions.Port = 8080;
  EXPECT_FALSE(isReused(other));
  other = Parameters;
  other.PoolId = 1;
  EXPECT_FALSE(isReused(other));
  EXPECT_TRUE(isReused(Parameters));

  EXPECT_EQ(Server.Open, 1);
  manager.Clear();
  EXPECT_EQ(Server.Open, 0);
}

TEST_F(ConnectionPool, KeepsOnlyWhatCanBeLentAgain) {
  Parameters.MaxPoolSize = 2;
  const auto pool = MakePool();
  Fill(*pool, 3);
  EXPECT_EQ(pool->GetIdleCount(), 2U);  // the third found no room

  auto connection = Get(*pool);
  // A closed connection is worth nothing to the next borrower, so the idle count falls from 2 to
  // 1.
  connection->Disconnect();
  TQXConnection::ReturnToPool(std::move(connection));
  EXPECT_EQ(pool->GetIdleCount(), 1U);

  connection = Get(*pool);
  // A connection returned with an open transaction is dropped, or the next borrower would find
  // itself inside it.
  connection->GetInternalTransaction().StartTransaction();
  TQXConnection::ReturnToPool(std::move(connection));
  EXPECT_EQ(pool->GetIdleCount(), 0U);

  connection = Get(*pool);
  // Invalidate also reaches connections that are lent: this one is closed on its return. An idle
  // one stays open until the next borrower comes, which is why Open is still 1 below and 0 after
  // GetConnection.
  pool->Invalidate();
  TQXConnection::ReturnToPool(std::move(connection));
  Fill(*pool, 1);
  pool->Invalidate();
  Server.Checks = 0;
  EXPECT_EQ(Server.Open, 1);
  connection = pool->GetConnection(Make());
  EXPECT_FALSE(connection->GetConnected());
  EXPECT_EQ(Server.Open, 0);
}

TEST_F(ConnectionPool, ClosesAConnectionThatOutlivedItsTime) {
  Parameters.ConnectionLifeTime = 1;
  const auto pool = MakePool();
  auto connection = Get(*pool);
  std::this_thread::sleep_for(5ms);
  // False means that the pool did not keep it: the 5 ms of sleep exceed a life time of 1, and the
  // connection was closed.
  EXPECT_FALSE(pool->PutConnection(std::move(connection)));
  EXPECT_EQ(Server.Open, 0);
}

TEST_F(ConnectionPool, ChecksConnectionsBeforeLendingOnRequest) {
  Parameters.Validate = true;
  const auto pool = MakePool();
  Fill(*pool, 1);
  // The borrowed connection is a temporary and is destroyed at the end of the statement, so the
  // pool is empty again before the next Fill.
  EXPECT_TRUE(pool->GetConnection(Make())->GetConnected());
  EXPECT_EQ(Server.Checks, 1);
  Fill(*pool, 1);
  Server.Answers = false;
  // The idle connection fails its check, so the caller gets the fresh one, still unconnected,
  // instead of an error.
  EXPECT_FALSE(pool->GetConnection(Make())->GetConnected());
}

TEST_F(ConnectionPool, TheNextBorrowerFindsNoHooksOfTheLast) {
  const auto pool = MakePool();
  auto connection = Get(*pool);
  connection->OnError = [](auto&&...) {};
  // Hooks may refer to objects of the borrower who set them, so they must not survive into the
  // next loan.
  connection->OnConnectionLost = connection->OnReconnected = [] {};
  TQXConnection::ReturnToPool(std::move(connection));
  connection = Get(*pool);
  EXPECT_FALSE(connection->OnError || connection->OnConnectionLost || connection->OnReconnected);
}

TEST_F(ConnectionPool, ChecksWhatItHasWhenItIsCleared) {
  const auto pool = MakePool();
  auto lent = Get(*pool);
  Fill(*pool, 1);
  pool->Clear();
  // Clear closes nothing by itself here; the lent and the idle connection both still count. Each
  // is checked the next time it passes through the pool.
  EXPECT_EQ(pool->GetTotalConnections(), 2U);
  for (const int checks : {1, 1}) {  // once is enough
    Fill(*pool, 1);
    EXPECT_EQ(Server.Checks, checks);
  }
  // The lent connection has not been checked since Clear, so its return triggers the check. It
  // fails, and the total drops from 2 to 1.
  Server.Answers = false;
  TQXConnection::ReturnToPool(std::move(lent));
  EXPECT_EQ(pool->GetTotalConnections(), 1U);

  Parameters.Username = "me";
  Parameters.Password = "secret";
  // The user name is written but the password is left out, so this text does not reveal it.
  EXPECT_EQ(Parameters.GetText(),
            "Username=me\rServer=\rPoolId=0\rMinPoolSize=0\rMaxPoolSize=100\r"
            "ConnectionLifeTime=0\rValidate=False\r");
}

TEST_F(ConnectionPool, LetsCallersWaitWhenAllItsConnectionsAreLent) {
  Parameters.MaxPoolSize = 1;
  const auto pool = MakePool(TPoolKind::pkLocal);
  auto connection = Get(*pool);
  // The only place is taken, so the second thread must block; still waiting after 20 ms is taken
  // as proof. Returning the connection wakes it with the very same object.
  auto waiting = std::async(std::launch::async, [&] { return Get(*pool); });
  EXPECT_EQ(waiting.wait_for(20ms), std::future_status::timeout);
  const TQXConnection* address = connection.get();
  TQXConnection::ReturnToPool(std::move(connection));
  connection = waiting.get();
  EXPECT_EQ(connection.get(), address);

  // A connection that is destroyed gives its place back too.
  waiting = std::async(std::launch::async, [&] { return Get(*pool); });
  connection.reset();
  EXPECT_TRUE(waiting.get()->GetConnected());

  // With no places at all nobody could ever return one, so the pool throws instead of waiting.
  Parameters.MaxPoolSize = 0;
  try {
    MakePool(TPoolKind::pkLocal)->GetConnection(Make());
    FAIL();
  } catch (const Exception& error) {
    EXPECT_EQ(error.Message(), "Maximum connections reached in pool");
  }
}

TEST_F(ConnectionPool, AConnectionThatIsCheckedCounts) {
  Parameters.MaxPoolSize = 1;
  const auto pool = MakePool(TPoolKind::pkLocal);
  Fill(*pool, 1);
  // This pass only notes that the connection was used just now. The next pass is the one that
  // checks it and calls OnCheck.
  pool->Validate();
  std::future<std::unique_ptr<TQXConnection>> waiting;
  Server.OnCheck = [&] {
    // Runs in the middle of the check, when the connection is neither idle nor lent. It must still
    // fill the single place, or the other thread would open a second one.
    waiting = std::async(std::launch::async, [&] { return Get(*pool); });
    EXPECT_EQ(waiting.wait_for(20ms), std::future_status::timeout);
  };
  pool->Validate();
  const auto connection = waiting.get();
  EXPECT_EQ(Server.Open, 1);
}

TEST_F(ConnectionPool, ShrinksAnIdleConnectionsSurplusByAnEighthInEachPass) {
  // Surplus is what exceeds this minimum, so 12 idle connections have a surplus of 10.
  Parameters.MinPoolSize = 2;
  const auto pool = MakePool();
  Fill(*pool, 12);
  std::vector<std::size_t> counts;
  // The first pass closes nothing because all were just used. After that an eighth is rounded up:
  // 10 / 8 closes 2, and 8 / 8 and 7 / 8 close 1 each. The minimum limits this shrinking but not
  // the ninth pass, which goes down to 0.
  for (int pass = 0; pass < 9; ++pass) {
    pool->Validate();
    counts.push_back(pool->GetIdleCount());
  }
  // A surplus of 10 closes 2, of 8 closes 1, and so on; the ninth pass closes what nobody used.
  EXPECT_EQ(counts, (std::vector<std::size_t>{12, 10, 9, 8, 7, 6, 5, 4, 0}));
}

TEST_F(ConnectionPool, ClosesIdleConnectionsThatDoNotAnswer) {
  const auto pool = MakePool();
  Fill(*pool, 3);
  Server.Answers = false;
  pool->Validate();  // they were used just now
  EXPECT_EQ(pool->GetIdleCount(), 3U);
  pool->Validate();
  EXPECT_EQ(pool->GetIdleCount(), 0U);
  // One check for each connection, made in the second pass; the first made none.
  EXPECT_EQ(Server.Checks, 3);
}

TEST_F(ConnectionPool, ClosesIdleConnectionsWithItsManagerThoughOneIsLent) {
  std::unique_ptr<TQXConnection> lent;
  {
    TQXConnectionPoolManager manager;
    lent = manager.GetConnection(Parameters, Make());
    lent->Connect({});
    auto other = manager.GetConnection(Parameters, Make());
    other->Connect({});
    TQXConnection::ReturnToPool(std::move(other));
    EXPECT_EQ(Server.Open, 2);
  }
  // The manager closed the idle connection as it went, but the lent one still belongs to its
  // borrower. With no manager left to reuse it, returning it closes it.
  EXPECT_EQ(Server.Open, 1);
  TQXConnection::ReturnToPool(std::move(lent));
  EXPECT_EQ(Server.Open, 0);
}

TEST_F(ConnectionPool, ServesManyThreads) {
  for (const TPoolKind kind : {TPoolKind::pkOverflow, TPoolKind::pkLocal}) {
    Parameters.MaxPoolSize = 4;
    // Declared outside the block so that it outlives the manager.
    std::unique_ptr<TQXConnection> last;
    {
      TQXConnectionPoolManager manager(kind, 1ms);
      std::vector<std::thread> threads;
      for (int t = 0; t < 16; ++t) {
        threads.emplace_back([&, t] {
          auto parameters = Parameters;
          for (int i = 0; i < 200; ++i) {
            // Spreads the threads over three pools of 4 places each. With pkLocal, 16 threads
            // compete for 12 places and some must wait, but each holds one connection at a time,
            // so they cannot block each other for good.
            parameters.PoolId = (t + i) % 3;
            auto connection = manager.GetConnection(parameters, Make());
            if (!connection->GetConnected()) connection->Connect({});
            if (i % 50 == 49) manager.Invalidate();
            if (i % 70 == 69) manager.Clear();
            // Every seventh connection is destroyed instead of returned, so both ways of giving
            // back a place run under load.
            if (i % 7 != 0) TQXConnection::ReturnToPool(std::move(connection));
          }
        });
      }
      for (std::thread& thread : threads) thread.join();
      last = manager.GetConnection(Parameters, Make());
      if (!last->GetConnected()) last->Connect({});
    }
    EXPECT_EQ(Server.Open, 1);
    TQXConnection::ReturnToPool(std::move(last));  // after its manager
    EXPECT_EQ(Server.Open, 0);
  }
}

TEST_F(ConnectionPool, GoesWhenNobodyUsesItAnyMore) {
  TQXConnectionPoolManager manager(TPoolKind::pkOverflow, 1ms);
  auto connection = manager.GetConnection(Parameters, Make());
  // Long enough for many background passes, yet the pool must stay while one of its connections is
  // lent.
  std::this_thread::sleep_for(20ms);
  EXPECT_EQ(manager.GetPoolCount(), 1U);
  connection.reset();
  // Polls rather than sleeping for a fixed time: it ends as soon as the pool is gone and gives up
  // after 5000 tries of 1 ms.
  for (int i = 0; i < 5000 && manager.GetPoolCount() > 0; ++i) std::this_thread::sleep_for(1ms);
  EXPECT_EQ(manager.GetPoolCount(), 0U);
}

}  // namespace
}  // namespace vornask
