#include "pki/cms/VlCMSSignature.h"

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "crypto/Secret.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Values.h"
#include "pki/cms/VlCMSData.h"

namespace vornask {
namespace {

using enum TVlCMSIncludedAttribute;
using enum TVlHashAlgorithm;
using enum TVlSignatureAlgorithm;
using enum TVlASN1DataType;
using std::chrono::sys_seconds;

constexpr struct {
  TVlCMSIncludedAttribute Attribute;
  std::string_view OId;
} kAttributes[] = {{ciaContentType, "1.2.840.113549.1.9.3"},
                   {ciaMessageDigest, "1.2.840.113549.1.9.4"},
                   {ciaSigningTime, "1.2.840.113549.1.9.5"},
                   {ciaSMIMEAttribute, "1.2.840.113549.1.9.15"}};

std::string_view OidOf(TVlCMSIncludedAttribute attribute) {
  return kAttributes[static_cast<std::size_t>(attribute)].OId;
}

constexpr struct {
  TVlHashAlgorithm Digest;
  TVlSignatureAlgorithm ECDSA, DSA;
} kAlgorithmsByDigest[] = {{haSHA1, saECDSA_SHA1, saDSA_SHA1},
                           {haSHA2_224, saECDSA_SHA224, saDSA_SHA224},
                           {haSHA2_256, saECDSA_SHA256, saDSA_SHA256},
                           {haSHA2_384, saECDSA_SHA384, saUnknown},
                           {haSHA2_512, saECDSA_SHA512, saUnknown}};

TVlSignatureAlgorithm AlgorithmOf(const TVlKey& key, TVlHashAlgorithm digest) {
  if (key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaRSA)
    return key.GetIsPSSOnly() ? saRSA_PSS_Encryption : saRSA_Encryption;
  for (const auto& row : kAlgorithmsByDigest)
    if (row.Digest == digest)
      return key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaEC ? row.ECDSA : row.DSA;
  return saUnknown;
}

}  // namespace

TVlCMSSMIMEAttributes DecodeSMIMEAttributes(TByteView der) {
  TVlASN1Compiler compiler;
  if (!compiler.ParseData(TVlASN1Description::asn1_SMIME_ATTRIBUTE_DESC, der))
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  TVlCMSSMIMEAttributes attributes;
  for (const TVlLexemInfo& item : compiler.GetValueByName("Attrs").GetItems())
    attributes.push_back(TVlASN1Attribute::Parse(item));
  return attributes;
}

TBytes EncodeSMIMEAttributes(const TVlCMSSMIMEAttributes& attributes) {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_SMIME_ATTRIBUTE_DESC);
  TVlLexemInfo& list = compiler.GetValueByName("Attrs");
  list.SetCount(attributes.size());
  for (std::size_t i = 0; i < attributes.size(); ++i) {
    TVlLexemInfo& item = list.GetItem(i);
    item.GetValueByName("AttrType").SetAsOID(attributes[i].OId.GetValue());
    const TBytes& value = attributes[i].Value.GetEncodedData();
    if (!value.empty()) item.GetValueByName("AttrValue").SetEncodedData(value);
  }
  return compiler.Build();
}

// --- signer info -------------------------------------------------------------------------------

TVlCMSSignerInfo::TVlCMSSignerInfo(TCertificatePtr certificate, TVlCMSSubjectIdentifierType type) {
  SetCertificate(std::move(certificate), type);
}

void TVlCMSSignerInfo::SetCertificate(TCertificatePtr certificate,
                                      TVlCMSSubjectIdentifierType type) {
  if (!certificate) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  Sid = TVlCMSSubjectIdentifier(*certificate, type);
  Certificate = std::move(certificate);
}

TVlHashAlgorithm TVlCMSSignerInfo::GetDigestAlgorithm() const {
  return CipherFactory::OidToHashAlgorithm(DigestAlgorithm.Algorithm.GetValue());
}
void TVlCMSSignerInfo::SetDigestAlgorithm(TVlHashAlgorithm value) {
  DigestAlgorithm.Algorithm.SetValue(CipherFactory::HashAlgorithmToOid(value));
}

TVlSignatureAlgorithm TVlCMSSignerInfo::GetSignatureAlgorithm() const {
  return CipherFactory::OidToSignatureAlgorithm(SignatureAlgorithm.Algorithm.GetValue());
}
void TVlCMSSignerInfo::SetSignatureAlgorithm(TVlSignatureAlgorithm value) {
  SignatureAlgorithm =
      value == saRSA_Encryption
          ? TVlASN1AlgorithmIdentifier::RSAEncryption()
          : TVlASN1AlgorithmIdentifier{
                TVlOId(std::string(CipherFactory::SignatureAlgorithmToOid(value))), {}};
}

void TVlCMSSignerInfo::SetIncludedAttributes(TVlCMSIncludedAttributes value) {
  for (const auto& row : kAttributes)
    if (!value.Contains(row.Attribute)) SetAttribute(row.Attribute, std::nullopt);
  includedAttributes_ = value;
}

