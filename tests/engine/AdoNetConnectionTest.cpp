// Connecting and transactions.
#include "Provider.h"
#include "engine/bridge/AdoNetErrors.h"

namespace vornask {
namespace {

class AdoNetConnection : public ProviderTest {
 protected:
  using TOptions = std::vector<std::pair<TOption, TVariant>>;

  // What the engine is told when the connection has these options.
  std::string EngineString(const TOptions& options) {
    TDynamicsConnection other;
    other.SetProp(prServer, ":memory:");
    other.SetProp(prConnectionTimeout, 0);
    for (const auto& [code, value] : options) other.SetProp(code, value);
    other.Connect({});
    return other.GetEngineConnection().GetConnectionString();
  }
};

TEST_F(AdoNetConnection, TellsTheEngineItsSettings) {
  const std::string server = "Server=:memory:";
  const std::string oauth = server + ";Authentication Type=RefreshToken";
  const std::string builtInId = std::string(SignInApplication.ClientId);
  const std::string builtInSecret = std::string(SignInApplication.ClientSecret);
  const struct {
    TOptions options;
    std::string text;
  } cases[] = {
      {{}, server},
      {{{prUsername, "me"}, {prPassword, "pw"}, {prConnectionTimeout, 60}},
       server + ";User Id=me;Password=pw;Connection Timeout=60"},
      {{{prAuthentication, 1}, {prRefreshToken, "r"}, {prUsername, "me"}, {prPassword, "pw"}},
       oauth + ";Refresh Token=r;ClientId=" + builtInId + ";ClientSecret=" + builtInSecret},
      {{{prAuthentication, 1}, {prClientId, "i"}, {prClientSecret, "s"}},
       oauth + ";ClientId=i;ClientSecret=s"},
      {{{prRefreshToken, "r"}, {prClientId, "i"}, {prClientSecret, "s"}}, server},
      {{{prProxyHostname, "h"},
        {prProxyPort, 81},
        {prProxyUsername, "u"},
        {prProxyPassword, "it's"},
        {prUTCDates, true},
        {prExtraText, "Proxy Port=82"}},
       server + ";Proxy Host=h;Proxy Port=81;Proxy User=u;Proxy Password=\"it's\";UTC Dates=True"
                ";Proxy Port=82"},
  };
  for (const auto& [options, text] : cases) EXPECT_EQ(EngineString(options), text);
}

// The engine knows no key "Evil" and refuses a text that it reads another way than it was meant.
TEST_F(AdoNetConnection, NoValueReachesBeyondItsQuotes) {
  const struct {
    const char *password, *written;
  } cases[] = {
      {"a;Evil=1", "\"a;Evil=1\""},
      {"\"a\";Evil=1;b=\"c\"", "\"\"\"a\"\";Evil=1;b=\"\"c\"\"\""},
      {"\"", "\"\"\"\""},
      {"\";Evil=1", "\"\"\";Evil=1\""},
      {"';Evil=1;'", "\"';Evil=1;'\""},
      {" blanks ", "\" blanks \""},
      {"a=b", "\"a=b\""},
      {"plain ë", "plain ë"},
  };
  for (const auto& [password, written] : cases)
    EXPECT_EQ(EngineString({{prPassword, password}}),
              std::string("Server=:memory:;Password=") + written);
}

TEST_F(AdoNetConnection, AFailureOnTheWayLeavesItUnconnected) {
  const std::int32_t handles = LiveHandles();
  for (const std::string entry :
       {"CreateConnection", "SetConnectionString", "SetMetadataCacheLifeTime", "OpenConnection"}) {
    TDynamicsConnection other;
    other.SetProp(prServer, ":memory:");
    OrderFaults((entry + "@1:fail=Login failed").c_str());
    EXPECT_EQ(Failure<EAdoNetError>([&] { other.Connect({}); }), "Login failed") << entry;
    EXPECT_FALSE(other.GetConnected());
    EXPECT_EQ(LiveHandles(), handles) << entry;
    other.Connect({});
    EXPECT_TRUE(other.GetConnected());
  }
}

TEST_F(AdoNetConnection, CanWorkOverTheConnectionOfAnother) {
  connection->SetProp(prUsername, "me");
  connection->SetProp(prExtraText, "Proxy Port=82");
  connection->ExecuteSQL("CREATE TABLE t (a INT)");
  connection->GetInternalTransaction().StartTransaction();
  {
    TDynamicsConnection other;
    other.AssignConnect(*connection);
    EXPECT_EQ(other.GetProp(prUsername), TVariant("me"));
    EXPECT_EQ(other.GetProp(prExtraText), TVariant("Proxy Port=82"));
    EXPECT_TRUE(other.GetInternalTransaction().GetInTransaction());
    other.ExecuteSQL("INSERT INTO t VALUES (1)");
    other.GetInternalTransaction().Commit();  // which is left to the first
  }
  connection->GetInternalTransaction().Rollback();
  EXPECT_EQ(Query("SELECT * FROM t").size(), 0u);
}

TEST_F(AdoNetConnection, FindsTheKeyOfATable) {
  connection->ExecuteSQL("CREATE TABLE t (a INT, b INT, c INT, PRIMARY KEY (a, c))");
  connection->ExecuteSQL("CREATE TABLE u (a INT)");
  EXPECT_EQ(connection->GetKeyFieldNames("t"), "a;c");
  EXPECT_EQ(connection->GetKeyFieldNames("u"), "");
}

TEST_F(AdoNetConnection, ReadsTheSchemaCollectionsOfTheEngine) {
  connection->ExecuteSQL("CREATE TABLE t (a INT)");
  connection->ExecuteSQL("CREATE TABLE u (a INT)");
  const auto readNames = [&](std::span<const std::string> restrictions) {
    const auto tables = connection->GetSchema("Tables", restrictions);
    const std::int32_t name = tables->IndexOfColumn("TABLE_NAME");
    std::string names;
    while (tables->Read()) names += tables->GetString(name);
    return names;
  };
  EXPECT_EQ(readNames({}), "tu");
  EXPECT_EQ(readNames(std::vector<std::string>{"u"}), "u");
}

TEST_F(AdoNetConnection, KnowsWhetherItIsStillValid) {
  EXPECT_TRUE(connection->CheckIsValid());
  OrderFaults("PingConnection@1:fail");
  EXPECT_FALSE(connection->CheckIsValid());
  EXPECT_FALSE(connection->CheckIsValid());
  connection->Disconnect();
  connection->Connect({});
  EXPECT_TRUE(connection->CheckIsValid());
}

TEST_F(AdoNetConnection, ATransactionEndsWithItsConnection) {
  TQXTransaction& transaction = connection->GetInternalTransaction();
  transaction.StartTransaction();
  OrderFaults("CloseConnection@1:fail=broken");
  EXPECT_EQ(Failure<EAdoNetError>([&] { connection->Disconnect(); }), "broken");
  EXPECT_FALSE(connection->GetConnected());
  EXPECT_FALSE(transaction.GetInTransaction());
  EXPECT_EQ(Failure<Exception>([&] { transaction.StartTransaction(); }),
            "One of the connections in the transaction is not active");
  connection->Connect({});
  transaction.StartTransaction();
  transaction.Rollback();
}

TEST_F(AdoNetConnection, AFailedCommitCanBeRolledBack) {
  connection->ExecuteSQL("CREATE TABLE t (id INT)");
  TQXTransaction& transaction = connection->GetInternalTransaction();
  transaction.StartTransaction();
  connection->ExecuteSQL("INSERT INTO t VALUES (1)");
  OrderFaults("CommitTransaction@1:fail=broken");
  EXPECT_EQ(Failure<EAdoNetError>([&] { transaction.Commit(); }), "broken");
  transaction.Rollback();
  EXPECT_EQ(Query("SELECT count(*) FROM t"), (std::vector<TRow>{{"0"}}));
}

TEST_F(AdoNetConnection, TransactionsHaveTheLevelsOfTheEngine) {
  TQXTransaction& transaction = connection->GetInternalTransaction();
  const auto start = [&](TQXIsolationLevel level) {
    transaction.SetProp(prIsolationLevel, static_cast<std::int32_t>(level));
    transaction.StartTransaction();
    transaction.Rollback();
  };
  using enum TQXIsolationLevel;
  for (const auto level : {ilReadCommitted, ilReadUnCommitted, ilRepeatableRead, ilSnapshot})
    start(level);
  for (const auto level : {ilIsolated, ilCustom})
    EXPECT_EQ(Failure<Exception>([&] { start(level); }), "Unsupported transaction isolation level");
  EXPECT_EQ(Failure<Exception>([&] { transaction.Commit(); }),
            "Can't perform operation on inactive transaction");
}

}  // namespace
}  // namespace vornask
