/*
 * Tests the controller over pairs of test sockets, without a real handshake: a fixed layer gives
 * both ends the same keys from the start. In most tests the far end is a bare record layer that
 * can send malformed or ill-timed records, and the tests check which error the reader gets, which
 * alert goes back and what can still be read or written. The last tests join two controllers and
 * use them from several threads, where reading, writing and closing overlap.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <thread>

#include "TestSocket.h"
#include "net/QXVio.h"
#include "tls/HandshakeProtocols.h"
#include "tls/SecureController.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlContentType;
using enum TVlAlertDescription;

// The suite gives the sizes and the content is fixed, so two calls with the same arguments make
// equal keys. That is what lets two ends understand each other without a handshake.
TRecordKeys MakeKeys(TVlSSLProtocol protocol, TVlSSLCipherAlgorithm cipher) {
  const TCipherSuiteParams& suite = TCipherSuites::Get(cipher);
  return {.Protocol = protocol,
          .CipherAlgorithm = cipher,
          .MacKey = TSecretBytes(suite.MacSize, 1),
          .Key = TSecretBytes(suite.KeySize, 2),
          .IV = TSecretBytes(suite.IVSize, 3)};
}
TRecordKeys Tls13Keys() {
  return MakeKeys(TVlSSLProtocol::spTls13, TVlSSLCipherAlgorithm::caAES_128_GCM_SHA256);
}

// A handshake that is over before it begins: both ends know the keys.
class TFixedLayer final : public THandshakeLayer {
 public:
  // One set of keys serves both directions. With handshaking switched off, data may flow at once,
  // and a key update has to be expected explicitly, because tests send it as the one legitimate
  // handshake message.
  TFixedLayer(TRecordLayer& recordLayer, TVlSecurityOptions& options, const TRecordKeys& keys)
      : THandshakeLayer(recordLayer, options, CreateHandshakeProtocol) {
    SessionInfo.CipherAlgorithm = keys.CipherAlgorithm;
    recordLayer.SetLocalKeys(keys);
    recordLayer.SetRemoteKeys(keys);
    SetHandshaking(false);
    Expect({TVlHandshakeType::htKeyUpdate});
  }
  void StartHandshake() override {}
  void Renegotiate() override {}

 private:
  void ProcessHandshakeMessage(THandshakeMessage&) override {}
  void AfterHandshakeMessage(TVlHandshakeType) override {}
};

// The options allow just the version and suite of the keys. `change` runs after that, so a test
// can override these too.
std::unique_ptr<TSecureController> MakeController(
    TSecureTransport transport, const TRecordKeys& keys = Tls13Keys(),
    const std::function<void(TVlSecurityOptions&)>& change = [](auto&) {}) {
  TVlSecurityOptions options;
  options.Protocols = {keys.Protocol};
  options.CipherSuites = {keys.CipherAlgorithm};
  change(options);
  // The lambda holds `keys` by reference, so the layer has to be created before this function
  // returns.
  return std::make_unique<TSecureController>(
      options, std::move(transport),
      [&](TRecordLayer& recordLayer, TVlSecurityOptions& ownOptions) {
        return std::make_unique<TFixedLayer>(recordLayer, ownOptions, keys);
      });
}
std::unique_ptr<TSecureController> MakeController(std::shared_ptr<TTestSocket> socket,
                                                  const auto&... others) {
  return MakeController(TTestSocket::MakeTransport(std::move(socket)), others...);
}

// The other end, which may send what no honest one would.
class TPeer {
 public:
  explicit TPeer(std::shared_ptr<TTestSocket> socket) : socket_(std::move(socket)) {
    // The service below works on this state and needs the suite to make new keys in UpdateKeys.
    state_.SessionInfo.CipherAlgorithm = Tls13Keys().CipherAlgorithm;
    Records.SetLocalKeys(Tls13Keys());
    Records.SetRemoteKeys(Tls13Keys());
  }
  // Flushes at once, so the text of one call never shares a record with that of the next.
  void Send(TVlContentType type, TByteView text) {
    Records.Queue(type, text);
    Records.Flush();
  }
  void UpdateKeys(TVlKeyUpdateRequest request) {
    // A key update is type 24, a length of 1 in three bytes and one byte with the request. It must
    // go out under the old keys, and the new ones are set only afterwards; the other way round the
    // receiver couldn't decrypt it.
    Send(ctHandshake, TBytes{24, 0, 0, 1, WireCode(request)});
    service_->UpdateTrafficSecret(true);
    Records.SetLocalKeys(service_->CreateCipherStates(true));
  }
  // The description of the next alert; nothing at the end of the connection.
  std::optional<TVlAlertDescription> ReceiveAlert() {
    for (;;) {
      // Records that have already arrived are used up before the socket is asked for more, as one
      // receive may bring several. Those that aren't alerts are passed over.
      while (const auto record = Records.ReadRecord()) {
        // An alert is two bytes, the level and then the description.
        if (record->Type == ctAlert) return static_cast<TVlAlertDescription>(record->Text[1]);
      }
      const std::size_t count = socket_->Receive(Records.GetSpace());
      if (count == 0) return {};
      Records.AddReceived(count);
    }
  }

 private:
  std::shared_ptr<TTestSocket> socket_;
  THandshakeState state_;
  // Refers to state_, which therefore has to be declared before it.
  const std::unique_ptr<THandshakeProtocolService> service_ =
      CreateHandshakeProtocol(TVlSSLProtocol::spTls13, state_);

 public:
  TRecordLayer Records{[this](TByteView bytes) { socket_->Send(bytes); }};
};

// Reads until the stream ends and gives the code of the error that ended it, or seSuccess if Read
// returned 0. Data on the way is dropped.
TVlErrorCode ReadError(TSecureController& controller) {
  try {
    TBytes target(100);
    while (controller.Read(target, Soon()) != 0) {
    }
  } catch (const EVlError& error) {
    return error.ErrorCode;
  }
  return TVlErrorCode::seSuccess;
}

class SecureController : public testing::Test {
 protected:
  std::pair<std::shared_ptr<TTestSocket>, std::shared_ptr<TTestSocket>> sockets_ =
      TTestSocket::MakePair();
  // Takes its socket from the pair above, so the order of these members matters.
  std::unique_ptr<TSecureController> controller_ = MakeController(sockets_.first);
  TPeer peer_{sockets_.second};
};

TEST_F(SecureController, AnswersEachFaultWithItsAlert) {
  struct {
    const char* Name;
    TVlContentType Type;
    // A handshake text is a type, a length in three bytes and the body. {24, 0xFF, 0xFF, 0xFF}
    // announces 16777215 bytes, which must be refused without waiting for them. {24, 0, 0, 1, 0,
    // 4} is a whole key update and the first byte of another message, which would straddle the
    // change of keys.
    TBytes Text;
    TVlAlertDescription Alert;
  } const cases[] = {
      {"empty handshake record", ctHandshake, {}, adDecodeError},
      {"unexpected message", ctHandshake, {2, 0, 0, 0}, adUnexpectedMessage},
      {"unknown message", ctHandshake, {77, 0, 0, 0}, adUnexpectedMessage},
      {"endless message", ctHandshake, {24, 0xFF, 0xFF, 0xFF}, adDecodeError},
      {"key update without a wish", ctHandshake, {24, 0, 0, 0}, adDecodeError},
      {"key update with two", ctHandshake, {24, 0, 0, 2, 0, 0}, adDecodeError},
      {"key update with an unknown wish", ctHandshake, {24, 0, 0, 1, 2}, adIllegalParameter},
      {"message behind a change of keys", ctHandshake, {24, 0, 0, 1, 0, 4}, adUnexpectedMessage},
      {"short alert", ctAlert, {2}, adDecodeError},
      {"two alerts in one record", ctAlert, {1, 90, 1, 90}, adDecodeError},
      {"unknown type of record", ctHeartBeat, {1}, adUnexpectedMessage},
      {"late ChangeCipherSpec", ctChangeCipherSpec, {1}, adUnexpectedMessage},
  };
  for (const auto& [name, type, text, alert] : cases) {
    // A fault ends the connection, so each case needs its own.
    const auto [own, others] = TTestSocket::MakePair();
    const auto controller = MakeController(own);
    TPeer peer(others);
    peer.Send(type, text);
    EXPECT_NE(ReadError(*controller), TVlErrorCode::seSuccess) << name;
    EXPECT_EQ(peer.ReceiveAlert(), alert) << name;
    // After the one alert there must be nothing but the end of the connection.
    EXPECT_FALSE(peer.ReceiveAlert()) << name;
    EXPECT_FALSE(controller->GetConnected()) << name;
  }
}

// RFC 8446, 5.1.
TEST_F(SecureController, TakesNoOtherRecordBetweenThePartsOfAMessage) {
  // Two of the four bytes of a message header, so the message is still open when the data record
  // comes.
  peer_.Send(ctHandshake, TBytes{24, 0});
  peer_.Send(ctApplicationData, TBytes{1});
  EXPECT_EQ(ReadError(*controller_), TVlErrorCode::seUnexpectedPacketType);
  EXPECT_EQ(peer_.ReceiveAlert(), adUnexpectedMessage);
}

TEST_F(SecureController, WritesNothingAfterItsFarewellButGoesOnReading) {
  controller_->Shutdown();
  EXPECT_THROW(controller_->Write(TBytes{1}, Soon()), EVlError);
  // The farewell closes only the controller's own direction; the peer hasn't said its own yet and
  // may go on sending.
  peer_.Send(ctApplicationData, TBytes{5});
  TBytes target(1);
  EXPECT_EQ(controller_->Read(target, Soon()), 1u);
}

// Its owner may go on with it in plain text.
TEST_F(SecureController, LeavesWhatFollowsTheFarewellInTheTransport) {
  const auto [own, others] = TTestSocket::MakePair();
  const auto controller = MakeController(
      own, Tls13Keys(), [](auto& options) { options.DisableCloseSocketOnShutdownAlert = true; });
  TBytes sent;
  // The callback replaces what it was given before, so both records have to leave in a single
  // flush; with two, the first would be lost.
  TRecordLayer records([&](TByteView bytes) { sent.assign(bytes.begin(), bytes.end()); });
  records.SetLocalKeys(Tls13Keys());
  records.Queue(ctApplicationData, TBytes{1, 2});
  records.Queue(ctAlert, TBytes{1, 0});
  records.Flush();
  // The plain text follows directly behind the farewell in the same send, so a controller that
  // simply took all it could get would swallow it.
  sent.insert(sent.end(), {'p', 'l', 'a', 'i', 'n'});
  others->Send(sent);
  EXPECT_EQ(ReadError(*controller), TVlErrorCode::seSuccess);
  // The bytes must still be in the socket itself, not in a buffer of the controller.
  ASSERT_TRUE(own->Wait(Soon()));
  TBytes rest(100);
  rest.resize(own->Receive(rest));
  EXPECT_TRUE(std::ranges::equal(rest, AsBytes("plain")));
}

TEST_F(SecureController, EndsFloodsOfRecordsWithoutData) {
  struct {
    const char* Name;
    TVlContentType Type;
    TBytes Text;
  } const cases[] = {{"empty records", ctApplicationData, {}}, {"warnings", ctAlert, {1, 90}}};
  for (const auto& [name, type, text] : cases) {
    const auto [own, others] = TTestSocket::MakePair();
    const auto controller = MakeController(own);
    TPeer peer(others);
    peer.Send(type, text);
    peer.Send(ctApplicationData, TBytes{1});
    // One such record is harmless, as the first shows by coming before real data; forty in a row
    // must exceed the limit. The data between them keeps the flood apart from the first one.
    for (int i = 0; i < 40; ++i) peer.Send(type, text);
    EXPECT_EQ(ReadError(*controller), TVlErrorCode::seUnexpectedPacketType) << name;
    EXPECT_EQ(peer.ReceiveAlert(), adUnexpectedMessage) << name;
  }
}

TEST_F(SecureController, EndsFloodsOfKeyUpdates) {
  for (const auto request :
       {TVlKeyUpdateRequest::kurUpdateNotRequested, TVlKeyUpdateRequest::kurUpdateRequested}) {
    const auto [own, others] = TTestSocket::MakePair();
    const auto controller = MakeController(own);
    TPeer peer(others);
    // These updates are well formed and the keys move along properly, so it is their number that
    // ends the connection and not a failed decryption.
    for (int i = 0; i < 40; ++i) peer.UpdateKeys(request);
    EXPECT_EQ(ReadError(*controller), TVlErrorCode::seUnexpectedPacketType);
  }
}

TEST_F(SecureController, NeverAnswersAnAlert) {
  // Level 2 is fatal, and the description 40 must turn up in the text of the error.
  peer_.Send(ctAlert, TBytes{2, 40});
  try {
    TBytes target(1);
    controller_->Read(target, Soon());
    FAIL();
  } catch (const EVlError& error) {
    EXPECT_STREQ(error.what(), "The other side has sent a failure alert: [40]");
  }
  // The connection ends without an alert in return.
  EXPECT_FALSE(peer_.ReceiveAlert());
}

TEST_F(SecureController, TellsAFarewellFromACutConnection) {
  TBytes target(10);
  peer_.Send(ctApplicationData, TBytes{1, 2, 3});
  peer_.Send(ctAlert, TBytes{1, 0});
  // Read gives what there is and doesn't wait to fill the target: 3 bytes of 10, then 0 for the
  // farewell, which the controller answers with its own.
  EXPECT_EQ(controller_->Read(target, Soon()), 3u);
  EXPECT_EQ(controller_->Read(target, Soon()), 0u);
  EXPECT_EQ(peer_.ReceiveAlert(), adCloseNotify);

  const auto [own, others] = TTestSocket::MakePair();
  const auto controller = MakeController(own);
  TPeer(others).Send(ctApplicationData, TBytes{1, 2, 3});
  // The socket ends without a farewell, so the data may have been cut short. The reader gets the 3
  // bytes, then the error once, and after that 0; writing keeps failing.
  others->Shutdown();
  EXPECT_EQ(controller->Read(target, Soon()), 3u);
  EXPECT_EQ(ReadError(*controller), TVlErrorCode::seConnectionClosed);
  EXPECT_EQ(controller->Read(target, Soon()), 0u);
  EXPECT_THROW(controller->Write(target, Soon()), EVlError);
}

TEST_F(SecureController, ThrowsAnErrorOnceAfterTheLastData) {
  for (const bool isAsync : {false, true}) {
    const auto [own, others] = TTestSocket::MakePair();
    const auto controller = MakeController(own);
    TPeer peer(others);
    peer.Send(ctApplicationData, TBytes{1});
    peer.Send(ctAlert, TBytes{2, 40});
    // In the asynchronous case both records are taken in before the first Read. The controller
    // then knows of the alert while data is still unread, and has to hold the error back until
    // that data is gone.
    while (isAsync && controller->ProcessReceived()) {
    }
    TBytes target(1);
    EXPECT_EQ(controller->Read(target, Soon()), 1u);
    // The error is thrown by one read only; the next sees an ordinary end.
    EXPECT_EQ(ReadError(*controller), TVlErrorCode::seFailureAlert);
    EXPECT_EQ(ReadError(*controller), TVlErrorCode::seSuccess);
  }
}

TEST_F(SecureController, TellsAReaderWhatAWriterRanInto) {
  constexpr std::size_t kSize = 100'000;  // several reads
  for (const bool hasFarewell : {false, true}) {
    const auto [own, others] = TTestSocket::MakePair();
    const auto controller = MakeController(own);
    TPeer peer(others);
    peer.Send(ctApplicationData, TBytes(kSize));
    if (hasFarewell) peer.Send(ctAlert, TBytes{1, 0});
    others->Shutdown();
    TBytes target(kSize);
    // The other end is gone, so both writes fail. That must cost the reader nothing: the data sent
    // earlier is still there in full, and the reader then learns how the stream really ended, by a
    // farewell or by a cut.
    for (int i = 0; i < 2; ++i) EXPECT_THROW(controller->Write(target, Soon()), EVlError);
    EXPECT_EQ(controller->Read(target, Soon()), kSize);
    EXPECT_EQ(ReadError(*controller),
              hasFarewell ? TVlErrorCode::seSuccess : TVlErrorCode::seConnectionClosed);
    EXPECT_EQ(controller->Read(target, Soon()), 0u);
  }
}

TEST_F(SecureController, WaitsNoLongerThanItMay) {
  TBytes target(1);
  // A deadline that has already passed only looks and doesn't wait.
  EXPECT_FALSE(controller_->WaitForData(TDeadline::After(0ms)));
  // A time-out must leave the session usable, as the reads below show.
  EXPECT_THROW(controller_->Read(target, TDeadline::After(5ms)), SocketException);
  peer_.Send(ctApplicationData, TBytes{7});
  EXPECT_TRUE(controller_->WaitForData(Soon()));
  // WaitForData has decrypted the record but left its one byte for Read.
  EXPECT_EQ(controller_->GetAvailable(), 1u);
  EXPECT_EQ(controller_->Read(target, Soon()), 1u);
}

TEST_F(SecureController, AsksATransportWithoutTimeOnlyOnceForLastWords) {
  int waits = 0;
  TSecureTransport transport = TTestSocket::MakeTransport(sockets_.first);
  transport.Send = [](TByteView) { throw SocketException("time-out"); };
  // Counts the calls and always answers no, since waits is at least 1 after the increment. When
  // sending fails the controller looks once for a last word of the peer, and the caller must still
  // get the original time-out.
  transport.WaitForData = [&](const TDeadline&) { return ++waits == 0; };
  EXPECT_THROW(MakeController(transport)->Write(TBytes{1}, Soon()), SocketException);
  EXPECT_EQ(waits, 1);
}

TEST_F(SecureController, AnswersAKeyUpdateAndGoesOn) {
  peer_.UpdateKeys(TVlKeyUpdateRequest::kurUpdateRequested);
  peer_.Send(ctApplicationData, TBytes{5});
  TBytes target(1);
  EXPECT_EQ(controller_->Read(target, Soon()), 1u);

  // The peer reads its socket only after this write, so the answer has been sent by then, ahead of
  // the data.
  controller_->Write(target, Soon());
  const std::size_t count = sockets_.second->Receive(peer_.Records.GetSpace());
  peer_.Records.AddReceived(count);
  const auto answer = peer_.Records.ReadRecord();
  ASSERT_TRUE(answer);
  // The last byte is 0: the answer asks for no update in return, or the two ends would go on
  // answering each other forever. It still comes under the old keys, so the peer can read it
  // without changing its own.
  EXPECT_EQ(TBytes(answer->Text.begin(), answer->Text.end()), (TBytes{24, 0, 0, 1, 0}));
}

// RFC 5246, F.3 and the attack on TLS 1.0 that came later: an empty record comes first.
TEST_F(SecureController, HidesTheKnownIVOfTls10) {
  const auto [own, others] = TTestSocket::MakePair();
  const TRecordKeys keys =
      MakeKeys(TVlSSLProtocol::spTls1, TVlSSLCipherAlgorithm::caRSA_AES_128_CBC_SHA);
  // The controller is gone after this line, but what it wrote waits in the other socket.
  MakeController(own, keys)->Write(TBytes{1}, Soon());
  TRecordLayer records([](TByteView) {});
  records.SetRemoteKeys(keys);
  // A single receive has to bring both records, the empty one and the one with the byte.
  records.AddReceived(others->Receive(records.GetSpace()));
  EXPECT_EQ(records.ReadRecord()->Text.size(), 0u);
  EXPECT_EQ(records.ReadRecord()->Text.size(), 1u);
}

// Two controllers that talk to each other.
class TConnection {
 public:
  TConnection() {
    const auto [a, b] = TTestSocket::MakePair();
    Left = MakeController(a);
    Right = MakeController(b);
  }
  std::unique_ptr<TSecureController> Left, Right;
};

TEST(SecureControllerThreads, KeepsTheDataOfEachWriteTogether) {
  constexpr int kWriters = 4, kWrites = 30;
  constexpr std::size_t kSize = 40000;
  TConnection connection;
  std::vector<std::thread> writers;
  for (int i = 0; i < kWriters; ++i) {
    writers.emplace_back([&, i] {
      // Each writer fills its blocks with its own number, so a mixture shows. A block is larger
      // than the 16384 bytes a record may carry and needs at least three of them, which gives the
      // other writers room to get in between.
      const TBytes data(kSize, static_cast<std::uint8_t>(i));
      for (int n = 0; n < kWrites; ++n) {
        connection.Left->Write(data, Soon());
        // In the rounds 0, 10 and 20.
        if (n % 10 == 0) connection.Left->Renegotiate();  // new keys meanwhile
      }
    });
  }
  // 4 writers with 30 writes of 40000 bytes: 4800000 bytes.
  TBytes received(kWriters * kWrites * kSize);
  for (std::size_t end = 0; end < received.size();)
    end += connection.Right->Read(std::span(received).subspan(end), Soon());
  // Joined only after all is read, because writers wait when the sockets are full.
  for (std::thread& writer : writers) writer.join();
  for (std::size_t begin = 0; begin < received.size(); begin += kSize) {
    const auto block = std::span(received).subspan(begin, kSize);
    // The order of the blocks is open, but each must consist of a single value.
    ASSERT_EQ(std::ranges::count(block, block[0]), static_cast<std::ptrdiff_t>(kSize));
  }
}

// More than the sockets hold: each side must go on reading while its writer waits for the other.
TEST(SecureControllerThreads, SendsMuchInBothDirectionsAtOnce) {
  TConnection connection;
  // 4 MiB, filled below with 0 to 255 over and over, as the counter wraps in its one byte.
  TBytes data(4 << 20);
  std::iota(data.begin(), data.end(), std::uint8_t{0});
  const auto exchange = [&](TSecureController& controller) {
    // Writing needs its own thread: if both sides wrote first and read later, each would wait for
    // the other to make room.
    std::thread writer([&] {
      controller.Renegotiate();
      controller.Write(data, Soon());
    });
    TBytes received(data.size());
    for (std::size_t end = 0; end < received.size();) {
      const std::size_t count = controller.Read(std::span(received).subspan(end), Soon());
      // An early end must fail the comparison below, not keep the loop running forever.
      if (count == 0) break;
      end += count;
    }
    writer.join();
    EXPECT_TRUE(received == data);
  };
  std::thread left([&] { exchange(*connection.Left); });
  exchange(*connection.Right);
  left.join();
}

TEST(SecureControllerThreads, LetsBothSidesCloseAtOnce) {
  // Who closes first is left to chance, so many rounds are needed to meet the different orders.
  for (int i = 0; i < 100; ++i) {
    TConnection connection;
    const auto leave = [](TSecureController& controller) {
      try {
        controller.Shutdown();
        EXPECT_EQ(ReadError(controller), TVlErrorCode::seSuccess);
      } catch (const std::exception&) {  // the other side was faster
      }
      controller.Close();
    };
    std::thread left([&] { leave(*connection.Left); });
    // A second reader on the right side, at work while that side says farewell, reads and closes.
    std::thread reader([&] { ReadError(*connection.Right); });
    leave(*connection.Right);
    left.join();
    reader.join();
  }
}

TEST(SecureControllerThreads, EndsAReaderThatWaitsWhenTheSessionIsClosed) {
  TConnection connection;
  std::thread reader([&] {
    TBytes target(1);
    // Without a deadline only Close can end this wait, and the reader gets a plain end, not an
    // error.
    EXPECT_EQ(connection.Left->Read(target, TDeadline::Never()), 0u);
  });
  // Gives the reader time to get into its wait before the session is closed.
  std::this_thread::sleep_for(5ms);
  connection.Left->Close();
  reader.join();
}

TEST(SecureControllerThreads, EndsAWriterThatIsStuckWhenThePeerLeaves) {
  TConnection connection;
  std::thread writer([&] {
    const TBytes data(1 << 20);
    // Nobody reads on the right, so the sockets fill up and Write waits without a deadline. The
    // loop has no other way out than an exception.
    EXPECT_ANY_THROW(for (;;) connection.Left->Write(data, TDeadline::Never()));
  });
  std::this_thread::sleep_for(20ms);
  connection.Right->Shutdown();
  // It is this read that meets the peer's farewell, and that must also release the writer;
  // otherwise the join below would never return.
  EXPECT_EQ(ReadError(*connection.Left), TVlErrorCode::seSuccess);
  writer.join();
}

}  // namespace
}  // namespace vornask
