/*
 * Derives a key by filling a large memory with blocks that depend on one another.
 * DeriveKeyWithArgon2 hashes all inputs into one start value; TArgon2 makes the first two blocks
 * of each lane from it, fills the rest segment by segment, and hashes the combined last blocks
 * into the key. Each new block is compressed from the one before it and an earlier one that Choose
 * picks. The costs have to be checked before a TArgon2 is built, as its index arithmetic relies on
 * them.
 */
#include "crypto/Argon2.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <utility>
#include <vector>

#include "crypto/Blake2b.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

constexpr std::uint32_t kVersion = 0x13, kSliceCount = 4;
constexpr std::size_t kBlockSize = 1024, kWordCount = kBlockSize / sizeof(std::uint64_t);

using TBlock = std::array<std::uint64_t, kWordCount>;
using TBlocks = std::vector<TBlock, TCleansingAllocator<TBlock>>;

void Update(TBlake2b& hash, std::uint32_t number) { hash.Update(BitConverter::GetBytes(number)); }

// The hash of any length, H' of the RFC.
TSecretBytes HashTo(std::size_t size, TByteView input) {
  constexpr std::size_t kLargest = TBlake2b::kLargestSize, kStep = kLargest / 2;
  TBlake2b first(std::min(size, kLargest));
  Update(first, static_cast<std::uint32_t>(size));
  first.Update(input);
  TSecretBytes part = first.Finish(), result;
  // Each hash but the last gives its first 32 bytes and is the input of the next; the last gives
  // all it has. For 100 bytes: 32, then 32 with 68 left, then a hash of exactly 36.
  for (std::size_t left = size; left > kLargest;) {
    result.insert(result.end(), part.begin(), part.begin() + kStep);
    left -= kStep;
    TBlake2b next(std::min(left, kLargest));
    next.Update(part);
    part = next.Finish();
  }
  result.insert(result.end(), part.begin(), part.end());
  return result;
}

void Mix(std::uint64_t& a, std::uint64_t& b, std::uint64_t& c, std::uint64_t& d) {
  // An addition with twice the product of the lower halves on top, modulo 2^64. The multiplication
  // is what sets this mixing apart from the one in BLAKE2b.
  const auto add = [](std::uint64_t& x, std::uint64_t y) {
    x += y + 2 * (x & 0xFFFFFFFF) * (y & 0xFFFFFFFF);
  };
  add(a, b);
  d = std::rotr(d ^ a, 32);
  add(c, d);
  b = std::rotr(b ^ c, 24);
  add(a, b);
  d = std::rotr(d ^ a, 16);
  add(c, d);
  b = std::rotr(b ^ c, 63);
}

// The permutation P over 16 words: pairs, of which the first lies at `start` and the others each
// `step` words behind the one before.
void Permute(TBlock& block, std::size_t start, std::size_t step) {
  std::array<std::uint64_t, 16> v;
  // With start 2 and step 16, word 5 is the second of the third pair: 2 + 2 * 16 + 1 = 35.
  const auto place = [&](std::size_t i) { return start + i / 2 * step + i % 2; };
  for (std::size_t i = 0; i < v.size(); ++i) v[i] = block[place(i)];
  for (std::size_t i = 0; i < 4; ++i) Mix(v[i], v[4 + i], v[8 + i], v[12 + i]);
  for (std::size_t i = 0; i < 4; ++i)
    Mix(v[i], v[4 + (i + 1) % 4], v[8 + (i + 2) % 4], v[12 + (i + 3) % 4]);
  for (std::size_t i = 0; i < v.size(); ++i) block[place(i)] = v[i];
}

// target ^= G(x, y)
void Compress(const TBlock& x, const TBlock& y, TBlock& target) {
  TBlock mixed;
  for (std::size_t i = 0; i < kWordCount; ++i) mixed[i] = x[i] ^ y[i];
  // The unpermuted x ^ y has to go into the target now, because Permute overwrites `mixed` in
  // place. The target's old content stays in the sum, so a caller that wants G alone passes a
  // zeroed block.
  for (std::size_t i = 0; i < kWordCount; ++i) target[i] ^= mixed[i];
  for (std::size_t row = 0; row < 8; ++row) Permute(mixed, 16 * row, 2);
  for (std::size_t column = 0; column < 8; ++column) Permute(mixed, 2 * column, 16);
  for (std::size_t i = 0; i < kWordCount; ++i) target[i] ^= mixed[i];
}

