#include "dataaccess/FieldMapping.h"

#include "foundation/Format.h"
#include "foundation/Hex.h"
#include "typemap/ConverterManager.h"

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

// Room for a fetched value as the rule has it. A text or bytes may be longer than their column was
// described, so that only a length that the rule itself gives cuts them.
std::int32_t MappedLimit(const TQXFieldDesc& field) {
  const bool isMeasured = IsTextDataType(field.DataType) || IsWideTextDataType(field.DataType) ||
                          IsBytesDataType(field.DataType);
  return LengthLimit(field.MapDataType, isMeasured ? field.MapRule->FieldLength : field.MapLength);
}

std::string ShownText(const TVariant& value) {
  const auto* bytes = value.GetIf<TBytes>();
  return bytes ? BinToHex(*bytes) : value.ToText();
}

}  // namespace

TQXMapRules::RulePtr TFieldMapping::FindRule(std::string_view fieldName, std::uint16_t dbType,
                                             std::int32_t dbLength, std::int32_t dbScale) const {
  const TQXMapRules* const collections[] = {&own_, connections_};
  for (const TQXMapRules* rules : collections)
    if (rules)
      if (auto rule = rules->FindFieldRule(fieldName, dbType, dbLength, dbScale)) return rule;
  for (const TQXMapRules* rules : collections)
    if (rules)
      if (auto rule = rules->FindTypeRule(dbType, dbLength, dbScale)) return rule;
  return nullptr;
}

const TFetchConverter* TFieldMapping::FindFetchConverter(std::string_view fieldName,
                                                         std::uint16_t dbType,
                                                         std::int32_t dbLength,
                                                         std::int32_t dbScale) const {
  const auto rule = FindRule(fieldName, dbType, dbLength, dbScale);
  if (!rule) return nullptr;
  return own_.GetConverterManager().FindFetchConverter(dbType, dbLength, dbScale, rule->DataType);
}

void TFieldMapping::ApplyTo(TQXFieldDesc& field) const {
  const auto rule = FindRule(field.Name, field.DBType, field.DBLength, field.DBScale);
  field.MapRule = rule;
  if (!rule) return;
  const TDataType source = OutwardType(field.DataType), target = OutwardType(rule->DataType);
  if (source == target && !IsGivenAndOther(rule->FieldLength, field.Length) &&
      !IsGivenAndOther(rule->FieldScale, field.Scale))
    return;
  const TOnDemandConverter* converter =
      own_.GetConverterManager().FindOnDemandConverter(source, target);
  if (!converter) return;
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

TVariant ConvertMapped(const TQXFieldDesc& field, TVariant value, bool toField) {
  const TOnDemandConverter& converter = *field.FetchConverter;
  TConvertInfo info;
  info.Source = std::move(value);
  info.SourceScale = toField ? field.MapScale : field.Scale;
  info.TargetLength = toField ? LengthLimit(field.DataType, field.Length) : MappedLimit(field);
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

}  // namespace vornask
