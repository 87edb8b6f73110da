/*
 * Checks what the client does between a request and its final response: following redirects,
 * answering the challenges of servers and proxies, repeating after a busy answer, and turning
 * refusals into exceptions. Most tests give THttpServer a function that chooses its answer by the
 * text of the request, then read GetRequests() to see what was sent at each step. Much of it is
 * about borders: cookies, credentials and proofs made for one server or proxy must not reach
 * another. Where event handlers take part, they change the request before it goes out or is
 * repeated.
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

// Extra headers are pasted in as they are, so each must bring its own line break. The location is
// not checked either, which one test uses to smuggle in a bare carriage return.
std::string Redirect(int status, const std::string& location, const std::string& headers = {}) {
  return Format("HTTP/1.1 %d Moved\r\nLocation: %s\r\n%sContent-Length: 0\r\n\r\n", status,
                location, headers);
}

// This is a plain search, so "Authorization" also finds "Proxy-Authorization". Some tests rely on
// that, others must guard against it.
bool Has(const std::string& request, const std::string& text) {
  return request.find(text) != std::string::npos;
}

TVlHttpWebRequest MakePost(const std::string& url) {
  TVlHttpWebRequest request(url);
  request.Method = rmPOST;
  request.WriteBuffer(AsBytes("body"));
  // The length must match the four bytes of the body.
  request.ContentLength = 4;
  request.Cookies = {"a=1"};
  request.Headers.Add("Authorization", "Bearer secret");
  return request;
}

TEST(RequestExecution, RedirectsWithinAnOriginKeepWhatBelongsToIt) {
  THttpServer server([](const std::string& request) {
    // The spaces around the path tie the match to the request line.
    if (Has(request, " /start "))
      return Redirect(307, "/next", "Set-Cookie: a=\"2 3\"; Path=/\r\n");
    // The relative "last" is resolved against /next and becomes /last.
    if (Has(request, " /next ")) return Redirect(303, "last");
    return THttpServer::Ok("here");
  });
  const auto response = MakePost(server.GetUrl("/start")).GetResponse();
  EXPECT_EQ(response->ReadAsString(), "here");
  EXPECT_EQ(response->ResponseUri, server.GetUrl("/last"));
  const auto requests = server.GetRequests();
  ASSERT_EQ(requests.size(), 3u);
  // A 307 repeats the method and the body, while the 303 after it turns the request into a GET
  // without either body or length.
  EXPECT_TRUE(requests[1].starts_with("POST ") && requests[1].ends_with("\r\n\r\nbody"));
  EXPECT_TRUE(requests[2].starts_with("GET ") && requests[2].ends_with("\r\n\r\n"));
  EXPECT_FALSE(Has(requests[2], "Content-Length"));
  for (const int i : {1, 2}) {
    EXPECT_TRUE(Has(requests[i], "Authorization: Bearer secret"));
    // The cookie from the redirect replaces a=1 and keeps its quotes. The line break right behind
    // it shows that the old value is not sent along.
    EXPECT_TRUE(Has(requests[i], "Cookie: a=\"2 3\"\r\n"));
  }
}

TEST(RequestExecution, SecretsStayAtHome) {
  // Another port on the same host is another origin already.
  THttpServer other([](const std::string&) { return THttpServer::Ok(""); });
  THttpServer server(
      [&](const std::string&) { return Redirect(302, other.GetUrl(), "Set-Cookie: b=2\r\n"); });
  MakePost(server.GetUrl()).GetResponse();
  TVlHttpWebRequest basic(server.GetUrl());
  basic.Credentials.UserName = basic.Credentials.Password = "secret";
  basic.Host = "virtual";
  basic.Headers.OnCheckNewStrValue = [](auto, auto) {};  // any header may be given
  basic.Headers.Add("Cookie", "c=3");
  basic.Headers.Add("Proxy-Authorization", "Basic secret");
  basic.GetResponse();
  // This search covers Proxy-Authorization as well, and the cookie b=2 that the redirect itself
  // sets.
  for (const std::string& request : other.GetRequests()) {
    EXPECT_FALSE(Has(request, "Authorization") || Has(request, "Cookie") || Has(request, "virtual"))
        << request;
  }
  // Without this count the loop would also pass if no request had arrived.
  EXPECT_EQ(other.GetRequests().size(), 2u);
}

TEST(RequestExecution, RedirectsThatLeadNowhereAreErrors) {
  // Gives the status in the exception and the number of requests sent. A pair of zeros means that
  // nothing was thrown.
  const auto statusOf = [](const std::string& answer, int limit = 50) {
    THttpServer server([&](const std::string&) { return answer; });
    TVlHttpWebRequest request(server.GetUrl("/a"));
    request.MaximumAutomaticRedirections = limit;
    try {
      request.GetResponse();
    } catch (const HttpException& error) {
      return std::pair(error.StatusCode, server.GetRequests().size());
    }
    return std::pair(0, std::size_t{0});
  };
  using TResult = std::pair<int, std::size_t>;
  EXPECT_EQ(statusOf(Redirect(302, "/b"), 0), TResult(302, 1));
  // The request for /a leads to /b, and /b names itself again: the client stops after two
  // requests, far below the limit of 50.
  EXPECT_EQ(statusOf(Redirect(302, "/b")), TResult(302, 2));  // then it leads to itself
  // A 305 names a proxy to use, and the client must not go there on a server's word.
  EXPECT_EQ(statusOf(Redirect(305, "http://127.0.0.1:1/")), TResult(305, 1));
  for (const std::string target : {"file:///etc/passwd", "ftp://127.0.0.1:1/", "javascript:a()"})
    EXPECT_EQ(statusOf(Redirect(302, target)), TResult(302, 1)) << target;
  EXPECT_EQ(statusOf("HTTP/1.1 304 Not Modified\r\n\r\n"), TResult(304, 1));
  // The part after the line break would be a header of our own next request.
  EXPECT_EQ(statusOf(Redirect(302, "/b\rX: y")), TResult(0, 1));
}

TEST(RequestExecution, FailuresCarryWhatTheServerSays) {
  // The body is 17 bytes long, so both rounds must yield the same text.
  for (const std::string length : {"Content-Length: 17\r\n", ""}) {  // without one, to the end
    THttpServer server("HTTP/1.1 400 Bad Request\r\n" + length + "\r\n{\"error\":\"wrong\"}");
    TVlHttpWebRequest request(server.GetUrl());
    try {
      request.GetResponse();
      ADD_FAILURE() << "nothing was thrown";
    } catch (const HttpException& error) {
      EXPECT_STREQ(error.what(), "Bad Request");
      EXPECT_EQ(error.GetStatusCode(), TVlHttpStatusCode::scBadRequest);
      EXPECT_EQ(error.ServerMessage, "{\"error\":\"wrong\"}");
    }
    // An allowed status makes the same answer an ordinary response. The server ends a connection
    // after its answer but gives the next one the same text, so the request can be repeated.
    request.AllowedStatusCodes = {TVlHttpStatusCode::scBadRequest};
    EXPECT_EQ(request.GetResponse()->ReadAsString(), "{\"error\":\"wrong\"}");
  }
}

TEST(RequestExecution, FailuresDoNotWaitForWordsWithoutEnd) {
  TVlCustomTCPServer server;
  server.OnProcessConnection = [](TQXVioTcp& vio) {
    Receive(vio, 1);
    Send(vio, "HTTP/1.1 400 Bad Request\r\nContent-Length: 5000\r\n\r\n");
    // The whole text would take 5000 times 50 ms, or 250 seconds. The limit of 60 below shows that
    // the client gave up on the rest and kept what it had.
    for (int i = 0; i < 5000; ++i, std::this_thread::sleep_for(50ms)) Send(vio, "x");
  };
  server.Open({.BindAddress = "127.0.0.1"});
  const auto start = TDeadline::TClock::now();
  try {
    TVlHttpWebRequest(Format("http://127.0.0.1:%d/", server.GetPort())).GetResponse();
    ADD_FAILURE() << "nothing was thrown";
  } catch (const HttpException& error) {
    EXPECT_TRUE(error.ServerMessage.starts_with("x"));
  }
  EXPECT_LT(TDeadline::TClock::now() - start, 60s);
}

TEST(RequestExecution, AnswersDigestChallengesOnceAndThenAsks) {
  THttpServer server([](const std::string& request) {
    // Any Digest proof is refused here, so the client must stop after one of them instead of
    // answering the same challenge forever.
    return Has(request, "Authorization: Basic")
               ? THttpServer::Ok("in")
               : std::string(
                     "HTTP/1.1 401 Who?\r\nContent-Length: 0\r\nWWW-Authenticate: Digest "
                     "realm=\"r\", nonce=\"n\", qop=\"auth\"\r\n\r\n");
  });
  TVlHttpWebRequest request(server.GetUrl("/a b"));
  request.Credentials = {.AuthenticationType = TVlWebAuthenticationType::watDigest,
                         .Password = "wrong",
                         .UserName = "me\"x"};
  EXPECT_THROW(request.GetResponse(), HttpException);
  auto requests = server.GetRequests();
  // One request without a proof and one with it.
  ASSERT_EQ(requests.size(), 2u);
  // The quote in the user name is escaped, the path appears as it was sent, with %20 for the
  // space, and the first use of the nonce counts as 1.
  EXPECT_TRUE(Has(requests[1],
                  "Authorization: Digest username=\"me\\\"x\", realm=\"r\", "
                  "uri=\"/a%20b\", nonce=\"n\", qop=auth, nc=00000001, cnonce=\""));

  request.OnAuthenticationNeeded = [](TVlHttpWebRequest& sent) {
    sent.Credentials = {.Password = "right", .UserName = "me"};
  };
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "in");
  // The handler's credentials name no type and go out as Basic, so nothing of the earlier Digest
  // sign-in may be left in the last request.
  EXPECT_FALSE(Has(server.GetRequests().back(), "Digest"));
  // It must see who asks.
  THttpServer other([&](const std::string&) { return Redirect(302, server.GetUrl()); });
  request.RequestUri = other.GetUrl();
  request.OnAuthenticationNeeded = [&](TVlHttpWebRequest& sent) {
    // After the redirect the handler must see the address of the server that sent the challenge,
    // not the one first asked, or it could give a password to the wrong one.
    EXPECT_EQ(sent.RequestUri, server.GetUrl());
    sent.Credentials = {.Password = "right", .UserName = "me"};
  };
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "in");
}

TEST(RequestExecution, HandlersMayClearThemselves) {
  THttpServer server([](const std::string& request) {
    return Has(request, "Authorization: Basic")
               ? THttpServer::Ok("in")
               : std::string("HTTP/1.1 401 Who?\r\nContent-Length: 0\r\n\r\n");
  });
  using TRequest = TVlHttpWebRequest;
  // Before sending, the credentials go out with the first request; when authentication is needed,
  // they answer the 401. Both ways end with "in".
  for (const auto event : {&TRequest::BeforeSendRequest, &TRequest::OnAuthenticationNeeded}) {
    TRequest request(server.GetUrl());
    request.*event = [event, held = std::make_shared<int>(0)](TRequest& sent) {
      sent.Credentials = {.Password = "p", .UserName = "u"};
      const std::weak_ptr<int> watched = held;
      const long holders = watched.use_count();
      sent.*event = nullptr;
      // Clearing the member must not release the closure that is running. If the client called the
      // member in place, a count of 1 would fall to 0 and the captures would be gone.
      EXPECT_EQ(watched.use_count(), holders);
    };
    EXPECT_EQ(request.GetResponse()->ReadAsString(), "in");
  }
}

TEST(RequestExecution, ReadsAnAnswerThatComesBeforeTheRequestIsThere) {
  const auto refuse = [](const std::string&) {
    return "HTTP/1.1 413 Too Large\r\nContent-Length: 5\r\n\r\nlimit";
  };
  THttpServer plain(refuse), secure(refuse, CurrentSecond());
  for (THttpServer* const server : {&plain, &secure}) {
    SCOPED_TRACE(server->GetUrl());
    // The server answers after the head and closes, while most of the body is still to be sent.
    server->ReadsBodies = false;
    TVlHttpWebRequest request(server->GetUrl());
    request.SSLOptions.TrustServerCertificate = true;
    request.Method = rmPUT;
    // 32 MiB do not fit into the socket buffers, so the client is still writing when the answer
    // comes and the connection ends.
    request.WriteBuffer(TBytes(32 << 20));
    request.ContentLength = 32 << 20;
    // Getting the reason phrase shows that the client read the answer after its write had failed,
    // instead of reporting the socket error. This must work over TLS as well.
    EXPECT_EQ(MessageOf<Exception>([&] { request.GetResponse(); }), "Too Large");
  }
}

TEST(RequestExecution, WaitsForABusyServerAsLongAsItAsks) {
  // The first request finds the server busy and the second does not. The 503 says that nothing was
  // done, so even a POST may be repeated after the second it asks for.
  THttpServer server([busy = 1](const std::string&) mutable {
    return busy-- > 0
               ? std::string("HTTP/1.1 503 Busy\r\nRetry-After: 1\r\nContent-Length: 0\r\n\r\n")
               : THttpServer::Ok("free");
  });
  EXPECT_EQ(MakePost(server.GetUrl()).GetResponse()->ReadAsString(), "free");

  THttpServer gateway(
      [](const std::string&) { return "HTTP/1.1 502 Bad Gateway\r\nContent-Length: 0\r\n\r\n"; });
  // What it was about may have happened.
  EXPECT_THROW(MakePost(gateway.GetUrl()).GetResponse(), HttpException);
  // A POST must not be repeated after a 502.
  EXPECT_EQ(gateway.GetRequests().size(), 1u);
  TVlCancellationToken token;
  std::thread canceller([&] {
    std::this_thread::sleep_for(50ms);
    token.Cancel();
  });
  // A GET may be repeated, so the client is waiting for its next try when the token is cancelled
  // after 50 ms. Without that wait, an HttpException would come instead.
  EXPECT_THROW(TVlHttpWebRequest(gateway.GetUrl()).GetResponse(&token), OperationCanceledException);
  canceller.join();
}

TEST(RequestExecution, SendsPlainRequestsToAProxyAndAsksItForTunnels) {
  THttpServer proxy([](const std::string& request) {
    // A refused tunnel answers with a redirect. Following it would let the proxy decide where the
    // request goes, so it has to be an error.
    return request.starts_with("CONNECT refused") ? "HTTP/1.1 302 Elsewhere\r\nLocation: "
                                                    "http://127.0.0.1/\r\nContent-Length: 0\r\n\r\n"
           : request.starts_with("CONNECT")       ? "HTTP/1.1 200 Go\r\n\r\n"
                                                  : THttpServer::Ok("page");
  });
  const auto get = [&](const std::string& url) {
    TVlHttpWebRequest request(url);
    request.Proxy = {.Address = "127.0.0.1", .Port = proxy.GetPort()};
    request.Proxy.Credentials = {.Password = "p", .UserName = "u"};
    // The resulting Connection: close belongs to the request itself and must not appear in the
    // CONNECT that opens the tunnel.
    request.KeepAlive = false;
    request.UserAgent = "test";
    return request.GetResponse()->ReadAsString();
  };
  EXPECT_EQ(get("http://example.org:81/a.html?b"), "page");
  EXPECT_EQ(get("ws://example.org/chat"), "page");
  EXPECT_THROW(get("ws://refused.example/"), HttpException);
  // The http request carries the full URL and the proxy's credentials. The ws request needs a
  // tunnel: the credentials stay in the CONNECT, and the GET inside goes without them. After the
  // refused CONNECT nothing more is sent.
  EXPECT_EQ(
      proxy.GetRequests(),
      (std::vector<std::string>{
          "GET http://example.org:81/a.html?b HTTP/1.1\r\nHost: example.org:81\r\nPort: 81\r\n"
          "Proxy-Authorization: Basic dTpw\r\nConnection: close\r\nUser-Agent: test\r\n\r\n",
          "CONNECT example.org:80 HTTP/1.1\r\nHost: example.org\r\nPort: 80\r\n"
          "Proxy-Authorization: Basic dTpw\r\nUser-Agent: test\r\n\r\n",
          "GET /chat HTTP/1.1\r\nHost: example.org\r\nPort: 80\r\nConnection: close\r\n"
          "User-Agent: test\r\n\r\n",
          "CONNECT refused.example:80 HTTP/1.1\r\nHost: refused.example\r\nPort: 80\r\n"
          "Proxy-Authorization: Basic dTpw\r\nUser-Agent: test\r\n\r\n"}));
}

TEST(RequestExecution, ProvesToAProxyThatItKnowsThePassword) {
  THttpServer proxy([](const std::string& request) {
    const bool isKnown = Has(request, "Proxy-Authorization: Digest username=\"u\"");
    // A bare path means that the request came through the tunnel, since the proxy itself is asked
    // with a full URL. This test must come first: such a request has no proof and would get a 407.
    return request.starts_with("GET /") ? THttpServer::Ok("page")  // through the tunnel
           : !isKnown ? "HTTP/1.1 407 Who?\r\nContent-Length: 0\r\nProxy-Authenticate: Digest "
                        "realm=\"r\", nonce=\"n\", qop=\"auth\"\r\n\r\n"
           : request.starts_with("CONNECT") ? "HTTP/1.1 200 Go\r\n\r\n"
                                            : THttpServer::Ok("page");
  });
  for (const std::string scheme : {"http", "ws"}) {
    TVlHttpWebRequest request(scheme + "://example.org/a");
    request.Proxy = {.Address = "127.0.0.1", .Port = proxy.GetPort()};
    request.Proxy.Credentials = {.Password = "p", .UserName = "u"};
    EXPECT_EQ(request.GetResponse()->ReadAsString(), "page");
  }
  const auto requests = proxy.GetRequests();
  // Two requests for http, the challenged one and the proven one, and three for ws: two CONNECTs
  // and the GET inside the tunnel.
  ASSERT_EQ(requests.size(), 5u);
  EXPECT_TRUE(Has(requests[1], "uri=\"http://example.org/a\""));
  // The proof covers the target of the request line, which for a CONNECT is the host and port
  // instead of a URL.
  EXPECT_TRUE(Has(requests[3], "uri=\"example.org:80\""));
  EXPECT_FALSE(Has(requests[4], "Proxy-Authorization"));
}

TEST(RequestExecution, GivesAProxysProofToNobodyElse) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("page"); });
  THttpServer proxy([&](const std::string& request) -> std::string {
    // The proxy redirects as soon as it has its proof, so the client holds a fresh one when it
    // turns to the server.
    if (Has(request, "Digest")) return Redirect(302, server.GetUrl());
    return "HTTP/1.1 407 Who?\r\nContent-Length: 0\r\nProxy-Authenticate: Digest "
           "realm=\"r\", nonce=\"n\", qop=\"auth\"\r\n\r\n";
  });
  TVlHttpWebRequest request("http://example.org/a");
  request.BeforeSendRequest = [&](TVlHttpWebRequest& sent) {
    // The redirected request goes straight to the server, without a proxy. A proof kept from the
    // step before would then be shown to the wrong side.
    if (sent.RequestUri == server.GetUrl()) return void(sent.Proxy = {});
    sent.Proxy = {.Address = "127.0.0.1", .Port = proxy.GetPort()};
    sent.Proxy.Credentials = {.Password = "p", .UserName = "u"};
  };
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "page");
  EXPECT_FALSE(Has(server.GetRequests().front(), "Proxy-Authorization"));
}

TEST(RequestExecution, GivesAProxyANewProofForEachRequest) {
  std::vector<std::string> proofs;
  THttpServer proxy([&](const std::string& request) -> std::string {
    const std::size_t at = request.find("Proxy-Authorization: Digest");
    // The proof is the whole header line up to its carriage return, and stays empty when there is
    // none.
    const std::string proof =
        at == std::string::npos ? "" : request.substr(at, request.find('\r', at) - at);
    // A proof counts once. A missing or repeated one gets a new challenge, whose nonce is the
    // number of proofs accepted so far.
    if (proof.empty() || std::ranges::count(proofs, proof) != 0)
      return Format(
          "HTTP/1.1 407 Who?\r\nContent-Length: 0\r\nProxy-Authenticate: Digest "
          "realm=\"r\", nonce=\"%d\", qop=\"auth\"\r\n\r\n",
          proofs.size());
    proofs.push_back(proof);
    // The line break in front keeps this from matching inside Proxy-Authorization, which an
    // accepted request always has. The first accepted proof thus meets the server's own 401, and
    // the repeated request needs both sign-ins, with a new proof for the proxy.
    return Has(request, "\r\nAuthorization: Digest")
               ? THttpServer::Ok("page")
               : "HTTP/1.1 401 Who?\r\nContent-Length: 0\r\nWWW-Authenticate: Digest "
                 "realm=\"s\", nonce=\"n\", qop=\"auth\"\r\n\r\n";
  });
  TVlHttpWebRequest request("http://example.org/a");
  request.Credentials = {
      .AuthenticationType = TVlWebAuthenticationType::watDigest, .Password = "p", .UserName = "u"};
  request.Proxy = {.Address = "127.0.0.1", .Port = proxy.GetPort()};
  request.Proxy.Credentials = {.Password = "p", .UserName = "u"};
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "page");
}

}  // namespace
}  // namespace vornask
