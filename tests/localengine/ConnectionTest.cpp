// Connections, their transactions and locks, and several threads at once.

#include <sqlite3.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

#include "EngineTest.h"

namespace {

// Gives each test a directory of its own for a database file, so that tests don't meet each
// other's data, locks or journals.
class ConnectionTest : public EngineTest {
 protected:
  ConnectionTest() {
    std::string name = testing::TempDir() + "localengine.XXXXXX";
    // mkdtemp writes the random letters over the six X in name itself and returns a pointer to it,
    // so name has to be a string that can be changed.
    directory_ = mkdtemp(name.data());
  }
  // Takes the whole directory, with any journal that SQLite has left beside the database.
  ~ConnectionTest() override { std::filesystem::remove_all(directory_); }

  std::string File() const { return directory_ / "data.db"; }
  // A connection to the test's file, which doesn't wait long for locks.
  Handle OpenFile() { return Connect("Server=" + File() + ";Connection Timeout=1"); }

  Handle Begin(Handle connection) {
    Handle transaction = nullptr;
    EXPECT_EQ(Engine().BeginTransaction(connection, &transaction), 0) << Error(connection);
    // Kept until the test is over; a test may still commit or roll back before that, and the
    // release then follows the end.
    return Keep(transaction, Engine().ReleaseTransaction);
  }

