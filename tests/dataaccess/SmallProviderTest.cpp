// A provider as small as one can be, over SQLite. Its driver says nothing of a result but the names
// of its columns.
#include <gtest/gtest.h>
#include <sqlite3.h>

#include <algorithm>
#include <functional>

#include "dataaccess/DASQLGenerator.h"
#include "dataaccess/FieldOrigins.h"
#include "dataaccess/QXConnection.h"
#include "dataaccess/QXLoader.h"
#include "dataaccess/QXMetaData.h"
#include "dataaccess/QXRecordSet.h"
#include "dataaccess/QXSmartFetch.h"
#include "dataaccess/QXTransaction.h"
#include "dataaccess/SQLInfo.h"
#include "foundation/Exceptions.h"
#include "typemap/ConverterManager.h"

namespace vornask {
namespace {

class TSmallMapRules : public TQXMapRules {
 public:
  const TConverterManager& GetConverterManager() const override {
    static const TConverterManager manager;
    return manager;
  }
};

// Holds the SQLite handle. Commands, transactions and metadata reach it through Database, Run and
// Check, and the factories hand out the matching small classes.
class TSmallConnection : public TQXConnection {
 public:
  ~TSmallConnection() override { TSmallConnection::Disconnect(); }

  std::unique_ptr<TQXCommand> CreateCommand() override;
  std::unique_ptr<TQXRecordSet> CreateRecordSet() override;
  std::unique_ptr<TQXMetaData> CreateMetaData() const override;

  // The database comes from prDatabase, so that property has to be set before the call. SQLite
  // normally hands back a handle even when opening fails, which lets Check read the message from
  // it.
  void Connect(std::string_view text) override {
    Check(sqlite3_open(GetProp(prDatabase).ToText().c_str(), &Database));
    connected_ = true;
    TQXConnection::Connect(text);
  }
  void Disconnect() override {
    connected_ = false;
    GetInternalTransaction().Reset();
    // sqlite3_close_v2 accepts statements not yet finalized and lets the handle go with the last
    // of them, so a command may be destroyed after its connection has closed.
    sqlite3_close_v2(std::exchange(Database, nullptr));
  }
  void Ping() override { Run("SELECT 1"); }
  bool CheckIsValid() override { return isValid_; }

  void Run(const std::string& sql) const {
    Check(sqlite3_exec(Database, sql.c_str(), nullptr, nullptr, nullptr));
  }
  void Check(int result) const {
    // Failures start at SQLITE_ERROR, 1, while SQLITE_ROW and SQLITE_DONE are 100 and 101 and
    // pass. The message belongs to the latest call on the handle, so a result has to be checked
    // before another call is made.
    if (result >= SQLITE_ERROR && result < SQLITE_ROW) throw Exception(sqlite3_errmsg(Database));
  }

  sqlite3* Database = nullptr;

 protected:
  std::unique_ptr<TQXTransaction> CreateTransaction() override;
  std::unique_ptr<TQXMapRules> CreateMapRules() override {
    return std::make_unique<TSmallMapRules>();
  }
  std::unique_ptr<TSQLInfo> CreateSQLInfo() override { return std::make_unique<TSQLInfo>(); }
};

class TSmallTransaction : public TQXTransaction {
 public:
  void StartTransaction() override {
    CheckInactive();
    Run("BEGIN");
    inTransaction_ = true;
  }
  void Commit() override { End("COMMIT"); }
  void Rollback() override { End("ROLLBACK"); }
  void Savepoint(std::string_view name) override { Run("SAVEPOINT " + std::string(name)); }
  // SQLite keeps the savepoint after ROLLBACK TO, so the same name can be rolled back to again.
  void RollbackToSavepoint(std::string_view name) override {
    Run("ROLLBACK TO " + std::string(name));
  }

 private:
  void Run(const std::string& sql) { static_cast<TSmallConnection*>(connections_[0])->Run(sql); }
  // Run throws when SQLite refuses, which skips the line that clears the flag. After a failed
  // COMMIT the transaction still counts as active, and Rollback can follow.
  void End(const char* sql) {
    CheckActive();
    Run(sql);
    inTransaction_ = false;
  }
};

// Owns one compiled SQLite statement; a non-null Statement is what prepared means here. Execute
// binds the parameters and runs the statement, but the rows of a query are left for
// TSmallRecordSet::InternalFetch to step through.
class TSmallCommand : public TQXCommand {
 public:
  ~TSmallCommand() override { sqlite3_finalize(Statement); }

