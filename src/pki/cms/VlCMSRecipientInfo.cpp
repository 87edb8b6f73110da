#include "pki/cms/VlCMSRecipientInfo.h"

#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Builder.h"

namespace vornask {
namespace {

template <class Info>
std::unique_ptr<TVlCMSRecipientInfo> Make() {
  return std::make_unique<Info>();
}
constexpr struct {
  std::string_view Alternative;
  std::unique_ptr<TVlCMSRecipientInfo> (*Make)();
} kKinds[] = {{"ktri", Make<TVlCMSKeyTransRecipientInfo>},
              {"kari", Make<TVlCMSKeyAgreeRecipientInfo>},
              {"kekri", Make<TVlCMSKEKRecipientInfo>},
              {"pwri", Make<TVlCMSPasswordRecipientInfo>}};

}  // namespace

std::unique_ptr<TVlCMSRecipientInfo> TVlCMSRecipientInfo::Create(const TVlLexemInfo& alternative) {
  for (const auto& kind : kKinds) {
    if (kind.Alternative != alternative.GetName()) continue;
    auto info = kind.Make();
    info->KeyEncryptionAlgorithm =
        TVlASN1AlgorithmIdentifier::Parse(alternative.GetValueByName("KeyEncryptionAlgorithm"));
    info->ParseRecipient(alternative);
    return info;
  }
  throw EVlError(TVlErrorCode::seInvalidRecipientInfo);
}

TBytes TVlCMSRecipientInfo::Encode() const {
  TVlASN1Compiler compiler;
  compiler.Parse(GetDescription());
  TVlLexemInfo& node = compiler.GetRoot();
  node.GetValueByName("Version").SetAsInteger(GetVersion());
  KeyEncryptionAlgorithm.Write(node.GetValueByName("KeyEncryptionAlgorithm"));
  WriteRecipient(node);
  node.GetValueByName("EncryptedKey").SetAsBytes(EncryptedKey);
  return compiler.Build();
}

// --- key transport -----------------------------------------------------------------------------

TVlCMSKeyTransRecipientInfo::TVlCMSKeyTransRecipientInfo(const TVlCMSRecipient& recipient)
    : RecipientIdentifier(*recipient.Certificate, recipient.IdentifierType) {
  KeyEncryptionAlgorithm = TVlASN1AlgorithmIdentifier::RSAEncryption();
}

TVlASN1Description TVlCMSKeyTransRecipientInfo::GetDescription() const {
  return TVlASN1Description::asn1_KEY_TRANS_RECIPIENT_INFO_DESC;
}
void TVlCMSKeyTransRecipientInfo::ParseRecipient(const TVlLexemInfo& node) {
  RecipientIdentifier = TVlCMSSubjectIdentifier::Parse(node.GetValueByName("RecipientIdentifier"));
  EncryptedKey = node.GetValueByName("EncryptedKey").GetAsBytes();
}
void TVlCMSKeyTransRecipientInfo::WriteRecipient(TVlLexemInfo& node) const {
  node.GetValueByName("RecipientIdentifier").SetEncodedData(RecipientIdentifier.Encode());
}

// --- key agreement -----------------------------------------------------------------------------

TVlASN1Description TVlCMSKeyAgreeRecipientInfo::GetDescription() const {
  return TVlASN1Description::asn1_KEY_AGREE_RECIPIENT_INFO_DESC;
}
void TVlCMSKeyAgreeRecipientInfo::ParseRecipient(const TVlLexemInfo& node) {
  Originator = TVlCMSOriginatorIdentifierOrKey::Parse(node.GetValueByName("Originator"));
  const TVlLexemInfo& ukm = node.GetValueByName("Ukm");
  Ukm = ukm.GetIsNull() ? std::nullopt : std::optional(ukm.GetAsBytes());
  const TVlLexemInfo& keys = node.GetValueByName("RecipientEncryptedKeys");
  if (keys.GetCount() > 1) throw EVlError(TVlErrorCode::seWrongDataFormat);
  for (const TVlLexemInfo& key : keys.GetItems()) {
    RecipientIdentifier = TVlCMSSubjectIdentifier::Parse(key.GetValueByName("Rid"));
    EncryptedKey = key.GetValueByName("EncryptedKey").GetAsBytes();
  }
}
void TVlCMSKeyAgreeRecipientInfo::WriteRecipient(TVlLexemInfo& node) const {
  // originator [0] EXPLICIT OriginatorIdentifierOrKey
  node.GetValueByName("Originator")
      .SetEncodedData(
          TASN1Builder::BuildElement(kContextSpecific | kConstructed, Originator.Encode()));
  if (Ukm) node.GetValueByName("Ukm").SetAsBytes(*Ukm);
  TVlLexemInfo& keys = node.GetValueByName("RecipientEncryptedKeys");
  keys.SetCount(1);
  keys.GetItem(0).GetValueByName("Rid").SetEncodedData(RecipientIdentifier.Encode());
}

// --- key that both have ------------------------------------------------------------------------

TVlASN1Description TVlCMSKEKRecipientInfo::GetDescription() const {
  return TVlASN1Description::asn1_KEK_RECIPIENT_INFO_DESC;
}
void TVlCMSKEKRecipientInfo::ParseRecipient(const TVlLexemInfo& node) {
  const TVlLexemInfo& identifier = node.GetValueByName("KEKIdentifier");
  KeyIdentifier = identifier.GetValueByName("KeyIdentifier").GetAsBytes();
  Date = identifier.GetValueByName("Date").GetAsDateTime();
  EncryptedKey = node.GetValueByName("EncryptedKey").GetAsBytes();
}
void TVlCMSKEKRecipientInfo::WriteRecipient(TVlLexemInfo& node) const {
  node.GetValueByName("KeyIdentifier").SetAsBytes(KeyIdentifier);
  if (Date) node.GetValueByName("Date").SetAsDateTime(*Date);
}

// --- password ----------------------------------------------------------------------------------

TVlASN1Description TVlCMSPasswordRecipientInfo::GetDescription() const {
  return TVlASN1Description::asn1_PASSWORD_RECIPIENT_INFO_DESC;
}
void TVlCMSPasswordRecipientInfo::ParseRecipient(const TVlLexemInfo& node) {
  const TVlLexemInfo& derivation = node.GetValueByName("KeyDerivationAlgorithm");
  if (!derivation.GetIsNull())
    KeyDerivationAlgorithm = TVlASN1AlgorithmIdentifier::Parse(derivation);
  EncryptedKey = node.GetValueByName("EncryptedKey").GetAsBytes();
}
void TVlCMSPasswordRecipientInfo::WriteRecipient(TVlLexemInfo& node) const {
  if (KeyDerivationAlgorithm)
    KeyDerivationAlgorithm->Write(node.GetValueByName("KeyDerivationAlgorithm"));
}

}  // namespace vornask
