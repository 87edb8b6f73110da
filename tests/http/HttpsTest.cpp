/*
 * Runs the client over TLS against loopback servers and checks whom it trusts, when it reuses a
 * connection and when it tries again. Trusting() verifies the certificate against the server's own
 * storage and stays out of the pool; Undemanding() accepts any certificate and names a connection
 * group, which brings the pool in. The pool is shared by the whole process, so the tests that use
 * it clear it at their end, and several count the server's connections to tell reuse from a new
 * handshake. Tunnels through a proxy are played by ServeTunnel(), and the last test turns to
 * DownloadFile() over plain HTTP.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "../pki/TestAuthority.h"
#include "../tls/GatheringTransport.h"
#include "HttpServer.h"
#include "http/Download.h"
#include "http/VlConnectionPool.h"
#include "http/VlHttp.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

// The default host matches the name in the server's certificate; another one makes the check of
// the name fail. The request keeps a pointer to the server's storage, so it must not outlive the
// server.
TVlHttpWebRequest Trusting(THttpServer& server, const std::string& host = "localhost") {
  TVlHttpWebRequest request(server.GetUrl("/", host));
  request.SSLOptions.Storage = &server.GetStorage();
  request.SSLOptions.TrustStorageCertificates = true;
  return request;
}

// May use a kept connection: nothing about the server matters.
TVlHttpWebRequest Undemanding(THttpServer& server) {
  TVlHttpWebRequest request(server.GetUrl());
  request.ConnectionGroupName = "test";
  request.SSLOptions.TrustServerCertificate = true;
  return request;
}

// Until one of both sides ends.
void Forward(TQXVio& from, TQXVio& to) {
  try {
    for (std::string text; !(text = Receive(from, 1)).empty();) Send(to, text);
  } catch (const SocketException&) {
  }
  // Closing both sides also ends the Forward() that runs the other way. Without that,
  // ServeTunnel() could wait in join() for a direction that has nothing more to read.
  from.Close();
  to.Close();
}

// What a proxy does once it was asked for the way to that port, until one of both sides ends.
void ServeTunnel(TQXVioTcp& vio, int port, const std::string& answer) {
  ReadHead(vio);
  // The answer goes out before the target is connected, so whatever follows its head reaches the
  // client ahead of the target's first byte.
  Send(vio, answer);
  TQXVioTcp target("127.0.0.1", port, TIPVersion::ivIPv4);
  target.Connect(TDeadline::After(10s));
  std::thread back([&] { Forward(target, vio); });
  Forward(vio, target);
  back.join();
}

TEST(Https, ReachesOnlyTheServerThatItMeans) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("secret"); }, CurrentSecond());
  EXPECT_EQ(Trusting(server).GetResponse()->ReadAsString(), "secret");
  EXPECT_THROW(Trusting(server, "127.0.0.1").GetResponse(), EVlError);
  EXPECT_THROW(TVlHttpWebRequest(server.GetUrl("/", "localhost")).GetResponse(), EVlError);
  // Of the three tries, the second fails on the name and the third on the unknown issuer. Both
  // must fail before a request is sent, so the server has seen one.
  EXPECT_EQ(server.GetRequests().size(), 1u);
}

TEST(Https, RefusesACertificateThatADownloadedListRevokes) {
  TBytes list;
  THttpServer lists(
      [&](const std::string&) { return THttpServer::Ok(std::string(list.begin(), list.end())); });
  // The certificates name the address of the list, so the list server must exist first. Its
  // handler refers to the list, which is filled in below, between the requests.
  const TRevocable made("localhost", lists.GetUrl());
  THttpServer server([](const std::string&) { return THttpServer::Ok("secret"); }, CurrentSecond());
  auto& certificates = server.GetStorage().GetCertificates();
  certificates.SetItem("own", made.Leaf.ImportWithKey());
  certificates.Add("root", made.Root.Import());

  list = made.BadList;
  EXPECT_THROW(Trusting(server).GetResponse(), EVlError);
  list = made.GoodList;
  EXPECT_EQ(Trusting(server).GetResponse()->ReadAsString(), "secret");
  // The list is fetched anew for the second try; a remembered bad one would have refused it.
  EXPECT_EQ(lists.GetRequests().size(), 2u);
}

TEST(Https, PooledConnectionsAreSharedOnlyBetweenEqualDemands) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("secret"); }, CurrentSecond());
  TVlHttpWebRequest request = Undemanding(server);
  request.RequestUri = server.GetUrl("/", "localhost");
  // Reading to the end frees the connection for the next request.
  for (int i = 0; i < 3; ++i) request.GetResponse()->ReadAsString();
  EXPECT_EQ(server.GetConnectionCount(), 1);
  // The kept connection was made without checking the certificate, so a request that wants the
  // check must not get it. A new handshake then fails, as nothing vouches for this server.
  request.SSLOptions.TrustServerCertificate = false;
  EXPECT_THROW(request.GetResponse(), EVlError);
  TVlConnectionPoolManager::Instance().Clear();
}

TEST(Https, PooledConnectionsAreSharedWhileTheStorageHoldsTheSame) {
  const auto answer = [](const std::string&) { return THttpServer::Ok("secret"); };
  THttpServer server(answer, CurrentSecond()), other(answer, CurrentSecond());
  // What nobody can use any more must not stay open.
  server.HasOneThread = other.HasOneThread = true;
  const TCertificatePtr own = server.GetStorage().GetCertificates().FindItem("own");
  const auto makeKey = [] {
    return std::make_shared<const TVlKey>(TVlKey::GenerateEC(TVlECName::secp256r1));
  };
  // The optional lets the storage be replaced later in the same place, so that its address stays
  // equal while its contents differ.
  std::optional<TVlMemoryStorage> storage(std::in_place);
  TVlHttpWebRequest request = Trusting(server);
  request.ConnectionGroupName = "test";
  request.SSLOptions.Storage = &*storage;
  TVlHttpWebRequest otherRequest = request;
  otherRequest.RequestUri = other.GetUrl();
  otherRequest.SSLOptions.TrustServerCertificate = true;
  // The changes build on each other. The first is needed before the request can trust the server
  // at all; the others leave that trust as it is and still count as a different storage.
  const std::function<void()> changes[] = {
      [&] { storage->GetCertificates().Add("trusted", own); },
      [&] { storage->GetKeys().Add("key", makeKey()); },
      [&] { storage->GetKeys().SetItem("key", makeKey()); },
      [&] { storage->GetCertificates().Rename("trusted", "renamed"); },
  };
  int connections = 0;
  for (const auto& change : changes) {
    change();
    // After the nth change the server has seen n connections: the first round opens one and the
    // second reuses it.
    ++connections;
    for (int i = 0; i < 2; ++i) {
      EXPECT_EQ(request.GetResponse()->ReadAsString(), "secret");
      EXPECT_EQ(otherRequest.GetResponse()->ReadAsString(), "secret");
    }
    EXPECT_EQ(server.GetConnectionCount(), connections);
  }
  storage.emplace();  // another one at the same address
  // A pool that compared addresses alone would hand out the old connection here. The new storage
  // is empty, so a fresh handshake finds nothing to trust.
  EXPECT_THROW(request.GetResponse(), EVlError);
  TVlConnectionPoolManager::Instance().Clear();
}

TEST(Https, TriesAgainWhenANewPooledConnectionIsClosedWithoutAnAnswer) {
  int requests = 0;
  THttpServer server(
      [&](const std::string&) { return ++requests == 1 ? "" : THttpServer::Ok("secret"); },
      CurrentSecond());
  EXPECT_EQ(Undemanding(server).GetResponse()->ReadAsString(), "secret");
  TVlConnectionPoolManager::Instance().Clear();
}

// Some servers judge the certificate after the handshake, and just close.
TEST(Https, TriesAgainOnlyAKeptConnectionWhenTheServerAskedForACertificate) {
  // This server lends its certificate and storage to the servers below and gets no request itself.
  THttpServer owner([](const std::string&) { return ""; }, CurrentSecond());
  TVlSSLServerOptions options = owner.GetTlsOptions();
  options.IsClientCertificateRequired = true;
  // Dropping the errors lets the handshake pass both with and without a client certificate.
  options.OnClientCertificateValidation = [](auto&, auto, auto& errors) { errors = {}; };
  for (const auto protocol : {TVlSSLProtocol::spTls12, TVlSSLProtocol::spTls13}) {
    for (const bool hasCertificate : {false, true}) {
      std::atomic<int> connections = 0;
      TVlSSLServer server;
      server.AfterSessionConnect = [&](TVlSSLServerConnection& session) {
        // The first connection answers one request, reads a second and closes without an answer.
        // Later ones close at once, as a server does that dislikes the certificate.
        if (++connections > 1) return;
        ReadHead(session);
        Send(session, THttpServer::Ok("secret"));
        ReadHead(session);
      };
      server.Open({.BindAddress = "127.0.0.1"}, options);
      TVlHttpWebRequest request = Undemanding(owner);
      request.RequestUri = Format("https://127.0.0.1:%d/", server.GetPort());
      request.MaximumAutomaticReconnections = 2;
      request.SSLOptions.Protocols = {protocol};
      request.SSLOptions.Storage = &owner.GetStorage();
      request.SSLOptions.ClientCertificateName = hasCertificate ? "own" : "";
      EXPECT_EQ(request.GetResponse()->ReadAsString(), "secret");
      EXPECT_THROW(request.GetResponse(), Exception);
      // The second request fails on the kept connection and moves to a new one. When that is
      // closed too, it must give up, although two reconnections are allowed.
      EXPECT_EQ(connections, 2);
    }
  }
  TVlConnectionPoolManager::Instance().Clear();
}

TEST(Https, ReadsARefusalThatComesWithTheHandshake) {
  THttpServer owner([](const std::string&) { return ""; }, CurrentSecond());
  TVlCustomTCPServer server;
  server.OnProcessConnection = [&](TQXVioTcp& vio) {
    SayAndLeave(vio, owner.GetTlsOptions(), "HTTP/1.1 429 Too Many\r\nContent-Length: 0\r\n\r\n");
  };
  server.Open({.BindAddress = "127.0.0.1"});
  TVlHttpWebRequest request(Format("https://127.0.0.1:%d/", server.GetPort()));
  request.SSLOptions.TrustServerCertificate = true;
  for (const auto protocol : {TVlSSLProtocol::spTls12, TVlSSLProtocol::spTls13}) {
    request.SSLOptions.Protocols = {protocol};
    // The text is the reason phrase of the 429, so the client must have read the answer rather
    // than report a broken connection.
    EXPECT_EQ(MessageOf<Exception>([&] { request.GetResponse(); }), "Too Many");
  }
}

TEST(Https, PooledTunnelsAreSharedOnlyBetweenEqualSignIns) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("secret"); }, CurrentSecond());
  TVlCustomTCPServer proxy;
  proxy.OnProcessConnection = [&](TQXVioTcp& vio) {
    ServeTunnel(vio, server.GetPort(), "HTTP/1.1 200 Go\r\n\r\n");
  };
  proxy.Open({.BindAddress = "127.0.0.1"});
  TVlHttpWebRequest request = Undemanding(server);
  request.Proxy = {.Address = "127.0.0.1", .Port = proxy.GetPort()};
  request.Proxy.Credentials = {.Password = "p", .UserName = "u"};  // the header counts
  // Users 1 and 2 need a tunnel each, and the third request goes back to that of user 1, which
  // makes two connections. The equal Credentials must not hide the different headers.
  for (const int user : {1, 2, 1}) {
    request.Headers.SetValue("Proxy-Authorization", Format("Bearer %d", user));
    EXPECT_EQ(request.GetResponse()->ReadAsString(), "secret");
  }
  EXPECT_EQ(server.GetConnectionCount(), 2);
  TVlConnectionPoolManager::Instance().Clear();
}

// Whoever used the other's connection would repeat its keys and nonces, or end it.
TEST(Https, ForkedProcessesShareNoConnection) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "the thread sanitizer lets no forked process start threads";
#endif
  const std::string text(100'000, 's');  // more than comes with the head
  THttpServer server([&](const std::string&) { return THttpServer::Ok(text); }, CurrentSecond());
  const TVlHttpWebRequest request = Undemanding(server);
  TVlHttpWebRequest unpooled = request;
  unpooled.ConnectionGroupName.clear();
  const auto get = [&] { return request.GetResponse()->ReadAsString() == text; };
  // Three connections exist before the fork: an unpooled one and a lent one, both with unread
  // text, and an idle one in the pool.
  auto own = unpooled.GetResponse();
  auto lent = request.GetResponse();
  ASSERT_TRUE(get());  // on another connection, which is idle now
  // The address sanitizer's allocator stays locked if a thread of the server is using it just then.
  std::this_thread::sleep_for(100ms);
  const pid_t child = ::fork();
  // The server's threads run on in the parent alone, which serves the child too. The alarm ends a
  // child that hangs, and _exit() keeps it from running the parent's test and exit code.
  if (child == 0) {
    ::alarm(60);
    // Dropping these copies must send nothing, not even a TLS goodbye, over sockets that the
    // parent still reads from.
    own.reset();
    lent.reset();
    ::_exit(get() && get() ? 0 : 1);
  }
  int status = -1;
  ::waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  // The child adds one connection to the three and uses it for both of its requests.
  EXPECT_EQ(server.GetConnectionCount(), 4);
  EXPECT_TRUE(own->ReadAsString() == text);
  EXPECT_TRUE(lent->ReadAsString() == text);
  EXPECT_TRUE(get());  // with the idle one
  // Its body is read, so this puts the connection back into the pool beside the idle one.
  lent.reset();
  EXPECT_TRUE(get() && get());  // with both in turn
  EXPECT_EQ(server.GetConnectionCount(), 4);
  TVlConnectionPoolManager::Instance().Clear();
}

TEST(Https, GoesOnWithASavedSession) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("secret"); }, CurrentSecond());
  TVlHttpWebRequest request = Trusting(server);
  const auto response = request.GetResponse();
  EXPECT_TRUE(response->GetConnection()->GetIsSecure());
  EXPECT_EQ(response->GetConnection()->GetTransport().GetRemotePort(), server.GetPort());
  // With TLS 1.3 the session ticket comes after the handshake, so the answer is read before the
  // session is saved.
  response->ReadAsString();
  request.SaveSSLSessionInfo(*response);
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "secret");

  THttpServer plain([](const std::string&) { return THttpServer::Ok(""); });
  // A plain connection has no session to save.
  EXPECT_THROW(request.SaveSSLSessionInfo(*TVlHttpWebRequest(plain.GetUrl()).GetResponse()),
               HttpException);
}

TEST(Https, NeverFollowsARedirectOutOfTls) {
  THttpServer plain([](const std::string&) { return THttpServer::Ok("forged"); });
  const std::string answer =
      "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + plain.GetUrl() + "\r\n\r\n";
  THttpServer server([&](const std::string&) { return answer; }, CurrentSecond());
  EXPECT_THROW(Trusting(server).GetResponse(), HttpException);
  EXPECT_TRUE(plain.GetRequests().empty());
}

TEST(Https, TakesNothingFromAProxyForTheServersAnswer) {
  THttpServer server([](const std::string&) { return THttpServer::Ok("secret"); }, CurrentSecond());
  TVlCustomTCPServer proxy;
  proxy.OnProcessConnection = [&](TQXVioTcp& vio) {
    // The forged answer travels right behind the proxy's 200, before any TLS. The client must fail
    // on these extra bytes instead of taking them for the server's reply.
    ServeTunnel(vio, server.GetPort(), "HTTP/1.1 200 Go\r\n\r\n" + THttpServer::Ok("forged"));
  };
  proxy.Open({.BindAddress = "127.0.0.1"});
  TVlHttpWebRequest request = Trusting(server);
  request.Proxy = {.Address = "127.0.0.1", .Port = proxy.GetPort()};
  EXPECT_THROW(request.GetResponse(), HttpException);
  EXPECT_TRUE(server.GetRequests().empty());
}

TEST(Download, HasLimits) {
  THttpServer server([](const std::string&) { return THttpServer::Ok(std::string(1000, 'x')); });
  TDownloadRequest request{.Url = server.GetUrl("/", "localhost"),
                           .Proxy = {},
                           .SizeLimit = 1000,
                           .Deadline = TDeadline::After(10s),
                           .Token = nullptr};
  EXPECT_EQ(DownloadFile(request).size(), 1000u);
  request.Proxy.Hostname = "127.0.0.1";
  request.Proxy.Port = server.GetPort();
  EXPECT_EQ(DownloadFile(request).size(), 1000u);
  // The same server now plays the proxy; the full URL in the request line proves that the request
  // was sent to it as one.
  EXPECT_TRUE(server.GetRequests().back().starts_with("GET http://localhost:"));
  // The limit is inclusive: 1000 bytes passed with 1000 and fail with 999.
  request.SizeLimit = 999;
  EXPECT_THROW(DownloadFile(request), HttpException);
  // This socket listens but never answers, so the deadline has to end the download. Port 0 lets
  // the system choose, which is why the port is asked for after Bind().
  TQXVioTcp silent("127.0.0.1", 0, TIPVersion::ivIPv4);
  silent.Bind();
  silent.Listen(1);
  request.Proxy.Port = silent.GetLocalPort();
  request.Deadline = TDeadline::After(1ms);
  EXPECT_THROW(DownloadFile(request), SocketException);
}

}  // namespace
}  // namespace vornask
