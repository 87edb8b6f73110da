#include <gtest/gtest.h>

#include "HttpServer.h"
#include "http/VlHttp.h"

namespace vornask {
namespace {

TEST(HttpRequest, SendsItsHeadersInTheirOrder) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("answer"); });
  TVlHttpWebRequest request(" " + server.GetUrl("/a b/c.html;p?q=1 2#part") + "\r\n");
  request.Method = TVlRequestMethod::rmPOST;
  request.Accept = "text/html";
  request.CachePolicy = TVlRequestCacheLevel::clNoCacheNoStore;
  request.Connection = "Upgrade";
  request.ContentType = "text/plain";
  request.Cookies = {"a=1", "b=2"};
  request.Credentials.UserName = "Aladdin";
  request.Credentials.Password = "open sesame";
  request.Headers.SetText("X-Other=value");
  request.IfModifiedSince = TDateTime{34644.5};
  request.Upgrade = "h2c";
  request.UserAgent = "test";
  request.WriteBuffer(AsBytes("body"));
  request.ContentLength = 4;

  const auto response = request.GetResponse();
  EXPECT_EQ(response->ReadAsString(), "answer");
  EXPECT_EQ(server.GetRequests().at(0),
            Format("POST /a%20b/c.html;p?q=1+2 HTTP/1.1\r\n"
                   "Host: 127.0.0.1:%d\r\n"
                   "Cache-Control: no-store,no-cache\r\n"
                   "Pragma: no-cache\r\n"
                   "Authorization: Basic QWxhZGRpbjpvcGVuIHNlc2FtZQ==\r\n"
                   "Upgrade: h2c\r\n"
                   "Connection: Upgrade, keep-alive\r\n"
                   "Accept: text/html\r\n"
                   "If-Modified-Since: Sun, 06 Nov 1994 12:00:00 GMT\r\n"
                   "Cookie: a=1;b=2\r\n"
                   "Content-Type: text/plain\r\n"
                   "Content-Length: 4\r\n"
                   "X-Other: value\r\n"
                   "User-Agent: test\r\n"
                   "\r\n"
                   "body",
                   server.GetPort()));
}

TEST(HttpRequest, ReachesAddressesOfBothKinds) {
  if (!TQXVioTcp("::1", 0, TIPVersion::ivIPBoth).TryBind()) GTEST_SKIP() << "there is no IPv6";
  THttpServer server([](const std::string&) { return THttpServer::Ok("here"); }, "::1");
  const TVlHttpWebRequest request(server.GetUrl("/", "[::1]"));
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "here");
}

TEST(HttpRequest, CopiesShareABodyUntilOneWrites) {
  TVlHttpWebRequest request("http://127.0.0.1/");
  request.WriteBuffer(AsBytes("body"));
  TVlHttpWebRequest copy = request;
  EXPECT_EQ(copy.GetBodyBytes().data(), request.GetBodyBytes().data());
  copy.WriteBuffer(AsBytes(" and more"));
  request.WriteBuffer(AsBytes("!"));
  EXPECT_EQ(AsText(copy.GetBodyBytes()), "body and more");
  EXPECT_EQ(AsText(request.GetBodyBytes()), "body!");
}

TEST(HttpRequest, SendsChunksAndCanRepeatThem) {
  THttpServer server([isFirst = true](const std::string&) mutable {
    return std::exchange(isFirst, false)
               ? "HTTP/1.1 307 Again\r\nLocation: /b\r\nContent-Length: 0\r\n\r\n"
               : THttpServer::Ok("");
  });
  TMemoryStream stream({'-', 'h', 'e', 'l', 'l', 'o', '!'});
  stream.Seek(1, TSeekOrigin::soBeginning);
  TVlHttpWebRequest request(server.GetUrl());
  request.Method = TVlRequestMethod::rmPUT;
  request.SendChunked = true;
  request.RequestStream = &stream;
  request.SendBlockSize = 5;
  request.GetResponse();
  for (const std::string& sent : server.GetRequests())
    EXPECT_TRUE(sent.ends_with("\r\n\r\n5\r\nhello\r\n1\r\n!\r\n0\r\n\r\n")) << sent;
  EXPECT_EQ(server.GetRequests().size(), 2u);
}

TEST(HttpRequest, AsksForAllChunksEachTimeThatItIsSent) {
  THttpServer server([](const std::string&) { return THttpServer::Ok(""); });
  TVlHttpWebRequest request(server.GetUrl());
  request.Method = TVlRequestMethod::rmPUT;
  request.SendChunked = true;
  request.OnGetNextChunkData = [isSent = false](TVlHttpWebRequest&) mutable {
    return AsBytes(std::exchange(isSent, true) ? "" : "hello");
  };
  for (int i = 0; i < 2; ++i) {
    request.GetResponse();
    EXPECT_TRUE(server.GetRequests().back().ends_with("\r\n\r\n5\r\nhello\r\n0\r\n\r\n"));
  }
}

TEST(HttpRequest, RefusesWhatNoServerWouldUnderstand) {
  const auto messageOf = [](const std::function<void(TVlHttpWebRequest&)>& prepare) {
    TVlHttpWebRequest request("http://127.0.0.1:1/");
    return MessageOf<Exception>([&] {
      prepare(request);
      request.GetResponse();
    });
  };
  EXPECT_EQ(messageOf([](auto& request) { request.ContentLength = 0; }),
            "Cannot send a content-body with the GET verb-type");
  EXPECT_EQ(messageOf([](auto& request) { request.Method = TVlRequestMethod::rmPOST; }),
            "ContentLength must be set for POST or PUT requests");
  EXPECT_EQ(messageOf([](auto& request) {
              request.Method = TVlRequestMethod::rmPOST;
              request.ContentLength = 1;
            }),
            "You must write ContentLength bytes to the request buffer before calling GetResponse");
  for (const auto method : {TVlRequestMethod::rmPATCH, TVlRequestMethod::rmDELETE})
    EXPECT_NE(messageOf([&](auto& request) {
                request.Method = method;
                request.WriteBuffer(AsBytes("body"));
              }),
              "")
        << GetMethodToken(method);
  EXPECT_EQ(messageOf([](auto& request) { request.Headers.Add("HOST", "other"); }),
            "The 'HOST' header must be modified using the appropriate property or method");
  EXPECT_EQ(messageOf([](auto& request) { request.RequestUri = "http://127.0.0.1:70000/"; }),
            "\"70000\" is not a valid port");
}

TEST(HttpRequest, NothingFromOutsideCanAddALine) {
  THttpServer server([](const std::string&) { return THttpServer::Ok(""); });
  for (const std::string& text :
       {std::string("a\r\nX: y"), std::string("a\nX: y"), std::string("a\0b", 3)}) {
    TVlHttpWebRequest path(server.GetUrl("/" + text)), value(server.GetUrl()),
        name(server.GetUrl());
    value.Referer = text;
    name.Headers.Add(text, "");
    for (const TVlHttpWebRequest* request : {&path, &value, &name})
      EXPECT_THROW(request->GetResponse(), HttpException);
  }
  EXPECT_TRUE(server.GetRequests().empty());
}

}  // namespace
}  // namespace vornask