const TVlPKCS7Attribute* TVlCMSSignerInfo::FindSignedAttribute(std::string_view oid) const {
  const auto found = std::ranges::find_if(
      SignedAttributes, [&](const auto& attribute) { return attribute.OId.GetValue() == oid; });
  return found == SignedAttributes.end() || found->Values.empty() ? nullptr : &*found;
}

std::string TVlCMSSignerInfo::GetContentType() const {
  const auto* attribute = FindSignedAttribute(OidOf(ciaContentType));
  return attribute ? attribute->Values.front().GetAsString() : "";
}
TBytes TVlCMSSignerInfo::GetMessageDigest() const {
  const auto* attribute = FindSignedAttribute(OidOf(ciaMessageDigest));
  if (!attribute) return {};
  const TByteView digest = attribute->Values.front().GetContent();
  return TBytes(digest.begin(), digest.end());
}
std::optional<sys_seconds> TVlCMSSignerInfo::GetSigningTime() const {
  const auto* attribute = FindSignedAttribute(OidOf(ciaSigningTime));
  if (!attribute) return std::nullopt;
  const TVlASN1Value& time = attribute->Values.front();
  return TVlASN1Reader::ReadDateTime(time.GetDataType(), time.GetContent());
}

void TVlCMSSignerInfo::SetAttribute(TVlCMSIncludedAttribute attribute,
                                    std::optional<TVlASN1Value> value) {
  const std::string_view oid = OidOf(attribute);
  std::erase_if(SignedAttributes, [&](const auto& a) { return a.OId.GetValue() == oid; });
  includedAttributes_.Remove(attribute);
  if (!value) return;
  includedAttributes_.Add(attribute);
  SignedAttributes.push_back({TVlOId(std::string(oid)), {*std::move(value)}});
}

void TVlCMSSignerInfo::SetContentType(std::string_view oid) {
  std::optional<TVlASN1Value> value;
  if (!oid.empty()) value.emplace(dtObjectIdentifier, oid);
  SetAttribute(ciaContentType, std::move(value));
}
void TVlCMSSignerInfo::SetMessageDigest(TByteView digest) {
  std::optional<TVlASN1Value> value;
  if (!digest.empty()) value.emplace(dtOctetString, digest);
  SetAttribute(ciaMessageDigest, std::move(value));
}
void TVlCMSSignerInfo::SetSigningTime(std::optional<sys_seconds> time) {
  // RFC 5652, 11.3: "Dates with year values before 1950 or after 2049 MUST be encoded as
  // GeneralizedTime."
  constexpr sys_seconds kFrom = std::chrono::sys_days(std::chrono::January / 1 / 1950),
                        kTo = std::chrono::sys_days(std::chrono::January / 1 / 2050);
  std::optional<TVlASN1Value> value;
  if (time) {
    const auto type = *time >= kFrom && *time < kTo ? dtUTCTime : dtGeneralizedTime;
    value.emplace(type, TByteView(TVlASN1Writer::WriteDateTime(type, *time)));
  }
  SetAttribute(ciaSigningTime, std::move(value));
}

TBytes TVlCMSSignerInfo::ComputeContentHash(const TVlCMSContentInfo& content) const {
  if (!content.GetIsPresent()) throw EVlError(TVlErrorCode::seContentDataNotFound);
  const auto hash = CipherFactory::CreateHash(GetDigestAlgorithm());
  content.ForEachChunk([&](TBytes& chunk, bool) { hash->TransformBlock(chunk); });
  return hash->TransformFinalBlock({});
}

void TVlCMSSignerInfo::VerifyMessageDigest(const TVlCMSContentInfo& content) const {
  const TBytes digest = GetMessageDigest();
  if (digest.empty()) throw EVlError(TVlErrorCode::seMessageDigestNotExists);
  if (!EqualSecrets(digest, ComputeContentHash(content)))
    throw EVlError(TVlErrorCode::seInvalidMessageDigest);
}

// --- signature ---------------------------------------------------------------------------------

TVlCMSSignature::TVlCMSSignature(const TVlCMSSignerInfo& signer, const TVlCMSContentInfo& content)
    : TVlCMSSignerInfo(signer) {
  if (!Certificate) throw EVlError(TVlErrorCode::seCertificateNotExists);
  const TVlKey& key = Certificate->GetKey();
  CheckKeySize(key);
  FitSignatureAlgorithm();
  PrepareSignedAttributes(content);
  SignatureValue = key.SignHash(ComputeSignedDigest(content), GetSignatureParameters());
}

void TVlCMSSignature::FitSignatureAlgorithm() {
  const TVlHashAlgorithm digest = GetDigestAlgorithm();
  if (GetSignatureAlgorithm() == saRSA_Encryption)
    SetSignatureAlgorithm(AlgorithmOf(Certificate->GetKey(), digest));
  if (GetSignatureAlgorithm() != saRSA_PSS_Encryption || !SignatureAlgorithm.Parameters.empty())
    return;
  TVlPSSParams params;  // RFC 4056, 3: the digest of the content is the one of the signature
  params.HashAlgorithm = params.MaskGenHashAlgorithm = digest;
  params.SaltLength = static_cast<int>(CipherFactory::GetHashSize(digest));
  SignatureAlgorithm.Parameters = params.Encode();
}

