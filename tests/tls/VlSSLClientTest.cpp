#include <gtest/gtest.h>

#include <thread>

#include "PeerProgram.h"
#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"
#include "tls/VlSSLClient.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlErrorCode;

std::string ReadAll(TQXVio& vio) {
  std::string text;
  TBytes part(1000);
  while (const std::size_t count = vio.ReadNoWait(part))
    text.append(part.begin(), part.begin() + static_cast<std::ptrdiff_t>(count));
  return text;
}

TEST(VlSSLClient, FetchesAPage) {
  if (!HasProgram("openssl")) GTEST_SKIP();
  const TCertificateFiles files(TTestCertificate::RSA());
  TOpenSSLServerProgram server(files, {"-www"});
  TVlSSLClient client;
  client.SetTarget({.HostName = " localhost ", .Port = server.GetPort()});
  TVlSSLClientOptions options;
  options.TrustServerCertificate = true;
  client.AssignOptions(options);
  client.Connect();
  EXPECT_FALSE(client.GetIsSecure());
  client.SetIsSecure(true);
  client.Write(AsBytes("GET / HTTP/1.0\r\n\r\n"));
  EXPECT_NE(ReadAll(client).find("HTTP/1.0 200 ok"), std::string::npos);
}

}  // namespace
}  // namespace vornask
