#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "../../http/HttpServer.h"
#include "TestBrowser.h"
#include "engine/signin/DynamicsOAuth.h"
#include "foundation/Event.h"

namespace vornask {
namespace {

// A sign-in with a provider that speaks plain HTTP, and without a browser. It leaves neither
// threads nor ports behind.
class SignInTest : public testing::Test {
 protected:
  // Once or again; the sign-in before it ends.
  template <class Answer = std::string>
  void StartSignIn(
      Answer answer = THttpServer::Ok(R"({"token_type": "Bearer", "refresh_token": "r1"})")) {
    OAuth.reset();
    arrived_.ResetEvent();
    provider_.emplace(std::move(answer));
    OAuth = std::make_unique<TDynamicsOAuth>(
        "Tester",
        [this](TAdoNetOAuthResult result) {
          result_ = std::move(result);
          arrived_.SetEvent();
        },
        TOAuthService{.AuthorizeUrl = "https://provider.example/authorize",
                      .TokenUrl = provider_->GetUrl("/token"),
                      .ClientId = "client&id",
                      .ClientSecret = "~.s+cret",
                      .HomeUrl = "https://home.example/",
                      .Ports = Ports});
    IsSecure ? OAuth->SignInSecure("scope", {}) : OAuth->StartSignIn("org.example", {});
    Address = Browser.WaitForAddress();
    const std::string redirect = GetParameter(Address, "redirect_uri");
    EXPECT_TRUE(redirect.starts_with(IsSecure ? "https://localhost:" : "http://localhost:"));
    Port = std::stoi(redirect.substr(redirect.rfind(':') + 1));
  }
  // As the provider sends the browser back.
  std::string Redirect(const std::string& query) {
    return Get(Port, "/?" + query + "&state=" + GetParameter(Address, "state"));
  }
  TAdoNetOAuthResult WaitForResult() {
    EXPECT_TRUE(arrived_.WaitFor(std::chrono::seconds(20)));
    arrived_.ResetEvent();
    return result_;
  }
  bool HasResult() { return arrived_.WaitFor(std::chrono::milliseconds(20)); }
  std::vector<std::string> GetTokenRequests() const { return provider_->GetRequests(); }

  void TearDown() override {
    OAuth.reset();
    provider_.reset();
    EXPECT_TRUE(HaveThreadsEnded(threads_));
    EXPECT_EQ(CountDescriptors(), descriptors_);
  }

  TTestBrowser Browser;
  std::vector<int> Ports = {FindFreePort()};
  bool IsSecure = false;
  std::unique_ptr<TDynamicsOAuth> OAuth;
  std::string Address;
  int Port = 0;
  TEvent Asked, Ended;  // for a provider that keeps the client waiting