  void Prepare() override {
    if (Statement) return;
    const std::string& sql = GetSQL();
    Connection().Check(
        sqlite3_prepare_v2(Connection().Database, sql.c_str(), -1, &Statement, nullptr));
    // Whatever returns columns is a cursor, so an INSERT with RETURNING counts as one too.
    commandType_ =
        sqlite3_column_count(Statement) > 0 ? TCommandType::ctCursor : TCommandType::ctStatement;
    TQXCommand::Prepare();
  }
  void Unprepare() override {
    sqlite3_finalize(std::exchange(Statement, nullptr));
    TQXCommand::Unprepare();
  }
  bool GetPrepared() const override { return Statement != nullptr; }
  void Execute() override {
    Prepare();
    // Offset 0 with 3 iterations takes the parameter items 0, 1 and 2. The first row that fails
    // throws, which leaves the rows before it written and the cursor state as it was.
    for (std::int32_t i = batchOffset_; i < batchOffset_ + batchIters_; ++i) {
      // SQLite refuses to bind to a statement that was stepped and not reset. The reset repeats
      // the error of the previous step, so its result is not checked.
      sqlite3_reset(Statement);
      for (int p = 0; p < GetParams().Count(); ++p) Bind(p + 1, GetParams()[p].GetItemValue(i));
      // A query is not stepped here, since its first row would then be missing from the fetch.
      if (commandType_ != TCommandType::ctCursor) Connection().Check(sqlite3_step(Statement));
    }
    SetCursorState(TCursorState::csExecuted);
  }
  void Close() override { sqlite3_reset(Statement); }
  TCursorState GetCursorState() const override { return state_; }
  void SetCursorState(TCursorState state) override { state_ = state; }

  TSmallConnection& Connection() const { return static_cast<TSmallConnection&>(*GetConnection()); }
  sqlite3_stmt* Statement = nullptr;

 protected:
  std::unique_ptr<TSQLInfo> CreateSQLInfo() const override { return std::make_unique<TSQLInfo>(); }
  // Execute stops at the failing row and keeps the earlier ones, so undoing a whole batch takes a
  // transaction, or a savepoint inside one already open.
  bool UseBatchTransaction() const override { return true; }
  bool UseBatchSavepoint() const override { return true; }

 private:
  // Texts are bound with SQLITE_TRANSIENT, which makes SQLite take a copy, because the result of
  // ToText may be gone after the call. Other values that are not null go through ToInt64.
  void Bind(int index, const TVariant& value) {
    if (value.IsEmptyOrNull())
      sqlite3_bind_null(Statement, index);
    else if (value.Is<std::string>())
      sqlite3_bind_text(Statement, index, value.ToText().c_str(), -1, SQLITE_TRANSIENT);
    else
      sqlite3_bind_int64(Statement, index, value.ToInt64());
  }

  TCursorState state_ = TCursorState::csInactive;
};

// Numbers are dkInt64, and everything else is a text.
class TSmallRecordSet final : public TQXRecordSet {
 public:
  TSmallRecordSet()
      : TQXRecordSet(std::make_unique<TSmallCommand>(), std::make_unique<TSmallMapRules>()) {
    KeyFieldNamesHook = [](const TQXTableInfo&) { return "id"; };
  }
  ~TSmallRecordSet() override { Close(); }

 protected:
  void CreateFieldDescs() override {
    Command().Prepare();
    for (int i = 0; i < sqlite3_column_count(Command().Statement); ++i) {
      TFieldDesc& field = GetFields().Add(CreateFieldDesc());
      field.Name = field.ActualName = sqlite3_column_name(Command().Statement, i);
      // An expression such as count(*) has no declared type and gives null, which makes it
      // dkInt64.
      const char* type = sqlite3_column_decltype(Command().Statement, i);
      field.DataType = type && std::string_view(type) == "TEXT" ? dkHeapString : dkInt64;
    }
    // The record set may serve another statement later, so the old tables go first. FillFieldsInfo
    // is given the SQL text and the fields, which is why it comes after the loop.
    GetTablesInfo().Clear();
    FillFieldsInfo(Command().GetSQLInfo(), Command().GetSQL(), GetTablesInfo(), GetFields());
  }
  // Returns how many rows it got. With 60 rows and blocks of 25 the calls return 25, 25 and 10. A
  // result that ends exactly with a block shows its end on the next call, which returns 0.
  std::int32_t InternalFetch(TFetchBlock& block) override {
    sqlite3_stmt* row = Command().Statement;
    for (std::int32_t i = 0; i < block.Count(); ++i) {
      const int result = sqlite3_step(row);
      Command().Connection().Check(result);
      if (result != SQLITE_ROW) {
        // Stepping on after the last row would run the query from the start again, so the end is
        // recorded in the cursor state.
        Command().SetCursorState(TCursorState::csFetched);
        return i;
      }
      TRecord record = block[i];
      for (const auto& field : GetFields()) {
        const int column = field->FieldNo - 1;
        // A NULL writes nothing, so the record has to arrive with its fields null.
        if (sqlite3_column_type(row, column) == SQLITE_NULL) continue;
        if (field->DataType == dkInt64)
          record.Set<std::int64_t>(*field, sqlite3_column_int64(row, column));
        else
          record.SetText(*field, reinterpret_cast<const char*>(sqlite3_column_text(row, column)));
      }
    }
    return block.Count();
  }

