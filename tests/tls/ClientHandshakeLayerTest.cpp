/*
 * Runs a TClientHandshakeLayer against an OpenSSL server in the same process, or gives it server
 * messages that a test has spoiled. In TClient the record layer's output gathers in outgoing_,
 * goes to the server, and the answer is fed back until the client has nothing more to send. The
 * server answers only when it is given bytes, so what a test makes it write waits for the client's
 * next Send. Sessions pass from one connection to the next through the server's context and the
 * client's options. The refusal tests look at the alert in the exception thrown.
 */
#include <gtest/gtest.h>

#include "OpenSSLServer.h"
#include "tls/ClientHandshakeLayer.h"
#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/extensions/NameExtensions.h"
#include "tls/extensions/ResumptionExtensions.h"
#include "tls/extensions/SignatureAlgorithmsExtension.h"
#include "tls/extensions/SizeExtensions.h"
#include "tls/extensions/VersionExtensions.h"

namespace vornask {
namespace {

using enum TVlSSLProtocol;
using enum TVlSSLCipherAlgorithm;

// Goes down the enumeration by number, so it relies on values without gaps and on caNone lying
// below the suite it starts from.
std::vector<TVlSSLCipherAlgorithm> AllSuites() {
  std::vector<TVlSSLCipherAlgorithm> suites;
  for (auto suite = caCHACHA20_POLY1305_SHA256; suite != caNone;
       suite = static_cast<TVlSSLCipherAlgorithm>(static_cast<int>(suite) - 1))
    suites.push_back(suite);
  return suites;
}

TVlSecurityOptions TrustingOptions(TVlSSLProtocols protocols) {
  TVlSecurityOptions options;
  options.Protocols = protocols;
  options.CipherSuites = AllSuites();
  options.TrustRemoteCertificate = true;
  return options;
}

// A client's end of a connection to a server in memory.
class TClient {
 public:
  // Starts a new connection on the server, which ends that of an earlier client. The options are
  // copied, so a temporary will do; the server is only referred to and must live longer.
  TClient(const TVlSecurityOptions& options, TOpenSSLServer& server)
      : options_(options), server_(server) {
    server_.Accept();
  }

  void Connect() {
    Layer.StartHandshake();
    Exchange();
  }
  // Until neither end has anything to say.
  void Exchange() {
    // The loop runs only if something is waiting already, so queued records have to be pushed into
    // outgoing_ first, and again after each answer.
    RecordLayer.Flush();
    while (!outgoing_.empty()) {
      const TBytes answer = server_.Exchange(std::exchange(outgoing_, {}));
      Receive(answer);
      RecordLayer.Flush();
    }
  }
  void Receive(TByteView bytes) {
    while (!bytes.empty()) {
      const auto space = RecordLayer.GetSpace();
      // The space may be smaller than the answer. Then a part is copied, and the records it
      // completes are read before the next part.
      const std::size_t count = std::min(space.size(), bytes.size());
      std::copy_n(bytes.begin(), count, space.begin());
      bytes = bytes.subspan(count);
      RecordLayer.AddReceived(count);
      while (const auto record = RecordLayer.ReadRecord()) Process(*record);
    }
  }
  void Send(std::string_view text) {
    RecordLayer.Queue(TVlContentType::ctApplicationData, AsBytes(text));
    Exchange();
  }

 private:
  void Process(const TReceivedRecord& record) {
    switch (record.Type) {
      case TVlContentType::ctHandshake:
        return Layer.ProcessHandshakeRecord(record.Text);
      case TVlContentType::ctChangeCipherSpec:
        return Layer.ProcessChangeCipherSpec(record.Text);
      case TVlContentType::ctApplicationData:
        Text.append(record.Text.begin(), record.Text.end());
        return;
      default:
        // An alert has its level in the first byte and its description in the second. FAIL leaves
        // only this function, so the exchange goes on after it.
        FAIL() << "alert " << int{record.Text[1]} << ": " << server_.GetError();
    }
  }

  TVlSecurityOptions options_;
  TOpenSSLServer& server_;
  TBytes outgoing_;

