/*
 * Serves real connections on the loopback address and checks how the server hands them to threads,
 * survives errors and closes. The tests set the handler before Open. It runs on threads of the
 * server while the test body plays the clients, so the two sides meet only through the sockets,
 * through promises, or through locals that are read once the server has closed.
 */
#include <gtest/gtest.h>

#include <future>

#include "LocalPeers.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

class TCPServer : public testing::Test {
 protected:
  std::unique_ptr<TQXVioTcp> Connect() {
    auto vio = std::make_unique<TQXVioTcp>("127.0.0.1", server_.GetPort(), TIPVersion::ivIPv4);
    vio->Connect(TDeadline::After(10s));
    return vio;
  }
  TVlCustomTCPServer server_;
};

TEST_F(TCPServer, ServesSeveralAtATimeButNotMoreThanItMay) {
  server_.OnProcessConnection = [](TQXVioTcp& vio) { Send(vio, Receive(vio, 1)); };
  server_.Open({.BindAddress = "127.0.0.1", .MaxConnections = 2});
  // The third connection succeeds although two are the limit, since the system completes the
  // handshake for a listening socket. The first client keeps one place by its silence, so the
  // other two must share the second place.
  const auto first = Connect(), second = Connect(), third = Connect();
  for (const auto& vio : {&third, &second}) Send(**vio, "a");
  EXPECT_EQ(Receive(*second, 1), "a");  // while the first one still says nothing
  EXPECT_EQ(Receive(*third, 1), "a");
  EXPECT_THROW(server_.CheckInactive(), EVlError);
}

TEST_F(TCPServer, UsesAThreadAgainUntilItCloses) {
  const long threads = CountThreads();
  std::vector<std::thread::id> served;
  server_.OnProcessConnection = [&](TQXVioTcp& vio) {
    served.push_back(std::this_thread::get_id());
    Send(vio, "a");
  };
  server_.Open({.BindAddress = "127.0.0.1", .MaxConnections = 1});
  for (int i = 0; i < 20; ++i) {
    const auto vio = Connect();
    EXPECT_EQ(Receive(*vio, 2), "a");  // and the end
    // Gives the thread time to become idle, so that the next connection can have it.
    std::this_thread::sleep_for(1ms);
  }
  // The handler fills `served` without a lock, so it may be read only after this.
  server_.Close();
  EXPECT_TRUE(HaveThreadsEnded(threads));
  std::ranges::sort(served);
  // `unique` returns the leftover tail, so its distance from the start is the number of different
  // threads: ids 1, 1, 2 give 2.
  EXPECT_LT(std::ranges::unique(served).begin() - served.begin(), 10);
}

TEST_F(TCPServer, ClosesWithoutWaitingForIdleThreads) {
  server_.OnProcessConnection = [](TQXVioTcp& vio) { Send(vio, "a"); };
  const auto start = TDeadline::TClock::now();
  for (int i = 0; i < 5; ++i) {
    server_.Open({.BindAddress = "127.0.0.1"});
    EXPECT_EQ(Receive(*Connect(), 2), "a");
    std::this_thread::sleep_for(10ms);  // now its thread is idle
    server_.Close();
  }
  // Five rounds would take 5 seconds if Close waited for the idle thread.
  EXPECT_LT(TDeadline::TClock::now() - start, 3s);  // they wait for a second each
}

TEST_F(TCPServer, ClosesWithoutWaitingForClientsThatReadNothing) {
  server_.OnProcessConnection = [](TQXVioTcp& vio) {
    // Only an exception from Send ends this loop.
    for (const std::string block(100'000, 'x');;) Send(vio, block);
  };
  const auto start = TDeadline::TClock::now();
  for (int i = 0; i < 4; ++i) {
    server_.Open({.BindAddress = "127.0.0.1"});
    const auto vio = Connect();
    std::this_thread::sleep_for(50ms);  // by now nothing more fits
    server_.Close();
  }
  EXPECT_LT(TDeadline::TClock::now() - start, 10s);  // lingering takes 5 for each
}

TEST_F(TCPServer, ReportsWhatAConnectionThrowsAndGoesOn) {
  std::promise<std::string> error;
  server_.OnProcessConnection = [](TQXVioTcp& vio) {
    if (Receive(vio, 1) == "x") throw Exception("broken");
    Send(vio, "fine");
  };
  // A promise takes one value, so just one connection may fail here. The handler throws too, and
  // the server must outlive that as well.
  server_.OnError = [&](const std::exception_ptr& each) {
    error.set_value(MessageOf<Exception>([&] { std::rethrow_exception(each); }));
    throw Exception("as broken");
  };
  server_.Open({.BindAddress = "127.0.0.1"});
  Send(*Connect(), "x");
  EXPECT_EQ(error.get_future().get(), "broken");
  const auto vio = Connect();
  Send(*vio, "a");
  EXPECT_EQ(Receive(*vio, 4), "fine");
}

// But not there: it can't wait for its own thread.
TEST_F(TCPServer, ClosesFromOneOfItsConnectionsAndOpensAgain) {
  const long threads = CountThreads();
  for (int round = 0; round < 3; ++round) {
    std::promise<void> closed;
    server_.OnProcessConnection = [&](TQXVioTcp& vio) {
      // The silent client's handler must not get as far as the promise, which can be set only
      // once.
      if (Receive(vio, 1).empty()) return;
      server_.Close();
      EXPECT_THROW(server_.Open({.BindAddress = "127.0.0.1"}), EVlError);
      closed.set_value();
    };
    server_.Open({.BindAddress = "127.0.0.1"});
    const auto silent = Connect(), speaking = Connect();
    Send(*speaking, "a");
    closed.get_future().get();
    EXPECT_FALSE(server_.GetActive());
    EXPECT_THROW(Connect(), SocketException);
  }
  server_.Close();
  EXPECT_TRUE(HaveThreadsEnded(threads));
}

}  // namespace
}  // namespace vornask