class TArgon2 {
 public:
  // The division rounds down to whole segments: 100 KiB for 3 lanes give segments of 8 blocks,
  // lanes of 32 and 96 blocks in all.
  TArgon2(TArgon2Type type, const TArgon2Costs& costs)
      : type_(type),
        costs_(costs),
        segmentLength_(costs.Memory / (kSliceCount * costs.Lanes)),
        laneLength_(kSliceCount * segmentLength_),
        blocks_(std::size_t{laneLength_} * costs.Lanes) {}

  TSecretBytes Run(TByteView start, std::size_t size) {
    for (std::uint32_t lane = 0; lane < costs_.Lanes; ++lane)
      for (std::uint32_t column = 0; column < 2; ++column) {
        // The column goes in before the lane; swapping them would change every key made with more
        // than one lane.
        TSecretBytes input(start.begin(), start.end());
        for (const std::uint32_t number : {column, lane})
          for (const std::uint8_t byte : BitConverter::GetBytes(number)) input.push_back(byte);
        const TSecretBytes bytes = HashTo(kBlockSize, input);
        std::memcpy(Block(lane, column).data(), bytes.data(), kBlockSize);
      }
    // A slice is finished in all lanes before the next begins, since Choose takes blocks of other
    // lanes out of finished segments. Within a slice the order of the lanes doesn't matter.
    for (std::uint32_t pass = 0; pass < costs_.Passes; ++pass)
      for (std::uint32_t slice = 0; slice < kSliceCount; ++slice)
        for (std::uint32_t lane = 0; lane < costs_.Lanes; ++lane) FillSegment({pass, slice, lane});

    // A reference into the memory itself: the last blocks of the other lanes are added into lane
    // 0's.
    TBlock& sum = Block(0, laneLength_ - 1);
    for (std::uint32_t lane = 1; lane < costs_.Lanes; ++lane)
      for (std::size_t i = 0; i < kWordCount; ++i) sum[i] ^= Block(lane, laneLength_ - 1)[i];
    return HashTo(size, {reinterpret_cast<const std::uint8_t*>(sum.data()), kBlockSize});
  }

 private:
  struct TSegment {
    std::uint32_t Pass, Slice, Lane;
  };

  TBlock& Block(std::uint32_t lane, std::uint32_t column) {
    return blocks_[std::size_t{lane} * laneLength_ + column];
  }

  void FillSegment(const TSegment& at) {
    // Where the choice of blocks doesn't depend on the password, nobody learns of it from the way
    // memory is used.
    const bool isIndependent =
        type_ == TArgon2Type::Argon2i ||
        (type_ == TArgon2Type::Argon2id && at.Pass == 0 && at.Slice < kSliceCount / 2);
    TBlock numbers;
    // Run has already made the first two blocks of each lane, so the very first segment starts
    // behind them.
    const std::uint32_t first = at.Pass == 0 && at.Slice == 0 ? 2 : 0;
    for (std::uint32_t i = first; i < segmentLength_; ++i) {
      const std::uint32_t column = at.Slice * segmentLength_ + i;
      // Column 0 follows the lane's last block. That happens from the second pass on, as the first
      // pass starts at column 2.
      const TBlock& previous = Block(at.Lane, (column > 0 ? column : laneLength_) - 1);
      // A block of numbers serves 128 indexes. The test for `first` is needed because the first
      // segment starts at 2, which is no multiple of 128; its count is still 2 / 128 + 1 = 1.
      if (isIndependent && (i == first || i % kWordCount == 0))
        numbers = MakeNumbers(at, i / kWordCount + 1);
      const std::uint64_t number = isIndependent ? numbers[i % kWordCount] : previous[0];
      Compress(previous, Choose(at, i, number), Block(at.Lane, column));
    }
  }