 private:
  TSmallCommand& Command() { return static_cast<TSmallCommand&>(GetCommand()); }
};

std::unique_ptr<TQXCommand> TSmallConnection::CreateCommand() {
  return std::make_unique<TSmallCommand>();
}
std::unique_ptr<TQXRecordSet> TSmallConnection::CreateRecordSet() {
  return std::make_unique<TSmallRecordSet>();
}
std::unique_ptr<TQXTransaction> TSmallConnection::CreateTransaction() {
  return std::make_unique<TSmallTransaction>();
}

class TSmallMetaData : public TQXMetaData {
 public:
  explicit TSmallMetaData(const TSmallConnection& connection) : connection_(connection) {}

  std::unique_ptr<TMemData> GetMetaData(std::string_view kind,
                                        const TStrValueStringList& restrictions) const override {
    const TMetaDataKind* known = FindStandardMetaDataKind(kind);
    if (!known || known->Name != "Tables") return TQXMetaData::GetMetaData(kind, restrictions);
    constexpr std::string_view kTypes[] = {"table", "view"};
    // There is one flag for each entry of kTypes, in the same order. TellsItsTables expects an
    // empty restriction to admit both types.
    const auto types = ParseTypes(restrictions.GetValue("TABLE_TYPE"), kTypes);
    auto result = CreateResult(known->Columns);
    const auto addTable = [&](const char* name, std::string_view type) {
      const TVariant values[] = {TVariant::Null(), TVariant::Null(), name, type};
      // The comparison serves as an index: view gives 1, its place in kTypes, and table gives 0.
      if (types[type == kTypes[1]]) AppendRow(*result, values);
    };
    sqlite3_stmt* rows = nullptr;
    connection_.Check(sqlite3_prepare_v2(connection_.Database,
                                         "SELECT name, type FROM sqlite_master ORDER BY 1", -1,
                                         &rows, nullptr));
    while (sqlite3_step(rows) == SQLITE_ROW)
      addTable(reinterpret_cast<const char*>(sqlite3_column_text(rows, 0)),
               reinterpret_cast<const char*>(sqlite3_column_text(rows, 1)));
    sqlite3_finalize(rows);
    result->SetToBegin();
    return result;
  }

 protected:
  std::vector<TMetaDataKind> GetKinds() const override {
    return {*FindStandardMetaDataKind("Tables")};
  }

 private:
  const TSmallConnection& connection_;
};

std::unique_ptr<TQXMetaData> TSmallConnection::CreateMetaData() const {
  return std::make_unique<TSmallMetaData>(*this);
}

class SmallProvider : public testing::Test {
 protected:
  SmallProvider() {
    connection_.SetProp(prDatabase, ":memory:");
    connection_.Connect({});
    connection_.ExecuteSQL("CREATE TABLE people (id INTEGER PRIMARY KEY, name TEXT, town INTEGER)");
    connection_.ExecuteSQL("CREATE TABLE towns (id INTEGER PRIMARY KEY, name TEXT)");
    connection_.ExecuteSQL("INSERT INTO towns VALUES (1, 'Ulm'), (2, 'Bonn')");
    TQXLoader loader(connection_);
    loader.TableName = "people";
    loader.Columns = {{"id", dkInt64}, {"name", dkString}, {"town", dkInt64}};
    loader.Prepare();
    for (int row = 1; row <= 60; ++row) {
      // Columns count from 0 and rows from 1. Even rows get town 1 and odd rows town 2, 30 people
      // each.
      loader.PutColumnData(0, row, row);
      loader.PutColumnData(1, row, "name " + std::to_string(row));
      loader.PutColumnData(2, row, 1 + row % 2);
    }
    loader.FlushRows();
  }

