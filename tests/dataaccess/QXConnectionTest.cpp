#include <gtest/gtest.h>

#include "FakeProvider.h"
#include "dataaccess/QXConnection.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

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
  connection.SetProp(prDefaultSortType, 257);
  EXPECT_EQ(connection.GetProp(prDefaultSortType), TVariant(1));
  connection.SetProp(prTimeKind, 1);
  connection.SetProp(prProxySocksVersion, 2);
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
    EXPECT_TRUE(error.Message().starts_with("11 (")) << error.Message();
  }
}

TEST(Connection, RunsAStatementOnACommandOfItsOwn) {
  TLog log;
  TFakeConnection connection(log);
  connection.ExecuteSQL("DELETE FROM t");
  EXPECT_EQ(log, "execute 1@0 ");
}

}  // namespace
}  // namespace vornask
