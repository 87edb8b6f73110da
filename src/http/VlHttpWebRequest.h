// An HTTP request: set its members, write its body, GetResponse.
//
//   TVlHttpWebRequest request("http://example.com/items");
//   request.Method = TVlRequestMethod::rmPOST;
//   request.WriteBuffer(AsBytes(text));
//   request.ContentLength = text.size();
//   std::string answer = request.GetResponse()->ReadAsString();
//
// It is a value, and stays as it is while it is answered, so it may be sent any number of times.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/CancellationToken.h"
#include "foundation/DateTime.h"
#include "foundation/Encoding.h"
#include "foundation/Handler.h"
#include "foundation/Stream.h"
#include "http/VlHttpWebResponse.h"
#include "http/VlWebProxy.h"
#include "http/WebRequestHeaders.h"

namespace vornask {

enum class TVlRequestCacheLevel : std::uint8_t { clDefault, clNoCacheNoStore, clReload };

class TVlHttpWebRequest {
 public:
  explicit TVlHttpWebRequest(std::string_view url);

  std::string RequestUri;
  TVlRequestMethod Method = TVlRequestMethod::rmGET;
  TVlVersion ProtocolVersion{1, 1};

  // Headers; what is empty, or day 0, isn't sent.
  std::string Accept;
  TVlRequestCacheLevel CachePolicy = TVlRequestCacheLevel::clDefault;
  std::string Connection;  // beside what KeepAlive says
  std::string ContentType;
  std::vector<std::string> Cookies;  // name=value
  TDateTime Date;
  std::string Expect;
  std::string From;
  std::string Host;  // empty: that of the URL
  TDateTime IfModifiedSince;
  std::string Range;
  std::string Referer;
  std::string TransferEncoding;
  std::string Upgrade;
  std::string UserAgent;
  TVlWebRequestHeaderCollection Headers;  // others

  TVlNetworkCredential Credentials;
  TVlWebProxy Proxy;
  TIPVersion IPVersion = TIPVersion::ivIPv4;
  bool KeepAlive = true;
  // Requests with the same name and equal SSLOptions share connections, if KeepAlive is set; new
  // ones once something in their Storage has changed. Empty: a new one for each. SSLOptions with
  // extensions, handlers or a Storage that can't be read whole need a new one for each, too; there
  // SaveSSLSessionInfo shortens the handshakes. Some servers let a sign-in by a header (NTLM,
  // Negotiate) count for the whole connection: there each user needs a name of its own.
  std::string ConnectionGroupName;

  int ReadWriteTimeout = 15;  // seconds for each wait, and the longest Retry-After that is accepted
  TDeadline Deadline = TDeadline::Never();  // for all of it, reading the body included
  int MaximumAutomaticRedirections = 50;
  // After 502 to 504 and lost connections of a pool, and answers to OnAuthenticationNeeded. Each
  // pause is a second longer than the last, so that 10 take about a minute. Not after the loss of a
  // new connection whose server asked for a certificate: that is how some refuse it.
  int MaximumAutomaticReconnections = 10;
  // For https. The name in the URL is the one that the server must prove. Storage, and what the
  // handlers use, must outlive the responses: a server may ask for another handshake at any time.
  TVlSSLClientOptions SSLOptions;
  // The next calls offer to go on with the TLS session of that response. HttpException without one.
  void SaveSSLSessionInfo(const TVlHttpWebResponse& response);
  const std::optional<TVlSSLSessionInfo>& GetSSLSessionInfo() const { return session_; }

  // Failures that aren't thrown: the caller gets their response.
  std::vector<TVlHttpStatusCode> AllowedStatusCodes;

  // The body: so many bytes of what was written below, or chunks as they come.
  std::int64_t ContentLength = -1;  // -1: not set
  bool SendChunked = false;
  TStream* RequestStream = nullptr;  // where chunks are read from, or else:
  THandler<TByteView(TVlHttpWebRequest&)> OnGetNextChunkData;  // empty: the end
  int SendBlockSize = 16384;  // for each write; below 1: all at once

  void WriteBuffer(TByteView data);
  // The rest of it, in place of what was written. It is held in memory: RequestStream isn't.
  void WriteFromStream(TStream& stream);
  void WriteUrlEncodedData(const TStrValueStringList& values,
                           const Encoding& encoding = Encoding::UTF8());
  TByteView GetBodyBytes() const;  // as much as ContentLength says

  // They get the copy that is being answered, and may change it.
  using TEvent = THandler<void(TVlHttpWebRequest&)>;
  TEvent BeforeSendRequest;  // of each attempt
  TEvent AfterSendRequest;
  TEvent OnConnected;  // after it, and once at the end
  TEvent AfterRetrieveHeaders;
  TEvent OnAuthenticationNeeded;  // sets other Credentials or Headers
  THandler<void(std::int64_t sent, std::int64_t total, bool& cancel)> BeforeSendData;

  // The answer once its head was read. Redirects, challenges and busy gateways are seen to before.
  // A status from 300 on that remains is an HttpException, with the body as ServerMessage; failures
  // of the connection are thrown as they are, OperationCanceledException when the token is
  // cancelled.
  std::unique_ptr<TVlHttpWebResponse> GetResponse(TVlCancellationToken* token = nullptr) const;

 private:
  void CheckRequest() const;

  TByteView GetWritten() const { return body_ ? TByteView(*body_) : TByteView(); }

  std::shared_ptr<TBytes> body_;  // copies share it until one of them writes
  std::optional<TVlSSLSessionInfo> session_;
};

}  // namespace vornask
