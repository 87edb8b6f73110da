/*
 * Seals and opens TLS records in CBC mode, where the MAC is computed over the plaintext and then
 * encrypted with it. The constructor keys one MAC context and two cipher contexts, one for each
 * direction. Seal lays out IV, text and MAC in the target and encrypts them in place; Open
 * decrypts in place, gets the received MAC from libcrypto and compares it with its own. Before TLS
 * 1.1 each record is chained to the one before, so records have to pass through in order.
 */
#include <openssl/core_names.h>
#include <openssl/err.h>
#include <openssl/evp.h>

#include <algorithm>
#include <array>

#include "crypto/LibCrypto.h"
#include "crypto/Secret.h"
#include "crypto/SymmetricAlgorithm.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// From this version on a record carries its own IV.
constexpr std::uint16_t kTLS11 = 0x0302;

// Makes each update a whole record: libcrypto pads it, or takes padding and MAC off in constant
// time.
TCipherContext StartRecordCipher(TCipherKind kind, TByteView key, TByteView iv, bool encrypt,
                                 unsigned version, std::size_t macSize) {
  TCipherContext context = StartCipher(kind, TCipherMode::cmCBC, key, encrypt);
  // Set after StartCipher has set the key; the init call below adds IV and parameters and leaves
  // cipher and key alone.
  const OSSL_PARAM params[] = {
      OSSL_PARAM_construct_uint(OSSL_CIPHER_PARAM_TLS_VERSION, &version),
      OSSL_PARAM_construct_size_t(OSSL_CIPHER_PARAM_TLS_MAC_SIZE, &macSize),
      OSSL_PARAM_construct_end(),
  };
  CheckLibCrypto(EVP_CipherInit_ex2(context.get(), nullptr, nullptr, iv.data(), encrypt, params) ==
                 1);
  return context;
}

TMacContext StartMac(TVlHashAlgorithm hash, TByteView key) {
  // Fetched once and kept for as long as the program runs.
  static EVP_MAC* const hmac = EVP_MAC_fetch(LibCryptoContext(), "HMAC", nullptr);
  TMacContext context(EVP_MAC_CTX_new(hmac));
  const OSSL_PARAM params[] = {
      OSSL_PARAM_construct_utf8_string(
          OSSL_MAC_PARAM_DIGEST, const_cast<char*>(EVP_MD_get0_name(LibCryptoDigest(hash))), 0),
      OSSL_PARAM_construct_end(),
  };
  CheckLibCrypto(context && EVP_MAC_init(context.get(), key.data(), key.size(), params) == 1);
  return context;
}

// What the MAC covers before the text.
std::array<std::uint8_t, 13> MacHead(TByteView covered, std::size_t textSize) {
  std::array<std::uint8_t, 13> head;
  if (covered.size() != head.size() - 2 || textSize > 0xFFFF)
    throw EVlError(TVlErrorCode::seInvalidInputArgs);
  std::copy(covered.begin(), covered.end(), head.begin());
  // The higher byte comes first: 300 bytes give 01 2C. The limit of 0xFFFF is what two bytes hold.
  head[11] = static_cast<std::uint8_t>(textSize >> 8);
  head[12] = static_cast<std::uint8_t>(textSize);
  return head;
}

// With the size of the text, MAC and padding together, the time that the MAC takes depends on it
// alone and not on where the text ends; 0 for a text that isn't secret.
void ComputeMac(const TMacContext& keyed, TByteView head, TByteView text, std::size_t wholeSize,
                std::span<std::uint8_t> target) {
  // A copy of the keyed context saves setting up the key for each record and leaves the original
  // ready for the next.
  const TMacContext context(EVP_MAC_CTX_dup(keyed.get()));
  CheckLibCrypto(context != nullptr);
  const OSSL_PARAM params[] = {
      OSSL_PARAM_construct_size_t(OSSL_MAC_PARAM_TLS_DATA_SIZE, &wholeSize),
      OSSL_PARAM_construct_end(),
  };
  if (wholeSize > 0) CheckLibCrypto(EVP_MAC_CTX_set_params(context.get(), params) == 1);
  std::size_t size;
  CheckLibCrypto(EVP_MAC_update(context.get(), head.data(), head.size()) == 1 &&
                 EVP_MAC_update(context.get(), text.data(), text.size()) == 1 &&
                 EVP_MAC_final(context.get(), target.data(), &size, target.size()) == 1);
}

}  // namespace

