// The envelope in which a storage keeps what has no form of its own (users, and keys of old
// versions): a magic word that says whether it is encrypted, then Base64 of the payload and its
// SHA-1 digest.
#pragma once

#include <memory>
#include <string_view>

#include "crypto/Algorithms.h"
#include "crypto/Secret.h"
#include "crypto/SymmetricAlgorithm.h"
#include "foundation/Bytes.h"

namespace vornask {

bool IsStoredRecord(TByteView file);  // by its magic word

// The payload. seWrongDataFormat when it isn't intact, which is also how a wrong password shows.
TSecretBytes ReadStoredRecord(TByteView file, TVlSymmetricAlgorithm cipher,
                              std::string_view password);
// Encrypted unless the password is empty.
TBytes WriteStoredRecord(TByteView payload, TVlSymmetricAlgorithm cipher,
                         std::string_view password);
// What encrypts them. Its key and IV are those that existing files were written with: it is no
// choice for anything new.
std::unique_ptr<TSymmetricAlgorithm> CreateRecordCipher(TVlSymmetricAlgorithm cipher,
                                                        std::string_view password);

}  // namespace vornask