 private:
  std::filesystem::path directory_;
};

TEST_F(ConnectionTest, TheConnectionStringTakesItsKeysOnly) {
  // Keys may be in any case and have spaces around them. A value in quotes may hold a semicolon,
  // and a doubled quote stands for one: "a;b""c" is a;b"c. Without quotes the semicolon ends the
  // password, so b is taken for the next key. The message names the key alone, so "secret" doesn't
  // show up in it.
  struct {
    const char *text, *error;
  } constexpr kCases[] = {
      {"server=:memory:; USER ID = me ;Password=\"a;b\"\"c\";UTC Dates=True", ""},
      {"Server=:memory:;Password='it''s';", ""},
      {"", ""},
      {"Server=x;Pasword=secret", "Keyword not supported: 'Pasword'."},
      {"Server=x;Password=a;b=c", "Keyword not supported: 'b'."},
      {"Server=x;Password=a;b", "Keyword not supported: 'b'."},
      {"Server=\"x", "A quoted value of the connection string has no end."},
      {"Server=\"x\"y", "A quoted value of the connection string goes on."},
      {"Connection Timeout=soon", "'soon' can't be read as a number."},
  };
  Handle connection = nullptr;
  ASSERT_EQ(Engine().CreateConnection(factory_, &connection), 0);
  Keep(connection, Engine().ReleaseConnection);
  // One connection takes all strings in turn, so a refused string must not keep it from taking the
  // next.
  for (const auto& [text, error] : kCases) {
    const std::u16string units = Wide(text);
    const Status expected = *error ? kFailure : 0;
    EXPECT_EQ(Engine().SetConnectionString(connection, TEXT(units)), expected) << text;
    if (*error) {
      EXPECT_EQ(Error(connection), error);
    }
  }
}

TEST_F(ConnectionTest, OpeningFailsWithAReason) {
  // SQLite opens a file without looking into it, so this one is found to be no database only if
  // opening the connection also reads from it.
  std::ofstream(File()) << std::string(2000, 'x');
  for (const std::string& server :
       {std::string(), std::string("/nowhere/data.db"), File(),
        std::string("myorg.crm4.dynamics.com"), std::string("https://myorg.example/")}) {
    const std::u16string text = Wide("Server=" + server);
    Handle connection = nullptr;
    // Begins at -1, so the 0 checked below must have been written by the call.
    std::int32_t state = -1;
    ASSERT_EQ(Engine().CreateConnection(factory_, &connection), 0);
    Keep(connection, Engine().ReleaseConnection);
    // The string itself is fine; only opening tells that the server can't be used.
    ASSERT_EQ(Engine().SetConnectionString(connection, TEXT(text)), 0);
    EXPECT_EQ(Engine().OpenConnection(connection), kFailure) << server;
    EXPECT_NE(Error(connection), "");
    EXPECT_EQ(Engine().GetConnectionState(connection, &state), 0);
    EXPECT_EQ(state, 0);
    EXPECT_EQ(Engine().PingConnection(connection), kFailure);
  }
}

TEST_F(ConnectionTest, ATransactionEndsAsItIsToldTo) {
  const Handle writer = OpenFile();
  const Handle other = OpenFile();
  Run("CREATE TABLE t (a)", writer);
  // Counts through the other connection, which sees only what has been committed.
  const auto rows = [&] { return Rows(Query("SELECT count(*) FROM t", other)); };

  const Handle committed = Begin(writer);
  Run("INSERT INTO t VALUES (1)", writer);
  // The insert is not committed yet, and the reader is neither kept waiting nor shown the new row.
  EXPECT_EQ(rows(), "0");
  EXPECT_EQ(Engine().CommitTransaction(committed), 0);
  EXPECT_EQ(rows(), "1");
  EXPECT_EQ(Engine().RollbackTransaction(committed), kFailure) << "it has ended";

  const Handle rolledBack = Begin(writer);
  Run("INSERT INTO t VALUES (2)", writer);
  EXPECT_EQ(Engine().RollbackTransaction(rolledBack), 0);

  Handle released = nullptr;
  constexpr std::int32_t kSnapshot = 16777216;
  // This transaction is released without having been ended, which must undo its insert.
  ASSERT_EQ(Engine().BeginTransaction2(writer, kSnapshot, &released), 0);
  Run("INSERT INTO t VALUES (3)", writer);
  EXPECT_EQ(Engine().ReleaseTransaction(released), 0);

  const Handle closed = Begin(writer);
  Run("INSERT INTO t VALUES (4)", writer);
  // Closing the connection undoes the open transaction, whose handle stays valid but can't commit
  // any more.
  EXPECT_EQ(Engine().CloseConnection(writer), 0);
  // Four rows were inserted, and only the first was committed.
  EXPECT_EQ(rows(), "1");
  EXPECT_EQ(Engine().CommitTransaction(closed), kFailure);
}

TEST_F(ConnectionTest, AFailedCommitCanBeRolledBack) {
  const Handle writer = OpenFile();
  const Handle reader = OpenFile();
  Run("CREATE TABLE t (a)", writer);
  const Handle transaction = Begin(writer);
  Run("INSERT INTO t VALUES (1)", writer);
  // The query is left open before its end, so it keeps a shared lock on the file. The writer may
  // insert beside it, but its commit needs the file for itself.
  const Handle rows = Query("SELECT * FROM sqlite_master", reader);  // holds its lock
  EXPECT_EQ(Engine().CommitTransaction(transaction), kFailure);
  EXPECT_EQ(Error(transaction), "database is locked");
  // A failed commit must leave the transaction open, or there would be nothing to roll back here.
  EXPECT_EQ(Engine().RollbackTransaction(transaction), 0);
  EXPECT_EQ(Engine().CloseDataReader(rows), 0);
  EXPECT_EQ(Rows(Query("SELECT count(*) FROM t", reader)), "0");
}

TEST_F(ConnectionTest, ClosingEndsReadersAndTheirLocks) {
  const Handle connection = OpenFile();
  // Two rows, so that the reader still has one before it when its connection closes.
  Run("CREATE TABLE t AS SELECT 1 AS a UNION SELECT 2", connection);
  const Handle reader = Query("SELECT a FROM t", connection);
  std::int32_t value = 0;
  ASSERT_EQ(Engine().ReadDataReader(reader, &value), 0);
  ASSERT_EQ(Engine().CloseConnection(connection), 0);
  // Even the row that had been read is gone once the connection is closed.
  EXPECT_EQ(Engine().GetFieldAsInt32(reader, 0, &value), kFailure);
  EXPECT_EQ(Engine().ReadDataReader(reader, &value), kFailure);
  EXPECT_EQ(Error(reader), "The reader is closed.");
  EXPECT_EQ(Engine().GetDataReaderIsClosed(reader, &value), 0);
  EXPECT_EQ(value, 1);
  // Done through a new connection: a lock left by the reader would make the DROP fail.
  Run("DROP TABLE t", OpenFile());
  EXPECT_EQ(Engine().OpenConnection(connection), 0) << "it can be opened again";
}

TEST_F(ConnectionTest, AWriterWaitsForALockAsLongAsItsCommandMay) {
  const Handle connection = OpenFile();
  Run("CREATE TABLE t (a)", connection);
  sqlite3* stranger = nullptr;  // not the engine's, as if another process had it
  ASSERT_EQ(sqlite3_open(File().c_str(), &stranger), SQLITE_OK);
  sqlite3_busy_timeout(stranger, 30'000);  // the waiting writer locks the file for an instant
  const auto run = [&](const char* sql) {
    EXPECT_EQ(sqlite3_exec(stranger, sql, nullptr, nullptr, nullptr), SQLITE_OK);
  };
  // The transaction stays open after the insert, so the stranger holds the right to write until
  // its COMMIT.
  run("BEGIN; INSERT INTO t VALUES (1)");
  const Handle command = Command("INSERT INTO t VALUES (2)", connection);
  std::int32_t affected = 0;
  ASSERT_EQ(Engine().SetCommandTimeout(command, 1), 0);
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), kFailure);
  EXPECT_EQ(Error(command), "database is locked");

