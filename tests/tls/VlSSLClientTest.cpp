/*
 * Runs the TLS client against several peers: an echoing server on the loopback address, OpenSSL
 * over a pair of sockets, a listener that says nothing, and a server whose last data and farewell
 * come together. Many tests share a fixture whose options trust that echoing server. They change
 * the options or the port first, then connect in plain text, and turn TLS on as a second step,
 * which runs the handshake. Expected failures are mostly compared by their error codes. Where
 * threads or events take part, promises and joins bring the results back to the test's own thread.
 */
#include <gtest/gtest.h>
#include <openssl/err.h>

#include <csignal>
#include <fstream>
#include <future>
#include <thread>

#include "../pki/TemporaryStorage.h"
#include "../pki/TestAuthority.h"
#include "GatheringTransport.h"
#include "TestServer.h"
#include "TestSocket.h"
#include "foundation/OperationExceptions.h"
#include "pki/VlCRL.h"
#include "tls/VlSSLClient.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlErrorCode;
using enum TVlSSLProtocol;

// An exception of another type passes through and fails the test that called.
template <class Call>
TVlErrorCode ErrorOf(Call call) {
  try {
    call();
  } catch (const EVlError& error) {
    return error.ErrorCode;
  }
  return seSuccess;
}

class VlSSLClient : public testing::Test {
 protected:
  // The echoing server shows this same certificate. Naming it as the authority is what makes the
  // client trust it, so tests that expect a refusal change the name.
  VlSSLClient() {
    AddCertificate(trusted_, TTestCertificate::RSA(), "server");
    options_.Storage = &trusted_;
    options_.CACertificateName = "server";
    options_.Protocols = {spTls12, spTls13};
  }
  // Leaves the connection in plain text, so that a test can still change something before the
  // handshake.
  void Connect(TVlSSLClient& client) {
    client.SetTarget({.HostName = "localhost", .Port = port_});
    client.AssignOptions(options_);
    client.Connect();
  }
  void ConnectSecurely(TVlSSLClient& client) {
    Connect(client);
    client.SetIsSecure(true);
  }
  std::string Ask(TVlSSLClient& client, const std::string& line = "ping\n") {
    client.Write(AsBytes(line));
    return ReadLine(client);
  }

  TVlMemoryStorage trusted_;
  TVlSSLClientOptions options_;
  TTestServer server_;
  // Must stay below server_, since members are initialised in the order of their declaration and
  // this one opens the server.
  int port_ = server_.Open();
};

TEST_F(VlSSLClient, SendsAndReceivesUntilTheOtherSideLeaves) {
  TVlSSLClient client;
  ConnectSecurely(client);
  EXPECT_EQ(Ask(client), "ping\n");
  EXPECT_EQ(client.GetAvailable(), 0u);
  EXPECT_EQ(client.GetRemoteAddress(), "127.0.0.1");
  EXPECT_EQ(client.GetRemotePort(), port_);
  EXPECT_EQ(client.GetLocalAddress(), "127.0.0.1");
  EXPECT_GT(client.GetLocalPort(), 0);
  EXPECT_TRUE(client.SetSocketOption(SOL_SOCKET, SO_KEEPALIVE, 1));
  EXPECT_TRUE(client.GetConnected());
  // The server answers a GET and leaves, so ReadAll comes to an end. After a mere line it would
  // wait for the next one.
  client.Write(AsBytes("GET /\r\n\r\n"));
  EXPECT_EQ(ReadAll(client), "HTTP/1.0 200 OK\r\n\r\nIt works\n");
  EXPECT_FALSE(client.GetConnected());
  // An ended connection has nothing to wait for, so the answer is false and not an exception.
  EXPECT_FALSE(client.WaitForData(Soon()));

  client.Connect();  // anew, and plain again
  EXPECT_FALSE(client.GetIsSecure());
  client.SetIsSecure(true);
  EXPECT_EQ(Ask(client), "ping\n");
}

