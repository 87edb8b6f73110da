// A whole number of any size, never negative: the numbers that keys and key exchanges are made of.
// A value; its bytes are overwritten when it goes.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

class TBigInteger {
 public:
  TBigInteger() = default;
  explicit TBigInteger(std::uint32_t value);
  static TBigInteger CreateFromBytes(TByteView bytes);  // highest byte first
  // Digits and letters in a radix of 2 to 36.
  static TBigInteger CreateFromString(std::string_view digits, int radix);

  int BitCount() const;  // 0 for zero
  bool IsZero() const { return bytes_.empty(); }

  // Highest byte first and without leading zeros: none at all for zero.
  const TSecretBytes& ToBytes() const { return bytes_; }
  // With zeros in front up to that length; seInvalidInputArgs when the number is longer.
  TSecretBytes ToBytesPadded(std::size_t length) const;

  // base ^ exponent mod modulus, for an odd modulus, in a time that doesn't tell the exponent.
  static TBigInteger ModPow(const TBigInteger& base, const TBigInteger& exponent,
                            const TBigInteger& modulus);

  bool operator==(const TBigInteger& other) const = default;
  std::strong_ordering operator<=>(const TBigInteger& other) const;

 private:
  TSecretBytes bytes_;
};

}  // namespace vornask
