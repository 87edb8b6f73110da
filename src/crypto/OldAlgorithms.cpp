/*
 * Wraps libcrypto's old low-level functions in the interfaces of the newer code. MD4 becomes a
 * plain state for TStateDigest, RC4 a stream cipher that works by itself, and Blowfish, CAST-128
 * and RC2 share one template of a block cipher without chaining. The factories at the end check
 * the key size before the library sees the key, and the objects wipe their key schedules when they
 * die.
 */
#include "crypto/OldAlgorithms.h"

#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/blowfish.h>
#include <openssl/cast.h>
#include <openssl/md4.h>
#include <openssl/rc2.h>
#include <openssl/rc4.h>

#include "crypto/Secret.h"
#include "crypto/StateDigest.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// Has the form that TStateDigest asks for: kHashSize, Update, Finish, and a default constructor
// that gives a fresh state.
struct TMd4 {
  static constexpr std::size_t kHashSize = MD4_DIGEST_LENGTH;

  TMd4() { MD4_Init(&State); }
  void Update(TByteView data) { MD4_Update(&State, data.data(), data.size()); }
  TBytes Finish() {
    TBytes digest(kHashSize);
    MD4_Final(digest.data(), &State);
    return digest;
  }

  MD4_CTX State;
};

class TRC4 : public TSymmetricAlgorithm {
 public:
  TRC4(int keySize, const std::uint8_t* key) { RC4_set_key(&key_, keySize, key); }
  ~TRC4() override { CleanseMemory(&key_, sizeof(key_)); }

  std::size_t GetBlockSize() const override { return 1; }
  // RC4 has no IV, and this doesn't rewind the key stream either: another message under a fresh
  // stream needs a new object.
  void SetIV(TByteView) override {}
  void Encrypt(std::span<std::uint8_t> data) override {
    RC4(&key_, data.size(), data.data(), data.data());
  }
  // The key stream is XORed in, so both directions are the same step. Both also advance the same
  // stream, so one object can't serve two directions at once.
  void Decrypt(std::span<std::uint8_t> data) override { Encrypt(data); }

 private:
  RC4_KEY key_;
};

// `Turn` is one of the functions X_ecb_encrypt, which all take one block.
template <class Key, auto Turn>
class TOldBlockCipher : public TBlockCipher {
 public:
  ~TOldBlockCipher() override { CleanseMemory(&Schedule, sizeof(Schedule)); }

  std::size_t GetBlockSize() const override { return 8; }
  void EncryptBlocks(std::span<std::uint8_t> blocks) override { TurnAll(blocks, 1); }
  void DecryptBlocks(std::span<std::uint8_t> blocks) override { TurnAll(blocks, 0); }

  // Filled by the factory after construction, and needed before the first block.
  Key Schedule;

 private:
  void TurnAll(std::span<std::uint8_t> blocks, int encrypt) {
    // Each step takes 8 bytes, and the loop ends when nothing is left, so the size must be a
    // multiple of 8.
    for (; !blocks.empty(); blocks = blocks.subspan(GetBlockSize()))
      Turn(blocks.data(), blocks.data(), &Schedule, encrypt);
  }
};

// Both bounds are allowed. They also keep the size small enough for the int that the library
// takes.
int CheckedKeySize(TByteView key, std::size_t least, std::size_t most) {
  if (key.size() < least || key.size() > most)
    throw EVlError::CreateFmt(TVlErrorCode::seInvalidInputArg, "key size");
  return static_cast<int>(key.size());
}

}  // namespace

std::unique_ptr<THashAlgorithm> CreateMd4() { return std::make_unique<TStateDigest<TMd4>>(); }

std::unique_ptr<TSymmetricAlgorithm> CreateRC4(TByteView key) {
  return std::make_unique<TRC4>(CheckedKeySize(key, 1, 256), key.data());
}

std::unique_ptr<TBlockCipher> CreateBlowfish(TByteView key) {
  auto cipher = std::make_unique<TOldBlockCipher<BF_KEY, BF_ecb_encrypt>>();
  BF_set_key(&cipher->Schedule, CheckedKeySize(key, 1, 56), key.data());
  return cipher;
}

std::unique_ptr<TBlockCipher> CreateCast128(TByteView key) {
  auto cipher = std::make_unique<TOldBlockCipher<CAST_KEY, CAST_ecb_encrypt>>();
  CAST_set_key(&cipher->Schedule, CheckedKeySize(key, 5, 16), key.data());
  return cipher;
}

std::unique_ptr<TBlockCipher> CreateRC2(TByteView key) {
  auto cipher = std::make_unique<TOldBlockCipher<RC2_KEY, RC2_ecb_encrypt>>();
  const int size = CheckedKeySize(key, 1, 128);
  // The last argument is the effective key length in bits, which RC2 sets apart from the key's
  // size: 5 bytes give 40 bits, 128 bytes give 1024.
  RC2_set_key(&cipher->Schedule, size, key.data(), size * 8);
  return cipher;
}

}  // namespace vornask
