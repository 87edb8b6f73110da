// The answer to a request: its head, and the body as it is asked for.
//
// It owns the connection. When it goes, a connection from a pool returns there if the whole body
// was read, or little of it is left; any other is closed. The token that GetResponse was given ends
// its reads too. It must outlive the response, and so must the storage of the request's SSLOptions
// and what their handlers use. For one thread at a time, and after a fork for the parent only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/DateTime.h"
#include "foundation/Handler.h"
#include "foundation/Stream.h"
#include "http/HttpBody.h"
#include "http/HttpStatus.h"
#include "http/VlRequestMethod.h"
#include "http/VlSecureConnection.h"
#include "http/VlVersion.h"
#include "http/WebRequestHeaders.h"

namespace vornask {

class TVlHttpWebResponse {
 public:
  // Reads the head of the answer to a request of that method, past those that only announce it.
  TVlHttpWebResponse(std::unique_ptr<TVlSecureConnection> connection, TVlRequestMethod method);
  ~TVlHttpWebResponse();
  TVlHttpWebResponse(const TVlHttpWebResponse&) = delete;
  TVlHttpWebResponse& operator=(const TVlHttpWebResponse&) = delete;

  TVlVersion ProtocolVersion;
  int StatusCode = 0;
  std::string StatusDescription;
  TVlWebHeaderCollection Headers;    // in the order in which they came, names perhaps twice
  std::vector<std::string> Cookies;  // name=value of each one that the server sets
  std::string Location;
  std::string WWWAuthenticate;
  int RetryAfter = 0;               // seconds; 0 also for a date
  std::int64_t ContentLength = -1;  // -1: unknown
  std::string ResponseUri;          // what answered in the end

  // Called after each read; setting the flag ends it with an OperationCanceledException.
  THandler<void(TVlHttpWebResponse&, std::int64_t bytesRead, bool& cancel)> AfterReadData;

  TVlHttpStatusCode GetStatusCode() const { return IntToHttpStatusCode(StatusCode); }
  std::string GetHeaderValue(std::string_view name) const;  // Exception when it is missing
  std::string GetContentEncoding() const { return Headers.GetValue("Content-Encoding"); }
  std::string GetContentType() const { return Headers.GetValue("Content-Type"); }
  std::string GetServer() const { return Headers.GetValue("Server"); }
  TDateTime GetLastModified() const;  // day 0 when absent

  // The body comes as it was sent, compressed or not. 0: its end. One that is cut short or wrongly
  // framed throws HttpException.
  std::size_t Read(std::span<std::uint8_t> target);
  std::string ReadAsString();
  TBytes ReadAsBytes();
  std::int64_t ReadToStream(TStream& stream);
  bool WaitForData(const TDeadline& deadline);  // or for the end

  // For a status that is a failure, with the body as far as it can be read.
  HttpException MakeError();

  void Abort() noexcept {
    if (connection_) connection_->Close();
  }
  // After an upgrade to another protocol, with the bytes that came early. Nothing is left to read.
  std::unique_ptr<TVlSecureConnection> TakeConnection();
  const TVlSecureConnection* GetConnection() const { return connection_.get(); }

 private:
  void ReadHead(std::size_t& limit);
  void ReadStatusLine(std::string_view line);
  void TakeOutHeaders();
  void FindBody(TVlRequestMethod method);
  bool KeepsAlive() const;
  bool SkipBody();

  std::unique_ptr<TVlSecureConnection> connection_;
  std::optional<THttpBody> body_;
  bool leavesHttp_ = false;  // what follows the head is another protocol's
  std::int64_t bytesRead_ = 0;
};

}  // namespace vornask