// Its server sends tickets, which nobody reads.
TEST_F(VlSSLClient, SendsAllThatItWroteBeforeItLeaves) {
  // 3 << 20 is 3,145,728 bytes, at least 192 parts of 16,384. With a pause after each part, much
  // is still on its way when the client disconnects.
  constexpr std::size_t kSize = 3 << 20;
  std::promise<std::size_t> received;
  TTestServer server;
  // Replaces the echo: this server reads to the end and counts, but writes nothing itself.
  server.Server.AfterSessionConnect = [&](TVlSSLServerConnection& session) {
    TBytes part(16384);
    std::size_t total = 0;
    while (const std::size_t count = session.ReadNoWait(part)) {
      total += count;
      std::this_thread::sleep_for(100us);
    }
    received.set_value(total);
  };
  // Without it, a broken session would leave the promise unset and the test waiting forever. Zero
  // makes the comparison fail instead.
  server.Server.OnSessionError = [&](auto&, std::exception_ptr) { received.set_value(0); };
  port_ = server.Open();
  TVlSSLClient client;
  ConnectSecurely(client);
  client.Write(TBytes(kSize));
  // Closing a TCP socket that still holds unread data may send a reset, and the other side can
  // then lose what it hasn't read yet. The tickets are such data, so the client has to deal with
  // them before it closes.
  client.Disconnect();
  EXPECT_EQ(received.get_future().get(), kSize);
}

// The server and its certificate are the same in all cases. What differs is what the client has
// been told about them, and so the error.
TEST_F(VlSSLClient, TrustsOnlyWhomItWasTold) {
  const struct {
    const char* Name;
    std::function<void(TVlSSLClientOptions&)> Change;
    TVlErrorCode Error;
  } cases[] = {
      {"known certificate", [](auto&) {}, seSuccess},
      {"unknown certificate", [](auto& options) { options.CACertificateName = ""; },
       seCertNotTrusted},
      {"trusted storage",
       [](auto& options) {
         options.CACertificateName = "";
         options.TrustStorageCertificates = true;
       },
       seSuccess},
      {"trusted storage, but another name",
       [](auto& options) {
         // The storage does hold the server's certificate, but under "server". A name that is
         // given must be found, and trust in the storage as a whole doesn't make up for it.
         options.CACertificateName = "sever";
         options.TrustStorageCertificates = true;
       },
       seCertNotTrusted},
      {"another host", [](auto& options) { options.ServerName = "example.com"; },
       seInvalidSubjectName},
      {"whoever it is",
       [](auto& options) {
         options.CACertificateName = "";
         options.TrustServerCertificate = true;
       },
       seSuccess},
      {"forgiven by the owner",
       [](auto& options) {
         options.CACertificateName = "";
         // The errors come by reference, and what the handler leaves in them decides: once
         // emptied, they no longer stop the handshake.
         options.OnServerCertificateValidation = [](const auto&, auto, auto& errors) {
           errors = {};
         };
       },
       seSuccess},
  };
  for (const auto& [name, change, error] : cases) {
    // Each case changes the fixture's own options, so they are put back before the next one.
    const TVlSSLClientOptions standard = options_;
    change(options_);
    TVlSSLClient client;
    EXPECT_EQ(ErrorOf([&] { ConnectSecurely(client); }), error) << name;
    // A refused certificate must also close the connection, not just throw.
    EXPECT_EQ(client.GetConnected(), error == seSuccess) << name;
    options_ = standard;
  }
}

