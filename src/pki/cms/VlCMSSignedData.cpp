/*
 * Reads, writes, signs and verifies signed messages. Both decoders end in Parse, which puts the
 * message's content and signatures in place of the old ones and links each signature to the
 * certificate that its identifier means. Sign works on the content held at that moment, so the
 * content has to be set first, and setting it again drops the signatures. Encoding runs the other
 * way: it fills an ASN.1 tree from the same members and passes the content through a writer in
 * chunks, so it needn't be in the tree.
 */
#include "pki/cms/VlCMSSignedData.h"

#include <algorithm>
#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "foundation/StreamUtils.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// The certificates of a message, of which a writer can put thousands beside as many signers. The
// first that is meant counts.
class TCertificateIndex {
 public:
  // emplace leaves an existing entry alone, so of two certificates with the same key the earlier
  // one in the list stays.
  explicit TCertificateIndex(std::span<const TCertificatePtr> certificates) {
    for (const TCertificatePtr& certificate : certificates) {
      byIssuer_.emplace(KeyOf(certificate->GetIssuerName(), certificate->GetSerialNumber()),
                        certificate);
      try {
        byKeyIdentifier_.emplace(certificate->GetSubjectKeyIdentifier(), certificate);
      } catch (const EVlError&) {  // it can't be read, so nobody means it by that
      }
    }
    byKeyIdentifier_.erase("");
  }

  // The type of the identifier picks the map. Null when no certificate of the message fits.
  TCertificatePtr Find(const TVlCMSSubjectIdentifier& who) const {
    return who.IdentifierType == TVlCMSSubjectIdentifierType::sitIssuerAndSerialNumber
               ? FindIn(byIssuer_, KeyOf(who.Issuer, who.SerialNumber))
               : FindIn(byKeyIdentifier_, who.SubjectKeyIdentifier);
  }

 private:
  using TKey = std::vector<std::string>;

  // The same for equal names only: the attributes of a level may stand in any order.
  static TKey KeyOf(const TVlDistinguishedName& issuer, const std::string& serialNumber) {
    // Serial number "5" and one level with attributes a and b give {"5", a, b, ""}; with a and b
    // on separate levels it is {"5", a, "", b, ""}. Without the end marks both names would have
    // the same key. An attribute's text holds at least the space, so it can't be taken for a mark.
    TKey key = {serialNumber};
    for (const TVlRelativeDistinguishedName& level : issuer.Levels) {
      // An index rather than an iterator, which push_back could invalidate. Sorting starts here,
      // so the order of the levels themselves still counts.
      const auto start = static_cast<std::ptrdiff_t>(key.size());
      for (const TVlASN1Attribute& attribute : level.Attributes)
        key.push_back(attribute.OId.GetValue() + " " +
                      std::string(AsText(attribute.Value.GetEncodedData())));
      std::sort(key.begin() + start, key.end());
      key.emplace_back();  // the level's end
    }
    return key;
  }

  template <class Key>
  static TCertificatePtr FindIn(const std::map<Key, TCertificatePtr>& certificates,
                                const Key& key) {
    const auto found = certificates.find(key);
    return found == certificates.end() ? nullptr : found->second;
  }

  std::map<TKey, TCertificatePtr> byIssuer_;
  std::map<std::string, TCertificatePtr> byKeyIdentifier_;
};

}  // namespace

// The certificates stay, including those that Sign added for the signatures dropped here.
void TVlCMSSignedData::SetContentInfo(TVlCMSContentInfo content) {
  signatures_.clear();
  contentInfo_ = std::move(content);
}

void TVlCMSSignedData::Sign(const TVlCMSSignerInfo& signer) {
  // The signature's constructor does the signing. When it throws, neither the signatures nor the
  // certificates have changed.
  signatures_.emplace_back(signer, contentInfo_);
  const TVlCMSSubjectIdentifier identifier(*signer.Certificate);
  if (std::ranges::none_of(Certificates, [&](const TCertificatePtr& certificate) {
        return identifier.MatchesCertificate(*certificate);
      }))
    Certificates.push_back(signer.Certificate);
}

// The reference points into signatures_, so it holds only until the next Sign, Decode or change of
// content.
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
  // Comes before the checks, so a message that is refused leaves no signatures or content of the
  // previous one behind.
  SetContentInfo({});
  if (message->GetValueByName("ContentType").GetAsOID() != kSignedDataType)
    throw EVlError(TVlErrorCode::seNotSignedData);
  const TVlLexemInfo& data = message->GetValueByName("Content");
  ReadCertificates(data.GetValueByName("Certificates"));
  // The index is filled once from Certificates, so they have to be read before this line.
  const TCertificateIndex certificates(Certificates);
  for (const TVlLexemInfo& signer : data.GetValueByName("SignerInfos").GetItems()) {
    signatures_.push_back(TVlCMSSignature::Parse(signer));
    // Stays null when the message doesn't carry the signer's certificate; that is no error here,
    // because Verify takes its certificate from the caller.
    signatures_.back().Certificate = certificates.Find(signatures_.back().Sid);
  }
  const std::string type = data.GetValueByName("eContentType").GetAsOID();
  // The node is a part of the message, so the content info gets the message along with it.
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
  // Decides both the size announced in the tree and whether the writer gets any bytes further
  // down. The two must agree, or the lengths written ahead of the content would be wrong.
  const bool hasContent = includeContent && contentInfo_.GetIsPresent();
  if (hasContent) content.SetPreDefinedSize(contentInfo_.GetSize());
  WriteCertificates(data.GetValueByName("Certificates"));

  // Starts from the content type and rises to the highest version among the signers: plain data
  // gives 1, but one signer of version 3 makes it 3.
  int version = type == kDataType ? 1 : 3;
  // Names each digest algorithm once, however many signers use it: two signers with SHA-256 and
  // one with SHA-512 give two entries. The count is known only after the loop over the signers, so
  // that field is filled last.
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

  // Without content the callback writes nothing, and the message goes out with its signatures
  // alone.
  WriteMessage(target, message, content, [&](TVlCMSWriter& writer) {
    if (hasContent) contentInfo_.ForEachChunk([&](TBytes& chunk, bool) { writer.Write(chunk); });
  });
}

}  // namespace vornask
