#include "pubkey/KeyFormats.h"

#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pubkey/KeyFile.h"
#include "pubkey/KeyRecord.h"
#include "pubkey/OpenSSHKeyFile.h"
#include "pubkey/PuttyKeyFile.h"
#include "pubkey/SSH2KeyFile.h"
#include "pubkey/StoredRecord.h"

namespace vornask {
namespace {

using enum TVlKeyFormat;

TVlKey ReadPublicLine(std::string_view text, std::string_view) {
  return ReadOpenSSHPublicKey(text);
}

// How the files of SSH programs begin; blocks may have other text before them.
constexpr struct {
  std::string_view Mark;
  bool IsAtStart;
  TVlKey (*Read)(std::string_view text, std::string_view password);
} kTextFormats[] = {{"-----BEGIN OPENSSH PRIVATE KEY-----", false, ReadOpenSSHPrivateKey},
                    {"---- BEGIN SSH2 ", false, ReadSSH2KeyFile},
                    {"PuTTY-User-Key-File-", true, ReadPuttyKeyFile},
                    {"ssh-", true, ReadPublicLine},
                    {"ecdsa-sha2-", true, ReadPublicLine}};

bool IsPKCS(TVlKeyFormat format) {
  return format == kfPKCS1 || format == kfPKCS8 || format == kfPKCS8enc;
}

// A line break in it would add lines of somebody else's choice to the file.
void CheckComment(TVlKeyFormat format, std::string_view comment) {
  if (comment.empty()) return;
  if (IsPKCS(format)) throw EVlError(TVlErrorCode::seNotCompatibleFormatWithComment);
  if (comment.find_first_of("\r\n") != comment.npos)
    throw EVlError(TVlErrorCode::seInvalidInputArgs);
}

}  // namespace

TVlKey ReadKeyOfAnyFormat(TByteView file, std::string_view password,
                          TVlSymmetricAlgorithm recordCipher) {
  if (IsStoredRecord(file)) return ReadKeyRecord(ReadStoredRecord(file, recordCipher, password));
  const std::string_view text = AsText(file);
  for (const auto& format : kTextFormats)
    if (format.IsAtStart ? text.starts_with(format.Mark) : text.find(format.Mark) != text.npos)
      return format.Read(text, password);
  return ReadKeyFile(file, password);
}

TSecretBytes WritePublicKey(const TVlKey& key, TVlKeyFormat format, std::string_view comment) {
  CheckComment(format, comment);
  switch (format) {
    case kfPKCS1:
      return WriteKeyFile(key, true, TKeyStructure::Specific);
    case kfPKCS8:
      return WriteKeyFile(key, true, TKeyStructure::PKCS8);
    case kfOpenSSH:
      return WriteOpenSSHPublicKey(key, comment);
    case kfSSH2:
      return WriteSSH2PublicKeyFile(key, comment);
    default:
      throw EVlError(TVlErrorCode::seNotCompatibleFormatWithPublicKeyOnly);
  }
}

TSecretBytes WritePrivateKey(const TVlKey& key, TVlKeyFormat format, std::string_view password,
                             TVlSymmetricAlgorithm cipher, std::string_view comment) {
  CheckComment(format, comment);
  switch (format) {
    case kfPKCS1:
    case kfPKCS8:
      if (!password.empty()) throw EVlError(TVlErrorCode::seNotCompatibleFormatWithPassphrase);
      return WriteKeyFile(key, false,
                          format == kfPKCS1 ? TKeyStructure::Specific : TKeyStructure::PKCS8);
    case kfPKCS8enc:
      return password.empty() ? WriteKeyFile(key, false, TKeyStructure::PKCS8)
                              : WriteEncryptedKeyFile(key, password, cipher);
    case kfOpenSSH:
      return WriteOpenSSHPrivateKey(key, password, cipher, comment);
    case kfPuTTY:
      return WritePuttyKeyFile(key, password, comment);
    case kfSSH2:
      return WriteSSH2PrivateKeyFile(key, password, comment);
  }
  throw EVlError(TVlErrorCode::seInvalidInputArgs);
}

}  // namespace vornask
