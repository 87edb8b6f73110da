#include <gtest/gtest.h>

#include "LocalPeers.h"
#include "ServerProgram.h"
#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;
using enum TQXSocksVersion;

TDeadline Soon() { return TDeadline::After(20s); }

// Expects the bytes of each step and answers with its reply, then speaks for the server at once.
struct TStep {
  std::string Request, Reply;
};

struct TCase {
  const char* Name;
  TProxyOptions Options;
  std::string Host;
  std::vector<TStep> Steps;
  std::string Refusal = {};  // part of the error's text
};

std::ostream& operator<<(std::ostream& out, const TCase& each) { return out << each.Name; }

// The options begin with host name and port, which the test fills in. Port 443 is 01 BB. The forms
// stand in RFC 1928, RFC 1929, RFC 9110 and the SOCKS 4 and 4A memos.
const TCase kCases[] = {
    {"Socks4Address",
     {"", 0, "me", "", svSocks4},
     "10.1.2.3",
     {{"\x04\x01\x01\xBB\x0A\x01\x02\x03me\0"s, "\0\x5A\0\0\0\0\0\0"s}}},
    {"Socks4Name",
     {"", 0, "", "", svSocks4},
     "example.org",
     {{"\x04\x01\x01\xBB\0\0\0\x01\0example.org\0"s, "\0\x5A\0\0\0\0\0\0"s}}},
    {"Socks4ResolvedHere",
     {"", 0, "", "", svSocks4, false},
     "localhost",
     {{"\x04\x01\x01\xBB\x7F\0\0\x01\0"s, "\0\x5A\0\0\0\0\0\0"s}}},
    {"Socks4Refusal",
     {"", 0, "", "", svSocks4},
     "10.1.2.3",
     {{"\x04\x01\x01\xBB\x0A\x01\x02\x03\0"s, "\0\x5B\0\0\0\0\0\0"s}},
     "SOCKS 4 answer 91"},
    {"Socks5Name",
     {"", 0, "", "", svSocks5},
     "example.org",
     {{"\x05\x01\0"s, "\x05\0"s},
      {"\x05\x01\0\x03\x0B"
       "example.org\x01\xBB"s,
       "\x05\0\0\x01\x7F\0\0\x01\x12\x34"s}}},
    {"Socks5PasswordAndIPv6",
     {"", 0, "me", "secret", svSocks5},
     "::1",
     {{"\x05\x02\0\x02"s, "\x05\x02"s},
      {"\x01\x02me\x06secret"s, "\x01\0"s},
      {"\x05\x01\0\x04"s + std::string(15, '\0') + "\x01\x01\xBB",
       "\x05\0\0\x03\x04name\x12\x34"s}}},
    {"Socks5WrongPassword",
     {"", 0, "me", "secret", svSocks5},
     "::1",
     {{"\x05\x02\0\x02"s, "\x05\x02"s}, {"\x01\x02me\x06secret"s, "\x01\x01"s}},
     "wrong user name or password"},
    {"Socks5Refusal",
     {"", 0, "", "", svSocks5},
     "10.1.2.3",
     {{"\x05\x01\0"s, "\x05\0"s},
      {"\x05\x01\0\x01\x0A\x01\x02\x03\x01\xBB"s, "\x05\x05\0\x01\0\0\0\0\0\0"s}},
     "Connection refused"},
    {"Socks5Silence", {"", 0, "", "", svSocks5}, "10.1.2.3", {{"\x05\x01\0"s, "\x05"s}}, "closed"},
    {"Http",
     {"", 0, "Aladdin", "open sesame"},  // RFC 7617, section 2
     "::1",
     {{"CONNECT [::1]:443 HTTP/1.1\r\nHost: [::1]:443\r\nUser-Agent: Test/1\r\n"
       "Proxy-Authorization: Basic QWxhZGRpbjpvcGVuIHNlc2FtZQ==\r\n\r\n",
       "HTTP/1.1 200 Connection established\r\nVia: x\r\n\r\n"}}},
    {"HttpRefusal",
     {},
     "example.org",
     {{"CONNECT example.org:443 HTTP/1.1\r\nHost: example.org:443\r\nUser-Agent: Test/1\r\n\r\n",
       "HTTP/1.0 407 Proxy Authentication Required\r\n\r\n"}},
     "HTTP/1.0 407 Proxy Authentication Required"},
    {"HttpEndlessHead",
     {},
     "a",
     {{"CONNECT a:443 HTTP/1.1\r\nHost: a:443\r\nUser-Agent: Test/1\r\n\r\n",
       std::string(20000, 'x')}},
     "its answer has no end"},
    {"HttpLineBreak", {}, "a\r\nX: y", {}, "line break"},
    {"HttpByTheCaller", {"", 0, "", "", svNoSocks, true, true}, "example.org", {}},
};

