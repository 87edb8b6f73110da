/*
 * Runs the TLS server mostly against the project's own client: as a listening server with its
 * options and events, and as a single connection over sockets that the caller brings. Most tests
 * set the server's options, open it, and let Ask connect, run the handshake and exchange one line;
 * an echo proves that both sides agreed, an exception that one of them refused. Two tests put a
 * plaintext farewell among the messages of a handshake, where it must not pass for an end of the
 * data. Many are repeated for TLS 1.2 and 1.3, which differ in when a side learns of the other's
 * decision.
 */
#include <gtest/gtest.h>

#include <thread>

#include "../pki/TestAuthority.h"
#include "GatheringTransport.h"
#include "TestServer.h"
#include "TestSocket.h"
#include "foundation/Event.h"
#include "pki/VlCRL.h"
#include "tls/VlSSLClient.h"
#include "tls/VlSSLServer.h"
#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/NameExtensions.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlErrorCode;
using enum TVlSSLProtocol;

// Trusts whatever certificate it is shown, since these tests are about the server's decisions.
TVlSSLClientOptions TrustingClient(TVlSSLProtocols protocols = {spTls12, spTls13}) {
  TVlSSLClientOptions options;
  options.TrustServerCertificate = true;
  options.UseSecureSessionResumption = true;
  options.Protocols = protocols;
  return options;
}

// Expects a client that has its target already. It can be called again for the same client after a
// failed attempt.
std::string Ask(TVlSSLClient& client, const TVlSSLClientOptions& options = TrustingClient()) {
  client.AssignOptions(options);
  client.Connect();
  client.SetIsSecure(true);
  client.Write(AsBytes("ping\n"));
  return ReadLine(client);
}

TEST(VlSSLServer, BuildsTheChainOfItsCertificates) {
  TVlMemoryStorage storage;
  AddCertificate(storage, TTestCertificate::RSA(), "leaf");
  // Has no key, so it can follow in a chain but not lead it.
  storage.GetCertificates().Add("issuer", TVlCertificate::Import(TTestCertificate::EC().GetDer()));
  // As a file storage has them at the program's next start
  storage.GetCertificates().Add("stored", TVlCertificate::Import(TTestCertificate::RSA().GetDer()));
  // The key's name has nothing to do with that of the certificate "stored", so the two must be
  // matched by the key itself.
  storage.GetKeys().Add("its key", std::make_shared<const TVlKey>(
                                       TVlKey::ImportFrom(TTestCertificate::RSA().GetKeyDer())));
  // Names are parted by semicolons. Blanks, quotes and empty entries are dropped, so the second
  // case yields two certificates. The first name must be the one with a key, which is why
  // "issuer;leaf" fails.
  const struct {
    const char* Names;
    TVlErrorCode Error;
    std::size_t Count;
  } cases[] = {
      {"stored", seSuccess, 1},
      {" leaf ; ; \"issuer\" ", seSuccess, 2},
      {"leaf", seSuccess, 1},
      {"", seServerCertificateNotSpecified, 0},
      {" ; ", seServerCertificateNotSpecified, 0},
      {"leaf;nobody", seObjectNotFound, 0},
      {"issuer;leaf", seCertificateMustBePrivate, 0},
  };
  for (const auto& [names, expected, count] : cases) {
    TVlSSLServerOptions options;
    options.Storage = &storage;
    options.CertNameChain = names;
    TVlErrorCode error = seSuccess;
    std::size_t found = 0;
    try {
      // Set before the server opens, so a count of 0 shows that the chain itself could not be
      // built.
      found = options.GetCertificateChain().size();
      // A server for this one call: it shows that Open accepts the same options, and is closed
      // again when it is destroyed.
      TVlSSLServer().Open({.BindAddress = "127.0.0.1"}, options);
    } catch (const EVlError& e) {
      error = e.ErrorCode;
    }
    EXPECT_EQ(error, expected) << names;
    EXPECT_EQ(found, count) << names;
  }
}

