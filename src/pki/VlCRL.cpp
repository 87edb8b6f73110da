/*
 * Holds a revocation list read from DER and answers whether it applies to a certificate, why that
 * one is revoked, whether a delta list amends it and whether an issuer signed it. Import unwraps
 * the file and the content's constructor reads the header fields at once; extensions and the index
 * of entries are made when first asked for. The questions are independent: FindRevocation checks
 * neither scope nor signature, so a caller must also ask CoversCertificate and VerifySignedBy. The
 * content is const behind its pointer, and the remembered proof of the signature is the one part
 * that changes under a lock.
 */
#include "pki/VlCRL.h"

#include <algorithm>
#include <mutex>
#include <typeinfo>
#include <utility>

#include "foundation/Hex.h"
#include "foundation/Lazy.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/certificate/CertificateExtensions.h"

namespace vornask {
namespace {

// 0xA0 is the context tag [0] in its constructed form: 0x80 for the class, 0x20 for constructed, 0
// for the number.
constexpr std::uint8_t kInteger = 0x02, kSequence = 0x30, kListExtensions = 0xA0;

// One value in common is enough. An empty list on either side gives false.
bool HaveCommonName(const TVlGeneralNames& a, const TVlGeneralNames& b) {
  return std::any_of(a.begin(), a.end(), [&](const TVlGeneralName& x) {
    return std::any_of(b.begin(), b.end(),
                       [&](const TVlGeneralName& y) { return SameTextAscii(x.Value, y.Value); });
  });
}

// Both without an extension of that class, or both with one that says the same.
template <class Extension, class IsSame>
bool HaveSame(const TVlExtensions& a, const TVlExtensions& b, const IsSame& isSame) {
  const auto *first = a.Find<Extension>(), *second = b.Find<Extension>();
  // Unless both are found, the pointers are equal only when both are null, so an extension on one
  // side alone counts as a difference.
  return first && second ? isSame(*first, *second) : first == second;
}

}  // namespace

struct TVlCRL::TContent {
  explicit TContent(TBytes file);

  // Must stay declared before Frame, which is read from it: members are initialized in the order
  // of their declaration.
  const TBytes Der;
  const TSignedObject Frame;
  // Stays 1 when the optional version field is absent.
  int Version = 1;
  // Views, not copies: they are good only as long as this object keeps its bytes. Revoked and
  // ExtensionList stay empty when the list has no such field.
  TByteView Algorithm, Revoked, ExtensionList;
  TVlDistinguishedName Issuer;
  std::chrono::sys_seconds ThisUpdate;
  std::optional<std::chrono::sys_seconds> NextUpdate;
  TLazy<TVlExtensions> Extensions;
  TLazy<TRevokedEntries> Entries;

