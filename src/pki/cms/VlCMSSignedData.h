// Signed messages (RFC 5652, 5).
//
// To sign: SetData, SetDataStream or SetContentInfo, then Sign for each signer, then Encode. To
// read: Decode or DecodeStream, then Verify. For a message whose content travels beside it, call
// FindSignature(certificate).Verify(certificate, content).
#pragma once

#include <memory>
#include <vector>

#include "pki/cms/VlCMSData.h"
#include "pki/cms/VlCMSSignature.h"

namespace vornask {

class TVlCMSSignedData : public TVlCMSData {
 public:
  const TVlCMSContentInfo& GetContentInfo() const { return contentInfo_; }
  const std::vector<TVlCMSSignature>& GetSignatures() const { return signatures_; }
  // To give them what nobody signs, such as a time stamp, and encode the message again.
  std::vector<TVlCMSSignature>& GetSignatures() { return signatures_; }

  // Other content has no signatures yet.
  void SetContentInfo(TVlCMSContentInfo content);
  void SetData(TBytes bytes) { SetContentInfo(TVlCMSContentInfo(std::move(bytes))); }
  void SetDataStream(TStream& stream) { SetContentInfo(TVlCMSContentInfo(stream)); }

  // Adds a signature, and the signer's certificate unless it is there.
  void Sign(const TVlCMSSignerInfo& signer);

  // The first one by this certificate; seRecipientInfoNotFound
  const TVlCMSSignature& FindSignature(const TVlCertificate& certificate) const;
  // Proves the signature of this signer alone, and neither the certificate's dates nor its issuer:
  // use a certificate that you trust, not one that came with the message. Of a message whose
  // content travels beside it, this proves no content.
  void Verify(const TVlCertificate& certificate) const;

  void Decode(TByteView der);
  void DecodeStream(TStream& stream);  // the content stays in the stream

  TBytes Encode(bool includeContent) const;
  void EncodeToStream(TStream& target, bool includeContent) const;

 private:
  void Parse(const TMessagePtr& message);

  TVlCMSContentInfo contentInfo_;
  std::vector<TVlCMSSignature> signatures_;
};

}  // namespace vornask
