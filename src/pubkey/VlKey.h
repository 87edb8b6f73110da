// A key pair, or its public half: RSA, DSA, a named elliptic curve, X25519 or Ed25519. It is a
// value that is always a usable key: copies share it, no operation changes it, and all threads may
// use it at the same time.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/KeyParams.h"

struct evp_pkey_st;

namespace vornask {

struct TECNumbers;

enum class TVlKeyFormat : std::uint8_t {
  kfPKCS1,     // PEM in the form of each algorithm: PKCS #1, SEC 1, that of DSA; else as kfPKCS8
  kfPKCS8,     // PEM; public keys as subjectPublicKeyInfo
  kfPKCS8enc,  // PEM, encrypted when there is a password
  kfOpenSSH,
  kfPuTTY,
  kfSSH2,  // public keys after RFC 4716
};

class TVlKey {
 public:
  // A new key pair.
  static TVlKey GenerateEC(TVlECName curve);

  // The subjectPublicKeyInfo of a certificate.
  static TVlKey ImportPublicKeyInfo(TByteView der);
  // A peer's half of a key agreement. EVlError unless the point lies on the curve.
  static TVlKey ImportECPublicKey(TVlECName curve, TByteView point);
  // A key file in any format of ExportTo, or as DER. EVlError says whether the password is missing
  // (sePasswordNotSpecified), the key can't be opened with it (seBadKeyData), or the file holds no
  // key (seWrongDataFormat). `recordCipher` is for the stored records of old versions.
  static TVlKey ImportFrom(
      TByteView file, std::string_view password = {},
      TVlSymmetricAlgorithm recordCipher = TVlSymmetricAlgorithm::saTripleDES_cbc);
  // A format that has no place for a public key, a password, a comment or the key throws the
  // EVlError that says so. The cipher counts when there is a password.
  TSecretBytes ExportTo(TVlKeyFormat format, bool publicOnly, std::string_view password = {},
                        TVlSymmetricAlgorithm cipher = TVlSymmetricAlgorithm::saAES256_cbc,
                        std::string_view comment = {}) const;

  // The binary forms of SSH. Only RSA and DSA keys have the private one.
  static TVlKey ImportSSHPublicKeyBlob(TByteView blob);
  TBytes ExportSSHPublicKeyBlob() const;
  static TVlKey ReadSSH2EncryptedPrivateKey(TByteView blob, std::string_view passphrase = {});
  TSecretBytes WriteSSH2EncryptedPrivateKey(std::string_view passphrase = {}) const;

  TVlAsymmetricAlgorithm GetAlgorithm() const;
  std::optional<TVlECName> GetECName() const;
  // Whether the key's own identifier confines it to RSASSA-PSS. TLS has other schemes for it.
  bool GetIsPSSOnly() const;
  int GetBitCount() const;
  bool GetIsShort()
      const;  // RSA or DSA below 1,024 bits: with time, anybody finds the private half
  bool GetIsPrivate() const;
  // Whether both have the same public half.
  bool IsEqual(const TVlKey& other) const;

  // DSA and ECDSA signatures are in DER, as in certificates and TLS. Ed25519 takes the data whole,
  // whatever `params` says, and has no form for a digest.
  TBytes Sign(TByteView data, const TSignatureParams& params) const;
  TBytes SignHash(TByteView digest, const TSignatureParams& params) const;
  // False for every signature that isn't this key's, be it that the algorithm doesn't fit the key.
  bool VerifySign(TByteView data, TByteView signature, const TSignatureParams& params) const;
  bool VerifyHashSign(TByteView digest, TByteView signature, const TSignatureParams& params) const;

  // RSA only. From version 3.2 on libcrypto answers wrong PKCS #1 padding with random bytes of a
  // random length instead of an error, so that nobody learns from either: callers must do the same.
  TBytes Encrypt(TByteView data, TVlPaddingMode padding, const TVlOAEPParams& oaep = {}) const;
  TSecretBytes Decrypt(TByteView data, TVlPaddingMode padding,
                       const TVlOAEPParams& oaep = {}) const;
  // The 48 bytes of a TLS premaster secret; random ones when anything about `data` is wrong.
  TSecretBytes DecryptPreMaster(TByteView data, std::uint16_t clientVersion) const;

  // The public half for a key agreement: 04, x and y, or the 32 bytes of X25519.
  TBytes GetPublicPoint() const;
  // The x coordinate of the shared point in full length. EVlError when the peer's key belongs to
  // another curve or makes the result all zero.
  TSecretBytes Agree(const TVlKey& peer) const;

  // For the sources that let libcrypto work on a key. Takes the handle over; EVlError when
  // libcrypto made none, or one of another kind than those above.
  explicit TVlKey(evp_pkey_st* key);
  evp_pkey_st* GetHandle() const { return key_.get(); }

 private:
  TECNumbers GetCurveNumbers() const;  // seBadKeyAlgorithm for RSA and DSA

  std::shared_ptr<evp_pkey_st> key_;
};

}  // namespace vornask
