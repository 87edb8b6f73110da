// An account of an SSH server, as a storage keeps it: how its user may sign in, and with which
// rights.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "crypto/Secret.h"
#include "foundation/EnumSet.h"
#include "pubkey/SSHInfo.h"
#include "pubkey/VlKey.h"

namespace vornask {

enum class TVlUserAuthentication : std::uint8_t { uaPublicKey, uaPassword, uaOSAuthentication };

class TVlUser {
 public:
  std::string Domain, HomePath;
  std::string ExtData;  // the application's own
  TVlSSHChannelPermissions SSHChannelPermissions = kAllSSHChannelPermissions;
  TEnumSet<TVlUserAuthentication> Authentications;
  std::optional<TVlKey> Key;  // counts with uaPublicKey

  void SetPassword(std::string_view password);
  const std::string& GetPassword() const { return password_; }          // empty when only
  const std::string& GetHashPassword() const { return hashPassword_; }  // its digest is known

  // Whether the user is let in. Either tells the session what it may do.
  bool CheckUserPass(TVlSSHClientInfo& client, std::string_view password) const;
  bool CheckUserKey(TVlSSHClientInfo& client, const TVlKey& key) const;

  // The form in which a user is stored, under its name. seWrongDataFormat
  TSecretBytes WriteUserRecord(std::string_view name, bool withPassword) const;
  static TVlUser ReadUserRecord(TByteView record, std::string_view name);

 private:
  void TellSession(TVlSSHClientInfo& client) const;

  std::string password_, hashPassword_;
};

}  // namespace vornask