TEST_F(VlSSLClient, ResumesTheSessionOfAnother) {
  for (const TVlSSLProtocol protocol : {spTls12, spTls13}) {
    // One version at a time, as they hand out tickets differently: in TLS 1.3 they follow the
    // handshake, so the client gets them with a later read. Without the first exchange below there
    // might be nothing to resume.
    options_.Protocols = {protocol};
    options_.UseSecureSessionResumption = true;
    TVlSSLClient first, second;
    // Neither client is connected yet, so there is no session to take over.
    EXPECT_EQ(ErrorOf([&] { second.SetSessionFrom(first); }), seSourceConnectionNotSecure);
    ConnectSecurely(first);
    EXPECT_EQ(Ask(first), "ping\n");  // the tickets have come before
    second.SetTarget({.HostName = "localhost", .Port = port_});
    second.AssignOptions(options_);
    // Has to come before the second client's handshake, whose hello offers the session.
    second.SetSessionFrom(first);
    second.Connect();
    second.SetIsSecure(true);
    EXPECT_EQ(Ask(second), "ping\n");
    // No certificate was shown again.
    EXPECT_EQ(second.GetSessionInfo()->RemoteCertificate,
              first.GetSessionInfo()->RemoteCertificate);
    // Old tickets don't pile up from one connection to the next.
    EXPECT_EQ(second.GetSessionInfo()->Tickets.size(), first.GetSessionInfo()->Tickets.size());
  }
}

TEST_F(VlSSLClient, RefusesOptionsThatComeTooLate) {
  TVlSSLClient client;
  // There is no connection yet that TLS could run over.
  EXPECT_EQ(ErrorOf([&] { client.SetIsSecure(true); }), seClientClosed);
  client.SetTarget({.HostName = " ", .Port = port_});
  EXPECT_EQ(ErrorOf([&] { client.Connect(); }), seWrongHostname);
  client.SetTarget({.HostName = "localhost"});
  EXPECT_EQ(ErrorOf([&] { client.Connect(); }), seWrongPort);
  Connect(client);
  EXPECT_EQ(ErrorOf([&] { client.SetTarget({}); }), seClientOpened);
  // Still allowed, because the connection is in plain text. The target is fixed by Connect, the
  // options only by the handshake, after which the same call fails.
  client.AssignOptions(options_);
  client.SetIsSecure(true);
  EXPECT_EQ(ErrorOf([&] { client.AssignOptions(options_); }), seClientOpened);
}

// Tries both ways of calling events, each in plain text and over TLS. The handler must get the
// whole text and then learn of the end.
TEST_F(VlSSLClient, TellsItsOwnerWhatArrives) {
  for (const TVlEventCallMode mode :
       {TVlEventCallMode::ecAsynchronous, TVlEventCallMode::ecDirectly}) {
    for (const bool isSecure : {false, true}) {
      TTestServer server;
      server.Server.IsSecure = isSecure;
      // Declared before the client and so destroyed after it: a late event still finds them.
      std::promise<void> closed;
      std::promise<std::string> received;
      std::string text;
      TVlSSLClient client;
      client.OnClose = [&] { closed.set_value(); };
      client.SetEventsCallMode(mode);
      client.SetOnAsyncReceive([&] {
        // Smaller than the text on purpose. Its ten bytes need at least four calls, such as 3, 3,
        // 3 and 1, so the client must call again while data is left, though nothing new arrives.
        TBytes part(3);
        const std::size_t count = client.ReadNoWait(part);
        // Zero bytes mean the end. Closing from inside the handler must work too, and leads to
        // OnClose.
        if (count == 0) return client.Close();
        text.append(part.begin(), part.begin() + static_cast<std::ptrdiff_t>(count));
        // A promise takes one value, which is enough here as the text holds a single newline.
        if (text.ends_with('\n')) received.set_value(std::exchange(text, {}));
      });
      client.SetTarget({.HostName = "localhost", .Port = server.Open()});
      client.AssignOptions(options_);
      client.Connect();
      client.SetIsSecure(isSecure);
      client.Write(AsBytes("some text\n"));
      EXPECT_EQ(received.get_future().get(), "some text\n");
      // Ends the session from the other side, which brings the handler its read of zero bytes.
      server.Server.Close();
      EXPECT_EQ(closed.get_future().wait_for(20s), std::future_status::ready);
    }
  }
}

