#include "pubkey/SSH2KeyFile.h"

#include <string>

#include "crypto/CipherFactory.h"
#include "foundation/VlErrors.h"
#include "pubkey/KeyNumbers.h"
#include "pubkey/Pem.h"
#include "pubkey/SSHData.h"
#include "pubkey/SSHKeyBlob.h"

namespace vornask {
namespace {

constexpr std::size_t kLineWidth = 70;  // RFC 4716 allows 72
constexpr std::string_view kPublic = "SSH2 PUBLIC KEY", kPrivate = "SSH2 ENCRYPTED PRIVATE KEY";

constexpr std::uint32_t kPrivateMagic = 0x3F6FF9EB;
constexpr std::string_view kRSAType = "if-modn{sign{rsa-pkcs1-sha1},encrypt{rsa-pkcs1v2-oaep}}",
                           kDSAType = "dl-modp{sign{dsa-nist-sha1},dh{plain}}";
constexpr std::string_view kNoCipher = "none", kCipher = "3des-cbc";
constexpr std::size_t kBlockSize = 8, kCipherKeySize = 24;

std::string Boundary(std::string_view kind, std::string_view label) {
  return "---- " + std::string(kind) + " " + std::string(label) + " ----";
}

// Nothing when the text holds no such block.
TSecretBytes ReadBody(std::string_view text, std::string_view label) {
  const std::size_t start = text.find(Boundary("BEGIN", label));
  if (start == text.npos) return {};
  const std::size_t end = text.find(Boundary("END", label), start);
  if (end == text.npos) throw EVlError(TVlErrorCode::seUnexpectedEndStorageContent);
  text = text.substr(start, end - start);
  text.remove_prefix(std::min(text.find('\n'), text.size() - 1) + 1);

  // Head lines have a colon, which Base64 hasn't; a backslash at their end carries them on.
  for (bool goesOn = false;;) {
    const std::string_view line = text.substr(0, text.find('\n'));
    if (!goesOn && line.find(':') == line.npos) break;
    goesOn = line.ends_with('\\') || line.ends_with("\\\r");
    if (line.size() == text.size()) throw EVlError(TVlErrorCode::seWrongDataFormat);
    text.remove_prefix(line.size() + 1);
  }
  return DecodeSecretBase64(text);
}

TSecretBytes WriteFile(TByteView body, std::string_view label, std::string_view comment) {
  TSecretBytes file;
  AppendText(file, Boundary("BEGIN", label) + "\n");
  if (!comment.empty())
    AppendText(file, WriteLines("Comment: \"" + std::string(comment) + "\"", kLineWidth, true));
  AppendBase64Lines(file, body, kLineWidth);
  AppendText(file, Boundary("END", label) + "\n");
  return file;
}

std::unique_ptr<TSymmetricAlgorithm> CreateFileCipher(std::string_view passphrase) {
  const auto md5 = CipherFactory::CreateHash(TVlHashAlgorithm::haMD5);
  const TBytes first = md5->ComputeHash(AsBytes(passphrase));
  md5->TransformBlock(AsBytes(passphrase));
  const TBytes second = md5->TransformFinalBlock(first);
  TSecretBytes key(first.begin(), first.end());
  key.insert(key.end(), second.begin(), second.end());
  key.resize(kCipherKeySize);
  return CipherFactory::CreateCipher(TCipherKind::TripleDES, TCipherMode::cmCBC, key,
                                     TBytes(kBlockSize));
}

TKeyNumbers ReadNumbers(TSSHDataReader& reader, std::string_view type) {
  const auto readAll = [&reader](std::initializer_list<TBigInteger*> numbers) {
    for (TBigInteger* number : numbers) *number = reader.ReadBigIntegerBits();
  };
  if (type == kRSAType) {
    TRSANumbers key;
    readAll({&key.PublicExponent, &key.PrivateExponent, &key.Modulus, &key.Coefficient, &key.Prime2,
             &key.Prime1});
    return key;
  }
  if (type != kDSAType || reader.ReadUInt32() != 0)  // not 0: the number of known parameters
    throw EVlError(TVlErrorCode::seBadKeyAlgorithm);
  TDSANumbers key;
  readAll({&key.P, &key.G, &key.Q, &key.PublicValue, &key.PrivateValue});
  return key;
}

// Answers the type that goes with them.
std::string_view WriteNumbers(TSSHDataStream& stream, const TKeyNumbers& numbers) {
  const auto writeAll = [&stream](std::initializer_list<const TBigInteger*> all) {
    for (const TBigInteger* number : all) stream.WriteBigIntegerBits(*number);
  };
  if (const auto* rsa = std::get_if<TRSANumbers>(&numbers)) {
    writeAll({&rsa->PublicExponent, &rsa->PrivateExponent, &rsa->Modulus, &rsa->Coefficient,
              &rsa->Prime2, &rsa->Prime1});
    return kRSAType;
  }
  if (const auto* dsa = std::get_if<TDSANumbers>(&numbers)) {
    stream.WriteUInt32(0);
    writeAll({&dsa->P, &dsa->G, &dsa->Q, &dsa->PublicValue, &dsa->PrivateValue});
    return kDSAType;
  }
  throw EVlError(TVlErrorCode::seNotCompatibleFormatWithECKey);
}

}  // namespace

TVlKey ReadSSH2KeyFile(std::string_view text, std::string_view passphrase) {
  const TSecretBytes body = ReadBody(text, kPublic);
  if (body.empty()) return ReadSSH2PrivateKeyBlob(ReadBody(text, kPrivate), passphrase);
  TSSHDataReader reader(body);
  return ReadSSHPublicKey(reader);
}

TSecretBytes WriteSSH2PublicKeyFile(const TVlKey& key, std::string_view comment) {
  TSSHDataStream blob;
  WriteSSHPublicKey(blob, key);
  return WriteFile(blob.GetData(), kPublic, comment);
}

TSecretBytes WriteSSH2PrivateKeyFile(const TVlKey& key, std::string_view passphrase,
                                     std::string_view comment) {
  return WriteFile(WriteSSH2PrivateKeyBlob(key, passphrase), kPrivate, comment);
}

TVlKey ReadSSH2PrivateKeyBlob(TByteView blob, std::string_view passphrase) {
  TSSHDataReader reader(blob);
  if (reader.ReadUInt32() != kPrivateMagic) throw EVlError(TVlErrorCode::seWrongDataFormat);
  reader.ReadUInt32();  // the size of the blob
  const std::string_view type = reader.ReadText(), cipher = reader.ReadText();
  const TByteView stored = reader.ReadString();
  TSecretBytes content(stored.begin(), stored.end());
  if (cipher == kCipher) {
    if (passphrase.empty()) throw EVlError(TVlErrorCode::sePasswordNotSpecified);
    if (content.size() % kBlockSize != 0) throw EVlError(TVlErrorCode::seWrongDataFormat);
    CreateFileCipher(passphrase)->Decrypt(content);
  } else if (cipher != kNoCipher) {
    throw EVlError(TVlErrorCode::seUnsupportedKeyEncryption);
  }
  try {
    TSSHDataReader outer(content);
    TSSHDataReader inner(outer.ReadString());
    return MakeKey(ReadNumbers(inner, type));
  } catch (const EVlError&) {
    // There is no check sum: a wrong passphrase shows as numbers without sense.
    if (cipher == kCipher) throw EVlError(TVlErrorCode::seBadKeyData);
    throw;
  }
}

TSecretBytes WriteSSH2PrivateKeyBlob(const TVlKey& key, std::string_view passphrase) {
  TSSHDataStream numbers, content, blob;
  const std::string_view type = WriteNumbers(numbers, GetPrivateKeyNumbers(key));
  content.WriteString(numbers.GetData());
  TSecretBytes stored = content.GetData();
  if (!passphrase.empty()) {
    stored.resize((stored.size() + kBlockSize - 1) / kBlockSize * kBlockSize);
    CreateFileCipher(passphrase)->Encrypt(stored);
  }
  const std::string_view cipher = passphrase.empty() ? kNoCipher : kCipher;
  blob.WriteUInt32(kPrivateMagic);
  // The size counts itself and the magic number, and the three strings with their lengths.
  blob.WriteUInt32(static_cast<std::uint32_t>(5 * sizeof(std::uint32_t) + type.size() +
                                              cipher.size() + stored.size()));
  blob.WriteAString(type);
  blob.WriteAString(cipher);
  blob.WriteString(stored);
  return blob.GetData();
}

}  // namespace vornask
