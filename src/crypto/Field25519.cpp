/*
 * Does arithmetic modulo p on five signed limbs of 51 bits. Decode, operator* and Square gather
 * their result in 128-bit columns and pass it to Carry, which brings the limbs back to about 50
 * bits; operator+ and operator- leave the limbs as they fall. One value can therefore have several
 * sets of limbs, and Encode alone settles on the number below p, which is why IsZero and
 * IsNegative go through it. Invert and PowerForRoot share the long chain in PowerOf250Ones. No
 * branch or index depends on the value of a limb.
 */
#include "crypto/Field25519.h"

namespace vornask {

TField25519 TField25519::Carry(const TWide& wide) {
  // Each carry is rounded, so that limbs end between -2^50 and 2^50, or next to that.
  constexpr std::int64_t kHalf = std::int64_t{1} << (kLimbBits - 1);
  // The carry out of limb 4 stands for 2^255, which is 19 modulo p, so it returns to limb 0 times
  // 19. That can make limb 0 large again, hence the one extra carry into limb 1.
  TField25519 result;
  std::int64_t carry = 0;
  for (std::size_t i = 0; i < kLimbs; ++i) {
    const TInt128 limb = wide[i] + carry;
    // The shift rounds down, also for negative numbers; adding half first makes it round to the
    // nearest. A limb of 2^51 - 1 gives carry 1 and leaves -1.
    carry = static_cast<std::int64_t>((limb + kHalf) >> kLimbBits);
    result.limbs_[i] = static_cast<std::int64_t>(limb - (TInt128{carry} << kLimbBits));
  }
  // The last one is the smallest: no product that wrapped has part in it.
  std::int64_t& first = result.limbs_[0];
  first += 19 * carry;
  carry = (first + kHalf) >> kLimbBits;
  first -= carry << kLimbBits;
  result.limbs_[1] += carry;
  return result;
}

TField25519 TField25519::Decode(T32ByteView bytes) {
  TWide wide;
  std::uint64_t bits = 0;
  int count = 0;
  auto next = bytes.begin();
  for (TInt128& limb : wide) {
    // At most 50 bits are left over when a byte is added, so 58 is the most that `bits` holds. The
    // five limbs use up all 32 bytes and 255 bits; the 256th stays behind in `bits` and is
    // dropped.
    for (; count < kLimbBits; count += 8) bits |= std::uint64_t{*next++} << count;
    limb = bits & ((std::uint64_t{1} << kLimbBits) - 1);
    bits >>= kLimbBits;
    count -= kLimbBits;
  }
  return Carry(wide);
}

T32Bytes TField25519::Encode() const {
  // The value is within p of 0, so the quotient is -1, 0 or 1: what a last carry would bring round.
  std::int64_t quotient = (19 * limbs_.back() + (std::int64_t{1} << (kLimbBits - 1))) >> kLimbBits;
  // Only the carry that leaves the top limb matters here. For the limbs -1, 0, 0, 0, 0 it is -1
  // all the way up.
  for (const std::int64_t limb : limbs_) quotient = (limb + quotient) >> kLimbBits;

  T32Bytes bytes;
  auto next = bytes.begin();
  // Taking away quotient * p means adding 19 * quotient and dropping quotient * 2^255, which
  // happens as the last carry is left unused. For -1 the lowest limb becomes -20, borrows from the
  // next, and the result is 2^255 - 20, that is p - 1.
  std::int64_t carry = 19 * quotient;
  std::uint64_t bits = 0;
  int count = 0;
  for (std::int64_t limb : limbs_) {
    limb += carry;
    carry = limb >> kLimbBits;
    bits |= static_cast<std::uint64_t>(limb - (carry << kLimbBits)) << count;
    // Fewer than 8 bits stay for the next limb. The 255 bits make 31 bytes here, and the last 7 go
    // into the byte after the loop.
    for (count += kLimbBits; count >= 8; count -= 8, bits >>= 8)
      *next++ = static_cast<std::uint8_t>(bits);
  }
  *next = static_cast<std::uint8_t>(bits);
  return bytes;
}

TField25519 operator+(const TField25519& a, const TField25519& b) {
  TField25519 sum;
  for (std::size_t i = 0; i < a.limbs_.size(); ++i) sum.limbs_[i] = a.limbs_[i] + b.limbs_[i];
  return sum;
}

TField25519 operator-(const TField25519& a, const TField25519& b) {
  TField25519 difference;
  for (std::size_t i = 0; i < a.limbs_.size(); ++i)
    difference.limbs_[i] = a.limbs_[i] - b.limbs_[i];
  return difference;
}

// Limb i of one factor times limb j of the other counts in limb i + j of the product; above 2^255,
// a 1 counts 19.
TField25519 operator*(const TField25519& a, const TField25519& b) {
  // Limbs 3 and 4 meet at 2^357 = 2^255 * 2^102, so their product goes to limb 2, times 19. That
  // factor is applied in 64 bits, before widening, so the limbs of `b` must leave room for it.
  TField25519::TWide product{};
  for (std::size_t i = 0; i < a.limbs_.size(); ++i)
    for (std::size_t j = 0; j < b.limbs_.size(); ++j)
      product[(i + j) % a.limbs_.size()] +=
          TField25519::TInt128{a.limbs_[i]} * (b.limbs_[j] * (i + j >= a.limbs_.size() ? 19 : 1));
  return TField25519::Carry(product);
}

// Each product of two different limbs comes twice.
TField25519 TField25519::Square() const {
  // Starting j at i takes 15 products instead of 25. The factor on a limb reaches 38 here, still
  // in 64 bits.
  TWide square{};
  for (std::size_t i = 0; i < kLimbs; ++i)
    for (std::size_t j = i; j < kLimbs; ++j)
      square[(i + j) % kLimbs] +=
          TInt128{limbs_[i]} * (limbs_[j] * (i + j >= kLimbs ? 19 : 1) * (i == j ? 1 : 2));
  return Carry(square);
}

TField25519 TField25519::Square(int times) const {
  TField25519 result = *this;
  while (times-- > 0) result = result.Square();
  return result;
}

TField25519 TField25519::PowerOf250Ones() const {
  // Squaring n times shifts the exponent left by n bits, and multiplying adds exponents. So 11 * 2
  // + 9 = 31 is five ones, and 31 * 2^5 + 31 = 1023 is ten.
  const TField25519 two = Square(), nine = two.Square(2) * *this, eleven = nine * two;
  const TField25519 ones5 = eleven.Square() * nine;  // 2^5 - 1
  const TField25519 ones10 = ones5.Square(5) * ones5;
  const TField25519 ones20 = ones10.Square(10) * ones10;
  const TField25519 ones40 = ones20.Square(20) * ones20;
  const TField25519 ones50 = ones40.Square(10) * ones10;
  const TField25519 ones100 = ones50.Square(50) * ones50;
  const TField25519 ones200 = ones100.Square(100) * ones100;
  return ones200.Square(50) * ones50;
}

// The power p - 2 is the inverse by Fermat's theorem. The 11 is made as 8 + 2 + 1.
TField25519 TField25519::Invert() const {
  // p - 2 = 2^255 - 21 = (2^250 - 1) * 2^5 + 11
  const TField25519 eleven = Square(3) * Square() * *this;
  return PowerOf250Ones().Square(5) * eleven;
}

TField25519 TField25519::PowerForRoot() const {
  // (p - 5) / 8 = 2^252 - 3 = (2^250 - 1) * 2^2 + 1
  return PowerOf250Ones().Square(2) * *this;
}

bool TField25519::IsZero() const {
  std::uint8_t any = 0;
  // Gathers all bytes instead of stopping at the first that isn't 0, so that the time tells
  // nothing.
  for (const std::uint8_t byte : Encode()) any |= byte;
  return any == 0;
}

// As p is odd, x and p - x differ in their lowest bit unless x is 0, so this bit tells a number
// from its negative.
bool TField25519::IsNegative() const { return (Encode()[0] & 1) != 0; }

void TField25519::SwapIf(std::uint32_t choice, TField25519& a, TField25519& b) {
  // 1 becomes all ones and 0 stays 0. Any other `choice` would mix the bits of both numbers.
  const std::int64_t mask = -static_cast<std::int64_t>(choice);
  for (std::size_t i = 0; i < kLimbs; ++i) {
    const std::int64_t change = mask & (a.limbs_[i] ^ b.limbs_[i]);
    a.limbs_[i] ^= change;
    b.limbs_[i] ^= change;
  }
}

void TField25519::AssignIf(std::uint32_t choice, const TField25519& other) {
  const std::int64_t mask = -static_cast<std::int64_t>(choice);
  for (std::size_t i = 0; i < kLimbs; ++i) limbs_[i] ^= mask & (limbs_[i] ^ other.limbs_[i]);
}

}  // namespace vornask
