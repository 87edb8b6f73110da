/*
 * Sends real HTTP requests to small servers inside the test process and judges reuse by how many
 * connections those servers saw. Most tests build a request, drop or read its response, which is
 * what hands the connection back, and then compare the count. The last two work on a pool of their
 * own, where Take and Put must balance. The other pools hang on one shared manager, so the fixture
 * empties it after each test.
 */
#include <gtest/gtest.h>

#include <thread>

#include "HttpServer.h"
#include "foundation/OperationExceptions.h"
#include "http/VlConnectionPool.h"
#include "http/VlHttp.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

class VlConnectionPool : public testing::Test {
 protected:
  // Connections left in the shared manager could otherwise be found by a later test and change its
  // counts.
  void TearDown() override { TVlConnectionPoolManager::Instance().Clear(); }

  // The group name is part of what tells pools apart, so requests made here for one address can
  // share connections.
  static TVlHttpWebRequest MakeRequest(const std::string& url) {
    TVlHttpWebRequest request(url);
    request.ConnectionGroupName = "test";
    return request;
  }
};

// Answers with what follows the slash, in one of the ways that leave a connection reusable.
std::string Repeat(const std::string& request) {
  // In "GET /123 HTTP/1.1" the path text starts at 5 and the next blank is at 8, which gives
  // "123". This holds for GET alone, and the text must not be empty because its last character is
  // read next.
  const std::string text = request.substr(5, request.find(' ', 5) - 5);
  if (text.back() % 2 == 0) return THttpServer::Ok(text);
  // HTTP reads the chunk size as hexadecimal, but it is printed in decimal here. Both agree below
  // 10, and these texts have at most three digits.
  return Format("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n%d\r\n%s\r\n0\r\n\r\n",
                text.size(), text);
}

TEST_F(VlConnectionPool, ManyThreadsEachGetTheirOwnAnswers) {
  constexpr int kThreads = 16, kRequests = 10'000;
  THttpServer server(Repeat);
  std::atomic<int> wrong = 0;
  std::vector<std::thread> threads;
  // The index is copied, since the loop changes it while the threads run.
  for (int i = 0; i < kThreads; ++i)
    threads.emplace_back([&, i] {
      // Thread 3 takes 3, 19, 35 and so on, so the threads share out the numbers without overlap.
      for (int j = i; j < kRequests; j += kThreads) {
        const std::string text = Format("%d", j % 1000);
        const auto response = MakeRequest(server.GetUrl("/" + text)).GetResponse();
        // Some only look at the head, and the next owner must not see the rest.
        if (j % 7 != 0 && response->ReadAsString() != text) ++wrong;
      }
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
  // A thread drops each response before its next request and so needs one connection at a time.
  // More than 16 would mean that returned ones were passed over.
  EXPECT_LE(server.GetConnectionCount(), kThreads);
}

TEST_F(VlConnectionPool, OnlyConnectionsWithoutARestAreUsedAgain) {
  const struct {
    std::string Answer;
    // What the server has seen after two requests: 1 if the second used the first connection
    // again, 2 if it had to open another.
    int Connections;
  } cases[] = {
      {THttpServer::Ok("body"), 1},
      {THttpServer::Ok("body", "Connection: Keep-Alive\r\nConnection: close\r\n"), 2},
      {THttpServer::Ok("body") + "HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\nforged", 2},
      {"HTTP/1.0 200 OK\r\nContent-Length: 4\r\n\r\nbody", 2},
      {THttpServer::Ok(std::string(1'000'000, 'x')), 2},
  };
  // In turn: a short rest is read off; "close" wins over "Keep-Alive"; bytes behind the body would
  // pass for the next answer; HTTP/1.0 does not keep connections unless told to; a million unread
  // bytes cost more than a new connection.
  for (const auto& [answer, connections] : cases) {
    THttpServer server([&](const std::string&) { return answer; });
    for (int i = 0; i < 2; ++i) MakeRequest(server.GetUrl()).GetResponse();
    EXPECT_EQ(server.GetConnectionCount(), connections) << answer.substr(0, 100);
  }
}

TEST_F(VlConnectionPool, NobodyWaitsForTheRestOfABodyWithoutLength) {
  THttpServer server([](const std::string&) { return "HTTP/1.1 200 OK\r\n\r\nbody"; });
  const auto start = std::chrono::steady_clock::now();
  // Such a body ends only when the connection does. Waiting even half a second for each of the
  // eight would take 4 seconds and miss the limit.
  for (int i = 0; i < 8; ++i) MakeRequest(server.GetUrl()).GetResponse();
  EXPECT_LT(std::chrono::steady_clock::now() - start, 3s);
}

TEST_F(VlConnectionPool, WhatDiffersGetsAConnectionOfItsOwn) {
  THttpServer server([](const std::string&) { return THttpServer::Ok(""); });
  // Returns the running total, so each expectation below builds on the ones before it and their
  // order matters.
  const auto get = [&](const std::function<void(TVlHttpWebRequest&)>& change) {
    auto request = MakeRequest(server.GetUrl("/", "localhost"));
    change(request);
    request.GetResponse();
    return server.GetConnectionCount();
  };
  const auto useProxy = [&](const std::string& password) {
    return [&, password](TVlHttpWebRequest& request) {
      // The same server plays the proxy, so connections to it land in the same count.
      request.Proxy = {.Address = "127.0.0.1", .Port = server.GetPort()};
      request.Proxy.Credentials = {.Password = password, .UserName = "u"};
    };
  };
  EXPECT_EQ(get([](auto&) {}), 1);
  EXPECT_EQ(get([](auto&) {}), 1);
  EXPECT_EQ(get([](auto& request) { request.ConnectionGroupName = "other"; }), 2);
  EXPECT_EQ(get([](auto& request) { request.KeepAlive = false; }), 3);
  EXPECT_EQ(get(useProxy("secret")), 4);
  // Passwords that differ only in case must not share a connection. The next line then finds the
  // first one again, and the total stays at 5.
  EXPECT_EQ(get(useProxy("SECRET")), 5);
  EXPECT_EQ(get(useProxy("secret")), 5);
}

TEST_F(VlConnectionPool, TakesANewConnectionWhenTheServerClosedTheOldOne) {
  // It says keep-alive and closes after each answer.
  THttpServer server([isOpen = false](const std::string&) mutable {
    // Flips before it answers, so odd requests get "ok" and even ones get nothing.
    isOpen = !isOpen;
    return isOpen ? THttpServer::Ok("ok") : std::string();
  });
  auto request = MakeRequest(server.GetUrl());
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "ok");
  // The connection breaks under the second request, which may be sent again.
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "ok");
  // A POST may have taken effect before the connection broke, so it is not sent twice and the
  // error reaches the caller.
  request.Method = TVlRequestMethod::rmPOST;
  request.ContentLength = 0;
  EXPECT_THROW(request.GetResponse(), SocketException);
  // The first GET, the second GET that broke, its repetition, and the POST.
  EXPECT_EQ(server.GetRequests().size(), 4u);
}

