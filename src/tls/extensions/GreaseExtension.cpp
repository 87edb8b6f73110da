/*
 * Makes a GREASE code from the upper half of one random byte: 0x3C gives 3 * 0x1010 + 0x0A0A =
 * 0x3A3A.
 */
#include "tls/extensions/GreaseExtension.h"

#include "crypto/Secret.h"

namespace vornask {

std::uint16_t RandomGreaseCode() {
  std::uint8_t random;
  TVlRandom::Random({&random, 1});
  return static_cast<std::uint16_t>((random >> 4) * 0x1010 + 0x0A0A);
}

}  // namespace vornask