TEST_F(VlSSLClient, TellsItsOwnerOfAllThatAServerSentBeforeItLeft) {
  const std::string answer = "HTTP/1.0 200 OK\r\n\r\nIt works\n";
  for (const TVlEventCallMode mode :
       {TVlEventCallMode::ecAsynchronous, TVlEventCallMode::ecDirectly}) {
    for (const std::size_t known : {std::size_t{0}, answer.size()}) {  // and only the end is left
      std::promise<std::string> received;
      TVlSSLClient client;
      client.SetEventsCallMode(mode);
      ConnectSecurely(client);
      client.Write(AsBytes("GET /\r\n\r\n"));
      std::this_thread::sleep_for(50ms);  // answer and farewell have come
      // With a size of 0, ReadFull below takes nothing and the handler gets the whole answer. With
      // the answer's 28 bytes it takes them all beforehand.
      TBytes text(known);
      client.ReadFull(text);
      // Set only when everything has come. The client must therefore call it for what it already
      // holds, without waiting for the socket to show something new.
      client.SetOnAsyncReceive([&] {
        TBytes part(3);
        part.resize(client.ReadNoWait(part));
        text.insert(text.end(), part.begin(), part.end());
        // Text and end are told apart by the count alone, so an end that isn't announced would
        // leave the promise unset until the wait below runs out.
        if (part.empty()) received.set_value({text.begin(), text.end()});
      });
      auto result = received.get_future();
      ASSERT_EQ(result.wait_for(20s), std::future_status::ready);
      EXPECT_EQ(result.get(), answer);
    }
  }
}

// Data and farewell, and in TLS 1.2 the end of the handshake too, arrive at once.
TEST_F(VlSSLClient, TellsItsOwnerOfAnEndThatComesWithTheLastData) {
  TVlCustomTCPServer server;
  server.OnProcessConnection = [&](TQXVioTcp& vio) {
    SayAndLeave(vio, server_.Options, "some text\n");
  };
  server.Open({.BindAddress = "127.0.0.1"});
  // From here on the client talks to this server. The fixture's own one just lends its options.
  port_ = server.GetPort();
  for (const TVlEventCallMode mode :
       {TVlEventCallMode::ecAsynchronous, TVlEventCallMode::ecDirectly}) {
    for (const TVlSSLProtocol protocol : {spTls12, spTls13}) {
      std::promise<std::string> received;
      std::string text;
      TVlSSLClient client;
      client.SetEventsCallMode(mode);
      client.SetOnAsyncReceive([&] {
        // Room for the whole text in one read. The end then needs a call of its own, although the
        // socket has nothing more to show after the bytes already taken from it.
        TBytes part(100);
        part.resize(client.ReadNoWait(part));
        text.append(part.begin(), part.end());
        if (part.empty()) received.set_value(text);
      });
      options_.Protocols = {protocol};
      ConnectSecurely(client);
      auto result = received.get_future();
      ASSERT_EQ(result.wait_for(20s), std::future_status::ready);
      EXPECT_EQ(result.get(), "some text\n");
    }
  }
}

// An exception in a direct handler must close the client and not vanish, nor end the program.
TEST_F(VlSSLClient, EndsWithWhatADirectHandlerThrows) {
  for (const bool isSecure : {false, true}) {
    TTestServer server;
    server.Server.IsSecure = isSecure;
    port_ = server.Open();
    std::promise<void> closed;
    TVlSSLClient client;
    client.OnClose = [&] { closed.set_value(); };
    client.SetEventsCallMode(TVlEventCallMode::ecDirectly);
    Connect(client);
    client.SetIsSecure(isSecure);
    client.SetOnAsyncReceive([] { throw Exception("broken"); });
    client.Write(AsBytes("ping\n"));
    // Waits for the close first, so that the read below meets a client that has already ended.
    ASSERT_EQ(closed.get_future().wait_for(20s), std::future_status::ready);
    try {
      ReadAll(client);
      // Reached only if ReadAll returns as after an ordinary end, which would hide the failure.
      ADD_FAILURE();
    } catch (const Exception& error) {
      // Over TLS the client keeps the handler's exception and throws it to whoever reads next. In
      // plain text the reader just learns that the socket isn't connected.
      EXPECT_EQ(error.what(), std::string(isSecure ? "broken" : sSocketNotConnected));
    }
  }
}