  // To digest a long list takes time, and each connection asks again.
  mutable std::mutex ProofLock;
  // Its whole DER, empty until a first check succeeds. Read and written only under ProofLock.
  mutable TBytes ProvenIssuer;  // a certificate that has signed the list
};

// The reader moves forward only, so the statements must keep the order of the fields. An optional
// field is taken by its tag; if that isn't next, the reader stays where it is for the following
// statement.
TVlCRL::TContent::TContent(TBytes file) : Der(std::move(file)), Frame(TSignedObject::Read(Der)) {
  // TBSCertList ::= SEQUENCE {version INTEGER OPTIONAL, signature AlgorithmIdentifier, issuer Name,
  TDerReader fields(TDerReader(Frame.Content).Read().Content);
  if (const auto version = fields.ReadIf(kInteger)) Version = ReadVersion(*version);
  Algorithm = fields.Read().Encoded;
  Issuer = ReadName(fields.Read());
  //   thisUpdate Time, nextUpdate Time OPTIONAL,
  ThisUpdate = ReadTime(fields.Read());
  // A Time is either UTCTime (0x17) or GeneralizedTime (0x18), so both tags are tried. With
  // neither, NextUpdate stays empty.
  for (const std::uint8_t tag : {0x17, 0x18})
    if (const auto time = fields.ReadIf(tag)) NextUpdate = ReadTime(*time);
  //   revokedCertificates SEQUENCE OF ... OPTIONAL, crlExtensions [0] SEQUENCE OF ... OPTIONAL}
  if (const auto list = fields.ReadIf(kSequence)) Revoked = list->Content;
  if (const auto list = fields.ReadIf(kListExtensions)) ExtensionList = list->Content;
}

TVlCRL::TVlCRL(TBytes file) : content_(std::make_unique<const TContent>(std::move(file))) {}
// Defined here because unique_ptr needs the complete TContent to delete it, and the header only
// declares that type.
TVlCRL::~TVlCRL() = default;

TCRLPtr TVlCRL::Import(TByteView file) {
  // Stands outside the try block, so an error in unwrapping the file keeps its own code; only
  // errors in reading the list itself become seWrongCRLContext.
  TBytes der = ReadCertificateFile(file, {"X509 CRL", "CRL"}, nullptr);
  try {
    // The constructor is private, which rules out make_shared.
    return TCRLPtr(new TVlCRL(std::move(der)));
  } catch (const EVlError&) {
    throw EVlError(TVlErrorCode::seWrongCRLContext);
  }
}

TBytes TVlCRL::Export(TVlCertificateEncoding encoding) const {
  return WriteCertificateFile(GetRawData(), "X509 CRL", encoding);
}

TByteView TVlCRL::GetRawData() const { return content_->Frame.Encoded; }
int TVlCRL::GetVersion() const { return content_->Version; }
const TVlDistinguishedName& TVlCRL::GetIssuerName() const { return content_->Issuer; }
std::string TVlCRL::GetIssuer() const { return GetShortName(content_->Issuer); }
TByteView TVlCRL::GetSignature() const { return content_->Frame.Signature; }
TVlASN1AlgorithmIdentifier TVlCRL::GetSignatureAlgorithm() const {
  return ReadAlgorithmIdentifier(content_->Algorithm);
}
TVlRevokedCertificates TVlCRL::GetRevokedCertificates() const {
  return TVlRevokedCertificates(content_->Revoked);
}
std::chrono::sys_seconds TVlCRL::GetThisUpdate() const { return content_->ThisUpdate; }
std::optional<std::chrono::sys_seconds> TVlCRL::GetNextUpdate() const {
  return content_->NextUpdate;
}

const TVlExtensions& TVlCRL::GetExtensions() const {
  // Import doesn't decode the extensions, so a list that was imported may still turn out to have
  // unreadable ones here.
  return content_->Extensions.Get([this] { return ReadExtensions(content_->ExtensionList); });
}

std::optional<TVlCRLReason> TVlCRL::FindRevocation(const TVlCertificate& certificate) const {
  const TRevokedEntries& entries =
      content_->Entries.Get([this] { return TRevokedEntries(content_->Revoked); });
  // Serial numbers are unique only within one issuer, and an indirect list may hold entries of
  // several. Hence the certificate's issuer goes along with the number, and the list's own issuer
  // too.
  return entries.Find(HexToBytes(certificate.GetSerialNumber()), certificate.GetIssuerName(),
                      GetIssuerName());
}

bool TVlCRL::CoversCertificate(const TVlCertificate& certificate,
                               const TVlCRLDistributionPoint& point) const {
  const auto* scope = GetExtensions().Find<TVlCRLIssuingDistributionPointExtension>();
  // Without a stated scope, the list speaks for whatever its own issuer has issued.
  if (!scope) return certificate.GetIssuerName() == GetIssuerName();

  // The point may name another issuer for the list, but that counts only if the list calls itself
  // indirect. Otherwise the list must come from the certificate's issuer.
  const bool hasOwnIssuer = scope->IndirectCRL && point.CRLIssuer.GetCount() > 0;
  if (GetIssuerName() !=
      (hasOwnIssuer ? point.CRLIssuer[0].DirectoryName : certificate.GetIssuerName()))
    return false;
  const bool isCA = certificate.GetIsCA();
  if ((scope->OnlyContainsUserCerts && isCA) || (scope->OnlyContainsCACerts && !isCA) ||
      scope->OnlyContainsAttributeCerts)
    return false;

  // A scope without a distribution point isn't bound to a place, so the checks above suffice.
  if (scope->DistributionPoint.GetCount() == 0) return true;
  const auto* points = certificate.GetExtensions().Find<TVlCertCRLDistributionPointsExtension>();
  return points && std::ranges::any_of(points->Points, [&](const TVlCRLDistributionPoint& own) {
           // A point without a name of its own is matched by the names of its list issuer instead.
           const bool isNamed = own.DistributionPoint.GetCount() > 0;
           return HaveCommonName(scope->DistributionPoint,
                                 isNamed ? own.DistributionPoint : own.CRLIssuer);
         });
}

TVlCRLReasons TVlCRL::GetReasons(const TVlCRLDistributionPoint& point) const {
  // An empty set means no restriction, so it must become the full set before the intersection. If
  // the point gives none and the list gives bits 0x06, the result is 0xFF & 0x06 = 0x06. An empty
  // result, in contrast, means that the two have no reason in common.
  const auto orAll = [](TVlCRLReasons some) { return some.IsEmpty() ? kAllCRLReasons : some; };
  const auto* scope = GetExtensions().Find<TVlCRLIssuingDistributionPointExtension>();
  return orAll(point.Reasons) & orAll(scope ? scope->OnlySomeReasons : TVlCRLReasons());
}

bool TVlCRL::GetIsDelta() const {
  return GetExtensions().Find<TVlCRLDeltaIndicatorExtension>() != nullptr;
}

bool TVlCRL::HasUnknownCriticalExtension() const {
  return std::any_of(GetExtensions().begin(), GetExtensions().end(), [](const auto& extension) {
    const TVlCertificateExtension& it = *extension;
    // An extension whose dynamic type is the base class itself has no class of its own. Giving one
    // to a further extension therefore makes this function accept it as known, so its meaning must
    // be honoured elsewhere by then.
    return it.Critical && typeid(it) == typeid(TVlCertificateExtension);
  });
}

// Compares issuer, scope and authority key only. That the other list is a delta at all, and that
// the numbers fit, is for GetIsDelta and IsBeforeBaseOf to tell.
bool TVlCRL::MatchesDelta(const TVlCRL& delta) const {
  const TVlExtensions &own = GetExtensions(), &others = delta.GetExtensions();
  return GetIssuerName() == delta.GetIssuerName() &&
         HaveSame<TVlCRLIssuingDistributionPointExtension>(
             own, others,
             [](const auto& a, const auto& b) {
               return a.DistributionPoint == b.DistributionPoint &&
                      a.OnlySomeReasons == b.OnlySomeReasons && a.IndirectCRL == b.IndirectCRL &&
                      a.OnlyContainsUserCerts == b.OnlyContainsUserCerts &&
                      a.OnlyContainsCACerts == b.OnlyContainsCACerts &&
                      a.OnlyContainsAttributeCerts == b.OnlyContainsAttributeCerts;
             }) &&
         HaveSame<TVlCertAuthorityKeyIdExtension>(own, others, [](const auto& a, const auto& b) {
           return a.KeyIdentifier == b.KeyIdentifier && a.SerialNumber == b.SerialNumber &&
                  a.Issuer == b.Issuer;
         });
}

bool TVlCRL::IsBeforeBaseOf(const TVlCRL& delta) const {
  const auto* own = GetExtensions().Find<TVlCRLNumberExtension>();
  const auto* base = delta.GetExtensions().Find<TVlCRLDeltaIndicatorExtension>();
  // Numbers are strings of any length, so the length is compared first: as text "10" would come
  // before "9", but (1, "9") is less than (2, "10").
  const auto order = [](const std::string& number) { return std::pair(number.size(), number); };
  // False when either number is missing, and also when they are equal: a delta may amend the very
  // list that is its base.
  return own && base && order(own->CRLNumber) < order(base->BaseCRLNumber);
}

bool TVlCRL::VerifySignedBy(const TVlCertificate& issuer) const {
  // Held during the check itself, so threads that ask at the same time wait for one result instead
  // of each computing it.
  const std::lock_guard guard(content_->ProofLock);
  if (std::ranges::equal(content_->ProvenIssuer, issuer.GetRawData())) return true;
  try {
    if (!content_->Frame.IsSignedBy(issuer.GetKey(), content_->Algorithm)) return false;
  } catch (const EVlError&) {  // a key of an unknown kind
    return false;
  }
  // Only success is remembered, and only for the latest issuer; a failed check is repeated at each
  // call.
  content_->ProvenIssuer.assign(issuer.GetRawData().begin(), issuer.GetRawData().end());
  return true;
}

void TVlCRL::CheckIssuer(const TVlCertificate& issuer, TVlCertificateStatusSet& status) const {
  using enum TVlCertificateStatus;
  // The checks don't stop at the first failure: each adds its own flag to what the set already
  // holds.
  if (GetIssuerName() != issuer.GetSubjectName()) status.Add(csIssuerNotEqualSubject);
  if (!issuer.PermitsUsage(TVlKeyUsageFlag::kfCRLSign)) status.Add(csInvalidKeyUsage);
  if (!VerifySignedBy(issuer)) status.Add(csInvalidSignature);
}

bool TVlCRL::IsEqual(const TVlCRL& other) const {
  return std::ranges::equal(GetRawData(), other.GetRawData());
}

}  // namespace vornask
