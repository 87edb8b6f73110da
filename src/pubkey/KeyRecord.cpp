#include "pubkey/KeyRecord.h"

#include "foundation/VlErrors.h"
#include "pubkey/KeyFile.h"
#include "pubkey/SSHData.h"

namespace vornask {
namespace {

// The private form of SSH has no place for elliptic curves.
constexpr std::uint8_t kSSHKind = 1, kPKCS8Kind = 11;

}  // namespace

TVlKey ReadKeyRecord(TByteView record) {
  TSSHDataReader reader(record);
  const std::uint8_t kind = reader.ReadByte();
  if (kind != kSSHKind && kind != kPKCS8Kind) throw EVlError(TVlErrorCode::seWrongDataFormat);
  const bool isPrivate = reader.ReadBool();
  const TByteView blob = reader.ReadRest();
  if (!isPrivate) return TVlKey::ImportSSHPublicKeyBlob(blob);
  return kind == kPKCS8Kind ? ReadKeyFile(blob, {}) : TVlKey::ReadSSH2EncryptedPrivateKey(blob);
}

TSecretBytes WriteKeyRecord(const TVlKey& key) {
  const bool isPrivate = key.GetIsPrivate();
  const bool isPKCS8 = isPrivate && key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaEC;
  TSSHDataStream record;
  record.WriteByte(isPKCS8 ? kPKCS8Kind : kSSHKind);
  record.WriteBool(isPrivate);
  if (isPKCS8)
    record.WriteBuf(WritePKCS8PrivateKey(key));
  else if (isPrivate)
    record.WriteBuf(key.WriteSSH2EncryptedPrivateKey());
  else
    record.WriteBuf(key.ExportSSHPublicKeyBlob());
  return record.GetData();
}

}  // namespace vornask
