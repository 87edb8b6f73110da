/*
 * Replays recorded handshakes through TTls13HandshakeProtocol and compares keys, IVs, Finished
 * messages, the resumption secret, a ticket binder and protected records with the recorded bytes.
 * The traces run once as server and once as client, with the recorded shared secret in place of a
 * key agreement. The secrets depend on a hash over the transcript so far, so messages must be
 * added and secrets derived in exactly the order of the protocol.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <map>

#include "foundation/Hex.h"
#include "tls/handshake/tls13/Tls13HandshakeProtocol.h"

namespace vornask {
namespace {

// The published traces of RFC 8448: a name and its bytes in each line.
class TTrace {
 public:
  explicit TTrace(const std::string& name) {
    std::ifstream file(TEST_DATA "/" + name);
    // A # opens a comment only as a word of its own, and the rest of its line is read into key,
    // which the next turn overwrites. A file that can't be opened gives an empty trace, and the
    // first lookup then throws from at().
    for (std::string key, hex; file >> key;) {
      if (key == "#") {
        std::getline(file, key);
      } else {
        file >> hex;
        values_[key] = HexToBytes(hex);
      }
    }
  }
  const TBytes& operator[](const std::string& name) const { return values_.at(name); }
  bool Contains(const std::string& name) const { return values_.contains(name); }

 private:
  std::map<std::string, TBytes> values_;
};

constexpr auto kSuite = TVlSSLCipherAlgorithm::caAES_128_GCM_SHA256;

TBytes ToBytes(TByteView bytes) { return {bytes.begin(), bytes.end()}; }

struct TCase {
  const char* Trace;
  bool IsServer;
};

class Tls13Trace : public testing::TestWithParam<TCase> {
 protected:
  Tls13Trace() {
    state_.IsServer = GetParam().IsServer;
    state_.SessionInfo.CipherAlgorithm = kSuite;
  }

  // Who sends a Finished writes the one of the trace, and the other takes it.
  void PassFinished(const std::string& name, bool byServer) {
    const TBytes& expected = trace_[name];
    if (byServer == state_.IsServer) {
      THandshakeMessage message(TVlHandshakeType::htFinished);
      service_.WriteFinished(message);
      EXPECT_EQ(ToBytes(message.GetBytes()), expected);
    } else {
      auto message = THandshakeMessage::TryRead(expected);
      EXPECT_NO_THROW(service_.ReadFinished(*message));
    }
    // Added only after it was written or checked, because a Finished covers the messages before it
    // and not itself.
    service_.AddToTranscript(expected);
  }

  void ExpectKeys(const std::string& name, bool ofServer) {
    // The argument is true for the keys this side sends with. For ServerHandshake that is true on
    // the server and false on the client, so both roles must arrive at the same recorded key.
    const TRecordKeys keys = service_.CreateCipherStates(ofServer == state_.IsServer);
    EXPECT_EQ(ToBytes(keys.Key), trace_[name + "Key"]) << name;
    EXPECT_EQ(ToBytes(keys.IV), trace_[name + "IV"]) << name;
  }

  const TTrace trace_{GetParam().Trace};
  // Declared before service_, which is built on it. The test sets the role and suite here and
  // later reads the resumption secret from it.
  THandshakeState state_;
  TTls13HandshakeProtocol service_{state_};
};

TEST_P(Tls13Trace, GivesTheKeysAndFinishedMessages) {
  if (trace_.Contains("HelloRetryRequest")) {
    service_.AddToTranscript(trace_["FirstClientHello"]);
    // After a retry the first ClientHello counts only as a message that holds its hash, so the
    // replacement has to happen before the HelloRetryRequest is added.
    service_.WriteMessageHash();
    service_.AddToTranscript(trace_["HelloRetryRequest"]);
  }
  service_.DeriveEarlySecret();
  service_.AddToTranscript(trace_["ClientHello"]);
  service_.AddToTranscript(trace_["ServerHello"]);
  // These secrets cover the transcript up to and including the ServerHello, so nothing later may
  // have been added yet.
  service_.DeriveHandshakeTrafficSecrets(trace_["SharedSecret"]);
  ExpectKeys("ServerHandshake", true);
  ExpectKeys("ClientHandshake", false);

  for (const char* name : {"EncryptedExtensions", "Certificate", "CertificateVerify"})
    service_.AddToTranscript(trace_[name]);
  PassFinished("ServerFinished", true);
  // The application secrets cover the transcript up to the server's Finished, the resumption
  // secret also the client's. Moving either call across PassFinished would change the hash and
  // with it the keys.
  service_.DeriveApplicationTrafficSecrets();
  PassFinished("ClientFinished", false);
  service_.DeriveResumptionMasterSecret();
  // The switch waits for both Finished messages, as these are computed from the handshake traffic
  // secrets.
  service_.UseApplicationTrafficSecret(true);
  service_.UseApplicationTrafficSecret(false);
  ExpectKeys("ServerApplication", true);
  ExpectKeys("ClientApplication", false);
  EXPECT_EQ(ToBytes(state_.SessionInfo.MasterSecret), trace_["ResumptionSecret"]);
}

INSTANTIATE_TEST_SUITE_P(All, Tls13Trace,
                         testing::Values(TCase{"simple.txt", true}, TCase{"simple.txt", false},
                                         TCase{"retry.txt", true}, TCase{"retry.txt", false}));

TEST(Tls13HandshakeProtocol, BindsATicketToTheClientHello) {
  const TTrace trace("simple.txt");
  THandshakeState state;
  state.SessionInfo.CipherAlgorithm = kSuite;
  TTls13HandshakeProtocol service(state);
  auto message = THandshakeMessage::TryRead(trace["NewSessionTicket"]);
  service.ReadNewSessionTicket(*message);
  const TVlNewSessionTicket& ticket = state.SessionInfo.Tickets.at(0);
  EXPECT_EQ(ticket.Lifetime.count(), 30);
  // The ticket's nonce and the resumption secret together give the pre-shared key behind the
  // binder, so a nonce misread from the message would show here as well.
  EXPECT_EQ(ToBytes(service.ComputeBinder(trace["ResumingClientHello"], trace["ResumptionSecret"],
                                          ticket.Nonce)),
            trace["Binder"]);
}

TEST(Tls13HandshakeProtocol, ProtectsTheRecordsOfTheTrace) {
  const TTrace trace("simple.txt");
  const auto create = [&](const std::string& name) {
    const TBytes &key = trace[name + "Key"], &iv = trace[name + "IV"];
    return TRecordProtection::Create({.Protocol = TVlSSLProtocol::spTls13,
                                      .CipherAlgorithm = kSuite,
                                      .Key = {key.begin(), key.end()},
                                      .IV = {iv.begin(), iv.end()}});
  };
  const auto protect = [](TRecordProtection& protection, TVlContentType type, TByteView text) {
    TBytes record(text.size() + MaxRecordOverhead);
    // The buffer is made for the largest overhead and then cut to the length that Protect returns.
    record.resize(protection.Protect(type, text, record));
    return record;
  };
  const auto client = create("ClientApplication");
  EXPECT_EQ(protect(*client, TVlContentType::ctApplicationData, trace["ClientData"]),
            trace["ClientDataRecord"]);
  // The sequence number goes into the nonce, so this has to be the second record of the same
  // object: the data was number 0 and the alert is number 1.
  EXPECT_EQ(protect(*client, TVlContentType::ctAlert, TBytes{1, 0}), trace["ClientAlertRecord"]);

  TBytes flight = trace["ServerFlightRecord"];
  TVlContentType type{};
  const auto text = create("ServerHandshake")->Unprotect(type, flight);
  ASSERT_TRUE(text);
  // The header of a protected record says application data; the real type stands inside the
  // encrypted text.
  EXPECT_EQ(type, TVlContentType::ctHandshake);
  // The record carries several handshake messages and the Finished is the last, so its length
  // counted from the end finds it.
  EXPECT_EQ(ToBytes(text->last(trace["ServerFinished"].size())), trace["ServerFinished"]);
}

}  // namespace
}  // namespace vornask