  std::unique_ptr<TQXRecordSet> Open(std::string_view sql) {
    auto records = connection_.GetSQLRecordSet();
    records->SetSQL(sql);
    records->Open();
    return records;
  }
  // The first value of a query.
  std::string Ask(std::string_view sql) {
    const auto records = connection_.OpenSQL(sql);
    if (!records) return "none";
    records->GetNextRecord();
    return records->GetField(records->Field(0), records->CurrentRecord()).ToText();
  }

  TSmallConnection connection_;
};

// A dash stands for a field without a table, expected where the text leaves doubt: an unqualified
// name over two tables, a table joined to itself, two stars. One star can be settled by counting:
// p.name, t.*, p.id gives four columns, so two are left for t.*.
TEST_F(SmallProvider, FindsWhereItsColumnsComeFrom) {
  struct {
    std::string_view SQL, Origins;
  } const cases[] = {
      {"SELECT * FROM people", "people.id people.name people.town "},
      {"SELECT name AS n, id + 1, id FROM people", "people.name - people.id "},
      {"SELECT p.name, t.*, p.id i FROM people p, towns t",
       "people.name towns.id towns.name people.id "},
      {"SELECT town, t.name FROM people p JOIN towns t USING (id)", "- towns.name "},
      {"SELECT a.id, b.id FROM people a JOIN people b ON a.id = b.town", "- - "},
      {"SELECT t.id, * FROM towns t, people", "towns.id - - - - - "},
      {"SELECT p.*, t.* FROM people p, towns t", "- - - - - "},
      {"SELECT id FROM people UNION SELECT id FROM towns", "- "},
      {"SELECT *, p.id FROM (SELECT 1 AS x), people p", "- - - - people.id "},
      {"SELECT * FROM towns JOIN towns t ON t.id = 2", "- - - - "},
      {"WITH people AS (SELECT * FROM towns) SELECT id FROM people", "- "},
  };
  for (const auto& test : cases) {
    const auto records = Open(test.SQL);
    std::string origins;
    for (int i = 0; i < records->GetFields().Count(); ++i) {
      const TQXFieldDesc& field = records->Field(i);
      origins += field.TableInfo ? field.TableInfo->TableName + "." + field.ActualName + " " : "- ";
    }
    EXPECT_EQ(origins, test.Origins) << test.SQL;
  }
}

TEST_F(SmallProvider, WritesChangedRowsBack) {
  const auto records =
      Open("SELECT p.id, p.name, t.name AS town FROM people p JOIN towns t ON t.id = p.town");
  records->SetProp(prReadOnlyOtherTables, true);
  records->ApplyReadOnlyOtherTables();
  EXPECT_TRUE(records->FieldByName("town").ReadOnly);
  records->SetCachedUpdates(true);
  // CommitUpdates leads here for each changed record. A delete needs the old values to find its
  // row, an update the new ones too, and urApplied reports the record as written.
  records->ApplyRecordHook = [&](TRecordChange& change) {
    TDASQLGenerator generator(*records);
    const auto command = connection_.GetSQLCommand();
    (change.Kind == ukDelete
         ? generator.GenerateDeleteSQL(change.OldValues)
         : generator.GenerateUpdateSQL(change.OldValues, change.NewValues, true))
        .GiveTo(*command);
    command->Execute();
    change.Action = urApplied;
  };
  records->SetRecordNo(7);
  TRecordBuffer row = records->GetRecord();
  records->PutField(records->FieldByName("name"), row.Record(), "it's new");
  records->UpdateRecord(std::move(row));
  records->SetRecordNo(8);
  records->DeleteRecord();
  records->CommitUpdates();
  EXPECT_EQ(Ask("SELECT name FROM people WHERE id = 7"), "it's new");
  EXPECT_EQ(Ask("SELECT id FROM people WHERE id = 8"), "none");
  EXPECT_EQ(Ask("SELECT count(*) FROM people"), "59");
}

TEST_F(SmallProvider, RunsABatchWholeOrNotAtAll) {
  const auto command = connection_.GetSQLCommand();
  command->SetSQL("INSERT INTO towns VALUES (:id, 'x')");
  TParamDesc& id = command->GetParams()[0];
  id.SetArraySize(3);
  // The ids are 4, 3 and 2, so two rows go in before the third hits Bonn's key.
  for (int i = 0; i < 3; ++i) id.SetItemValue(i, 4 - i);  // 2 is there
  EXPECT_THROW(command->ExecuteBatch(3, 0), Exception);
  EXPECT_EQ(Ask("SELECT count(*) FROM towns"), "2");
  // Inside an open transaction the failed batch may undo no more than itself. The shorter batch
  // then adds 4 and 3, and two towns become four.
  connection_.GetInternalTransaction().StartTransaction();
  EXPECT_THROW(command->ExecuteBatch(3, 0), Exception);
  command->ExecuteBatch(2, 0);
  connection_.GetInternalTransaction().Commit();
  EXPECT_EQ(Ask("SELECT count(*) FROM towns"), "4");
}

TEST_F(SmallProvider, LendsARecordSetAgainForAnotherStatement) {
  auto records = connection_.GetSQLRecordSet();
  records->SetSQL("SELECT id, name FROM people");
  records->Prepare();
  records->Open();
  // It goes back open and prepared, with two fields. If Ask is lent it, statement, fields and rows
  // all have to be those of the new query.
  connection_.ReleaseSQLRecordSet(std::move(records));
  EXPECT_EQ(Ask("SELECT name FROM towns WHERE id = 2"), "Bonn");
}

TEST_F(SmallProvider, TellsItsTables) {
  connection_.ExecuteSQL("CREATE VIEW names AS SELECT name FROM people");
  const auto metaData = connection_.CreateMetaData();
  const auto ask = [&](std::string_view kind, std::string_view type, const char* column) {
    TStrValueStringList restrictions;
    restrictions.Add("TABLE_TYPE", std::string(type));
    const auto result = metaData->GetMetaData(kind, restrictions);
    std::string names;
    for (result->GetNextRecord(); !result->GetEOF(); result->GetNextRecord())
      names += result->CurrentRecord().GetText(result->FieldByName(column));
    return names;
  };
  EXPECT_EQ(ask(" tables", "", "TABLE_NAME"), "namespeopletowns");
  EXPECT_EQ(ask("Tables", "View, index", "TABLE_NAME"), "names");
  EXPECT_EQ(ask("", "", "METADATA_NAME"), "Tables");
  EXPECT_EQ(ask("Restrictions", "", "RESTRICTION_NAME"),
            "TABLE_CATALOGTABLE_SCHEMATABLE_NAMETABLE_TYPE");
  EXPECT_THROW(ask("Columns", "", ""), Exception);
}

TEST_F(SmallProvider, ReadsALargeResultByItsKeys) {
  const auto create = [&] {
    auto records = connection_.CreateRecordSet();
    records->SetConnection(&connection_);
    return records;
  };
  auto statement = create();
  statement->SetSQL("SELECT * FROM people WHERE town = 1 ORDER BY id DESC");
  TQXSmartFetch records(std::move(statement), create());
  int blocks = 0;
  records.AfterKeyDataFetchHook = [&] { ++blocks; };
  // With an empty text the keys come from the statement itself, otherwise from the query given.
  // The second opening stays open for the reads below.
  for (const char* keys : {"", "SELECT id FROM people WHERE town = 1 ORDER BY id DESC"}) {
    records.KeyValuesSQLHook = [keys] { return keys; };
    records.Open();
    EXPECT_EQ(records.GetRecordCount(), 30) << keys;
    if (!*keys) records.Close();
  }
  // The even ids run down from 60, so record 2 is id 58. After two openings and two reads blocks
  // is still 1: opening fetches no rows, and record 3 shares the block.
  records.SetRecordNo(2);
  const auto row = records.ReadRecord();
  ASSERT_TRUE(row);
  EXPECT_EQ(records.GetField(records.FieldByName("name"), *row), TVariant("name 58"));
  records.SetRecordNo(3);
  records.ReadRecord();
  EXPECT_EQ(blocks, 1);
  // SQLite refuses to drop a table while a query on the same connection is half read, so the reads
  // may not leave one behind. Record 30 lies outside the fetched block and needs the table that is
  // gone; the hook counts the failed fetch too.
  connection_.ExecuteSQL("DROP TABLE people");
  records.SetRecordNo(30);
  EXPECT_THROW(records.ReadRecord(), Exception);
  EXPECT_EQ(blocks, 2);
}

}  // namespace
}  // namespace vornask
