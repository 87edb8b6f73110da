/*
 * Turns a cipher for single blocks into one for longer data, in place. ApplyMode picks the class
 * for the mode, hands it the cipher to own and sets the IV, which CBC and CTR need before any
 * data. Both keep their position between calls, so a message may come in pieces, for CBC in whole
 * blocks up to the last piece. ECB keeps nothing and takes whole blocks only.
 */
#include "crypto/BlockModes.h"

#include <algorithm>
#include <array>
#include <utility>

#include "crypto/Secret.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using TSpan = std::span<std::uint8_t>;

// The mask has to be at least as long as the data, whose size sets the count.
void Mask(TSpan data, TByteView mask) {
  for (std::size_t i = 0; i < data.size(); ++i) data[i] ^= mask[i];
}

class TBlockMode : public TSymmetricAlgorithm {
 public:
  explicit TBlockMode(std::unique_ptr<TBlockCipher> cipher) : cipher_(std::move(cipher)) {}

  std::size_t GetBlockSize() const override { return cipher_->GetBlockSize(); }

 protected:
  std::unique_ptr<TBlockCipher> cipher_;
};

class TElectronicCodeBook : public TBlockMode {
 public:
  using TBlockMode::TBlockMode;

  void SetIV(TByteView) override {}
  void Encrypt(TSpan data) override { cipher_->EncryptBlocks(WholeBlocks(data)); }
  void Decrypt(TSpan data) override { cipher_->DecryptBlocks(WholeBlocks(data)); }

 private:
  TSpan WholeBlocks(TSpan data) const {
    if (data.size() % GetBlockSize() != 0) throw EVlError(TVlErrorCode::seInvalidInputArgs);
    return data;
  }
};

class TCipherBlockChaining : public TBlockMode {
 public:
  using TBlockMode::TBlockMode;

  void SetIV(TByteView iv) override {
    if (iv.size() != GetBlockSize())
      throw EVlError::CreateFmt(TVlErrorCode::seInvalidInputArg, "IV");
    chain_.assign(iv.begin(), iv.end());
  }
  void Encrypt(TSpan data) override {
    const std::size_t size = GetBlockSize();
    // Points to the ciphertext block before: first `chain_`, then the block just written in
    // `data`, which saves a copy for each block.
    TByteView previous = chain_;
    for (; data.size() >= size; data = data.subspan(size)) {
      const TSpan block = data.first(size);
      Mask(block, previous);
      cipher_->EncryptBlocks(block);
      previous = block;
    }
    // Without a whole block `previous` still is `chain_`, and a vector can't be assigned from its
    // own elements.
    if (previous.data() != chain_.data()) chain_.assign(previous.begin(), previous.end());
    MaskTail(data);
  }
  void Decrypt(TSpan data) override {
    const std::size_t size = GetBlockSize();
    // Behind the chaining block, the ciphertext of a batch: the cipher overwrites it in place.
    std::array<std::uint8_t, 4096 + 16> masks;
    while (data.size() >= size) {
      // 5000 bytes in blocks of 16 make batches of 4096 and 896 and leave a tail of 8. The 16
      // bytes on top in `masks` hold the chaining block, so blocks can't be larger than that.
      const TSpan batch = data.first(std::min<std::size_t>(data.size() / size * size, 4096));
      std::copy(chain_.begin(), chain_.end(), masks.begin());
      std::copy(batch.begin(), batch.end(), masks.begin() + size);
      // Has to be saved before DecryptBlocks overwrites the ciphertext with plaintext.
      std::copy_n(batch.last(size).begin(), size, chain_.begin());
      cipher_->DecryptBlocks(batch);
      Mask(batch, masks);
      data = data.subspan(batch.size());
    }
    MaskTail(data);
  }

 private:
  // A tail shorter than a block is XORed with the encrypted chaining block, so the ciphertext
  // keeps the length of the text. Both directions encrypt here, and `chain_` doesn't move on: a
  // tail ends the message.
  void MaskTail(TSpan tail) {
    if (tail.empty()) return;
    TSecretBytes mask(chain_.begin(), chain_.end());
    cipher_->EncryptBlocks(mask);
    Mask(tail, mask);
  }

  TBytes chain_;  // the ciphertext block before the next one
};

class TCounterMode : public TBlockMode {
 public:
  using TBlockMode::TBlockMode;

  void SetIV(TByteView iv) override {
    if (iv.size() != GetBlockSize())
      throw EVlError::CreateFmt(TVlErrorCode::seInvalidInputArg, "IV");
    counter_.assign(iv.begin(), iv.end());
    // Marks the key stream as used up, so that the next data makes a new one from this counter
    // instead of using what is left of the old.
    used_ = stream_.size();
  }
  void Encrypt(TSpan data) override {
    while (!data.empty()) {
      if (used_ == stream_.size()) MakeStream();
      const std::size_t count = std::min(data.size(), stream_.size() - used_);
      Mask(data.first(count), TSpan(stream_).subspan(used_));
      used_ += count;
      data = data.subspan(count);
    }
  }
  // XOR with the same key stream undoes itself.
  void Decrypt(TSpan data) override { Encrypt(data); }

 private:
  void MakeStream() {
    // Encrypts many counters in one call, 64 of 16 bytes or 128 of 8. The block size has to divide
    // 1024, or the loop would miss its end.
    for (auto at = stream_.begin(); at != stream_.end(); at += counter_.size()) {
      std::copy(counter_.begin(), counter_.end(), at);
      Increment();
    }
    cipher_->EncryptBlocks(stream_);
    used_ = 0;
  }

  void Increment() {
    // Counts up from the last byte and goes on while a byte overflows: 00 FF becomes 01 00, and
    // all FF becomes all zeros.
    for (std::size_t i = counter_.size(); i-- > 0 && ++counter_[i] == 0;) {
    }
  }

  TBytes counter_;
  TSecretArray<1024> stream_;
  std::size_t used_ = 0;
};

}  // namespace

std::unique_ptr<TSymmetricAlgorithm> ApplyMode(TCipherMode mode,
                                               std::unique_ptr<TBlockCipher> cipher, TByteView iv) {
  std::unique_ptr<TSymmetricAlgorithm> result;
  if (mode == TCipherMode::cmECB) result = std::make_unique<TElectronicCodeBook>(std::move(cipher));
  if (mode == TCipherMode::cmCBC)
    result = std::make_unique<TCipherBlockChaining>(std::move(cipher));
  if (mode == TCipherMode::cmCTR) result = std::make_unique<TCounterMode>(std::move(cipher));
  // No branch took the mode, as with cmGCM, which isn't built from single blocks here.
  if (!result) throw EVlError(TVlErrorCode::seUnsupportedBlockMode);
  result->SetIV(iv);
  return result;
}

}  // namespace vornask
