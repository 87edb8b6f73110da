#include <gtest/gtest.h>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "http/DigestAuthorization.h"
#include "http/HttpStatus.h"
#include "http/Redirect.h"
#include "http/VlHttpParser.h"
#include "http/VlVersion.h"

namespace vornask {
namespace {

TEST(VlHttpParser, TakesUrlsApart) {
  const struct {
    std::string Url, Parts;
  } cases[] = {
      {"https://me:secret@example.com:8443/v1.0/docs/page.html;p=1?q=a/b#end",
       "https:|me|secret|example.com|:8443|/v1.0/docs/|page.html|;p=1|?q=a/b|#end"},
      {"/?code=a.b&state=c HTTP/1.1", "|||||/|||?code=a.b&state=c HTTP/1.1|"},
      {"http://example.com", "http:|||example.com||/||||"},
      {"example.com", "|||example.com||/||||"},
      {"http://[::1]:80/a", "http:|||[::1]|:80|/a||||"},
      {"http://evil.example@127.0.0.1/", "http:|evil.example||127.0.0.1||/||||"},
  };
  for (const auto& [text, parts] : cases) {
    const TVlUrl url = TVlHttpParser::ParseURL(text);
    std::string joined = url.Scheme;
    for (const std::string& part : {url.User, url.Password, url.Host, url.Port, url.Path,
                                    url.Document, url.Parameters, url.Query, url.Fragment})
      joined += '|' + part;
    EXPECT_EQ(joined, parts) << text;
  }
}

TEST(VlHttpParser, EditsLists) {
  EXPECT_EQ(TVlHttpParser::Split("a, b,,c ,", ','), (std::vector<std::string>{"a", "b", "", "c"}));
  EXPECT_TRUE(TVlHttpParser::CommaListContains("chunked", "gzip , Chunked"));
  EXPECT_FALSE(TVlHttpParser::CommaListContains("chunk", "gzip, chunked"));
  EXPECT_EQ(TVlHttpParser::ReplaceListItem("", "close", "keep-alive"), "keep-alive");
  EXPECT_EQ(TVlHttpParser::ReplaceListItem("Upgrade, Close", "close", ""), "Upgrade");
  EXPECT_EQ(TVlHttpParser::ReplaceListItem("Upgrade", "close", "close"), "Upgrade, close");
  EXPECT_EQ(TVlHttpParser::GetToken("a;b;c", ';', 2), "b");
  EXPECT_EQ(TVlHttpParser::GetToken("a;b;c", ';', 4), "");
}

// What browsers send in forms, and Python's urllib.parse.quote_plus and unquote_plus agree on.
TEST(VlHttpParser, EncodesFormData) {
  EXPECT_EQ(TVlHttpParser::UrlEncode("a b&c=d?*\xC3\xA9~"), "a+b%26c%3Dd%3F*%C3%A9%7E");
  const Encoding& latin = Encoding::GetEncoding(1252);
  EXPECT_EQ(TVlHttpParser::UrlEncode("\xC3\xA9\xE2\x98\x83", latin), "%E9%26%239731%3B");
}

TEST(VlHttpParser, DecodesFormData) {
  const std::pair<std::string, std::string> cases[] = {
      {"a+b%20c", "a b c"},
      {"%41%62%C3%A9", "Ab\xC3\xA9"},
      {"%u0041%u00e9", "A\xC3\xA9"},
      {"%uD83D%uDE00", "\xF0\x9F\x98\x80"},
      {"&#65;&#x41;&#128512;", "AA\xF0\x9F\x98\x80"},
      {"a&b=c&", "a&b=c&"},
      {"&#12", "#12"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(UrlDecode(text), expected) << text;
  for (const std::string text : {"%", "%+1", "%zz", "%u12g4", "&#;", "&#1114112;"})
    EXPECT_THROW(UrlDecode(text), EArgumentOutOfRangeException) << text;
}

TEST(VlVersion, ReadsTwoToFourNumbers) {
  EXPECT_EQ(TVlVersion::Parse("1.1"), (TVlVersion{1, 1}));
  EXPECT_EQ(TVlVersion::Parse("1.20.3").ToString(), "1.20.3");
  for (const std::string text : {"", "1", "1.2.3.4.5", "1.x", "1.999999999999"})
    EXPECT_THROW(TVlVersion::Parse(text), EConvertError) << text;
}

// RFC 3986, section 5.4
TEST(Redirect, ResolvesRelativeAddresses) {
  const std::pair<std::string, std::string> cases[] = {
      {"g:h", "g:h"},
      {"g", "http://a/b/c/g"},
      {"./g", "http://a/b/c/g"},
      {"g/", "http://a/b/c/g/"},
      {"/g", "http://a/g"},
      {"//g", "http://g"},
      {"?y", "http://a/b/c/d;p?y"},
      {"g?y", "http://a/b/c/g?y"},
      {"#s", "http://a/b/c/d;p?q#s"},
      {";x", "http://a/b/c/;x"},
      {"", "http://a/b/c/d;p?q"},
      {".", "http://a/b/c/"},
      {"..", "http://a/b/"},
      {"../g", "http://a/b/g"},
      {"../../../g", "http://a/g"},
      {"/../g", "http://a/g"},
      {"g;x=1/../y", "http://a/b/c/y"},
      {"g?y/../x", "http://a/b/c/g?y/../x"},
      {"/x?u=https://y", "http://a/x?u=https://y"},
  };
  for (const auto& [reference, expected] : cases)
    EXPECT_EQ(ResolveUrl("http://a/b/c/d;p?q", reference), expected) << reference;
}

// RFC 7616, section 3.9.1
TEST(DigestAuthorization, AnswersThePublishedChallenges) {
  const TVlNetworkCredential credentials{.Password = "Circle of Life", .UserName = "Mufasa"};
  const std::pair<std::string, std::string> cases[] = {
      {"MD5", "8ca523f5e9506fed4657c9700eebdbec"},
      {"SHA-256", "753927fa0e85d155564e2e272a28d1802ca10daf4496794697cf8db5856cb6c1"},
  };
  for (const auto& [algorithm, response] : cases) {
    const std::string challenge =
        "Digest realm=\"http-auth@example.org\", qop=\"auth, auth-int\", algorithm=" + algorithm +
        ", nonce=\"7ypf/xlj9XXwfDPEoM4URrv/xwf94BcCAzFZH4GiTo0v\", "
        "opaque=\"FQhe/qaU925kfnzjCev0ciny7QMkPqMAFRtzCUYo5tdS\"";
    const auto answer =
        BuildDigestAuthorization(challenge, credentials, TVlRequestMethod::rmGET, "/dir/index.html",
                                 "f2/wE4q74E6zIJEtWaHKaf5wv/H5QzzpXusqGemxURZJ");
    ASSERT_TRUE(answer);
    EXPECT_NE(answer->find("response=\"" + response + '"'), std::string::npos) << *answer;
  }
}

TEST(DigestAuthorization, HidesTheUserName) {
  const TVlNetworkCredential credentials{.Password = "Secret, or not?",
                                         .UserName = "J\xC3\xA4s\xC3\xB8n Doe"};
  const auto answer = BuildDigestAuthorization(
      "Digest realm=\"api@example.org\", qop=\"auth\", algorithm=SHA-512-256, userhash=true, "
      "nonce=\"5TsQWLVdgBdmrQ0XsxbDODV+57QdFR34I9HAbC/RVvkK\"",
      credentials, TVlRequestMethod::rmGET, "/doe.json", "NTg6RKcb9boFIAS3KrFK9BGeh+niz/sm");
  ASSERT_TRUE(answer);
  // As Python's hashlib computes them from the formulas of the RFC.
  EXPECT_NE(answer->find("793263caabb707a56211940d90411ea4a575adeccb7e360aeb624ed06ece9b0b"),
            std::string::npos)
      << *answer;
  EXPECT_NE(answer->find("7a4e1192babbba02e91182d2895bfdbf7adafc6e48d4e517ca301974843d840c"),
            std::string::npos)
      << *answer;
}

TEST(DigestAuthorization, FindsItsChallengeAmongOthers) {
  const std::string challenges =
      "Negotiate, Basic realm=\"a, Digest b\" , Digest realm=\"new\", qop=\"auth\", nonce=\"1\", "
      "algorithm=SHA-3,, Digest realm=\"r\", qop=\"auth\",nonce=\"2\", Digest algorithm=SHA-256";
  const auto answer = BuildDigestAuthorization(challenges, {}, TVlRequestMethod::rmGET, "/");
  ASSERT_TRUE(answer);
  EXPECT_NE(answer->find("realm=\"r\", uri=\"/\", nonce=\"2\""), std::string::npos) << *answer;
  EXPECT_EQ(answer->find("algorithm"), std::string::npos) << *answer;
}

// They go back as they came, but what is hashed has no escapes. curl does the same.
TEST(DigestAuthorization, ReadsEscapes) {
  const struct {
    std::string Realm, Nonce, Response;
  } cases[] = {
      {R"("the \"inner, \" room")", R"("n")", "18c991fbde3bcdb7d2c3fd44d0e4a1dd"},
      {R"("HOME\me")", R"("n\\")", "86270644657930dd81eb82b43ce30887"},
  };
  for (const auto& [realm, nonce, response] : cases) {
    const auto answer = BuildDigestAuthorization(
        Format("Digest realm=%s, nonce=%s, qop=\"auth\"", realm, nonce),
        {.Password = "secret", .UserName = "me"}, TVlRequestMethod::rmGET, "/", "c");
    ASSERT_TRUE(answer);
    EXPECT_NE(answer->find("realm=" + realm + ", "), std::string::npos) << *answer;
    EXPECT_NE(answer->find("response=\"" + response + '"'), std::string::npos) << *answer;
  }
}

TEST(DigestAuthorization, LeavesOtherChallengesAlone) {
  for (const std::string challenge :
       {"Basic realm=\"a\"", "Digest realm=\"a\", nonce=\"b\"", "Digest", "",
        "Digest realm=\"a\", nonce=\"b\", qop=\"auth\", algorithm=SHA-3"})
    EXPECT_FALSE(BuildDigestAuthorization(challenge, {}, TVlRequestMethod::rmGET, "/"))
        << challenge;
}

}  // namespace
}  // namespace vornask
