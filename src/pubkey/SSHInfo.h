// What an SSH server knows of its sessions, and the algorithms that it negotiates. The checks of
// stored users fill in the client's part.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "crypto/CipherFactory.h"
#include "foundation/EnumSet.h"
#include "foundation/Handler.h"
#include "foundation/Text.h"
#include "foundation/VlCollection.h"

namespace vornask {

class TQXVioTcp;

// An algorithm that reads and writes as its name in SSH.
template <class T, std::string_view (*ToName)(T), T (*FromName)(std::string_view)>
struct TVlSSHAlgorithmItem {
  T Algorithm = {};

  std::string GetAsString() const { return std::string(ToName(Algorithm)); }
  // In any case and with blanks around it. The EVlError of its kind for an unknown name.
  void SetAsString(std::string_view name) { Algorithm = FromName(Trim(name)); }
};
using TVlSSHCipherItem =
    TVlSSHAlgorithmItem<TVlSymmetricAlgorithm, CipherFactory::SymmetricAlgorithmToSSHName,
                        CipherFactory::SSHNameToSymmetricAlgorithm>;
using TVlSSHHMacAlgorithmItem =
    TVlSSHAlgorithmItem<TVlHMACAlgorithm, CipherFactory::HMACAlgorithmToSSHName,
                        CipherFactory::SSHNameToHMACAlgorithm>;
using TVlSSHKeyExchangeAlgorithmItem =
    TVlSSHAlgorithmItem<TVlKeyExchangeAlgorithm, CipherFactory::KeyExchangeAlgorithmToSSHName,
                        CipherFactory::SSHNameToKeyExchangeAlgorithm>;
using TVlSSHHostKeyAlgorithmItem =
    TVlSSHAlgorithmItem<TVlAsymmetricAlgorithm, CipherFactory::AsymmetricAlgorithmToSSHName,
                        CipherFactory::SSHNameToAsymmetricAlgorithm>;

using TVlSSHCiphers = TVlCollection<TVlSSHCipherItem>;
using TVlSSHHMacAlgorithms = TVlCollection<TVlSSHHMacAlgorithmItem>;
using TVlSSHKeyExchangeAlgorithms = TVlCollection<TVlSSHKeyExchangeAlgorithmItem>;
using TVlSSHHostKeyAlgorithms = TVlCollection<TVlSSHHostKeyAlgorithmItem>;

enum class TVlSSHProtocol : std::uint8_t { pSSH2 };
enum class TVlChannelType : std::uint8_t {
  ctForwardedLocalToRemote,
  ctForwardedRemoteToLocal,
  ctSession
};
enum class TVlSSHAuthentication : std::uint8_t { atPublicKey, atPassword, atKeyboardInteractive };
enum class TVlSSHChannelPermission : std::uint8_t {
  cpAllowLocalForwarding,
  cpAllowRemoteForwarding,
  cpAllowShell,
  cpAllowSFTP
};
using TVlSSHChannelPermissions = TEnumSet<TVlSSHChannelPermission>;
constexpr TVlSSHChannelPermissions kAllSSHChannelPermissions = {
    TVlSSHChannelPermission::cpAllowLocalForwarding,
    TVlSSHChannelPermission::cpAllowRemoteForwarding, TVlSSHChannelPermission::cpAllowShell,
    TVlSSHChannelPermission::cpAllowSFTP};

// Who signed in, with which rights.
struct TVlSSHConnectionInfo {
  TVlSSHConnectionInfo() = default;
  TVlSSHConnectionInfo(const TVlSSHConnectionInfo&) = delete;
  TVlSSHConnectionInfo& operator=(const TVlSSHConnectionInfo&) = delete;
  virtual ~TVlSSHConnectionInfo() { OnDestroy(*this); }

  std::string UserName, Domain, HomePath;
  std::string ExtData;  // the application's own
  bool OSAuthentication = false;
  TVlSSHChannelPermissions SSHChannelPermissions = kAllSSHChannelPermissions;
  TVlSSHCiphers CiphersClient, CiphersServer;  // for what either side sends
  TVlSSHHMacAlgorithms HMacAlgorithms;
  std::shared_ptr<TQXVioTcp> TCPConnection;
  THandler<void(TVlSSHConnectionInfo&)> OnDestroy;
};
struct TVlSSHClientInfo : TVlSSHConnectionInfo {};

struct TVlSSHChannelInfo {
  explicit TVlSSHChannelInfo(const TVlSSHConnectionInfo& connection)
      : Connection(connection), HomePath(connection.HomePath) {}
  TVlSSHChannelInfo(const TVlSSHChannelInfo&) = delete;
  TVlSSHChannelInfo& operator=(const TVlSSHChannelInfo&) = delete;
  ~TVlSSHChannelInfo() { OnDestroy(*this); }

  const TVlSSHConnectionInfo& Connection;
  std::string HomePath;
  THandler<void(TVlSSHChannelInfo&)> OnDestroy;
};

struct TVlTerminalInfo {
  int Cols = 80, Rows = 25;
  int Height = 480, Width = 640;  // in pixels
  std::string TerminalType = "vt100";
};

struct TSshUtils {
  // What we call ourselves at the start of a connection.
  static std::string_view GetVersionString(bool isSSH1) {
    return isSSH1 ? "SSH-1.5-Tarnel-1.0" : "SSH-2.0-Tarnel_10.5";
  }
};

constexpr std::array<std::string_view, 4> kSizeTexts = {"256M", "512M", "1G", "2G"};
// The bytes that such a text stands for: "1.5M". Without a letter it counts kilobytes. What follows
// the letter is cut off the text. EConvertError when it is no number.
std::int64_t ParseSize(std::string& text);

}  // namespace vornask
