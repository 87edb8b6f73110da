// The numbers behind a key, for the formats that libcrypto doesn't speak. In a public key the
// private ones are zero or empty.
#pragma once

#include <variant>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/BigInteger.h"
#include "pubkey/VlKey.h"

namespace vornask {

struct TRSANumbers {
  TBigInteger Modulus, PublicExponent;
  TBigInteger PrivateExponent, Prime1, Prime2;
  TBigInteger Coefficient;  // of Prime2 mod Prime1
};
struct TDSANumbers {
  TBigInteger P, Q, G, PublicValue;
  TBigInteger PrivateValue;
};
struct TECNumbers {  // x25519 and ed25519 too
  TVlECName Curve;
  TBytes Point;
  TSecretBytes PrivateValue;  // highest byte first; of the two above, the bytes as they are
};
using TKeyNumbers = std::variant<TRSANumbers, TDSANumbers, TECNumbers>;

TKeyNumbers GetKeyNumbers(const TVlKey& key);
// All of them, for the private forms of SSH. seKeyNotPrivate when some are missing,
// seBadKeyAlgorithm for an RSA key of more than two primes, which those have no place for.
TKeyNumbers GetPrivateKeyNumbers(const TVlKey& key);
// EVlError unless the public numbers make a key, and the private ones belong to them.
TVlKey MakeKey(const TKeyNumbers& numbers);

}  // namespace vornask
