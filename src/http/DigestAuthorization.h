// The answer to a server that wants proof of a password without the password: RFC 7616.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "http/VlRequestMethod.h"
#include "http/VlWebProxy.h"

namespace vornask {

std::string MakeClientNonce();

// The value of the Authorization header for one request; nothing for a challenge of another kind.
std::optional<std::string> BuildDigestAuthorization(
    std::string_view challenge, const TVlNetworkCredential& credentials, TVlRequestMethod method,
    std::string_view target, const std::string& clientNonce = MakeClientNonce());

}  // namespace vornask
