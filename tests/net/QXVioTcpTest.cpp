#include <gtest/gtest.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <future>
#include <vector>

#include "LocalPeers.h"
#include "foundation/OperationExceptions.h"
#include "net/QXVioTcp.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

std::unique_ptr<TQXVioTcp> Connected(int port) {
  auto vio = std::make_unique<TQXVioTcp>("127.0.0.1", port, TIPVersion::ivIPv4);
  vio->Connect(TDeadline::After(10s));
  return vio;
}

// Accepts nothing, and so many wait already that it doesn't answer to further ones.
class TSilentServer {
 public:
  TSilentServer() : listener_("127.0.0.1", 0, TIPVersion::ivIPv4) {
    listener_.Bind();
    listener_.Listen(0);
    waiting_ = Connected(GetPort());
  }
  int GetPort() const { return listener_.GetLocalPort(); }

 private:
  TQXVioTcp listener_;
  std::unique_ptr<TQXVioTcp> waiting_;
};

TEST(QXVioTcp, ConnectsToWhicheverAddressOfANameAnswers) {
  TEchoServer server;  // on 127.0.0.1 only
  TQXVioTcp vio("localhost", server.GetPort(), TIPVersion::ivIPBoth);
  vio.SetBindAddress("127.0.0.2");
  vio.Connect(TDeadline::After(10s));
  Send(vio, "hello");
  EXPECT_EQ(Receive(vio, 5), "hello");
  EXPECT_EQ(vio.GetRemoteAddress(), "127.0.0.1");
  EXPECT_EQ(vio.GetRemotePort(), server.GetPort());
  EXPECT_EQ(vio.GetLocalAddress(), "127.0.0.2");
  EXPECT_EQ(MessageOf<SocketException>([&] { vio.SetPort(1); }),
            "Cannot change port for the active connection");
}

TEST(QXVioTcp, ASilentAddressDoesntKeepTheNextOneWaiting) {
  const TSilentServer silent;
  const TEchoServer server;
  std::vector<TSocketAddress> addresses;
  for (const int port : {silent.GetPort(), server.GetPort()})
    addresses.push_back(
        THostLookup("127.0.0.1", port, TIPVersion::ivIPv4).Wait(TDeadline::Never()).front());
  TAddressRace race([](const auto& address) { return TSocket::Open(address.Storage.ss_family); });
  const long descriptors = CountDescriptors();
  const auto start = TDeadline::TClock::now();
  const auto socket = race.Run(addresses, TDeadline::After(20s));
  EXPECT_LT(TDeadline::TClock::now() - start, 5s);
  std::uint8_t answer = 0;
  socket->Send(AsBytes("a"), TDeadline::Never());
  EXPECT_EQ(socket->Receive({&answer, 1}, TDeadline::Never()), 1u);
  EXPECT_EQ(CountDescriptors(), descriptors + 2);  // with the server's end
  TSocketAddress peer;
  ::getpeername(socket->Descriptor(), peer.Get(), &peer.Size);
  EXPECT_EQ(peer.GetPort(), server.GetPort());
}

TEST(QXVioTcp, SaysWhyItCantConnect) {
  int port = 0;
  {
    TQXVioTcp taken("127.0.0.1", 0, TIPVersion::ivIPv4);
    taken.Bind();
    port = taken.GetLocalPort();  // bound, but nobody listens
    TQXVioTcp vio("127.0.0.1", port, TIPVersion::ivIPv4);
    EXPECT_EQ(MessageOf<SocketException>([&] { vio.Connect(TDeadline::Never()); }),
              "Error on opening the connection:\r\nConnection refused.\r\n"
              "Socket Error Code: 111($6F)");
    EXPECT_FALSE(vio.GetConnected());
  }
  TQXVioTcp nowhere("no-such-host.invalid", port, TIPVersion::ivIPBoth);
  EXPECT_THROW(nowhere.Connect(TDeadline::After(10s)), SocketException);
}

TEST(QXVioTcp, ATimeOutEndsConnectingAndReading) {
  TSilentServer silent;
  TQXVioTcp vio("127.0.0.1", silent.GetPort(), TIPVersion::ivIPv4);
  const long descriptors = CountDescriptors();
  EXPECT_EQ(MessageOf<SocketException>([&] { vio.Connect(TDeadline::After(20ms)); }),
            "Error on opening the connection:\r\nConnection timed out.\r\n"
            "Socket Error Code: 110($6E)");
  EXPECT_EQ(CountDescriptors(), descriptors);

  TEchoServer server;
  const auto reader = Connected(server.GetPort());
  EXPECT_FALSE(reader->WaitForData(TDeadline::After(1ms)));
  reader->SetTimeout(1);
  EXPECT_EQ(MessageOf<SocketException>([&] { Receive(*reader, 1); }),
            "Error on data reading from the connection:\r\nConnection timed out.\r\n"
            "Socket Error Code: 110($6E)");
  Send(*reader, "a");
  EXPECT_EQ(Receive(*reader, 1), "a");
}

