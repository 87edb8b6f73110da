// Makes certificates and revocation lists with libcrypto, which then judges their chains too.
#pragma once

#include <openssl/evp.h>
#include <openssl/x509v3.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "SystemCertificates.h"
#include "pki/VlCertificate.h"

namespace vornask {

using namespace std::chrono_literals;

using TKeyPtr = std::shared_ptr<EVP_PKEY>;

// A fixed moment, in seconds since the epoch, so that certificates made with the default options
// don't depend on the clock. Whoever checks them has to do so as of this time, not the real one.
constexpr std::chrono::sys_seconds kNow(1'790'000'000s);

inline TKeyPtr MakeECKey() { return {EVP_EC_gen("P-256"), EVP_PKEY_free}; }
inline TKeyPtr MakeRSAKey() { return {EVP_RSA_gen(2048), EVP_PKEY_free}; }

// Turns a failure that libcrypto reports by its return value into an exception, so that a test
// stops where the making failed and not later at a puzzling comparison.
inline void Require(bool isMade) {
  if (!isMade) throw std::runtime_error("libcrypto can't make this");
}

// A certificate together with its private key, which is what signing others needs. Copies are
// cheap and share both objects by reference count, so a change through one copy shows in the
// others.
struct TMade {
  std::shared_ptr<X509> Object;
  TKeyPtr Key;

  // Goes by way of DER, so that our own reading starts from the encoded bytes and not from
  // libcrypto's object.
  TCertificatePtr Import() const { return TVlCertificate::Import(DerOf(Object.get())); }
  // Hands over a duplicate of the key, so that Key remains with this object and can go on signing.
  TCertificatePtr ImportWithKey() const {
    return Import()->WithPrivateKey(TVlKey(EVP_PKEY_dup(Key.get())));
  }
};

struct TMakeOptions {
  // Only pointed to, so the issuer must live until MakeCertificate returns; nothing keeps the
  // pointer after that.
  const TMade* Issuer = nullptr;                                  // null: itself
  std::vector<std::pair<const char*, std::string>> Extensions{};  // as in openssl.cnf
  std::chrono::sys_seconds NotBefore = kNow - 24h, NotAfter = kNow + 24h;
  const EVP_MD* Digest = EVP_sha256();
  TKeyPtr Key = nullptr;                                             // null: a new one
  std::vector<std::pair<std::string, std::string>> Attributes = {};  // of the name, beside CN
  // An MBSTRING type tells only how the input is encoded and lets libcrypto pick the ASN.1 string
  // type; a V_ASN1 type instead fixes the type that is written.
  int NameType = MBSTRING_UTF8;
};

// Fills in a certificate and signs it with the issuer's key, or with its own when no issuer is
// given. The order matters: the subject comes before the issuer's name, the public key before the
// extensions, and the signature last.
inline TMade MakeCertificate(const std::string& name, const TMakeOptions& options = {}) {
  // Shared by all calls in the process, so that certificates differ in their serial numbers: the
  // first gets 1001, the next 1002. A revocation list names a certificate by this number, so a
  // repeated one would revoke two.
  static std::atomic<long> serial = 1000;
  TMade made{{X509_new(), X509_free}, options.Key ? options.Key : MakeECKey()};
  X509* object = made.Object.get();
  // The encoded version counts from zero: 0 stands for version 1, 2 for version 3. Extensions
  // exist only in version 3.
  X509_set_version(object, options.Extensions.empty() ? 0 : 2);
  ASN1_INTEGER_set(X509_get_serialNumber(object), ++serial);
  X509_NAME* subject = X509_get_subject_name(object);
  const auto add = [&](const std::string& attribute, const std::string& value) {
    Require(X509_NAME_add_entry_by_txt(subject, attribute.c_str(), options.NameType,
                                       reinterpret_cast<const unsigned char*>(value.c_str()), -1,
                                       -1, 0));
  };
  for (const auto& [attribute, value] : options.Attributes) add(attribute, value);
  // An empty name adds no CN; without Attributes too, the subject stays empty.
  if (!name.empty()) add("CN", name);
  const TMade& issuer = options.Issuer ? *options.Issuer : made;
  // For a self-signed certificate this copies the subject just filled in above, so it can't move
  // before the attributes are added.
  X509_set_issuer_name(object, X509_get_subject_name(issuer.Object.get()));
  ASN1_TIME_set(X509_getm_notBefore(object), options.NotBefore.time_since_epoch().count());
  ASN1_TIME_set(X509_getm_notAfter(object), options.NotAfter.time_since_epoch().count());
  X509_set_pubkey(object, made.Key.get());

  X509V3_CTX context;
  // Gives the extensions their sources: "hash" is computed from the subject's public key, which
  // therefore has to be set by now, and "keyid" is taken from the issuer.
  X509V3_set_ctx(&context, issuer.Object.get(), object, nullptr, nullptr, 0);
  std::vector<std::pair<const char*, std::string>> extensions = options.Extensions;
  if (!extensions.empty()) extensions.emplace_back("subjectKeyIdentifier", "hash");
  // This identifier repeats the issuer's subject key identifier, so it is added only if the issuer
  // has one. An issuer made without extensions has none.
  if (!extensions.empty() && options.Issuer && X509_get0_subject_key_id(issuer.Object.get()))
    extensions.emplace_back("authorityKeyIdentifier", "keyid");
  for (const auto& [extension, value] : extensions) {
    const std::unique_ptr<X509_EXTENSION, TFree<X509_EXTENSION_free>> made(
        X509V3_EXT_nconf(nullptr, &context, extension, value.c_str()));
    // The text may be malformed, in which case there is no extension to add. X509_add_ext stores a
    // copy, so the pointer here still frees its own object.
    Require(made && X509_add_ext(object, made.get(), -1));
  }
  // Signs last, since the signature covers all that was set above. The result is the signature's
  // size, or zero on failure.
  Require(X509_sign(object, issuer.Key.get(), options.Digest) > 0);
  return made;
}

// An issuer of others, with further extensions.
inline TMade MakeIssuer(const std::string& name, const TMade* issuer = nullptr,
                        std::vector<std::pair<const char*, std::string>> extensions = {}) {
  TMakeOptions options{.Issuer = issuer, .Extensions = std::move(extensions)};
  // Because of this extension the list is never empty, so the issuer is of version 3 and has a
  // subject key identifier, to which the certificates it signs can refer.
  options.Extensions.emplace_back("basicConstraints", "critical,CA:true");
  return MakeCertificate(name, options);
}

struct TListOptions {
  // The certificates are used for their serial numbers alone, and the one Reason below goes for
  // all of them.
  std::vector<const TMade*> Revoked = {};
  int Reason = -1;  // as CRLReason numbers them; -1: not given
  std::vector<std::pair<const char*, std::string>> Extensions = {};
  // Without a value the list is written with no time of its next update.
  std::optional<std::chrono::sys_seconds> NextUpdate = kNow + 24h;
  std::chrono::sys_seconds ThisUpdate = kNow - 24h;
};

// Makes a revocation list signed with the issuer's key and returns it as DER. With the default
// options it revokes nothing and is current at kNow.
inline TBytes MakeList(const TMade& issuer, const TListOptions& options = {}) {
  const std::unique_ptr<X509_CRL, TFree<X509_CRL_free>> list(X509_CRL_new());
  // Extensions, both of the list and of its entries, need version 2.
  X509_CRL_set_version(list.get(), X509_CRL_VERSION_2);
  X509_CRL_set_issuer_name(list.get(), X509_get_subject_name(issuer.Object.get()));
  const std::unique_ptr<ASN1_TIME, TFree<ASN1_TIME_free>> time(
      ASN1_TIME_set(nullptr, options.ThisUpdate.time_since_epoch().count()));
  // The list takes a copy, which is why the same time object can be overwritten for the next
  // update.
  X509_CRL_set1_lastUpdate(list.get(), time.get());
  if (options.NextUpdate) {
    ASN1_TIME_set(time.get(), options.NextUpdate->time_since_epoch().count());
    X509_CRL_set1_nextUpdate(list.get(), time.get());
  }
  for (const TMade* certificate : options.Revoked) {
    X509_REVOKED* entry = X509_REVOKED_new();
    X509_REVOKED_set_serialNumber(entry, X509_get_serialNumber(certificate->Object.get()));
    X509_REVOKED_set_revocationDate(entry, time.get());
    // Zero is a reason of its own, so only a negative number leaves the extension out.
    if (options.Reason >= 0) {
      const std::unique_ptr<ASN1_ENUMERATED, TFree<ASN1_ENUMERATED_free>> reason(
          ASN1_ENUMERATED_new());
      ASN1_ENUMERATED_set(reason.get(), options.Reason);
      X509_REVOKED_add1_ext_i2d(entry, NID_crl_reason, reason.get(), 0, 0);
    }
    // Passes the entry to the list, which frees it from then on; hence the plain pointer above.
    X509_CRL_add0_revoked(list.get(), entry);
  }
  X509V3_CTX context;
  X509V3_set_ctx(&context, issuer.Object.get(), nullptr, nullptr, list.get(), 0);
  for (const auto& [extension, value] : options.Extensions) {
    const std::unique_ptr<X509_EXTENSION, TFree<X509_EXTENSION_free>> made(
        X509V3_EXT_nconf(nullptr, &context, extension, value.c_str()));
    Require(made && X509_CRL_add_ext(list.get(), made.get(), -1));
  }
  Require(X509_CRL_sign(list.get(), issuer.Key.get(), EVP_sha256()) > 0);
  TBytes der(static_cast<std::size_t>(i2d_X509_CRL(list.get(), nullptr)));
  unsigned char* end = der.data();
  // Writing moves the pointer it is given past the end, so it gets one of its own. The call with
  // null before it only measured the size.
  i2d_X509_CRL(list.get(), &end);
  return der;
}

// Revocation lists would be kept there.
inline const int kWithoutHome = ::unsetenv("HOME");

// A certificate that names where its revocation list is, and two such lists. For handshakes, which
// go by the clock.
struct TRevocable {
  // Members are initialized in the order of their declaration, so Now and Root are ready when Leaf
  // is made here.
  TRevocable(const std::string& name, const std::string& listAddress)
      : Leaf(MakeCertificate(name, {.Issuer = &Root,
                                    .Extensions = {{"crlDistributionPoints", "URI:" + listAddress}},
                                    .NotBefore = Now - 24h,
                                    .NotAfter = Now + 24h})) {}

  // Read once, so that the certificates and both lists agree on one moment, a day away from either
  // end of their validity.
  const std::chrono::sys_seconds Now =
      std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  const TMade Root = MakeCertificate("Root", {.Extensions = {{"basicConstraints", "CA:true"}},
                                              .NotBefore = Now - 24h,
                                              .NotAfter = Now + 24h});
  const TMade Leaf;
  const TBytes GoodList = MakeList(Root, {.NextUpdate = Now + 24h, .ThisUpdate = Now - 24h});
  // Takes the address of Leaf and reads its serial number at once, so this member must stay
  // declared after Leaf.
  const TBytes BadList =
      MakeList(Root, {.Revoked = {&Leaf}, .NextUpdate = Now + 24h, .ThisUpdate = Now - 24h});
};

}  // namespace vornask