TEST_F(VlSSLClient, LetsADirectHandlerClearItself) {
  std::promise<void> called;
  TVlSSLClient client;
  client.SetEventsCallMode(TVlEventCallMode::ecDirectly);
  ConnectSecurely(client);
  client.SetOnAsyncReceive([&] {
    // The handler is still running here, and the next line uses what it captured. So the client
    // may neither wait for this call to end nor destroy the function under it.
    client.SetOnAsyncReceive(nullptr);
    called.set_value();
  });
  client.Write(AsBytes("ping\n"));
  ASSERT_EQ(called.get_future().wait_for(20s), std::future_status::ready);
  std::this_thread::sleep_for(10ms);  // it isn't called for what it left
  // The handler has read nothing, so the line must still be there for an ordinary read.
  EXPECT_EQ(ReadLine(client), "ping\n");
  EXPECT_EQ(Ask(client), "ping\n");
}

TEST_F(VlSSLClient, StopsADirectHandlerThatLeavesDataUnread) {
  for (const char* request : {"ping\n", "GET /\r\n\r\n"}) {  // the server stays, and leaves
    std::promise<void> called;
    std::once_flag once;
    TVlSSLClient client;
    client.SetEventsCallMode(TVlEventCallMode::ecDirectly);
    ConnectSecurely(client);
    // It leaves the data unread, so it may be called many times, while a promise can be set once.
    // Hence the flag.
    client.SetOnAsyncReceive([&] { std::call_once(once, [&] { called.set_value(); }); });
    client.Write(AsBytes(request));
    called.get_future().wait();
    // Takes the handler away from outside while it may be running or about to be called again.
    client.SetOnAsyncReceive(nullptr);
    // What the handler ignored is still there: the echoed line, or the first line of the web
    // answer.
    EXPECT_NE(ReadLine(client), "");
  }
}

TEST_F(VlSSLClient, IsClosedByAnyThread) {
  // The threads meet in a different order each time, so one round would show little.
  for (int i = 0; i < 20; ++i) {
    TVlSSLClient client;
    ConnectSecurely(client);
    std::atomic<int> closed = 0;
    client.OnClose = [&] { ++closed; };
    // A close by its own side must reach the reader as an exception, not as an end of the stream,
    // which ReadAll would return from.
    std::thread reader([&] { EXPECT_THROW(ReadAll(client), Exception); });
    // It sends no newline, so the server has no line to send back and the reader waits until the
    // close wakes it.
    std::thread writer([&] { EXPECT_THROW(while (true) client.Write(AsBytes("x")), Exception); });
    std::thread others[2];
    for (std::thread& other : others) other = std::thread([&] { client.Close(); });
    reader.join();
    writer.join();
    for (std::thread& other : others) other.join();
    // Two threads call Close, and the reader and writer fail at about the same time, yet the owner
    // hears of it once.
    EXPECT_EQ(closed, 1);
  }
}

TEST_F(VlSSLClient, NamesTheTimeoutThatCountsNow) {
  TQXVioTcp vio("127.0.0.1", port_, TIPVersion::ivIPv4);
  vio.Connect(Soon());
  bool isSilent = false;
  TVlSSLClient client;
  // There is no target here whose name the certificate could be checked against.
  options_.TrustServerCertificate = true;
  client.AssignOptions(options_);
  client.InitSecureConnection(
      {[&](TByteView data) { vio.Write(data); },
       [&](std::span<std::uint8_t> target) { return vio.ReadNoWait(target); },
       [&](const TDeadline& deadline) { return !isSilent && vio.WaitForData(deadline); }});
  client.SetIsSecure(true);
  // Changed after the handshake. The message must name this value, 45 seconds or 45000
  // milliseconds, and not the one in force when the session began.
  client.SetTimeout(45);
  isSilent = true;
  try {
    ReadLine(client);
    FAIL();
  } catch (const SocketException& error) {
    EXPECT_STREQ(error.what(), "The reading timed out after 45000 milliseconds");
  }
}