TEST(QXVioTcp, CancellingEndsConnecting) {
  TSilentServer silent;
  for (const auto delay : {0ms, 10ms}) {
    TQXVioTcp vio("127.0.0.1", silent.GetPort(), TIPVersion::ivIPv4);
    TVlCancellationToken token;
    const auto canceller = std::async(std::launch::async, [&] {
      std::this_thread::sleep_for(delay);
      token.Cancel();
    });
    EXPECT_THROW(vio.Connect(TDeadline::Never(), &token), OperationCanceledException);
  }
}

TEST(QXVioTcp, CloseEndsWhateverAnotherThreadWaitsFor) {
  TSilentServer silent;
  TEchoServer server;
  TQXVioTcp connecting("127.0.0.1", silent.GetPort(), TIPVersion::ivIPv4);
  TQXVioTcp listening("127.0.0.1", 0, TIPVersion::ivIPv4);
  listening.Bind();
  listening.Listen(1);
  const auto reading = Connected(server.GetPort());
  const auto waiting = Connected(server.GetPort());
  const auto writing = Connected(server.GetPort());

  const std::pair<TQXVioTcp*, std::function<void()>> operations[] = {
      {&connecting, [&] { connecting.Connect(TDeadline::Never()); }},
      {&listening, [&] { listening.Accept(); }},
      {reading.get(), [&] { Receive(*reading, 1); }},
      {waiting.get(), [&] { waiting->WaitForData(TDeadline::Never()); }},
      {writing.get(),
       [&] {  // nobody reads the echo, so that at last nothing more fits
         for (const std::string block(100'000, 'x');;) Send(*writing, block);
       }},
  };
  for (const auto& [vio, operation] : operations) {
    std::promise<void> started;
    auto result = std::async(std::launch::async, [&] {
      started.set_value();
      operation();
    });
    started.get_future().wait();
    EXPECT_EQ(result.wait_for(50ms), std::future_status::timeout);
    vio->Close();
    ASSERT_EQ(result.wait_for(10s), std::future_status::ready);
    if (vio == waiting.get())
      result.get();  // a read will tell
    else
      EXPECT_THROW(result.get(), SocketException);
    EXPECT_FALSE(vio->GetConnected());
  }
}

TEST(QXVioTcp, ClosesOnceAndStaysClosed) {
  TEchoServer server;
  const auto vio = Connected(server.GetPort());
  int closed = 0;
  vio->OnClose = [&] {
    ++closed;
    vio->Close();
  };
  vio->Close();
  vio->Close();
  EXPECT_EQ(closed, 1);
  EXPECT_EQ(MessageOf<SocketException>([&] { Receive(*vio, 1); }), "Socket not connected");
  EXPECT_EQ(MessageOf<SocketException>([&] { Send(*vio, "a"); }),
            "Error on data writing to the connection: Invalid socket");
  EXPECT_THROW(vio->Connect(TDeadline::Never()), SocketException);
  EXPECT_EQ(vio->GetLocalAddress(), "");
}

// A connection that ends with something unread is reset, and what is under way gets lost.
TEST(QXVioTcp, WhatWasWrittenArrivesAlthoughThePeerSaidMore) {
  constexpr std::size_t kSize = 200'000;  // some of it waits until the peer reads
  const struct {
    const char* Name;
    void (*End)(TQXVio&);
    bool IsLate;  // the peer says it while we leave
  } cases[] = {{"closed", [](TQXVio& vio) { vio.Close(); }, false},
               {"disconnected", [](TQXVio& vio) { vio.Disconnect(); }, true}};
  for (const auto& [name, end, isLate] : cases) {
    std::promise<void> written;
    std::promise<std::size_t> received;
    TVlCustomTCPServer server;
    server.OnProcessConnection = [&, isLate = isLate](TQXVioTcp& vio) {
      if (!isLate) Send(vio, "more");
      written.get_future().wait();
      std::this_thread::sleep_for(20ms);
      std::size_t count = 0;
      try {
        if (isLate) Send(vio, "more");
        while (!Receive(vio, 1).empty()) ++count;
      } catch (const SocketException&) {
      }
      received.set_value(count);
    };
    server.Open({.BindAddress = "127.0.0.1"});
    const auto vio = Connected(server.GetPort());
    vio->SetSocketOption(SOL_SOCKET, SO_SNDBUF, 1 << 20);
    if (!isLate) vio->WaitForData(TDeadline::After(10s));
    vio->Write(TBytes(kSize));
    written.set_value();
    end(*vio);
    EXPECT_EQ(received.get_future().get(), kSize) << name;
  }
}

TEST(QXVioTcp, SendsAnAnswerInTwoPiecesAtOnce) {
  TVlCustomTCPServer server;
  server.OnProcessConnection = [](TQXVioTcp& vio) {
    while (!Receive(vio, 1).empty()) {
      Send(vio, "a");
      Send(vio, "b");
    }
  };
  server.Open({.BindAddress = "127.0.0.1"});
  const auto vio = Connected(server.GetPort());
  std::vector<TDeadline::TClock::duration> times;
  for (int i = 0; i < 49; ++i) {
    const auto start = TDeadline::TClock::now();
    Send(*vio, "?");
    ASSERT_EQ(Receive(*vio, 2), "ab");
    times.push_back(TDeadline::TClock::now() - start);
  }
  std::ranges::sort(times);
  EXPECT_LT(times[24], 35ms);  // most pieces would be held back, for 40 ms each
}

TEST(QXVioTcp, WritingToAPeerThatIsGoneIsAnErrorAndNoSignal) {
  TVlCustomTCPServer server;
  server.OnProcessConnection = [](TQXVioTcp&) {};
  server.Open({.BindAddress = "127.0.0.1"});
  const auto vio = Connected(server.GetPort());
  EXPECT_EQ(Receive(*vio, 1), "");
  EXPECT_THROW(while (true) Send(*vio, "a"), SocketException);
}

TEST(QXVioTcp, TriesAnotherPortWhenOneIsTaken) {
  TEchoServer server;
  TQXVioTcp listener("127.0.0.1", server.GetPort(), TIPVersion::ivIPv4);
  EXPECT_FALSE(listener.TryBind());
  EXPECT_THROW(listener.Listen(1), SocketException);
  listener.SetPort(0);
  EXPECT_TRUE(listener.TryBind());
  listener.Listen(1);
  const auto client = Connected(listener.GetLocalPort());
  EXPECT_TRUE(listener.WaitForData(TDeadline::After(10s)));
  const auto accepted = listener.Accept();
  Send(*client, "a");
  EXPECT_EQ(Receive(*accepted, 1), "a");
  EXPECT_EQ(accepted->GetRemotePort(), client->GetLocalPort());
}

TEST(QXVioTcp, OtherProgramsInheritNoneOfItsDescriptors) {
  const auto inherited = [] {
    std::unique_ptr<FILE, int (*)(FILE*)> list(::popen("ls /proc/self/fd | wc -l", "r"), ::pclose);
    int count = 0;
    EXPECT_EQ(std::fscanf(list.get(), "%d", &count), 1);
    return count;
  };
  const int before = inherited();
  TEchoServer server;
  const auto vio = Connected(server.GetPort());
  Send(*vio, "a");
  Receive(*vio, 1);  // accepted by now
  vio->SetAsyncReceive([] { return true; });
  EXPECT_EQ(inherited(), before);
}

TEST(QXVioTcp, TellsWhenThereIsSomethingToRead) {
  TEchoServer server;
  const auto vio = Connected(server.GetPort());
  std::promise<std::string> received;
  bool isFirst = true;
  std::string text;
  vio->SetAsyncReceive([&] {
    if (std::exchange(isFirst, false)) return true;  // the call at the start
    const std::string more = Receive(*vio, 1);
    text += more;
    if (more.empty()) received.set_value(text);
    return !more.empty();
  });
  Send(*vio, "abc");
  vio->ShutdownSocket(SHUT_WR);
  EXPECT_EQ(received.get_future().get(), "abc");
}

TEST(QXVioTcp, AnotherReceiverTakesThePlaceOfTheFirst) {
  TEchoServer server;
  const auto vio = Connected(server.GetPort());
  std::promise<void> replaced;
  vio->SetAsyncReceive([&] {
    vio->SetAsyncReceive(nullptr);
    vio->SetAsyncReceive([&] {
      replaced.set_value();
      return false;
    });
    return false;
  });
  replaced.get_future().get();

  std::atomic<int> calls = 0;
  vio->SetAsyncReceive([&] {
    ++calls;
    return true;
  });
  while (calls == 0) std::this_thread::yield();
  vio->SetAsyncReceive(nullptr);
  Send(*vio, "a");
  EXPECT_EQ(Receive(*vio, 1), "a");
  EXPECT_EQ(calls, 1);
}

TEST(QXVioTcp, LeavesNoThreadAndNoDescriptorBehind) {
  const long threads = CountThreads(), descriptors = CountDescriptors();
  {
    TEchoServer server;
    const auto vio = Connected(server.GetPort());
    vio->SetAsyncReceive([] { return true; });
    const auto silent = Connected(server.GetPort());
  }
  EXPECT_TRUE(HaveThreadsEnded(threads));
  EXPECT_EQ(CountDescriptors(), descriptors);
}

}  // namespace
}  // namespace vornask
