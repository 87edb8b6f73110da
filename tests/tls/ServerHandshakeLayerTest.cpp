/*
 * Lets our TLS server answer OpenSSL clients, raw bytes and our own client over pairs of test
 * sockets, and checks what both ends see. TEchoServer runs the server in its own thread and sends
 * back what it gets until the client leaves or something fails. TOpenSSLClient keeps its context
 * and last session, so a second Connect of the fixture tries to resume. The order matters there:
 * the client leaves before the server's thread is joined, and the server's Error is read only
 * after that.
 */
#include <gtest/gtest.h>
#include <openssl/err.h>

#include <csignal>
#include <thread>

#include "OpenSSLServer.h"
#include "TestSocket.h"
#include "tls/ClientHandshakeLayer.h"
#include "tls/SecureController.h"
#include "tls/ServerHandshakeLayer.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlSSLProtocol;
using enum TVlSSLCipherAlgorithm;
using enum TVlAlertDescription;

TCertificatePtr Import(const TTestCertificate& certificate) {
  return TVlCertificate::Import(certificate.GetDer())
      ->WithPrivateKey(TVlKey::ImportFrom(certificate.GetKeyDer()));
}

TVlSecurityOptions ServerOptions(const TTestCertificate& certificate) {
  TVlSecurityOptions options;
  options.IsServer = true;
  options.Protocols = {spSsl3, spTls1, spTls11, spTls12, spTls13};
  // Counts through the enumeration by number, from 1 up to and including the suite named here, so
  // that the old suites which the oldest versions need are offered, too.
  for (int suite = 1; suite <= static_cast<int>(caCHACHA20_POLY1305_SHA256); ++suite)
    options.CipherSuites.push_back(static_cast<TVlSSLCipherAlgorithm>(suite));
  options.OnGetCertificateChain = [own = Import(certificate)](auto, auto& chain) {
    chain.push_back(own);
  };
  options.TrustRemoteCertificate = true;
  // A TLS 1.3 client can resume only with a ticket from the server, and the tests that connect
  // twice count on one.
  options.NewSessionTicketDistributedCount = 1;
  return options;
}

template <class Layer>
std::unique_ptr<TSecureController> MakeController(const TVlSecurityOptions& options,
                                                  std::shared_ptr<TTestSocket> socket) {
  return std::make_unique<TSecureController>(
      options, TTestSocket::MakeTransport(std::move(socket)),
      [](TRecordLayer& recordLayer, TVlSecurityOptions& ownOptions) {
        return std::make_unique<Layer>(recordLayer, ownOptions);
      });
}

// A server in a thread of its own, which sends back what it gets.
class TEchoServer {
 public:
  TEchoServer(const TVlSecurityOptions& options, std::shared_ptr<TTestSocket> socket)
      : Controller(MakeController<TServerHandshakeLayer>(options, std::move(socket))) {}
  ~TEchoServer() { Finish(); }

  void Finish() {
    if (thread_.joinable()) thread_.join();
  }

  std::unique_ptr<TSecureController> Controller;
  TVlErrorCode Error = TVlErrorCode::seSuccess;

 private:
  void Run() {
    try {
      Controller->Start(Soon());
      TBytes data(1000);
      // Ends when Read returns 0, after the client's farewell. Longer input goes back in pieces of
      // at most 1000 bytes.
      while (const std::size_t count = Controller->Read(data, Soon()))
        Controller->Write(std::span(data).first(count), Soon());
    } catch (const EVlError& error) {
      Error = error.ErrorCode;
    }
    Controller->Close();
  }

  // Has to stay the last member: it starts Run at once, which uses Controller and Error, and
  // members are initialized in the order of their declaration.
  std::thread thread_{[this] { Run(); }};
};

