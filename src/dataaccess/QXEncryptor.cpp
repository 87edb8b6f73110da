#include "dataaccess/QXEncryptor.h"

#include "typemap/ConverterManager.h"

namespace vornask {

bool IsEncryptable(TDataType type) {
  return (type >= dkString && type <= dkHeapWideString) || type == dkVarBytes ||
         type == dkHeapVarBytes || IsBlobDataType(type);
}

void DecryptField(TQXEncryptor& encryptor, const TFieldDesc& field, TRecord record,
                  const TConverterManager& converters) {
  if (record.IsNull(field)) return;
  const TOnDemandConverter& bytes = *converters.FindOnDemandConverter(field.DataType, dkVarBytes);
  TConvertInfo info;
  info.Source = record.GetValue(field);
  bytes.ConvertProc(info);
  TBytes value = *info.Target.GetIf<TBytes>();
  if (!encryptor.Decrypt(value)) return;
  info.Source = std::move(value);
  bytes.ReverseConvertProc(info);
  record.SetValue(field, info.Target);
}

}  // namespace vornask
