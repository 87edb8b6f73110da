// Encrypted messages (RFC 5652, 6): the content under a random key, the key under the RSA key of
// each recipient.
//
// To encrypt: SetData, SetDataStream or SetContentInfo, Encrypt for each recipient, then Encode
// once. To read: Decode or DecodeStream, then Decrypt or DecryptToStream, any number of times.
//
// Nothing here proves who wrote a message, nor that nobody changed it: sign it first.
#pragma once

#include <memory>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "crypto/SymmetricAlgorithm.h"
#include "pki/cms/VlCMSContentInfo.h"
#include "pki/cms/VlCMSData.h"
#include "pki/cms/VlCMSRecipientInfo.h"

namespace vornask {

class TVlCMSEnvelopedData : public TVlCMSData {
 public:
  TVlPKCS7Attributes UnprotectedAttributes;

  const TVlCMSContentInfo& GetContentInfo() const { return contentInfo_; }  // encrypted, once read
  const TVlASN1AlgorithmIdentifier& GetContentEncryptionAlgorithm() const { return algorithm_; }
  TVlSymmetricAlgorithm GetEncryptionAlgorithm() const;  // seCipherNotSupported
  const TVlCMSRecipientInfos& GetRecipientInfos() const { return recipientInfos_; }

  // AES or triple DES in CBC mode; seCipherNotSupported
  void SetContentInfo(TVlCMSContentInfo content, TVlSymmetricAlgorithm algorithm);
  // Its parameters may hold the chaining block to begin with.
  void SetContentInfo(TVlCMSContentInfo content, TVlASN1AlgorithmIdentifier algorithm);
  void SetData(TBytes bytes, TVlSymmetricAlgorithm algorithm) {
    SetContentInfo(TVlCMSContentInfo(std::move(bytes)), algorithm);
  }
  void SetDataStream(TStream& stream, TVlSymmetricAlgorithm algorithm) {
    SetContentInfo(TVlCMSContentInfo(stream), algorithm);
  }
  // The content can be read by this recipient too.
  void Encrypt(const TVlCMSRecipient& recipient);

  // The key is used once: another message needs Encrypt again.
  TBytes Encode();
  void EncodeToStream(TStream& target);

  void Decode(TByteView der);
  void DecodeStream(TStream& stream);  // the content stays in the stream

  const TVlCMSKeyTransRecipientInfo& FindRecipientInfo(const TVlCertificate& certificate) const;
  // With a certificate that has its private key. seRecipientInfoNotFound, as above
  std::unique_ptr<TSymmetricAlgorithm> CreateDecryptor(const TVlCertificate& certificate) const;
  TBytes Decrypt(const TVlCertificate& certificate) const;
  // From the position of `target` on, where it then ends. It may be the stream that the message was
  // read from, which is overwritten from its start.
  void DecryptToStream(const TVlCertificate& certificate, TStream& target) const;

 private:
  using TWriteChunk = std::function<void(TByteView)>;

  void Parse(const TMessagePtr& message);
  int GetVersion() const;
  void EncryptContent(const TWriteChunk& write) const;
  void DecryptContent(const TVlCertificate& certificate, const TWriteChunk& write) const;

  TVlCMSContentInfo contentInfo_;
  TVlASN1AlgorithmIdentifier algorithm_{TVlOId("1.2.840.113549.3.7"), {}};  // triple DES
  TVlCMSRecipientInfos recipientInfos_;
  TSecretBytes key_;
};

}  // namespace vornask