// A client by another hand.
class TOpenSSLClient {
 public:
  TOpenSSLClient() {
    std::signal(SIGPIPE, SIG_IGN);  // OpenSSL writes to a server that has refused it
    SSL_CTX_set_security_level(Context.get(), 0);
    SSL_CTX_set_min_proto_version(Context.get(), TLS1_VERSION);
    SSL_CTX_set_session_cache_mode(Context.get(), SSL_SESS_CACHE_CLIENT);
  }
  // Whether the server takes it and sends back what it gets.
  bool Connect(int socket) {
    Connection.reset(SSL_new(Context.get()));
    SSL_set_fd(Connection.get(), socket);
    if (session_) SSL_set_session(Connection.get(), session_.get());
    // Must precede SSL_connect: writing early data starts the handshake, and SSL_connect then
    // completes it.
    if (!EarlyData.empty()) SendEarlyData();
    return SSL_connect(Connection.get()) == 1 && Echo();
  }
  bool Echo() {
    char answer[4] = {};
    return SSL_write(Connection.get(), "ping", 4) == 4 &&
           SSL_read(Connection.get(), answer, 4) == 4 && std::string_view(answer, 4) == "ping";
  }
  void Leave() {
    // The farewell ends the server's loop. It also has to come before the connection is freed,
    // since OpenSSL takes a session for bad whose connection went without one.
    SSL_shutdown(Connection.get());
    session_.reset(SSL_get1_session(Connection.get()));
  }

  TBytes EarlyData;  // sent together with the next hello that resumes a session
  std::unique_ptr<SSL_CTX, TFreeWith<SSL_CTX_free>> Context{SSL_CTX_new(TLS_client_method())};
  std::unique_ptr<SSL, TFreeWith<SSL_free>> Connection;

 private:
  void SendEarlyData() {
    // Replaces the limit that came with the ticket, so that OpenSSL sends early data whether or
    // not the server allowed it.
    SSL_SESSION_set_max_early_data(session_.get(), 1 << 20);
    for (TByteView rest = EarlyData; !rest.empty();) {
      std::size_t written = 0;
      // A TLS record holds at most 16384 bytes of data, so 200,000 bytes make 13 parts, twelve
      // full ones and one of 3392, unless a write fails before.
      const TByteView part = rest.first(std::min<std::size_t>(rest.size(), 16384));
      if (SSL_write_early_data(Connection.get(), part.data(), part.size(), &written) != 1) return;
      rest = rest.subspan(written);
    }
  }

  std::unique_ptr<SSL_SESSION, TFreeWith<SSL_SESSION_free>> session_;
};

class ServerHandshakeLayer : public testing::Test {
 protected:
  // One connection from its hello to its farewell.
  bool Connect() {
    const auto [own, others] = TTestSocket::MakePair();
    // Each connection gets a new controller, so a session can be resumed only if what the server
    // needs for it outlives the controller.
    server_ = std::make_unique<TEchoServer>(options_, own);
    const bool isConnected = client_.Connect(others->GetHandle());
    // Has to come before Finish, which would otherwise wait for a server that is still reading.
    client_.Leave();
    server_->Finish();
    return isConnected;
  }

  TVlSecurityOptions options_ = ServerOptions(TTestCertificate::RSA());
  TOpenSSLClient client_;
  std::unique_ptr<TEchoServer> server_;
};

