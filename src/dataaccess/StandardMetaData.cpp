// What databases can be asked about their schema.
#include <algorithm>

#include "dataaccess/QXMetaData.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

using TColumn = TMetaDataColumn;

constexpr TColumn Text(std::string_view name, std::uint16_t length = 100) {
  return {name, dkString, length};
}
constexpr TColumn Integer(std::string_view name) { return {name, dkInt32}; }

constexpr TColumn kCatalog = Text("TABLE_CATALOG"), kSchema = Text("TABLE_SCHEMA"),
                  kTable = Text("TABLE_NAME"), kColumn = Text("COLUMN_NAME"),
                  kColumnPosition = Integer("COLUMN_POSITION");

constexpr TColumn kTables[] = {kCatalog, kSchema, kTable, Text("TABLE_TYPE", 50)};
constexpr TColumn kColumns[] = {kCatalog,
                                kSchema,
                                kTable,
                                kColumn,
                                Integer("POSITION"),
                                Text("DATA_TYPE", 50),
                                Integer("DATA_LENGTH"),
                                Integer("DATA_PRECISION"),
                                Integer("DATA_SCALE"),
                                Integer("NULLABLE"),
                                {"DEFAULT_VALUE", dkMemo}};
constexpr TColumn kProcedures[] = {Text("PROCEDURE_CATALOG"), Text("PROCEDURE_SCHEMA"),
                                   Text("PROCEDURE_NAME"), Text("PROCEDURE_TYPE", 50)};
constexpr TColumn kProcedureParameters[] = {Text("PROCEDURE_CATALOG"), Text("PROCEDURE_SCHEMA"),
                                            Text("PROCEDURE_NAME"),    Text("PARAMETER_NAME"),
                                            Integer("POSITION"),       Text("DIRECTION", 10),
                                            Text("DATA_TYPE", 50),     Integer("DATA_LENGTH"),
                                            Integer("DATA_PRECISION"), Integer("DATA_SCALE")};
constexpr TColumn kIndexes[] = {
    kCatalog,           kSchema,          kTable, Text("INDEX_CATALOG"), Text("INDEX_SCHEMA"),
    Text("INDEX_NAME"), Integer("UNIQUE")};
constexpr TColumn kIndexColumns[] = {
    kCatalog,           kSchema, kTable,          Text("INDEX_CATALOG"), Text("INDEX_SCHEMA"),
    Text("INDEX_NAME"), kColumn, kColumnPosition, Text("SORT_ORDER", 4)};
constexpr TColumn kConstraints[] = {kCatalog,
                                    kSchema,
                                    kTable,
                                    Text("CONSTRAINT_NAME"),
                                    Text("CONSTRAINT_TYPE"),
                                    Text("INDEX_CATALOG"),
                                    Text("INDEX_SCHEMA"),
                                    Text("INDEX_NAME")};
constexpr TColumn kConstraintColumns[] = {kCatalog, kSchema,        kTable, Text("CONSTRAINT_NAME"),
                                          kColumn,  kColumnPosition};
constexpr TColumn kDatabases[] = {Text("DATABASE_NAME")};

using TName = std::string_view;
constexpr TName kOfTables[] = {"TABLE_CATALOG", "TABLE_SCHEMA", "TABLE_NAME", "TABLE_TYPE"};
constexpr TName kOfColumns[] = {"TABLE_CATALOG", "TABLE_SCHEMA", "TABLE_NAME", "COLUMN_NAME"};
constexpr TName kOfProcedures[] = {"PROCEDURE_CATALOG", "PROCEDURE_SCHEMA", "PROCEDURE_NAME",
                                   "PROCEDURE_TYPE"};
constexpr TName kOfProcedureParameters[] = {"PROCEDURE_CATALOG", "PROCEDURE_SCHEMA",
                                            "PROCEDURE_NAME", "PARAMETER_NAME"};
constexpr TName kOfIndexes[] = {"TABLE_CATALOG", "TABLE_SCHEMA", "TABLE_NAME", "INDEX_NAME"};
constexpr TName kOfConstraints[] = {"TABLE_CATALOG", "TABLE_SCHEMA", "TABLE_NAME",
                                    "CONSTRAINT_NAME", "CONSTRAINT_TYPE"};
constexpr TName kOfConstraintColumns[] = {"TABLE_CATALOG", "TABLE_SCHEMA", "TABLE_NAME",
                                          "CONSTRAINT_NAME", "COLUMN_NAME"};

constexpr TMetaDataKind kKinds[] = {
    {"Columns", kOfColumns, kColumns},
    {"ConstraintColumns", kOfConstraintColumns, kConstraintColumns},
    {"Constraints", kOfConstraints, kConstraints},
    {"Databases", {}, kDatabases},
    {"IndexColumns", kOfIndexes, kIndexColumns},
    {"Indexes", kOfIndexes, kIndexes},
    {"ProcedureParameters", kOfProcedureParameters, kProcedureParameters},
    {"Procedures", kOfProcedures, kProcedures},
    {"Tables", kOfTables, kTables},
};

}  // namespace

const TMetaDataKind* FindStandardMetaDataKind(std::string_view name) {
  const auto* kind = std::ranges::find_if(
      kKinds, [&](const TMetaDataKind& known) { return SameTextAscii(known.Name, Trim(name)); });
  return kind == std::end(kKinds) ? nullptr : kind;
}

std::vector<bool> TQXMetaData::ParseTypes(std::string_view text,
                                          std::span<const std::string_view> names) {
  std::vector<bool> isListed(names.size(), Trim(text).empty());
  while (!text.empty()) {
    const std::string_view type = Trim(TakePart(text, ','));
    for (std::size_t i = 0; i < names.size(); ++i)
      if (SameTextAscii(names[i], type)) isListed[i] = true;
  }
  return isListed;
}

}  // namespace vornask
