#include "dataaccess/DASQLGenerator.h"

#include <algorithm>
#include <charconv>

#include "dataaccess/Messages.h"
#include "dataaccess/SQLInfo.h"
#include "dataaccess/SelectParser.h"
#include "dataaccess/parser/SQLClauses.h"
#include "dataaccess/parser/SQLParser.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

void Append(std::string& list, std::string_view separator, std::string_view item) {
  if (!list.empty()) list += separator;
  list += item;
}

// Without the ";" at its end and what follows it. A comment there must not take the parenthesis in.
std::string AsTable(std::string_view sql) {
  TSQLParser parser(sql);
  if (parser.SkipTo(lxSemicolon, false) == lxSemicolon)
    sql = sql.substr(0, static_cast<std::size_t>(parser.PrevPos()));
  return "(" + std::string(sql) + "\n)";
}

bool HasParam(const TGeneratedSQL& statement, std::string_view name) {
  return std::ranges::any_of(statement.Params, [&](const TParamDesc& param) {
    return SameTextAscii(param.GetName(), name);
  });
}

}  // namespace

void TGeneratedSQL::GiveTo(TQXCommand& command) const {
  command.SetSQL(SQL);
  for (const auto& param : command.GetParams()) {
    const auto known = std::ranges::find_if(Params, [&](const TParamDesc& candidate) {
      return SameTextAscii(candidate.GetName(), param->GetName());
    });
    Assert(known != Params.end(), "A parameter of the statement has no value");
    *param = *known;
  }
}

TDASQLGenerator::TDASQLGenerator(TQXRecordSet& recordSet) : recordSet_(recordSet) {
  ParseTablesInfo(Dialect(), recordSet_.GetCommand().GetSQL(), tables_);
}

// ---- Names, parameters and conditions

std::string TDASQLGenerator::UpdatingTable() {
  const TQXTableInfo* table = recordSet_.GetUpdatingTableInfo();
  if (!table || table->TableName.empty()) throw Exception(daconsts::sbadtableinfoname);
  return Dialect().NormalizeName(table->TableName, true);
}

std::string TDASQLGenerator::Name(const TQXFieldDesc& field, bool withTable) {
  std::string name = field.GetQuotedActualName(Dialect());
  const TQXTableInfo* table =
      withTable && field.TableInfo ? tables_.FindByName(field.TableInfo->TableName) : nullptr;
  if (!table) return name;
  const std::string& owner = table->TableAlias.empty() ? table->TableName : table->TableAlias;
  return Dialect().NormalizeName(owner, true) + "." + name;
}

TGeneratedSQL TDASQLGenerator::OwnStatement() const {
  TQXCommand& command = recordSet_.GetCommand();
  TGeneratedSQL statement{command.GetSQL(), {}};
  if (Trim(statement.SQL).empty()) throw Exception(daconsts::semptysqlstatement);
  // What changes data, and only then answers with rows, must not run once more.
  const TParsedSQLType type = command.GetParsedSQLType();
  if (type != TParsedSQLType::qtSelect && type != TParsedSQLType::qtUnparsed)
    throw ESmartFetchError(daconsts::sonlyselectallowed);
  for (const auto& param : command.GetParams()) statement.Params.push_back(*param);
  return statement;
}

// Adds the field's value under a name that no other parameter has and answers the marker.
std::string TDASQLGenerator::AddParam(TGeneratedSQL& statement, const TQXFieldDesc& field,
                                      TRecord row, std::string_view prefix) const {
  std::string name = std::string(prefix) + field.Name;
  if (Dialect().QuotesNeeded(field.Name) || HasParam(statement, name))
    name = std::string(prefix) + "F" + std::to_string(field.FieldNo);
  while (HasParam(statement, name)) name += '_';

  TParamDesc& param = statement.Params.emplace_back();
  param.SetName(name);
  param.SetParamType(TParamDirection::pdInput);
  param.SetDataType(field.DataType);
  param.SetSubDataType(field.SubDataType);
  param.SetValue(recordSet_.GetStoredValue(field, row));
  return ":" + name;
}