  // With up to 30 seconds the same command outlasts the lock, which goes after about 50
  // milliseconds. Its success shows that it waited and tried again.
  ASSERT_EQ(Engine().SetCommandTimeout(command, 30), 0);
  std::thread commit([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    run("COMMIT");
  });
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), 0) << Error(command);
  EXPECT_EQ(affected, 1);
  // The thread uses stranger, so it must be over before the database is closed.
  commit.join();
  sqlite3_close(stranger);
}

TEST_F(ConnectionTest, AFirstStatementWaitsNoLonger) {
  Run("CREATE TABLE t (a)", OpenFile());
  // The connection is new and has read no tables yet, so compiling its first statement has to read
  // the file and can meet the lock.
  const Handle command = Command("SELECT a FROM t", OpenFile());
  sqlite3* stranger = nullptr;
  ASSERT_EQ(sqlite3_open(File().c_str(), &stranger), SQLITE_OK);
  // An exclusive transaction keeps out readers too, not just writers.
  ASSERT_EQ(sqlite3_exec(stranger, "BEGIN EXCLUSIVE", nullptr, nullptr, nullptr), SQLITE_OK);
  std::promise<void> failed;
  std::thread release([&, hasFailed = failed.get_future()] {
    // The lock goes only after PrepareCommand has failed. If that call waited without end instead,
    // the 20 seconds would free it, and the test would fail instead of hanging.
    hasFailed.wait_for(std::chrono::seconds(20));
    // Closing rolls the transaction back, and the lock goes with it.
    sqlite3_close(stranger);
  });
  ASSERT_EQ(Engine().SetCommandTimeout(command, 1), 0);
  EXPECT_EQ(Engine().PrepareCommand(command), kFailure);
  EXPECT_EQ(Error(command), "database is locked");
  // Must come after the checks of the failure and before the join, as the thread waits for it.
  failed.set_value();
  release.join();
  EXPECT_EQ(Engine().PrepareCommand(command), 0) << Error(command);
}

