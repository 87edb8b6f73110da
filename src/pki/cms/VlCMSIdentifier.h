// Whom a message means: the certificate of a signer or a recipient, by issuer and serial number or
// by the identifier of its key.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

#include "pki/VlCertificate.h"
#include "pki/asn1/VlASN1.h"

namespace vornask {

enum class TVlCMSSubjectIdentifierType : std::uint8_t {
  sitIssuerAndSerialNumber,
  sitSubjectKeyIdentifier,
  sitKeyIdentifier,  // of a key agreement: the key may have a date
};

// The type says which of the values count.
struct TVlCMSSubjectIdentifier {
  TVlCMSSubjectIdentifierType IdentifierType =
      TVlCMSSubjectIdentifierType::sitIssuerAndSerialNumber;
  TVlDistinguishedName Issuer;
  std::string SerialNumber;          // 01AB, as certificates give it
  std::string SubjectKeyIdentifier;  // 01ab
  std::optional<std::chrono::sys_seconds> Date;

  TVlCMSSubjectIdentifier() = default;
  // seNullSubjectKeyIdentifier for a certificate that has none, where the type needs one.
  explicit TVlCMSSubjectIdentifier(
      const TVlCertificate& certificate,
      TVlCMSSubjectIdentifierType type = TVlCMSSubjectIdentifierType::sitIssuerAndSerialNumber);

  bool MatchesCertificate(const TVlCertificate& certificate) const;

  // The version of a structure with such an identifier. seInvalidIdentifierType for one that only a
  // key agreement can have.
  int ChooseVersion(int withSerialNumber, int withKeyIdentifier) const;

  // Of the alternative that a field has chosen; Encode writes it for such a field.
  static TVlCMSSubjectIdentifier Parse(const TVlLexemInfo& alternative);
  TBytes Encode() const;

  bool operator==(const TVlCMSSubjectIdentifier&) const = default;
};

enum class TVlCMSOriginatorIdentifierOrKeyType : std::uint8_t {
  oitIssuerAndSerialNumber,
  oitSubjectKeyIdentifier,
  oitPublicKeyInfo,
};

// The sender's side of a key agreement, mostly a key made for one message.
struct TVlCMSOriginatorIdentifierOrKey {
  TVlCMSOriginatorIdentifierOrKeyType IdentifierType =
      TVlCMSOriginatorIdentifierOrKeyType::oitIssuerAndSerialNumber;
  TVlDistinguishedName Issuer;
  std::string SerialNumber, SubjectKeyIdentifier;
  TVlASN1AlgorithmIdentifier Algorithm;
  TBytes PublicKey;

  TVlCMSOriginatorIdentifierOrKey() = default;
  // seInvalidInputArgs for oitPublicKeyInfo
  explicit TVlCMSOriginatorIdentifierOrKey(
      const TVlCertificate& certificate,
      TVlCMSOriginatorIdentifierOrKeyType type =
          TVlCMSOriginatorIdentifierOrKeyType::oitIssuerAndSerialNumber);

  static TVlCMSOriginatorIdentifierOrKey Parse(const TVlLexemInfo& alternative);
  TBytes Encode() const;

  bool operator==(const TVlCMSOriginatorIdentifierOrKey&) const = default;
};

}  // namespace vornask