TEST_F(ServerHandshakeLayer, ServesEachVersionWithEachKindOfKey) {
  const struct {
    const TTestCertificate& Certificate;
    int Version;
    // As OpenSSL spells it, because SSL_get_cipher is compared with it. In TLS 1.2 an Ed25519
    // certificate goes with the ECDHE-ECDSA suites.
    const char* Suite;
  } cases[] = {
      {TTestCertificate::RSA(), TLS1_VERSION, "AES128-SHA"},
      {TTestCertificate::EC(), TLS1_VERSION, "ECDHE-ECDSA-AES256-SHA"},
      {TTestCertificate::RSA(), TLS1_1_VERSION, "ECDHE-RSA-AES128-SHA"},
      {TTestCertificate::RSA(), TLS1_2_VERSION, "AES256-GCM-SHA384"},
      {TTestCertificate::RSA(), TLS1_2_VERSION, "ECDHE-RSA-AES256-SHA384"},
      {TTestCertificate::RSAForPSS(), TLS1_2_VERSION, "ECDHE-RSA-AES128-GCM-SHA256"},
      {TTestCertificate::EC(), TLS1_2_VERSION, "ECDHE-ECDSA-CHACHA20-POLY1305"},
      {TTestCertificate::Ed25519(), TLS1_2_VERSION, "ECDHE-ECDSA-AES128-GCM-SHA256"},
      {TTestCertificate::RSA(), TLS1_3_VERSION, "TLS_AES_128_GCM_SHA256"},
      {TTestCertificate::RSAForPSS(), TLS1_3_VERSION, "TLS_AES_256_GCM_SHA384"},
      {TTestCertificate::EC(), TLS1_3_VERSION, "TLS_CHACHA20_POLY1305_SHA256"},
      {TTestCertificate::Ed25519(), TLS1_3_VERSION, "TLS_AES_128_GCM_SHA256"},
  };
  for (const auto& [certificate, version, suite] : cases) {
    SCOPED_TRACE(suite);
    options_ = ServerOptions(certificate);
    client_ = TOpenSSLClient();
    SSL_CTX_set_min_proto_version(client_.Context.get(), version);
    SSL_CTX_set_max_proto_version(client_.Context.get(), version);
    // OpenSSL keeps the suites of TLS 1.3 in a list of their own, which SSL_CTX_set_cipher_list
    // does not touch.
    if (version == TLS1_3_VERSION)
      SSL_CTX_set_ciphersuites(client_.Context.get(), suite);
    else
      SSL_CTX_set_cipher_list(client_.Context.get(), suite);
    ASSERT_TRUE(Connect());
    EXPECT_STREQ(SSL_get_cipher(client_.Connection.get()), suite);
    EXPECT_EQ(server_->Error, TVlErrorCode::seSuccess);

    ASSERT_TRUE(Connect());
    EXPECT_TRUE(SSL_session_reused(client_.Connection.get()));
  }
}

TEST_F(ServerHandshakeLayer, AsksForAShareInACommonGroup) {
  // OpenSSL sends a share for the first group here, and the server does not take X448, so it has
  // to ask for a second hello with a share in the other group.
  for (const char* groups : {"X448:P-384", "X448:ffdhe2048"}) {
    SSL_CTX_set1_groups_list(client_.Context.get(), groups);
    EXPECT_TRUE(Connect()) << groups;
    EXPECT_TRUE(Connect()) << groups;  // with a binder over both hellos
    EXPECT_TRUE(SSL_session_reused(client_.Connection.get()));
    client_ = TOpenSSLClient();
  }
  SSL_CTX_set1_groups_list(client_.Context.get(), "X448");
  // Below TLS 1.3 the two could still agree on a key exchange without any group, such as plain
  // RSA.
  SSL_CTX_set_min_proto_version(client_.Context.get(), TLS1_3_VERSION);
  EXPECT_FALSE(Connect());
  EXPECT_EQ(server_->Error, TVlErrorCode::seVerifyKeyExAlgFailed);
}

