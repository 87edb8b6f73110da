/*
 * Compares the finite field primes from GetFFDHEPrime with the ones libcrypto holds for the same
 * group names, so a wrong digit in a prime can't pass unnoticed.
 */
#include <gtest/gtest.h>
#include <openssl/bn.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>

#include <memory>
#include <string>

#include "tls/types/NamedGroups.h"

namespace vornask {
namespace {

TBytes PrimeOfLibcrypto(std::string name) {
  const std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> context(
      EVP_PKEY_CTX_new_from_name(nullptr, "DH", nullptr), &EVP_PKEY_CTX_free);
  // The parameter points into name and doesn't copy it, which is why name is taken by value and
  // has to live until the generation is done. A size of 0 lets libcrypto measure the string.
  OSSL_PARAM params[] = {
      OSSL_PARAM_construct_utf8_string(OSSL_PKEY_PARAM_GROUP_NAME, name.data(), 0),
      OSSL_PARAM_construct_end()};
  EVP_PKEY* key = nullptr;
  EVP_PKEY_paramgen_init(context.get());
  EVP_PKEY_CTX_set_params(context.get(), params);
  EVP_PKEY_paramgen(context.get(), &key);
  // Starting from null makes libcrypto allocate the number, which then belongs to this function
  // and is freed below.
  BIGNUM* prime = nullptr;
  EVP_PKEY_get_bn_param(key, OSSL_PKEY_PARAM_FFC_P, &prime);
  TBytes bytes(static_cast<std::size_t>(BN_num_bytes(prime)));
  BN_bn2bin(prime, bytes.data());
  BN_free(prime);
  EVP_PKEY_free(key);
  return bytes;
}

TEST(NamedGroups, HaveThePrimesOfTheirStandard) {
  using enum TVlKExNamedGroupType;
  EXPECT_EQ(GetFFDHEPrime(kex_ffDHE2048), PrimeOfLibcrypto("ffdhe2048"));
  EXPECT_EQ(GetFFDHEPrime(kex_ffDHE3072), PrimeOfLibcrypto("ffdhe3072"));
  EXPECT_EQ(GetFFDHEPrime(kex_ffDHE4096), PrimeOfLibcrypto("ffdhe4096"));
  EXPECT_EQ(GetFFDHEPrime(kex_ffDHE6144), PrimeOfLibcrypto("ffdhe6144"));
  EXPECT_EQ(GetFFDHEPrime(kex_ffDHE8192), PrimeOfLibcrypto("ffdhe8192"));
}

}  // namespace
}  // namespace vornask
