// Values of a record set's fields: mapping rules that change them, marks on changed ones, and the
// decryption of encrypted ones.
#include <algorithm>

#include "dataaccess/Messages.h"
#include "dataaccess/QXConnection.h"
#include "dataaccess/QXRecordSet.h"
#include "dataaccess/SQLInfo.h"
#include "foundation/Format.h"
#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "typemap/ConverterManager.h"
#include "typemap/DBTypeInfos.h"

namespace vornask {
namespace {

// The kind in which values of several kinds are given out.
TDataType OutwardType(TDataType type) {
  switch (type) {
    case dkHeapString:
    case dkFixedString:
      return dkString;
    case dkHeapWideString:
    case dkFixedWideString:
      return dkWideString;
    default:
      return type;
  }
}

bool IsGivenAndOther(std::int32_t wanted, std::int32_t actual) {
  return wanted != -1 && wanted != actual;
}

// The length that a converter must keep to: a field of length 0 takes any, as do large objects.
std::int32_t LengthLimit(TDataType type, std::int32_t length) {
  return length > 0 && !IsBlobDataType(type) ? length : -1;
}

std::string ShownText(const TVariant& value) {
  const auto* bytes = value.GetIf<TBytes>();
  return bytes ? BinToHex(*bytes) : value.ToText();
}

bool IsEncryptable(TDataType type) {
  return (type >= dkString && type <= dkHeapWideString) || type == dkVarBytes ||
         type == dkHeapVarBytes || IsBlobDataType(type);
}

}  // namespace

std::string TQXRecordSet::GetDataTypeName(const TQXFieldDesc& field) {
  const TDBTypeInfo* info = DBTypeInfos().FindTypeInfo(field.DBType);
  return info ? std::string(info->Name) : std::to_string(field.DataType);
}

std::unique_ptr<TFieldDesc> TQXRecordSet::CreateFieldDesc() const {
  return std::make_unique<TQXFieldDesc>();
}

void TQXRecordSet::InternalInitFieldDescs() {
  TMemData::InternalInitFieldDescs();
  if (mapRules_->Enabled)
    for (int i = 0; i < GetFields().Count(); ++i) ApplyMapRule(Field(i));
  FindEncryptedFields();
}

// ---- Mapping rules

// A rule by name goes before one by type, and the record set's own before the connection's.
TQXMapRules::RulePtr TQXRecordSet::FindMapRule(std::string_view fieldName, std::uint16_t dbType,
                                               std::int32_t dbLength, std::int32_t dbScale) const {
  const TQXMapRules* collections[] = {mapRules_.get(), nullptr};
  if (GetConnection()) collections[1] = &GetConnection()->GetMapRules();
  for (const TQXMapRules* rules : collections)
    if (rules)
      if (auto rule = rules->FindFieldRule(fieldName, dbType, dbLength, dbScale)) return rule;
  for (const TQXMapRules* rules : collections)
    if (rules)
      if (auto rule = rules->FindTypeRule(dbType, dbLength, dbScale)) return rule;
  return nullptr;
}

const TFetchConverter* TQXRecordSet::GetMapFetchConverter(std::string_view fieldName,
                                                          std::uint16_t dbType,
                                                          std::int32_t dbLength,
                                                          std::int32_t dbScale) const {
  if (IsEncryptedFieldName(fieldName)) return nullptr;
  const auto rule = FindMapRule(fieldName, dbType, dbLength, dbScale);
  if (!rule) return nullptr;
  return mapRules_->GetConverterManager().FindFetchConverter(dbType, dbLength, dbScale,
                                                             rule->DataType);
}

void TQXRecordSet::ApplyMapRule(TQXFieldDesc& field) const {
  const auto rule = FindMapRule(field.Name, field.DBType, field.DBLength, field.DBScale);
  if (!rule) return;
  const TDataType source = OutwardType(field.DataType), target = OutwardType(rule->DataType);
  if (source == target && !IsGivenAndOther(rule->FieldLength, field.Length) &&
      !IsGivenAndOther(rule->FieldScale, field.Scale))
    return;
  const TOnDemandConverter* converter =
      mapRules_->GetConverterManager().FindOnDemandConverter(source, target);
  if (!converter) return;
  field.MapRule = rule;
  field.FetchConverter = converter;
  field.MapDataType = target;
  // Without a length of its own the field takes every value whole.
  field.MapLength = rule->FieldLength != -1 ? rule->FieldLength
                    : converter->CalcLength ? converter->CalcLength(field.Length)
                                            : -1;
  field.MapScale = rule->FieldScale != -1 ? rule->FieldScale
                   : converter->CalcScale ? converter->CalcScale(field.Scale)
                                          : field.Scale;
}

TVariant TQXRecordSet::Convert(const TQXFieldDesc& field, TVariant value, bool toField) const {
  const TOnDemandConverter& converter = *field.FetchConverter;
  TConvertInfo info;
  info.Source = std::move(value);
  info.SourceScale = toField ? field.MapScale : field.Scale;
  info.TargetLength = toField ? LengthLimit(field.DataType, field.Length)
                              : LengthLimit(field.MapDataType, field.MapLength);
  info.TargetScale = toField ? field.Scale : field.MapScale;
  info.AllowTruncation = field.MapRule->AllowTruncation;
  info.Format = field.MapRule->Format;
  const TConvertStatus status =
      toField ? converter.ReverseConvertProc(info) : converter.ConvertProc(info);
  if (status != TConvertStatus::csSuccess &&
      !(info.AllowTruncation && IsTruncation(status, toField ? field.MapDataType : field.DataType)))
    throw EDataMappingError("Field: " + field.Name + "\r\n" +
                            Format(ConvertStatusMessage(status), ShownText(info.Source)));
  return std::move(info.Target);
}

TVariant TQXRecordSet::GetField(const TFieldDesc& field, TRecord record) const {
  TVariant value = TMemData::GetField(field, record);
  const auto& column = static_cast<const TQXFieldDesc&>(field);
  return column.FetchConverter && !value.IsNull() ? Convert(column, std::move(value), false)
                                                  : value;
}

void TQXRecordSet::PutField(const TFieldDesc& field, TRecord record, const TVariant& value) {
  const auto& column = static_cast<const TQXFieldDesc&>(field);
  const bool isMapped = column.FetchConverter && !value.IsEmptyOrNull();
  TMemData::PutField(field, record, isMapped ? Convert(column, value, true) : value);
  SetFieldChanged(field, record, true);
}

// ---- Changed fields: a byte for each behind the values of a record

void TQXRecordSet::InitFields() {
  TMemData::InitFields();
  changedOffset_ = trackChangedFields_
                       ? Store().Layout->Reserve(static_cast<std::uint32_t>(GetFields().Count()))
                       : 0;
}

bool TQXRecordSet::GetFieldChanged(const TFieldDesc& field, TRecord record) const {
  return changedOffset_ != 0 &&
         record.Bytes()[changedOffset_ + static_cast<std::uint32_t>(field.FieldNo) - 1] !=
             std::byte{0};
}

void TQXRecordSet::SetFieldChanged(const TFieldDesc& field, TRecord record, bool value) const {
  if (changedOffset_ != 0)
    record.Bytes()[changedOffset_ + static_cast<std::uint32_t>(field.FieldNo) - 1] =
        std::byte{value};
}

// ---- Encrypted fields

bool TQXRecordSet::IsEncryptedFieldName(std::string_view name) const {
  if (!Encryptor) return false;
  const auto names = SplitNames(encryptedFieldNames_);
  return std::ranges::any_of(
      names, [&](const std::string& encrypted) { return SameTextAscii(encrypted, name); });
}

void TQXRecordSet::FindEncryptedFields() {
  encryptedFields_.clear();
  for (int i = 0; i < GetFields().Count(); ++i) {
    TQXFieldDesc& field = Field(i);
    if (!IsEncryptedFieldName(field.Name) && !IsEncryptedFieldName(field.ActualName)) continue;
    if (field.FieldDescKind == TFieldDescKind::fdkCalculated || !IsEncryptable(field.DataType))
      throw Exception(Format(daconsts::sCannotEncryptType, GetDataTypeName(field)));
    encryptedFields_.push_back(&field);
  }
}

void TQXRecordSet::DecryptRecord(TRecord record) const {
  for (const TQXFieldDesc* field : encryptedFields_) {
    if (record.IsNull(*field)) continue;
    const TOnDemandConverter& bytes =
        *mapRules_->GetConverterManager().FindOnDemandConverter(field->DataType, dkVarBytes);
    TConvertInfo info;
    info.Source = record.GetValue(*field);
    bytes.ConvertProc(info);
    TBytes value = *info.Target.GetIf<TBytes>();
    if (!Encryptor->Decrypt(value)) continue;
    info.Source = std::move(value);
    bytes.ReverseConvertProc(info);
    record.SetValue(*field, info.Target);
  }
}

}  // namespace vornask
