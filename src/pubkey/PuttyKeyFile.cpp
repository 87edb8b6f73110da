/*
 * Reads PuTTY's key files of versions 2 and 3, and writes version 3 with a passphrase and version
 * 2 without. ParseFile takes the lines apart in their fixed order, DeriveKeys makes the cipher
 * key, the IV and the MAC key, and ComputeMac binds the head of the file to the private part in
 * plain. So reading decrypts before it checks the MAC, and writing computes the MAC before it
 * encrypts. The private part holds just the private numbers, and is therefore read into the
 * numbers of the public one.
 */
#include "pubkey/PuttyKeyFile.h"

#include <algorithm>
#include <array>
#include <limits>
#include <string>
#include <utility>

#include "crypto/Argon2.h"
#include "crypto/CipherFactory.h"
#include "foundation/Base64.h"
#include "foundation/Hex.h"
#include "foundation/Numbers.h"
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
constexpr std::size_t kBlockSize = 16, kCipherKeySize = 32, kSaltSize = 16, kLineWidth = 64;

// How an encrypted file of version 3 makes keys of its passphrase.
constexpr std::pair<std::string_view, TArgon2Type> kDerivations[] = {
    {"Argon2id", TArgon2Type::Argon2id},
    {"Argon2i", TArgon2Type::Argon2i},
    {"Argon2d", TArgon2Type::Argon2d}};
constexpr TArgon2Costs kWrittenCosts = {8192, 13, 1};  // PuTTY's own
// What a file may ask for, in KiB: a gigabyte of memory, and seconds of work.
constexpr std::uint32_t kMostMemory = 1 << 20;
// Memory times passes. With the whole gigabyte a file may have 8 passes; what we write, 8192 * 13
// = 106496, is far below.
constexpr std::uint64_t kMostWork = 1 << 23;

struct TDerivation {
  TArgon2Type Type = TArgon2Type::Argon2id;
  TArgon2Costs Costs = kWrittenCosts;
  TBytes Salt;
};

// The views borrow: from the text when reading, from the local type and the caller's comment when
// writing, so these must outlive the object. `Private` is decrypted or encrypted in place.
struct TPuttyFile {
  bool IsVersion3 = false;
  std::string_view Type, Encryption, Comment;
  TSecretBytes Public;
  TDerivation Derivation;  // of an encrypted one of version 3
  TSecretBytes Private;    // as stored
  TBytes Mac;
};

// Lines of the form "name: value", some followed by as many lines of Base64 as the value says.
class TFileLines {
 public:
  explicit TFileLines(std::string_view text) : rest_(text) {}

  // Takes files with either line end, and fails at the end of the text instead of giving empty
  // lines.
  std::string_view ReadLine() {
    if (rest_.empty()) throw EVlError(TVlErrorCode::seWrongDataFormat);
    std::string_view line = TakePart(rest_, '\n');
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
  }
  // Insists on the name, so the calls must come in the order of the file. "Encryption: none" gives
  // "none" for "Encryption".
  std::string_view ReadValue(std::string_view name) {
    const std::string_view line = ReadLine();
    if (!line.starts_with(name) || line.substr(name.size(), 2) != ": ")
      throw EVlError(TVlErrorCode::seWrongDataFormat);
    return line.substr(name.size() + 2);
  }
  std::uint32_t ReadNumber(std::string_view name) {
    std::uint64_t number = 0;
    if (!TryTextToUInt64(ReadValue(name), number) ||
        number > std::numeric_limits<std::uint32_t>::max())
      throw EVlError(TVlErrorCode::seWrongDataFormat);
    return static_cast<std::uint32_t>(number);
  }
  TSecretBytes ReadBytes(std::string_view name) {
    std::uint32_t count = ReadNumber(name);
    TSecretBytes text;
    for (; count > 0; --count) AppendText(text, ReadLine());
    return DecodeSecretBase64(AsText(text));
  }

 private:
  std::string_view rest_;
};

// Reads all five lines first, then judges: an unknown type or too much work is unsupported, costs
// that AreValid refuses are a wrong format. The bindings refer to `derivation.Costs`, so the
// assignments fill it.
TDerivation ReadDerivation(TFileLines& lines) {
  TDerivation derivation;
  const auto* const type = std::ranges::find(kDerivations, lines.ReadValue("Key-Derivation"),
                                             &std::pair<std::string_view, TArgon2Type>::first);
  auto& [memory, passes, lanes] = derivation.Costs;
  memory = lines.ReadNumber("Argon2-Memory");
  passes = lines.ReadNumber("Argon2-Passes");
  lanes = lines.ReadNumber("Argon2-Parallelism");
  derivation.Salt = HexToBytes(lines.ReadValue("Argon2-Salt"));
  // The product is taken in 64 bits, since passes may be near 2^32 and it would otherwise wrap
  // below the limit. `type` may be followed only after this check.
  if (type == std::end(kDerivations) || memory > kMostMemory ||
      std::uint64_t{memory} * passes > kMostWork)
    throw EVlError(TVlErrorCode::seUnsupportedKeyEncryption);
  if (!derivation.Costs.AreValid()) throw EVlError(TVlErrorCode::seWrongDataFormat);
  derivation.Type = type->second;
  return derivation;
}

