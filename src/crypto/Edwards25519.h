// Points of the curve -x^2 + y^2 = 1 + d x^2 y^2 over the field of Curve25519, which Ed25519 signs
// with.
#pragma once

#include <optional>

#include "crypto/Field25519.h"

namespace vornask {

class TEdwardsPoint {
 public:
  // Nothing when no x belongs to that y. An y of p or more is taken as it reduces.
  static std::optional<TEdwardsPoint> Decode(T32ByteView bytes);
  T32Bytes Encode() const;
  TEdwardsPoint operator-() const { return {-x_, y_, z_, -t_}; }

  // scalar * B, B being the base point, in constant time. The scalar is below 2^255.
  static TEdwardsPoint MultiplyBase(T32ByteView scalar);
  // a * point + b * B, for numbers that everybody may know: it takes longer for some than for
  // others.
  static TEdwardsPoint MultiplyAddBase(T32ByteView a, const TEdwardsPoint& point, T32ByteView b);

 private:
  // A point as a summand that is used often.
  struct TSummand {
    TField25519 YPlusX, YMinusX, Z, T2D;
    TSummand operator-() const { return {YMinusX, YPlusX, Z, -T2D}; }
    void AssignIf(std::uint32_t choice, const TSummand& other);
  };
  using TOddMultiples = std::array<TSummand, 8>;  // 1, 3, .. 15 times a point
  struct TBaseTable;

  TEdwardsPoint(const TField25519& x, const TField25519& y, const TField25519& z,
                const TField25519& t)
      : x_(x), y_(y), z_(z), t_(t) {}

  static const TEdwardsPoint& Zero();
  static const TEdwardsPoint& Base();
  TSummand AsSummand() const;
  TEdwardsPoint operator+(const TSummand& other) const;
  TEdwardsPoint Double(int times = 1) const;
  TOddMultiples OddMultiples() const;

  TField25519 x_, y_, z_, t_;  // x = x_ / z_, y = y_ / z_, x * y = t_ / z_
};

}  // namespace vornask
