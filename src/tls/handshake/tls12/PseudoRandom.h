// The pseudo-random functions, from which the versions up to TLS 1.2 make all their secrets. Each
// object is one stream of bytes that goes on from call to call.
#pragma once

#include <cstddef>
#include <memory>
#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/HashAlgorithm.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

class TPseudoRandomDeriveBytes {
 public:
  virtual ~TPseudoRandomDeriveBytes() = default;
  TSecretBytes GetBytes(std::size_t count);

 protected:
  virtual TSecretBytes NextBlock() = 0;

 private:
  TSecretBytes block_;
  std::size_t position_ = 0;
};

// P_hash: HMAC(A(1) + seed), HMAC(A(2) + seed), ... with A(1) = HMAC(seed), A(i+1) = HMAC(A(i)).
class TExpansionDeriveBytes final : public TPseudoRandomDeriveBytes {
 public:
  TExpansionDeriveBytes(TVlHashAlgorithm hash, TByteView secret, TByteView seed);

 private:
  TSecretBytes NextBlock() override;

  std::unique_ptr<THashAlgorithm> hmac_;
  TSecretBytes seed_, a_;
};

// TLS 1.0 and 1.1: P_MD5 with the first half of the secret, XOR P_SHA1 with the second.
class TPseudoRandomDeriveBytes1 final : public TPseudoRandomDeriveBytes {
 public:
  TPseudoRandomDeriveBytes1(TByteView secret, std::string_view label, TByteView seed);

 private:
  TSecretBytes NextBlock() override;

  TExpansionDeriveBytes md5_, sha1_;
};

// TLS 1.2: P_hash with SHA-384 where the suite has it, else SHA-256.
class TPseudoRandomDeriveBytes12 final : public TPseudoRandomDeriveBytes {
 public:
  TPseudoRandomDeriveBytes12(TVlHashAlgorithm suiteHash, TByteView secret, std::string_view label,
                             TByteView seed);

 private:
  TSecretBytes NextBlock() override;

  TExpansionDeriveBytes expansion_;
};

// SSL 3.0: MD5(secret + SHA-1("A" + secret + seed)), then with "BB", and so on to 26 letters.
class TSsl3DeriveBytes final : public TPseudoRandomDeriveBytes {
 public:
  TSsl3DeriveBytes(TByteView secret, TByteView seed);

 private:
  TSecretBytes NextBlock() override;

  TSecretBytes secret_, seed_;
  std::unique_ptr<THashAlgorithm> md5_, sha1_;
  std::size_t count_ = 0;
};

}  // namespace vornask