// As a program uses it that accepts connections itself.
TEST(VlSSLServerConnection, RunsOverWhatTheCallerHas) {
  for (const bool isAsync : {false, true}) {
    const auto [own, others] = TTestSocket::MakePair();
    // Takes the socket by value, so each function keeps it alive for as long as the session uses
    // it.
    const auto makeEvents = [](std::shared_ptr<TTestSocket> socket) {
      return TDataEvents{[=](TByteView data) { socket->Send(data); },
                         [=](std::span<std::uint8_t> target) { return socket->Receive(target); }};
    };
    TTestServer settings;
    settings.Options.AsyncStartTLS = isAsync;  // the first read runs the handshake then
    // The handshake needs both sides at once, so the server runs on a thread of its own.
    std::thread server([&, socket = own] {
      TVlSSLServerConnection connection(makeEvents(socket));
      connection.AssignOptions(settings.Options);
      connection.Connect();
      connection.SetIsSecure(true);
      const std::string line = ReadLine(connection);
      connection.Write(AsBytes(line));
      // Lets the client's ReadAll come to an end, which without a proper farewell would not return
      // the line.
      connection.Disconnect();
    });
    TVlSSLClient client;
    client.AssignOptions(TrustingClient());
    client.InitSecureConnection(makeEvents(others));
    client.SetIsSecure(true);
    client.Write(AsBytes("ping\n"));
    EXPECT_EQ(ReadAll(client), "ping\n");
    server.join();
  }
}

// The greeting runs the handshake, and so reads what the client sends together with its Finished.
TEST(VlSSLServerConnection, TellsItsOwnerWhatAWriteHasRead) {
  TTestServer settings;
  settings.Options.AsyncStartTLS = true;
  TQXVioTcp listener("127.0.0.1", 0, TIPVersion::ivIPv4);
  listener.Bind();
  listener.Listen(1);
  for (int round = 0; round < 10; ++round) {  // the thread for events may be the one that reads
    TQXVioTcp vio("127.0.0.1", listener.GetLocalPort(), TIPVersion::ivIPv4);
    vio.Connect(Soon());
    // Outlives the session, whose handler uses it.
    TEvent isHeard;
    TVlSSLServerConnection session(listener.Accept());
    session.AssignOptions(settings.Options);
    // Even rounds use the thread for events, odd ones call the handler directly.
    session.SetEventsCallMode(round % 2 == 0 ? TVlEventCallMode::ecAsynchronous
                                             : TVlEventCallMode::ecDirectly);
    session.Connect();
    session.SetIsSecure(true);
    session.SetOnAsyncReceive([&] {
      if (ReadLine(session) == "ping\n") isHeard.SetEvent();
    });
    // Being declared after the session, it is joined before the session is destroyed, also when
    // the assertion below returns early.
    std::jthread greeter([&] { session.Write(AsBytes("hello\n")); });
    TGatheringTransport transport(vio);
    TVlSSLClient client;
    client.AssignOptions(TrustingClient({spTls13}));
    client.InitSecureConnection(transport.GetEvents());
    client.SetIsSecure(true);
    client.Write(AsBytes("ping\n"));
    EXPECT_EQ(ReadLine(client), "hello\n");
    // The bytes of the client's line have left the socket during the write. If the client's data
    // were announced only when the socket has something to read, this would wait in vain.
    ASSERT_TRUE(isHeard.WaitFor(20s)) << round;
  }
}