TEST_F(ConnectionTest, AWriterDoesNotWaitForItsOwnProcess) {
  const Handle first = OpenFile();
  const Handle second = OpenFile();
  Run("CREATE TABLE t (a)", first);
  const Handle writing = Begin(first);
  Run("INSERT INTO t VALUES (1)", first);
  const Handle command = Command("INSERT INTO t VALUES (2)", second);
  // Measures the whole test. Waiting for a connection of the same process could last forever when
  // one thread uses both, so the refusals must come at once, and all of them together stay under
  // ten seconds.
  const auto start = std::chrono::steady_clock::now();
  std::int32_t affected = 0;
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), kFailure);
  EXPECT_TRUE(Error(command).starts_with("Another connection of this program")) << Error(command);
  EXPECT_EQ(Engine().CommitTransaction(writing), 0);
  // The refused command can run again as it is once the other transaction has ended.
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), 0) << Error(command);

  // A transaction that only reads is in the way of a commit, and of nothing before that.
  const Handle reading = Begin(first);
  EXPECT_EQ(Rows(Query("SELECT count(*) FROM t", first)), "2");
  // Outside a transaction an insert commits by itself, and for that the reader's lock is in the
  // way.
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), kFailure);
  EXPECT_TRUE(Error(command).starts_with("Another connection of this program")) << Error(command);
  const Handle next = Begin(second);
  // Inside a transaction the same insert goes through, since only the commit needs the readers
  // gone. That commit fails while the reading transaction is open, leaves its own open, and
  // succeeds when tried again after the other has ended.
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), 0) << Error(command);
  EXPECT_EQ(Engine().CommitTransaction(next), kFailure);
  EXPECT_EQ(Engine().CommitTransaction(reading), 0);
  EXPECT_EQ(Engine().CommitTransaction(next), 0);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}

TEST_F(ConnectionTest, AStatementThatDoesNotCompileMayLockTheFile) {
  const Handle first = OpenFile();
  const Handle second = OpenFile();
  Run("CREATE VIRTUAL TABLE t USING fts5(a)", first);
  const Handle transaction = Begin(second);
  std::int32_t affected = 0;
  // The table has no column b, so this fails to compile. SQLite has looked at the fts5 table by
  // then, and the open transaction keeps the lock that this took.
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(Command("SELECT b FROM t", second), &affected),
            kFailure);
  const Handle command = Command("INSERT INTO t VALUES (1)", first);
  // Second has run nothing with success, yet first is refused because of it, until the rollback
  // below. The engine must therefore count the locks of failed statements too.
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), kFailure);
  EXPECT_TRUE(Error(command).starts_with("Another connection of this program")) << Error(command);
  EXPECT_EQ(Engine().RollbackTransaction(transaction), 0);
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), 0) << Error(command);
}

TEST_F(ConnectionTest, NoStatementBeginsOrEndsATransaction) {
  const Handle connection = OpenFile();
  // Case, a comment in front and a semicolon behind must not hide the word. SAVEPOINT is among
  // them because outside a transaction it begins one in SQLite.
  for (const char* sql : {"BEGIN", "begin immediate", "/* now */ COMMIT;", "END", "ROLLBACK",
                          "SAVEPOINT a", "SAVEPOINT [to]"}) {
    const Handle command = Command(sql, connection);
    std::int32_t affected = 0;
    EXPECT_EQ(Engine().ExecuteCommandNonQuery(command, &affected), kFailure) << sql;
    EXPECT_NE(Error(command).find("commit() or rollback()"), std::string::npos) << Error(command);
  }
  const Handle transaction = Begin(connection);
  // Within a transaction savepoints are allowed. The second statement begins with ROLLBACK but
  // goes back only to the savepoint, so it must be told apart from one that ends the transaction.
  for (const char* sql : {"SAVEPOINT a", "ROLLBACK TRANSACTION TO SAVEPOINT a", "RELEASE a"})
    Run(sql, connection);

  const Handle savepoint = Command("SAVEPOINT a", connection);
  std::int32_t affected = 0;
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(savepoint, &affected), 0) << Error(savepoint);
  EXPECT_EQ(Engine().CommitTransaction(transaction), 0);
  // The same command was allowed a moment ago. The answer depends on whether a transaction is
  // open, so it has to be found at each run and not once for the text.
  EXPECT_EQ(Engine().ExecuteCommandNonQuery(savepoint, &affected), kFailure);
}

