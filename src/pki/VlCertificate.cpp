/*
 * Reads an X.509 certificate from DER and answers for its fields, its key, what it may do and who
 * signed it. The parsed content is shared by copies that differ only in having a private key, so
 * whatever one of them computes lazily serves the others too. GetKey is where the two meet: it
 * prefers the private key and otherwise decodes the public one. The signature checks take the
 * issuer's key from there, and turn an error about it into a plain false.
 */
#include "pki/VlCertificate.h"

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "foundation/Hex.h"
#include "foundation/Lazy.h"
#include "foundation/VlErrors.h"
#include "pki/certificate/CertificateExtensions.h"

namespace vornask {
namespace {

// Constructed context tags: 0xA0 is [0], 0xA3 is [3].
constexpr std::uint8_t kVersion = 0xA0, kExtensions = 0xA3;

}  // namespace

struct TVlCertificate::TContent {
  explicit TContent(TBytes file);

  // Frame is read from these bytes, so they must be declared first. The views below depend on them
  // as well.
  const TBytes Der;
  const TSignedObject Frame;
  int Version = 1;
  TByteView SerialNumber, Algorithm, PublicKeyInfo, ExtensionList;
  TVlDistinguishedName Issuer, Subject;
  std::chrono::sys_seconds NotBefore, NotAfter;
  // These three are filled in at the first request, although the content is const to those who
  // share it.
  TLazy<TVlKey> Key;
  TLazy<TVlExtensions> Extensions;
  TLazy<bool> IsSelfSigned;
};

TVlCertificate::TContent::TContent(TBytes file)
    : Der(std::move(file)), Frame(TSignedObject::Read(Der)) {
  // TBSCertificate ::= SEQUENCE {
  TDerReader fields(TDerReader(Frame.Content).Read().Content);
  //   version [0] INTEGER DEFAULT v1, serialNumber INTEGER,
  if (const auto version = fields.ReadIf(kVersion))
    Version = ReadVersion(TDerReader(version->Content).Read());
  // The value without tag and length, but with the zero byte that DER puts before a high bit: 171
  // is kept as 00 AB.
  SerialNumber = fields.Read().Content;
  //   signature AlgorithmIdentifier, issuer Name,
  Algorithm = fields.Read().Encoded;
  Issuer = ReadName(fields.Read());
  //   validity SEQUENCE {notBefore Time, notAfter Time}, subject Name,
  TDerReader validity(fields.Read().Content);
  NotBefore = ReadTime(validity.Read());
  NotAfter = ReadTime(validity.Read());
  Subject = ReadName(fields.Read());
  //   subjectPublicKeyInfo, issuerUniqueID [1] OPTIONAL, subjectUniqueID [2] OPTIONAL,
  PublicKeyInfo = fields.Read().Encoded;
  //   extensions [3] SEQUENCE OF Extension OPTIONAL}
  while (!fields.AtEnd()) {
    // The two unique identifiers may stand before the extensions. They are read only to get past
    // them.
    const TDerElement field = fields.Read();
    if (field.Tag == kExtensions) ExtensionList = field.Content;
  }
}

TVlCertificate::TVlCertificate(std::shared_ptr<const TContent> content,
                               std::optional<TVlKey> privateKey)
    : content_(std::move(content)), privateKey_(std::move(privateKey)) {}

TCertificatePtr TVlCertificate::Import(TByteView file, std::size_t* used) {
  // Errors in unwrapping the file pass through unchanged; those in reading the certificate become
  // seWrongCertContext below.
  TBytes der =
      ReadCertificateFile(file, {"CERTIFICATE", "X509 CERTIFICATE", "TRUSTED CERTIFICATE"}, used);
  try {
    return TCertificatePtr(
        new TVlCertificate(std::make_shared<const TContent>(std::move(der)), std::nullopt));
  } catch (const EVlError&) {
    throw EVlError(TVlErrorCode::seWrongCertContext);
  }
}

TBytes TVlCertificate::Export(TVlCertificateEncoding encoding) const {
  return WriteCertificateFile(GetRawData(), "CERTIFICATE", encoding);
}

TCertificatePtr TVlCertificate::WithPrivateKey(const TVlKey& key) const {
  if (!key.GetIsPrivate() || !key.IsEqual(GetKey()))
    throw EVlError(TVlErrorCode::seCertKeyCannotBeChanged);
  // The new object shares the content and this one stays as it was, so others who hold it never
  // see the private key.
  return TCertificatePtr(new TVlCertificate(content_, key));
}

TByteView TVlCertificate::GetRawData() const { return content_->Frame.Encoded; }
int TVlCertificate::GetVersion() const { return content_->Version; }
std::string TVlCertificate::GetSerialNumber() const { return BinToHex(content_->SerialNumber); }
std::chrono::sys_seconds TVlCertificate::GetNotBefore() const { return content_->NotBefore; }
std::chrono::sys_seconds TVlCertificate::GetNotAfter() const { return content_->NotAfter; }
const TVlDistinguishedName& TVlCertificate::GetSubjectName() const { return content_->Subject; }
const TVlDistinguishedName& TVlCertificate::GetIssuerName() const { return content_->Issuer; }
std::string TVlCertificate::GetSubject() const { return GetShortName(content_->Subject); }
std::string TVlCertificate::GetIssuer() const { return GetShortName(content_->Issuer); }
TByteView TVlCertificate::GetSignature() const { return content_->Frame.Signature; }

TVlASN1AlgorithmIdentifier TVlCertificate::GetSignatureAlgorithm() const {
  return ReadAlgorithmIdentifier(content_->Algorithm);
}

const TVlExtensions& TVlCertificate::GetExtensions() const {
  // With no extensions in the certificate, the view passed here is empty.
  return content_->Extensions.Get([this] { return ReadExtensions(content_->ExtensionList); });
}

std::string TVlCertificate::GetSubjectKeyIdentifier() const {
  const auto* extension = GetExtensions().Find<TVlCertSubjectKeyIdExtension>();
  return extension ? extension->KeyIdentifier : "";
}

const TVlKey& TVlCertificate::GetKey() const {
  // Must come first: the lazy key is made from the public key info and lacks the private half.
  if (privateKey_) return *privateKey_;
  return content_->Key.Get([this] { return TVlKey::ImportPublicKeyInfo(content_->PublicKeyInfo); });
}

TBytes TVlCertificate::GetFingerprint(TVlHashAlgorithm hash) const {
  // Taken over the whole encoding, signature included, not just the signed part.
  return CipherFactory::CreateHash(hash)->ComputeHash(GetRawData());
}
std::string TVlCertificate::GetFingerprintText(TVlHashAlgorithm hash) const {
  return BytesToHexWithSeparator(GetFingerprint(hash), ":");
}

bool TVlCertificate::GetIsCA() const {
  using TConstraints = TVlCertBasicConstraintsExtension;
  // The object identifier is that of the current basic constraints, which must be present. HasAny
  // then looks for one that denies it, the obsolete form included: a current one with CA set
  // beside an obsolete one without it gives false.
  return GetExtensions().FindByOid("2.5.29.19") &&
         !GetExtensions().HasAny<TConstraints>([](const TConstraints& c) { return !c.CA; });
}
bool TVlCertificate::PermitsUsage(TVlKeyUsageFlag usage) const {
  using TUsage = TVlCertKeyUsageExtension;
  // Looks for a key usage that lacks the flag. Where there is no such extension none can lack it,
  // so the use is permitted.
  return !GetExtensions().HasAny<TUsage>(
      [=](const TUsage& u) { return !u.KeyUsage.Contains(usage); });
}
bool TVlCertificate::GetIsSelfIssued() const { return GetIssuerName() == GetSubjectName(); }
bool TVlCertificate::GetIsSelfSigned() const {
  // The names are compared first, which spares the signature check for certificates that others
  // issued. The answer is kept for all copies.
  return content_->IsSelfSigned.Get([this] { return GetIsSelfIssued() && VerifySignedBy(*this); });
}

bool TVlCertificate::VerifySignedBy(const TVlCertificate& issuer) const {
  try {
    // GetKey belongs inside the try block, since it may be the first to decode the issuer's key
    // and then throws if it can't.
    return content_->Frame.IsSignedBy(issuer.GetKey(), content_->Algorithm);
  } catch (const EVlError&) {  // a key of an unknown kind
    return false;
  }
}

bool TVlCertificate::IsEqual(const TVlCertificate& other) const {
  // Comparing the keys themselves is needless: WithPrivateKey accepts only one that equals the
  // certificate's own.
  return std::ranges::equal(GetRawData(), other.GetRawData()) &&
         privateKey_.has_value() == other.privateKey_.has_value();
}

std::string GetShortName(const TVlDistinguishedName& name) {
  // Common name, organisational unit, organisation, e-mail address
  for (const char* oid : {"2.5.4.3", "2.5.4.11", "2.5.4.10", "1.2.840.113549.1.9.1"})
    if (const auto* attribute = name.FindAttribute(oid)) return attribute->Value.GetAsString();
  // None of the preferred attributes is there, so the first attribute of the first level that has
  // one must do; a name without attributes gives an empty string.
  for (const auto& level : name.Levels)
    if (!level.Attributes.empty()) return level.Attributes.front().Value.GetAsString();
  return "";
}

}  // namespace vornask
