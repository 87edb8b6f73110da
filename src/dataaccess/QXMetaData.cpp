/*
 * Builds the two results that describe the metadata itself, as tables in memory. GetMetaData picks
 * the builder by the kind; both builders walk GetKinds, which is virtual, so the kinds that a
 * descendant adds there are listed without further code. Each builder creates its columns with
 * CreateResult, adds rows with AppendRow and goes back to the beginning.
 */
#include "dataaccess/QXMetaData.h"

#include <utility>

#include "dataaccess/Messages.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr std::string_view kMetaDataKinds = "MetaDataKinds";
constexpr std::string_view kRestrictions = "Restrictions";
constexpr std::string_view kMetaDataName = "METADATA_NAME";
constexpr std::uint16_t kNameLength = 50;

}  // namespace

std::vector<TMetaDataKind> TQXMetaData::GetKinds() const {
  // The span points to a constant of static lifetime, so it stays valid after the return.
  return {{kMetaDataKinds, {}}, {kRestrictions, {&kMetaDataName, 1}}};
}

std::unique_ptr<TMemData> TQXMetaData::GetMetaData(std::string_view kind,
                                                   const TStrValueStringList& restrictions) const {
  kind = Trim(kind);
  if (kind.empty() || SameTextAscii(kind, kMetaDataKinds)) return GetMetaDataKinds();
  if (SameTextAscii(kind, kRestrictions))
    return GetRestrictions(Trim(restrictions.GetValue(kMetaDataName)));
  throw Exception(daconsts::sunsupportedmetadatakind);
}

std::unique_ptr<TMemData> TQXMetaData::GetMetaDataKinds() const {
  constexpr TMetaDataColumn kColumns[] = {{kMetaDataName, dkString, kNameLength}};
  auto result = CreateResult(kColumns);
  for (const TMetaDataKind& kind : GetKinds()) {
    const TVariant values[] = {kind.Name};
    AppendRow(*result, values);
  }
  result->SetToBegin();
  return result;
}

std::unique_ptr<TMemData> TQXMetaData::GetRestrictions(std::string_view wanted) const {
  constexpr TMetaDataColumn kColumns[] = {{kMetaDataName, dkString, kNameLength},
                                          {"RESTRICTION_NAME", dkString, kNameLength}};
  auto result = CreateResult(kColumns);
  for (const TMetaDataKind& kind : GetKinds())
    for (const std::string_view restriction : kind.Restrictions) {
      // Leaves this kind and goes on with the next. A kind without restrictions gives no row,
      // whether it is wanted or not.
      if (!wanted.empty() && !SameTextAscii(kind.Name, wanted)) break;
      // With the two kinds of this class and no name wanted, the result is the single row
      // "restrictions", "METADATA_NAME".
      const TVariant values[] = {LowerAscii(kind.Name), restriction};
      AppendRow(*result, values);
    }
  result->SetToBegin();
  return result;
}

std::unique_ptr<TMemData> TQXMetaData::CreateResult(std::span<const TMetaDataColumn> columns) {
  auto result = std::make_unique<TMemData>();
  result->AutoInitFields = false;
  for (const TMetaDataColumn& column : columns) {
    auto field = std::make_unique<TFieldDesc>();
    field->Name = field->ActualName = column.Name;
    field->DataType = column.DataType;
    field->Length = column.Length;
    field->Size = GetDataTypeSize(column.DataType, column.Length);
    result->GetFields().Add(std::move(field));
  }
  // The fields are all in the list by now; rows are appended only after Open.
  result->InitFieldDescs();
  result->Open();
  return result;
}

// Needs a value for each field of the result, in the order of its columns.
void TQXMetaData::AppendRow(TMemData& result, std::span<const TVariant> values) {
  TRecordBuffer row = result.NewRecord();
  for (int i = 0; i < result.GetFields().Count(); ++i)
    result.PutFieldAsVariant(result.GetFields()[i], row.Record(),
                             values[static_cast<std::size_t>(i)]);
  result.AppendRecord(std::move(row));
}

}  // namespace vornask
