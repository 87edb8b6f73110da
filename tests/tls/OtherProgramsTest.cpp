// Our client and server with programs of other makers at the other end.
#include <gtest/gtest.h>

#include "../net/LocalPeers.h"
#include "PeerProgram.h"
#include "TestServer.h"
#include "tls/VlSSLClient.h"

namespace vornask {
namespace {

using enum TVlSSLProtocol;
using enum TVlSSLCipherAlgorithm;

// One version as two programs spell it. The Java name is also part of the lines that both Java
// tests compare, the GnuTLS name goes into a priority string. SSL 3.0 has no GnuTLS name, and none
// is asked for, since kKeys begins with TLS 1.0.
struct TVersionNames {
  const char *Java, *GnuTLS;
};
// The order must be that of TVlSSLProtocol: GetNames takes the enumerator's value as the index and
// checks nothing.
constexpr TVersionNames kVersions[] = {{"SSLv3", ""},
                                       {"TLSv1", "VERS-TLS1.0"},
                                       {"TLSv1.1", "VERS-TLS1.1"},
                                       {"TLSv1.2", "VERS-TLS1.2"},
                                       {"TLSv1.3", "VERS-TLS1.3"}};
const TVersionNames& GetNames(TVlSSLProtocol protocol) {
  return kVersions[static_cast<std::size_t>(protocol)];
}

// Allows a single version, so the two ends can't settle on another one and a passing test has used
// the version it names. Resumption is switched on for the test that hands a session from one
// client to the next.
TVlSSLClientOptions TrustingOptions(TVlSSLProtocol protocol) {
  TVlSSLClientOptions options;
  options.TrustServerCertificate = true;
  options.Protocols = {protocol};
  options.UseSecureSessionResumption = true;
  return options;
}

// Gives the answer to "ping", or the text of the error. A failed connection thus appears as the
// actual value in the caller's EXPECT_EQ and doesn't end a loop over many suites.
std::string Ask(TVlSSLClient& client, int port, const TVlSSLClientOptions& options) {
  try {
    client.SetTarget({.HostName = "localhost", .Port = port});
    client.AssignOptions(options);
    client.Connect();
    client.SetIsSecure(true);
    client.Write(AsBytes("ping\n"));
    return ReadLine(client);
  } catch (const std::exception& error) {
    return error.what();
  }
}

// Every suite, by turns in the oldest and in the newest version that has it.
template <class Call>
void ForEachSuite(Call call) {
  // The value 0 is left out, and the bound must be the last enumerator, or suites behind it go
  // untested. Even values take the lowest version and odd ones the highest: suite 2 runs in its
  // oldest version, suite 3 in its newest. Where a suite has only one version, both choices are
  // the same.
  for (int i = 1; i <= static_cast<int>(caCHACHA20_POLY1305_SHA256); ++i) {
    const auto suite = static_cast<TVlSSLCipherAlgorithm>(i);
    const TVlSSLProtocols protocols = TCipherSuites::Get(suite).Protocols;
    call(suite, i % 2 == 0 ? TVlSSLVersionHelper::LowestProtocol(protocols)
                           : TVlSSLVersionHelper::HighestProtocol(protocols));
  }
}

// Version and suite with a space between them. The Java server puts this before the line it sends
// back, and the Java client gets it as part of its command, so the spelling must agree with the
// peer's.
std::string DescribeForJava(TVlSSLCipherAlgorithm suite, TVlSSLProtocol protocol) {
  return std::string(GetNames(protocol).Java) + " " +
         std::string(TCipherSuites::CipherSuiteToName(suite));
}

class WithJava : public testing::Test {
 protected:
  // This runs before SetUp can skip a test, so it has to get by without Java: a program that
  // doesn't start yields no line, and NumberBehind turns the empty line into port 0.
  static void SetUpTestSuite() {
    // Both folders are deleted when this function returns. Waiting for the port line below keeps
    // them until the program is up, so it must have read them before it prints that line.
    const TCertificateFiles rsa(TTestCertificate::RSA()), ec(TTestCertificate::EC());
    program_ = std::make_unique<TPeerProgram>(
        std::vector<std::string>{"java", TEST_DATA "/TlsPeer.java", rsa.GetCertificate(),
                                 rsa.GetKey(), ec.GetCertificate(), ec.GetKey()});
    port_ = NumberBehind("port ", program_->WaitForLine("port "));
  }
  static void TearDownTestSuite() { program_ = nullptr; }
  void SetUp() override {
    // The peer is started from its source file, which takes the compiler of a JDK; a bare runtime
    // wouldn't do.
    if (!HasProgram("javac")) GTEST_SKIP();
  }