TCBCRecordCipher::TCBCRecordCipher(TCipherKind cipher, TVlHashAlgorithm mac, std::uint16_t version,
                                   TByteView key, TByteView macKey, TByteView iv)
    : mac_(StartMac(mac, macKey)), macSize_(EVP_MAC_CTX_get_mac_size(mac_.get())) {
  blockSize_ = cipher == TCipherKind::AES ? 16 : 8;
  ivSize_ = version >= kTLS11 ? blockSize_ : 0;
  // A record's own IV is an encrypted block before the text: what it is chained to doesn't matter.
  const TBytes zeros(blockSize_);
  // The caller's IV counts only before TLS 1.1; from then on it is replaced, and its size isn't
  // checked.
  if (ivSize_ > 0) iv = zeros;
  if (iv.size() != blockSize_) throw EVlError::CreateFmt(TVlErrorCode::seInvalidInputArg, "IV");
  sealer_ = StartRecordCipher(cipher, key, iv, true, version, macSize_);
  opener_ = StartRecordCipher(cipher, key, iv, false, version, macSize_);
}

// The most a record grows, as padding takes 1 byte up to a whole block. AES with SHA-1 gives 16 +
// 20 + 16 = 52.
std::size_t TCBCRecordCipher::GetOverhead() const { return ivSize_ + macSize_ + blockSize_; }

std::size_t TCBCRecordCipher::Seal(TByteView covered, TByteView text,
                                   std::span<std::uint8_t> target) {
  const auto head = MacHead(covered, text.size());
  if (target.size() < text.size() + GetOverhead()) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  Buffer::BlockCopy(text, 0, target, ivSize_, text.size());
  // The MAC has to be made before the encryption below overwrites the text. It doesn't cover the
  // record's IV.
  ComputeMac(mac_, head, target.subspan(ivSize_, text.size()), 0,
             target.subspan(ivSize_ + text.size(), macSize_));
  if (ivSize_ > 0) TVlRandom::Random(target.first(ivSize_));
  int written;
  // libcrypto adds the padding behind the MAC, so more is written than goes in. 100 bytes of text
  // with AES and SHA-1 go in as 136 and come out as 144.
  CheckLibCrypto(EVP_CipherUpdate(sealer_.get(), target.data(), &written, target.data(),
                                  static_cast<int>(ivSize_ + text.size() + macSize_)) == 1);
  return static_cast<std::size_t>(written);
}

std::optional<std::span<std::uint8_t>> TCBCRecordCipher::Open(TByteView covered,
                                                              std::span<std::uint8_t> record) {
  // Too short for any record: its length is no secret.
  if (record.size() % blockSize_ != 0 || record.size() < ivSize_ + macSize_ + 1) return {};
  int size;
  if (EVP_CipherUpdate(opener_.get(), record.data(), &size, record.data(),
                       static_cast<int>(record.size())) != 1) {
    ERR_clear_error();
    return {};
  }
  // Will point to memory of the cipher context, which isn't freed here and has to be read before
  // the next record is opened.
  std::uint8_t* received = nullptr;
  OSSL_PARAM params[] = {
      OSSL_PARAM_construct_octet_ptr(OSSL_CIPHER_PARAM_TLS_MAC, reinterpret_cast<void**>(&received),
                                     macSize_),
      OSSL_PARAM_construct_end(),
  };
  CheckLibCrypto(EVP_CIPHER_CTX_get_params(opener_.get(), params) == 1 && received);
  // `size` is that of the text alone, without IV, MAC and padding: 100 for a record of 144 bytes
  // with AES and SHA-1.
  const auto text = record.subspan(ivSize_, static_cast<std::size_t>(size));
  TBytes expected(macSize_);
  // The whole size of that record without its IV is 128: 100 of text, 20 of MAC and 8 of padding.
  ComputeMac(mac_, MacHead(covered, text.size()), text, record.size() - ivSize_, expected);
  // A wrong MAC gives the same empty result as a record that libcrypto turns down. `record` has
  // been overwritten by then, so the caller has to drop its content.
  if (!EqualSecrets(expected, {received, macSize_})) return {};
  return text;
}

}  // namespace vornask