class Proxy : public testing::TestWithParam<TCase> {};

TEST_P(Proxy, LeadsToTheServerOrSaysWhyNot) {
  const TCase& expected = GetParam();
  TVlCustomTCPServer server;
  server.OnProcessConnection = [&](TQXVioTcp& vio) {
    for (std::size_t i = 0; i < expected.Steps.size(); ++i) {
      const auto& [request, reply] = expected.Steps[i];
      EXPECT_EQ(Receive(vio, request.size()), request);
      const bool isLast = i + 1 == expected.Steps.size() && expected.Refusal.empty();
      Send(vio, isLast ? reply + "hello" : reply);
    }
    if (expected.Steps.empty()) Send(vio, "hello");
  };
  server.Open({.BindAddress = "127.0.0.1"});
  TProxyOptions options = expected.Options;
  options.Hostname = "127.0.0.1";
  options.Port = server.GetPort();
  TQXVioTcp vio(options, "Test/1", expected.Host, 443, TIPVersion::ivIPBoth);
  if (expected.Refusal.empty()) {
    vio.Connect(Soon());
    EXPECT_EQ(Receive(vio, 5), "hello");
  } else {
    const std::string message = MessageOf<SocketException>([&] { vio.Connect(Soon()); });
    EXPECT_NE(message.find(expected.Refusal), std::string::npos) << message;
  }
}

INSTANTIATE_TEST_SUITE_P(Forms, Proxy, testing::ValuesIn(kCases),
                         [](const auto& info) { return std::string(info.param.Name); });

TEST(ProxyTimeOut, ASilentProxyUsesUpTheDeadlineOfTheConnection) {
  TVlCustomTCPServer server;
  server.OnProcessConnection = [](TQXVioTcp& vio) { Receive(vio, 1000); };
  server.Open({.BindAddress = "127.0.0.1"});
  for (const auto version : {svNoSocks, svSocks4, svSocks5}) {
    const TProxyOptions options{"127.0.0.1", server.GetPort(), "", "", version};
    TQXVioTcp vio(options, {}, "example.org", 443, TIPVersion::ivIPBoth);
    try {
      vio.Connect(TDeadline::After(10ms));
      FAIL();
    } catch (const SocketException& error) {
      EXPECT_EQ(error.ErrorCode, ETIMEDOUT);
    }
  }
}

void ReachesAServer(const TServerProgram& program, TQXSocksVersion version,
                    bool proxyResolves = true) {
  TEchoServer server;
  const TProxyOptions options{"127.0.0.1", program.GetPort(), "", "", version, proxyResolves};
  for (const char* const host : {"127.0.0.1", "localhost"}) {
    TQXVioTcp vio(options, "Test/1", host, server.GetPort(), TIPVersion::ivIPv4);
    vio.Connect(Soon());
    Send(vio, "hello");
    EXPECT_EQ(Receive(vio, 5), "hello");
  }
  TQXVioTcp refused(options, "Test/1", "127.0.0.1", 1, TIPVersion::ivIPv4);
  EXPECT_NE(MessageOf<SocketException>([&] { refused.Connect(Soon()); }).find("refused"),
            std::string::npos);
}

TEST(ProxyPrograms, TinyproxyLeadsToAServer) {
  constexpr const char* kProgram = "/usr/bin/tinyproxy";
  if (!std::filesystem::exists(kProgram)) GTEST_SKIP() << "tinyproxy isn't installed";
  const TServerProgram program({kProgram, "-d", "-c"},
                               "Port %d\nListen 127.0.0.1\nTimeout 60\nLogLevel Critical\n");
  ASSERT_TRUE(program.WaitUntilItListens());
  ReachesAServer(program, svNoSocks);
}

TEST(ProxyPrograms, DanteLeadsToAServer) {
  constexpr const char* kProgram = "/usr/sbin/danted";
  if (!std::filesystem::exists(kProgram)) GTEST_SKIP() << "dante-server isn't installed";
  const TServerProgram program({kProgram, "-f"}, R"(logoutput: /dev/null
internal: 127.0.0.1 port = %d
external: lo
clientmethod: none
socksmethod: none
client pass { from: 0.0.0.0/0 to: 0.0.0.0/0 }
socks pass { from: 0.0.0.0/0 to: 0.0.0.0/0 }
)");
  ASSERT_TRUE(program.WaitUntilItListens());
  ReachesAServer(program, svSocks5);
  ReachesAServer(program, svSocks4, false);  // it doesn't know the form with names
}

}  // namespace
}  // namespace vornask
