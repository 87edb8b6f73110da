// Makes digests, MACs and ciphers by their algorithm, and knows each algorithm's sizes and its
// names in certificates (object identifiers), in SSH and on the screen. What a name or identifier
// doesn't mean throws the EVlError of its kind. Every thread may call everything at any time.
#pragma once

#include <cstddef>
#include <memory>
#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/HashAlgorithm.h"
#include "crypto/SymmetricAlgorithm.h"
#include "foundation/Bytes.h"

namespace vornask {

struct CipherFactory {
  static std::unique_ptr<THashAlgorithm> CreateHash(TVlHashAlgorithm hash);
  // SHA-512/256 of FIPS 180-4, which only HTTP signs in with.
  static std::unique_ptr<THashAlgorithm> CreateSHA512_256();
  static std::unique_ptr<THashAlgorithm> CreateHMAC(TVlHashAlgorithm hash, TByteView key);
  static std::unique_ptr<TSymmetricAlgorithm> CreateCipher(TCipherKind cipher, TCipherMode mode,
                                                           TByteView key, TByteView iv);
  static std::unique_ptr<TSymmetricAlgorithm> CreateCipher(TVlSymmetricAlgorithm cipher,
                                                           TByteView key, TByteView iv);

  // In bytes
  static std::size_t GetHashSize(TVlHashAlgorithm hash);  // 0 for haNone
  static std::size_t GetKeySize(TVlSymmetricAlgorithm cipher);
  static std::size_t GetBlockSize(TVlSymmetricAlgorithm cipher);

  static std::string_view HashAlgorithmToName(TVlHashAlgorithm hash);  // SHA256
  static std::string_view AsymmetricAlgorithmToName(TVlAsymmetricAlgorithm algorithm);

  // Identifiers in dotted form. An empty one is haNone or saUnknown, which have none themselves.
  static TVlHashAlgorithm OidToHashAlgorithm(std::string_view oid);
  static std::string_view HashAlgorithmToOid(TVlHashAlgorithm hash);
  static TVlSignatureAlgorithm OidToSignatureAlgorithm(std::string_view oid);
  static std::string_view SignatureAlgorithmToOid(TVlSignatureAlgorithm algorithm);
  static TVlSymmetricAlgorithm OidToSymmetricAlgorithm(std::string_view oid);
  static std::string_view SymmetricAlgorithmToOid(TVlSymmetricAlgorithm cipher);
  // haNone where the identifier doesn't fix it, and for all of ECDSA: CMS names the digest beside
  // it.
  static TVlHashAlgorithm SignatureAlgorithmToHashAlgorithm(TVlSignatureAlgorithm algorithm);

  static std::string_view SymmetricAlgorithmToSSHName(TVlSymmetricAlgorithm cipher);
  static TVlSymmetricAlgorithm SSHNameToSymmetricAlgorithm(std::string_view name);
  static std::string_view HMACAlgorithmToSSHName(TVlHMACAlgorithm mac);
  static TVlHMACAlgorithm SSHNameToHMACAlgorithm(std::string_view name);
  static std::string_view KeyExchangeAlgorithmToSSHName(TVlKeyExchangeAlgorithm exchange);
  static TVlKeyExchangeAlgorithm SSHNameToKeyExchangeAlgorithm(std::string_view name);
  static std::string_view AsymmetricAlgorithmToSSHName(TVlAsymmetricAlgorithm algorithm);
  static TVlAsymmetricAlgorithm SSHNameToAsymmetricAlgorithm(std::string_view name);
};

}  // namespace vornask