TDASQLGenerator::TFieldList TDASQLGenerator::DataFields() {
  TFieldList fields = recordSet_.GetDataFieldDescs();
  if (fields.empty()) throw Exception(daconsts::snokeyfields);
  return fields;
}

TDASQLGenerator::TFieldList TDASQLGenerator::GetRowKeys() {
  TFieldList fields = recordSet_.GetKeyFieldDescs();
  if (fields.empty() || !recordSet_.GetProp(prKeyFields).ToText().empty()) return fields;
  for (int i = 0; i < recordSet_.GetFields().Count(); ++i) {
    TQXFieldDesc& field = recordSet_.Field(i);
    const bool isOfStatement = field.TableInfo && tables_.FindByName(field.TableInfo->TableName);
    if (field.IsKey && isOfStatement && std::ranges::find(fields, &field) == fields.end())
      fields.push_back(&field);
  }
  return fields;
}

// Without keys, a row is told by its values.
TDASQLGenerator::TFieldList TDASQLGenerator::KeysOrData(TFieldList keys) {
  if (!keys.empty()) return keys;
  TFieldList fields = DataFields();
  std::erase_if(fields, [](const TQXFieldDesc* field) { return IsBlobDataType(field->DataType); });
  if (fields.empty()) throw Exception(daconsts::snokeyfields);
  return fields;
}

std::string TDASQLGenerator::KeyCondition(TGeneratedSQL& statement, TRecord row,
                                          std::string_view prefix, bool ofOwnStatement) {
  std::string condition;
  const TFieldList keys = ofOwnStatement ? GetRowKeys() : recordSet_.GetKeyFieldDescs();
  for (const TQXFieldDesc* field : KeysOrData(keys)) {
    Append(condition, " AND ", Name(*field, ofOwnStatement));
    condition += row.IsNull(*field) ? " IS NULL" : " = " + AddParam(statement, *field, row, prefix);
  }
  return condition;
}

// ---- Changes

TGeneratedSQL TDASQLGenerator::GenerateInsertSQL(TRecord row, bool changedFieldsOnly) {
  TGeneratedSQL statement;
  std::string fields, values;
  for (const TQXFieldDesc* field : DataFields()) {
    if (changedFieldsOnly && row.IsNull(*field) && !recordSet_.GetFieldChanged(*field, row))
      continue;
    Append(fields, ", ", Name(*field));
    Append(values, ", ", AddParam(statement, *field, row, ""));
  }
  statement.SQL = "INSERT INTO " + UpdatingTable() + "\n";
  statement.SQL +=
      fields.empty() ? "DEFAULT VALUES" : "  (" + fields + ")\nVALUES\n  (" + values + ")";
  return statement;
}

TGeneratedSQL TDASQLGenerator::GenerateUpdateSQL(TRecord oldRow, TRecord newRow,
                                                 bool changedFieldsOnly) {
  TGeneratedSQL statement;
  std::string assignments;
  for (const TQXFieldDesc* field : DataFields())
    if (!changedFieldsOnly || !(oldRow.GetValue(*field) == newRow.GetValue(*field)))
      Append(assignments, ", ", Name(*field) + " = " + AddParam(statement, *field, newRow, ""));
  if (assignments.empty()) return {};
  const std::string condition = KeyCondition(statement, oldRow, "Old_");
  statement.SQL =
      "UPDATE " + UpdatingTable() + "\nSET\n  " + assignments + "\nWHERE\n  " + condition;
  return statement;
}

TGeneratedSQL TDASQLGenerator::GenerateDeleteSQL(TRecord oldRow) {
  TGeneratedSQL statement;
  const std::string condition = KeyCondition(statement, oldRow, "Old_");
  statement.SQL = "DELETE FROM " + UpdatingTable() + "\nWHERE\n  " + condition;
  return statement;
}

// ---- Reading again

