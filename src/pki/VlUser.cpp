#include "pki/VlUser.h"

#include <array>

#include "crypto/CipherFactory.h"
#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pubkey/KeyRecord.h"
#include "pubkey/SSHData.h"

namespace vornask {
namespace {

using enum TVlUserAuthentication;

constexpr std::uint8_t kStoredVersion = 4;
constexpr std::string_view kPermissionsTag = "SSHPERMS", kExtDataTag = "EXTDATA";

TSecretBytes HashOf(TByteView password) {
  if (password.empty()) return {};
  TBytes digest = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1)->ComputeHash(password);
  std::string text = BytesToHex(digest);
  TSecretBytes result(text.begin(), text.end());
  CleanseMemory(digest.data(), digest.size());
  CleanseMemory(text.data(), text.size());
  return result;
}

// What later versions have added, each behind a tag; unknown tags have no value.
void ReadExtraElement(TSSHDataReader& reader, TVlUser& user) {
  const std::string_view tag = reader.ReadText();
  if (SameTextAscii(tag, kPermissionsTag))
    user.SSHChannelPermissions = TVlSSHChannelPermissions::FromBits(
        reader.ReadUInt32() & kAllSSHChannelPermissions.GetBits());
  else if (SameTextAscii(tag, kExtDataTag))
    user.ExtData = reader.ReadText();
}

}  // namespace

void TVlUser::SetPassword(std::string_view password) {
  if (password == GetPassword()) return;
  hashPassword_ = HashOf(AsBytes(password));
  password_ = TSecretBytes(password.begin(), password.end());
}

void TVlUser::TellSession(TVlSSHClientInfo& client) const {
  client.HomePath = HomePath;
  client.SSHChannelPermissions = SSHChannelPermissions;
  client.ExtData = ExtData;
}

bool TVlUser::CheckUserPass(TVlSSHClientInfo& client, std::string_view password) const {
  TellSession(client);
  client.Domain = Domain;
  client.OSAuthentication = Authentications.Contains(uaOSAuthentication);
  if (!Authentications.Contains(uaPassword)) return false;
  // Digests have one length, so that the time tells nothing about a password's.
  const TSecretBytes expected = password_.empty() ? hashPassword_ : HashOf(password_);
  return EqualSecrets(HashOf(AsBytes(password)), expected);
}

bool TVlUser::CheckUserKey(TVlSSHClientInfo& client, const TVlKey& key) const {
  TellSession(client);
  return Authentications.Contains(uaPublicKey) && Key && Key->IsEqual(key);
}

TSecretBytes TVlUser::WriteUserRecord(std::string_view name, bool withPassword) const {
  TSSHDataStream record;
  record.WriteByte(kStoredVersion);
  record.WriteAString(name);
  for (const auto authentication : {uaPublicKey, uaPassword, uaOSAuthentication})
    record.WriteBool(Authentications.Contains(authentication));
  record.WriteAString(Domain);
  record.WriteAString(HomePath);
  record.WriteString(withPassword ? TByteView(password_) : TByteView());
  record.WriteString(hashPassword_);
  const bool hasKey = Authentications.Contains(uaPublicKey) && Key;
  record.WriteBool(hasKey);
  if (hasKey) record.WriteString(WriteKeyRecord(*Key));
  record.WriteAString(kPermissionsTag);
  record.WriteUInt32(static_cast<std::uint32_t>(SSHChannelPermissions.GetBits()));
  record.WriteAString(kExtDataTag);
  record.WriteAString(ExtData);
  return record.GetData();
}

TVlUser TVlUser::ReadUserRecord(TByteView record, std::string_view name) {
  TVlUser user;
  TSSHDataReader reader(record);
  const std::uint8_t version = reader.ReadByte();
  if (version < 1 || version > kStoredVersion || reader.ReadText() != name)
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  for (const auto authentication : {uaPublicKey, uaPassword, uaOSAuthentication})
    if (reader.ReadBool()) user.Authentications.Add(authentication);
  if (version >= 2) user.Domain = reader.ReadText();
  if (version >= 3) user.HomePath = reader.ReadText();
  user.SetPassword(reader.ReadText());
  if (version >= 2) {
    const TByteView hash = reader.ReadString();
    user.hashPassword_.assign(hash.begin(), hash.end());
  }
  if (reader.ReadBool()) {
    const TByteView key = reader.ReadString();
    if (user.Authentications.Contains(uaPublicKey)) user.Key = ReadKeyRecord(key);
  }
  try {
    while (reader.Rest() > 0) ReadExtraElement(reader, user);
  } catch (const EVlError&) {  // what is cut off can't be anything that we need
  }
  return user;
}

}  // namespace vornask