TEST_F(VlConnectionPool, TriesAgainWhenANewConnectionIsClosedWithoutAnAnswer) {
  using enum TVlRequestMethod;
  std::atomic<int> connections = 0;
  std::atomic<bool> closes = true;
  TVlCustomTCPServer server;
  server.OnProcessConnection = [&](TQXVioTcp& vio) {
    ++connections;
    // Either returns after the first byte or asks for more than the request holds, which leaves
    // the client without an answer.
    Receive(vio, closes ? 1 : 10'000);
  };
  server.Open({.BindAddress = "127.0.0.1"});
  const auto count = [&](const std::string& scheme, TVlRequestMethod method) {
    TVlHttpWebRequest request = MakeRequest(Format("%s://127.0.0.1:%d/", scheme, server.GetPort()));
    request.Method = method;
    if (method == rmPOST) request.ContentLength = 0;
    // Long while the server closes, so that the close ends the request and not the timeout; short
    // when the server stays silent.
    request.ReadWriteTimeout = closes ? 60 : 1;
    request.MaximumAutomaticReconnections = 1;
    EXPECT_THROW(request.GetResponse(), Exception);
    // Resets the counter, so each expectation stands alone.
    return connections.exchange(0);
  };
  EXPECT_EQ(count("http", rmGET), 2);
  EXPECT_EQ(count("https", rmGET), 1);  // which is how some refuse the handshake
  EXPECT_EQ(count("http", rmPOST), 1);
  closes = false;  // it takes long, and may still be at work
  EXPECT_EQ(count("http", rmGET), 1);
}

TEST_F(VlConnectionPool, RepeatsNothingThatAServerMayStillBeAt) {
  std::atomic<bool> isSlow = false;
  THttpServer server(
      [&](const std::string&) { return isSlow ? "HTTP/1.1 " : THttpServer::Ok("body"); });
  TVlHttpWebRequest request = MakeRequest(server.GetUrl());
  { const auto first = request.GetResponse(), second = request.GetResponse(); }
  isSlow = true;  // on both connections, which are kept now
  request.ReadWriteTimeout = 1;
  EXPECT_THROW(request.GetResponse(), SocketException);
  EXPECT_EQ(server.GetConnectionCount(), 2);
  // Two quick requests and the slow one. A repetition on the other kept connection would make it
  // 4.
  EXPECT_EQ(server.GetRequests().size(), 3u);
}

TEST_F(VlConnectionPool, ForgetsTheHostsUnusedLongest) {
  THttpServer server([](const std::string&) { return THttpServer::Ok(""); });
  TVlHttpWebRequest request(server.GetUrl());
  constexpr int kCount = 150;
  for (int i = 0; i < kCount; ++i) {
    // Group 0 is used again in each round and stays recent, while the others are used in one round
    // only.
    for (const int group : {0, i}) {
      request.ConnectionGroupName = Format("group %d", group);
      request.GetResponse();
    }
  }
  EXPECT_EQ(server.GetConnectionCount(), kCount);
  request.ConnectionGroupName = "group 1";
  // Group 1 was last used in the second round, so its connection is gone by now and a new one is
  // needed.
  request.GetResponse();
  EXPECT_EQ(server.GetConnectionCount(), kCount + 1);
}

TEST_F(VlConnectionPool, KeepsNoTunnelForPlainRequests) {
  // The request line shows the way taken: CONNECT opens the tunnel, "GET / " comes through it, and
  // a plain proxy request names the whole URL. The redirect leads from the tunnel to such a plain
  // request.
  THttpServer proxy([](const std::string& request) {
    return request.starts_with("CONNECT") ? "HTTP/1.1 200 Go\r\n\r\n"
           : request.starts_with("GET / ")
               ? "HTTP/1.1 302 Moved\r\nLocation: http://a.example/\r\nContent-Length: 0\r\n\r\n"
               : THttpServer::Ok("page");
  });
  TVlHttpWebRequest request = MakeRequest("ws://a.example/");
  request.Proxy = {.Address = "127.0.0.1", .Port = proxy.GetPort()};
  request.Proxy.Credentials = {.Password = "secret", .UserName = "u"};
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "page");
  EXPECT_TRUE(proxy.GetRequests().back().find("Proxy-Authorization") != std::string::npos);
  EXPECT_EQ(proxy.GetConnectionCount(), 2);  // in the tunnel, the server would read the password
}