  static inline std::unique_ptr<TPeerProgram> program_;
  static inline int port_ = 0;
};

TEST_F(WithJava, TheClientSpeaksEverySuite) {
  ForEachSuite([&](TVlSSLCipherAlgorithm suite, TVlSSLProtocol protocol) {
    TVlSSLClientOptions options = TrustingOptions(protocol);
    // The default list has to go first, otherwise the peer could choose another suite than the one
    // under test.
    options.CipherSuites.Clear();
    options.CipherSuites.Add({suite});
    TVlSSLClient client;
    const std::string expected = DescribeForJava(suite, protocol);
    EXPECT_EQ(Ask(client, port_, options), expected + " ping\n") << expected;
  });
}

TEST_F(WithJava, TheServerSpeaksEverySuite) {
  // The suite decides which key the server must have: ECDSA suites go to the server with the EC
  // key, the others to the one with the RSA key.
  TTestServer rsa(TTestCertificate::RSA()), ec(TTestCertificate::EC());
  for (TTestServer* const server : {&rsa, &ec}) {
    server->UseOldVersions();
    server->Open();
  }
  ForEachSuite([&](TVlSSLCipherAlgorithm suite, TVlSSLProtocol protocol) {
    const TKeyExchange keyExchange = TCipherSuites::Get(suite).KeyExchange;
    if (keyExchange == TKeyExchange::kxDHAnon) return;  // a server shows its certificate
    const bool isEC = keyExchange == TKeyExchange::kxECDHE_ECDSA;
    const std::string expected = DescribeForJava(suite, protocol);
    // The command is the port, the version and the suite. The peer repeats it at the start of its
    // answer, and by that WaitForLine finds the right line, since it searches all the output so
    // far and not just the newest.
    const std::string command = std::to_string((isEC ? ec : rsa).Server.GetPort()) + " " + expected;
    program_->Write(command + "\n");
    EXPECT_EQ(program_->WaitForLine(command), command + ": ping " + expected);
  });
}

// Each kind of key in each version that can use it.
const struct {
  const char* Name;
  // A reference, so the certificate must outlive this table.
  const TTestCertificate& Certificate;
  TVlSSLProtocol Protocol;
} kKeys[] = {
    {"RSA in TLS 1.0", TTestCertificate::RSA(), spTls1},
    {"RSA in TLS 1.1", TTestCertificate::RSA(), spTls11},
    {"RSA in TLS 1.2", TTestCertificate::RSA(), spTls12},
    {"RSA in TLS 1.3", TTestCertificate::RSA(), spTls13},
    {"RSA-PSS in TLS 1.2", TTestCertificate::RSAForPSS(), spTls12},
    {"RSA-PSS in TLS 1.3", TTestCertificate::RSAForPSS(), spTls13},
    {"EC in TLS 1.0", TTestCertificate::EC(), spTls1},
    {"EC in TLS 1.2", TTestCertificate::EC(), spTls12},
    {"EC in TLS 1.3", TTestCertificate::EC(), spTls13},
    {"Ed25519 in TLS 1.2", TTestCertificate::Ed25519(), spTls12},
    {"Ed25519 in TLS 1.3", TTestCertificate::Ed25519(), spTls13},
};

// Takes GnuTLS's normal set, removes all versions and adds one back: TLS 1.2 gives
// "NORMAL:-VERS-ALL:+VERS-TLS1.2" and so on. The SHA-1 signatures are added because TLS 1.0 and
// 1.1 have no others for their key exchange.
std::string GetGnuTLSPriority(TVlSSLProtocol protocol) {
  return std::string("--priority=NORMAL:-VERS-ALL:+") + GetNames(protocol).GnuTLS +
         ":+SIGN-RSA-SHA1:+SIGN-ECDSA-SHA1:%VERIFY_ALLOW_SIGN_WITH_SHA1";
}

TEST(WithGnuTLS, TheClientResumesItsSession) {
  if (!HasProgram("gnutls-serv")) GTEST_SKIP();
  for (const auto& [name, certificate, protocol] : kKeys) {
    SCOPED_TRACE(name);
    const TCertificateFiles files(certificate);
    const int port = FindFreePort();
    TPeerProgram server({"gnutls-serv", "--echo", "--port", std::to_string(port), "--x509certfile",
                         files.GetCertificate(), "--x509keyfile", files.GetKey(),
                         GetGnuTLSPriority(protocol)});
    // Without this wait the client could connect before the program listens.
    server.WaitForLine("Echo Server listening on IPv4");
    TVlSSLClient first, second;
    // In TLS 1.3 a server sends its tickets after the handshake, so the first client must have
    // read something before it has a session to pass on. Waiting for the echo sees to that.
    ASSERT_EQ(Ask(first, port, TrustingOptions(protocol)), "ping\n");
    second.SetSessionFrom(first);
    EXPECT_EQ(Ask(second, port, TrustingOptions(protocol)), "ping\n");
    // The echo would also come after a full handshake; only the server's own words prove that the
    // session was resumed.
    EXPECT_NE(server.WaitForLine("This is a resumed session"), "");
  }
}

TEST(WithGnuTLS, TheServerResumesItsSession) {
  if (!HasProgram("gnutls-cli")) GTEST_SKIP();
  for (const auto& [name, certificate, protocol] : kKeys) {
    SCOPED_TRACE(name);
    const TCertificateFiles files(certificate);
    // Declared before the client program, so it is destroyed after it and the client never loses
    // its server while it runs.
    TTestServer server(certificate);
    server.UseOldVersions();
    TPeerProgram client({"gnutls-cli", "--resume", "--x509cafile", files.GetCertificate(),
                         GetGnuTLSPriority(protocol), "--port", std::to_string(server.Open()),
                         "localhost"});
    // The program may still be busy with its first connection; the text stays in the pipe until it
    // reads its input.
    client.Write("ping\n");
    EXPECT_NE(client.WaitForLine("This is a resumed session"), "") << client.GetOutput();
    EXPECT_EQ(client.WaitForLine("ping"), "ping");
  }
}

TEST(WithOpenSSL, TheClientShowsItsCertificate) {
  if (!HasProgram("openssl")) GTEST_SKIP();
  const TCertificateFiles files(TTestCertificate::RSA());
  TVlMemoryStorage storage;
  AddCertificate(storage, TTestCertificate::RSA());
  for (const TVlSSLProtocol protocol : {spTls12, spTls13}) {
    // With -rev the server sends each line back reversed, hence "gnip". The -Verify options make
    // it end the handshake if the client shows no certificate or one that fails the check. The
    // same certificate serves the server, the client and as the authority.
    TOpenSSLServerProgram server(
        files, {"-rev", "-Verify", "1", "-verify_return_error", "-CAfile", files.GetCertificate()});
    TVlSSLClientOptions options = TrustingOptions(protocol);
    options.Storage = &storage;
    for (const char* const name : {"own", ""}) {  // named, or found by the server's authorities
      TVlSSLClient client;
      options.ClientCertificateName = name;
      EXPECT_EQ(Ask(client, server.GetPort(), options), "gnip\n");
    }
    TVlSSLClient client;
    options.Storage = nullptr;
    // Any other text will do, because the failure has no fixed place: in TLS 1.3 the client can
    // finish its handshake before the server refuses it, and then learns of it only while reading.
    EXPECT_NE(Ask(client, server.GetPort(), options), "gnip\n");
  }
}

TEST(WithOpenSSL, TheServerDemandsACertificate) {
  if (!HasProgram("openssl")) GTEST_SKIP();
  const TCertificateFiles files(TTestCertificate::RSA());
  for (const bool isDemanded : {true, false}) {
    TTestServer server;
    server.Options.IsClientCertificateRequired = true;
    server.Options.CACertName = "own";
    // The callback drops the errors only where no certificate came, so one that is shown is still
    // judged by the usual rules.
    if (!isDemanded)
      server.Options.OnClientCertificateValidation = [](const TCertificatePtr& certificate, auto,
                                                        TVlCertificateStatusSet& errors) {
        if (!certificate) errors = {};
      };
    const std::string address = "127.0.0.1:" + std::to_string(server.Open());
    for (const char* const version : {"-tls1_2", "-tls1_3"}) {
      for (const bool hasCertificate : {true, false}) {
        // s_client gets no authority for the server's certificate; by default it reports that and
        // goes on.
        std::vector<std::string> command = {"openssl", "s_client", "-connect", address, version};
        if (hasCertificate)
          command.insert(command.end(), {"-cert", files.GetCertificate(), "-key", files.GetKey()});
        TPeerProgram client(command);
        client.Write("ping\n");
        // Of the four combinations only one must fail: a certificate is demanded and the client
        // has none.
        EXPECT_EQ(client.WaitForLine("ping") == "ping", hasCertificate || !isDemanded)
            << version << client.GetOutput();
      }
    }
  }
}

TEST(WithCurl, TheServerIsAcceptedAsAWebServer) {
  if (!HasProgram("curl")) GTEST_SKIP();
  const TCertificateFiles files(TTestCertificate::EC());
  TTestServer server(TTestCertificate::EC());
  const std::string url = "https://localhost:" + std::to_string(server.Open());
  for (const char* const newest : {"1.2", "1.3"}) {
    // Standard error lands in the same output, so --silent keeps the progress meter out of the
    // text compared below. --noproxy stops a proxy from the environment from taking the request.
    // With --cacert curl checks the certificate and the host name in full.
    TPeerProgram curl({"curl", "--silent", "--show-error", "--noproxy", "*", "--tls-max", newest,
                       "--cacert", files.GetCertificate(), url});
    // This comes first because it also reads the output to its end; before it GetOutput may lack a
    // part.
    EXPECT_EQ(curl.WaitForEnd(), 0);
    EXPECT_EQ(curl.GetOutput(), "It works\n");
  }
}

}  // namespace
}  // namespace vornask
