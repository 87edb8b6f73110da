// How a connection reaches its server: through an HTTP tunnel, a proxy, TLS or SSH. Plain values
// that a connection carries, hands to its transport and that tell pools of connections apart.
#pragma once

#include <cstdint>
#include <string>
#include <tuple>

namespace vornask {

struct THttpOptions {
  bool Enabled = false;
  std::string Url;
  std::string Username;
  std::string Password;
  bool TrustServerCertificate = false;

  // The same tunnel, whether or not it is used.
  bool operator==(const THttpOptions& other) const {
    return std::tie(Url, Username, Password, TrustServerCertificate) ==
           std::tie(other.Url, other.Username, other.Password, other.TrustServerCertificate);
  }
};

enum class TQXSocksVersion : std::uint8_t { svNoSocks, svSocks4, svSocks5 };

struct TProxyOptions {
  std::string Hostname;
  std::int32_t Port = 0;
  std::string Username;
  std::string Password;
  TQXSocksVersion SocksVersion = TQXSocksVersion::svNoSocks;
  bool ResolveDNS = true;
  bool SkipConnect = false;  // the user of the transport sends the HTTP CONNECT request itself

  // The same proxy, whoever resolves the server's name.
  bool operator==(const TProxyOptions& other) const {
    return std::tie(Hostname, Port, Username, Password, SocksVersion, SkipConnect) ==
           std::tie(other.Hostname, other.Port, other.Username, other.Password, other.SocksVersion,
                    other.SkipConnect);
  }
};

struct TSSLOptions {
  bool Enabled = false;
  std::string CA;
  std::string Cert;
  std::string Key;
  std::string Cipher;
  bool IgnoreServerCertificateValidity = false;
  bool IgnoreServerCertificateConstraints = false;
  bool IgnoreServerCertificateInsecurity = false;
  bool TrustServerCertificate = false;

  bool operator==(const TSSLOptions&) const = default;
};

struct TSSHOptions {
  bool Enabled = false;
  std::string Hostname;
  std::int32_t Port = 0;
  std::string Username;
  std::string Password;
  std::string ClientKey;
  std::string ClientKeyPassword;
  std::string ServerKey;
  std::string Path;

  bool operator==(const TSSHOptions&) const = default;
};

}  // namespace vornask
