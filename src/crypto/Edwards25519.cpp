/*
 * Adds, doubles and multiplies curve points and converts them to and from 32 bytes. MultiplyBase
 * is for secret scalars and takes all 64 digits through the same steps; MultiplyAddBase is for
 * public ones and skips zero digits. Both start from Zero and add points in the form that
 * AsSummand prepares. The constants and the tables for the base point are built at first use and
 * shared from then on.
 */
#include "crypto/Edwards25519.h"

#include <cstdlib>

namespace vornask {
namespace {

const TField25519& D() {
  static const TField25519 d = TField25519(-121665) * TField25519(121666).Invert();
  return d;
}

// 2 is no square in this field, so 2^((p - 1) / 2) is -1, and the power with half that exponent
// squares to -1.
const TField25519& RootOfMinusOne() {
  // 2^((p - 1) / 4), and (p - 1) / 4 = 2 * (p - 5) / 8 + 1
  static const TField25519 root = TField25519(2).PowerForRoot().Square() * 2;
  return root;
}

// 1 when a equals b, else 0, without a branch.
std::uint32_t IsEqual(std::uint32_t a, std::uint32_t b) { return ((a ^ b) - 1) >> 31; }

// The scalar as digits between -8 and 8, of which the one at i counts 16^i.
std::array<std::int8_t, 64> SplitIntoDigits(T32ByteView scalar) {
  std::array<std::int8_t, 64> digits;
  int carry = 0;
  for (std::size_t i = 0; i < digits.size(); ++i) {
    const int digit = (scalar[i / 2] >> (i % 2 * 4) & 15) + carry;
    // Digits of 8 and more borrow from the next: 15 becomes -1 with a carry of 1. The last digit
    // passes nothing on; for a scalar below 2^255 it is at most 7 + 1 = 8, still within the table.
    carry = i + 1 < digits.size() ? (digit + 8) >> 4 : 0;
    digits[i] = static_cast<std::int8_t>(digit - carry * 16);
  }
  return digits;
}

// The scalar as odd digits from -15 to 15 with zeros between them, of which the one at i counts
// 2^i.
std::array<std::int8_t, 256> SplitIntoOddDigits(T32ByteView scalar) {
  std::array<std::int8_t, 256> digits;
  for (std::size_t i = 0; i < digits.size(); ++i)
    digits[i] = static_cast<std::int8_t>(scalar[i / 8] >> (i % 8) & 1);
  // Each digit draws in the set bits above it while it stays within 15. For 31, five ones, the
  // first four give 15; the fifth would make 31, so 16 is taken off instead, which leaves -1 at 0
  // and a carry that ends as 1 at 5: 32 - 1.
  for (std::size_t i = 0; i < digits.size(); ++i) {
    if (digits[i] == 0) continue;
    for (std::size_t next = i + 1; next < digits.size() && next <= i + 6; ++next) {
      const int more = digits[next] << (next - i);
      if (more == 0) continue;
      if (digits[i] + more <= 15) {
        digits[i] = static_cast<std::int8_t>(digits[i] + more);
        digits[next] = 0;
      } else if (digits[i] - more >= -15) {
        digits[i] = static_cast<std::int8_t>(digits[i] - more);
        // It was taken off instead of added: twice of it is owed.
        std::size_t carry = next;
        while (carry < digits.size() && digits[carry] == 1) digits[carry++] = 0;
        if (carry < digits.size()) digits[carry] = 1;
      } else {
        break;
      }
    }
  }
  return digits;
}

}  // namespace

// Row i holds 1 to 8 times 256^i * B.
struct TEdwardsPoint::TBaseTable {
  std::array<std::array<TSummand, 8>, 32> Rows;

  static const TBaseTable& Get() {
    static const TBaseTable table;
    return table;
  }

  // digit * 256^row * B. It reads the whole row, whatever the digit.
  TSummand Select(std::size_t row, int digit) const {
    const auto negative = static_cast<std::uint32_t>(digit) >> 31;
    // The absolute value without a branch: for -3 the mask is all ones and -3 - (-6) = 3, for 5 it
    // is zero and 5 stays. Digit 0 matches no entry in the loop and leaves the zero point.
    const auto size = static_cast<std::uint32_t>(digit - (-static_cast<int>(negative) & digit) * 2);
    TSummand result = Zero().AsSummand();
    for (std::uint32_t i = 0; i < 8; ++i) result.AssignIf(IsEqual(size, i + 1), Rows[row][i]);
    result.AssignIf(negative, -result);
    return result;
  }