 private:
  const long threads_ = CountThreads(), descriptors_ = CountDescriptors();
  TEvent arrived_;
  TAdoNetOAuthResult result_;
  std::optional<THttpServer> provider_;
};

TEST_F(SignInTest, GivesTheTokenThatTheProviderHasForTheCode) {
  StartSignIn(THttpServer::Ok(R"({"scope": "a, b", "refresh_token": "1+2%2F\u00e9;\"=&"})"));
  EXPECT_EQ(GetParameter(Address, "scope"),
            "offline_access https://org.example/user_impersonation");
  EXPECT_EQ(GetParameter(Address, "client_id"), "client&id");

  const std::string page = Redirect("code=a%2Fb%26c%2B");
  EXPECT_TRUE(page.starts_with("HTTP/1.1 200 OK\r\n\r\n<html>")) << page;
  EXPECT_NE(page.find("url=https://home.example/"), std::string::npos) << page;
  const TAdoNetOAuthResult result = WaitForResult();
  EXPECT_EQ(result.RefreshToken, "1+2%2F\xC3\xA9;\"=&");
  EXPECT_EQ(result.ErrorText, "");

  ASSERT_EQ(GetTokenRequests().size(), 1u);
  const std::string request = GetTokenRequests()[0];
  const std::string form = request.substr(request.find("\r\n\r\n") + 4);
  EXPECT_TRUE(form.starts_with("grant_type=authorization_code&")) << form;
  EXPECT_EQ(GetParameter(form, "client_id"), "client&id");
  EXPECT_EQ(GetParameter(form, "client_secret"), "~.s+cret");
  EXPECT_EQ(GetParameter(form, "redirect_uri"), Format("http://localhost:%d", Port));
  EXPECT_EQ(GetParameter(form, "code"), "a/b&c+");
  EXPECT_EQ(MakeCodeChallenge(GetParameter(form, "code_verifier")),
            GetParameter(Address, "code_challenge"));
}

TEST_F(SignInTest, LetsTheBrowserComeBackOverHttps) {
  IsSecure = true;
  StartSignIn();
  const std::string redirect = GetParameter(Address, "redirect_uri");
  TVlHttpWebRequest browser(redirect + "/?code=1&state=" + GetParameter(Address, "state"));
  browser.SSLOptions.TrustServerCertificate = true;
  EXPECT_TRUE(browser.GetResponse()->ReadAsString().starts_with("<html>"));
  EXPECT_EQ(WaitForResult().RefreshToken, "r1");
  const std::string request = GetTokenRequests().at(0);
  EXPECT_EQ(GetParameter(request.substr(request.find("\r\n\r\n")), "redirect_uri"), redirect);

  StartSignIn();
  Redirect("error=access_denied");
  EXPECT_EQ(WaitForResult().ErrorText, "access denied");
}

TEST_F(SignInTest, SaysWhatWentWrong) {
  const struct {
    std::string Query, Answer, ErrorText;
  } cases[] = {
      {"error=access_denied&error_description=User+declined%2e", "",
       "Aauthorization error: access denied\r\nUser declined."},
      {"error=x", "", "Aauthorization error: \r\nx"},
      {"session=1", "", "Malformed authorization response"},
      {"code=1", "HTTP/1.1 400 Bad Request\r\nContent-Length: 2\r\n\r\n{}", "Bad Request"},
      {"code=1",
       "HTTP/1.1 400 Bad Request\r\nContent-Length: 58\r\n\r\n"
       R"({"error": "invalid_grant", "error_description": "Expired"})",
       "Bad Request\r\ninvalid_grant\r\nExpired"},
      {"code=1", THttpServer::Ok(R"({"error": "invalid_grant"})"),
       "Aauthorization error: invalid_grant"},
      {"code=1", THttpServer::Ok(R"({"refresh_token": null})"), "Malformed authorization response"},
      {"code=1", THttpServer::Ok("<html>"), "Malformed authorization response"},
  };
  for (const auto& [query, answer, errorText] : cases) {
    SCOPED_TRACE(query + answer);
    StartSignIn(answer);
    Redirect(query);
    EXPECT_EQ(WaitForResult().ErrorText, errorText);
  }
}

TEST_F(SignInTest, GivesSecretsToNobodyElse) {
  THttpServer other(THttpServer::Ok(R"({"refresh_token": "r2"})"));
  for (const int status : {302, 307}) {
    StartSignIn(Format("HTTP/1.1 %d Elsewhere\r\nLocation: %s\r\nContent-Length: 0\r\n\r\n", status,
                       other.GetUrl()));
    Redirect("code=1");
    EXPECT_EQ(WaitForResult().ErrorText, "Elsewhere");
  }
  EXPECT_EQ(other.GetConnectionCount(), 0);
}

TEST_F(SignInTest, IsNotDisturbedByOtherConnections) {
  StartSignIn();
  TQXVioTcp silent("127.0.0.1", Port, TIPVersion::ivIPv4);
  silent.Connect(TDeadline::AfterSeconds(20));
  EXPECT_NE(Get(Port, "/favicon.ico"), "");
  for (const std::string target : {"/?code=1", "/?code=1&state=", "/?code=1&state=guessed",
                                   "/?error=access_denied", "/?code=%zz&state=%"})
    Get(Port, target);
  for (const std::string_view text : {"", "POST /?code=1 HTTP/1.1\r\n\r\n",
                                      "\x16\x03\x01\x00\x02\x01\x00", "GET", "\n\n\n\n\n"}) {
    TQXVioTcp vio("127.0.0.1", Port, TIPVersion::ivIPv4);
    vio.Connect(TDeadline::AfterSeconds(20));
    if (!text.empty()) Send(vio, text);
  }
  EXPECT_EQ(Ask(Port, std::string(100000, 'G')), "");
  EXPECT_FALSE(HasResult());

  Redirect("code=1");
  EXPECT_EQ(WaitForResult().RefreshToken, "r1");
  Redirect("code=2");
  EXPECT_EQ(GetTokenRequests().size(), 1u);
}

TEST_F(SignInTest, TakesTheAnswerOfABrowserThatIsGone) {
  StartSignIn();
  const std::string request =
      "GET /?code=1&state=" + GetParameter(Address, "state") + " HTTP/1.1\r\n\r\n";
  const sockaddr_in address{.sin_family = AF_INET,
                            .sin_port = htons(static_cast<std::uint16_t>(Port)),
                            .sin_addr = {htonl(INADDR_LOOPBACK)},
                            .sin_zero = {}};
  const linger reset{.l_onoff = 1, .l_linger = 0};  // closing refuses whatever still comes
  const int browser = socket(AF_INET, SOCK_STREAM, 0);
  ASSERT_EQ(connect(browser, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  setsockopt(browser, SOL_SOCKET, SO_LINGER, &reset, sizeof reset);
  EXPECT_EQ(send(browser, request.data(), request.size(), 0), std::ssize(request));
  close(browser);
  EXPECT_EQ(WaitForResult().RefreshToken, "r1");
}

TEST_F(SignInTest, TakesThePortThatIsFree) {
  for (const std::string address : {"127.0.0.1", "::1"}) {
    TQXVioTcp busy(address, 0, TIPVersion::ivIPBoth);
    if (!busy.TryBind()) continue;  // a machine without IPv6
    busy.Listen(1);
    const std::vector<int> free = std::exchange(Ports, {busy.GetLocalPort()});
    EXPECT_THROW(StartSignIn(), Exception) << address;
    EXPECT_EQ(Browser.WaitForAddress(std::chrono::seconds(0)), "");

    Ports.insert(Ports.end(), free.begin(), free.end());
    StartSignIn();
    EXPECT_NE(Port, busy.GetLocalPort());
    Ports = free;
  }
  Ports.clear();
  StartSignIn();
  OAuth->StartSignIn("org.example", {});
  EXPECT_EQ(Browser.WaitForAddress(), Address);
}

TEST_F(SignInTest, BeginsAnewOnceItIsOver) {
  StartSignIn();
  Redirect("error=access_denied");
  EXPECT_NE(WaitForResult().ErrorText, "");
  OAuth->StartSignIn("org.example", {});
  const std::string old = std::exchange(Address, Browser.WaitForAddress());
  EXPECT_EQ(GetParameter(Address, "redirect_uri"), GetParameter(old, "redirect_uri"));
  Get(Port, "/?code=1&state=" + GetParameter(old, "state"));  // the browser's page, loaded again
  Redirect("code=2");
  EXPECT_EQ(WaitForResult().RefreshToken, "r1");
  ASSERT_EQ(GetTokenRequests().size(), 1u);
  EXPECT_EQ(GetParameter(GetTokenRequests()[0], "code"), "2");
}

TEST_F(SignInTest, EndsWhileTheProviderIsSilent) {
  StartSignIn([this](const std::string&) {
    Asked.SetEvent();
    Ended.Wait();
    return std::string();
  });
  Redirect("code=1");
  ASSERT_TRUE(Asked.WaitFor(std::chrono::seconds(20)));
  const auto start = std::chrono::steady_clock::now();
  OAuth.reset();
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
  Ended.SetEvent();
}

TEST(BrowserTest, SaysThatThereIsNone) {
  const std::string path = getenv("PATH");
  setenv("PATH", "/nowhere", 1);
  EXPECT_EQ(MessageOf<Exception>([] { TBrowser("about:blank"); }),
            "The browser can't be opened: xdg-open: No such file or directory");
  setenv("PATH", path.c_str(), 1);
}

TEST(OAuthTest, MakesTheChallengeOfRfc7636) {
  EXPECT_EQ(MakeCodeChallenge("dBjftJeZ4CVP-mB92K27uhbUJU1p1r_wW1gFWFOEjXk"),
            "E9Melhoa2OwvFrEMTJguCHaoeK1t8URWbuGJSstw-cM");
}

TEST(OAuthTest, TakesServersAsUsersWriteThem) {
  for (const auto& [server, url] : {
           std::pair("org.example", "https://org.example"),
           {"org.example:444/main.aspx?a=b", "https://org.example:444"},
           {"http://org.example/", "http://org.example"},
       })
    EXPECT_EQ(NormalizeServerUrl(server), url);
}

}  // namespace
}  // namespace vornask
