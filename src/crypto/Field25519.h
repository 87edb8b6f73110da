// Numbers modulo p = 2^255 - 19, the field under Curve25519. Every operation takes the same time
// for all values.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace vornask {

using T32Bytes = std::array<std::uint8_t, 32>;
using T32ByteView = std::span<const std::uint8_t, 32>;

// Five limbs of 51 bits, lowest first, each of either sign. Products have small limbs. Sums and
// differences aren't carried: up to four products may be added up before the next one.
class TField25519 {
 public:
  constexpr TField25519(std::int64_t small = 0) : limbs_{small} {}  // NOLINT: a number is one
  // Lowest byte first. The top bit doesn't count; p and above are taken as they reduce.
  static TField25519 Decode(T32ByteView bytes);
  T32Bytes Encode() const;  // below p

  friend TField25519 operator+(const TField25519& a, const TField25519& b);
  friend TField25519 operator-(const TField25519& a, const TField25519& b);
  friend TField25519 operator*(const TField25519& a, const TField25519& b);
  TField25519 operator-() const { return TField25519() - *this; }

  TField25519 Square() const;
  TField25519 Square(int times) const;
  TField25519 Invert() const;        // 0 for 0
  TField25519 PowerForRoot() const;  // to the power of (p - 5) / 8
  bool IsZero() const;
  bool IsNegative() const;  // odd, when encoded

  // When `choice` is 1, not when it is 0; nobody can tell from the time.
  static void SwapIf(std::uint32_t choice, TField25519& a, TField25519& b);
  void AssignIf(std::uint32_t choice, const TField25519& other);

 private:
  static constexpr std::size_t kLimbs = 5;
  static constexpr int kLimbBits = 51;
  __extension__ using TInt128 = __int128;
  using TWide = std::array<TInt128, kLimbs>;
  static TField25519 Carry(const TWide& wide);

  TField25519 PowerOf250Ones() const;  // to the power of 2^250 - 1

  std::array<std::int64_t, kLimbs> limbs_;
};

}  // namespace vornask