  TBlock MakeNumbers(const TSegment& at, std::uint64_t count) const {
    // Position, costs, type and a running count are all that goes in, nothing of the password. Two
    // compressions onto zeroed blocks turn them into 128 numbers.
    const TBlock zero{}, input{at.Pass,        at.Lane,       at.Slice,
                               blocks_.size(), costs_.Passes, static_cast<std::uint64_t>(type_),
                               count};
    TBlock inner{}, numbers{};
    Compress(zero, input, inner);
    Compress(zero, inner, numbers);
    return numbers;
  }

  // The earlier block that goes into the one at `index` of the segment: the newer, the likelier.
  const TBlock& Choose(const TSegment& at, std::uint32_t index, std::uint64_t number) {
    const bool isFirstSlice = at.Pass == 0 && at.Slice == 0;
    const std::uint32_t lane =
        isFirstSlice ? at.Lane : static_cast<std::uint32_t>((number >> 32) % costs_.Lanes);
    // All that is done: the other segments, and of its own lane also what stands in this one. Never
    // the block just before.
    const std::uint32_t finished = (at.Pass == 0 ? at.Slice : kSliceCount - 1) * segmentLength_;
    // Leaving out the block just before costs one: in the own lane at any index, in another lane
    // only at index 0, where that lane's last finished block stands in the same column. At least 2
    // blocks a segment keep this above zero.
    const std::uint32_t count =
        lane == at.Lane ? finished + index - 1 : finished - (index == 0 ? 1 : 0);
    const std::uint64_t x = number & 0xFFFFFFFF;
    // Squaring favours small distances: for x = 2^31 and 100 candidates the result is 25, not 50,
    // so half of the numbers land in the newest quarter. It stays below `count`.
    const auto distance = static_cast<std::uint32_t>((x * x >> 32) * count >> 32);
    // From the second pass on, the oldest usable block is the start of the next segment. With
    // segments of 8, pass 1, slice 1, index 0 and distance 0 in the own lane: (16 + 23 - 1) % 32 =
    // 6, as column 7 is the block just before.
    const std::uint32_t start = at.Pass == 0 ? 0 : (at.Slice + 1) % kSliceCount * segmentLength_;
    return Block(lane, (start + count - 1 - distance) % laneLength_);
  }

  TArgon2Type type_;
  TArgon2Costs costs_;
  // Initialised in the order of declaration: the segment length gives the lane length, and that
  // the number of blocks.
  std::uint32_t segmentLength_, laneLength_;
  TBlocks blocks_;
};

}  // namespace

bool TArgon2Costs::AreValid() const {
  constexpr std::uint32_t kMostLanes = (1 << 24) - 1;
  // Means Memory >= 8 * Lanes: 31 KiB fail for 4 lanes, 32 pass. This gives every segment at least
  // two blocks.
  return Passes > 0 && Lanes > 0 && Lanes <= kMostLanes && Memory / (2 * kSliceCount) >= Lanes;
}

TSecretBytes DeriveKeyWithArgon2(TArgon2Type type, TByteView password, TByteView salt,
                                 const TArgon2Costs& costs, std::size_t size, TByteView secret,
                                 TByteView data) {
  if (!costs.AreValid() || size < 4) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  TBlake2b start(TBlake2b::kLargestSize);
  // The memory is hashed as asked for and not as rounded, so 96 and 100 KiB for 3 lanes give
  // different keys from equally many blocks.
  for (const std::uint32_t number : {costs.Lanes, static_cast<std::uint32_t>(size), costs.Memory,
                                     costs.Passes, kVersion, static_cast<std::uint32_t>(type)})
    Update(start, number);
  // The length before each part keeps the borders apart: "ab" with salt "c" hashes differently
  // from "a" with salt "bc". Empty parts still add their length of 0.
  for (const TByteView part : {password, salt, secret, data}) {
    Update(start, static_cast<std::uint32_t>(part.size()));
    start.Update(part);
  }
  return TArgon2(type, costs).Run(start.Finish(), size);
}

}  // namespace vornask
