// Whole messages in one call each: signed, encrypted, or signed and then encrypted, and back.
//
// Set a certificate with its private key, or a storage that has both and its name there; the same
// certificate signs, verifies, encrypts and decrypts. Each operation works on bytes, on streams
// (from their positions on) and on files, and recognises the encoding of what it reads.
#pragma once

#include <string>
#include <string_view>

#include "pki/VlStorage.h"
#include "pki/cms/VlCMSData.h"
#include "pki/cms/VlCMSEnvelopedData.h"
#include "pki/cms/VlCMSSignedData.h"

namespace vornask {

class TVlCMSProcessor {
 public:
  TVlStorage* Storage = nullptr;

  // seStorageNoSet, seCertificateNotDefined
  TCertificatePtr GetCertificate() const;
  // The last of these two that was set counts.
  void SetCertificate(TCertificatePtr value);
  void SetCertificateName(std::string_view value);
  const std::string& GetCertificateName() const { return certificateName_; }

  TVlHashAlgorithm GetDigestAlgorithm() const { return digestAlgorithm_; }
  void SetDigestAlgorithm(TVlHashAlgorithm value);  // seUnknownHashAlgorithm
  TVlSymmetricAlgorithm GetEncryptionAlgorithm() const { return encryptionAlgorithm_; }
  void SetEncryptionAlgorithm(TVlSymmetricAlgorithm value);  // seCipherNotSupported

  TBytes Encrypt(TByteView data, TVlCMSEncoding encoding) const;
  void EncryptStream(TStream& source, TStream& target, TVlCMSEncoding encoding) const;
  void EncryptFile(const std::string& source, const std::string& target,
                   TVlCMSEncoding encoding) const;

  // The target then stands where it stood before, with the text from there to its end.
  TBytes Decrypt(TByteView message) const;
  void DecryptStream(TStream& source, TStream& target) const;
  void DecryptFile(const std::string& source, const std::string& target) const;

  TBytes Sign(TByteView data, bool includeContent, TVlCMSEncoding encoding) const;
  void SignStream(TStream& source, TStream& target, bool includeContent,
                  TVlCMSEncoding encoding) const;
  void SignFile(const std::string& source, const std::string& target, bool includeContent,
                TVlCMSEncoding encoding) const;

  // Throw unless the certificate has signed the message; see TVlCMSSignedData::Verify. `work`, here
  // and below, is for what lies between the steps of a large message; without it, memory is.
  void Verify(TByteView message) const;
  void VerifyStream(TStream& source, TStream* work = nullptr) const;
  void VerifyFile(const std::string& source, const std::string& work = {}) const;

  TBytes SignAndEncrypt(TByteView data, TVlCMSEncoding encoding) const;
  void SignAndEncryptStream(TStream& source, TStream& target, TStream* work,
                            TVlCMSEncoding encoding) const;
  void SignAndEncryptFile(const std::string& source, const std::string& target,
                          const std::string& work, TVlCMSEncoding encoding) const;

  TBytes DecryptAndVerify(TByteView message) const;
  void DecryptAndVerifyStream(TStream& source, TStream& target, TStream* work = nullptr) const;
  void DecryptAndVerifyFile(const std::string& source, const std::string& target,
                            const std::string& work = {}) const;

  // Between DER and the other encodings.
  static TBytes EncodeData(TByteView der, TVlCMSEncoding encoding);
  static void EncodeStream(TStream& source, TStream& target, TVlCMSEncoding encoding);
  static TBytes DecodeData(TByteView message) { return TVlCMSData::DecodeBytes(message); }
  static void DecodeStream(TStream& source, TStream& target);

 private:
  TCertificatePtr GetCertificateWithKey() const;
  void EncryptContent(TVlCMSContentInfo content, TStream& target, TVlCMSEncoding encoding) const;
  std::string DecryptContent(TStream& source, TStream& target) const;  // its type
  TVlCMSSignedData DecodeAndVerify(TStream& message) const;

  std::string certificateName_;
  TCertificatePtr certificate_;
  TVlHashAlgorithm digestAlgorithm_ = TVlHashAlgorithm::haSHA2_256;
  TVlSymmetricAlgorithm encryptionAlgorithm_ = TVlSymmetricAlgorithm::saAES192_cbc;
};

}  // namespace vornask