TGeneratedSQL TDASQLGenerator::GenerateRefreshSQL(TRecord row) {
  const bool isWhole = recordSet_.GetProp(prRefreshAllTables).ToBool() ||
                       recordSet_.GetProp(prRefreshAllKeys).ToBool();
  if (isWhole) {
    TGeneratedSQL statement = OwnStatement();
    statement.SQL =
        SetWhereCondition(RemoveRowLimit(statement.SQL), KeyCondition(statement, row, "", true));
    return statement;
  }
  TFieldList read = recordSet_.GetDataFieldDescs();
  if (read.empty()) read = recordSet_.GetKeyFieldDescs();
  TGeneratedSQL statement;
  std::string fields;
  for (const TQXFieldDesc* field : read)
    Append(fields, ", ",
           Name(*field) + " AS " + Dialect().QuotePlain("_" + std::to_string(field->FieldNo - 1)));
  const std::string condition = KeyCondition(statement, row, "");
  statement.SQL = "SELECT " + fields + " FROM " + UpdatingTable() + "\nWHERE\n  " + condition;
  return statement;
}

int TDASQLGenerator::ParamIndexFromName(std::string_view name) {
  int index = -1;
  if (name.size() < 2 || name.front() != '_' || !IsDigit(name[1])) return -1;
  const auto [end, error] = std::from_chars(name.data() + 1, name.data() + name.size(), index);
  return error == std::errc() && end == name.data() + name.size() ? index : -1;
}

TGeneratedSQL TDASQLGenerator::GenerateKeysSQL(std::span<const TRecord> rows) {
  if (rows.empty()) throw ESmartFetchError(daconsts::sNoDataToFetch);
  TGeneratedSQL statement = OwnStatement();
  std::string conditions;
  for (std::size_t i = 0; i < rows.size(); ++i)
    Append(conditions, " OR ",
           KeyCondition(statement, rows[i], "P_" + std::to_string(i) + "_", true));
  statement.SQL = AddWhereCondition(RemoveRowLimit(statement.SQL), conditions);
  return statement;
}

TGeneratedSQL TDASQLGenerator::GenerateKeyOnlySQL(const TFieldList& furtherFields) {
  TFieldList fields = GetRowKeys();
  if (fields.empty()) throw ESmartFetchError(daconsts::snokeyfields);
  for (TQXFieldDesc* field : furtherFields)
    if (std::ranges::find(fields, field) == fields.end()) fields.push_back(field);
  std::string list;
  for (const TQXFieldDesc* field : fields)
    Append(list, ", ", Name(*field, true) + " AS " + Dialect().QuotePlain(field->Name));
  TGeneratedSQL statement = OwnStatement();
  statement.SQL = SetSelectList(statement.SQL, list);
  return statement;
}

TGeneratedSQL TDASQLGenerator::GenerateCheckDeletedSQL() {
  TGeneratedSQL statement = GenerateKeyOnlySQL();
  std::string order;
  for (const TQXFieldDesc* field : GetRowKeys()) Append(order, ", ", Name(*field, true));
  statement.SQL = SetOrderByClause(RemoveRowLimit(statement.SQL), order);
  return statement;
}

// ---- Whole results and tables

TGeneratedSQL TDASQLGenerator::GenerateRecCountSQL() {
  TGeneratedSQL statement = OwnStatement();
  statement.SQL = "SELECT COUNT(*) FROM " + AsTable(statement.SQL);
  return statement;
}

TGeneratedSQL TDASQLGenerator::GenerateEmptyQuerySQL() {
  TGeneratedSQL statement = OwnStatement();
  // The condition of a SELECT empties neither an aggregate nor the other parts of a UNION.
  statement.SQL = IsPlainSelect(statement.SQL)
                      ? AddWhereCondition(statement.SQL, "1=0")
                      : "SELECT * FROM " + AsTable(statement.SQL) + " WHERE 1=0";
  return statement;
}

std::string TDASQLGenerator::GenerateTableSQL(std::string_view tableName,
                                              std::string_view orderList) const {
  const std::string sql = "SELECT * FROM " + Dialect().NormalizeName(tableName);
  return Trim(orderList).empty() ? sql : sql + "\nORDER BY " + std::string(Trim(orderList));
}

std::string TDASQLGenerator::GenerateEmptyTableSQL(std::string_view tableName) const {
  return "DELETE FROM " + Dialect().NormalizeName(tableName);
}

}  // namespace vornask