TEST_F(VlConnectionPool, TakesConnectionsBackWhileNoThreadCanBeMade) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("ok"); });
  auto response = MakeRequest(server.GetUrl()).GetResponse();
  // The default attributes hold for the whole process. A stack of 2 to the 50th bytes makes each
  // new thread fail until the usual ones are set again, so nothing in between may leave the test
  // early.
  pthread_attr_t usual, impossible;
  ASSERT_EQ(::pthread_getattr_default_np(&usual), 0);
  ASSERT_EQ(::pthread_getattr_default_np(&impossible), 0);
  ::pthread_attr_setstacksize(&impossible, std::size_t{1} << 50);
  ASSERT_EQ(::pthread_setattr_default_np(&impossible), 0);
  EXPECT_THROW(std::thread([] {}).join(), std::system_error);
  response.reset();
  ::pthread_setattr_default_np(&usual);
  EXPECT_EQ(MakeRequest(server.GetUrl()).GetResponse()->ReadAsString(), "ok");
  EXPECT_EQ(server.GetConnectionCount(), 1);
}

TEST_F(VlConnectionPool, LendsSoManyAtATime) {
  TVlConnectionPool pool({.HostName = "127.0.0.1", .MaxPoolSize = 1});
  // The place stays taken until Put, even though the result is dropped here.
  pool.Take(TDeadline::Never(), nullptr);
  EXPECT_EQ(MessageOf<Exception>([&] { pool.Take(TDeadline::After(1ms), nullptr); }),
            "Maximum connections reached in pool");
  TVlCancellationToken token;
  std::thread canceller([&] {
    std::this_thread::sleep_for(20ms);
    token.Cancel();
  });
  EXPECT_THROW(pool.Take(TDeadline::Never(), &token), OperationCanceledException);
  canceller.join();
  std::thread returner([&] {
    std::this_thread::sleep_for(20ms);
    // An empty entry gives back the place without a connection, which is enough to wake the
    // waiting Take.
    pool.Put({});
  });
  pool.Take(TDeadline::Never(), nullptr);
  returner.join();
}

TEST_F(VlConnectionPool, DropsConnectionsThatEndedOrAreTooMany) {
  TEchoServer server;
  TVlConnectionPool pool({.HostName = "127.0.0.1"});
  constexpr int kCount = 10;
  std::vector<TQXVioTcp*> connections;
  // Takes all ten places first, because each Put below gives one back.
  for (int i = 0; i < kCount; ++i) pool.Take(TDeadline::Never(), nullptr);
  for (int i = 0; i < kCount; ++i) {
    auto vio = std::make_unique<TQXVioTcp>("127.0.0.1", server.GetPort(), TIPVersion::ivIPv4);
    vio->Connect(TDeadline::After(10s));
    // The pool owns the connection from here on; the plain pointer is good only until Validate
    // drops it.
    connections.push_back(vio.get());
    pool.Put({std::move(vio), TDeadline::TClock::now(), {}});
  }
  Send(*connections[5], "an answer that nobody asked for");
  // The echo must have arrived before Validate looks, or the connection would still seem idle.
  connections[5]->WaitForData(TDeadline::After(10s));
  pool.Validate();
  EXPECT_EQ(pool.GetIdleCount(), 9u);
  pool.Validate();
  // Two more go although nothing happened to them: the surplus shrinks step by step, from 10 to 9
  // to 7.
  EXPECT_EQ(pool.GetIdleCount(), 7u);
}

}  // namespace
}  // namespace vornask