// A trusted certificate of anybody would do otherwise.
TEST_F(VlSSLClient, OverAGivenConnectionItMustKnowWhoseCertificateItWants) {
  const struct {
    const char* Name;
    bool IsTrusted;
    TVlErrorCode Error;
  } cases[] = {
      {"", false, seInvalidSubjectName},
      {"", true, seSuccess},
      {"localhost", false, seSuccess},
      {"example.com", false, seInvalidSubjectName},
  };
  // The authority stays named as "server", so the certificate itself is trusted and the name
  // decides. An empty name gives nothing to compare with and counts as a mismatch, unless the
  // server is trusted whoever it is.
  for (const auto& [name, isTrusted, error] : cases) {
    auto vio = std::make_shared<TQXVioTcp>("127.0.0.1", port_, TIPVersion::ivIPv4);
    vio->Connect(Soon());
    options_.ServerName = name;
    options_.TrustServerCertificate = isTrusted;
    TVlSSLClient client;
    client.AssignOptions(options_);
    client.InitSecureSocket(vio);
    EXPECT_EQ(ErrorOf([&] { client.SetIsSecure(true); }), error) << name << isTrusted;
  }
}

// The server reads no more until its answers are taken.
TEST(VlSSLClientThreads, NegotiateAnewWhileOthersSendAndReceive) {
  TOpenSSLServer server(TTestCertificate::RSA());
  // TLS 1.3 has no renegotiation.
  server.SetVersion(TLS1_2_VERSION);
  // OpenSSL turns down a renegotiation that the client starts unless this is set.
  SSL_CTX_set_options(server.GetContext(), SSL_OP_ALLOW_CLIENT_RENEGOTIATION);
  SSL* const connection = server.Accept();
  const auto [own, others] = TTestSocket::MakePair();
  SSL_set_fd(connection, own->GetHandle());
  std::vector<long> handshakes;  // before each part
  std::thread echo([&] {
    TBytes part(16384);
    // SSL_read also runs the first handshake and the later ones, so this loop is the whole server.
    // It ends when the client disconnects.
    for (int count; (count = SSL_read(connection, part.data(), 16384)) > 0;) {
      handshakes.push_back(SSL_CTX_sess_accept_renegotiate(server.GetContext()));
      SSL_write(connection, part.data(), count);
    }
  });

  TVlSSLClient client;
  TVlSSLClientOptions options;
  options.TrustServerCertificate = true;
  options.Protocols = {spTls12};
  client.AssignOptions(options);
  client.InitSecureConnection(
      {[&](TByteView data) { others->Send(data); },
       [&](std::span<std::uint8_t> target) { return others->Receive(target); }});
  client.SetIsSecure(true);
  // 4 << 20 is 4,194,304 bytes, more than the sockets are expected to hold, so writing and reading
  // have to go on side by side.
  const TBytes much(4 << 20), little(1);
  std::promise<void> started;
  std::thread writer([&] { client.Write(much); });
  std::thread reader([&] {
    TBytes received(much.size() + 2 * little.size());
    // The first byte proves that data flows in both directions. Only then does the test start to
    // renegotiate, in the middle of the transfer.
    client.ReadFull(std::span(received).first(1));
    started.set_value();
    EXPECT_EQ(client.ReadFull(std::span(received).subspan(1)), received.size() - 1);
  });
  started.get_future().wait();
  for (int i = 0; i < 2; ++i) {
    client.Renegotiate();
    // Gives the server a part to read after each renegotiation, so that the last count it notes
    // includes both.
    client.Write(little);
  }
  writer.join();
  reader.join();
  client.Disconnect();
  echo.join();
  // The vector belongs to the echo thread until the join above. The first part came before any
  // renegotiation, the last one after two.
  EXPECT_EQ(handshakes.front(), 0);
  EXPECT_EQ(handshakes.back(), 2);
}

