#include "pki/cms/VlCMSIdentifier.h"

#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using enum TVlCMSSubjectIdentifierType;
using enum TVlCMSOriginatorIdentifierOrKeyType;

TBytes EncodeIssuerAndSerialNumber(const TVlDistinguishedName& issuer,
                                   std::string_view serialNumber) {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_ISSUER_AND_SERIAL_NUMBER_DESC);
  compiler.GetValueByName("Issuer").SetEncodedData(issuer.Encode());
  compiler.GetValueByName("SerialNumber").SetAsString(serialNumber);
  return compiler.Build();
}

TBytes EncodeSubjectKeyIdentifier(std::string_view identifier) {
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_SUBJECT_KEY_IDENTIFIER_DESC);
  compiler.GetRoot().SetAsBytes(HexToBytes(identifier));
  return compiler.Build();
}

template <class Identifier>
void ReadIssuerAndSerialNumber(Identifier& identifier, const TVlLexemInfo& node) {
  identifier.Issuer = TVlDistinguishedName::Parse(node.GetValueByName("Issuer"));
  identifier.SerialNumber = node.GetValueByName("SerialNumber").GetAsString();
}

}  // namespace

TVlCMSSubjectIdentifier::TVlCMSSubjectIdentifier(const TVlCertificate& certificate,
                                                 TVlCMSSubjectIdentifierType type)
    : IdentifierType(type),
      Issuer(certificate.GetIssuerName()),
      SerialNumber(certificate.GetSerialNumber()),
      SubjectKeyIdentifier(certificate.GetSubjectKeyIdentifier()) {
  if (type != sitIssuerAndSerialNumber && SubjectKeyIdentifier.empty())
    throw EVlError(TVlErrorCode::seNullSubjectKeyIdentifier);
}

bool TVlCMSSubjectIdentifier::MatchesCertificate(const TVlCertificate& certificate) const {
  if (IdentifierType == sitIssuerAndSerialNumber)
    return SerialNumber == certificate.GetSerialNumber() && Issuer == certificate.GetIssuerName();
  // Nobody is meant by an empty identifier, least of all every certificate without one.
  return !SubjectKeyIdentifier.empty() &&
         SameTextAscii(SubjectKeyIdentifier, certificate.GetSubjectKeyIdentifier());
}

int TVlCMSSubjectIdentifier::ChooseVersion(int withSerialNumber, int withKeyIdentifier) const {
  if (IdentifierType == sitKeyIdentifier) throw EVlError(TVlErrorCode::seInvalidIdentifierType);
  return IdentifierType == sitIssuerAndSerialNumber ? withSerialNumber : withKeyIdentifier;
}

TVlCMSSubjectIdentifier TVlCMSSubjectIdentifier::Parse(const TVlLexemInfo& alternative) {
  TVlCMSSubjectIdentifier identifier;
  if (alternative.GetName() == "IssuerAndSerialNumber") {
    ReadIssuerAndSerialNumber(identifier, alternative);
  } else if (alternative.GetName() == "SubjectKeyIdentifier") {
    identifier.IdentifierType = sitSubjectKeyIdentifier;
    identifier.SubjectKeyIdentifier = BytesToHex(alternative.GetAsBytes());
  } else if (alternative.GetName() == "KeyId") {
    identifier.IdentifierType = sitKeyIdentifier;
    identifier.SubjectKeyIdentifier =
        BytesToHex(alternative.GetValueByName("SubjectKeyIdentifier").GetAsBytes());
    identifier.Date = alternative.GetValueByName("Date").GetAsDateTime();
  } else {
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  }
  return identifier;
}

TBytes TVlCMSSubjectIdentifier::Encode() const {
  if (IdentifierType == sitIssuerAndSerialNumber)
    return EncodeIssuerAndSerialNumber(Issuer, SerialNumber);
  if (IdentifierType == sitSubjectKeyIdentifier)
    return EncodeSubjectKeyIdentifier(SubjectKeyIdentifier);
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_RECIPIENT_KEY_IDENTIFIER_DESC);
  compiler.GetValueByName("SubjectKeyIdentifier").SetAsBytes(HexToBytes(SubjectKeyIdentifier));
  if (Date) compiler.GetValueByName("Date").SetAsDateTime(*Date);
  return compiler.Build();
}

TVlCMSOriginatorIdentifierOrKey::TVlCMSOriginatorIdentifierOrKey(
    const TVlCertificate& certificate, TVlCMSOriginatorIdentifierOrKeyType type)
    : IdentifierType(type),
      Issuer(certificate.GetIssuerName()),
      SerialNumber(certificate.GetSerialNumber()),
      SubjectKeyIdentifier(certificate.GetSubjectKeyIdentifier()) {
  if (type == oitPublicKeyInfo) throw EVlError(TVlErrorCode::seInvalidInputArgs);
}

TVlCMSOriginatorIdentifierOrKey TVlCMSOriginatorIdentifierOrKey::Parse(
    const TVlLexemInfo& alternative) {
  TVlCMSOriginatorIdentifierOrKey originator;
  if (alternative.GetName() == "IssuerAndSerialNumber") {
    ReadIssuerAndSerialNumber(originator, alternative);
  } else if (alternative.GetName() == "SubjectKeyIdentifier") {
    originator.IdentifierType = oitSubjectKeyIdentifier;
    originator.SubjectKeyIdentifier = BytesToHex(alternative.GetAsBytes());
  } else if (alternative.GetName() == "PublicKey") {
    originator.IdentifierType = oitPublicKeyInfo;
    originator.Algorithm =
        TVlASN1AlgorithmIdentifier::Parse(alternative.GetValueByName("Algorithm"));
    originator.PublicKey = alternative.GetValueByName("PublicKey").GetAsBytes();
  } else {
    throw EVlError(TVlErrorCode::seWrongDataFormat);
  }
  return originator;
}

TBytes TVlCMSOriginatorIdentifierOrKey::Encode() const {
  if (IdentifierType == oitIssuerAndSerialNumber)
    return EncodeIssuerAndSerialNumber(Issuer, SerialNumber);
  if (IdentifierType == oitSubjectKeyIdentifier)
    return EncodeSubjectKeyIdentifier(SubjectKeyIdentifier);
  TVlASN1Compiler compiler;
  compiler.Parse(TVlASN1Description::asn1_PUBLIC_KEY_DESC);
  Algorithm.Write(compiler.GetValueByName("Algorithm"));
  compiler.GetValueByName("PublicKey").SetAsBytes(PublicKey);
  return compiler.Build();
}

}  // namespace vornask
