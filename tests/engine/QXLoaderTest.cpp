// Rows loaded into tables of a real database.
#include "Provider.h"
#include "dataaccess/QXLoader.h"
#include "engine/bridge/AdoNetErrors.h"

namespace vornask {
namespace {

class QXLoader : public ProviderTest {
 protected:
  void SetUp() override {
    ProviderTest::SetUp();
    connection->ExecuteSQL(
        "CREATE TABLE \"my table\" (id INTEGER PRIMARY KEY, \"a?b\"\" :c\" TEXT String(20), "
        "data BLOB Binary(99))");
  }
  std::vector<TRow> Loaded() { return Query("SELECT * FROM \"my table\" ORDER BY id"); }
  static std::string Fault(const std::function<void()>& action) {
    return Failure<Exception>(action);
  }
};

TEST_F(QXLoader, CopiesAResultIntoATable) {
  const auto source = Open(
      "WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 60) "
      "SELECT id, \"a?b\"\" :c\", data FROM \"my table\" UNION ALL "
      "SELECT i, 'row ' || i, iif(i % 2, zeroblob(i), NULL) FROM n");
  TQXLoader loader(*connection);
  loader.TableName = "my table";
  for (const auto& field : source->GetFields()) loader.Columns.emplace_back(*field);
  loader.Prepare();
  connection->GetInternalTransaction().StartTransaction();
  const std::vector<TRow> rows = ReadAll(*source);
  source->SetToBegin();
  for (source->GetNextRecord(); !source->GetEOF(); source->GetNextRecord())
    for (int i = 0; i < 3; ++i)
      loader.PutColumnData(i, source->GetRecordNo(),
                           source->CurrentRecord().GetValue(source->Field(i)));
  EXPECT_EQ(loader.GetLoadedRows(), 59);
  loader.FlushRows();
  loader.FlushRows();
  connection->GetInternalTransaction().Commit();
  EXPECT_EQ(loader.GetLoadedRows(), 60);
  EXPECT_EQ(Loaded(), rows);
}

TEST_F(QXLoader, ARowStartsEmptyOrAsTheOneBefore) {
  for (const bool nullAfterRow : {true, false}) {
    TQXLoader loader(*connection);
    loader.TableName = "\"my table\"";
    loader.Columns = {{"id", dkInt32}, {"a?b\" :c", dkString}};
    loader.NullAfterRow = nullAfterRow;
    loader.Prepare();
    loader.PutColumnData(loader.ColumnByName("A?B\" :C"), 1, "x");
    loader.PutColumnData(0, 1, 1);
    loader.PutColumnData(0, 2, 2);
    loader.FlushRows();
    EXPECT_EQ(Loaded(),
              (std::vector<TRow>{{"1", "x", "NULL"}, {"2", nullAfterRow ? "NULL" : "x", "NULL"}}));
    connection->ExecuteSQL("DELETE FROM \"my table\"");
  }
}

TEST_F(QXLoader, TakesRowsInTheirOrder) {
  TQXLoader loader(*connection);
  loader.Columns = {{"id", dkInt32}};
  EXPECT_EQ(Fault([&] { loader.Prepare(); }), "TableName must be defined");
  loader.TableName = "my table";
  EXPECT_EQ(Fault([&] { loader.PutColumnData(0, 1, 1); }),
            "The PutColumnData method must be called from the OnPutData event only");
  loader.Prepare();
  const auto put = [&](int column, int row) {
    return Fault([&] { loader.PutColumnData(column, row, row); });
  };
  EXPECT_EQ(put(0, 0), "Invalid row number");
  EXPECT_EQ(put(0, 2), "Invalid row number");
  EXPECT_EQ(put(0, 1), "");
  EXPECT_EQ(put(0, 3), "Invalid row number");
  EXPECT_EQ(put(0, 2), "");
  EXPECT_EQ(put(0, 1), "Invalid row number");
  loader.FlushRows();
  EXPECT_EQ(put(0, 2), "Invalid row number");
  EXPECT_EQ(put(1, 3), "Invalid column number");
  EXPECT_EQ(put(-1, 3), "Invalid column number");
  EXPECT_EQ(Fault([&] { loader.ColumnByName("x"); }), "Invalid column name");
}

TEST_F(QXLoader, ARefusedRowCanBeMended) {
  TQXLoader loader(*connection);
  loader.TableName = "my table";
  loader.Columns = {{"id", dkInt32}};
  loader.Prepare();
  loader.PutColumnData(0, 1, 1);
  loader.PutColumnData(0, 2, 1);
  EXPECT_THROW(loader.PutColumnData(0, 3, 3), EAdoNetError);
  EXPECT_EQ(loader.GetLoadedRows(), 1);
  loader.PutColumnData(0, 2, 2);
  loader.PutColumnData(0, 3, 3);
  loader.FlushRows();
  EXPECT_EQ(Loaded().size(), 3u);
}

}  // namespace
}  // namespace vornask
