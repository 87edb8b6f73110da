#include "crypto/Curve25519.h"

namespace vornask {

TSecretArray<32> X25519ScalarMult(T32ByteView scalar, T32ByteView u) {
  TSecretArray<32> clamped;
  std::copy(scalar.begin(), scalar.end(), clamped.begin());
  clamped[0] &= 248;
  clamped[31] = (clamped[31] & 127) | 64;

  // RFC 7748, 5: the ladder, whose two points always differ by the one we multiply.
  const TField25519 x1 = TField25519::Decode(u);
  TField25519 x2 = 1, z2 = 0, x3 = x1, z3 = 1;
  std::uint32_t swapped = 0;
  for (int t = 254; t >= 0; --t) {
    const std::uint32_t bit = clamped[t / 8] >> (t % 8) & 1;
    TField25519::SwapIf(swapped ^ bit, x2, x3);
    TField25519::SwapIf(swapped ^ bit, z2, z3);
    swapped = bit;
    const TField25519 a = x2 + z2, b = x2 - z2;
    const TField25519 da = (x3 - z3) * a, cb = (x3 + z3) * b;
    const TField25519 aa = a.Square(), bb = b.Square(), e = aa - bb;
    x3 = (da + cb).Square();
    z3 = x1 * (da - cb).Square();
    x2 = aa * bb;
    z2 = e * (bb + e * 121666);
  }
  TField25519::SwapIf(swapped, x2, x3);
  TField25519::SwapIf(swapped, z2, z3);

  TSecretArray<32> result;
  static_cast<T32Bytes&>(result) = (x2 * z2.Invert()).Encode();
  return result;
}

}  // namespace vornask
