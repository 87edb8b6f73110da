// The answer to a server that wants proof of a password without the password: RFC 7616.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "http/VlRequestMethod.h"
#include "http/VlWebProxy.h"

namespace vornask {

std::string MakeClientNonce();

// The value of the Authorization header for one request. It answers the first challenge of the list
// that it can; nothing when there is none.
std::optional<std::string> BuildDigestAuthorization(
    std::string_view challenges, const TVlNetworkCredential& credentials, TVlRequestMethod method,
    std::string_view target, const std::string& clientNonce = MakeClientNonce());

}  // namespace vornask
