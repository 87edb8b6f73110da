// Numbers on their way to libcrypto and back.
#pragma once

#include <memory>

#include "pubkey/BigInteger.h"

struct bignum_st;

namespace vornask {

struct TBigNumFree {  // overwrites the number
  void operator()(bignum_st* number) const;
};
using TBigNum = std::unique_ptr<bignum_st, TBigNumFree>;

// What is done with the number takes a time that doesn't depend on it.
TBigNum ToBigNum(const TBigInteger& value);
TBigInteger FromBigNum(const bignum_st* number);

}  // namespace vornask
