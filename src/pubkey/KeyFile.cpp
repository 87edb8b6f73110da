#include "pubkey/KeyFile.h"

#include <openssl/bio.h>
#include <openssl/decoder.h>
#include <openssl/encoder.h>
#include <openssl/evp.h>
#include <openssl/pkcs12.h>
#include <openssl/x509.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <string>

#include "crypto/CipherFactory.h"
#include "crypto/Curve25519.h"
#include "crypto/LibCrypto.h"
#include "foundation/Base64.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/VlASN1.h"
#include "pubkey/KeyNumbers.h"
#include "pubkey/LibCryptoErrors.h"
#include "pubkey/PasswordEncryption.h"
#include "pubkey/Pem.h"

namespace vornask {
namespace {

constexpr int kIterations = 100000;
constexpr std::size_t kLargestFile = 1 << 20;
constexpr std::string_view kPemHeader = "-----BEGIN ";

struct TPassword {
  std::string_view Text;
  bool WasAsked = false;
  TPasswordRounds Rounds = {};
  TByteView File = {};
  BIO* Input = nullptr;  // reads the file
  long Start = 0;        // of what libcrypto reads now
};

// libcrypto itself would repeat a digest as often as the file says.
bool TakeRounds(TPassword& password) {
  const auto start = static_cast<std::size_t>(password.Start);
  const TByteView piece =
      password.File.subspan(start, static_cast<std::size_t>(BIO_tell(password.Input)) - start);
  const std::string_view text = AsText(piece);
  const auto header = text.find(kPemHeader);
  if (header == text.npos) return password.Rounds.TakeForKeyInfo(piece);
  if (text.find(kPemHeader, header + 1) != text.npos) return false;  // which one was read?
  const std::string_view body = text.substr(std::min(text.find('\n', header), text.size()));
  const std::string_view block = body.substr(0, body.find("-----END "));
  if (block.find(kPemCipherMark) != block.npos) return true;  // always a single digest
  return password.Rounds.TakeForKeyInfo(TBase64::Decode(block));
}

int GivePassword(char* target, std::size_t capacity, std::size_t* size, const OSSL_PARAM*,
                 void* argument) try {
  auto& password = *static_cast<TPassword*>(argument);
  password.WasAsked = true;
  if (password.Text.size() > capacity || !TakeRounds(password)) return 0;
  *size = password.Text.copy(target, capacity);
  return 1;
} catch (const std::exception&) {
  return 0;
}

// What a file may hold. Without the right one of these libcrypto also takes the parameters before
// an elliptic-curve key for a key, or a public RSA key for one of Diffie-Hellman.
struct TContent {
  const char *Structure, *KeyType;
  int Selection;
};
constexpr TContent kContents[] = {{nullptr, nullptr, EVP_PKEY_KEYPAIR},
                                  {"SubjectPublicKeyInfo", nullptr, EVP_PKEY_PUBLIC_KEY},
                                  {"type-specific", "RSA", EVP_PKEY_PUBLIC_KEY}};

// Null when there is no such key.
evp_pkey_st* Decode(TByteView file, const TContent& content, TPassword& password) {
  const std::unique_ptr<BIO, TFreedBy<BIO_free>> input(
      BIO_new_mem_buf(file.data(), static_cast<int>(file.size())));
  const bool isPem = AsText(file).find(kPemHeader) != std::string_view::npos;
  EVP_PKEY* key = nullptr;
  const std::unique_ptr<OSSL_DECODER_CTX, TFreedBy<OSSL_DECODER_CTX_free>> decoder(
      OSSL_DECODER_CTX_new_for_pkey(&key, isPem ? "PEM" : nullptr, content.Structure,
                                    content.KeyType, content.Selection, LibCryptoContext(),
                                    nullptr));
  CheckLibCrypto(input != nullptr && decoder != nullptr &&
                 OSSL_DECODER_CTX_set_passphrase_cb(decoder.get(), GivePassword, &password) == 1);
  // Each call reads one PEM block or one element of DER, and others may stand before the key. When
  // it isn't told that the file is PEM, it looks through all the rest for a block each time.
  constexpr int kMostElements = 8;
  password.File = file;
  password.Input = input.get();
  password.Start = 0;
  for (int read = 1; OSSL_DECODER_from_bio(decoder.get(), input.get()) != 1; ++read) {
    const long next = BIO_tell(input.get());
    if (BIO_eof(input.get()) || next <= password.Start || (!isPem && read == kMostElements)) break;
    password.Start = next;
  }
  return key;
}

// Storages of old versions gave the algorithm of Ed25519 keys parameters. RFC 8410 forbids them,
// and libcrypto refuses the key.
std::optional<TVlKey> ReadOldEd25519Key(TByteView keyInfo) {
  TVlASN1Compiler compiler;
  if (!compiler.ParseData(TVlASN1Description::asn1_Ed25519_PKCS8_KEY_DESC, keyInfo))
    return std::nullopt;
  const TByteView value = compiler.GetValueByName("PrivateKeyPoint").ViewAsBytes();
  TSecretArray<32> privateKey;
  if (value.size() != privateKey.size()) return std::nullopt;
  std::copy(value.begin(), value.end(), privateKey.begin());
  const T32Bytes point = Ed25519PublicKey(privateKey);
  return MakeKey(
      TECNumbers{TVlECName::ed25519, {point.begin(), point.end()}, {value.begin(), value.end()}});
}

// What libcrypto can't read: such keys, and those that an old cipher protects.
std::optional<TVlKey> ReadOldKeyFile(TByteView file, TPassword& password) {
  const std::string_view text = AsText(file);
  try {
    if (text.find(kPemCipherMark) != text.npos) {
      password.WasAsked = true;
      const TSecretBytes der = DecryptPemKey(text, password.Text);
      evp_pkey_st* key = der.empty() ? nullptr : Decode(der, kContents[0], password);
      return key != nullptr ? std::optional(TVlKey(key)) : std::nullopt;
    }
    TBytes der(file.begin(), file.end());
    for (const char* label : {"PRIVATE KEY", "ENCRYPTED PRIVATE KEY"})
      if (const auto block = ExtractPEMBlock(text, label)) der = TBase64::Decode(block->Body);
    if (auto key = ReadOldEd25519Key(der)) return key;
    const TSecretBytes keyInfo = DecryptKeyInfo(der, password.Text);
    if (keyInfo.empty()) return std::nullopt;
    if (evp_pkey_st* key = Decode(keyInfo, kContents[0], password)) return TVlKey(key);
    return ReadOldEd25519Key(keyInfo);
  } catch (const EVlError&) {
    return std::nullopt;  // it is something else
  }
}

bool HasSpecificForm(const TVlKey& key, bool publicOnly) {
  if (key.GetIsPSSOnly()) return false;  // the form would lose that
  if (publicOnly) return key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaRSA;
  return key.GetECName() != TVlECName::x25519 && key.GetECName() != TVlECName::ed25519;
}

TSecretBytes Encode(const TVlKey& key, bool publicOnly, const char* format, const char* structure) {
  const TLibCryptoErrors errors;
  if (!publicOnly && !key.GetIsPrivate()) throw EVlError(TVlErrorCode::seKeyNotPrivate);
  const std::unique_ptr<OSSL_ENCODER_CTX, TFreedBy<OSSL_ENCODER_CTX_free>> encoder(
      OSSL_ENCODER_CTX_new_for_pkey(key.GetHandle(),
                                    publicOnly ? EVP_PKEY_PUBLIC_KEY : EVP_PKEY_KEYPAIR, format,
                                    structure, nullptr));
  std::uint8_t* data = nullptr;
  std::size_t size = 0;
  CheckLibCrypto(encoder != nullptr && OSSL_ENCODER_to_data(encoder.get(), &data, &size) == 1);
  TSecretBytes file(data, data + size);
  OPENSSL_clear_free(data, size);
  return file;
}

}  // namespace

TVlKey ReadKeyFile(TByteView file, std::string_view password) {
  if (file.empty() || file.size() > kLargestFile) throw EVlError(TVlErrorCode::seWrongDataFormat);
  const TLibCryptoErrors errors;
  TPassword given{password};
  for (const TContent& content : kContents)
    if (evp_pkey_st* key = Decode(file, content, given)) return TVlKey(key);
  if (const auto key = ReadOldKeyFile(file, given)) return *key;
  if (!given.WasAsked) throw EVlError(TVlErrorCode::seWrongDataFormat);
  throw EVlError(password.empty() ? TVlErrorCode::sePasswordNotSpecified
                                  : TVlErrorCode::seBadKeyData);
}

TSecretBytes WriteKeyFile(const TVlKey& key, bool publicOnly, TKeyStructure structure) {
  const char* general = publicOnly ? "SubjectPublicKeyInfo" : "PrivateKeyInfo";
  const bool hasSpecific = structure == TKeyStructure::Specific && HasSpecificForm(key, publicOnly);
  return Encode(key, publicOnly, "PEM", hasSpecific ? "type-specific" : general);
}

TSecretBytes WritePKCS8PrivateKey(const TVlKey& key) {
  return Encode(key, false, "DER", "PrivateKeyInfo");
}

TSecretBytes WriteEncryptedKeyFile(const TVlKey& key, std::string_view password,
                                   TVlSymmetricAlgorithm cipher) {
  const TLibCryptoErrors errors;
  if (!key.GetIsPrivate()) throw EVlError(TVlErrorCode::seKeyNotPrivate);
  const std::string oid(CipherFactory::SymmetricAlgorithmToOid(cipher));
  const std::unique_ptr<EVP_CIPHER, TFreedBy<EVP_CIPHER_free>> fetched(
      EVP_CIPHER_fetch(LibCryptoContext(), oid.c_str(), nullptr));
  const std::unique_ptr<PKCS8_PRIV_KEY_INFO, TFreedBy<PKCS8_PRIV_KEY_INFO_free>> content(
      EVP_PKEY2PKCS8(key.GetHandle()));
  CheckLibCrypto(fetched != nullptr && content != nullptr);

  // HMAC with SHA-1 is the default of the format. Another would have to be named in a field that
  // older readers of the same storage pass over.
  std::unique_ptr<X509_ALGOR, TFreedBy<X509_ALGOR_free>> algorithm(PKCS5_pbe2_set_iv_ex(
      fetched.get(), kIterations, nullptr, 0, nullptr, NID_hmacWithSHA1, LibCryptoContext()));
  CheckLibCrypto(algorithm != nullptr);
  const std::unique_ptr<X509_SIG, TFreedBy<X509_SIG_free>> encrypted(
      PKCS8_set0_pbe_ex(password.data(), static_cast<int>(password.size()), content.get(),
                        algorithm.get(), LibCryptoContext(), nullptr));
  CheckLibCrypto(encrypted != nullptr);
  static_cast<void>(algorithm.release());  // now part of the result

  TBytes der(static_cast<std::size_t>(i2d_X509_SIG(encrypted.get(), nullptr)));
  std::uint8_t* target = der.data();
  i2d_X509_SIG(encrypted.get(), &target);
  const std::string text = WritePEMBlock("ENCRYPTED PRIVATE KEY", der);
  return {text.begin(), text.end()};
}

}  // namespace vornask
