// Keeps the values of some fields encrypted in the database: a record set decrypts them as it
// fetches them, and the statements that change rows carry them encrypted. The program that knows
// the key supplies the encryptor.
#pragma once

#include "foundation/Variant.h"
#include "memdata/Record.h"

namespace vornask {

// Both operations get a value as it lies in memory: UTF-8, UTF-16 or bytes, as the field has it.
class TQXEncryptor {
 public:
  virtual ~TQXEncryptor() = default;

  // Turns a plain value into the one to store. What becomes of a text must be a text again, such as
  // hexadecimal digits, in the same encoding: that of the engine's texts is UTF-16.
  virtual void Encrypt(TBytes& value) = 0;
  // Turns a stored value into its plain form; false for one that was never encrypted. What can't be
  // decrypted throws.
  virtual bool Decrypt(TBytes& value) = 0;
};

// Only texts, bytes and large objects can be encrypted.
bool IsEncryptable(TDataType type);

// The value of an encryptable field, null included, as it is to be stored.
TVariant EncryptValue(TQXEncryptor& encryptor, const TVariant& value);
// Decrypts a field of a fetched record in its place; false when there was nothing to decrypt.
bool DecryptField(TQXEncryptor& encryptor, const TFieldDesc& field, TRecord record);

}  // namespace vornask