// Before a handshake, anybody could say it.
TEST(VlSSLServerConnection, TakesNoFarewellForAnEmptyStream) {
  const auto [own, others] = TTestSocket::MakePair();
  TTestServer settings;
  settings.Options.AsyncStartTLS = true;
  TVlSSLServerConnection connection(
      {[socket = own](TByteView data) { socket->Send(data); },
       [socket = own](std::span<std::uint8_t> target) { return socket->Receive(target); }});
  connection.AssignOptions(settings.Options);
  connection.Connect();
  connection.SetIsSecure(true);
  // The farewell comes in plain text where the client's hello should be. The handshake runs with
  // the first read and finds it there.
  others->Send(TBytes{21, 3, 3, 0, 2, 1, 0});
  try {
    ReadLine(connection);
    FAIL();
  } catch (const EVlError& error) {
    // Returning an empty line would tell the caller that the client had properly sent nothing. It
    // must be an error instead.
    EXPECT_EQ(error.ErrorCode, seConnectionClosed);
  }
}

// The client has keys before it knows that the server has them, too.
TEST(VlSSLServerConnection, HearsNoFarewellThatSomebodyElseLuresFromItsClient) {
  const auto [own, others] = TTestSocket::MakePair();
  std::thread peer([&, socket = others] {
    TVlSSLClient client;
    client.AssignOptions(TrustingClient({spTls12}));
    client.InitSecureConnection(
        {[=](TByteView data) { socket->Send(data); },
         [=](std::span<std::uint8_t> target) { return socket->Receive(target); }});
    // The unexpected farewell breaks off the client's handshake. What the client sends in reply
    // may already be encrypted with the new keys.
    EXPECT_THROW(client.SetIsSecure(true), EVlError);
    socket->Shutdown();
  });
  TTestServer settings;
  TVlSSLServerConnection connection(
      {[socket = own, isFirst = true](TByteView data) mutable {
         socket->Send(data);
         if (std::exchange(isFirst, false)) socket->Send(TBytes{21, 3, 3, 0, 2, 1, 0});
       },
       [socket = own](std::span<std::uint8_t> target) { return socket->Receive(target); }});
  connection.AssignOptions(settings.Options);
  connection.Connect();
  // The handshake or the read may be what throws. An empty line without an exception would mean
  // that the lured farewell was taken for a real one.
  const auto read = [&] {
    connection.SetIsSecure(true);
    ReadLine(connection);
  };
  EXPECT_THROW(read(), Exception);
  peer.join();
}

TEST(VlSSLServer, LetsItsOwnerReadAndAnswerTheHello) {
  for (const TVlSSLProtocol protocol : {spTls12, spTls13}) {
    TTestServer server;
    server.Options.AfterClientHello = [](const TTLSHelloExtensions& received,
                                         TTLSHelloExtensions& answers) {
      const auto* offered = received.Find<TTLSApplicationLayerProtocolNegotiationExtension>();
      // Refuses the handshake, as the first attempt below shows, which offers no protocols.
      if (!offered) return false;
      // Takes the last name offered, "http/1.1" out of "h2" and "http/1.1", so that the choice can
      // only come from this handler.
      answers.FindOrAdd<TTLSApplicationLayerProtocolNegotiationExtension>().ProtocolNames = {
          offered->ProtocolNames.back()};
      return true;
    };
    TVlSSLClient client;
    client.SetTarget({.HostName = "localhost", .Port = server.Open()});
    TVlSSLClientOptions options = TrustingClient({protocol});
    EXPECT_THROW(Ask(client, options), EVlError);
    options.HelloExtensions.FindOrAdd<TTLSApplicationLayerProtocolNegotiationExtension>()
        .ProtocolNames = {"h2", "http/1.1"};
    EXPECT_EQ(Ask(client, options), "ping\n");
    // In TLS 1.3 this answer travels among the encrypted extensions and not in the hello, but it
    // is found here all the same.
    const auto& answers = client.GetConnection()->GetController()->GetServerHelloExtensions();
    EXPECT_EQ(answers.Find<TTLSApplicationLayerProtocolNegotiationExtension>()->ProtocolNames,
              std::vector<std::string>{"http/1.1"});
  }
}

