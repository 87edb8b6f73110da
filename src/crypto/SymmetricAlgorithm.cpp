/*
 * Builds the ciphers that CipherFactory::CreateCipher hands out. A block cipher is made first,
 * from libcrypto's EVP interface or from the old functions, and ApplyMode then puts chaining and
 * the IV around it. RC4 is a stream cipher and skips both steps.
 */
#include "crypto/SymmetricAlgorithm.h"

#include <openssl/evp.h>

#include <algorithm>

#include "crypto/BlockModes.h"
#include "crypto/CipherFactory.h"
#include "crypto/LibCrypto.h"
#include "crypto/OldAlgorithms.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// AES, 3DES and DES
class TLibCryptoBlockCipher : public TBlockCipher {
 public:
  // Two contexts, because a mode may need both directions: CBC encrypts a block to mask a partial
  // one even while it decrypts. ECB treats blocks one by one, so nothing is carried from call to
  // call.
  TLibCryptoBlockCipher(TCipherKind kind, TByteView key)
      : encryptor_(StartCipher(kind, TCipherMode::cmECB, key, true)),
        decryptor_(StartCipher(kind, TCipherMode::cmECB, key, false)) {}

  std::size_t GetBlockSize() const override {
    return static_cast<std::size_t>(EVP_CIPHER_CTX_get_block_size(encryptor_.get()));
  }
  void EncryptBlocks(std::span<std::uint8_t> blocks) override { Turn(*encryptor_, blocks); }
  void DecryptBlocks(std::span<std::uint8_t> blocks) override { Turn(*decryptor_, blocks); }

 private:
  static void Turn(EVP_CIPHER_CTX& context, std::span<std::uint8_t> blocks) {
    while (!blocks.empty()) {
      // 2^30 is a multiple of the 8 and 16 byte blocks used here, so a long span is cut between
      // blocks.
      const auto part = blocks.first(std::min<std::size_t>(blocks.size(), 1 << 30));  // an int
      CheckLibCrypto(
          EVP_Cipher(&context, part.data(), part.data(), static_cast<unsigned>(part.size())) > 0);
      blocks = blocks.subspan(part.size());
    }
  }

  TCipherContext encryptor_, decryptor_;
};

std::unique_ptr<TBlockCipher> CreateBlockCipher(TCipherKind kind, TByteView key) {
  switch (kind) {
    case TCipherKind::AES:
    case TCipherKind::TripleDES:
    case TCipherKind::DES:
      return std::make_unique<TLibCryptoBlockCipher>(kind, key);
    case TCipherKind::Blowfish:
      return CreateBlowfish(key);
    case TCipherKind::Cast128:
      return CreateCast128(key);
    case TCipherKind::RC2:
      return CreateRC2(key);
    // RC4 ends here as well, which is why CreateCipher must take it out first.
    default:
      throw EVlError(TVlErrorCode::seInvalidCipherAlgorithm);
  }
}

}  // namespace

std::unique_ptr<TSymmetricAlgorithm> CipherFactory::CreateCipher(TCipherKind cipher,
                                                                 TCipherMode mode, TByteView key,
                                                                 TByteView iv) {
  // `mode` and `iv` are ignored for RC4.
  if (cipher == TCipherKind::RC4) return CreateRC4(key);
  return ApplyMode(mode, CreateBlockCipher(cipher, key), iv);
}

}  // namespace vornask
