// The client with servers and proxies that others wrote. Those that aren't installed are left out.
#include <gtest/gtest.h>

#include "../net/ServerProgram.h"
#include "HttpServer.h"
#include "http/VlConnectionPool.h"
#include "http/VlHttp.h"

namespace vornask {
namespace {

using enum TVlRequestMethod;

// A folder that servers may read under another user, too.
class TFolder {
 public:
  TFolder() : path_(testing::TempDir() + Format("vornask_http_%d", ::getpid())) {
    std::filesystem::create_directories(path_);
    std::filesystem::permissions(path_, std::filesystem::perms::all);
  }
  ~TFolder() { std::filesystem::remove_all(path_); }
  std::string Write(const std::string& name, const std::string& content) const {
    std::ofstream(path_ + '/' + name) << content;
    return path_ + '/' + name;
  }
  const std::string& GetPath() const { return path_; }

 private:
  const std::string path_;
};

int StatusOf(const TVlHttpWebRequest& request) {
  try {
    return request.GetResponse()->StatusCode;
  } catch (const HttpException& error) {
    return error.StatusCode;
  }
}

TEST(HttpPeers, NginxKeepsConnectionsAndSendsChunks) {
  constexpr const char* kProgram = "/usr/sbin/nginx";
  if (!std::filesystem::exists(kProgram)) GTEST_SKIP() << "nginx isn't installed";
  const TFolder folder;
  folder.Write("page.html", "<!--# echo var=\"request_method\" -->");
  std::string temporary;
  for (const std::string kind : {"client_body", "proxy", "fastcgi", "uwsgi", "scgi"})
    temporary += Format("%s_temp_path %s/%s;\n", kind, folder.GetPath(), kind);
  const TServerProgram program(
      {kProgram, "-e", folder.GetPath() + "/errors", "-c"},
      "daemon off; master_process off; pid " + folder.GetPath() + "/pid; events {}\n" +
          "http { access_log off; " + temporary + "server { listen 127.0.0.1:%d; root " +
          folder.GetPath() +
          "; location = /page.html { ssi on; default_type text/html; types {} }" +
          "location ~ ^/echo/(.*)$ { return 200 $1; } location /gone { return 204; } } }");
  ASSERT_TRUE(program.WaitUntilItListens());

  const std::string url = Format("http://127.0.0.1:%d", program.GetPort());
  const auto page = TVlHttpWebRequest(url + "/page.html").GetResponse();
  EXPECT_EQ(page->Headers.GetValue("Transfer-Encoding"), "chunked");
  EXPECT_EQ(page->ReadAsString(), "GET");

  std::vector<std::thread> threads;
  std::atomic<int> wrong = 0;
  for (int i = 0; i < 8; ++i)
    threads.emplace_back([&, i] {
      for (int j = 0; j < 200; ++j) {
        const std::string text = Format("%d-%d", i, j);
        TVlHttpWebRequest request(url + (j % 10 == 0 ? "/gone" : "/echo/" + text));
        request.ConnectionGroupName = "test";
        request.Method = j % 10 == 1 ? rmHEAD : rmGET;
        if (request.GetResponse()->ReadAsString() != (j % 10 < 2 ? "" : text)) ++wrong;
      }
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
  TVlConnectionPoolManager::Instance().Clear();
}

TEST(HttpPeers, ApacheAcceptsDigests) {
  constexpr const char* kProgram = "/usr/sbin/apache2";
  if (!std::filesystem::exists(kProgram)) GTEST_SKIP() << "apache2 isn't installed";
  const TFolder folder;
  folder.Write("page.txt", "in");
  // The digest of "me:home:secret"
  const std::string users = folder.Write("users", "me:home:309e7339d6802afb2a4d058a283bf2c3\n");
  std::string configuration;
  for (const std::string module :
       {"mpm_event", "authn_core", "authn_file", "authz_core", "authz_user", "auth_digest"})
    configuration +=
        Format("LoadModule %s_module /usr/lib/apache2/modules/mod_%s.so\n", module, module);
  configuration += "User www-data\nGroup www-data\nServerName localhost\nListen 127.0.0.1:%d\n";
  configuration += Format(
      "PidFile %s/pid\nErrorLog %s/errors\nDocumentRoot %s\n<Location />\nAuthType Digest\n"
      "AuthName home\nAuthUserFile %s\nRequire valid-user\n</Location>\n",
      folder.GetPath(), folder.GetPath(), folder.GetPath(), users);
  const TServerProgram program({kProgram, "-X", "-f"}, configuration);
  ASSERT_TRUE(program.WaitUntilItListens());

  TVlHttpWebRequest request(Format("http://127.0.0.1:%d/page.txt?a=b c", program.GetPort()));
  EXPECT_EQ(StatusOf(request), 401);
  request.Credentials = {.Password = "wrong", .UserName = "me"};
  EXPECT_EQ(StatusOf(request), 401);
  request.Credentials.Password = "secret";
  EXPECT_EQ(request.GetResponse()->ReadAsString(), "in");
}

TEST(HttpPeers, SquidLeadsToServers) {
  constexpr const char* kProgram = "/usr/sbin/squid";
  if (!std::filesystem::exists(kProgram)) GTEST_SKIP() << "squid isn't installed";
  const TFolder folder;
  const std::string basic =  // openssl passwd -apr1 secret
      "auth_param basic program /usr/lib/squid/basic_ncsa_auth " +
      folder.Write("basic", "me:$apr1$abcdefgh$h9FWgUz3n9YxylKLlR5SQ/\n");
  const std::string digest =
      "auth_param digest realm home\nauth_param digest program "
      "/usr/lib/squid/digest_file_auth " +
      folder.Write("digest", "me:secret\n");
  const auto answer = [](const std::string&) { return THttpServer::Ok("page"); };
  for (const std::string& signIn : {basic, digest}) {
    SCOPED_TRACE(signIn);
    const TServerProgram program(
        {kProgram, "-N", "-f"},
        "http_port 127.0.0.1:%d\npid_filename none\ncache deny all\naccess_log none\n" +
            Format("cache_log %s/log\n%s\n", folder.GetPath(), signIn) +
            "acl known proxy_auth REQUIRED\nhttp_access allow known\nhttp_access deny all\n"
            "shutdown_lifetime 0 seconds\n");
    ASSERT_TRUE(program.WaitUntilItListens());

    THttpServer plain(answer), secure(answer, CurrentSecond());
    for (THttpServer* const server : {&plain, &secure}) {
      TVlHttpWebRequest request(server->GetUrl("/", "localhost"));
      request.SSLOptions.TrustServerCertificate = true;
      request.Proxy = {.Address = "127.0.0.1", .Port = program.GetPort()};
      EXPECT_EQ(StatusOf(request), 407);
      request.Proxy.Credentials = {.Password = "secret", .UserName = "me"};
      EXPECT_EQ(request.GetResponse()->ReadAsString(), "page");
      EXPECT_EQ(server->GetRequests().size(), 1u);
      EXPECT_EQ(server->GetRequests()[0].find("Proxy-Authorization"), std::string::npos);
    }
  }
}

}  // namespace
}  // namespace vornask
