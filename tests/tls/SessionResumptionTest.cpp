/*
 * Connects TVlSSLClient several times in a row to an OpenSSL server, under TLS 1.2 and under TLS
 * 1.3, and checks when a saved session is taken up and when a full handshake is due. Connect
 * offers session_ if there is one and replaces it only after a success. Between the calls the
 * tests change options_, server_ or the session itself, and compare the TOutcome. SessionTrust
 * does without a connection and watches the digest of the trusted certificates while another
 * thread removes some.
 */
#include <gtest/gtest.h>

#include <csignal>
#include <future>
#include <set>

#include "../pki/TestAuthority.h"
#include "OpenSSLServer.h"
#include "TestSocket.h"
#include "pki/VlStorage.h"
#include "tls/VlSSLClient.h"

namespace vornask {
namespace {

using enum TVlErrorCode;
using enum TVlCertificateStatus;

// Clients that go on with the sessions of others, at a server by another hand.
class SessionResumption : public testing::TestWithParam<int> {
 protected:
  // Left at its defaults it stands for a full handshake without error and without a client
  // certificate; the tests name only what differs from that.
  struct TOutcome {
    TVlErrorCode Error = seSuccess;
    bool IsResumed = false;
    std::string Client = "nobody";  // whom the server takes it for

    bool operator==(const TOutcome&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const TOutcome& outcome) {
      return out << outcome.Client << (outcome.IsResumed ? " again, " : " anew, ")
                 << static_cast<int>(outcome.Error);
    }
  };

  SessionResumption() {
    std::signal(SIGPIPE, SIG_IGN);  // OpenSSL writes to a client that is gone
    server_.SetVersion(GetParam());
    SSL_CTX_set_num_tickets(server_.GetContext(), 4);
    options_.ServerName = "localhost";
    options_.Protocols = {TVlSSLProtocol::spTls12, TVlSSLProtocol::spTls13};
  }

  // With the last session, if there is one, and keeps the new one.
  TOutcome Connect() {
    SSL* const connection = server_.Accept();
    const auto [own, others] = TTestSocket::MakePair();
    SSL_set_fd(connection, own->GetHandle());
    // SSL_write runs the server's handshake before it sends the byte. It needs a thread of its
    // own, as the client's side runs in this one.
    auto accepted = std::async(std::launch::async, [&] { return SSL_write(connection, "x", 1); });
    TVlSSLClient client;
    client.AssignOptions(options_);
    if (session_) client.SetSessionInfo(*session_);
    client.InitSecureConnection(
        {[socket = others](TByteView data) { socket->Send(data); },
         [socket = others](std::span<std::uint8_t> target) { return socket->Receive(target); },
         [&](const TDeadline& deadline) {
           waits_.push_back(deadline);
           return true;
         }});
    TOutcome outcome;
    try {
      client.SetIsSecure(true);
      std::uint8_t character;
      client.ReadFull({&character, 1});  // the tickets come before it
      // Not reached after an error, so session_ then keeps the last good session, which later
      // steps of the tests offer again.
      session_ = client.GetSessionInfo();
    } catch (const EVlError& error) {
      outcome.Error = error.ErrorCode;
    }
    // Has to come before the get below: when the client has failed, the server may still wait for
    // it, and the end of the socket lets it go.
    others->Shutdown();
    accepted.get();
    outcome.IsResumed = SSL_session_reused(connection) == 1;
    if (X509* const certificate = SSL_get0_peer_certificate(connection))
      outcome.Client = TVlCertificate::Import(DerOf(certificate))->GetSubject();
    return outcome;
  }

