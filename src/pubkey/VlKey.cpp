/*
 * Wraps a libcrypto key handle and directs each operation to the code that fits the kind of key.
 * Every way to obtain a key ends in the constructor or in a function that returns a finished
 * TVlKey, and the handle is shared by copies. GetAlgorithm and GetECName classify the key, and the
 * other methods branch on their answers. RSA, DSA and ECDSA signatures go through a digest to
 * MakeSignature and CheckSignature, while Ed25519 signatures and X25519 agreements use the key's
 * raw 32-byte numbers.
 */
#include "pubkey/VlKey.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/params.h>
#include <openssl/x509.h>

#include <array>

#include "crypto/CipherFactory.h"
#include "crypto/Curve25519.h"
#include "crypto/LibCrypto.h"
#include "foundation/VlErrors.h"
#include "pubkey/ECNames.h"
#include "pubkey/KeyEncryption.h"
#include "pubkey/KeyFormats.h"
#include "pubkey/KeyNumbers.h"
#include "pubkey/KeySignature.h"
#include "pubkey/LibCryptoErrors.h"
#include "pubkey/SSH2KeyFile.h"
#include "pubkey/SSHKeyBlob.h"

namespace vornask {
namespace {

using TContext = std::unique_ptr<EVP_PKEY_CTX, TFreedBy<EVP_PKEY_CTX_free>>;

// Ed25519 hashes the message itself, together with values of its own, so a digest made beforehand
// can't stand in for the message.
bool SignsWholeMessages(const TVlKey& key) { return key.GetECName() == TVlECName::ed25519; }

// Bytes beyond the size of the curve would be cut off, so that a "digest" must be one.
bool FitsAsDigest(TByteView digest, const TSignatureParams& params) {
  // The size of SHA-512. With haNone 36 bytes pass and 65 don't; with haSHA2_256 exactly 32 pass.
  constexpr std::size_t kLongestDigest = 64;
  return params.Hash == TVlHashAlgorithm::haNone
             ? digest.size() <= kLongestDigest
             : digest.size() == CipherFactory::GetHashSize(params.Hash);
}

TBytes DigestOf(TByteView data, const TVlKey& key, const TSignatureParams& params) {
  // RSA without a hash puts the caller's bytes into the signature as they are, so VerifySign must
  // be given the same ones.
  if (params.Hash == TVlHashAlgorithm::haNone &&
      key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaRSA)
    return {data.begin(), data.end()};
  return CipherFactory::CreateHash(params.Hash)->ComputeHash(data);
}

// libcrypto has checked the length of such keys.
template <class TContainer>
T32ByteView As32Bytes(const TContainer& bytes) {
  // This is a view and owns nothing. The callers pass members of temporaries, which live just
  // until the call that uses the view returns.
  return T32ByteView(bytes.data(), 32);
}

// The x coordinate of the shared point.
TSecretBytes DeriveSharedSecret(evp_pkey_st* ours, evp_pkey_st* theirs) {
  const TLibCryptoErrors errors;
  const TContext context(EVP_PKEY_CTX_new_from_pkey(LibCryptoContext(), ours, nullptr));
  // The first derive call, without a buffer, asks for the greatest size; the second writes the
  // secret and sets the size it really has.
  std::size_t size = 0;
  if (EVP_PKEY_derive_init(context.get()) <= 0 ||
      EVP_PKEY_derive_set_peer(context.get(), theirs) <= 0 ||
      EVP_PKEY_derive(context.get(), nullptr, &size) <= 0)
    throw EVlError(TVlErrorCode::seBadKeyData);
  TSecretBytes secret(size);
  if (EVP_PKEY_derive(context.get(), secret.data(), &size) <= 0)
    throw EVlError(TVlErrorCode::seBadKeyData);
  secret.resize(size);
  return secret;
}

void CheckCanEncrypt(const TVlKey& key) {
  switch (key.GetAlgorithm()) {
    case TVlAsymmetricAlgorithm::aaRSA:
      return;
    case TVlAsymmetricAlgorithm::aaDSA:
      throw EVlError(TVlErrorCode::seDSACannotEncrypt);
    case TVlAsymmetricAlgorithm::aaEC:
      throw EVlError(TVlErrorCode::seECCannotEncrypt);
  }
}

void CheckCanDecrypt(const TVlKey& key) {
  // The kind of key comes first: a DSA key, private or not, is reported as seDSACannotEncrypt and
  // not as a missing private half.
  CheckCanEncrypt(key);
  if (!key.GetIsPrivate()) throw EVlError(TVlErrorCode::seCannotDecryptData);
}

}  // namespace

// The handle goes into key_ before anything is checked, so that it is freed when the constructor
// throws. GetAlgorithm itself throws for a kind it doesn't know.
TVlKey::TVlKey(evp_pkey_st* key) : key_(key, EVP_PKEY_free) {
  const TLibCryptoErrors errors;
  if (key == nullptr) throw EVlError(TVlErrorCode::seBadKeyData);
  // Parameters that belong to no known curve could be chosen so that a false key passes for
  // another.
  if (GetAlgorithm() == TVlAsymmetricAlgorithm::aaEC && !GetECName())
    throw EVlError(TVlErrorCode::seUnknownEllipticCurveId);
}

TVlKey TVlKey::GenerateEC(TVlECName curve) {
  const TLibCryptoErrors errors;
  const char* name = ECNameToLibCrypto(curve);
  // To libcrypto the Weierstrass curves are groups of the one key type "EC", while X25519 and
  // Ed25519 are key types of their own and take no group. A failed generation gives null, which
  // the constructor turns into seBadKeyData.
  const bool isWeierstrass = curve != TVlECName::x25519 && curve != TVlECName::ed25519;
  return TVlKey(isWeierstrass ? EVP_PKEY_Q_keygen(LibCryptoContext(), nullptr, "EC", name)
                              : EVP_PKEY_Q_keygen(LibCryptoContext(), nullptr, name));
}

TVlKey TVlKey::ImportPublicKeyInfo(TByteView der) {
  const TLibCryptoErrors errors;
  const std::uint8_t* position = der.data();
  TVlKey key(d2i_PUBKEY_ex(nullptr, &position, static_cast<long>(der.size()), LibCryptoContext(),
                           nullptr));
  // d2i_PUBKEY_ex stops behind the first complete structure. Bytes that follow it would otherwise
  // go unnoticed.
  if (position != der.data() + der.size()) throw EVlError(TVlErrorCode::seBadKeyData);
  return key;
}

TVlKey TVlKey::ImportFrom(TByteView file, std::string_view password,
                          TVlSymmetricAlgorithm recordCipher) {
  return ReadKeyOfAnyFormat(file, password, recordCipher);
}

TSecretBytes TVlKey::ExportTo(TVlKeyFormat format, bool publicOnly, std::string_view password,
                              TVlSymmetricAlgorithm cipher, std::string_view comment) const {
  return publicOnly ? WritePublicKey(*this, format, comment)
                    : WritePrivateKey(*this, format, password, cipher, comment);
}

TVlKey TVlKey::ImportSSHPublicKeyBlob(TByteView blob) {
  TSSHDataReader reader(blob);
  return ReadSSHPublicKey(reader);
}

TBytes TVlKey::ExportSSHPublicKeyBlob() const {
  TSSHDataStream blob;
  WriteSSHPublicKey(blob, *this);
  return blob.ToBytes();
}

TVlKey TVlKey::ReadSSH2EncryptedPrivateKey(TByteView blob, std::string_view passphrase) {
  return ReadSSH2PrivateKeyBlob(blob, passphrase);
}

TSecretBytes TVlKey::WriteSSH2EncryptedPrivateKey(std::string_view passphrase) const {
  return WriteSSH2PrivateKeyBlob(*this, passphrase);
}

TVlKey TVlKey::ImportECPublicKey(TVlECName curve, TByteView point) {
  // The empty last member is the private value: such a key can serve as the peer in Agree, but not
  // as our own side.
  return MakeKey(TECNumbers{curve, {point.begin(), point.end()}, {}});
}

TVlAsymmetricAlgorithm TVlKey::GetAlgorithm() const {
  // RSA-PSS is a separate type in libcrypto, so asking for "RSA" alone would miss it. Likewise
  // X25519 and Ed25519 aren't "EC" and are recognised by GetECName below.
  if (EVP_PKEY_is_a(key_.get(), "RSA") || GetIsPSSOnly()) return TVlAsymmetricAlgorithm::aaRSA;
  if (EVP_PKEY_is_a(key_.get(), "DSA")) return TVlAsymmetricAlgorithm::aaDSA;
  if (EVP_PKEY_is_a(key_.get(), "EC") || GetECName()) return TVlAsymmetricAlgorithm::aaEC;
  throw EVlError(TVlErrorCode::seBadKeyAlgorithm);
}

std::optional<TVlECName> TVlKey::GetECName() const {
  // Outside of "EC" the type name is also the name of the curve.
  if (!EVP_PKEY_is_a(key_.get(), "EC"))
    return ECNameFromLibCrypto(EVP_PKEY_get0_type_name(key_.get()));
  const TLibCryptoErrors errors;
  std::array<char, 32> name{};
  std::size_t size = 0;
  // A key with explicit parameters instead of a named group has no name to give. The constructor
  // then rejects it.
  if (EVP_PKEY_get_group_name(key_.get(), name.data(), name.size(), &size) != 1)
    return std::nullopt;
  return ECNameFromLibCrypto({name.data(), size});
}

bool TVlKey::GetIsPSSOnly() const { return EVP_PKEY_is_a(key_.get(), "RSA-PSS") == 1; }

int TVlKey::GetBitCount() const { return EVP_PKEY_get_bits(key_.get()); }

bool TVlKey::GetIsShort() const {
  constexpr int kLeastBits = 1024;
  // Curves are left out because their sizes don't compare: a 256-bit curve would count as short.
  // An RSA key of 1,023 bits is short, one of 1,024 isn't.
  return GetAlgorithm() != TVlAsymmetricAlgorithm::aaEC && GetBitCount() < kLeastBits;
}

bool TVlKey::GetIsPrivate() const {
  const TLibCryptoErrors errors;
  // Asks each kind of key in the one way that works for it: none answers more than its own.
  BIGNUM* number = nullptr;
  std::size_t size = 0;
  // RSA keeps its private exponent under a name of its own, DSA and EC a number, X25519 and
  // Ed25519 a string of bytes, of which only the length is asked. The chain ends at the first
  // success, so at most one number is allocated; it is wiped when freed, and null is allowed
  // there.
  const bool found =
      EVP_PKEY_get_bn_param(key_.get(), OSSL_PKEY_PARAM_RSA_D, &number) == 1 ||
      EVP_PKEY_get_bn_param(key_.get(), OSSL_PKEY_PARAM_PRIV_KEY, &number) == 1 ||
      EVP_PKEY_get_octet_string_param(key_.get(), OSSL_PKEY_PARAM_PRIV_KEY, nullptr, 0, &size) == 1;
  BN_clear_free(number);
  return found;
}

bool TVlKey::IsEqual(const TVlKey& other) const {
  const TLibCryptoErrors errors;
  // Keys of different types give a negative answer, not 0, so only 1 may count as equal.
  return EVP_PKEY_eq(key_.get(), other.key_.get()) == 1;
}

TBytes TVlKey::Sign(TByteView data, const TSignatureParams& params) const {
  const TLibCryptoErrors errors;
  if (!GetIsPrivate()) throw EVlError(TVlErrorCode::seCannotSignData);
  // Ed25519 leaves here with the whole data; `params` has no influence on it.
  if (SignsWholeMessages(*this)) {
    const TEd25519Signature signature =
        Ed25519Sign(data, As32Bytes(GetCurveNumbers().PrivateValue));
    return {signature.begin(), signature.end()};
  }
  return MakeSignature(key_.get(), DigestOf(data, *this, params), params);
}

TBytes TVlKey::SignHash(TByteView digest, const TSignatureParams& params) const {
  const TLibCryptoErrors errors;
  if (!GetIsPrivate()) throw EVlError(TVlErrorCode::seCannotSignData);
  // Checked before the length, so that an Ed25519 key gets this error whatever the digest looks
  // like.
  if (SignsWholeMessages(*this)) throw EVlError(TVlErrorCode::sePreHashTypeNotSupported);
  if (!FitsAsDigest(digest, params)) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  return MakeSignature(key_.get(), digest, params);
}

bool TVlKey::VerifySign(TByteView data, TByteView signature, const TSignatureParams& params) const {
  const TLibCryptoErrors errors;
  // The digest is made inside the block too, so an EVlError from there also means false.
  // Exceptions of other types still reach the caller.
  try {
    if (SignsWholeMessages(*this))
      return Ed25519Verify(data, signature, As32Bytes(GetPublicPoint()));
    return CheckSignature(key_.get(), DigestOf(data, *this, params), signature, params);
  } catch (const EVlError&) {
    return false;
  }
}

bool TVlKey::VerifyHashSign(TByteView digest, TByteView signature,
                            const TSignatureParams& params) const {
  const TLibCryptoErrors errors;
  // Where SignHash throws for an Ed25519 key or a digest of the wrong length, this answers false.
  if (SignsWholeMessages(*this) || !FitsAsDigest(digest, params)) return false;
  try {
    return CheckSignature(key_.get(), digest, signature, params);
  } catch (const EVlError&) {
    return false;
  }
}

TBytes TVlKey::Encrypt(TByteView data, TVlPaddingMode padding, const TVlOAEPParams& oaep) const {
  const TLibCryptoErrors errors;
  // The public half is enough here.
  CheckCanEncrypt(*this);
  return EncryptWithRsa(key_.get(), data, padding, oaep);
}

TSecretBytes TVlKey::Decrypt(TByteView data, TVlPaddingMode padding,
                             const TVlOAEPParams& oaep) const {
  const TLibCryptoErrors errors;
  CheckCanDecrypt(*this);
  return DecryptWithRsa(key_.get(), data, padding, oaep);
}

TSecretBytes TVlKey::DecryptPreMaster(TByteView data, std::uint16_t clientVersion) const {
  const TLibCryptoErrors errors;
  // Throws for a key that isn't a private RSA key. That depends on the key alone, never on `data`,
  // so the error gives nothing away about what was received.
  CheckCanDecrypt(*this);
  return DecryptPreMasterWithRsa(key_.get(), data, clientVersion);
}

TBytes TVlKey::GetPublicPoint() const { return GetCurveNumbers().Point; }

TSecretBytes TVlKey::Agree(const TVlKey& peer) const {
  const TECNumbers ours = GetCurveNumbers(), theirs = peer.GetCurveNumbers();
  // An empty private value means that ours is only a public half.
  if (ours.Curve != theirs.Curve || ours.PrivateValue.empty())
    throw EVlError(TVlErrorCode::seBadKeyData);
  // Curves without key agreement end here as well: two Ed25519 keys pass the comparison above,
  // then libcrypto refuses them and seBadKeyData is thrown.
  if (ours.Curve != TVlECName::x25519) return DeriveSharedSecret(key_.get(), peer.key_.get());

  const auto secret = X25519ScalarMult(As32Bytes(ours.PrivateValue), As32Bytes(theirs.Point));
  // RFC 7748, 6.1: the peer sent a point that makes every secret the same.
  if (EqualSecrets(secret, T32Bytes{})) throw EVlError(TVlErrorCode::seBadKeyData);
  return {secret.begin(), secret.end()};
}

TECNumbers TVlKey::GetCurveNumbers() const {
  const TKeyNumbers numbers = GetKeyNumbers(*this);
  // Returns a copy that includes the private value if there is one. RSA and DSA keys hold another
  // alternative of the variant and reach the throw.
  if (const auto* curve = std::get_if<TECNumbers>(&numbers)) return *curve;
  throw EVlError(TVlErrorCode::seBadKeyAlgorithm);
}

}  // namespace vornask