TPuttyFile ParseFile(std::string_view text) {
  TFileLines lines(text);
  TPuttyFile file;
  file.IsVersion3 = text.starts_with(kVersion3);
  file.Type = lines.ReadValue(file.IsVersion3 ? kVersion3 : kVersion2);
  file.Encryption = lines.ReadValue("Encryption");
  file.Comment = lines.ReadValue("Comment");
  file.Public = lines.ReadBytes("Public-Lines");
  // These lines stand between the two parts, and only in an encrypted file of version 3.
  if (file.IsVersion3 && file.Encryption != kNoCipher) file.Derivation = ReadDerivation(lines);
  file.Private = lines.ReadBytes("Private-Lines");
  file.Mac = HexToBytes(lines.ReadValue("Private-MAC"));
  return file;
}

struct TFileKeys {
  TSecretBytes Cipher, IV, Mac;  // without a passphrase only the last
};

// Version 3 cuts 80 bytes of Argon2 into cipher key (32), IV (16) and MAC key (32); without a
// passphrase the MAC key stays empty. Version 2 takes SHA-1 over a counter and the passphrase
// twice, 40 bytes cut to 32, with zeros as IV, and a separate digest for the MAC key.
TFileKeys DeriveKeys(const TPuttyFile& file, std::string_view passphrase) {
  constexpr std::size_t kMacKeySize = 32;
  if (file.IsVersion3) {
    if (passphrase.empty()) return {};
    const auto& [type, costs, salt] = file.Derivation;
    const TSecretBytes keys = DeriveKeyWithArgon2(type, AsBytes(passphrase), salt, costs,
                                                  kCipherKeySize + kBlockSize + kMacKeySize);
    const auto iv = keys.begin() + kCipherKeySize, mac = iv + kBlockSize;
    return {{keys.begin(), iv}, {iv, mac}, {mac, keys.end()}};
  }

  const auto sha1 = CipherFactory::CreateHash(TVlHashAlgorithm::haSHA1);
  const auto hash = [&](TByteView start) {
    sha1->TransformBlock(start);
    TBytes digest = sha1->TransformFinalBlock(AsBytes(passphrase));
    TSecretBytes key(digest.begin(), digest.end());
    CleanseMemory(digest.data(), digest.size());
    return key;
  };
  TFileKeys keys;
  for (const std::uint8_t part : {0, 1}) {  // two digests in a row
    const TSecretBytes digest = hash(std::array<std::uint8_t, 4>{0, 0, 0, part});
    keys.Cipher.insert(keys.Cipher.end(), digest.begin(), digest.end());
  }
  keys.Cipher.resize(kCipherKeySize);
  keys.IV.resize(kBlockSize);
  keys.Mac = hash(AsBytes("putty-private-key-file-mac-key"));
  return keys;
}

std::unique_ptr<TSymmetricAlgorithm> CreateFileCipher(const TFileKeys& keys) {
  return CipherFactory::CreateCipher(TCipherKind::AES, TCipherMode::cmCBC, keys.Cipher, keys.IV);
}

// Over all that the file says, the private part in plain.
TBytes ComputeMac(const TPuttyFile& file, const TFileKeys& keys) {
  TSSHDataStream data;
  for (const std::string_view text : {file.Type, file.Encryption, file.Comment})
    data.WriteAString(text);
  data.WriteString(file.Public);
  data.WriteString(file.Private);
  const auto hash = file.IsVersion3 ? TVlHashAlgorithm::haSHA2_256 : TVlHashAlgorithm::haSHA1;
  return CipherFactory::CreateHMAC(hash, keys.Mac)->ComputeHash(data.GetData());
}

// The private numbers, read behind the public ones and written.
struct TPrivateReader {
  TSSHDataReader& Reader;