TEST_F(ServerHandshakeLayer, TakesNobodyWithoutACertificateWhenItRequiresOne) {
  for (const int version : {TLS1_1_VERSION, TLS1_2_VERSION, TLS1_3_VERSION}) {
    SCOPED_TRACE(version);
    options_.IsClientCertificateRequired = false;
    client_ = TOpenSSLClient();
    SSL_CTX_set_max_proto_version(client_.Context.get(), version);
    EXPECT_TRUE(Connect());
    options_.IsClientCertificateRequired = true;
    // Under TLS 1.3 the client is done with its handshake before the server has judged the missing
    // certificate, so there it is the echo that fails.
    EXPECT_FALSE(Connect());  // though it could resume the last session
    EXPECT_EQ(server_->Error, TVlErrorCode::seCertificateNotValid);

    SSL_CTX_use_certificate(client_.Context.get(), TTestCertificate::RSA().Certificate.get());
    SSL_CTX_use_PrivateKey(client_.Context.get(), TTestCertificate::RSA().Key.get());
    // The second round offers the session of the first. A resumed handshake does not show the
    // certificate again, so the server then has to take it from the session.
    for (const bool hasSession : {false, true}) {
      EXPECT_TRUE(Connect());
      const auto shown = server_->Controller->GetSessionInfo().RemoteCertificate;
      ASSERT_TRUE(shown) << hasSession;
      EXPECT_TRUE(std::ranges::equal(shown->GetRawData(), TTestCertificate::RSA().GetDer()));
    }
  }
}

TEST_F(ServerHandshakeLayer, RenegotiatesOnlyWhereItIsAllowed) {
  SSL_CTX_set_max_proto_version(client_.Context.get(), TLS1_2_VERSION);
  for (const bool isAllowed : {true, false}) {
    options_.ClientInitiatedRenegotiationIsAllowed = isAllowed;
    const auto [own, others] = TTestSocket::MakePair();
    TEchoServer server(options_, own);
    ASSERT_TRUE(client_.Connect(others->GetHandle()));
    SSL* const connection = client_.Connection.get();
    SSL_renegotiate(connection);
    if (isAllowed) {
      EXPECT_EQ(SSL_do_handshake(connection), 1);
      EXPECT_TRUE(client_.Echo());
    } else {
      // A server that kept silent would otherwise block the client for good. A timeout gives -1 as
      // well, so it is the reason below that proves the refusal.
      const timeval soon{20, 0};
      ::setsockopt(others->GetHandle(), SOL_SOCKET, SO_RCVTIMEO, &soon, sizeof soon);
      EXPECT_EQ(SSL_do_handshake(connection), -1);
      EXPECT_EQ(ERR_GET_REASON(ERR_get_error()), SSL_R_NO_RENEGOTIATION);
    }
    SSL_shutdown(connection);
    // Ends the server's loop, because the destructor of server waits for its thread when the round
    // is over.
    others->Shutdown();
  }
}

// Whichever of them runs the handshake, the other goes on when it is over.
TEST_F(ServerHandshakeLayer, ServesAReaderAndAWriterThatBothWaitForTheClient) {
  // Start then returns before the client has said anything; otherwise this thread would wait in it
  // and not get to connect the client.
  options_.AsyncStartTLS = true;
  for (int i = 0; i < 20; ++i) {
    const auto [own, others] = TTestSocket::MakePair();
    const auto server = MakeController<TServerHandshakeLayer>(options_, own);
    server->Start(Soon());
    // This ping is what the client reads in its Echo, and the client's own ping is what the reader
    // gets; nobody echoes here.
    std::thread writer([&] { server->Write(AsBytes("ping"), Soon()); });
    std::thread reader([&] {
      TBytes received(4);
      EXPECT_EQ(server->Read(received, Soon()), 4u);
    });
    EXPECT_TRUE(client_.Connect(others->GetHandle()));
    writer.join();
    reader.join();
  }
}

