// An HTTP request and its response.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/CancellationToken.h"
#include "foundation/Exceptions.h"
#include "foundation/Stream.h"
#include "foundation/ValueStringList.h"
#include "net/QXVio.h"

namespace vornask {

class HttpException : public Exception {
 public:
  HttpException(int statusCode, std::string_view message, std::string serverMessage = {})
      : Exception(message), StatusCode(statusCode), ServerMessage(std::move(serverMessage)) {}
  int StatusCode;  // 0: none was read
  std::string ServerMessage;
};
// Buffered, over a TQXVioTcp or a TVlSSLClient, which is a TQXVio too. A pool lends what lies below
// and takes it back by itself.
class TVlSecureConnection : public TQXVio {
 public:
  bool GetIsSecure() const;
};
class TVlHttpWebResponse {  // the token of GetResponse ends its reads too, so it must outlive the
                            // response
 public:
  int StatusCode = 0;
  TStrValueStringList Headers;
  std::size_t Read(std::span<std::uint8_t> target);  // 0: the end of the body; one cut short throws
  std::string ReadAsString();
  std::int64_t ReadToStream(TStream& stream);
  std::unique_ptr<TVlSecureConnection>
  TakeConnection();  // after a 101, with the bytes that came early
};
class TVlHttpWebRequest {  // its properties are members
 public:
  explicit TVlHttpWebRequest(std::string_view url);
  // Works on a copy that shares the body. Events get the copy: OnAuthenticationNeeded answers by
  // changing it.
  std::unique_ptr<TVlHttpWebResponse> GetResponse(TVlCancellationToken* token = nullptr) const;
  void SaveSSLSessionInfo(
      const TVlHttpWebResponse& response);  // the next call offers its TLS session
};

}  // namespace vornask
