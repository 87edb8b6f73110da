// A key pair or its public half; copies share it, no operation changes it.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

struct TVlOAEPParams {
  TVlHashAlgorithm HashAlgorithm = TVlHashAlgorithm::haSHA1,
                   MaskGenHashAlgorithm = TVlHashAlgorithm::haSHA1;
};
struct TVlPSSParams {
  TVlHashAlgorithm HashAlgorithm = TVlHashAlgorithm::haSHA1,
                   MaskGenHashAlgorithm = TVlHashAlgorithm::haSHA1;
  int SaltLength = 20;
  int TrailerField = 0;  // as it was read, and is written again; 0: absent
};
struct TSignatureParams {  // given with every call, never stored in a key that others use too
  TVlHashAlgorithm Hash =
      TVlHashAlgorithm::haNone;  // haNone: RSA pads the data itself, Ed25519 takes it whole
  // RSA refuses pmNone. Other keys don't look at it: certificates give them pmNone, CMS gives them
  // pmPKCS1.
  TVlPaddingMode Padding = TVlPaddingMode::pmPKCS1;
  TVlPSSParams PSS = {};
};
enum class TVlKeyFormat : std::uint8_t;
class TBigInteger;  // a value: CreateFromBytes, CreateFromString, ToBytes, ToBytesPadded, BitCount,
                    // ModPow, <=>
class TVlKey {
 public:
  static TVlKey GenerateEC(TVlECName curve);
  static TVlKey ImportFrom(TByteView file, std::string_view password = {});  // in any format
  static TVlKey ImportPublicKeyInfo(TByteView der);
  static TVlKey ImportECPublicKey(TVlECName curve,
                                  TByteView point);  // EVlError unless it lies on the curve
  TVlAsymmetricAlgorithm GetAlgorithm() const;
  std::optional<TVlECName> GetECName() const;
  bool GetIsPSSOnly()
      const;  // RSASSA-PSS in the key's own identifier: rsa_pss_pss schemes, else rsa_pss_rsae
  int GetBitCount() const;
  bool GetIsPrivate() const;
  bool IsEqual(const TVlKey& other) const;
  TBytes Sign(TByteView data, const TSignatureParams& params) const;
  TBytes SignHash(TByteView digest, const TSignatureParams& params) const;
  // False also for an algorithm that isn't the key's.
  bool VerifySign(TByteView data, TByteView signature, const TSignatureParams& params) const;
  bool VerifyHashSign(TByteView digest, TByteView signature, const TSignatureParams& params) const;
  TBytes Encrypt(TByteView data, TVlPaddingMode padding, const TVlOAEPParams& oaep = {}) const;
  TSecretBytes Decrypt(TByteView data, TVlPaddingMode padding,
                       const TVlOAEPParams& oaep = {}) const;
  TSecretBytes DecryptPreMaster(TByteView data,
                                std::uint16_t clientVersion) const;  // never tells a failure
  TBytes GetPublicPoint() const;
  TSecretBytes Agree(
      const TVlKey& peer) const;  // x coordinate, padded; EVlError for an all-zero result
  // `cipher` counts when there is a password, `comment` in the SSH formats.
  TSecretBytes ExportTo(TVlKeyFormat format, bool publicOnly, std::string_view password,
                        TVlSymmetricAlgorithm cipher, std::string_view comment = {}) const;
  // What stored users and old key records hold; their third form is plain PKCS#8
  // (WritePKCS8PrivateKey).
  static TVlKey ImportSSHPublicKeyBlob(TByteView blob);
  static TVlKey ReadSSH2EncryptedPrivateKey(TByteView blob, std::string_view passphrase = {});
  TBytes ExportSSHPublicKeyBlob() const;
  TSecretBytes WriteSSH2EncryptedPrivateKey(std::string_view passphrase = {}) const;
};

}  // namespace vornask
