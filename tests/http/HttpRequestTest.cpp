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
  request.Headers.Add("X-Other", "value");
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

}  // namespace
}  // namespace vornask
