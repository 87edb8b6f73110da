/*
 * Drives a connection built on a fake provider and checks what it stores, which commands it hands
 * out and how it handles a broken line. The fakes write to one shared log, so most expectations
 * about behaviour compare the order of the log entries. Reconnecting is tested by a connection
 * that fails a set number of times, while the error hook decides after each failure whether to go
 * on.
 */
#include <gtest/gtest.h>

#include "FakeProvider.h"
#include "dataaccess/QXConnection.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// Each text option gets its own code as its value, and reading starts after the last write, so two
// options sharing one place would show up. The flags need another method, as they have just two
// values: one is on at a time and the rest must read false, which on the first round also proves
// that they start as false.
TEST(Connection, KeepsEveryOptionApart) {
  TLog log;
  TFakeConnection connection(log);
  const TOption texts[] = {prUsername,      prPassword,      prServer,
                           prDatabase,      prHttpUrl,       prHttpUsername,
                           prHttpPassword,  prProxyHostname, prProxyUsername,
                           prProxyPassword, prSSLCA,         prSSLCert,
                           prSSLKey,        prSSLCipher,     prSSHHostname,
                           prSSHUsername,   prSSHPassword,   prSSHClientKey,
                           prSSHServerKey,  prSSHPath,       prSSHClientKeyPassword};
  const TOption flags[] = {prConvertEOL,
                           prEnableBCD,
                           prEnableFmtBCD,
                           prHttpEnabled,
                           prHttpTrustServerCertificate,
                           prSSLEnabled,
                           prSSLIgnoreServerCertificateValidity,
                           prSSLIgnoreServerCertificateConstraints,
                           prSSLTrustServerCertificate,
                           prSSLIgnoreServerCertificateInsecurity,
                           prSSHEnabled};
  for (const TOption code : texts) connection.SetProp(code, std::to_string(code));
  for (const TOption code : texts)
    EXPECT_EQ(connection.GetProp(code), TVariant(std::to_string(code)));
  for (const TOption on : flags) {
    connection.SetProp(on, true);
    for (const TOption code : flags) EXPECT_EQ(connection.GetProp(code), TVariant(code == on));
    connection.SetProp(on, false);
  }
}

