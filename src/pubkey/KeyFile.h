// The key files that libcrypto reads and writes: PEM and DER of PKCS #1, PKCS #8 (plain and
// encrypted), SEC 1 and the subjectPublicKeyInfo.
#pragma once

#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask {

TVlKey ReadKeyFile(TByteView file, std::string_view password);

// In PEM
enum class TKeyStructure {
  PKCS8,     // subjectPublicKeyInfo for a public key
  Specific,  // to the algorithm, where there is such a form; else as above
};
TSecretBytes WriteKeyFile(const TVlKey& key, bool publicOnly, TKeyStructure structure);
TSecretBytes WritePKCS8PrivateKey(const TVlKey& key);  // in DER
// PKCS #8, encrypted by PBES2. seCipherNotSupported for a cipher without identifier
TSecretBytes WriteEncryptedKeyFile(const TVlKey& key, std::string_view password,
                                   TVlSymmetricAlgorithm cipher);

}  // namespace vornask
