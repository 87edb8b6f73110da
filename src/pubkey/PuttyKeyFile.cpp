#include "pubkey/PuttyKeyFile.h"

#include <string>

#include "crypto/CipherFactory.h"
#include "foundation/Base64.h"
#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pubkey/KeyNumbers.h"
#include "pubkey/Pem.h"
#include "pubkey/SSHData.h"
#include "pubkey/SSHKeyBlob.h"

namespace vornask {
namespace {

constexpr std::string_view kVersion2 = "PuTTY-User-Key-File-2", kVersion3 = "PuTTY-User-Key-File-3";
constexpr std::string_view kNoCipher = "none", kCipher = "aes256-cbc";
constexpr std::size_t kBlockSize = 16, kCipherKeySize = 32, kLineWidth = 64;

struct TPuttyFile {
  bool IsVersion3 = false;
  std::string_view Type, Encryption, Comment;
  TBytes Public;
  TSecretBytes Private;  // as stored
  TBytes Mac;
};

// Lines of the form "name: value", some followed by as many lines of Base64 as the value says.
class TFileLines {
 public:
  explicit TFileLines(std::string_view text) : rest_(text) {}

  std::string_view ReadLine() {
    if (rest_.empty()) throw EVlError(TVlErrorCode::seWrongDataFormat);
    std::string_view line = TakePart(rest_, '\n');
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
  }
  std::string_view ReadValue(std::string_view name) {
    const std::string_view line = ReadLine();
    if (!line.starts_with(name) || line.substr(name.size(), 2) != ": ")
      throw EVlError(TVlErrorCode::seWrongDataFormat);
    return line.substr(name.size() + 2);
  }
  TBytes ReadBytes(std::string_view name) {
    std::size_t count = 0;
    for (const char digit : ReadValue(name)) {
      if (digit < '0' || digit > '9' || count > rest_.size())
        throw EVlError(TVlErrorCode::seWrongDataFormat);
      count = count * 10 + static_cast<std::size_t>(digit - '0');
    }
    std::string text;
    for (; count > 0; --count) text += ReadLine();
    TBytes bytes = TBase64::Decode(text);
    CleanseMemory(text.data(), text.size());
    return bytes;
  }

 private:
  std::string_view rest_;
};

TPuttyFile ParseFile(std::string_view text) {
  TFileLines lines(text);
  TPuttyFile file;
  file.IsVersion3 = text.starts_with(kVersion3);
  file.Type = lines.ReadValue(file.IsVersion3 ? kVersion3 : kVersion2);
  file.Encryption = lines.ReadValue("Encryption");
  file.Comment = lines.ReadValue("Comment");
  file.Public = lines.ReadBytes("Public-Lines");
  if (file.IsVersion3 && file.Encryption != kNoCipher)
    throw EVlError(TVlErrorCode::seUnsupportedKeyEncryption);
  const TBytes stored = lines.ReadBytes("Private-Lines");
  file.Private.assign(stored.begin(), stored.end());
  file.Mac = HexToBytes(lines.ReadValue("Private-MAC"));
  return file;
}

// Two SHA-1 digests in a row make the key.
std::unique_ptr<TSymmetricAlgorithm> CreateFileCipher(std::string_view passphrase) {
  const auto sha1 = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1);
  TSecretBytes key;
  for (const std::uint8_t part : {0, 1}) {
    const std::uint8_t number[] = {0, 0, 0, part};
    sha1->TransformBlock(number);
    const TBytes digest = sha1->TransformFinalBlock(AsBytes(passphrase));
    key.insert(key.end(), digest.begin(), digest.end());
  }
  key.resize(kCipherKeySize);
  return CipherFactory::CreateCipher(TCipherKind::AES, TCipherMode::cmCBC, key, TBytes(kBlockSize));
}

// Over all that the file says, the private part in plain.
TBytes ComputeMac(const TPuttyFile& file, std::string_view passphrase) {
  TSSHDataStream data;
  for (const std::string_view text : {file.Type, file.Encryption, file.Comment})
    data.WriteAString(text);
  data.WriteString(file.Public);
  data.WriteString(file.Private);
  if (file.IsVersion3)
    return CipherFactory::CreateHMAC(TVlHashAlgorithm::haSHA2_256, {})->ComputeHash(data.GetData());

  const auto sha1 = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1);
  sha1->TransformBlock(AsBytes("putty-private-key-file-mac-key"));
  const TBytes key = sha1->TransformFinalBlock(AsBytes(passphrase));
  return CipherFactory::CreateHMAC(TVlHashAlgorithm::haSHA1, key)->ComputeHash(data.GetData());
}

