// Writes the SQL that changes the rows of a record set in the database, reads them again, counts or
// finds them. It knows the statement of the record set and its described columns, and executes
// nothing. Every name stands in quotes and every value is a parameter, whatever a database calls
// its columns.
//
// A row is told by the key fields of the updating table. Where the result has none, it is told by
// all fields but large objects, and equal rows are changed together: whoever executes such a
// statement compares the number of affected rows.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/ParamDesc.h"
#include "dataaccess/QXRecordSet.h"
#include "foundation/Exceptions.h"

namespace vornask {

class TSQLInfo;

// A statement whose rows can't be read by their keys.
class ESmartFetchError : public Exception {
 public:
  using Exception::Exception;
};

struct TGeneratedSQL {
  std::string SQL;                 // empty when there is nothing to do
  std::vector<TParamDesc> Params;  // by name; not all of them need be in the text

  // Gives the command the text and its parameters' values.
  void GiveTo(TQXCommand& command) const;
};

class TDASQLGenerator {
 public:
  // The record set outlives the generator and keeps its statement as long.
  explicit TDASQLGenerator(TQXRecordSet& recordSet);

  // Changes in the updating table, with all its fields or only those that have a value (INSERT) or
  // another value than before (UPDATE, which may then be empty).
  TGeneratedSQL GenerateInsertSQL(TRecord row, bool changedFieldsOnly);
  TGeneratedSQL GenerateUpdateSQL(TRecord oldRow, TRecord newRow, bool changedFieldsOnly);
  TGeneratedSQL GenerateDeleteSQL(TRecord oldRow);

  // The data fields of a row as the database has them now, in their order; column "_4" is the field
  // with index 4 (ParamIndexFromName). With one of the options prRefreshAllTables and
  // prRefreshAllKeys it is the record set's own statement, for the row that has the same keys in
  // all tables.
  TGeneratedSQL GenerateRefreshSQL(TRecord row);
  static int ParamIndexFromName(std::string_view name);  // -1 for any other name

  // The fields that tell a row of the record set's own statement: the keys of all its tables, or
  // those of option prKeyFields. None when the updating table has no key.
  TQXRecordSet::TFieldList GetRowKeys();
  // That statement, cut down to the rows that have the same keys as these.
  TGeneratedSQL GenerateKeysSQL(std::span<const TRecord> rows);

  // That statement with the key fields alone, or with further fields. ESmartFetchError "Key fields
  // not found" without any. What is no longer among the ordered keys of GenerateCheckDeletedSQL was
  // deleted.
  TGeneratedSQL GenerateKeyOnlySQL(const TQXRecordSet::TFieldList& furtherFields = {});
  TGeneratedSQL GenerateCheckDeletedSQL();

  TGeneratedSQL GenerateRecCountSQL();    // one row with the number of rows
  TGeneratedSQL GenerateEmptyQuerySQL();  // the same columns, without rows

  // Of a table that is named as in a statement. The list is SQL and may be empty.
  std::string GenerateTableSQL(std::string_view tableName, std::string_view orderList) const;
  std::string GenerateEmptyTableSQL(std::string_view tableName) const;  // deletes all rows

 private:
  using TFieldList = TQXRecordSet::TFieldList;

  const TSQLInfo& Dialect() const { return recordSet_.GetCommand().GetSQLInfo(); }
  std::string UpdatingTable();
  TFieldList DataFields();
  TFieldList KeysOrData(TFieldList keys);
  // With its table, for a condition in the record set's own statement.
  std::string Name(const TQXFieldDesc& field, bool withTable = false);

  TGeneratedSQL OwnStatement() const;
  std::string AddParam(TGeneratedSQL& statement, const TQXFieldDesc& field, TRecord row,
                       std::string_view prefix) const;
  std::string KeyCondition(TGeneratedSQL& statement, TRecord row, std::string_view prefix,
                           bool ofOwnStatement = false);

  TQXRecordSet& recordSet_;
  TQXTablesInfo tables_;  // that the text of the statement names
};

}  // namespace vornask
