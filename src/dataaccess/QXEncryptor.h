// Decrypts the values of encrypted fields as a record set fetches them. The program that knows the
// key supplies it.
#pragma once

#include "foundation/Variant.h"

namespace vornask {

class TQXEncryptor {
 public:
  virtual ~TQXEncryptor() = default;

  // Turns a value into its plain form; false for one that was never encrypted. What can't be
  // decrypted throws.
  virtual bool Decrypt(TBytes& value) = 0;
};

}  // namespace vornask
