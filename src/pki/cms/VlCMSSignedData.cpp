#include "pki/cms/VlCMSSignedData.h"

#include <algorithm>
#include <set>

#include "foundation/StreamUtils.h"
#include "foundation/VlErrors.h"

namespace vornask {

void TVlCMSSignedData::SetContentInfo(TVlCMSContentInfo content) {
  signatures_.clear();
  contentInfo_ = std::move(content);
}

void TVlCMSSignedData::Sign(const TVlCMSSignerInfo& signer) {
  signatures_.emplace_back(signer, contentInfo_);
  const TVlCMSSubjectIdentifier identifier(*signer.Certificate);
  if (std::ranges::none_of(Certificates, [&](const TCertificatePtr& certificate) {
        return identifier.MatchesCertificate(*certificate);
      }))
    Certificates.push_back(signer.Certificate);
}

const TVlCMSSignature& TVlCMSSignedData::FindSignature(const TVlCertificate& certificate) const {
  const auto found = std::ranges::find_if(signatures_, [&](const TVlCMSSignature& signature) {
    return signature.Sid.MatchesCertificate(certificate);
  });
  if (found == signatures_.end()) throw EVlError(TVlErrorCode::seRecipientInfoNotFound);
  return *found;
}

void TVlCMSSignedData::Verify(const TVlCertificate& certificate) const {
  FindSignature(certificate).Verify(certificate, contentInfo_);
}

void TVlCMSSignedData::Decode(TByteView der) {
  Parse(ReadMessage(TVlASN1Description::asn1_SIGNED_DATA_DESC, der));
}
void TVlCMSSignedData::DecodeStream(TStream& stream) {
  Parse(ReadMessage(TVlASN1Description::asn1_SIGNED_DATA_DESC, stream));
}

void TVlCMSSignedData::Parse(const TMessagePtr& message) {
  SetContentInfo({});
  if (message->GetValueByName("ContentType").GetAsOID() != kSignedDataType)
    throw EVlError(TVlErrorCode::seNotSignedData);
  const TVlLexemInfo& data = message->GetValueByName("Content");
  ReadCertificates(data.GetValueByName("Certificates"));
  for (const TVlLexemInfo& signer : data.GetValueByName("SignerInfos").GetItems())
    signatures_.push_back(TVlCMSSignature::Parse(signer, Certificates));
  const std::string type = data.GetValueByName("eContentType").GetAsOID();
  contentInfo_ = TVlCMSContentInfo(message, data.GetValueByName("eContent"), type);
}

TBytes TVlCMSSignedData::Encode(bool includeContent) const {
  return WriteToBytes([&](TStream& target) { EncodeToStream(target, includeContent); });
}

void TVlCMSSignedData::EncodeToStream(TStream& target, bool includeContent) const {
  if (signatures_.empty()) throw EVlError(TVlErrorCode::seDataNotSigned);
  TVlASN1Compiler message;
  message.Parse(TVlASN1Description::asn1_SIGNED_DATA_DESC);
  message.GetValueByName("ContentType").SetAsOID(kSignedDataType);
  TVlLexemInfo& data = message.GetValueByName("Content");

  const std::string& type = contentInfo_.ContentType.GetValue();
  data.GetValueByName("eContentType").SetAsOID(type);
  TVlLexemInfo& content = data.GetValueByName("eContent");
  const bool hasContent = includeContent && contentInfo_.GetIsPresent();
  if (hasContent) content.SetPreDefinedSize(contentInfo_.GetSize());
  WriteCertificates(data.GetValueByName("Certificates"));

  int version = type == kDataType ? 1 : 3;
  std::set<std::string> digests;
  TVlLexemInfo& signers = data.GetValueByName("SignerInfos");
  signers.SetCount(signatures_.size());
  for (std::size_t i = 0; i < signatures_.size(); ++i) {
    version = std::max(version, signatures_[i].GetVersion());
    digests.insert(signatures_[i].DigestAlgorithm.Algorithm.GetValue());
    signers.GetItem(i).SetEncodedData(signatures_[i].Encode());
  }
  data.GetValueByName("Version").SetAsInteger(version);

  TVlLexemInfo& algorithms = data.GetValueByName("DigestAlgorithms");
  algorithms.SetCount(digests.size());
  std::size_t index = 0;
  for (const std::string& digest : digests)
    algorithms.GetItem(index++).GetValueByName("Algorithm").SetAsOID(digest);

  WriteMessage(target, message, content, [&](TVlCMSWriter& writer) {
    if (hasContent) contentInfo_.ForEachChunk([&](TBytes& chunk, bool) { writer.Write(chunk); });
  });
}

}  // namespace vornask
