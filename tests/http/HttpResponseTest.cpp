/*
 * Feeds hand-written HTTP answers to the client over a loopback connection and checks what its
 * response object makes of them: where a body ends, which framing is refused and with which
 * exception, and what the headers report. Get() serves the tables of answers through a server that
 * answers once and then closes, so an incomplete answer meets the end of the connection instead of
 * a wait. The later tests hold the response themselves, to take over its connection, watch its
 * reads, or end them by deadline or token.
 */
#include <gtest/gtest.h>

#include <thread>

#include "HttpServer.h"
#include "foundation/OperationExceptions.h"
#include "http/VlHttp.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlRequestMethod;

std::string Get(const std::string& answer, TVlRequestMethod method = rmGET) {
  THttpServer server(answer);
  TVlHttpWebRequest request(server.GetUrl());
  request.Method = method;
  request.ReadWriteTimeout = 5;
  return request.GetResponse()->ReadAsString();
}

TEST(HttpResponse, FindsTheEndOfEachBody) {
  const struct {
    std::string Answer, Body;
    TVlRequestMethod Method = rmGET;
  } cases[] = {
      {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello", "hello"},
      {"HTTP/1.1 200 OK\r\ncontent-length: 5\r\nContent-Length: 5\r\n\r\nhello", "hello"},
      {"HTTP/1.1 200\r\nContent-Length : 5\r\n\r\nhello, more", "hello"},
      {"HTTP/1.0 200 OK\r\n\r\nuntil the end", "until the end"},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\nContent-Length: 1\r\n\r\n"
       "5;name=value\r\nhello\r\nA\r\n, 10 bytes\r\n000\r\nTrailer: x\r\n\r\n",
       "hello, 10 bytes"},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: identity\r\nTransfer-Encoding: chunked\r\n\r\n"
       "5\r\nhello\r\n0\r\n\r\n",
       "hello"},
      {"HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 103 Early Hints\r\nLink: x\r\n\r\n"
       "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok",
       "ok"},
      {"HTTP/1.1 204 No Content\r\nContent-Length: 5\r\n\r\n", ""},
      {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n", "", rmHEAD},
  };
  // Chunked framing wins over the Content-Length: 1 beside it. The size line A is hexadecimal, so
  // 5 + 10 bytes make "hello, 10 bytes", while the extension after the semicolon, the zero chunk
  // 000 and the trailer add nothing. The 204 and the answer to HEAD have no body in spite of their
  // Content-Length: 5.
  for (const auto& [answer, body, method] : cases) EXPECT_EQ(Get(answer, method), body) << answer;
}