void TVlCMSSignature::PrepareSignedAttributes(const TVlCMSContentInfo& content) {
  if (includedAttributes_.IsEmpty() && SignedAttributes.empty()) return;
  // RFC 5652, 5.3: attributes without these two would leave the content unsigned.
  if (GetContentType().empty()) SetContentType(content.ContentType.GetValue());
  if (GetMessageDigest().empty()) SetMessageDigest(ComputeContentHash(content));
  if (includedAttributes_.Contains(ciaSigningTime) && !GetSigningTime())
    SetSigningTime(std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()));
  // DER sorts sets, and so do verifiers that encode the attributes anew.
  std::ranges::sort(SignedAttributes, {}, &TVlPKCS7Attribute::Encode);
}

TBytes TVlCMSSignature::ComputeSignedDigest(const TVlCMSContentInfo& content) const {
  if (SignedAttributes.empty()) return ComputeContentHash(content);
  // RFC 5652, 5.4: not with the tag that they have in the message, but as a plain set.
  return CipherFactory::CreateHash(GetDigestAlgorithm())
      ->ComputeHash(EncodePKCS7Attributes(SignedAttributes));
}

TSignatureParams TVlCMSSignature::GetSignatureParameters() const {
  TSignatureParams params;
  const TVlSignatureAlgorithm algorithm = GetSignatureAlgorithm();
  if (algorithm == saRSA_PSS_Encryption) {
    if (!SignatureAlgorithm.Parameters.empty())
      params.PSS = TVlPSSParams::Decode(SignatureAlgorithm.Parameters);
    params.Padding = TVlPaddingMode::pmPSS;
    params.Hash = params.PSS.HashAlgorithm;
  } else {
    params.Hash = CipherFactory::SignatureAlgorithmToHashAlgorithm(algorithm);
  }
  if (params.Hash == haNone) params.Hash = GetDigestAlgorithm();
  return params;
}

void TVlCMSSignature::Verify(const TVlCertificate& certificate,
                             const TVlCMSContentInfo& content) const {
  if (SignatureValue.empty()) throw EVlError(TVlErrorCode::seSignatureNotFound);
  if (!SignedAttributes.empty()) {
    if (content.GetIsPresent()) VerifyMessageDigest(content);
    const std::string type = GetContentType();
    if (!type.empty() && type != content.ContentType.GetValue())
      throw EVlError(TVlErrorCode::seInvalidMessageDigest);
  }
  if (!certificate.GetKey().VerifyHashSign(ComputeSignedDigest(content), SignatureValue,
                                           GetSignatureParameters()))
    throw EVlError(TVlErrorCode::seInvalidSignature);
}

TVlCMSSignature TVlCMSSignature::Parse(const TVlLexemInfo& node) {
  TVlCMSSignature signature;
  signature.Sid = TVlCMSSubjectIdentifier::Parse(node.GetValueByName("Sid"));
  signature.DigestAlgorithm =
      TVlASN1AlgorithmIdentifier::Parse(node.GetValueByName("DigestAlgorithm"));
  signature.SignatureAlgorithm =
      TVlASN1AlgorithmIdentifier::Parse(node.GetValueByName("SignatureAlgorithm"));
  signature.SignedAttributes = ParsePKCS7Attributes(node.GetValueByName("SignedAttrs"));
  signature.UnsignedAttributes = ParsePKCS7Attributes(node.GetValueByName("UnsignedAttrs"));
  signature.SignatureValue = node.GetValueByName("Signature").GetAsBytes();

  signature.includedAttributes_ = {};
  for (const auto& row : kAttributes)
    if (signature.FindSignedAttribute(row.OId)) signature.includedAttributes_.Add(row.Attribute);
  if (const auto* capabilities = signature.FindSignedAttribute(OidOf(ciaSMIMEAttribute)))
    signature.SMIMEAttributes = DecodeSMIMEAttributes(capabilities->Values.front().GetContent());
  return signature;
}

TBytes TVlCMSSignature::Encode() const {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_SIGNER_INFO_DESC);
  compiler.GetValueByName("Version").SetAsInteger(GetVersion());
  compiler.GetValueByName("Sid").SetEncodedData(Sid.Encode());
  DigestAlgorithm.Write(compiler.GetValueByName("DigestAlgorithm"));
  if (!SignedAttributes.empty())
    compiler.GetValueByName("SignedAttrs")
        .SetEncodedData(
            EncodePKCS7Attributes(SignedAttributes, TVlASN1Description::asn1_SIGNED_ATTRS_DESC));
  SignatureAlgorithm.Write(compiler.GetValueByName("SignatureAlgorithm"));
  compiler.GetValueByName("Signature").SetAsBytes(SignatureValue);
  if (!UnsignedAttributes.empty())
    compiler.GetValueByName("UnsignedAttrs")
        .SetEncodedData(EncodePKCS7Attributes(UnsignedAttributes,
                                              TVlASN1Description::asn1_UNSIGNED_ATTRS_DESC));
  return compiler.Build();
}

}  // namespace vornask
