/*
 * Turns a file, PEM or raw DER, into an Ed25519 key by way of the program's own ASN.1 compiler.
 * The DER is tried first as plain key info; when that doesn't fit, libcrypto takes off the
 * encryption and the result goes through the same parser. An EVlError on the way becomes an empty
 * optional.
 */
#include "pubkey/OldEd25519KeyFile.h"

#include <openssl/pkcs12.h>
#include <openssl/x509.h>

#include <algorithm>
#include <memory>

#include "crypto/Curve25519.h"
#include "crypto/LibCrypto.h"
#include "foundation/Base64.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/VlASN1.h"
#include "pubkey/KeyNumbers.h"
#include "pubkey/Pem.h"

namespace vornask {
namespace {

// Without a PEM block of either label the bytes count as DER.
TBytes ToDer(TByteView file) {
  const std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
  for (const char* label : {"PRIVATE KEY", "ENCRYPTED PRIVATE KEY"})
    if (const auto block = ExtractPEMBlock(text, label)) return TBase64::Decode(block->Body);
  return {file.begin(), file.end()};
}

// The key info in an encrypted one; empty when it can't be had.
TSecretBytes Decrypt(TByteView der, std::string_view password) {
  const std::uint8_t* position = der.data();
  const std::unique_ptr<X509_SIG, TFreedBy<X509_SIG_free>> encrypted(
      d2i_X509_SIG(nullptr, &position, static_cast<long>(der.size())));
  if (!encrypted) return {};
  const std::unique_ptr<PKCS8_PRIV_KEY_INFO, TFreedBy<PKCS8_PRIV_KEY_INFO_free>> info(
      PKCS8_decrypt_ex(encrypted.get(), password.data(), static_cast<int>(password.size()),
                       LibCryptoContext(), nullptr));
  if (!info) return {};
  // The first call only measures; the second writes and moves `target` on, hence the copy of the
  // pointer.
  TSecretBytes plain(static_cast<std::size_t>(i2d_PKCS8_PRIV_KEY_INFO(info.get(), nullptr)));
  std::uint8_t* target = plain.data();
  i2d_PKCS8_PRIV_KEY_INFO(info.get(), &target);
  return plain;
}

std::optional<TVlKey> ReadKeyInfo(TByteView der) {
  TVlASN1Compiler compiler;
  // Decrypt hands over an empty buffer for a wrong password, which ends here.
  if (der.empty() || !compiler.ParseData(TVlASN1Description::asn1_Ed25519_PKCS8_KEY_DESC, der))
    return std::nullopt;
  const TByteView value = compiler.GetValueByName("PrivateKeyPoint").ViewAsBytes();
  T32Bytes privateKey;
  if (value.size() != privateKey.size()) return std::nullopt;
  std::copy(value.begin(), value.end(), privateKey.begin());
  // The public point is computed from the private value, not read from the file. The copy on the
  // stack is wiped as soon as the point is known.
  const T32Bytes point = Ed25519PublicKey(privateKey);
  CleanseMemory(privateKey.data(), privateKey.size());
  return MakeKey(
      TECNumbers{TVlECName::ed25519, {point.begin(), point.end()}, {value.begin(), value.end()}});
}

}  // namespace

std::optional<TVlKey> ReadOldEd25519KeyFile(TByteView file, std::string_view password) {
  try {
    const TBytes der = ToDer(file);
    if (auto key = ReadKeyInfo(der)) return key;
    return ReadKeyInfo(Decrypt(der, password));
  } catch (const EVlError&) {
    return std::nullopt;  // no DER
  }
}

}  // namespace vornask