TEST(HttpResponse, RefusesWhatIsCutShortOrWronglyFramed) {
  const std::string chunked = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n";
  // Seventeen hex digits F need 68 bits and twenty nines exceed 2^64, so neither size fits 64
  // bits. In "hello 0" the five bytes of the chunk are followed by a space where its line break
  // must come.
  for (const std::string& answer : {
           std::string("HTTP/1.1 200 OK\r\nContent-Length: 50\r\n\r\nhello"),
           std::string("HTTP/1.1 200 OK\r\nContent-Length: -5\r\n\r\nhello"),
           std::string("HTTP/1.1 200 OK\r\nContent-Length: 5x\r\n\r\nhello"),
           std::string("HTTP/1.1 200 OK\r\nContent-Length: 99999999999999999999\r\n\r\nhello"),
           std::string("HTTP/1.1 200 OK\r\nContent-Length: 5\r\nContent-Length: 6\r\n\r\nhello!"),
           std::string("HTTP/1.1 2OO OK\r\n\r\n"),
           std::string("SSH-2.0-Server\r\n\r\n"),
           std::string("HTTP/1.1 200 OK\r\nX: ") + std::string(300'000, 'x'),
           chunked + "5\r\nhel",
           chunked + "5\r\nhello 0\r\n\r\n",
           chunked + "-5\r\nhello\r\n0\r\n\r\n",
           chunked + "0x5\r\nhello\r\n0\r\n\r\n",
           chunked + "FFFFFFFFFFFFFFFFF\r\nhello",
           chunked + "\r\n\r\n",
       })
    EXPECT_THROW(Get(answer), HttpException) << answer.substr(0, 100);
  // An end inside the head counts as a lost connection, not as a malformed answer. For the empty
  // text the server sends nothing and closes.
  for (const std::string answer : {"HTTP/1.1 200 OK\r\nContent-Le", ""})
    EXPECT_THROW(Get(answer), SocketException) << answer;
  // The end of the chunks is missing: nobody knows what else there was.
  EXPECT_THROW(Get(chunked + "5\r\nhello\r\n"), SocketException);
}

TEST(HttpResponse, TellsWhatItsHeadersSay) {
  THttpServer server(std::string(
      "HTTP/1.1 200 All is well\r\nSet-Cookie: a=1; Path=/; Secure\r\nSet-Cookie: b=2\r\n"
      "Server: test\r\nContent-Type: text/plain\r\nRetry-After: Sun, 06 Nov 1994 08:49:37 GMT\r\n"
      "Last-Modified: Sun, 06 Nov 1994 12:00:00 GMT\r\nContent-Length: 0\r\n\r\n"));
  const auto response = TVlHttpWebRequest(server.GetUrl("/a")).GetResponse();
  EXPECT_EQ(response->GetStatusCode(), TVlHttpStatusCode::scOK);
  EXPECT_EQ(response->StatusDescription, "All is well");
  EXPECT_EQ(response->Cookies, (std::vector<std::string>{"a=1", "b=2"}));
  EXPECT_EQ(response->GetServer() + response->GetContentType(), "testtext/plain");
  // Cookies holds the bare name and value, while Headers still has the attributes.
  EXPECT_TRUE(response->Headers.WriteHeaders().starts_with("Set-Cookie: a=1; Path=/; Secure\r\n"));
  // The date has long passed, so no wait is left.
  EXPECT_EQ(response->RetryAfter, 0);
  // TDateTime counts days from 30 December 1899: 34644 of them lead to 6 November 1994, and noon
  // adds the half.
  EXPECT_EQ(response->GetLastModified(), TDateTime{34644.5});
  EXPECT_EQ(response->ResponseUri, server.GetUrl("/a"));
  EXPECT_EQ(MessageOf<Exception>([&] { response->GetHeaderValue("ETag"); }),
            "\"ETag\" header field is not found");
}

TEST(HttpResponse, HandsOverAnUpgradedConnection) {
  THttpServer server(
      std::string("HTTP/1.1 101 Switching Protocols\r\nUpgrade: test\r\n\r\nearly bytes"));
  TVlHttpWebRequest request(server.GetUrl());
  request.Upgrade = "test";
  const auto response = request.GetResponse();
  const auto connection = response->TakeConnection();
  EXPECT_EQ(response->MakeError().StatusCode, 101);
  response->Abort();  // which has nothing left to end
  // The first call gave the connection away, so the response has none to give again.
  EXPECT_EQ(response->TakeConnection(), nullptr);
  // These bytes were sent together with the head and may have been read along with it. The
  // connection must still report and deliver them, even when there is no time to wait.
  EXPECT_TRUE(connection->WaitForData(TDeadline::After(0ms)));
  EXPECT_EQ(Receive(*connection, 100), "early bytes");
}

TEST(HttpResponse, TellsOfEachReadThatBringsSomething) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("hello"); });
  TBytes byte(1);
  auto response = TVlHttpWebRequest(server.GetUrl()).GetResponse();
  // A flag that is set after the last byte has nothing to cancel.
  response->AfterReadData = [calls = 0](auto&, std::int64_t count, bool& cancel) mutable {
    EXPECT_EQ(count, ++calls);
    cancel = calls > 5;
  };
  for (int i = 0; i < 5; ++i) EXPECT_EQ(response->Read(byte), 1u);
  // The end of the body must not call the handler: a sixth call would expect a count of 6, which
  // five bytes cannot reach.
  EXPECT_EQ(response->Read(byte), 0u);

  response = TVlHttpWebRequest(server.GetUrl()).GetResponse();
  response->AfterReadData = [held = std::make_shared<int>(0)](auto& sender, auto, bool&) {
    // The closure owns held, so the weak pointer expires if clearing the handler destroys the
    // closure while it is still running.
    const std::weak_ptr<int> watched = held;
    sender.AfterReadData = nullptr;
    EXPECT_FALSE(watched.expired());
  };
  EXPECT_EQ(response->ReadAsString(), "hello");
}

TEST(HttpResponse, TimeLimitsAndTokensEndWhatTakesTooLong) {
  // Each byte comes in time, but they never end.
  TVlCustomTCPServer slow;
  slow.OnProcessConnection = [](TQXVioTcp& vio) {
    Send(vio, "HTTP/1.1 200 OK\r\nContent-Length: 1000000\r\n\r\n");
    // At 5 ms a byte the promised million would take 5000 seconds, and no single read waits long
    // enough to time out. The loop ends when Send throws because the client has gone.
    for (;; std::this_thread::sleep_for(5ms)) Send(vio, "x");
  };
  slow.Open({.BindAddress = "127.0.0.1"});
  TVlHttpWebRequest request(Format("http://127.0.0.1:%d/", slow.GetPort()));
  request.Deadline = TDeadline::After(100ms);
  EXPECT_THROW(request.GetResponse()->ReadAsString(), SocketException);
  TVlHttpWebRequest upload = request;  // it is never read
  upload.Method = TVlRequestMethod::rmPUT;
  // 16 MiB are more than the socket buffers take, so the sending itself blocks and the deadline
  // has to end it.
  upload.WriteBuffer(TBytes(16 << 20));
  upload.ContentLength = 16 << 20;
  upload.Deadline = TDeadline::After(100ms);
  const auto start = TDeadline::TClock::now();
  EXPECT_THROW(upload.GetResponse(), SocketException);
  EXPECT_LT(TDeadline::TClock::now() - start, 5s);

  // Without a deadline, the token is what ends the read.
  request.Deadline = TDeadline::Never();
  TVlCancellationToken token;
  const auto response = request.GetResponse(&token);
  std::thread canceller([&] {
    std::this_thread::sleep_for(50ms);
    token.Cancel();
  });
  EXPECT_THROW(response->ReadAsString(), OperationCanceledException);
  // The thread refers to the token on this stack, so it must end before the test returns.
  canceller.join();
}

}  // namespace
}  // namespace vornask
