// Decrypts the values of encrypted fields as a record set fetches them. The program that knows the
// key supplies it.
#pragma once

#include "foundation/Variant.h"
#include "memdata/Record.h"

namespace vornask {

class TConverterManager;

class TQXEncryptor {
 public:
  virtual ~TQXEncryptor() = default;

  // Turns a value into its plain form; false for one that was never encrypted. What can't be
  // decrypted throws.
  virtual bool Decrypt(TBytes& value) = 0;
};

// Only texts, bytes and large objects can be encrypted.
bool IsEncryptable(TDataType type);

// Decrypts a field of a fetched record in its place.
void DecryptField(TQXEncryptor& encryptor, const TFieldDesc& field, TRecord record,
                  const TConverterManager& converters);

}  // namespace vornask