// RFC 8446, 4.2: a client refuses answers to what it didn't ask for. After a HelloRetryRequest a
// second hello comes.
TEST(VlSSLServer, AnswersOnlyWhatWasAskedAndEachHelloAnew) {
  for (const TVlSSLProtocol protocol : {spTls12, spTls13}) {
    TTestServer server;
    // The client doesn't ask for this, nor for the protocol that the handler adds. The server has
    // to leave both out, or the client would break off.
    server.Options.ServerHelloExtensions.FindOrAdd<TTLSChannelIdExtension>();
    // Leaves a single group, for which a TLS 1.3 client has sent no key at first. The server must
    // therefore ask for a second hello, while in TLS 1.2 the first one will do.
    server.Options.SupportedKExNamedGroups = {TVlKExNamedGroupType::kex_secp256r1};
    std::vector<std::size_t> counts;
    server.Options.AfterClientHello = [&](const auto&, TTLSHelloExtensions& answers) {
      counts.push_back(answers.GetCount());
      answers.FindOrAdd<TTLSApplicationLayerProtocolNegotiationExtension>().ProtocolNames = {"h2"};
      return true;
    };
    TVlSSLClient client;
    client.SetTarget({.HostName = "localhost", .Port = server.Open()});
    EXPECT_EQ(Ask(client, TrustingClient({protocol})), "ping\n");
    EXPECT_EQ(counts.size(), protocol == spTls13 ? 2u : 1u);
    // The handler adds an answer each time. An equal count at its start shows that the additions
    // for the first hello aren't carried over to the second.
    EXPECT_EQ(counts.front(), counts.back());
  }
}

TEST(VlSSLServer, RefusesAClientWhoseCertificateAListRevokes) {
  const std::string address = "http://issuer.example/list.crl";
  const TRevocable made("Client", address);
  TVlMemoryStorage storage;
  storage.GetCertificates().Add("own", made.Leaf.ImportWithKey());
  // In TLS 1.2 the client waits for the server's last message, which comes after its certificate
  // was judged. In TLS 1.3 its own handshake ends earlier, and a refusal would reach it only with
  // a later read.
  TVlSSLClientOptions options = TrustingClient({spTls12});  // which knows at once
  options.Storage = &storage;
  options.ClientCertificateName = "own";

  // The list lies in the server's storage under a name made from its address, or it is downloaded
  // from there.
  for (const bool isStored : {false, true}) {
    for (const TBytes& list : {made.GoodList, made.BadList}) {
      TTestServer server;
      server.Storage.GetCertificates().Add("root", made.Root.Import());
      server.Options.CACertName = "root";
      server.Options.IsClientCertificateRequired = true;
      if (isStored)
        server.Storage.GetCRLs().Add(GetCacheName(address), TVlCRL::Import(list));
      else
        server.Options.OnDownload = [&](const auto&) { return list; };
      TVlSSLClient client;
      client.SetTarget({.HostName = "localhost", .Port = server.Open()});
      std::string answer;
      try {
        // A refusal leaves the answer empty, and that is what the revoking list is compared with.
        answer = Ask(client, options);
      } catch (const EVlError&) {
      }
      EXPECT_EQ(answer, list == made.GoodList ? "ping\n" : "") << isStored;
    }
  }
}

