/*
 * Builds an X.509 version 3 certificate in memory, signs it with the key whose public half it
 * carries, and returns its DER bytes. MakeSelfSignedCertificate owns the X509 object, and the
 * helpers fill in its serial number, names, times and extensions through pointers that still
 * belong to it. Signing has to come last, because the signature covers all of these: a field
 * changed afterwards would make it invalid.
 */
#include "pubkey/SelfSignedCertificate.h"

#include <openssl/asn1.h>
#include <openssl/evp.h>
#include <openssl/x509.h>
#include <openssl/x509v3.h>

#include <array>
#include <memory>

#include "crypto/LibCrypto.h"
#include "crypto/Secret.h"
#include "pubkey/LibCryptoErrors.h"

namespace vornask {
namespace {

void SetTime(ASN1_TIME* field, std::chrono::sys_seconds time) {
  // libcrypto chooses the form by the year: UTCTime up to 2049, GeneralizedTime from 2050 on, as
  // X.509 requires.
  CheckLibCrypto(ASN1_TIME_set(field, time.time_since_epoch().count()) != nullptr);
}

void SetSerialNumber(X509* certificate) {
  std::array<std::uint8_t, 16> random;
  TVlRandom::Random(random);
  // 0x00 becomes 0x40 and 0xFF becomes 0x7F. The clear top bit spares DER a leading zero byte, the
  // set bit below it keeps all 16 bytes significant, and 126 bits stay random.
  random[0] = (random[0] & 0x7F) | 0x40;  // positive and always of the same length
  const std::unique_ptr<BIGNUM, TFreedBy<BN_free>> number(
      BN_bin2bn(random.data(), random.size(), nullptr));
  CheckLibCrypto(BN_to_ASN1_INTEGER(number.get(), X509_get_serialNumber(certificate)) != nullptr);
}

void SetName(X509* certificate, const std::string& hostName) {
  X509_NAME* subject = X509_get_subject_name(certificate);
  // The subject must be complete before it is copied as the issuer. libcrypto takes at most 64
  // characters for a common name, so a longer host name fails here.
  CheckLibCrypto(X509_NAME_add_entry_by_NID(subject, NID_commonName, MBSTRING_UTF8,
                                            reinterpret_cast<const std::uint8_t*>(hostName.data()),
                                            static_cast<int>(hostName.size()), -1, 0) == 1 &&
                 X509_set_issuer_name(certificate, subject) == 1);
}

void AddExtension(X509* certificate, int type, bool isCritical, void* value) {
  // The value is encoded into the certificate and stays the caller's. Flags of 0 refuse a type
  // that is already there.
  CheckLibCrypto(value != nullptr &&
                 X509_add1_ext_i2d(certificate, type, value, isCritical, 0) == 1);
}

void AddExtension(X509* certificate, int type, bool isCritical, const char* value) {
  const std::unique_ptr<X509_EXTENSION, TFreedBy<X509_EXTENSION_free>> extension(
      X509V3_EXT_conf_nid(nullptr, nullptr, type, value));
  // X509_add_ext adds a copy at the end, so that ours is still freed here.
  CheckLibCrypto(extension != nullptr &&
                 X509_EXTENSION_set_critical(extension.get(), isCritical) == 1 &&
                 X509_add_ext(certificate, extension.get(), -1) == 1);
}

// An address is a name of its own kind: clients don't look for it among the host names.
void AddHostName(X509* certificate, const std::string& hostName) {
  const std::unique_ptr<GENERAL_NAMES, TFreedBy<GENERAL_NAMES_free>> names(
      sk_GENERAL_NAME_new_null());
  GENERAL_NAME* name = GENERAL_NAME_new();
  CheckLibCrypto(name != nullptr && sk_GENERAL_NAME_push(names.get(), name) > 0);
  if (ASN1_OCTET_STRING* address = a2i_IPADDRESS(hostName.c_str())) {
    GENERAL_NAME_set0_value(name, GEN_IPADD, address);
  } else {
    ASN1_IA5STRING* text = ASN1_IA5STRING_new();
    CheckLibCrypto(ASN1_STRING_set(text, hostName.data(), static_cast<int>(hostName.size())) == 1);
    GENERAL_NAME_set0_value(name, GEN_DNS, text);
  }
  AddExtension(certificate, NID_subject_alt_name, false, names.get());
}

}  // namespace

TBytes MakeSelfSignedCertificate(const TVlKey& key, const std::string& hostName,
                                 std::chrono::sys_seconds notBefore,
                                 std::chrono::sys_seconds notAfter) {
  const TLibCryptoErrors errors;
  const std::unique_ptr<X509, TFreedBy<X509_free>> holder(X509_new_ex(LibCryptoContext(), nullptr));
  X509* certificate = holder.get();
  CheckLibCrypto(certificate != nullptr && X509_set_version(certificate, X509_VERSION_3) == 1 &&
                 X509_set_pubkey(certificate, key.GetHandle()) == 1);
  SetSerialNumber(certificate);
  SetName(certificate, hostName);
  SetTime(X509_getm_notBefore(certificate), notBefore);
  SetTime(X509_getm_notAfter(certificate), notAfter);
  AddExtension(certificate, NID_basic_constraints, true, "CA:FALSE");
  // With RSA key exchange a TLS client encrypts to this key; the other kinds only sign.
  AddExtension(certificate, NID_key_usage, true,
               key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaRSA
                   ? "digitalSignature,keyEncipherment"
                   : "digitalSignature");
  AddExtension(certificate, NID_ext_key_usage, false, "serverAuth");
  AddHostName(certificate, hostName);

  // Ed25519 hashes within its own algorithm, and libcrypto refuses a digest for it.
  const bool hasOwnDigest = key.GetECName() == TVlECName::ed25519;
  CheckLibCrypto(X509_sign(certificate, key.GetHandle(),
                           hasOwnDigest ? nullptr : LibCryptoDigest(TVlHashAlgorithm::haSHA2_256)) >
                 0);
  TBytes der(static_cast<std::size_t>(i2d_X509(certificate, nullptr)));
  // i2d_X509 moves the pointer it is given past the end, hence a separate one. The call above only
  // measured the length.
  std::uint8_t* target = der.data();
  i2d_X509(certificate, &target);
  return der;
}

}  // namespace vornask
