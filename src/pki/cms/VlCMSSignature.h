// The signers of a message: how they sign, and their signatures.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "foundation/EnumSet.h"
#include "pki/cms/VlCMSContentInfo.h"
#include "pki/cms/VlCMSIdentifier.h"

namespace vornask {

// Attributes that are signed together with the digest of the content.
enum class TVlCMSIncludedAttribute : std::uint8_t {
  ciaContentType,
  ciaMessageDigest,
  ciaSigningTime,
  ciaSMIMEAttribute,  // only read: what the signer's mail program understands
};
using TVlCMSIncludedAttributes = TEnumSet<TVlCMSIncludedAttribute>;

// What a mail program understands: algorithms with their parameters, if any.
using TVlCMSSMIMEAttributes = std::vector<TVlASN1Attribute>;
TVlCMSSMIMEAttributes DecodeSMIMEAttributes(TByteView der);
TBytes EncodeSMIMEAttributes(const TVlCMSSMIMEAttributes& attributes);

// Construct it with a certificate that has its private key, change what shall be different, and
// hand it to TVlCMSSignedData::Sign, any number of times.
class TVlCMSSignerInfo {
 public:
  TVlASN1AlgorithmIdentifier DigestAlgorithm{TVlOId("2.16.840.1.101.3.4.2.1"), {}};  // SHA-256
  // For another key than RSA, signing puts the key's own algorithm in place of this one.
  TVlASN1AlgorithmIdentifier SignatureAlgorithm = TVlASN1AlgorithmIdentifier::RSAEncryption();
  TVlCMSSubjectIdentifier Sid;
  TVlPKCS7Attributes SignedAttributes, UnsignedAttributes;
  TVlCMSSMIMEAttributes SMIMEAttributes;
  TCertificatePtr Certificate;

  TVlCMSSignerInfo() = default;
  explicit TVlCMSSignerInfo(
      TCertificatePtr certificate,
      TVlCMSSubjectIdentifierType type = TVlCMSSubjectIdentifierType::sitIssuerAndSerialNumber);

  // Another signer with the same settings.
  void SetCertificate(
      TCertificatePtr certificate,
      TVlCMSSubjectIdentifierType type = TVlCMSSubjectIdentifierType::sitIssuerAndSerialNumber);

  TVlHashAlgorithm GetDigestAlgorithm() const;
  void SetDigestAlgorithm(TVlHashAlgorithm value);
  TVlSignatureAlgorithm GetSignatureAlgorithm() const;
  void SetSignatureAlgorithm(TVlSignatureAlgorithm value);
  int GetVersion() const { return Sid.ChooseVersion(1, 3); }

  // Signing adds those that are included and have no value yet. Without any, the signature is
  // made over the content itself.
  TVlCMSIncludedAttributes GetIncludedAttributes() const { return includedAttributes_; }
  void SetIncludedAttributes(TVlCMSIncludedAttributes value);

  const TVlPKCS7Attribute* FindSignedAttribute(std::string_view oid) const;  // null when missing
  std::string GetContentType() const;
  TBytes GetMessageDigest() const;
  std::optional<std::chrono::sys_seconds> GetSigningTime() const;
  // An empty value removes the attribute.
  void SetContentType(std::string_view oid);
  void SetMessageDigest(TByteView digest);
  void SetSigningTime(std::optional<std::chrono::sys_seconds> time);

  TBytes ComputeContentHash(const TVlCMSContentInfo& content) const;  // seContentDataNotFound
  // Whether the attributes are about this content. seMessageDigestNotExists, seInvalidMessageDigest
  void VerifyMessageDigest(const TVlCMSContentInfo& content) const;

 protected:
  TVlCMSIncludedAttributes includedAttributes_{TVlCMSIncludedAttribute::ciaContentType,
                                               TVlCMSIncludedAttribute::ciaMessageDigest,
                                               TVlCMSIncludedAttribute::ciaSigningTime};

 private:
  void SetAttribute(TVlCMSIncludedAttribute attribute, std::optional<TVlASN1Value> value);
};

class TVlCMSSignature : public TVlCMSSignerInfo {
 public:
  TBytes SignatureValue;

  TVlCMSSignature() = default;
  // Signs.
  TVlCMSSignature(const TVlCMSSignerInfo& signer, const TVlCMSContentInfo& content);

  // Proves that the certificate's key has signed this content; throws when it hasn't. Whether the
  // certificate can be trusted is another question. Without content, as it stands in a message that
  // travels beside it, only the attributes are proved.
  void Verify(const TVlCertificate& certificate, const TVlCMSContentInfo& content) const;
  TSignatureParams GetSignatureParameters() const;

  static TVlCMSSignature Parse(const TVlLexemInfo& node);  // without the certificate
  TBytes Encode() const;

 private:
  void FitSignatureAlgorithm();
  void PrepareSignedAttributes(const TVlCMSContentInfo& content);
  TBytes ComputeSignedDigest(const TVlCMSContentInfo& content) const;
};

}  // namespace vornask