TEST(VlSSLServer, LetsInOnlyClientsOfTheAuthorityThatItNames) {
  const TRevocable made("Client", "http://issuer.example/list.crl");
  TVlMemoryStorage storage;
  storage.GetCertificates().Add("own", made.Leaf.ImportWithKey());
  TVlSSLClientOptions options = TrustingClient({spTls12});  // which knows at once
  options.Storage = &storage;
  options.ClientCertificateName = "own";
  // With no name, the whole storage is trusted. "own" exists there, but is the server's own
  // certificate and not the client's issuer, and "rot" doesn't exist. A given name must therefore
  // fit exactly, although the root lies beside it.
  for (const auto& [name, isIn] :
       {std::pair("", true), {"root", true}, {"own", false}, {"rot", false}}) {
    TTestServer server;
    server.Storage.GetCertificates().Add("root", made.Root.Import());
    server.Options.CACertName = name;
    server.Options.TrustStorageCertificates = true;
    server.Options.IsClientCertificateRequired = true;
    // No list is provided here, so the check for one would refuse the clients that should get in.
    server.Options.DisableCRLValidation = true;
    TVlSSLClient client;
    client.SetTarget({.HostName = "localhost", .Port = server.Open()});
    if (isIn)
      EXPECT_EQ(Ask(client, options), "ping\n") << name;
    else
      EXPECT_THROW(Ask(client, options), EVlError) << name;
  }
}

// Several machines behind one name.
TEST(VlSSLServer, TakesTheTicketsOfServersWithTheSameKey) {
  for (const TVlSSLProtocol protocol : {spTls12, spTls13}) {
    int resumed = 0;
    // Stands above the servers, whose handlers refer to it, and so outlives them.
    const TTicketKey key{TBytes(16, 1), TSecretBytes(16, 2)};
    TTestServer servers[2];
    for (TTestServer& server : servers) {
      server.Options.OnGetTicketNameAndPassword = [&] { return key; };
      server.Options.OnGetPasswordByTicketName = [&](TByteView name) -> std::optional<TTicketKey> {
        // An unknown name gives no key, so such a ticket can't be used.
        if (!std::ranges::equal(name, key.Name)) return {};
        ++resumed;
        return key;
      };
    }
    TVlSSLClient first, second;
    first.SetTarget({.HostName = "localhost", .Port = servers[0].Open()});
    EXPECT_EQ(Ask(first, TrustingClient({protocol})), "ping\n");
    second.SetTarget({.HostName = "localhost", .Port = servers[1].Open()});
    // The ticket comes from the first server and is shown to the second. Ask assigns the options
    // afterwards, which must not drop the session.
    second.SetSessionFrom(first);
    EXPECT_EQ(Ask(second, TrustingClient({protocol})), "ping\n");
    // The first client had no ticket to show, so the one lookup is that of the second client.
    EXPECT_EQ(resumed, 1);
  }
}

TEST(VlSSLServer, DoesNotOpenWithTicketsThatLiveTooLong) {
  TTestServer server;
  // TLS 1.3 allows a ticket seven days, 7 * 24 * 3600 = 604,800 seconds. One second more is
  // refused, and after that failure the same server must still open.
  server.Options.NewSessionTicketLifetime = 604801;
  EXPECT_THROW(server.Open(), Exception);
  server.Options.NewSessionTicketLifetime = 604800;
  server.Open();
}

TEST(VlSSLServer, TellsOfEachSession) {
  TTestServer server;
  std::atomic<int> ended = 0, failed = 0;
  server.Server.AfterSessionDisconnect = [&](TVlSSLServerConnection&) { ++ended; };
  server.Server.OnSessionError = [&](TVlSSLServerConnection&, std::exception_ptr) { ++failed; };
  const int port = server.Open();
  {
    TVlSSLClient client;
    client.SetTarget({.HostName = "localhost", .Port = port});
    EXPECT_EQ(Ask(client), "ping\n");
    client.Disconnect();
    client.Connect();  // and never speaks TLS
    // Plain text in place of a hello makes the handshake fail on the server's side.
    client.Write(AsBytes("What is this?"));
    EXPECT_NE(ReadAll(client), "");  // an alert
  }
  while (ended < 2) std::this_thread::yield();  // else closing may cut the first one short
  server.Server.Close();
  // The failed session counts here as well as among the errors, the good one only here. Closing
  // the server must not report either of them again.
  EXPECT_EQ(ended, 2);
  EXPECT_EQ(failed, 1);
}

}  // namespace
}  // namespace vornask
