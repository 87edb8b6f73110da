// Who signs in to a server or proxy, and the proxy itself.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/TransportOptions.h"

namespace vornask {

enum class TVlWebAuthenticationType : std::uint8_t { watBasic, watDigest, watOther };

struct TVlNetworkCredential {
  TVlWebAuthenticationType AuthenticationType = TVlWebAuthenticationType::watBasic;
  std::string Domain = {};  // carried, but none of the methods here needs it
  std::string Password = {};
  std::string UserName = {};
};

struct TVlWebProxy {
  std::string Address = {};  // empty: none
  TVlNetworkCredential Credentials = {};
  std::int32_t Port = 8080;
  TQXSocksVersion SocksVersion = TQXSocksVersion::svNoSocks;  // none: an HTTP proxy

  bool IsHttp() const { return !Address.empty() && SocksVersion == TQXSocksVersion::svNoSocks; }
};

}  // namespace vornask