 public:
  // Layer is made from this and options_, so it must be declared after both. The function holds
  // the address of the TClient, which therefore must not be copied or moved.
  TRecordLayer RecordLayer{
      [this](TByteView bytes) { outgoing_.insert(outgoing_.end(), bytes.begin(), bytes.end()); }};
  TClientHandshakeLayer Layer{RecordLayer, options_};
  std::string Text;
};

// The texts are compared whole and grow as long as the connection lasts, so this works once for
// each connection, with nothing but empty text sent before.
void ExpectDataBothWays(TClient& client, TOpenSSLServer& server) {
  ASSERT_FALSE(client.Layer.IsHandshaking()) << server.GetError();
  SSL_write(server.GetConnection(), "pong", 4);
  client.Send("ping");
  EXPECT_EQ(server.GetReceivedText(), "ping");
  EXPECT_EQ(client.Text, "pong");
}

TEST(ClientHandshakeLayer, ConnectsInEachVersionWithEachKindOfKey) {
  // The key must fit the suite: ECDHE_ECDSA goes with EC and with Ed25519, ECDHE_RSA also with a
  // key for PSS only. Suites of TLS 1.3 say nothing about the key.
  const struct {
    int Version;
    TVlSSLProtocol Protocol;
    const TTestCertificate& Certificate;
    TVlSSLCipherAlgorithm Suite;
  } cases[] = {
      {TLS1_VERSION, spTls1, TTestCertificate::RSA(), caRSA_AES_128_CBC_SHA},
      {TLS1_VERSION, spTls1, TTestCertificate::EC(), caECDHE_ECDSA_AES_256_CBC_SHA},
      {TLS1_1_VERSION, spTls11, TTestCertificate::RSA(), caECDHE_RSA_AES_128_CBC_SHA},
      {TLS1_1_VERSION, spTls11, TTestCertificate::RSA(), caDHE_RSA_AES_256_CBC_SHA},
      {TLS1_2_VERSION, spTls12, TTestCertificate::RSA(), caRSA_AES_256_GCM_SHA384},
      {TLS1_2_VERSION, spTls12, TTestCertificate::RSA(), caDHE_RSA_CHACHA20_POLY1305_SHA256},
      {TLS1_2_VERSION, spTls12, TTestCertificate::RSA(), caECDHE_RSA_AES_256_CBC_SHA384},
      {TLS1_2_VERSION, spTls12, TTestCertificate::RSAForPSS(), caECDHE_RSA_AES_128_GCM_SHA256},
      {TLS1_2_VERSION, spTls12, TTestCertificate::EC(), caECDHE_ECDSA_CHACHA20_POLY1305_SHA256},
      {TLS1_2_VERSION, spTls12, TTestCertificate::Ed25519(), caECDHE_ECDSA_AES_128_GCM_SHA256},
      {TLS1_2_VERSION, spTls12, TTestCertificate::RSA(), caAnon_AES_128_CBC_SHA256},
      {TLS1_3_VERSION, spTls13, TTestCertificate::RSA(), caAES_128_GCM_SHA256},
      {TLS1_3_VERSION, spTls13, TTestCertificate::RSAForPSS(), caAES_256_GCM_SHA384},
      {TLS1_3_VERSION, spTls13, TTestCertificate::EC(), caCHACHA20_POLY1305_SHA256},
      {TLS1_3_VERSION, spTls13, TTestCertificate::Ed25519(), caAES_128_GCM_SHA256},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(TCipherSuites::CipherSuiteToName(c.Suite));
    SCOPED_TRACE(c.Version);
    TOpenSSLServer server(c.Certificate);
    server.SetVersion(c.Version);
    if (!server.Knows(TCipherSuites::Get(c.Suite).Code)) continue;
    // Four versions are offered while the server speaks one, so the client has to follow its
    // choice; the single suite leaves no other to agree on.
    TVlSecurityOptions options = TrustingOptions({spTls1, spTls11, spTls12, spTls13});
    options.CipherSuites = {c.Suite};
    TClient client(options, server);
    client.Connect();
    EXPECT_EQ(client.Layer.GetProtocol(), c.Protocol);
    ExpectDataBothWays(client, server);
  }
}

TEST(ClientHandshakeLayer, TakesAnOldServersSignatureInTls12) {
  for (const TTestCertificate* certificate : {&TTestCertificate::RSA(), &TTestCertificate::EC()}) {
    TOpenSSLServer server(*certificate);
    server.SetVersion(TLS1_2_VERSION);
    // The server may now sign with SHA-1 only. The suites below are of ECDHE, since with RSA key
    // exchange it would sign nothing in the handshake.
    SSL_CTX_set1_sigalgs_list(server.GetContext(), "RSA+SHA1:ECDSA+SHA1");
    TVlSecurityOptions options = TrustingOptions({spTls12});
    options.CipherSuites = {caECDHE_RSA_AES_128_GCM_SHA256, caECDHE_ECDSA_AES_128_GCM_SHA256};
    TClient client(options, server);
    client.Connect();
    ExpectDataBothWays(client, server);
  }
}

TEST(ClientHandshakeLayer, ResumesASession) {
  const struct {
    const char* Way;
    int Version;
    bool WithTickets;
  } cases[] = {
      {"identifier", TLS1_2_VERSION, false},
      {"ticket", TLS1_2_VERSION, true},
      {"identifier in TLS 1.0", TLS1_VERSION, false},
      {"pre-shared key", TLS1_3_VERSION, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.Way);
    TOpenSSLServer server(TTestCertificate::RSA());
    server.SetVersion(c.Version);
    if (!c.WithTickets) SSL_CTX_set_options(server.GetContext(), SSL_OP_NO_TICKET);
    TVlSecurityOptions options = TrustingOptions({spTls1, spTls12, spTls13});
    // In TLS 1.2 a server sends a ticket only to a client that has this extension in its hello.
    if (c.WithTickets) options.ClientHelloExtensions.FindOrAdd<TTLSSessionTicketExtension>();

    TClient first(options, server);
    first.Connect();
    EXPECT_FALSE(first.Layer.Resumed);
    ExpectDataBothWays(first, server);
    options.SessionInfo = first.Layer.SessionInfo;
    options.SessionInfo->Resumable = true;

    // The second round resumes from what the first resumed connection left, so a resumed handshake
    // has to yield a usable session too.
    for (int i = 0; i < 2; ++i) {
      TClient next(options, server);
      next.Connect();
      EXPECT_TRUE(next.Layer.Resumed);
      EXPECT_TRUE(SSL_session_reused(server.GetConnection()));
      // A resumed handshake carries no certificate, so this one must come out of the session.
      EXPECT_EQ(next.Layer.RemoteCertificate, first.Layer.RemoteCertificate);
      ExpectDataBothWays(next, server);
      options.SessionInfo = next.Layer.SessionInfo;
      options.SessionInfo->Resumable = true;
    }

    // Not where the server would have been judged otherwise.
    options.HostName = "another.example";
    // The session isn't used for another host, but the connection must still come about, with a
    // full handshake.
    TClient stranger(options, server);
    stranger.Connect();
    EXPECT_FALSE(stranger.Layer.Resumed);
    ExpectDataBothWays(stranger, server);
  }
}

TEST(ClientHandshakeLayer, GoesOnWhenTheServerForgotTheSession) {
  for (const int version : {TLS1_2_VERSION, TLS1_3_VERSION}) {
    // Declared outside the inner loop, so that the second round offers the first one's session to
    // a server that has never seen it. That must lead to a full handshake and not to an error.
    TVlSecurityOptions options = TrustingOptions({spTls12, spTls13});
    for (int i = 0; i < 2; ++i) {
      TOpenSSLServer server(TTestCertificate::EC());  // with ticket keys of its own
      server.SetVersion(version);
      TClient client(options, server);
      client.Connect();
      EXPECT_FALSE(client.Layer.Resumed);
      ExpectDataBothWays(client, server);
      options.SessionInfo = client.Layer.SessionInfo;
      options.SessionInfo->Resumable = true;
    }
  }
}

TEST(ClientHandshakeLayer, AnswersARetryRequest) {
  TOpenSSLServer server(TTestCertificate::RSA());
  // The first ClientHello holds no share for P-521, so the server asks for one with a
  // HelloRetryRequest.
  SSL_CTX_set1_groups_list(server.GetContext(), "P-521");
  TVlSecurityOptions options = TrustingOptions({spTls12, spTls13});
  // The second round offers the session of the first. The binder of a pre-shared key covers the
  // messages so far, so it must be computed anew for the ClientHello after the retry.
  for (const bool resumes : {false, true}) {
    TClient client(options, server);
    client.Connect();
    const auto* share = client.Layer.Options.ServerHelloExtensions.Find<TTLSKeyShareExtension>();
    EXPECT_EQ(share->Entries.at(0).Group, TVlKExNamedGroupType::kex_secp521r1);
    EXPECT_EQ(client.Layer.Resumed, resumes);
    ExpectDataBothWays(client, server);
    options.SessionInfo = client.Layer.SessionInfo;
    options.SessionInfo->Resumable = true;
  }
}

TEST(ClientHandshakeLayer, AgreesInEveryGroupOfTls13) {
  const char* const groups[] = {"X25519",    "P-256",     "P-384",     "P-521",
                                "ffdhe2048", "ffdhe3072", "ffdhe4096", "ffdhe8192"};
  for (const char* group : groups) {
    SCOPED_TRACE(group);
    TOpenSSLServer server(TTestCertificate::EC());
    // A group that the OpenSSL at hand doesn't have is passed over.
    if (!SSL_CTX_set1_groups_list(server.GetContext(), group)) continue;
    TClient client(TrustingOptions({spTls13}), server);
    client.Connect();
    ExpectDataBothWays(client, server);
  }
}

TEST(ClientHandshakeLayer, ShowsItsCertificate) {
  for (const int version : {TLS1_VERSION, TLS1_2_VERSION, TLS1_3_VERSION}) {
    for (const TTestCertificate* own :
         {&TTestCertificate::RSA(), &TTestCertificate::EC(), (const TTestCertificate*)nullptr}) {
      TOpenSSLServer server(TTestCertificate::RSA());
      server.SetVersion(version);
      // The server asks for a certificate but goes on without one, as
      // SSL_VERIFY_FAIL_IF_NO_PEER_CERT isn't set. The callback accepts any chain, because these
      // certificates are self-signed.
      SSL_CTX_set_verify(server.GetContext(), SSL_VERIFY_PEER,
                         [](int, X509_STORE_CTX*) { return 1; });
      TVlSecurityOptions options = TrustingOptions({spTls1, spTls12, spTls13});
      if (own)
        options.OnGetCertificateChain = [&](auto, auto& chain) {
          // The private key comes along, because the client must prove with a signature that the
          // certificate is its own.
          chain.push_back(TVlCertificate::Import(own->GetDer())
                              ->WithPrivateKey(TVlKey::ImportFrom(own->GetKeyDer())));
        };
      TClient client(options, server);
      client.Connect();
      ExpectDataBothWays(client, server);
      X509* const shown = SSL_get0_peer_certificate(server.GetConnection());
      EXPECT_EQ(shown == nullptr, own == nullptr);
      if (shown && own) {
        EXPECT_EQ(X509_cmp(shown, own->Certificate.get()), 0);
      }
    }
  }
}

TEST(ClientHandshakeLayer, ShowsItsCertificateAfterTheHandshake) {
  TOpenSSLServer server(TTestCertificate::RSA());
  SSL_CTX_set_verify(server.GetContext(), SSL_VERIFY_PEER | SSL_VERIFY_POST_HANDSHAKE,
                     [](int, X509_STORE_CTX*) { return 1; });
  TVlSecurityOptions options = TrustingOptions({spTls13});
  // Without this extension in the client's hello OpenSSL refuses to ask for a certificate after
  // the handshake.
  options.ClientHelloExtensions.FindOrAdd<TTLSPostHandshakeAuthExtension>();
  const TTestCertificate& own = TTestCertificate::EC();
  options.OnGetCertificateChain = [&](auto, auto& chain) {
    chain.push_back(
        TVlCertificate::Import(own.GetDer())->WithPrivateKey(TVlKey::ImportFrom(own.GetKeyDer())));
  };
  TClient client(options, server);
  client.Connect();
  for (int i = 0; i < 2; ++i) {
    // Only notes the request, which SSL_do_handshake then writes. It fails while an earlier
    // request is open, so the second round also shows that the first was answered.
    EXPECT_EQ(SSL_verify_client_post_handshake(server.GetConnection()), 1) << server.GetError();
    SSL_do_handshake(server.GetConnection());
    // Any text does: it brings the server's request over, and Exchange goes on until the client's
    // certificate has gone back.
    client.Send("?");
    EXPECT_NE(SSL_get0_peer_certificate(server.GetConnection()), nullptr) << server.GetError();
  }
}

TEST(ClientHandshakeLayer, NegotiatesAnew) {
  TOpenSSLServer server(TTestCertificate::RSA());
  server.SetVersion(TLS1_2_VERSION);
  SSL_CTX_set_options(server.GetContext(), SSL_OP_ALLOW_CLIENT_RENEGOTIATION);
  TClient client(TrustingOptions({spTls12}), server);
  client.Connect();
  for (int i = 0; i < 2; ++i) {
    // The verify data comes from the secret and the messages of a handshake, so a change in it
    // shows that a new one was finished.
    const TBytes last = client.Layer.OwnVerifyData;
    client.Layer.Renegotiate();
    client.Exchange();
    ASSERT_FALSE(client.Layer.IsHandshaking());
    EXPECT_NE(client.Layer.OwnVerifyData, last);
  }
  // Now the server begins. This writes a HelloRequest, which waits for the client's Send; the
  // empty text there fetches it and adds nothing to what ExpectDataBothWays compares.
  SSL_renegotiate(server.GetConnection());
  SSL_do_handshake(server.GetConnection());
  client.Send("");
  ASSERT_FALSE(client.Layer.IsHandshaking());
  // Counts what the server began, so the client's two aren't in it.
  EXPECT_EQ(SSL_num_renegotiations(server.GetConnection()), 1);
  ExpectDataBothWays(client, server);
}

TEST(ClientHandshakeLayer, PassesOverTheStatusOfACertificate) {
  TOpenSSLServer server(TTestCertificate::RSA());
  const auto addStatus = +[](SSL* connection, void*) {
    // The connection takes over this memory and frees it with OPENSSL_free, so it must come from
    // OpenSSL's allocator. Ten zero bytes are no OCSP response, and the client has to connect in
    // spite of that.
    void* const status = OPENSSL_zalloc(10);
    SSL_set_tlsext_status_ocsp_resp(connection, status, 10);
    return SSL_TLSEXT_ERR_OK;
  };
  SSL_CTX_set_tlsext_status_cb(server.GetContext(), addStatus);
  for (const int version : {TLS1_2_VERSION, TLS1_3_VERSION}) {
    server.SetVersion(version);
    TVlSecurityOptions options = TrustingOptions({spTls12, spTls13});
    // The server calls addStatus only for a client that asks. TLS 1.2 sends the status in a
    // message of its own, TLS 1.3 inside the Certificate message, so both ways are tried.
    options.ClientHelloExtensions.FindOrAdd<TTLSCertificateStatusRequestExtension>();
    TClient client(options, server);
    client.Connect();
    ExpectDataBothWays(client, server);
  }
}

TEST(ClientHandshakeLayer, KeepsToTheLengthOfRecords) {
  TOpenSSLServer server(TTestCertificate::RSA());
  for (const int version : {TLS1_2_VERSION, TLS1_3_VERSION}) {
    server.SetVersion(version);
    TVlSecurityOptions options = TrustingOptions({spTls12, spTls13});
    options.ClientHelloExtensions.FindOrAdd<TTLSMaxFragmentLengthExtension>();  // 512 bytes
    TClient client(options, server);
    client.Connect();
    // 2000 bytes are 3 * 512 + 464, so neither side can do with fewer than four records.
    const std::string text(2000, 'a');
    SSL_write(server.GetConnection(), text.data(), static_cast<int>(text.size()));
    client.Send(text);
    EXPECT_EQ(server.GetReceivedText(), text);  // refused if a record were longer
    EXPECT_EQ(client.Text, text);
  }
}

// What a server says first, and what is wrong with it.
struct TFalseHello {
  const char* Fault;
  // The alert that must be raised, or adCloseNotify if the hello must be accepted.
  TVlAlertDescription Alert;
  std::function<void(TServerHello&, TTLSHelloExtensions&)> Spoil;
};

// Takes a real ClientHello from the layer, answers it with a ServerHello made by hand, which is
// valid until Spoil changes it, and returns the alert that the layer throws. An exception of
// another type goes through to the test.
TVlAlertDescription GetAlertFor(const TFalseHello& fault, TVlSSLProtocol protocol) {
  // For spTls12 this offers TLS 1.1 and 1.2, so a case can choose 1.1 as offered and 1.0 as not
  // offered.
  TVlSecurityOptions options = TrustingOptions({spTls11, spTls12, protocol});
  options.ClientHelloExtensions.FindOrAdd<TTLSApplicationLayerProtocolNegotiationExtension>()
      .ProtocolNames = {"h2", "http/1.1"};
  TBytes sent;
  TRecordLayer recordLayer(
      [&](TByteView bytes) { sent.insert(sent.end(), bytes.begin(), bytes.end()); });
  TClientHandshakeLayer layer(recordLayer, options);
  layer.StartHandshake();
  recordLayer.Flush();
  // Behind the record header come four bytes of handshake header, a type and a length of three
  // bytes, and then the body that Read expects.
  TByteReader reader(TByteView(sent).subspan(RecordHeaderSize + 4), RaiseInvalidMessage);

  TServerHello hello;
  hello.Version = 0x0303;
  // A TLS 1.3 server has to return the client's session identifier. Up to TLS 1.2 the same
  // identifier would mean a resumed session, so it is cleared below.
  hello.SessionId = TClientHello::Read(reader).SessionId;
  hello.CipherSuite = protocol == spTls13 ? 0x1301 : 0xC02F;
  TTLSHelloExtensions extensions;
  if (protocol == spTls13) {
    // Version stays 0x0303 in TLS 1.3; it is this extension that chooses the newer version.
    extensions.FindOrAdd<TTLSSupportedVersionsExtension>();
    extensions.FindOrAdd<TTLSKeyShareExtension>().Entries = {
        {TVlKExNamedGroupType::kex_x25519, TBytes(32, 9)}};
  } else {
    hello.SessionId.clear();
  }
  fault.Spoil(hello, extensions);
  THandshakeMessage message(TVlHandshakeType::htServerHello);
  hello.Write(message.Writer);
  // Asked after Spoil, because a case makes the hello a retry request by changing its Random, and
  // a key share then consists of the group alone.
  const auto place = hello.IsHelloRetryRequest() ? TExtensionPlace::HelloRetryRequest
                                                 : TExtensionPlace::ServerHello;
  extensions.WriteExtensions(message.Writer, place, spTls12);  // all of them, wherever they belong
  try {
    layer.ProcessHandshakeRecord(message.GetBytes());
    // If the retry request is a proper one, the first call accepts it and the second must refuse
    // it; if not, the first throws already.
    if (hello.IsHelloRetryRequest()) layer.ProcessHandshakeRecord(message.GetBytes());
  } catch (const EVlAlertError& error) {
    return error.Alert;
  }
  return TVlAlertDescription::adCloseNotify;  // nothing was wrong
}

TEST(ClientHandshakeLayer, RefusesFalseServerHellos) {
  using enum TVlAlertDescription;
  const auto endRandom = [](TServerHello& hello, TByteView end) {
    std::ranges::copy(end, hello.Random.end() - 8);
  };
  const auto nothing = [](auto&, auto&) {};
  const auto speak = [](std::vector<std::string> names) {
    return [names](auto&, TTLSHelloExtensions& extensions) {
      extensions.FindOrAdd<TTLSApplicationLayerProtocolNegotiationExtension>().ProtocolNames =
          names;
    };
  };
  const TFalseHello oldCases[] = {
      {"nothing", adCloseNotify, nothing},
      {"a version that wasn't offered", adProtocolVersion,
       [](auto& hello, auto&) { hello.Version = 0x0301; }},
      {"a suite that nobody knows", adIllegalParameter,
       [](auto& hello, auto&) { hello.CipherSuite = 0x0000; }},
      {"a suite of TLS 1.3", adIllegalParameter,
       [](auto& hello, auto&) { hello.CipherSuite = 0x1301; }},
      {"an older version than the server knows", adIllegalParameter,
       [&](auto& hello, auto&) {
         // TLS 1.1 was offered and the suite can be used with it, so it is the mark in Random that
         // gives the server away.
         hello.Version = 0x0302;
         hello.CipherSuite = 0xC013;
         endRandom(hello, kDowngradeBelowTls12);
       }},
      {"an answer without a question", adUnsupportedExtension,
       [](auto&, auto& extensions) {
         extensions.template FindOrAdd<TTLSMaxFragmentLengthExtension>();
       }},
      {"signature schemes of the server", adIllegalParameter,
       [](auto&, auto& extensions) {
         extensions.template FindOrAdd<TTLSSignatureAlgorithmsExtension>();
       }},
      {"nothing, by name", adCloseNotify, speak({"http/1.1"})},
      {"a protocol that wasn't offered", adIllegalParameter, speak({"http/1.0"})},
      {"a protocol without a name", adIllegalParameter, speak({""})},
      {"no protocol", adIllegalParameter, speak({})},
      {"two protocols", adIllegalParameter, speak({"h2", "http/1.1"})},
      {"an old handshake that there wasn't", adHandshakeFailure,
       [](auto&, auto& extensions) {
         // Verify data would come from an earlier handshake; in the first one of a connection this
         // field must be empty.
         extensions.template FindOrAdd<TTLSRenegotiationIndicationExtension>()
             .RenegotiatedConnection = TBytes(12);
       }},
  };
  for (const TFalseHello& c : oldCases) EXPECT_EQ(GetAlertFor(c, spTls12), c.Alert) << c.Fault;

  const TFalseHello newCases[] = {
      {"nothing", adCloseNotify, nothing},
      {"TLS 1.2 from a server that knows more", adIllegalParameter,
       [&](auto& hello, auto& extensions) {
         // Without supported_versions the hello is one of TLS 1.2, and the mark in Random says
         // that the server could have spoken TLS 1.3.
         extensions.Clear();
         hello.CipherSuite = 0xC02F;
         endRandom(hello, kDowngradeToTls12);
       }},
      {"another session identifier", adIllegalParameter,
       [](auto& hello, auto&) { hello.SessionId[0] ^= 1; }},
      {"no key share", adMissingExtension,
       [](auto&, auto& extensions) { extensions.Remove(TTLSExtensionType::etKeyShare); }},
      {"a key share in another group", adIllegalParameter,
       [](auto&, auto& extensions) {
         extensions.template Find<TTLSKeyShareExtension>()->Entries[0].Group =
             TVlKExNamedGroupType::kex_secp256r1;
       }},
      {"a secret of zeros", adIllegalParameter,
       [](auto&, auto& extensions) {
         extensions.template Find<TTLSKeyShareExtension>()->Entries[0].KeyExchange = TBytes(32);
       }},
      {"a ticket that wasn't offered", adUnsupportedExtension,
       [](auto&, auto& extensions) { extensions.template FindOrAdd<TTLSPreSharedKeyExtension>(); }},
      {"an answer in the wrong message", adIllegalParameter,
       [](auto&, auto& extensions) {
         extensions.template FindOrAdd<TTLSExtendedMasterSecretExtension>();
       }},
      {"a retry with a share that was there", adIllegalParameter,
       [](auto& hello, auto&) { hello.Random = kHelloRetryRequestRandom; }},
      {"a second retry", adUnexpectedMessage,
       [](auto& hello, auto& extensions) {
         hello.Random = kHelloRetryRequestRandom;
         // A retry must ask for a group that had no share yet. With X25519 the first request would
         // be refused already, as in the case above.
         extensions.template Find<TTLSKeyShareExtension>()->Entries[0].Group =
             TVlKExNamedGroupType::kex_secp256r1;
       }},
  };
  for (const TFalseHello& c : newCases) EXPECT_EQ(GetAlertFor(c, spTls13), c.Alert) << c.Fault;
}

// The messages of a server's first flight up to TLS 1.2, which are plain.
std::vector<TBytes> SplitFlight(TByteView records) {
  // A record may hold several messages or a part of one, so the contents are joined first and then
  // cut by message.
  TBytes joined;
  for (TByteReader reader(records, RaiseInvalidMessage); !reader.AtEnd();) {
    reader.ReadBytes(3);
    const TByteView text = reader.ReadBytes(reader.Read<std::uint16_t>());
    joined.insert(joined.end(), text.begin(), text.end());
  }
  std::vector<TBytes> messages;
  // Ends when TryRead finds no whole message, as at the end of the bytes.
  for (TByteView rest = joined; auto message = THandshakeMessage::TryRead(rest);) {
    const TByteView bytes = message->GetBytes();
    messages.emplace_back(bytes.begin(), bytes.end());
    rest = rest.subspan(bytes.size());
  }
  return messages;
}

TEST(ClientHandshakeLayer, RefusesAFlightInAnotherOrder) {
  TOpenSSLServer server(TTestCertificate::RSA());
  server.SetVersion(TLS1_2_VERSION);
  const TVlSecurityOptions options = TrustingOptions({spTls12});
  using TFlight = std::vector<TBytes>;
  // ServerHello, Certificate, ServerKeyExchange, ServerHelloDone
  const struct {
    const char* Fault;
    bool IsRefused;
    void (*Spoil)(TFlight&);
  } cases[] = {
      {"nothing", false, [](TFlight&) {}},
      {"no ServerHello", true, [](TFlight& flight) { flight.erase(flight.begin()); }},
      {"no certificate", true, [](TFlight& flight) { flight.erase(flight.begin() + 1); }},
      {"no key exchange", true, [](TFlight& flight) { flight.erase(flight.begin() + 2); }},
      {"two ServerHellos", true, [](TFlight& flight) { flight.insert(flight.begin(), flight[0]); }},
      {"two certificates", true,
       [](TFlight& flight) { flight.insert(flight.begin() + 1, TBytes(flight[1])); }},
      {"a Finished already", true,
       [](TFlight& flight) {
         // Type 20 is Finished; a length of zero follows in three bytes.
         flight[3] = {20, 0, 0, 0};
       }},
      {"an unknown message", true,
       [](TFlight& flight) {
         flight[1] = {99, 0, 0, 0};
       }},
  };
  for (const auto& c : cases) {
    TBytes sent;
    TVlSecurityOptions copy = options;
    TRecordLayer recordLayer(
        [&](TByteView bytes) { sent.insert(sent.end(), bytes.begin(), bytes.end()); });
    TClientHandshakeLayer layer(recordLayer, copy);
    layer.StartHandshake();
    recordLayer.Flush();
    server.Accept();
    TFlight flight = SplitFlight(server.Exchange(sent));
    // Ends the test on another count, because the cases reach into places up to 3.
    ASSERT_EQ(flight.size(), 4u);
    c.Spoil(flight);
    bool isRefused = false;
    try {
      for (const TBytes& message : flight) layer.ProcessHandshakeRecord(message);
    } catch (const EVlAlertError& error) {
      // Another alert leaves isRefused false, so a case that expects a refusal fails with it.
      isRefused = error.Alert == TVlAlertDescription::adUnexpectedMessage;
    }
    EXPECT_EQ(isRefused, c.IsRefused) << c.Fault;
  }
}

}  // namespace
}  // namespace vornask
