#include "pubkey/KeyNumbers.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>

#include <memory>
#include <vector>

#include "crypto/LibCrypto.h"
#include "foundation/VlErrors.h"
#include "pubkey/BigNum.h"
#include "pubkey/ECNames.h"
#include "pubkey/LibCryptoErrors.h"

namespace vornask {
namespace {

bool IsWeierstrass(TVlECName curve) {
  return curve != TVlECName::x25519 && curve != TVlECName::ed25519;
}

// Zero when the key hasn't got it.
TBigInteger GetNumber(evp_pkey_st* key, const char* name) {
  BIGNUM* found = nullptr;
  if (EVP_PKEY_get_bn_param(key, name, &found) != 1) return {};
  return FromBigNum(TBigNum(found).get());
}

template <class TResult>
TResult GetOctets(evp_pkey_st* key, const char* name) {
  std::size_t size = 0;
  if (EVP_PKEY_get_octet_string_param(key, name, nullptr, 0, &size) != 1) return {};
  TResult bytes(size);
  CheckLibCrypto(EVP_PKEY_get_octet_string_param(key, name, bytes.data(), bytes.size(), &size) ==
                 1);
  bytes.resize(size);
  return bytes;
}

TRSANumbers GetRSANumbers(evp_pkey_st* key) {
  return {.Modulus = GetNumber(key, OSSL_PKEY_PARAM_RSA_N),
          .PublicExponent = GetNumber(key, OSSL_PKEY_PARAM_RSA_E),
          .PrivateExponent = GetNumber(key, OSSL_PKEY_PARAM_RSA_D),
          .Prime1 = GetNumber(key, OSSL_PKEY_PARAM_RSA_FACTOR1),
          .Prime2 = GetNumber(key, OSSL_PKEY_PARAM_RSA_FACTOR2),
          .Coefficient = GetNumber(key, OSSL_PKEY_PARAM_RSA_COEFFICIENT1)};
}

TDSANumbers GetDSANumbers(evp_pkey_st* key) {
  return {.P = GetNumber(key, OSSL_PKEY_PARAM_FFC_P),
          .Q = GetNumber(key, OSSL_PKEY_PARAM_FFC_Q),
          .G = GetNumber(key, OSSL_PKEY_PARAM_FFC_G),
          .PublicValue = GetNumber(key, OSSL_PKEY_PARAM_PUB_KEY),
          .PrivateValue = GetNumber(key, OSSL_PKEY_PARAM_PRIV_KEY)};
}

TECNumbers GetECNumbers(evp_pkey_st* key, TVlECName curve) {
  if (IsWeierstrass(curve))
    return {curve, GetOctets<TBytes>(key, OSSL_PKEY_PARAM_ENCODED_PUBLIC_KEY),
            GetNumber(key, OSSL_PKEY_PARAM_PRIV_KEY).ToBytes()};
  return {curve, GetOctets<TBytes>(key, OSSL_PKEY_PARAM_PUB_KEY),
          GetOctets<TSecretBytes>(key, OSSL_PKEY_PARAM_PRIV_KEY)};
}

// OSSL_PARAM_free leaves the numbers in the memory that it frees.
void CleanseParams(OSSL_PARAM* params) {
  for (OSSL_PARAM* param = params; param->key; ++param)
    CleanseMemory(param->data, param->data_size);
  OSSL_PARAM_free(params);
}

// Collects a key's numbers under libcrypto's names and makes the key of them.
class TKeyBuilder {
 public:
  TKeyBuilder() : builder_(OSSL_PARAM_BLD_new()) { CheckLibCrypto(builder_ != nullptr); }

  void Add(const char* name, const TBigInteger& value) { Add(name, ToBigNum(value)); }
  void Add(const char* name, TBigNum value) {
    CheckLibCrypto(value && OSSL_PARAM_BLD_push_BN(builder_.get(), name, value.get()) == 1);
    numbers_.push_back(std::move(value));
  }
  void Add(const char* name, TByteView octets) {
    // libcrypto takes an empty string only with an address.
    const void* data = octets.empty() ? "" : static_cast<const void*>(octets.data());
    CheckLibCrypto(OSSL_PARAM_BLD_push_octet_string(builder_.get(), name, data, octets.size()) ==
                   1);
  }
  void Add(const char* name, const char* text) {
    CheckLibCrypto(OSSL_PARAM_BLD_push_utf8_string(builder_.get(), name, text, 0) == 1);
  }

  TVlKey Make(const char* type, bool isPrivate) {
    const std::unique_ptr<EVP_PKEY_CTX, TFreedBy<EVP_PKEY_CTX_free>> context(
        EVP_PKEY_CTX_new_from_name(LibCryptoContext(), type, nullptr));
    const std::unique_ptr<OSSL_PARAM, TFreedBy<CleanseParams>> params(
        OSSL_PARAM_BLD_to_param(builder_.get()));
    CheckLibCrypto(params != nullptr && EVP_PKEY_fromdata_init(context.get()) == 1);
    EVP_PKEY* key = nullptr;
    EVP_PKEY_fromdata(context.get(), &key, isPrivate ? EVP_PKEY_KEYPAIR : EVP_PKEY_PUBLIC_KEY,
                      params.get());
    TVlKey result(key);
    Check(result, isPrivate);
    return result;
  }

