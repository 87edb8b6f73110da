/*
 * Hashes data that arrives in pieces of any size. Update gathers them into a block of 128 bytes,
 * AbsorbBlock mixes each full block into the state, and Finish pads and absorbs the last one and
 * copies the hash out of the state. Finish changes the state, so an object is good for one hash.
 */
#include "crypto/Blake2b.h"

#include <algorithm>
#include <bit>

namespace vornask {
namespace {

constexpr std::array<std::uint64_t, 8> kStart = {
    0x6A09E667F3BCC908, 0xBB67AE8584CAA73B, 0x3C6EF372FE94F82B, 0xA54FF53A5F1D36F1,
    0x510E527FADE682D1, 0x9B05688C2B3E6C1F, 0x1F83D9ABFB41BD6B, 0x5BE0CD19137E2179};

// In which order each round takes the words of a block; the rounds after the tenth begin anew.
constexpr std::uint8_t kOrders[10][16] = {{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15},
                                          {14, 10, 4, 8, 9, 15, 13, 6, 1, 12, 0, 2, 11, 7, 5, 3},
                                          {11, 8, 12, 0, 5, 2, 15, 13, 10, 14, 3, 6, 7, 1, 9, 4},
                                          {7, 9, 3, 1, 13, 12, 11, 14, 2, 6, 5, 10, 4, 0, 15, 8},
                                          {9, 0, 5, 7, 2, 4, 10, 15, 14, 1, 11, 12, 6, 8, 3, 13},
                                          {2, 12, 6, 10, 0, 11, 8, 3, 4, 13, 7, 5, 15, 14, 1, 9},
                                          {12, 5, 1, 15, 14, 13, 4, 10, 0, 7, 6, 3, 9, 2, 8, 11},
                                          {13, 11, 7, 14, 12, 1, 3, 9, 5, 0, 15, 4, 8, 6, 2, 10},
                                          {6, 15, 14, 9, 11, 3, 0, 8, 12, 2, 13, 7, 1, 4, 10, 5},
                                          {10, 2, 8, 4, 7, 6, 1, 5, 15, 11, 9, 14, 3, 12, 13, 0}};
constexpr std::size_t kRoundCount = 12;

// Which words of the state each step of a round mixes: the columns, then the diagonals.
constexpr std::uint8_t kSteps[8][4] = {{0, 4, 8, 12},  {1, 5, 9, 13},  {2, 6, 10, 14},
                                       {3, 7, 11, 15}, {0, 5, 10, 15}, {1, 6, 11, 12},
                                       {2, 7, 8, 13},  {3, 4, 9, 14}};

}  // namespace

TBlake2b::TBlake2b(std::size_t size) : state_(kStart), size_(size) {
  // The size is part of the start state: 32 gives 0x01010020. A shorter hash is therefore not the
  // beginning of a longer one.
  state_[0] ^= 0x01010000 ^ size;  // no key, and nothing but one run of data
}

TBlake2b::~TBlake2b() {
  // State and pending block may stem from passwords or keys, so neither is left behind in memory.
  CleanseMemory(state_.data(), sizeof state_);
  CleanseMemory(block_.data(), sizeof block_);
}

void TBlake2b::Update(TByteView data) {
  while (!data.empty()) {
    // A full block is absorbed only once more data follows, because the last block is mixed
    // differently. After exactly 128 bytes it is still pending; after 200 one is absorbed and 72
    // bytes wait.
    if (filled_ == sizeof block_) AbsorbBlock(false);  // the last one waits for Finish
    const std::size_t count = std::min(data.size(), sizeof block_ - filled_);
    std::memcpy(reinterpret_cast<std::uint8_t*>(block_.data()) + filled_, data.data(), count);
    filled_ += count;
    data = data.subspan(count);
  }
}

TSecretBytes TBlake2b::Finish() {
  // The padding isn't counted, as `filled_` stays as it was. Without any data, one block of zeros
  // with a count of 0 is absorbed.
  std::memset(reinterpret_cast<std::uint8_t*>(block_.data()) + filled_, 0, sizeof block_ - filled_);
  AbsorbBlock(true);
  static_assert(BitConverter::IsLittleEndian, "The words have their lowest byte first");
  TSecretBytes hash(size_);
  std::memcpy(hash.data(), state_.data(), size_);
  return hash;
}

void TBlake2b::AbsorbBlock(bool isLast) {
  absorbed_ += filled_;
  filled_ = 0;
  std::array<std::uint64_t, 16> v;
  std::ranges::copy(state_, v.begin());
  std::ranges::copy(kStart, v.begin() + 8);
  // The count includes this block, hence the addition above. It is kept in 64 bits; the word for
  // its upper half, v[13], stays unchanged.
  v[12] ^= absorbed_;
  if (isLast) v[14] = ~v[14];
  for (std::size_t round = 0; round < kRoundCount; ++round) {
    // Rounds 10 and 11 use the orders 0 and 1 again.
    const auto& order = kOrders[round % std::size(kOrders)];
    for (std::size_t i = 0; i < std::size(kSteps); ++i) {
      const auto [a, b, c, d] = kSteps[i];
      v[a] += v[b] + block_[order[2 * i]];
      v[d] = std::rotr(v[d] ^ v[a], 32);
      v[c] += v[d];
      v[b] = std::rotr(v[b] ^ v[c], 24);
      v[a] += v[b] + block_[order[2 * i + 1]];
      v[d] = std::rotr(v[d] ^ v[a], 16);
      v[c] += v[d];
      v[b] = std::rotr(v[b] ^ v[c], 63);
    }
  }
  // Both halves are folded into the old state, which links each block to those before it.
  for (std::size_t i = 0; i < state_.size(); ++i) state_[i] ^= v[i] ^ v[i + 8];
}

}  // namespace vornask