TEST_F(ConnectionTest, TheJournalGoesWithItsConnection) {
  const Handle connection = OpenFile();
  Run("CREATE TABLE t (a)", connection);
  // The CREATE is committed, yet its journal is still there: it stays between transactions and
  // goes when the connection closes.
  EXPECT_TRUE(std::filesystem::exists(File() + "-journal"));
  EXPECT_EQ(Engine().CloseConnection(connection), 0);
  EXPECT_FALSE(std::filesystem::exists(File() + "-journal"));

  EXPECT_EQ(Engine().OpenConnection(connection), 0);
  // The write-ahead log is a property of the database file and outlasts the connection. Closing,
  // which removes the journal, must not set another mode on the way.
  EXPECT_EQ(Rows(Query("PRAGMA journal_mode = WAL", connection)), "wal");
  EXPECT_EQ(Engine().CloseConnection(connection), 0);
  EXPECT_EQ(Rows(Query("PRAGMA journal_mode", OpenFile())), "wal")
      << "what the program chose stays";
}

TEST_F(ConnectionTest, TheJournalGoesWhileTablesAreReadAnew) {
  const Handle connection = OpenFile();
  std::string columns = "(a";
  // 400 tables of 101 columns each, so that reading them all again takes SQLite noticeable work.
  for (int i = 0; i < 100; ++i) columns += ", column" + std::to_string(i);
  const Handle transaction = Begin(connection);
  for (int i = 0; i < 400; ++i)
    Run("CREATE TABLE t" + std::to_string(i) + columns + ")", connection);
  EXPECT_EQ(Engine().CommitTransaction(transaction), 0);
  // Left open on purpose: closing rolls it back, and undoing the CREATE makes SQLite forget the
  // tables it knew. The journal must go even though they have to be read again at that moment.
  Begin(connection);
  Run("CREATE TABLE undone (a)", connection);  // after which SQLite knows no table
  EXPECT_EQ(Engine().CloseConnection(connection), 0);
  EXPECT_FALSE(std::filesystem::exists(File() + "-journal"));
}

TEST_F(ConnectionTest, ManyReadsRemoveTheJournal) {
  const Handle connection = OpenFile();
  Run("CREATE TABLE t (a)", connection);
  const Handle write = Command("INSERT INTO t VALUES (1)", connection);
  // The second round shows that a write brings the journal back and that the reads after it remove
  // it once more.
  for (int round = 0; round < 2; ++round) {
    std::int32_t affected = 0;
    EXPECT_EQ(Engine().ExecuteCommandNonQuery(write, &affected), 0) << Error(write);
    EXPECT_TRUE(std::filesystem::exists(File() + "-journal"));
    for (int i = 0; i < 200; ++i) Query("SELECT a FROM t", connection);
    EXPECT_FALSE(std::filesystem::exists(File() + "-journal"));
  }
}

TEST_F(ConnectionTest, ThreadsWorkSideBySide) {
  constexpr int kThreads = 4;
  std::vector<Handle> commands;
  // The commands are made before any thread starts, each on a connection and an in-memory database
  // of its own.
  for (int i = 0; i < kThreads; ++i)
    commands.push_back(
        Command("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n "
                "WHERE i < 500) SELECT i, 'row ' || i FROM n",
                Connect("Server=:memory:")));
  std::vector<std::thread> threads;
  for (const Handle command : commands)
    threads.emplace_back([this, command] {
      for (int run = 0; run < 10; ++run) {
        Handle reader = nullptr;
        EXPECT_EQ(Engine().ExecuteCommandReader(command, &reader), 0);
        // The recursion stops adding when i reaches 500, so a complete result ends with that row.
        EXPECT_TRUE(Rows(reader).ends_with("500|row 500"));
        // Released at the end of each run, so the next run of the command starts with no reader
        // open.
        EXPECT_EQ(Engine().ReleaseDataReader(reader), 0);
      }
    });
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
