// The methods of HTTP requests.
#pragma once

#include <cstdint>
#include <string_view>

namespace vornask {

enum class TVlRequestMethod : std::uint8_t {
  rmGET,
  rmHEAD,
  rmOPTIONS,
  rmPOST,
  rmPUT,
  rmDELETE,
  rmTRACE,
  rmCONNECT,
  rmPATCH
};

constexpr std::string_view GetMethodToken(TVlRequestMethod method) {
  constexpr std::string_view kTokens[] = {"GET",    "HEAD",  "OPTIONS", "POST", "PUT",
                                          "DELETE", "TRACE", "CONNECT", "PATCH"};
  return kTokens[static_cast<std::size_t>(method)];
}

// Whether a request of that method may carry a body.
constexpr bool HasRequestBody(TVlRequestMethod method) {
  return method != TVlRequestMethod::rmGET && method != TVlRequestMethod::rmHEAD &&
         method != TVlRequestMethod::rmCONNECT;
}

}  // namespace vornask