// What no other library here speaks any more, between our own ends.
TEST_F(ServerHandshakeLayer, SpeaksTheOldestVersionsWithOurClient) {
  const struct {
    TVlSSLProtocol Protocol;
    TVlSSLCipherAlgorithm Suite;
  } cases[] = {{spSsl3, caRSA_RC4_128_MD5},
               {spSsl3, caDHE_RSA_3DES_168_CBC_SHA},
               {spTls1, caECDHE_RSA_RC4_128_SHA},
               {spTls11, caRSA_DES_56_CBC_SHA}};
  for (const auto& [protocol, suite] : cases) {
    SCOPED_TRACE(TCipherSuites::CipherSuiteToName(suite));
    const auto [own, others] = TTestSocket::MakePair();
    TEchoServer server(options_, own);
    TVlSecurityOptions options;
    options.Protocols = {protocol};
    options.CipherSuites = {suite};
    options.TrustRemoteCertificate = true;
    const auto client = MakeController<TClientHandshakeLayer>(options, others);
    client->Start(Soon());
    client->Write(AsBytes("ping"), Soon());
    TBytes answer(4);
    EXPECT_EQ(client->Read(answer, Soon()), 4u);
    EXPECT_TRUE(std::ranges::equal(answer, AsBytes("ping")));
    EXPECT_EQ(client->GetSessionInfo().CipherAlgorithm, suite);
    client->Shutdown();
  }
}

// RFC 8446, 4.2.10: of a client that believes it may send data before the server's answer.
TEST_F(ServerHandshakeLayer, SkipsEarlyDataUpToALimit) {
  // The second case begins without a share that the server takes, so the early data arrives
  // between two hellos. The third goes beyond the limit, which therefore has to lie between 10,000
  // and 200,000 bytes.
  const struct {
    std::size_t Size;
    const char* Groups;
    bool IsAccepted;
  } cases[] = {{10'000, "X25519", true}, {10'000, "X448:P-384", true}, {200'000, "X25519", false}};
  for (const auto& [size, groups, isAccepted] : cases) {
    client_ = TOpenSSLClient();
    SSL_CTX_set1_groups_list(client_.Context.get(), groups);
    ASSERT_TRUE(Connect());
    client_.EarlyData = TBytes(size);
    EXPECT_EQ(Connect(), isAccepted) << size << groups;
  }
}

// Before there are keys anybody can send anything.
TEST_F(ServerHandshakeLayer, AnswersWhatIsNoHelloWithItsAlert) {
  // The first six are records: type, version, a length of two bytes, then the content. Nothing
  // follows, so the server has to decide on these bytes alone. The one of 16 MB announces
  // 0xFFFFFF, or 16,777,215 bytes, and must be refused without waiting for them.
  const struct {
    const char* Name;
    TBytes Sent;
    TVlAlertDescription Alert;
  } cases[] = {
      {"empty record", {22, 3, 1, 0, 0}, adDecodeError},
      {"data", {23, 3, 1, 0, 1, 0}, adUnexpectedMessage},
      {"ChangeCipherSpec", {20, 3, 1, 0, 1, 1}, adUnexpectedMessage},
      {"Finished", {22, 3, 1, 0, 4, 20, 0, 0, 0}, adUnexpectedMessage},
      {"empty hello", {22, 3, 1, 0, 4, 1, 0, 0, 0}, adDecodeError},
      {"16 MB", {22, 3, 1, 0, 4, 1, 0xFF, 0xFF, 0xFF}, adDecodeError},
      {"SSL 2.0", {0x80, 0x2E, 1, 3, 1}, adUnexpectedMessage},
      {"HTTP", {'G', 'E', 'T', ' ', '/', ' ', 'H'}, adUnexpectedMessage},
  };
  for (const auto& [name, sent, alert] : cases) {
    const auto [own, others] = TTestSocket::MakePair();
    TEchoServer server(options_, own);
    others->Send(sent);
    // An unencrypted alert takes 7 bytes: five of record header, then the level and the
    // description, hence the indexes 0 and 6.
    TBytes answer(7);
    ASSERT_EQ(others->Receive(answer), 7u) << name;
    EXPECT_EQ(answer[0], WireCode(TVlContentType::ctAlert)) << name;
    EXPECT_EQ(answer[6], WireCode(alert)) << name;
    EXPECT_EQ(others->Receive(answer), 0u) << name;
  }
}

}  // namespace
}  // namespace vornask
