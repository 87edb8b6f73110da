/*
 * Reduces large numbers modulo L in signed limbs of 21 bits. Both public functions bring their
 * input into 24 limbs and hand them to Reduce, which folds the upper limbs onto the lower ones in
 * turns with carries, then packs 32 bytes. The small limbs leave room in 64 bits for sums of
 * products, as long as a carry comes between one multiplication and the next.
 */
#include "crypto/Scalar25519.h"

#include <cstddef>

namespace vornask {
namespace {

constexpr int kLimbBits = 21;
// 2^252 - L in limbs: what a 1 above 2^252 counts below it.
constexpr std::int64_t kFold[] = {666643, 470296, 654183, -997805, 136657, -683901};

template <std::size_t Count>
using TLimbs = std::array<std::int64_t, Count>;

// 12 limbs for 32 bytes, 24 for 64; the last takes all bits that are left.
template <std::size_t Count, std::size_t Size>
TLimbs<Count> Split(std::span<const std::uint8_t, Size> bytes) {
  // The last limb is wider than 21 bits: 25 bits for 32 bytes, since 11 * 21 = 231, and 29 for 64
  // bytes, since 23 * 21 = 483.
  TLimbs<Count> limbs;
  std::uint64_t bits = 0;
  int count = 0;
  auto next = bytes.begin();
  for (std::size_t i = 0; i < Count; ++i) {
    const bool last = i + 1 == Count;
    for (; next != bytes.end() && (last || count < kLimbBits); count += 8)
      bits |= std::uint64_t{*next++} << count;
    limbs[i] = static_cast<std::int64_t>(last ? bits : bits & ((1u << kLimbBits) - 1));
    bits >>= kLimbBits;
    count -= kLimbBits;
  }
  return limbs;
}

// Moves what is above a limb's bits to the next one; `rounding` lets limbs end on both sides of 0.
void Carry(TLimbs<24>& limbs, std::size_t from, std::size_t to, std::int64_t rounding) {
  for (std::size_t i = from; i < to; ++i) {
    // With half a limb as `rounding` the rest lies from -2^20 to just below 2^20; with 0 it lies
    // from 0 to 2^21 - 1. The limb at `to` takes the last carry and isn't cut itself.
    const std::int64_t carry = (limbs[i] + rounding) >> kLimbBits;
    limbs[i + 1] += carry;
    limbs[i] -= carry << kLimbBits;
  }
}

void Fold(TLimbs<24>& limbs, std::size_t from, std::size_t downTo) {
  // Runs from `from` down to `downTo`, both included. Limb 12 stands for 2^252, so limb i is
  // spread over limbs i - 12 to i - 7: limb 23 goes to 11 to 16.
  for (std::size_t i = from + 1; i-- > downTo;) {
    for (std::size_t j = 0; j < std::size(kFold); ++j) limbs[i - 12 + j] += limbs[i] * kFold[j];
    limbs[i] = 0;
  }
}

T32Bytes Reduce(TLimbs<24> limbs) {
  constexpr std::int64_t kRounding = 1 << (kLimbBits - 1);
  Fold(limbs, 23, 18);
  // The first fold has piled products onto limbs 6 to 16; they must shrink before the next fold
  // multiplies some of them again.
  Carry(limbs, 6, 17, kRounding);
  Fold(limbs, 17, 12);
  Carry(limbs, 0, 12, kRounding);
  Fold(limbs, 12, 12);
  // Carries without rounding from here on, because packing needs limbs that aren't negative. This
  // can leave something in limb 12 once more, which the last fold brings down.
  Carry(limbs, 0, 12, 0);
  Fold(limbs, 12, 12);
  Carry(limbs, 0, 11, 0);

  T32Bytes bytes;
  auto next = bytes.begin();
  std::uint64_t bits = 0;
  int count = 0;
  for (std::size_t i = 0; i < 12; ++i) {
    bits |= static_cast<std::uint64_t>(limbs[i]) << count;
    // Twelve limbs make 252 bits: 31 bytes here, and what remains goes into the last byte.
    for (count += kLimbBits; count >= 8; count -= 8, bits >>= 8)
      *next++ = static_cast<std::uint8_t>(bits);
  }
  *next = static_cast<std::uint8_t>(bits);
  return bytes;
}

}  // namespace

T32Bytes ReduceScalar(std::span<const std::uint8_t, 64> number) {
  return Reduce(Split<24>(number));
}

T32Bytes MultiplyAddScalars(T32ByteView a, T32ByteView b, T32ByteView c) {
  const auto left = Split<12>(a), right = Split<12>(b), added = Split<12>(c);
  TLimbs<24> limbs{};
  for (std::size_t i = 0; i < 12; ++i) {
    limbs[i] += added[i];
    for (std::size_t j = 0; j < 12; ++j) limbs[i + j] += left[i] * right[j];
  }
  // A column can hold twelve products of 42 bits or more, and times a factor of kFold that would
  // overflow 64 bits. Limb 23, empty so far, takes the last carry.
  Carry(limbs, 0, 23, 1 << (kLimbBits - 1));
  return Reduce(limbs);
}

}  // namespace vornask