  void operator()(TRSANumbers& key) const {
    for (auto* number : {&key.PrivateExponent, &key.Prime1, &key.Prime2, &key.Coefficient})
      *number = Reader.ReadMPInt();
  }
  void operator()(TDSANumbers& key) const { key.PrivateValue = Reader.ReadMPInt(); }
  // For Ed25519 a value of 31 bytes gets one zero behind it, up to the 32 of the point. The other
  // curves keep the bytes as they stand in the file.
  void operator()(TECNumbers& key) const {
    const TByteView value = Reader.ReadString();
    key.PrivateValue.assign(value.begin(), value.end());
    // A number with its lowest byte first, so that zeros at the end may be missing.
    if (key.Curve == TVlECName::ed25519) key.PrivateValue.resize(key.Point.size());
  }
};

// Mirrors TPrivateReader: order and form must match, as the numbers carry no names.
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

// Cipher, passphrase and size are checked before the slow derivation. A wrong passphrase shows as
// seBadKeyData, when the MAC of the decrypted part doesn't match; the numbers are read only after
// that.
TVlKey ReadPuttyKeyFile(std::string_view text, std::string_view passphrase) {
  TPuttyFile file = ParseFile(text);
  const bool isEncrypted = file.Encryption != kNoCipher;
  if (isEncrypted) {
    if (file.Encryption != kCipher) throw EVlError(TVlErrorCode::seUnsupportedKeyEncryption);
    if (passphrase.empty()) throw EVlError(TVlErrorCode::sePasswordNotSpecified);
    if (file.Private.size() % kBlockSize != 0) throw EVlError(TVlErrorCode::seWrongDataFormat);
  }
  // A passphrase given for an unencrypted file is ignored; it would otherwise enter the MAC key of
  // version 2 and make the check fail.
  const TFileKeys keys = DeriveKeys(file, isEncrypted ? passphrase : std::string_view());
  if (isEncrypted) CreateFileCipher(keys)->Decrypt(file.Private);
  if (!EqualSecrets(ComputeMac(file, keys), file.Mac)) throw EVlError(TVlErrorCode::seBadKeyData);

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

  const bool isEncrypted = !passphrase.empty();
  TPuttyFile file = {.IsVersion3 = isEncrypted,
                     .Type = type,
                     .Encryption = isEncrypted ? kCipher : kNoCipher,
                     .Comment = comment,
                     .Public = publicPart.GetData(),
                     .Derivation = {},
                     .Private = privatePart.GetData(),
                     .Mac = {}};
  if (isEncrypted) {
    file.Derivation.Salt.resize(kSaltSize);
    TVlRandom::Random(file.Derivation.Salt);
    TSecretBytes padding(kBlockSize);
    TVlRandom::Random(padding);
    // The outer remainder makes 16 into 0: 100 bytes get 12 more, 96 get none. The length isn't
    // stored, as the reader takes the numbers it needs and leaves the rest.
    padding.resize((kBlockSize - file.Private.size() % kBlockSize) % kBlockSize);
    file.Private.insert(file.Private.end(), padding.begin(), padding.end());
  }
  // From here on the order matters: the keys need the salt, the MAC needs the padded plain text,
  // and then the part is encrypted.
  const TFileKeys keys = DeriveKeys(file, passphrase);
  file.Mac = ComputeMac(file, keys);
  if (isEncrypted) CreateFileCipher(keys)->Encrypt(file.Private);

  TSecretBytes text;
  const auto writeValue = [&text](std::string_view name, std::string_view value) {
    AppendText(text, std::string(name).append(": ").append(value).append("\n"));
  };
  const auto writeBytes = [&](std::string_view name, TByteView bytes) {
    constexpr std::size_t kBytesInLine = kLineWidth / 4 * 3;
    // Rounded up: 100 bytes make 136 characters, which fill 3 lines of up to 64, from 48 bytes
    // each. The reader takes as many lines as this says.
    writeValue(name, std::to_string((bytes.size() + kBytesInLine - 1) / kBytesInLine));
    AppendBase64Lines(text, bytes, kLineWidth);
  };
  writeValue(file.IsVersion3 ? kVersion3 : kVersion2, file.Type);
  writeValue("Encryption", file.Encryption);
  writeValue("Comment", file.Comment);
  writeBytes("Public-Lines", file.Public);
  if (isEncrypted) {
    const auto& [derivationType, costs, salt] = file.Derivation;
    // The first row has to stay Argon2id, the default type of TDerivation, with which the keys
    // were made.
    writeValue("Key-Derivation", kDerivations[0].first);
    writeValue("Argon2-Memory", std::to_string(costs.Memory));
    writeValue("Argon2-Passes", std::to_string(costs.Passes));
    writeValue("Argon2-Parallelism", std::to_string(costs.Lanes));
    writeValue("Argon2-Salt", BytesToHex(salt));
  }
  writeBytes("Private-Lines", file.Private);
  writeValue("Private-MAC", BytesToHex(file.Mac));
  return text;
}

}  // namespace vornask
