// X.509 certificates: immutable once read, shared by all threads.
//
// Import reads the frame, the names and the dates. Key and extensions are made when they are first
// asked for, and only then an EVlError says that they can't be.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "crypto/Algorithms.h"
#include "foundation/Bytes.h"
#include "pki/SignedObject.h"
#include "pki/certificate/VlDistinguishedName.h"
#include "pki/certificate/VlExtensions.h"
#include "pubkey/VlKey.h"

namespace vornask {

enum class TVlKeyUsageFlag : std::uint8_t;
class TVlCertificate;
using TCertificatePtr = std::shared_ptr<const TVlCertificate>;

class TVlCertificate {
 public:
  // PEM wherever it stands in the text, or DER. `used` says where the next one may begin.
  // seWrongCertContext
  static TCertificatePtr Import(TByteView file, std::size_t* used = nullptr);
  TBytes Export(TVlCertificateEncoding encoding) const;
  // The same certificate with the private half of its key. seCertKeyCannotBeChanged for any other.
  TCertificatePtr WithPrivateKey(const TVlKey& key) const;

  TByteView GetRawData() const;         // in DER
  int GetVersion() const;               // 3 for all that have extensions
  std::string GetSerialNumber() const;  // 01AB
  std::chrono::sys_seconds GetNotBefore() const;
  std::chrono::sys_seconds GetNotAfter() const;
  const TVlDistinguishedName& GetSubjectName() const;
  const TVlDistinguishedName& GetIssuerName() const;
  // What people call them by: the common name, or what there is instead.
  std::string GetSubject() const;
  std::string GetIssuer() const;
  TVlASN1AlgorithmIdentifier GetSignatureAlgorithm() const;
  TByteView GetSignature() const;
  const TVlExtensions& GetExtensions() const;
  std::string GetSubjectKeyIdentifier() const;  // 01ab; empty when it has none
  // With the private half if the certificate was given it.
  const TVlKey& GetKey() const;
  TBytes GetFingerprint(TVlHashAlgorithm hash) const;
  std::string GetFingerprintText(TVlHashAlgorithm hash) const;  // 01:ab

  // Whether it may issue others: every basic constraints must say so. Their obsolete form can
  // forbid it, but doesn't permit it by itself.
  bool GetIsCA() const;
  // Whether its key may be used so: every key usage must say so, but it needn't have one.
  bool PermitsUsage(TVlKeyUsageFlag usage) const;
  bool GetIsSelfIssued() const;  // by its names alone
  bool GetIsSelfSigned() const;
  // False also when the signature can't be checked. Names don't count.
  bool VerifySignedBy(const TVlCertificate& issuer) const;
  // The same bytes, and both have a private key or neither.
  bool IsEqual(const TVlCertificate& other) const;

 private:
  struct TContent;  // shared by copies with and without a private key

  TVlCertificate(std::shared_ptr<const TContent> content, std::optional<TVlKey> privateKey);

  std::shared_ptr<const TContent> content_;
  std::optional<TVlKey> privateKey_;
};

// The value that says most to people.
std::string GetShortName(const TVlDistinguishedName& name);

}  // namespace vornask
