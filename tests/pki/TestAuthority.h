// Makes certificates and revocation lists with libcrypto, which then judges their chains too.
#pragma once

#include <openssl/evp.h>
#include <openssl/x509v3.h>

#include <chrono>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "SystemCertificates.h"
#include "pki/VlCertificate.h"

namespace vornask {

using namespace std::chrono_literals;

using TKeyPtr = std::shared_ptr<EVP_PKEY>;

constexpr std::chrono::sys_seconds kNow(1'790'000'000s);

inline TKeyPtr MakeECKey() { return {EVP_EC_gen("P-256"), EVP_PKEY_free}; }
inline TKeyPtr MakeRSAKey() { return {EVP_RSA_gen(2048), EVP_PKEY_free}; }

inline void Require(bool isMade) {
  if (!isMade) throw std::runtime_error("libcrypto can't make this");
}

struct TMade {
  std::shared_ptr<X509> Object;
  TKeyPtr Key;

  TCertificatePtr Import() const { return TVlCertificate::Import(DerOf(Object.get())); }
};

struct TMakeOptions {
  const TMade* Issuer = nullptr;                                  // null: itself
  std::vector<std::pair<const char*, std::string>> Extensions{};  // as in openssl.cnf
  std::chrono::sys_seconds NotBefore = kNow - 24h, NotAfter = kNow + 24h;
  const EVP_MD* Digest = EVP_sha256();
  TKeyPtr Key = nullptr;                                             // null: a new one
  std::vector<std::pair<std::string, std::string>> Attributes = {};  // of the name, beside CN
  int NameType = MBSTRING_UTF8;
};

inline TMade MakeCertificate(const std::string& name, const TMakeOptions& options = {}) {
  static long serial = 1000;
  TMade made{{X509_new(), X509_free}, options.Key ? options.Key : MakeECKey()};
  X509* object = made.Object.get();
  X509_set_version(object, options.Extensions.empty() ? 0 : 2);
  ASN1_INTEGER_set(X509_get_serialNumber(object), ++serial);
  X509_NAME* subject = X509_get_subject_name(object);
  const auto add = [&](const std::string& attribute, const std::string& value) {
    Require(X509_NAME_add_entry_by_txt(subject, attribute.c_str(), options.NameType,
                                       reinterpret_cast<const unsigned char*>(value.c_str()), -1,
                                       -1, 0));
  };
  for (const auto& [attribute, value] : options.Attributes) add(attribute, value);
  if (!name.empty()) add("CN", name);
  const TMade& issuer = options.Issuer ? *options.Issuer : made;
  X509_set_issuer_name(object, X509_get_subject_name(issuer.Object.get()));
  ASN1_TIME_set(X509_getm_notBefore(object), options.NotBefore.time_since_epoch().count());
  ASN1_TIME_set(X509_getm_notAfter(object), options.NotAfter.time_since_epoch().count());
  X509_set_pubkey(object, made.Key.get());

  X509V3_CTX context;
  X509V3_set_ctx(&context, issuer.Object.get(), object, nullptr, nullptr, 0);
  std::vector<std::pair<const char*, std::string>> extensions = options.Extensions;
  if (!extensions.empty()) extensions.emplace_back("subjectKeyIdentifier", "hash");
  if (!extensions.empty() && options.Issuer && X509_get0_subject_key_id(issuer.Object.get()))
    extensions.emplace_back("authorityKeyIdentifier", "keyid");
  for (const auto& [extension, value] : extensions) {
    const std::unique_ptr<X509_EXTENSION, TFree<X509_EXTENSION_free>> made(
        X509V3_EXT_nconf(nullptr, &context, extension, value.c_str()));
    Require(made && X509_add_ext(object, made.get(), -1));
  }
  Require(X509_sign(object, issuer.Key.get(), options.Digest) > 0);
  return made;
}

// An issuer of others, with further extensions.
inline TMade MakeIssuer(const std::string& name, const TMade* issuer = nullptr,
                        std::vector<std::pair<const char*, std::string>> extensions = {}) {
  TMakeOptions options{.Issuer = issuer, .Extensions = std::move(extensions)};
  options.Extensions.emplace_back("basicConstraints", "critical,CA:true");
  return MakeCertificate(name, options);
}

}  // namespace vornask