// The handshake with a server by another hand: what it says against it, or 0.
int ConnectTo(TOpenSSLServer& server, const TVlSSLClientOptions& options) {
  std::signal(SIGPIPE, SIG_IGN);  // OpenSSL writes to a client that is gone
  SSL* const connection = server.Accept();
  const auto [own, others] = TTestSocket::MakePair();
  SSL_set_fd(connection, own->GetHandle());
  // Both sides wait for each other, so the server needs a thread of its own. OpenSSL keeps its
  // errors per thread, which is why the reason is read in there, too.
  auto accepted = std::async(std::launch::async, [&] {
    return SSL_accept(connection) == 1 ? 0 : ERR_GET_REASON(ERR_peek_error());
  });
  TVlSSLClient client;
  client.AssignOptions(options);
  client.InitSecureConnection(
      {[socket = others](TByteView data) { socket->Send(data); },
       [socket = others](std::span<std::uint8_t> target) { return socket->Receive(target); }});
  // The error is dropped: callers judge by what the server saw.
  ErrorOf([&] { client.SetIsSecure(true); });
  // Must come before get, or a server that still waits for a client that gave up would block the
  // test.
  others->Shutdown();
  return accepted.get();
}

// As a warning, which it once was, some servers pass over it.
TEST(VlSSLClientAlert, TellsAServerThatItsCertificateIsRefused) {
  TOpenSSLServer server(TTestCertificate::RSA());
  TVlSSLClientOptions options;
  options.ServerName = "localhost";
  // The client has nothing that makes it trust the certificate. OpenSSL uses this name for the
  // alert in TLS as well, and fails SSL_accept only if the alert is fatal.
  EXPECT_EQ(ConnectTo(server, options), SSL_R_SSLV3_ALERT_BAD_CERTIFICATE);
}

TEST(VlSSLClientCertificate, IsShownWithItsIssuersToAServerThatKnowsOnlyTheRoot) {
  // Certificates hold times in whole seconds. With the 48 hours subtracted below, they are valid
  // from yesterday until tomorrow.
  const auto tomorrow =
      std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now() + 24h);
  const auto make = [&](const char* name, const TMade* issuer) {
    return MakeCertificate(name, {.Issuer = issuer,
                                  .Extensions = {{"basicConstraints", "CA:true"}},
                                  .NotBefore = tomorrow - 48h,
                                  .NotAfter = tomorrow});
  };
  const TMade root = make("Root", nullptr), issuer = make("Issuer", &root);
  const TMade leaf = make("Client", &issuer);
  TVlMemoryStorage storage;
  storage.GetCertificates().Add("issuer", issuer.Import());
  storage.GetCertificates().Add("leaf", leaf.ImportWithKey());
  TTemporaryStorage directory;
  TVlStorage& files = directory.Open();
  files.GetCertificates().Add("issuer", issuer.Import());
  files.GetCertificates().Add("leaf", leaf.Import());  // kept without its key
  files.GetKeys().Add("leaf", std::make_shared<const TVlKey>(EVP_PKEY_dup(leaf.Key.get())));
  // A file that can't be read as a certificate must not keep the others from being found.
  std::ofstream(directory.GetPath() / "broken.crt") << "no certificate";
  // Opened anew, so that certificate and key come from the files and have to be brought together
  // again.
  TVlStorage& reopened = directory.Open();

  TOpenSSLServer server(TTestCertificate::RSA());
  // The server knows neither the issuer nor the leaf. It can build the chain only if the client
  // sends the issuer along.
  X509_STORE_add_cert(SSL_CTX_get_cert_store(server.GetContext()), root.Object.get());
  SSL_CTX_add_client_CA(server.GetContext(), root.Object.get());
  SSL_CTX_set_verify(server.GetContext(), SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT,
                     nullptr);
  const std::pair<TVlStorage*, const char*> choices[] = {
      {&storage, "leaf"}, {&storage, ""}, {&reopened, "leaf"}, {&reopened, ""}};
  for (const auto& [from, name] : choices) {
    TVlSSLClientOptions options;
    options.TrustServerCertificate = true;
    options.Storage = from;
    // Without a name the client has to choose by itself. In both storages, the leaf is the one
    // certificate that has a key.
    options.ClientCertificateName = name;
    EXPECT_EQ(ConnectTo(server, options), 0) << name;
  }
}

