/*
 * Runs a command, describes its result columns and fetches its rows into records. The description
 * comes from the engine's schema table: DescribeColumns makes a field for each of its rows, and
 * SetFieldType chooses the data type. InitFields then pairs each field with a fetch function, and
 * InternalFetch applies these pairs row by row. resultColumns_ keeps names and types of the
 * columns, by which a later execution can tell whether the fields still fit, and a failed fetch
 * whether a column's type has changed.
 */
#include "engine/AdoNetRecordSet.h"

#include <algorithm>
#include <utility>

#include "dataaccess/SQLInfo.h"
#include "dataaccess/SelectParser.h"
#include "engine/AdoNetColumnTypes.h"
#include "engine/AdoNetDataTypeMap.h"
#include "engine/Messages.h"
#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/Messages.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"
#include "memdata/RecordLayout.h"
#include "typemap/ConverterManager.h"

namespace vornask {
namespace {

constexpr std::int32_t kGuidLength = 38;
constexpr std::int32_t kLongValue = 32;  // kept outside the record, unless an option says otherwise

struct TFieldSize {
  std::int32_t Length = 0, Scale = 0;
};

// Length and scale of a field of this data type over a column of these measures.
TFieldSize FieldSize(TDataType type, std::int32_t length, std::int32_t scale) {
  constexpr std::int32_t kMostCharacters = 65535, kMostDigits = 32;
  constexpr std::int32_t kCurrencyDigits = 14, kCurrencyScale = 4;
  switch (type) {
    case dkString:
    case dkWideString:
    case dkVarBytes:
      // Outside 0 to 65535 the length becomes 0: both 70000 and -1 give 0.
      return {length <= kMostCharacters ? std::max(length, 0) : 0, 0};
    case dkBCD: {
      // At most 4 decimal places and 14 digits before them are kept: length 30 with scale 6
      // becomes 18 with scale 4, while length 10 with scale 2 stays as it is.
      const std::int32_t places = std::clamp(scale, 0, kCurrencyScale);
      return {places + std::clamp(length - scale, 0, kCurrencyDigits), places};
    }
    case dkFmtBCD: {
      // A length below 1 or above 32 counts as 32 digits, and the scale can't exceed the digits:
      // 40 with scale 35 gives 32 and 32.
      const std::int32_t digits = length >= 1 && length <= kMostDigits ? length : kMostDigits;
      return {digits, std::clamp(scale, 0, digits)};
    }
    default:
      return (type >= dkInt8 && type <= dkDouble) || type == dkCurrency ? TFieldSize{length, scale}
                                                                        : TFieldSize{};
  }
}

TDataType HeapDataType(TDataType type) {
  // A type that has no heap form comes back unchanged.
  return type == dkString       ? dkHeapString
         : type == dkWideString ? dkHeapWideString
         : type == dkVarBytes   ? dkHeapVarBytes
                                : type;
}

}  // namespace

TAdoNetRecordSet::TAdoNetRecordSet(std::unique_ptr<TAdoNetCommand> command)
    : TQXRecordSet(std::move(command), std::make_unique<TAdoNetMapRules>()) {}

void TAdoNetRecordSet::SetToEnd() {
  // The last record is known only once everything is fetched.
  if (GetActive()) FetchAll();
  TQXRecordSet::SetToEnd();
}

void TAdoNetRecordSet::InternalPrepare() {
  TQXRecordSet::InternalPrepare();
  if (!CommandIsCursor()) return;
  try {
    Command().OpenSchemaReader();
  } catch (...) {
    // Undoes the base class's preparation, so that a failed opening doesn't leave the set half
    // prepared.
    InternalUnprepare();
    throw;
  }
}

void TAdoNetRecordSet::InternalClose() {
  Command().Close();
  TQXRecordSet::InternalClose();
  // A set that was opened without being prepared has no preparation to keep for the next opening.
  if (!GetPrepared()) InternalUnprepare();
}

// ---- Fetching

void TAdoNetRecordSet::InitFields() {
  TQXRecordSet::InitFields();
  // columns_ points at the field objects, so it must be rebuilt whenever the fields are set up
  // again.
  columns_.clear();
  // ActualFieldNo counts from 1 and the engine's columns from 0. A field with 0 or less has no
  // column in the result and is left out of fetching.
  for (const auto& field : GetFields())
    if (field->ActualFieldNo > 0)
      columns_.push_back({FindFetchValue(field->DataType), field->ActualFieldNo - 1, field.get()});
}

std::int32_t TAdoNetRecordSet::InternalFetch(TFetchBlock& block) {
  TAdoNetDataReader* reader = Command().GetDataReader();
  Assert(reader != nullptr, "There is no result to fetch from");
  IAdoNetDataReader& row = reader->GetEngineReader();
  // The result is the number of records filled. With blocks of 25, a result of 60 rows gives 25,
  // 25 and 10; one of 50 rows gives 25, 25 and then 0, as the end shows only when the next row is
  // missing.
  for (std::int32_t i = 0; i < block.Count(); ++i) {
    if (!row.ReadDataReader()) {
      Command().SetCursorState(TCursorState::csFetched);
      return i;
    }
    const TRecord record = block[i];  // all null
    for (const TColumn& column : columns_) FetchColumn(row, column, record);
  }
  return block.Count();
}

inline void TAdoNetRecordSet::FetchColumn(IAdoNetDataReader& row, const TColumn& column,
                                          TRecord record) {
  try {
    // The record starts out null, so a null needs no write, and the fetch functions can count on
    // getting a value.
    if (!row.GetFieldIsDBNull(column.Index)) column.Fetch(row, column.Index, record, *column.Field);
  } catch (Exception& error) {
    failedColumn_ = column.Index;
    error.AddPlace("Field: " + column.Field->Name);
    throw;
  }
}

// An engine whose columns hold values of any kind may find only now that the type it told is too
// narrow for one of them. A query that is still being opened runs again then, with what it knows.
bool TAdoNetRecordSet::Fetch() {
  // Cleared so that a failure outside FetchColumn isn't put down to a column of an earlier fetch.
  failedColumn_ = -1;
  try {
    return TQXRecordSet::Fetch();
  } catch (const Exception&) {
    // Another run is allowed only while the set is being opened, before its records are in use,
    // and only if the engine now tells another type for the failing column. Otherwise the original
    // exception goes on.
    if (GetActive() || failedColumn_ < 0 || !HasOtherType(failedColumn_)) throw;
  }
  // The order matters: the old result is closed and its records freed before the fields change,
  // then the command runs anew and the fields are fitted to the new result. A failure in this
  // second fetch goes to the caller.
  Command().Close();
  Store().FreeRecords();
  ExecCommand();
  UpdateFieldDescs();
  return TQXRecordSet::Fetch();
}

// What the engine says of the column on the current row differs from what it said before.
bool TAdoNetRecordSet::HasOtherType(std::int32_t column) {
  const auto index = static_cast<std::size_t>(column);
  // Only a SELECT qualifies, because running another statement twice could change data twice. A
  // column beyond the noted ones has nothing to be compared with.
  if (Command().GetParsedSQLType() != TParsedSQLType::qtSelect || index >= resultColumns_.size())
    return false;
  try {
    return Command().GetDataReader()->GetEngineReader().GetFieldDBType(column) !=
           resultColumns_[index].Type;
  } catch (const EAdoNetError&) {  // the engine doesn't say
    return false;
  }
}

// ---- Describing the columns

void TAdoNetRecordSet::UpdateFieldDescs() {
  if (NoteResultColumns()) return;
  // What the result itself says counts in the next comparison, should its description differ.
  std::vector<TResultColumn> columns = std::move(resultColumns_);
  InitFieldDescs();
  // DescribeColumns fills the list anew from the schema table, so the saved one has to be put back
  // after it.
  resultColumns_ = std::move(columns);
}

// True when the columns are those that were noted before.
bool TAdoNetRecordSet::NoteResultColumns() {
  if (!Command().GetDataReader()) return false;
  IAdoNetDataReader& row = Command().GetDataReader()->GetEngineReader();
  try {
    const auto count = static_cast<std::size_t>(row.GetDataReaderFieldCount());
    // Must be computed before the resize, since an entry that the resize adds is empty and has to
    // count as a difference.
    bool areSame = count == resultColumns_.size();
    resultColumns_.resize(count);
    for (std::int32_t i = 0; TResultColumn & noted : resultColumns_) {
      const std::uint16_t type = row.GetFieldDBType(i);
      const TEngineText name = row.ReadFieldName(i++);
      if (type == noted.Type && name.Get() == noted.Name) continue;
      noted = {std::u16string(name.Get()), type};
      areSame = false;
    }
    return areSame;
  } catch (const EAdoNetError&) {  // the engine doesn't say
    // A half-updated list would mislead the next comparison; with an empty one HasOtherType
    // answers false.
    resultColumns_.clear();
    return false;
  }
}

struct TAdoNetRecordSet::TSchema {
  explicit TSchema(std::unique_ptr<TAdoNetMetaDataReader> table) : Table(std::move(table)) {}

