/*
 * Reads and writes both kinds of OpenSSH key file. Parsing goes from text through Base64 to a
 * binary layout of length-prefixed strings, whose private part is decrypted in place before its
 * numbers are read; writing goes the same way back. TEncryption carries the cipher, the derivation
 * and its options from the file's head to Decrypt, as views of the decoded file, which must
 * therefore outlive it. The derivation is bcrypt, and it makes the key and the IV or nonce in one
 * go.
 */
#include "pubkey/OpenSSHKeyFile.h"

#include <algorithm>
#include <array>
#include <string>

#include "crypto/CipherFactory.h"
#include "foundation/Base64.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pubkey/BcryptKdf.h"
#include "pubkey/Pem.h"
#include "pubkey/SSHData.h"
#include "pubkey/SSHKeyBlob.h"

namespace vornask {
namespace {

constexpr std::string_view kLabel = "OPENSSH PRIVATE KEY";
// The explicit length keeps the zero byte at the end, which is part of the magic: 14 characters
// and the zero.
constexpr std::string_view kMagic("openssh-key-v1\0", 15);
constexpr std::string_view kNone = "none", kBcrypt = "bcrypt";
constexpr std::size_t kLineWidth = 70, kSaltSize = 16, kPlainBlockSize = 8;
// As many as ssh-keygen made for long. The limit keeps a file from occupying us for hours.
constexpr std::uint32_t kWrittenRounds = 16, kMostRounds = 10000;

// Read only. The tag stands behind the encrypted part.
struct TAeadScheme {
  std::string_view Name;
  TCipherKind Cipher;
  // DerivedSize is what bcrypt is asked for, not what gets used: with ChaCha20 it is 64, while the
  // key takes the first 32. It can't be cut to 32, as bcrypt_pbkdf scatters its blocks over the
  // whole output and another size gives other bytes.
  std::size_t KeySize, DerivedSize;
};
constexpr TAeadScheme kAeadSchemes[] = {
    {"aes256-gcm@openssh.com", TCipherKind::AES, 32, 32 + TAeadCipher::kNonceSize},
    {"aes128-gcm@openssh.com", TCipherKind::AES, 16, 16 + TAeadCipher::kNonceSize},
    {"chacha20-poly1305@openssh.com", TCipherKind::ChaCha20, 32, 64}};

struct TEncryption {
  std::string_view Cipher = kNone, Derivation = kNone;
  TByteView Options;
};

std::unique_ptr<TSymmetricAlgorithm> CreateFileCipher(TVlSymmetricAlgorithm cipher,
                                                      std::string_view passphrase, TByteView salt,
                                                      std::uint32_t rounds) {
  const std::size_t keySize = CipherFactory::GetKeySize(cipher);
  // One derivation for both, cut into the key and, behind it, the IV: 32 + 16 bytes for AES-256 in
  // CBC mode.
  const TSecretBytes both =
      DeriveKeyWithBcrypt(passphrase, salt, rounds, keySize + CipherFactory::GetBlockSize(cipher));
  return CipherFactory::CreateCipher(cipher, TByteView(both).first(keySize),
                                     TByteView(both).subspan(keySize));
}

void DecryptAead(TSecretBytes& content, const TAeadScheme& scheme, TByteView derived,
                 TByteView tag) {
  TAeadCipher cipher(scheme.Cipher, derived.first(scheme.KeySize));
  if (scheme.Cipher == TCipherKind::AES) {
    if (!cipher.Open(derived.subspan(scheme.KeySize), {}, content, tag))
      throw EVlError(TVlErrorCode::seBadKeyData);
    return;
  }
  // The key stream of RFC 8439, which works both ways, under a tag that covers the bytes otherwise.
  // As with the ciphers that have no tag, the check numbers tell of a wrong passphrase.
  std::array<std::uint8_t, TAeadCipher::kTagSize> unused;
  cipher.Seal(std::array<std::uint8_t, TAeadCipher::kNonceSize>{}, {}, content, unused);
}

// `tag` is what follows the content.
void Decrypt(TSecretBytes& content, TByteView tag, const TEncryption& encryption,
             std::string_view passphrase) {
  if (encryption.Cipher == kNone) return;
  if (encryption.Derivation != kBcrypt) throw EVlError(TVlErrorCode::seUnsupportedKeyEncryption);
  if (passphrase.empty()) throw EVlError(TVlErrorCode::sePasswordNotSpecified);
  TSSHDataReader options(encryption.Options);
  const TByteView salt = options.ReadString();
  const std::uint32_t rounds = options.ReadUInt32();
  // Checked before the derivation, whose time grows with this number from the file.
  if (rounds > kMostRounds) throw EVlError(TVlErrorCode::seUnsupportedKeyEncryption);

  const auto* scheme = std::ranges::find(kAeadSchemes, encryption.Cipher, &TAeadScheme::Name);
  if (scheme != std::end(kAeadSchemes))
    return DecryptAead(content, *scheme,
                       DeriveKeyWithBcrypt(passphrase, salt, rounds, scheme->DerivedSize), tag);
  const TVlSymmetricAlgorithm cipher = [&] {
    // A name the factory refuses is reported as unsupported encryption, whatever code its EVlError
    // had.
    try {
      return CipherFactory::SSHNameToSymmetricAlgorithm(encryption.Cipher);
    } catch (const EVlError&) {
      throw EVlError(TVlErrorCode::seUnsupportedKeyEncryption);
    }
  }();
  if (content.size() % CipherFactory::GetBlockSize(cipher) != 0)
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  CreateFileCipher(cipher, passphrase, salt, rounds)->Decrypt(content);
}

}  // namespace

// Without a blank the whole text is dropped, and the empty blob is left for ReadSSHPublicKey to
// judge; without a comment the key reaches to the end of the text.
TVlKey ReadOpenSSHPublicKey(std::string_view text) {
  // The type, the key and a comment.
  text.remove_prefix(std::min(text.find(' '), text.size()));
  text = Trim(text);
  const TBytes blob = TBase64::Decode(text.substr(0, text.find_first_of(" \t\r\n")));
  TSSHDataReader reader(blob);
  return ReadSSHPublicKey(reader);
}

TSecretBytes WriteOpenSSHPublicKey(const TVlKey& key, std::string_view comment) {
  TSSHDataStream blob;
  WriteSSHPublicKey(blob, key);
  TSecretBytes line;
  AppendText(line, SSHKeyType(key) + " " + TBase64::Encode(blob.GetData()));
  if (!comment.empty()) AppendText(line, " " + std::string(comment));
  AppendText(line, "\n");
  return line;
}

TVlKey ReadOpenSSHPrivateKey(std::string_view text, std::string_view passphrase) {
  const auto block = ExtractPEMBlock(text, kLabel);
  const TSecretBytes file = DecodeSecretBase64(block ? block->Body : std::string_view());
  TSSHDataReader reader(file);
  const TByteView magic = reader.ReadBytes(kMagic.size());
  if (!std::equal(magic.begin(), magic.end(), kMagic.begin()))
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  // Braces fix the order of evaluation, so the three reads follow the file: cipher, derivation,
  // options.
  const TEncryption encryption = {reader.ReadText(), reader.ReadText(), reader.ReadString()};
  if (reader.ReadUInt32() != 1) throw EVlError(TVlErrorCode::seWrongDataFormat);
  reader.ReadString();  // the public key, which the private one has, too

  const TByteView stored = reader.ReadString();
  TSecretBytes content(stored.begin(), stored.end());
  // By now the reader stands behind the encrypted string, so the rest is the tag; ciphers without
  // one ignore it.
  Decrypt(content, reader.ReadRest(), encryption, passphrase);
  TSSHDataReader privatePart(content);
  // The writer puts one random number here twice. A wrong key turns the two into different ones,
  // except by a chance of about 1 in 2^32.
  const std::uint32_t check = privatePart.ReadUInt32();
  if (privatePart.ReadUInt32() != check) throw EVlError(TVlErrorCode::seBadKeyData);
  return ReadSSHPrivateKey(privatePart);
}

TSecretBytes WriteOpenSSHPrivateKey(const TVlKey& key, std::string_view passphrase,
                                    TVlSymmetricAlgorithm cipher, std::string_view comment) {
  const bool isEncrypted = !passphrase.empty();
  std::array<std::uint8_t, 4> check;
  TVlRandom::Random(check);
  TSSHDataStream content;
  content.WriteBuf(check);
  content.WriteBuf(check);
  WriteSSHPrivateKey(content, key);
  content.WriteAString(comment);
  const std::size_t blockSize = isEncrypted ? CipherFactory::GetBlockSize(cipher) : kPlainBlockSize;
  // Padding counts 1, 2, 3 and on: 131 bytes with blocks of 16 get the bytes 1 to 13 and end at
  // 144. Unencrypted parts are filled up to multiples of 8 as well.
  for (std::uint8_t i = 1; content.GetData().size() % blockSize != 0; ++i) content.WriteByte(i);
  TSecretBytes stored = content.GetData();

  TSSHDataStream options, publicPart, file;
  if (isEncrypted) {
    // Fresh for each file, so that one passphrase gives another key and IV each time.
    std::array<std::uint8_t, kSaltSize> salt;
    TVlRandom::Random(salt);
    options.WriteString(salt);
    options.WriteUInt32(kWrittenRounds);
    CreateFileCipher(cipher, passphrase, salt, kWrittenRounds)->Encrypt(stored);
  }
  WriteSSHPublicKey(publicPart, key);
  file.WriteBuf(AsBytes(kMagic));
  file.WriteAString(isEncrypted ? CipherFactory::SymmetricAlgorithmToSSHName(cipher) : kNone);
  file.WriteAString(isEncrypted ? kBcrypt : kNone);
  // Empty without a passphrase, but still written, as the reader expects the string.
  file.WriteString(options.GetData());
  file.WriteUInt32(1);  // key in the file
  file.WriteString(publicPart.GetData());
  file.WriteString(stored);

  TSecretBytes text;
  AppendText(text, "-----BEGIN " + std::string(kLabel) + "-----\n");
  AppendBase64Lines(text, file.GetData(), kLineWidth);
  AppendText(text, "-----END " + std::string(kLabel) + "-----\n");
  return text;
}

}  // namespace vornask
