#include "pubkey/KeySignature.h"

#include <openssl/evp.h>
#include <openssl/rsa.h>

#include <memory>

#include "crypto/CipherFactory.h"
#include "crypto/LibCrypto.h"
#include "foundation/VlErrors.h"
#include "pubkey/LibCryptoErrors.h"

namespace vornask {
namespace {

// What PKCS #1 puts before a digest: SEQUENCE {SEQUENCE {algorithm, NULL}, OCTET STRING}.
TByteView DigestInfoPrefix(TVlHashAlgorithm hash) {
  using enum TVlHashAlgorithm;
  static constexpr std::uint8_t kMD2[] = {0x30, 0x20, 0x30, 0x0C, 6, 8, 0x2A, 0x86, 0x48,
                                          0x86, 0xF7, 0x0D, 2,    2, 5, 0,    4,    16},
                                kMD4[] = {0x30, 0x20, 0x30, 0x0C, 6, 8, 0x2A, 0x86, 0x48,
                                          0x86, 0xF7, 0x0D, 2,    4, 5, 0,    4,    16},
                                kMD5[] = {0x30, 0x20, 0x30, 0x0C, 6, 8, 0x2A, 0x86, 0x48,
                                          0x86, 0xF7, 0x0D, 2,    5, 5, 0,    4,    16},
                                kSHA1[] = {0x30, 0x21, 0x30, 9, 6, 5, 0x2B, 0x0E,
                                           3,    2,    0x1A, 5, 0, 4, 20},
                                kSHA256[] = {0x30, 0x31, 0x30, 0x0D, 6, 9, 0x60, 0x86, 0x48, 1,
                                             0x65, 3,    4,    2,    1, 5, 0,    4,    32},
                                kSHA384[] = {0x30, 0x41, 0x30, 0x0D, 6, 9, 0x60, 0x86, 0x48, 1,
                                             0x65, 3,    4,    2,    2, 5, 0,    4,    48},
                                kSHA512[] = {0x30, 0x51, 0x30, 0x0D, 6, 9, 0x60, 0x86, 0x48, 1,
                                             0x65, 3,    4,    2,    3, 5, 0,    4,    64},
                                kSHA224[] = {0x30, 0x2D, 0x30, 0x0D, 6, 9, 0x60, 0x86, 0x48, 1,
                                             0x65, 3,    4,    2,    4, 5, 0,    4,    28};
  switch (hash) {
    case haNone:
      return {};
    case haSHA1:
      return kSHA1;
    case haSHA2_256:
      return kSHA256;
    case haSHA2_512:
      return kSHA512;
    case haSHA2_224:
      return kSHA224;
    case haSHA2_384:
      return kSHA384;
    case haMD5:
      return kMD5;
    case haMD4:
      return kMD4;
    case haMD2:
      return kMD2;
  }
  throw EVlError(TVlErrorCode::seInvalidHashAlgorithm);
}

bool IsRsa(evp_pkey_st* key) { return EVP_PKEY_is_a(key, "RSA") || EVP_PKEY_is_a(key, "RSA-PSS"); }

// One signature or check with a key, from the choice of the padding on.
class TSignatureContext {
 public:
  TSignatureContext(evp_pkey_st* key, int (*start)(EVP_PKEY_CTX*), TByteView digest,
                    const TSignatureParams& params)
      : context_(EVP_PKEY_CTX_new_from_pkey(LibCryptoContext(), key, nullptr)),
        data_(digest.begin(), digest.end()) {
    Check(start(context_.get()) > 0);
    if (IsRsa(key)) SetPadding(params);
  }

  TBytes Sign() {
    std::size_t size = 0;
    Check(EVP_PKEY_sign(context_.get(), nullptr, &size, data_.data(), data_.size()) > 0);
    TBytes signature(size);
    Check(EVP_PKEY_sign(context_.get(), signature.data(), &size, data_.data(), data_.size()) > 0);
    signature.resize(size);
    return signature;
  }
  bool Verify(TByteView signature) {
    return EVP_PKEY_verify(context_.get(), signature.data(), signature.size(), data_.data(),
                           data_.size()) == 1;
  }

 private:
  static void Check(bool succeeded) {
    if (succeeded) return;
    throw EVlError::CreateFmt(TVlErrorCode::seErrorSigningData, TLibCryptoErrors::LastReason());
  }

  void SetPadding(const TSignatureParams& params) {
    switch (params.Padding) {
      case TVlPaddingMode::pmPKCS1: {
        // libcrypto pads what it gets, so that this works for digests that it doesn't have, too.
        const TByteView prefix = DigestInfoPrefix(params.Hash);
        data_.insert(data_.begin(), prefix.begin(), prefix.end());
        return Check(EVP_PKEY_CTX_set_rsa_padding(context_.get(), RSA_PKCS1_PADDING) > 0);
      }
      case TVlPaddingMode::pmPSS:
        // Below 0 lie libcrypto's own codes, such as "any length".
        if (params.PSS.SaltLength < 0) throw EVlError(TVlErrorCode::seImproperPaddingMode);
        return Check(EVP_PKEY_CTX_set_rsa_padding(context_.get(), RSA_PKCS1_PSS_PADDING) > 0 &&
                     EVP_PKEY_CTX_set_signature_md(context_.get(), LibCryptoDigest(params.Hash)) >
                         0 &&
                     EVP_PKEY_CTX_set_rsa_mgf1_md(
                         context_.get(), LibCryptoDigest(params.PSS.MaskGenHashAlgorithm)) > 0 &&
                     EVP_PKEY_CTX_set_rsa_pss_saltlen(context_.get(), params.PSS.SaltLength) > 0);
      default:
        throw EVlError(TVlErrorCode::seImproperPaddingMode);
    }
  }

  std::unique_ptr<EVP_PKEY_CTX, TFreedBy<EVP_PKEY_CTX_free>> context_;
  TBytes data_;
};

}  // namespace

TBytes MakeSignature(evp_pkey_st* key, TByteView digest, const TSignatureParams& params) {
  return TSignatureContext(key, EVP_PKEY_sign_init, digest, params).Sign();
}

bool CheckSignature(evp_pkey_st* key, TByteView digest, TByteView signature,
                    const TSignatureParams& params) {
  // RFC 8017, 8.2.2: "If the length of the signature S is not k octets, output "invalid signature"
  // and stop." libcrypto takes a shorter one for the same number.
  if (IsRsa(key) && signature.size() != static_cast<std::size_t>(EVP_PKEY_get_size(key)))
    return false;
  return TSignatureContext(key, EVP_PKEY_verify_init, digest, params).Verify(signature);
}

}  // namespace vornask
