// Status codes of HTTP answers, and the exception that carries one.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "foundation/Exceptions.h"

namespace vornask {

enum class TVlHttpStatusCode : int {
#define HTTP_STATUS(name, code) name = code,
#include "http/HttpStatusCodes.def"
#undef HTTP_STATUS
  scUnknown = 0  // every other number
};

constexpr TVlHttpStatusCode IntToHttpStatusCode(int code) {
  constexpr int kKnown[] = {
#define HTTP_STATUS(name, code) code,
#include "http/HttpStatusCodes.def"
#undef HTTP_STATUS
  };
  for (const int known : kKnown)
    if (known == code) return static_cast<TVlHttpStatusCode>(code);
  return TVlHttpStatusCode::scUnknown;
}

class HttpException : public Exception {
 public:
  HttpException(int statusCode, std::string_view message, std::string serverMessage = {})
      : Exception(message), StatusCode(statusCode), ServerMessage(std::move(serverMessage)) {}

  TVlHttpStatusCode GetStatusCode() const { return IntToHttpStatusCode(StatusCode); }

  int StatusCode;             // 0: none was read
  std::string ServerMessage;  // the body of the answer
};

}  // namespace vornask
