/*
 * Passes a variant's text or bytes through an encryptor and gives it back with the same type.
 * Changed finds which of three types the value holds, TryChange copies its memory into bytes for
 * the callback, and FromBytes builds the type again from what comes back. A value of another type,
 * null included, passes unchanged.
 */
#include "dataaccess/QXEncryptor.h"

#include <cstring>
#include <string>

#include "foundation/Exceptions.h"

namespace vornask {
namespace {

template <class Value>
TVariant FromBytes(const TBytes& bytes) {
  // The callback may change the length, but UTF-16 needs whole units: 6 bytes make 3, while 7 fail
  // here.
  Assert(bytes.size() % sizeof(typename Value::value_type) == 0, "Half a UTF-16 character");
  Value value(bytes.size() / sizeof(typename Value::value_type), typename Value::value_type{});
  if (!value.empty())
    std::memcpy(value.data(), bytes.data(), value.size() * sizeof(typename Value::value_type));
  return value;
}

// The value after `change` had its bytes; itself when that answers false.
template <class Value, class Change>
bool TryChange(TVariant& value, Change change) {
  const auto* held = value.GetIf<Value>();
  if (!held) return false;
  const auto* begin = reinterpret_cast<const std::uint8_t*>(held->data());
  TBytes bytes(begin, begin + held->size() * sizeof(typename Value::value_type));
  if (change(bytes)) value = FromBytes<Value>(bytes);
  return true;
}

template <class Change>
TVariant Changed(TVariant value, Change change) {
  // TryChange answers true for the type held even if the callback declined, so the callback runs
  // at most once.
  TryChange<std::string>(value, change) || TryChange<std::u16string>(value, change) ||
      TryChange<TBytes>(value, change);
  return value;
}

}  // namespace

bool IsEncryptable(TDataType type) {
  return (type >= dkString && type <= dkHeapWideString) || type == dkVarBytes ||
         type == dkHeapVarBytes || IsBlobDataType(type);
}

TVariant EncryptValue(TQXEncryptor& encryptor, const TVariant& value) {
  return Changed(value, [&](TBytes& bytes) {
    encryptor.Encrypt(bytes);
    return true;
  });
}

bool DecryptField(TQXEncryptor& encryptor, const TFieldDesc& field, TRecord record) {
  bool isEncrypted = false;
  // When Decrypt throws, SetValue isn't reached and the field keeps its stored value.
  record.SetValue(field, Changed(record.GetValue(field), [&](TBytes& bytes) {
                    return isEncrypted = encryptor.Decrypt(bytes);
                  }));
  return isEncrypted;
}

}  // namespace vornask
