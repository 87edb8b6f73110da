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

  // Nothing when it is the current one: what GetPassword answers can always be set again.
  void SetPassword(std::string_view password);
  std::string_view GetPassword() const { return AsText(password_); }          // empty when only
  std::string_view GetHashPassword() const { return AsText(hashPassword_); }  // its digest is known

  // Whether the user is let in. Either tells the session what it may do.
  bool CheckUserPass(TVlSSHClientInfo& client, std::string_view password) const;
  bool CheckUserKey(TVlSSHClientInfo& client, const TVlKey& key) const;

  // The form in which a user is stored, under its name. seWrongDataFormat
  TSecretBytes WriteUserRecord(std::string_view name, bool withPassword) const;
  static TVlUser ReadUserRecord(TByteView record, std::string_view name);

 private:
  void TellSession(TVlSSHClientInfo& client) const;

  TSecretBytes password_, hashPassword_;  // texts
};

}  // namespace vornask