  // Must stay the first member: members are initialised in the order of their declaration, and the
  // lookups below use it.
  std::unique_ptr<TAdoNetMetaDataReader> Table;
  // Where the columns stand in this engine's table; -1 for one that it doesn't have.
  std::int32_t BaseSchemaName = Table->IndexOfColumn("BaseSchemaName");
  std::int32_t BaseTableName = Table->IndexOfColumn("BaseTableName");
  std::int32_t BaseColumnName = Table->IndexOfColumn("BaseColumnName");
  std::int32_t ColumnName = Table->IndexOfColumn("ColumnName");
  std::int32_t ColumnSize = Table->IndexOfColumn("ColumnSize");
  std::int32_t NumericPrecision = Table->IndexOfColumn("NumericPrecision");
  std::int32_t NumericScale = Table->IndexOfColumn("NumericScale");
  std::int32_t ProviderType = Table->IndexOfColumn("ProviderType");
  std::int32_t AllowDBNull = Table->IndexOfColumn("AllowDBNull");
  std::int32_t IsKey = Table->IndexOfColumn("IsKey");
  std::int32_t IsAutoIncrement = Table->IndexOfColumn("IsAutoIncrement");
  std::int32_t IsHidden = Table->IndexOfColumn("IsHidden");
  std::int32_t IsReadOnly = Table->IndexOfColumn("IsReadOnly");
};

void TAdoNetRecordSet::CreateFieldDescs() {
  // Fields can be asked for before the query is opened. The set is then prepared just for the
  // description and unprepared afterwards, whether that succeeds or not. For ctStatement nothing
  // is prepared here.
  const bool isDescribedAlone = Command().GetCursorState() == TCursorState::csInactive &&
                                Command().GetCommandType() != TCommandType::ctStatement;
  if (isDescribedAlone) InternalPrepare();
  try {
    DescribeColumns();
  } catch (...) {
    if (isDescribedAlone) InternalUnprepare();
    throw;
  }
  if (isDescribedAlone) InternalUnprepare();
}

void TAdoNetRecordSet::DescribeColumns() {
  if (!CommandIsCursor() || !Command().GetDataReader())
    throw EAdoNetError(0, adonetconsts::sReturnsNoRows);
  resultColumns_.clear();
  GetTablesInfo().Clear();
  // The tables must be known before the first column is described, because FindTableInfo searches
  // this list and may add to it.
  ParseTablesInfo(Command().GetSQLInfo(), Command().GetSQL(), GetTablesInfo());
  TSchema schema(Command().GetDataReader()->GetSchemaTable());
  while (schema.Table->Read()) {
    auto field = std::make_unique<TQXFieldDesc>();
    DescribeColumn(*field, schema);
    field->ActualFieldNo = GetFields().Count() + 1;
    GetFields().Add(std::move(field));
  }
  MakeFieldNamesUnique();  // a mapping rule goes by the name that users see
  for (int i = 0; i < GetFields().Count(); ++i) SetFieldType(Field(i));
}

void TAdoNetRecordSet::DescribeColumn(TQXFieldDesc& field, TSchema& schema) {
  TAdoNetMetaDataReader& table = *schema.Table;
  if (table.IsNull(schema.ColumnName)) throw EAdoNetError(0, adonetconsts::sColumnNameUnknown);
  field.Name = table.GetString(schema.ColumnName);
  field.ActualName = table.GetString(schema.BaseColumnName);
  field.TableInfo =
      FindTableInfo(table.GetString(schema.BaseSchemaName), table.GetString(schema.BaseTableName));
  field.IsKey = table.GetBoolean(schema.IsKey);
  field.IsAutoIncrement = table.GetBoolean(schema.IsAutoIncrement);
  field.ReadOnly = table.GetBoolean(schema.IsReadOnly);
  field.Hidden = table.GetBoolean(schema.IsHidden);
  // A column whose nullability isn't told counts as nullable. An auto-increment value comes from
  // the database, so the user needn't give one.
  field.Required = !table.GetBoolean(schema.AllowDBNull, true) && !field.IsAutoIncrement;

  const TAdoNetType type = DescribeType(field, schema);
  // Noted before MakeFieldNamesUnique may change the name, since NoteResultColumns compares with
  // the name that the engine gives.
  resultColumns_.push_back({Utf8ToUtf16(field.Name), static_cast<std::uint16_t>(type)});
}

TAdoNetType TAdoNetRecordSet::DescribeType(TQXFieldDesc& field, TSchema& schema) {
  TAdoNetMetaDataReader& table = *schema.Table;
  const TAdoNetType type = ProviderTypeToAdoNetType(table.GetInt32(schema.ProviderType, -1));
  field.DBType = AdoNetDBType(type);
  field.DBLength =
      DBLengthOf(type, table.GetInt32(schema.ColumnSize), table.GetInt16(schema.NumericPrecision));
  field.DBScale = table.GetInt16(schema.NumericScale);
  return type;
}

// Values are cut to the size of their column when they are written.
bool TAdoNetRecordSet::AreFieldsKept() {
  if (!Command().GetDataReader() || !TQXRecordSet::AreFieldsKept()) return false;
  TSchema schema(Command().GetDataReader()->GetSchemaTable());
  for (const TColumn& column : columns_) {
    // columns_ follows the order of the schema table, so the two are walked side by side.
    if (!schema.Table->Read()) return false;
    const auto& field = static_cast<const TQXFieldDesc&>(*column.Field);
    TQXFieldDesc now;
    DescribeType(now, schema);
    // Names and types can be equal although a column grew from 20 to 50 characters; the old fields
    // don't fit then.
    if (now.DBLength != field.DBLength || now.DBScale != field.DBScale) return false;
  }
  return true;
}

// The table of the statement that the column comes from. One that its text doesn't show, such as
// the table behind a view, is added.
const TQXTableInfo* TAdoNetRecordSet::FindTableInfo(const std::string& schema,
                                                    const std::string& table) {
  // A column without a base table, such as an expression, belongs to no table.
  if (table.empty()) return nullptr;
  const TSQLInfo& dialect = Command().GetSQLInfo();
  const std::string name = dialect.NormalizeName(table);
  const std::string prefix = schema.empty() ? "" : dialect.NormalizeName(schema) + ".";
  const std::string quotedPrefix = schema.empty() ? "" : dialect.Quote(schema) + ".";
  // From the most exact spelling to the loosest: schema and table both quoted come first, the bare
  // table name last.
  for (const std::string& candidate :
       {quotedPrefix + dialect.Quote(table), prefix + dialect.Quote(table), prefix + name,
        dialect.Quote(table), name})
    if (const TQXTableInfo* found = GetTablesInfo().FindByName(candidate)) {
      // Of a table that is read twice, nobody can tell in which row a column's value lies.
      const auto isFound = [&](const TQXTableInfo& t) { return t.TableName == found->TableName; };
      return std::ranges::count_if(GetTablesInfo(), isFound) > 1 ? nullptr : found;
    }
  return &GetTablesInfo().Add(prefix + name);
}

// Sets the data type in which the column is fetched and the length and scale that users see.
void TAdoNetRecordSet::SetFieldType(TQXFieldDesc& field) const {
  // A mapping rule goes before the data type that the command would choose.
  const TFetchConverter* converter =
      GetMapFetchConverter(field.Name, field.DBType, field.DBLength, field.DBScale);
  field.SubDataType = DBTypeToDataType(field.DBType);
  field.DataType =
      converter ? converter->FetchDataType
                : Command().GetFieldDataType(field.DBType, field.DBLength, LongTextAsString());
  // Kept as a flag, because the next two lines replace the fixed types, for which FindFetchValue
  // has no function.
  field.Fixed = field.SubDataType == dkFixedString || field.SubDataType == dkFixedWideString;
  if (field.DataType == dkFixedString) field.DataType = dkString;
  if (field.DataType == dkFixedWideString) field.DataType = dkWideString;

  // Worked out before the heap types come in, as FieldSize lists only the inline text and byte
  // types. A GUID has the same length whatever the column says.
  const auto [length, scale] = field.SubDataType == dkGuid
                                   ? TFieldSize{kGuidLength, 0}
                                   : FieldSize(field.DataType, field.DBLength, field.DBScale);
  field.Length = static_cast<std::uint16_t>(length);
  field.Scale = static_cast<std::uint16_t>(scale);
  // A text of 31 stays in the record and one of 32 goes to the heap; numbers stay as they are,
  // having no heap form.
  if (!InlineLongValues() && field.DBLength >= kLongValue)
    field.DataType = HeapDataType(field.DataType);
  // Comes last, as the size depends on the final data type.
  field.Size = GetDataTypeSize(field.DataType, field.Length);
}

}  // namespace vornask
