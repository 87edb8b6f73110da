/*
 * Keeps a number as its bytes, highest first and without leading zeros, so zero is an empty array.
 * The constructor and both factories keep to that form, on which the bit count and the ordering
 * rely. Modular powers are left to libcrypto, with ToBigNum and FromBigNum as the way there and
 * back.
 */
#include "pubkey/BigInteger.h"

#include <openssl/bn.h>

#include <algorithm>
#include <bit>
#include <memory>

#include "crypto/LibCrypto.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pubkey/BigNum.h"
#include "pubkey/LibCryptoErrors.h"

namespace vornask {
namespace {

int DigitValue(char digit) {
  if (IsDigit(digit)) return digit - '0';
  if (IsAsciiLetter(digit)) return UpperAscii(digit) - 'A' + 10;
  throw EVlError(TVlErrorCode::seInvalidInputArgs);
}

}  // namespace

TBigInteger::TBigInteger(std::uint32_t value) {
  // Stops once the rest is zero, so no leading zero gets in: 256 becomes 01 00, and 0 leaves no
  // bytes.
  for (; value != 0; value >>= 8) bytes_.insert(bytes_.begin(), static_cast<std::uint8_t>(value));
}

TBigInteger TBigInteger::CreateFromBytes(TByteView bytes) {
  const auto start = std::find_if(bytes.begin(), bytes.end(), [](auto byte) { return byte != 0; });
  TBigInteger number;
  number.bytes_.assign(start, bytes.end());
  return number;
}

TBigInteger TBigInteger::CreateFromString(std::string_view digits, int radix) {
  if (radix < 2 || radix > 36) throw EVlError(TVlErrorCode::seInvalidBigIntegerRadix);
  TSecretBytes bytes(digits.size());  // long enough: no digit is worth more than 36
  for (const char digit : digits) {
    int carry = DigitValue(digit);
    if (carry >= radix) throw EVlError(TVlErrorCode::seInvalidInputArgs);
    // Multiplies the whole number by the radix and adds the digit, from the lowest byte up. For
    // "1F" in radix 16 the last byte is 1, then 1 * 16 + 15 = 31.
    for (std::size_t i = bytes.size(); i-- > 0; carry >>= 8) {
      carry += bytes[i] * radix;
      bytes[i] = static_cast<std::uint8_t>(carry);
    }
  }
  return CreateFromBytes(bytes);
}

int TBigInteger::BitCount() const {
  // 256 is 01 00: 16 bits less the 7 unused ones of the first byte, so 9.
  return IsZero() ? 0 : static_cast<int>(bytes_.size() * 8) - std::countl_zero(bytes_.front());
}

TSecretBytes TBigInteger::ToBytesPadded(std::size_t length) const {
  if (bytes_.size() > length) throw EVlError(TVlErrorCode::seInvalidInputArgs);
  TSecretBytes padded(length - bytes_.size());
  padded.insert(padded.end(), bytes_.begin(), bytes_.end());
  return padded;
}

TBigInteger TBigInteger::ModPow(const TBigInteger& base, const TBigInteger& exponent,
                                const TBigInteger& modulus) {
  const TLibCryptoErrors errors;
  const std::unique_ptr<BN_CTX, TFreedBy<BN_CTX_free>> context(
      BN_CTX_secure_new_ex(LibCryptoContext()));
  const TBigNum result = ToBigNum({});
  // ToBigNum's flag asks for constant time, which libcrypto refuses for an even modulus.
  if (BN_mod_exp(result.get(), ToBigNum(base).get(), ToBigNum(exponent).get(),
                 ToBigNum(modulus).get(), context.get()) != 1)
    throw EVlError(TVlErrorCode::seInvalidInputArgs);
  return FromBigNum(result.get());
}

std::strong_ordering TBigInteger::operator<=>(const TBigInteger& other) const {
  // Without leading zeros the longer number is the larger: 01 00 is above FF.
  if (bytes_.size() != other.bytes_.size()) return bytes_.size() <=> other.bytes_.size();
  return std::lexicographical_compare_three_way(bytes_.begin(), bytes_.end(), other.bytes_.begin(),
                                                other.bytes_.end());
}

}  // namespace vornask
