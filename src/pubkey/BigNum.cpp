/*
 * Carries numbers over as bytes, highest first, the form that both sides share.
 */
#include "pubkey/BigNum.h"

#include <openssl/bn.h>

#include "crypto/LibCrypto.h"

namespace vornask {

void TBigNumFree::operator()(bignum_st* number) const { BN_clear_free(number); }

TBigNum ToBigNum(const TBigInteger& value) {
  const TSecretBytes& bytes = value.ToBytes();
  TBigNum number(BN_bin2bn(bytes.data(), static_cast<int>(bytes.size()), nullptr));
  CheckLibCrypto(number != nullptr);
  // BN_mod_exp chooses its constant-time way by this flag, so it must be set before the number is
  // used.
  BN_set_flags(number.get(), BN_FLG_CONSTTIME);
  return number;
}

TBigInteger FromBigNum(const bignum_st* number) {
  TSecretBytes bytes(static_cast<std::size_t>(BN_num_bytes(number)));
  BN_bn2bin(number, bytes.data());
  return TBigInteger::CreateFromBytes(bytes);
}

}  // namespace vornask
