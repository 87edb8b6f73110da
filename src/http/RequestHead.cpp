#include "http/RequestHead.h"

#include "foundation/Base64.h"
#include "foundation/Format.h"
#include "foundation/JoinTexts.h"
#include "foundation/RfcDate.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

// Ports of the schemes that have another than 80.
struct TSchemePort {
  std::string_view Scheme;
  int Port;
};
constexpr TSchemePort kSchemePorts[] = {
    {"https:", 443}, {"wss:", 443},  {"ftp:", 21},     {"telnet:", 23},
    {"smtp:", 25},   {"whois:", 43}, {"whois++:", 63}, {"gopher:", 70},
    {"pop3:", 110},  {"nntp:", 119}, {"news:", 119},   {"imap2:", 143},
    {"irc:", 194},   {"wais:", 210}, {"imap3:", 220},  {"ldap:", 389},
};
constexpr int kDefaultPort = 80;

constexpr std::string_view kProxyAuthorization = "Proxy-Authorization";

class THeadWriter {
 public:
  void AddLine(std::string_view line) {
    // One would let a URL or a value from outside speak for the whole request.
    if (line.find_first_of("\r\n\0", 0, 3) != std::string_view::npos)
      throw HttpException(0, "A line break is not allowed in a request header");
    text_.append(line).append("\r\n");
  }
  void Add(std::string_view name, std::string_view value) {
    if (!value.empty()) AddLine(std::string(name) + ": " + std::string(value));
  }
  void Add(std::string_view name, TDateTime date) {
    if (date != TDateTime{}) Add(name, DateTimeToRfc1123Str(date));
  }
  std::string Finish() { return std::move(text_) + "\r\n"; }

 private:
  std::string text_;
};

std::string GetBasicSignIn(const TVlNetworkCredential& credentials) {
  if (credentials.UserName.empty() || credentials.Password.empty()) return {};
  return "Basic " + TBase64::Encode(AsBytes(credentials.UserName + ':' + credentials.Password));
}

std::string EscapeBlanks(std::string_view text, std::string_view escape) {
  std::string result;
  for (const char c : text) c == ' ' ? result += escape : result += c;
  return result;
}

std::string GetConnectionOptions(const TVlHttpWebRequest& request) {
  const std::string_view wanted = request.KeepAlive ? "keep-alive" : "close";
  const std::string_view other = request.KeepAlive ? "close" : "keep-alive";
  return TVlHttpParser::ReplaceListItem(
      TVlHttpParser::ReplaceListItem(request.Connection, other, {}), wanted, wanted);
}

std::string GetTransferEncoding(const TVlHttpWebRequest& request) {
  // Whatever else is done to the body, the chunks tell where it ends, and must be named for that.
  return request.SendChunked
             ? TVlHttpParser::ReplaceListItem(request.TransferEncoding, "chunked", "chunked")
             : request.TransferEncoding;
}

void AddCacheHeaders(THeadWriter& head, TVlRequestCacheLevel level) {
  if (level == TVlRequestCacheLevel::clDefault) return;
  head.Add("Cache-Control",
           level == TVlRequestCacheLevel::clReload ? "no-cache" : "no-store,no-cache");
  head.Add("Pragma", "no-cache");
}

void AddProxyHeaders(THeadWriter& head, const TVlHttpWebRequest& request, const TVlUrl& url,
                     THeadReader reader, const std::string& proof) {
  if (request.KeepAlive) head.Add("Proxy-Connection", "keep-alive");
  head.Add("Port", std::to_string(GetPortNumber(url)));
  // Behind the tunnel, a server would read it.
  if (reader == THeadReader::Server) return;
  const std::string given = proof.empty() ? request.Headers.GetValue(kProxyAuthorization) : proof;
  head.Add(kProxyAuthorization, given.empty() ? GetBasicSignIn(request.Proxy.Credentials) : given);
}

void AddRequestHeaders(THeadWriter& head, const TVlHttpWebRequest& request) {
  AddCacheHeaders(head, request.CachePolicy);
  if (request.Credentials.AuthenticationType == TVlWebAuthenticationType::watBasic)
    head.Add("Authorization", GetBasicSignIn(request.Credentials));
  head.Add("Upgrade", request.Upgrade);
  head.Add("Connection", GetConnectionOptions(request));
  head.Add("Date", request.Date);
  head.Add("Transfer-Encoding", GetTransferEncoding(request));
  head.Add("Accept", request.Accept);
  head.Add("Expect", request.Expect);
  head.Add("From", request.From);
  head.Add("If-Modified-Since", request.IfModifiedSince);
  head.Add("Range", request.Range);
  head.Add("Referer", request.Referer);
  head.Add("Cookie",
           JoinTexts(request.Cookies, ";", [](std::string_view cookie) { return cookie; }));
  if (HasRequestBody(request.Method)) {
    head.Add("Content-Type", request.ContentType);
    if (request.ContentLength >= 0 && !request.SendChunked)
      head.Add("Content-Length", std::to_string(request.ContentLength));
  }
  for (const auto& [name, value] : request.Headers)
    if (!request.Proxy.IsHttp() || !SameTextAscii(name, kProxyAuthorization))
      head.AddLine(name + ": " + value);
}

}  // namespace

int GetPortNumber(const TVlUrl& url) {
  if (url.Port.size() > 1) {
    const auto port = ParseLength(std::string_view(url.Port).substr(1), 10);
    if (!port || *port < 1 || *port > 65535)
      throw HttpException(0, Format("\"%s\" is not a valid port", url.Port.substr(1)));
    return static_cast<int>(*port);
  }
  for (const auto& [scheme, port] : kSchemePorts)
    if (SameTextAscii(scheme, url.Scheme)) return port;
  return kDefaultPort;
}

std::string GetRequestTarget(const TVlUrl& url, TVlRequestMethod method, THeadReader reader) {
  if (reader == THeadReader::TunnelProxy || method == TVlRequestMethod::rmCONNECT)
    return url.Host + ':' + std::to_string(GetPortNumber(url));
  const std::string origin =
      reader == THeadReader::Proxy ? url.Scheme + "//" + url.Host + url.Port : std::string();
  return origin + EscapeBlanks(url.Path + url.Document + url.Parameters, "%20") +
         EscapeBlanks(url.Query, "+");
}

std::string WriteRequestHead(const TVlHttpWebRequest& request, const TVlUrl& url,
                             THeadReader reader, const std::string& proxyProof) {
  const auto method =
      reader == THeadReader::TunnelProxy ? TVlRequestMethod::rmCONNECT : request.Method;
  THeadWriter head;
  head.AddLine(Format("%s %s HTTP/%s", GetMethodToken(method),
                      GetRequestTarget(url, method, reader), request.ProtocolVersion.ToString()));
  head.Add("Host", request.Host.empty() ? url.Host + url.Port : request.Host);
  if (request.Proxy.IsHttp()) AddProxyHeaders(head, request, url, reader, proxyProof);
  if (reader != THeadReader::TunnelProxy) AddRequestHeaders(head, request);
  head.Add("User-Agent", request.UserAgent);
  return head.Finish();
}

}  // namespace vornask