// The private numbers, read behind the public ones and written.
struct TPrivateReader {
  TSSHDataReader& Reader;

  void operator()(TRSANumbers& key) const {
    for (auto* number : {&key.PrivateExponent, &key.Prime1, &key.Prime2, &key.Coefficient})
      *number = Reader.ReadMPInt();
  }
  void operator()(TDSANumbers& key) const { key.PrivateValue = Reader.ReadMPInt(); }
  void operator()(TECNumbers& key) const {
    const TByteView value = Reader.ReadString();
    key.PrivateValue.assign(value.begin(), value.end());
    // A number with its lowest byte first, so that zeros at the end may be missing.
    if (key.Curve == TVlECName::ed25519) key.PrivateValue.resize(key.Point.size());
  }
};

struct TPrivateWriter {
  TSSHDataStream& Stream;

  void operator()(const TRSANumbers& key) const {
    for (const auto* number : {&key.PrivateExponent, &key.Prime1, &key.Prime2, &key.Coefficient})
      Stream.WriteMPInt(*number);
  }
  void operator()(const TDSANumbers& key) const { Stream.WriteMPInt(key.PrivateValue); }
  void operator()(const TECNumbers& key) const {
    if (key.Curve == TVlECName::ed25519)
      Stream.WriteString(key.PrivateValue);
    else
      Stream.WriteAsBigEndianMPInt(key.PrivateValue);
  }
};

}  // namespace

TVlKey ReadPuttyKeyFile(std::string_view text, std::string_view passphrase) {
  TPuttyFile file = ParseFile(text);
  if (file.Encryption == kNoCipher) {
    passphrase = {};
  } else {
    if (file.Encryption != kCipher) throw EVlError(TVlErrorCode::seUnsupportedKeyEncryption);
    if (passphrase.empty()) throw EVlError(TVlErrorCode::sePasswordNotSpecified);
    if (file.Private.size() % kBlockSize != 0) throw EVlError(TVlErrorCode::seWrongDataFormat);
    CreateFileCipher(passphrase)->Decrypt(file.Private);
  }
  if (!EqualSecrets(ComputeMac(file, passphrase), file.Mac))
    throw EVlError(TVlErrorCode::seBadKeyData);

  TSSHDataReader publicPart(file.Public), privatePart(file.Private);
  TKeyNumbers numbers = GetKeyNumbers(ReadSSHPublicKey(publicPart));
  std::visit(TPrivateReader{privatePart}, numbers);
  return MakeKey(numbers);
}

TSecretBytes WritePuttyKeyFile(const TVlKey& key, std::string_view passphrase,
                               std::string_view comment) {
  const std::string type = SSHKeyType(key);
  TSSHDataStream publicPart, privatePart;
  WriteSSHPublicKey(publicPart, key);
  std::visit(TPrivateWriter{privatePart}, GetPrivateKeyNumbers(key));

  TPuttyFile file = {.Type = type,
                     .Encryption = passphrase.empty() ? kNoCipher : kCipher,
                     .Comment = comment,
                     .Public = publicPart.ToBytes(),
                     .Private = privatePart.GetData(),
                     .Mac = {}};
  if (!passphrase.empty()) {
    TSecretBytes padding(kBlockSize);
    TVlRandom::Random(padding);
    padding.resize((kBlockSize - file.Private.size() % kBlockSize) % kBlockSize);
    file.Private.insert(file.Private.end(), padding.begin(), padding.end());
  }
  file.Mac = ComputeMac(file, passphrase);
  if (!passphrase.empty()) CreateFileCipher(passphrase)->Encrypt(file.Private);

  TSecretBytes text;
  const auto writeValue = [&text](std::string_view name, std::string_view value) {
    AppendText(text, std::string(name).append(": ").append(value).append("\n"));
  };
  const auto writeBytes = [&](std::string_view name, TByteView bytes) {
    constexpr std::size_t kBytesInLine = kLineWidth / 4 * 3;
    writeValue(name, std::to_string((bytes.size() + kBytesInLine - 1) / kBytesInLine));
    AppendBase64Lines(text, bytes, kLineWidth);
  };
  writeValue(kVersion2, file.Type);
  writeValue("Encryption", file.Encryption);
  writeValue("Comment", file.Comment);
  writeBytes("Public-Lines", file.Public);
  writeBytes("Private-Lines", file.Private);
  writeValue("Private-MAC", BytesToHex(file.Mac));
  return text;
}

}  // namespace vornask