  TOpenSSLServer server_{TTestCertificate::RSA()};
  TVlSSLClientOptions options_;
  std::optional<TVlSSLSessionInfo> session_;
  std::vector<TDeadline> waits_;  // for the server
};
INSTANTIATE_TEST_SUITE_P(Tls, SessionResumption, testing::Values(TLS1_2_VERSION, TLS1_3_VERSION));

TEST_P(SessionResumption, BelongsToWhomTheClientShowed) {
  const TRevocable issuer("", "http://issuer.example");
  const TMade& root = issuer.Root;
  // Asks for a certificate but also takes a client that has none, which the cases with nobody rely
  // on.
  SSL_CTX_set_verify(server_.GetContext(), SSL_VERIFY_PEER, nullptr);
  X509_STORE_add_cert(SSL_CTX_get_cert_store(server_.GetContext()), root.Object.get());
  SSL_CTX_add_client_CA(server_.GetContext(), root.Object.get());
  options_.TrustServerCertificate = true;

  TVlMemoryStorage alice, bob;
  // Both are stored as "own", so the name cannot tell whose session it is.
  for (const auto& [storage, name] : {std::pair(&alice, "Alice"), {&bob, "Bob"}})
    storage->GetCertificates().Add("own", MakeCertificate(name, {.Issuer = &root,
                                                                 .NotBefore = issuer.Now - 24h,
                                                                 .NotAfter = issuer.Now + 24h})
                                              .ImportWithKey());
  // From the second on, each row starts with the session that the row before left. Bob in the
  // fifth finds Alice's and has to begin anew, and so does the last row, which must not pass for
  // Bob.
  const struct {
    TVlStorage* Storage;
    const char* CertificateName;  // empty: whichever the server accepts
    TOutcome Outcome;
  } clients[] = {
      {nullptr, "", {}},
      {nullptr, "", {.IsResumed = true}},
      {&alice, "", {.Client = "Alice"}},
      {&alice, "", {.IsResumed = true, .Client = "Alice"}},
      {&bob, "", {.Client = "Bob"}},
      {&alice, "own", {.Client = "Alice"}},
      {&alice, "own", {.IsResumed = true, .Client = "Alice"}},
      {&bob, "own", {.Client = "Bob"}},
      {&bob, "own", {.IsResumed = true, .Client = "Bob"}},
      {nullptr, "", {}},
  };
  for (const auto& [storage, name, outcome] : clients) {
    options_.Storage = storage;
    options_.ClientCertificateName = name;
    EXPECT_EQ(Connect(), outcome) << name;
  }
}

TEST_P(SessionResumption, IsForWhoTrustsTheSameCertificates) {
  const TCertificatePtr trusted = TVlCertificate::Import(TTestCertificate::RSA().GetDer());
  // An optional, because emplace builds the second storage at the address of the first: whoever
  // compared pointers would take it for the same.
  std::optional<TVlMemoryStorage> storage(std::in_place);
  storage->GetCertificates().Add("server", trusted);
  options_.Storage = &*storage;
  options_.TrustStorageCertificates = true;
  EXPECT_EQ(Connect(), TOutcome());

  storage.emplace();  // where the first one was
  options_.Storage = &*storage;
  EXPECT_EQ(Connect().Error, seCertNotTrusted);

  TVlMemoryStorage other;  // what was read anew is the same
  other.GetCertificates().Add("copy", TVlCertificate::Import(trusted->GetRawData()));
  options_.Storage = &other;
  EXPECT_EQ(Connect(), (TOutcome{.IsResumed = true}));

  options_.TrustStorageCertificates = false;
  options_.CACertificateName = "copy";  // and not the system's authorities, too
  // The trust is narrower now, so the session made under the wider one is not taken up; the next
  // call finds one that fits.
  EXPECT_EQ(Connect(), TOutcome());
  EXPECT_EQ(Connect(), (TOutcome{.IsResumed = true}));

  options_.TrustStorageCertificates = true;
  options_.CACertificateName = "missing";  // nobody, then
  EXPECT_EQ(Connect().Error, seCertNotTrusted);
  options_.CACertificateName = "copy";

  // Time is when the chain was judged. A certificate that had already expired by then does not
  // hinder a resumption; one that has expired since does.
  const TMade expired = MakeCertificate("expired", {.NotAfter = std::chrono::sys_seconds()});
  session_->RemoteChain.Chain.push_back(expired.Import());  // and was accepted all the same
  EXPECT_EQ(Connect(), (TOutcome{.IsResumed = true}));
  session_->RemoteChain.Time = {};  // before it expired
  EXPECT_EQ(Connect(), TOutcome());
}

// RFC 7627, 5.3: a server would end the handshake.
TEST_P(SessionResumption, IsNotOfferedWithoutTheExtensionThatItBeganWith) {
  options_.TrustServerCertificate = true;
  EXPECT_EQ(Connect(), TOutcome());
  options_.UseExtendedMasterSecret = false;
  // TLS 1.3 does without this extension, so the option changes nothing there; under TLS 1.2 a full
  // handshake is due.
  EXPECT_EQ(Connect(), (TOutcome{.IsResumed = GetParam() == TLS1_3_VERSION}));
}

TEST(SessionTrust, OverlooksNoCertificateWhileOthersGo) {
  const TCertificatePtr kept = MakeCertificate("kept").Import();
  const TCertificatePtr removed = MakeCertificate("removed").Import();
  // Holds the digests of the storage without kept, with none to twenty entries of removed. None of
  // them may turn up while kept is there.
  std::set<TBytes> withoutKept;
  for (int round = 0; round < 100; ++round) {
    TVlMemoryStorage storage;
    TVlSecurityOptions options;
    options.Trust.TrustedStorage = &storage;
    const auto digest = [&] { return GetSessionTrust(options).TrustedCertificates; };
    withoutKept.insert(digest());
    for (int i = 0; i < 20; ++i) {
      storage.GetCertificates().Add(std::to_string(i), removed);
      withoutKept.insert(digest());
    }
    storage.GetCertificates().Add("kept", kept);
    // Shrinks the 21 entries to kept alone, which ends the loop below. The future waits for its
    // thread when it is destroyed, and that happens before storage goes, even if the assertion
    // returns early.
    const auto removal = std::async(std::launch::async, [&] {
      for (int i = 0; i < 20; ++i) storage.GetCertificates().Remove(std::to_string(i));
    });
    while (storage.GetCertificates().GetCount() > 1) ASSERT_FALSE(withoutKept.contains(digest()));
  }
}

TEST_P(SessionResumption, AsksEachOwnerOnceWhatItAskedTheFirst) {
  struct TQuestion {
    TBytes Leaf;
    std::size_t ChainLength;
    std::uint64_t Errors;
    bool operator==(const TQuestion&) const = default;
  };
  std::vector<TQuestion> questions;
  TVlCertificateStatusSet refused;
  options_.OnServerCertificateValidation = [&](const auto& leaf, auto chain, auto& errors) {
    const TByteView der = leaf->GetRawData();
    questions.push_back({{der.begin(), der.end()}, chain.size(), errors.GetBits()});
    // This is the owner's verdict: an empty set accepts the certificate, whatever was found
    // before, and a set with csUntrustedRoot refuses it.
    errors = refused;
  };
  const TQuestion expected = {TTestCertificate::RSA().GetDer(), 1,
                              TVlCertificateStatusSet{csOtherError, csUntrustedRoot}.GetBits()};
  const auto connect = [&] {
    questions.clear();
    const TOutcome outcome = Connect();
    EXPECT_EQ(questions, std::vector{expected}) << outcome;
    return outcome;
  };
  EXPECT_EQ(connect(), TOutcome());
  EXPECT_EQ(connect(), (TOutcome{.IsResumed = true}));
  EXPECT_EQ(connect(), (TOutcome{.IsResumed = true}));

  refused = {csUntrustedRoot};
  EXPECT_EQ(connect().Error, seCertNotTrusted);

  refused = {};
  const int version = GetParam();
  // The client still offers its session, the server falls back on a full handshake, and the owner
  // may be asked only once over both.
  server_ = TOpenSSLServer(TTestCertificate::RSA());  // which knows no session
  server_.SetVersion(version);
  EXPECT_EQ(connect(), TOutcome());
}

TEST_P(SessionResumption, LeavesAServerItsTimeHoweverLongTheOwnerTakes) {
  TDeadline::TClock::time_point answered;
  options_.OnServerCertificateValidation = [&](const auto&, auto, auto& errors) {
    errors = {};
    answered = TDeadline::TClock::now();
    // Drops the deadlines from before the answer. The later ones have to allow 30 seconds from the
    // answer on: one fixed 10 seconds earlier would leave only 20.
    waits_.clear();
  };
  for (const bool isResumed : {false, true}) {
    EXPECT_EQ(Connect(), (TOutcome{.IsResumed = isResumed}));
    for (const TDeadline& wait : waits_) EXPECT_GE(wait.GetEnd(), answered + 30s);
  }
}

TEST_P(SessionResumption, LetsAServerChangeTheCertificateThatItsOwnersExpect) {
  TBytes expected = TTestCertificate::RSA().GetDer();
  options_.OnServerCertificateValidation = [&](const auto& leaf, auto, auto& errors) {
    if (!std::ranges::equal(leaf->GetRawData(), expected)) throw EVlError(seCertNotTrusted);
    errors = {};
  };
  EXPECT_EQ(Connect(), TOutcome());
  // The handler sees this change and now turns down the certificate of the saved session. That may
  // cost the session but not the connection, which has to go on with a full handshake and the new
  // certificate.
  expected = TTestCertificate::EC().GetDer();
  const int version = GetParam();
  server_ = TOpenSSLServer(TTestCertificate::EC());
  server_.SetVersion(version);
  EXPECT_EQ(Connect(), TOutcome());
}

}  // namespace
}  // namespace vornask
