/*
 * Tests TPlainSocket over a real connection to a local server that sends back what it gets, so
 * what a test sends is also what it receives. After StartReceive the data goes to a handler;
 * without it, the test fetches the data itself through Receive. The recorders turn calls of the
 * handler into a list of events, and the tests compare that list, including its order. The socket
 * of a test refers to the connection and the recorder, which therefore have to outlive it.
 */
#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>

#include "../../net/LocalPeers.h"
#include "crypto/CipherFactory.h"
#include "foundation/VlErrors.h"
#include "pubkey/ssh/PlainSocket.h"
#include "pubkey/ssh/Ssh2Packet.h"

namespace vornask {
namespace {

// Notes what it is told, and waits for it.
class TRecorder : public TDataHandler {
 public:
  std::size_t Needed = 0;  // the answer to the next call

  // Takes all that is there and asks for Needed bytes before the next call. The wish holds once:
  // it is reset to 0, so later calls ask for nothing special.
  std::size_t ProcessData(TDataPacket& received) override {
    const auto bytes = received.GetUnread();
    Note("data " + std::string(bytes.begin(), bytes.end()));
    received.Take(bytes.size());
    return std::exchange(Needed, 0);
  }
  void OnError(const std::exception& error) override {
    Note(error.what());
    // Thrown on purpose: the socket must still call OnDisconnect when the handler itself fails.
    throw Exception("The connection has to end all the same");
  }
  void OnDisconnect() override { Note("end"); }

  void Note(std::string event) {
    const std::lock_guard guard(lock_);
    events_.push_back(std::move(event));
    changed_.notify_all();
  }
  // Returns once there are count events, or after ten seconds with those there are, so that a
  // missing event fails the comparison and doesn't hang the test. The list may hold more than
  // count.
  std::vector<std::string> WaitFor(std::size_t count) {
    std::unique_lock guard(lock_);
    changed_.wait_for(guard, std::chrono::seconds(10), [&] { return events_.size() >= count; });
    return events_;
  }

 private:
  std::mutex lock_;
  std::condition_variable changed_;
  std::vector<std::string> events_;
};

// Opens packets, and notes what they hold.
class TPacketRecorder : public TSsh2DataHandler {
 public:
  TRecorder Recorder;

  void OnPacket(TSSHDataReader payload) override { Recorder.Note(std::string(payload.ReadText())); }
  void OnError(const std::exception& error) override { Recorder.Note(error.what()); }
  void OnDisconnect() override {}
};

class PlainSocket : public testing::Test {
 protected:
  void SetUp() override { vio_.Connect(TDeadline::AfterSeconds(10)); }

  // Has to stay before vio_, which asks it for its port while the members are initialized in this
  // order.
  TEchoServer server_;
  TQXVioTcp vio_{"127.0.0.1", server_.GetPort(), TIPVersion::ivIPv4};
  TRecorder recorder_;
  using TEvents = std::vector<std::string>;
};

TEST_F(PlainSocket, CallsTheHandlerWhenItHasWhatItNeeds) {
  TPlainSocket socket(vio_, recorder_);
  socket.StartReceive();
  recorder_.Needed = 10;
  socket.Send(AsBytes("a"));
  // Only after this call has the recorder passed on its wish for 10 bytes; sent earlier, the next
  // text could arrive together with the first.
  recorder_.WaitFor(1);
  socket.Send(AsBytes("four"));
  // Gives the four bytes time to come back alone. They are fewer than 10, so the handler must not
  // be called until six more make 4 + 6 = 10.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  socket.Send(AsBytes("sixsix"));
  EXPECT_EQ(recorder_.WaitFor(2), (TEvents{"data a", "data foursixsix"}));
}

TEST_F(PlainSocket, EndsOnceWhoeverEndsIt) {
  bool isTold = false;
  vio_.OnClose = [&] { isTold = true; };
  {
    TPlainSocket socket(vio_, recorder_);
    socket.StartReceive();
    vio_.Close();
    // The connection is already closed here, and the destructor follows, yet the handler may hear
    // of the end only once.
    socket.Close();
    EXPECT_TRUE(socket.IsClosed());
  }
  EXPECT_EQ(recorder_.WaitFor(1), TEvents{"end"});
  EXPECT_TRUE(isTold);
}

TEST_F(PlainSocket, EndsWithThePeer) {
  TPlainSocket socket(vio_, recorder_);
  socket.StartReceive();
  vio_.ShutdownSocket(SHUT_WR);  // then the server hangs up
  EXPECT_EQ(recorder_.WaitFor(1), TEvents{"end"});
}

TEST_F(PlainSocket, RefusesAHandlerThatWantsTooMuch) {
  TPlainSocket socket(vio_, recorder_);
  socket.StartReceive();
  recorder_.Needed = 133121;
  socket.Send(AsBytes("a"));
  EXPECT_EQ(recorder_.WaitFor(3), (TEvents{"data a", "Packet size 133121 is invalid", "end"}));
}

TEST_F(PlainSocket, CarriesPacketsInEitherMacOrder) {
  for (const bool encryptThenMac : {false, true}) {
    SCOPED_TRACE(encryptThenMac);
    // Sender and receiver need objects of their own with equal keys: in CBC mode a cipher carries
    // its state from one packet to the next, so a shared one would get out of step.
    const auto protect = [&]() -> TSsh2Protection {
      return {CipherFactory::CreateCipher(TVlSymmetricAlgorithm::saAES128_cbc, TBytes(16, 1),
                                          TBytes(16, 2)),
              CipherFactory::CreateHMAC(TVlHashAlgorithm::haSHA1, TBytes(20, 3)), encryptThenMac};
    };
    TPacketRecorder handler;
    handler.SetCipherAndMac(protect());
    TQXVioTcp vio("127.0.0.1", server_.GetPort(), TIPVersion::ivIPv4);
    vio.Connect(TDeadline::AfterSeconds(10));
    TPlainSocket socket(vio, handler);
    socket.StartReceive();

    TSsh2Packet packet;
    packet.SetCipherAndMac(protect());
    // The long text can't be expected to arrive in one piece, and the empty one checks that a
    // packet without text is still reported.
    const TEvents texts = {"first", std::string(10'000, 'x'), "", "last"};
    for (std::size_t i = 0; i < texts.size(); ++i) {
      TSSHDataStream payload;
      payload.WriteAString(texts[i]);
      // Numbers the packets from 0, as the MAC in SSH also covers a sequence number, which the
      // receiver counts for itself.
      packet.Build(payload.GetData(), static_cast<std::uint32_t>(i));
      packet.Send(socket);  // the server sends the bytes back one by one
    }
    EXPECT_EQ(handler.Recorder.WaitFor(texts.size()), texts);
  }
}

TEST_F(PlainSocket, WaitsForAsMuchAsItIsAskedFor) {
  TPlainSocket socket(vio_, recorder_);
  socket.Send(AsBytes("abcdefgh"));
  // Nothing is taken from the buffer, so the bytes add up: 3, then 3 + 0, then 3 + 5 = 8.
  EXPECT_EQ(socket.Receive(3).GetUnread().size(), 3u);
  EXPECT_EQ(socket.Receive(0).GetUnread().size(), 3u);
  EXPECT_EQ(socket.Receive(5).GetUnread().size(), 8u);
  vio_.ShutdownSocket(SHUT_WR);
  // All eight bytes have been received, so one more can't come once the connection has ended, and
  // waiting for it must end in an error.
  EXPECT_EQ(MessageOf<EVlError>([&] { socket.Receive(1); }),
            VlErrorMessage(TVlErrorCode::seSocketClosed));
}

}  // namespace
}  // namespace vornask