// A server that accepts and then says nothing.
class VlSSLClientOfASilentServer : public testing::Test {
 protected:
  // Nobody calls Accept. The system completes the connection from the queue, so Connect succeeds
  // and the handshake is what waits.
  VlSSLClientOfASilentServer() {
    listener_.Bind();
    listener_.Listen(5);
    client_.SetTarget({.HostName = "127.0.0.1", .Port = listener_.GetLocalPort()});
  }
  // Port 0 lets the system choose a free one, which the constructor then asks for.
  TQXVioTcp listener_{"127.0.0.1", 0, TIPVersion::ivIPv4};
  TVlSSLClient client_;
};

TEST_F(VlSSLClientOfASilentServer, GivesUpInTime) {
  client_.SetTimeout(1);
  for (const TDeadline& deadline : {TDeadline::After(20ms), TDeadline::Never()}) {
    const auto start = TDeadline::TClock::now();
    client_.Connect();
    EXPECT_EQ(ErrorOf([&] { client_.SetIsSecure(true, nullptr, deadline); }), seTimeoutSession);
    // The deadline of 20 milliseconds must cut the wait short of the client's timeout of one
    // second. With no deadline, that timeout rules, and the attempt takes at least the second.
    EXPECT_EQ(TDeadline::TClock::now() - start < 1s, !deadline.IsNever());
    // The second round can connect again only because the first one has closed the client.
    EXPECT_FALSE(client_.GetConnected());
  }
}

TEST_F(VlSSLClientOfASilentServer, GivesUpWhenItIsCancelled) {
  TVlCancellationToken token;
  client_.Connect(&token);
  std::thread other([&] {
    std::this_thread::sleep_for(20ms);
    token.Cancel();
  });
  // An expectation and not an assertion: returning before the join would destroy a running thread
  // and so end the program.
  EXPECT_THROW(client_.SetIsSecure(true, &token), OperationCanceledException);
  EXPECT_FALSE(client_.GetConnected());
  other.join();
}

TEST_F(VlSSLClient, RefusesACertificateThatAListRevokes) {
  const std::string address = "http://issuer.example/list.crl";
  const TRevocable made("localhost", address);
  TTestServer server;
  // Replaces the certificate that the server shows with one that names the address of a revocation
  // list.
  server.Storage.GetCertificates().SetItem("own", made.Leaf.ImportWithKey());
  port_ = server.Open();
  trusted_.GetCertificates().Add("root", made.Root.Import());
  options_.CACertificateName = "root";

  // Tries one list, which either comes from the option's handler or is downloaded from the address
  // in the certificate.
  const auto connect = [&](const TBytes& list, bool isGiven) {
    TVlSSLClient client;
    client.SetTimeout(10);
    // The options are shared by the calls, so a handler of an earlier one must go first.
    options_.OnObtainCRL = nullptr;
    if (isGiven)
      options_.OnObtainCRL = [&](const auto&...) { return TVlCRL::Import(list); };
    else
      client.OnDownload = [&](const TDownloadRequest& request) {
        EXPECT_EQ(request.Url, address);
        // The download has to fit into the client's timeout: 10 seconds are at most 10,000
        // milliseconds, less what has already passed.
        EXPECT_LE(request.Deadline.PollTimeout(), 10'000);
        return list;
      };
    Connect(client);
    return ErrorOf([&] { client.SetIsSecure(true); });
  };
  for (const bool isGiven : {false, true}) {
    EXPECT_EQ(connect(made.BadList, isGiven), seCertificateIsRevoked);
    EXPECT_EQ(connect(made.GoodList, isGiven), seSuccess);
  }
  options_.OnObtainCRL = nullptr;
  TVlSSLClient client;
  Connect(client);
  // With neither source there is no list. Not knowing whether the certificate is revoked is an
  // error, not a pass.
  EXPECT_EQ(ErrorOf([&] { client.SetIsSecure(true); }), seCRLNotFound);
}

}  // namespace
}  // namespace vornask
