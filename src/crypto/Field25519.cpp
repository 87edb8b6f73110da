#include "crypto/Field25519.h"

#include <algorithm>
#include <utility>

namespace vornask {
namespace {

template <std::size_t Index>
using TLimb = std::integral_constant<std::size_t, Index>;

// Calls body(0) to body(9) with constants, so that the compiler decides all that depends on them.
template <class Body>
void ForEachLimb(Body body) {
  [&]<std::size_t... Index>(std::index_sequence<Index...>) { (body(TLimb<Index>()), ...); }
  (std::make_index_sequence<10>());
}

}  // namespace

TField25519 TField25519::Carry(TWide wide) {
  // Each carry is rounded, so that limbs end between -2^25 and 2^25.
  const auto carryFrom = [&](auto... from) {
    (
        [&] {
          constexpr int bits = LimbBits(from);
          const std::int64_t carry = (wide[from] + (std::int64_t{1} << (bits - 1))) >> bits;
          wide[from] -= carry << bits;
          wide[(from + 1) % 10] += carry * (from == 9 ? 19 : 1);
        }(),
        ...);
  };
  // Two chains at once; each passes again over the limbs where the other began.
  carryFrom(TLimb<0>(), TLimb<4>(), TLimb<1>(), TLimb<5>(), TLimb<2>(), TLimb<6>(), TLimb<3>(),
            TLimb<7>(), TLimb<4>(), TLimb<8>(), TLimb<9>(), TLimb<0>());
  TField25519 result;
  for (std::size_t i = 0; i < wide.size(); ++i)
    result.limbs_[i] = static_cast<std::int32_t>(wide[i]);
  return result;
}

TField25519 TField25519::Decode(T32ByteView bytes) {
  TWide wide;
  std::uint64_t bits = 0;
  int count = 0;
  auto next = bytes.begin();
  for (std::size_t i = 0; i < wide.size(); ++i) {
    for (; count < LimbBits(i); count += 8) bits |= std::uint64_t{*next++} << count;
    wide[i] = static_cast<std::int64_t>(bits & ((1u << LimbBits(i)) - 1));
    bits >>= LimbBits(i);
    count -= LimbBits(i);
  }
  return Carry(wide);
}

T32Bytes TField25519::Encode() const {
  // The value is within p of 0, so the quotient is -1, 0 or 1: what a last carry would bring round.
  std::int32_t quotient = (19 * limbs_[9] + (1 << 24)) >> 25;
  for (std::size_t i = 0; i < limbs_.size(); ++i) quotient = (limbs_[i] + quotient) >> LimbBits(i);

  T32Bytes bytes;
  auto next = bytes.begin();
  std::int32_t carry = 19 * quotient;
  std::uint64_t bits = 0;
  int count = 0;
  for (std::size_t i = 0; i < limbs_.size(); ++i) {
    const std::int32_t limb = limbs_[i] + carry;
    carry = limb >> LimbBits(i);
    bits |= static_cast<std::uint64_t>(limb - (carry << LimbBits(i))) << count;
    for (count += LimbBits(i); count >= 8; count -= 8, bits >>= 8)
      *next++ = static_cast<std::uint8_t>(bits);
  }
  *next = static_cast<std::uint8_t>(bits);
  return bytes;
}

TField25519 operator+(const TField25519& a, const TField25519& b) {
  TField25519 sum;
  for (std::size_t i = 0; i < 10; ++i) sum.limbs_[i] = a.limbs_[i] + b.limbs_[i];
  return sum;
}

TField25519 operator-(const TField25519& a, const TField25519& b) {
  TField25519 difference;
  for (std::size_t i = 0; i < 10; ++i) difference.limbs_[i] = a.limbs_[i] - b.limbs_[i];
  return difference;
}

// Limb i of one factor times limb j of the other, as it counts in limb i + j of the product.
template <std::size_t I, std::size_t J>
std::int64_t TField25519::Product(const TField25519& a, const TField25519& b) {
  // The weights of two odd limbs are rounded up twice where the product's is once. Above 2^255, a 1
  // counts 19.
  constexpr std::int64_t kWeight = I % 2 == 1 && J % 2 == 1 ? 2 : 1,
                         kWrapped = I + J >= 10 ? 19 : 1;
  return (a.limbs_[I] * kWeight) * (b.limbs_[J] * kWrapped);
}

TField25519 operator*(const TField25519& a, const TField25519& b) {
  TField25519::TWide product;
  ForEachLimb([&](auto k) {
    std::int64_t sum = 0;
    ForEachLimb([&](auto i) { sum += TField25519::Product<i, (k + 10 - i) % 10>(a, b); });
    product[k] = sum;
  });
  return TField25519::Carry(product);
}

TField25519 TField25519::Square() const {
  TWide square;
  ForEachLimb([&](auto k) {
    std::int64_t sum = 0;
    ForEachLimb([&](auto i) {
      constexpr std::size_t j = (k + 10 - i) % 10;
      if constexpr (i == j) sum += Product<i, j>(*this, *this);
      if constexpr (i < j) sum += 2 * Product<i, j>(*this, *this);
    });
    square[k] = sum;
  });
  return Carry(square);
}

TField25519 TField25519::Square(int times) const {
  TField25519 result = *this;
  while (times-- > 0) result = result.Square();
  return result;
}

TField25519 TField25519::PowerOf250Ones() const {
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
  for (const std::uint8_t byte : Encode()) any |= byte;
  return any == 0;
}

bool TField25519::IsNegative() const { return (Encode()[0] & 1) != 0; }

void TField25519::SwapIf(std::uint32_t choice, TField25519& a, TField25519& b) {
  const auto mask = static_cast<std::int32_t>(0 - choice);
  for (std::size_t i = 0; i < 10; ++i) {
    const std::int32_t change = mask & (a.limbs_[i] ^ b.limbs_[i]);
    a.limbs_[i] ^= change;
    b.limbs_[i] ^= change;
  }
}

void TField25519::AssignIf(std::uint32_t choice, const TField25519& other) {
  const auto mask = static_cast<std::int32_t>(0 - choice);
  for (std::size_t i = 0; i < 10; ++i) limbs_[i] ^= mask & (limbs_[i] ^ other.limbs_[i]);
}

}  // namespace vornask