 private:
  static void Check(const TVlKey& key, bool isPrivate) {
    const std::unique_ptr<EVP_PKEY_CTX, TFreedBy<EVP_PKEY_CTX_free>> context(
        EVP_PKEY_CTX_new_from_pkey(LibCryptoContext(), key.GetHandle(), nullptr));
    if (EVP_PKEY_public_check_quick(context.get()) != 1 ||
        (isPrivate && EVP_PKEY_pairwise_check(context.get()) != 1))
      throw EVlError(TVlErrorCode::seBadKeyData);
  }

  std::unique_ptr<OSSL_PARAM_BLD, TFreedBy<OSSL_PARAM_BLD_free>> builder_;
  std::vector<TBigNum> numbers_;  // the builder refers to them
};

// d mod (prime - 1): the formats leave these two out, libcrypto wants them.
TBigNum ReducedExponent(const TBigInteger& exponent, const TBigInteger& prime) {
  const std::unique_ptr<BN_CTX, TFreedBy<BN_CTX_free>> context(
      BN_CTX_secure_new_ex(LibCryptoContext()));
  const TBigNum modulus = ToBigNum(prime);
  TBigNum result = ToBigNum({});
  if (BN_sub_word(modulus.get(), 1) != 1 ||
      BN_mod(result.get(), ToBigNum(exponent).get(), modulus.get(), context.get()) != 1)
    throw EVlError(TVlErrorCode::seBadKeyData);
  return result;
}

TVlKey Make(const TRSANumbers& numbers) {
  TKeyBuilder builder;
  builder.Add(OSSL_PKEY_PARAM_RSA_N, numbers.Modulus);
  builder.Add(OSSL_PKEY_PARAM_RSA_E, numbers.PublicExponent);
  const bool isPrivate = !numbers.PrivateExponent.IsZero();
  if (isPrivate) {
    builder.Add(OSSL_PKEY_PARAM_RSA_D, numbers.PrivateExponent);
    builder.Add(OSSL_PKEY_PARAM_RSA_FACTOR1, numbers.Prime1);
    builder.Add(OSSL_PKEY_PARAM_RSA_FACTOR2, numbers.Prime2);
    builder.Add(OSSL_PKEY_PARAM_RSA_EXPONENT1,
                ReducedExponent(numbers.PrivateExponent, numbers.Prime1));
    builder.Add(OSSL_PKEY_PARAM_RSA_EXPONENT2,
                ReducedExponent(numbers.PrivateExponent, numbers.Prime2));
    builder.Add(OSSL_PKEY_PARAM_RSA_COEFFICIENT1, numbers.Coefficient);
  }
  return builder.Make("RSA", isPrivate);
}

TVlKey Make(const TDSANumbers& numbers) {
  TKeyBuilder builder;
  builder.Add(OSSL_PKEY_PARAM_FFC_P, numbers.P);
  builder.Add(OSSL_PKEY_PARAM_FFC_Q, numbers.Q);
  builder.Add(OSSL_PKEY_PARAM_FFC_G, numbers.G);
  builder.Add(OSSL_PKEY_PARAM_PUB_KEY, numbers.PublicValue);
  const bool isPrivate = !numbers.PrivateValue.IsZero();
  if (isPrivate) builder.Add(OSSL_PKEY_PARAM_PRIV_KEY, numbers.PrivateValue);
  return builder.Make("DSA", isPrivate);
}

TVlKey Make(const TECNumbers& numbers) {
  TKeyBuilder builder;
  const bool isPrivate = !numbers.PrivateValue.empty();
  const char* curve = ECNameToLibCrypto(numbers.Curve);
  builder.Add(OSSL_PKEY_PARAM_PUB_KEY, TByteView(numbers.Point));
  if (!IsWeierstrass(numbers.Curve)) {
    if (isPrivate) builder.Add(OSSL_PKEY_PARAM_PRIV_KEY, TByteView(numbers.PrivateValue));
    return builder.Make(curve, isPrivate);
  }
  builder.Add(OSSL_PKEY_PARAM_GROUP_NAME, curve);
  if (isPrivate)
    builder.Add(OSSL_PKEY_PARAM_PRIV_KEY, TBigInteger::CreateFromBytes(numbers.PrivateValue));
  return builder.Make("EC", isPrivate);
}

}  // namespace

TKeyNumbers GetKeyNumbers(const TVlKey& key) {
  const TLibCryptoErrors errors;
  switch (key.GetAlgorithm()) {
    case TVlAsymmetricAlgorithm::aaRSA:
      return GetRSANumbers(key.GetHandle());
    case TVlAsymmetricAlgorithm::aaDSA:
      return GetDSANumbers(key.GetHandle());
    default:
      return GetECNumbers(key.GetHandle(), *key.GetECName());
  }
}

TKeyNumbers GetPrivateKeyNumbers(const TVlKey& key) {
  const TLibCryptoErrors errors;
  if (!key.GetIsPrivate()) throw EVlError(TVlErrorCode::seKeyNotPrivate);
  if (!GetNumber(key.GetHandle(), OSSL_PKEY_PARAM_RSA_FACTOR3).IsZero())
    throw EVlError(TVlErrorCode::seBadKeyAlgorithm);
  return GetKeyNumbers(key);
}

TVlKey MakeKey(const TKeyNumbers& numbers) {
  const TLibCryptoErrors errors;
  return std::visit([](const auto& kind) { return Make(kind); }, numbers);
}

}  // namespace vornask