 private:
  TBaseTable() {
    TEdwardsPoint first = Base();
    for (auto& row : Rows) {
      const TSummand step = first.AsSummand();
      TEdwardsPoint multiple = first;
      for (TSummand& entry : row) {
        entry = multiple.AsSummand();
        multiple = multiple + step;
      }
      // Eight doublings multiply by 256, which gives the start of the next row.
      first = first.Double(8);
    }
  }
};

void TEdwardsPoint::TSummand::AssignIf(std::uint32_t choice, const TSummand& other) {
  YPlusX.AssignIf(choice, other.YPlusX);
  YMinusX.AssignIf(choice, other.YMinusX);
  Z.AssignIf(choice, other.Z);
  T2D.AssignIf(choice, other.T2D);
}

const TEdwardsPoint& TEdwardsPoint::Zero() {
  static const TEdwardsPoint zero(0, 1, 1, 0);
  return zero;
}

const TEdwardsPoint& TEdwardsPoint::Base() {
  // y = 4/5, and the x that is even
  static const TEdwardsPoint base = *Decode((TField25519(4) * TField25519(5).Invert()).Encode());
  return base;
}

std::optional<TEdwardsPoint> TEdwardsPoint::Decode(T32ByteView bytes) {
  // RFC 8032, 5.1.3: x^2 = u / v, whose root takes one power.
  const TField25519 y = TField25519::Decode(bytes), yy = y.Square();
  const TField25519 u = yy - 1, v = D() * yy + 1;
  const TField25519 v3 = v.Square() * v;
  // u * v^3 * (u * v^7)^((p - 5) / 8), the candidate for the root of u / v without a separate
  // inversion.
  TField25519 x = u * v3 * (u * v3.Square() * v).PowerForRoot();
  const TField25519 vxx = v * x.Square();
  // v * x^2 is u when the candidate fits, -u when it lacks the root of -1 as a factor, and
  // something else when u / v has no root.
  if (!(vxx - u).IsZero()) {
    if (!(vxx + u).IsZero()) return {};
    x = x * RootOfMinusOne();
  }
  if (x.IsNegative() != (bytes[31] >> 7 == 1)) x = -x;
  return TEdwardsPoint(x, y, 1, x * y);
}

// y takes 255 bits, which leaves the top bit free for the sign of x. One inversion serves both
// coordinates.
T32Bytes TEdwardsPoint::Encode() const {
  const TField25519 inverse = z_.Invert();
  T32Bytes bytes = (y_ * inverse).Encode();
  if ((x_ * inverse).IsNegative()) bytes[31] |= 0x80;
  return bytes;
}

TEdwardsPoint::TSummand TEdwardsPoint::AsSummand() const {
  static const TField25519 twiceD = D() * 2;
  return {y_ + x_, y_ - x_, z_, t_ * twiceD};
}

// Hisil, Wong, Carter and Dawson, "Twisted Edwards Curves Revisited", 3.1
TEdwardsPoint TEdwardsPoint::operator+(const TSummand& other) const {
  // On this curve the formula also holds for equal points and for zero, so the multiplications add
  // without testing for either.
  const TField25519 a = (y_ - x_) * other.YMinusX, b = (y_ + x_) * other.YPlusX;
  const TField25519 c = t_ * other.T2D, zz = z_ * other.Z, d = zz + zz;
  const TField25519 e = b - a, f = d - c, g = d + c, h = b + a;
  return {e * f, g * h, f * g, e * h};
}

// The same, 3.3
TEdwardsPoint TEdwardsPoint::Double(int times) const {
  TEdwardsPoint result = *this;
  while (times-- > 0) {
    const TField25519 xx = result.x_.Square(), yy = result.y_.Square(), zz = result.z_.Square();
    const TField25519 h = yy + xx, g = yy - xx;
    const TField25519 e = (result.x_ + result.y_).Square() - h, f = zz + zz - g;
    result = {e * f, g * h, f * g, e * h};
  }
  return result;
}

TEdwardsPoint TEdwardsPoint::MultiplyBase(T32ByteView scalar) {
  const auto digits = SplitIntoDigits(scalar);
  const TBaseTable& table = TBaseTable::Get();
  TEdwardsPoint result = Zero();
  // 16^i for an odd i is 16 * 256^(i / 2), so the odd digits are summed first and the four
  // doublings then supply the 16; the even digits fit the rows as they are. Thus 32 rows serve 64
  // digits.
  for (std::size_t i = 1; i < digits.size(); i += 2)
    result = result + table.Select(i / 2, digits[i]);
  result = result.Double(4);
  for (std::size_t i = 0; i < digits.size(); i += 2)
    result = result + table.Select(i / 2, digits[i]);
  return result;
}

TEdwardsPoint::TOddMultiples TEdwardsPoint::OddMultiples() const {
  const TSummand twice = Double().AsSummand();
  TEdwardsPoint multiple = *this;
  TOddMultiples result;
  for (TSummand& entry : result) {
    entry = multiple.AsSummand();
    multiple = multiple + twice;
  }
  return result;
}

TEdwardsPoint TEdwardsPoint::MultiplyAddBase(T32ByteView a, const TEdwardsPoint& point,
                                             T32ByteView b) {
  static const TOddMultiples ofBase = Base().OddMultiples();
  const TOddMultiples ofPoint = point.OddMultiples();
  const auto pointDigits = SplitIntoOddDigits(a), baseDigits = SplitIntoOddDigits(b);
  TEdwardsPoint result = Zero();
  const auto add = [&](int digit, const TOddMultiples& multiples) {
    if (digit == 0) return;
    // Digits are odd, so half the size rounded down is the index: 1 finds entry 0, and -5 finds
    // entry 2, which is 5 times the point and is added negated.
    const TSummand& multiple = multiples[static_cast<std::size_t>(std::abs(digit) / 2)];
    result = result + (digit > 0 ? multiple : -multiple);
  };
  // From the highest digit down, one doubling per place serves both scalars.
  for (std::size_t i = pointDigits.size(); i-- > 0;) {
    result = result.Double();
    add(pointDigits[i], ofPoint);
    add(baseDigits[i], ofBase);
  }
  return result;
}

}  // namespace vornask