TEST(Connection, StoresSmallNumbersInTheirLowByte) {
  TLog log;
  TFakeConnection connection(log);
  EXPECT_EQ(connection.GetProp(prProxyResolveDNS), TVariant(true));
  // 257 is 256 + 1, so its low byte is 1.
  connection.SetProp(prDefaultSortType, 257);
  EXPECT_EQ(connection.GetProp(prDefaultSortType), TVariant(1));
  connection.SetProp(prTimeKind, 1);
  connection.SetProp(prProxySocksVersion, 2);
  // The port is wider than a byte and must come back whole.
  connection.SetProp(prProxyPort, 65'000);
  EXPECT_EQ(connection.GetProp(prTimeKind), TVariant(1));
  EXPECT_EQ(connection.GetProp(prProxySocksVersion), TVariant(2));
  EXPECT_EQ(connection.GetProp(prProxyPort), TVariant(65'000));
}

TEST(Connection, RefusesAnOptionThatNobodyKnows) {
  TLog log;
  TFakeConnection connection(log);
  TFakeTransaction transaction(log);
  TFakeCommand command(log);
  EXPECT_THROW(connection.SetProp(prFetchRows, 1), EAssertionFailed);
  EXPECT_THROW(transaction.GetProp(prFetchRows), EAssertionFailed);
  try {
    command.GetProp(prFetchRows);
    FAIL();
  } catch (const EAssertionFailed& error) {
    // The message opens with the number of the refused option, which callers can read there.
    EXPECT_TRUE(error.Message().starts_with("11 (")) << error.Message();
  }
}

TEST(Connection, TakesOverTheOptionsOfAnother) {
  TLog log;
  TFakeConnection source(log), target(log);
  source.SetProp(prServer, "host");
  source.SetProp(prSSHPort, 22);
  source.SetProp(prTimeKind, 1);
  target.Assign(source);
  // The last option was not set on the source, so defaults must agree as well.
  for (const TOption code : {prServer, prSSHPort, prTimeKind, prSSLCipher})
    EXPECT_EQ(target.GetProp(code), source.GetProp(code)) << code;
}

TEST(Connection, RunsStatementsOnOneCommand) {
  TLog log;
  TFakeConnection connection(log);
  auto command = connection.GetSQLCommand();
  // The address is kept just for comparing, because ownership goes back to the connection on
  // release.
  const TQXCommand* first = command.get();
  connection.ReleaseSQLCommand(std::move(command));
  connection.ExecuteSQL("DELETE FROM t");
  EXPECT_EQ(log, "execute 1@0 ");
  command = connection.GetSQLCommand();
  auto second = connection.GetSQLCommand();
  EXPECT_EQ(command.get(), first);
  EXPECT_NE(second.get(), first);
  connection.ReleaseSQLCommand(std::move(command));
  connection.ReleaseSQLCommand(std::move(second));  // one is enough
  // The place for a spare command was already taken when the second one came back, so the first is
  // handed out again.
  EXPECT_EQ(connection.GetSQLCommand().get(), first);
}

// Its server comes back after some attempts to connect.
class TLostConnection : public TFakeConnection {
 public:
  TLostConnection(TLog& log, int failures) : TFakeConnection(log), log_(log), failures_(failures) {
    // Set directly instead of through Connect, which would write to the log and use up one of the
    // failures.
    connected_ = true;
    OnReconnected = [this] { log_ += "reconnected "; };
    // The hook must still see the connection as connected, otherwise "?" lands in the log. It then
    // reports another error from inside the handling, which must neither ask again nor start a
    // second round.
    OnConnectionLost = [this] {
      log_ += GetConnected() ? "lost " : "?";
      ProcessError(Exception("from a hook"));
    };
  }
  void Connect(std::string_view text) override {
    log_ += "connect ";
    // With 2 failures the counter goes to 1, 0 and -1, so the third attempt gets through.
    if (--failures_ >= 0) throw Exception("Nobody answers");
    TFakeConnection::Connect(text);
  }
  void Disconnect() override {
    log_ += "disconnect ";
    TFakeConnection::Disconnect();
    // Thrown after the real work, to show that a failing disconnect does not keep the connection
    // from trying to connect.
    throw Exception("The line is broken");
  }

 private:
  TLog& log_;
  int failures_;
};

TEST(Connection, AsksWhetherToReconnect) {
  // With {2, 3, true} the hook agrees at 0, 1 and 2, the third attempt succeeds, and then
  // EFailOver brings out the mode. With {9, 2, true} it declines at 2, so the connection is lost
  // and no fail-over follows. Disconnect comes once, before the first attempt.
  struct {
    int Failures, Tries;
    bool FailOver;
    std::string_view Log;
  } const cases[] = {
      {0, 0, false, "ask0 "},
      {0, 3, false, "ask0 disconnect connect reconnected "},
      {2, 3, false, "ask0 disconnect connect ask1! connect ask2! connect reconnected "},
      {2, 3, true, "ask0 disconnect connect ask1! connect ask2! connect reconnected fail-over7 "},
      {9, 2, true, "ask0 disconnect connect ask1! connect ask2! lost "},
  };
  for (const auto& test : cases) {
    TLog log;
    int context = 0;
    auto connection = std::make_unique<TLostConnection>(log, test.Failures);
    // Without a hook the error leaves no trace in the log.
    connection->ProcessError(Exception("nobody asks"));
    connection->OnError = [&](const std::exception& error, void* given, bool& retry, bool& failOver,
                              std::int32_t retryCount, std::uint8_t& mode) {
      EXPECT_STREQ(error.what(), "lost");
      EXPECT_EQ(given, &context);
      // The mark shows the value of retry on entry: false at the first question, true at the later
      // ones.
      log += "ask" + std::to_string(retryCount) + (retry ? "! " : " ");
      retry = retryCount < test.Tries;
      failOver = test.FailOver;
      mode = 7;
    };
    try {
      connection->ProcessError(Exception("lost"), &context);
    } catch (const EFailOver& failOver) {
      log += "fail-over" + std::to_string(failOver.Mode) + " ";
    }
    EXPECT_EQ(log, test.Log);
    EXPECT_EQ(connection->GetConnected(), test.Failures < 9);
  }
}

TEST(Connection, GivesUpWhenAHookThatWantedToRetryIsGone) {
  TLog log;
  TLostConnection connection(log, 9);
  connection.OnError = [&](auto&&, auto&&, bool& retry, auto&&...) {
    retry = true;
    // Done last, because the assignment may destroy the lambda and its captures. The one attempt
    // already granted still runs, and after it fails there is nobody left to ask.
    connection.OnError = nullptr;
  };
  connection.ProcessError(Exception("lost"));
  EXPECT_EQ(log, "disconnect connect lost ");
}

}  // namespace
}  // namespace vornask
