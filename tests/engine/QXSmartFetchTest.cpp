// A result that is read by its keys, beside the same result read whole.
#include "Provider.h"
#include "dataaccess/QXSmartFetch.h"

namespace vornask {
namespace {

class QXSmartFetch : public ProviderTest {
 protected:
  void SetUp() override {
    ProviderTest::SetUp();
    connection->ExecuteSQL(
        "CREATE TABLE t (id INT, \"part \"\"1\" TEXT String(9), name TEXT String(40), note TEXT, "
        "amount TEXT Decimal(9,2), PRIMARY KEY (id, \"part \"\"1\"))");
    connection->ExecuteSQL(
        "WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100) INSERT INTO t "
        "SELECT i / 2, 'p' || (i % 2), iif(i % 7, 'row ' || i, NULL), 'note ' || i, i * 0.25 FROM "
        "n");
    connection->ExecuteSQL("CREATE TABLE u (id INTEGER PRIMARY KEY, what TEXT String(9))");
    connection->ExecuteSQL("INSERT INTO u VALUES (3, 'nail'), (8, 'bolt'), (20, 'nut')");
  }

  std::unique_ptr<TQXSmartFetch> Fetch(std::string_view sql, const TVariant& parameter = {}) {
    return std::make_unique<TQXSmartFetch>(Statement(sql, parameter), Statement("", {}));
  }
  std::unique_ptr<TQXRecordSet> Statement(std::string_view sql, const TVariant& parameter) {
    auto records = connection->CreateRecordSet();
    records->SetConnection(connection.get());
    records->SetSQL(sql);
    for (const auto& param : records->GetCommand().GetParams()) {
      param->SetDataType(dkInt32);
      param->SetValue(parameter);
    }
    return records;
  }

  static TRow ReadRow(TQXSmartFetch& records) {
    const std::optional<TRecord> record = records.ReadRecord();
    TRow row;
    for (const auto& field : records.GetFields())
      if (record) row.push_back(Text(records.GetField(*field, *record)));
    return row;
  }
  static std::vector<TRow> Walk(TQXSmartFetch& records) {
    std::vector<TRow> rows;
    records.SetToBegin();
    for (records.GetNextRecord(); !records.GetEOF(); records.GetNextRecord())
      if (TRow row = ReadRow(records); !row.empty()) rows.push_back(std::move(row));
    return rows;
  }
};

TEST_F(QXSmartFetch, GivesTheRowsOfAPlainFetch) {
  const char* const statements[] = {
      "SELECT * FROM t ORDER BY name DESC, id",
      "SELECT name AS \"id;\", t.* FROM t WHERE id > 5 OR id = 1 ORDER BY amount LIMIT 60 OFFSET 7",
      "SELECT x.*, (SELECT count(*) FROM t y WHERE y.id = x.id) AS n FROM t x;",
      "WITH w AS (SELECT 1 AS one) SELECT * FROM t, w ORDER BY id DESC, note -- all",
      "SELECT u.id, what, t.* FROM t JOIN u ON u.id = t.id ORDER BY what",
      "SELECT * FROM t WHERE id < 0",
  };
  for (const char* sql : statements)
    for (const bool liveBlock : {true, false}) {
      const auto records = Fetch(sql);
      records->LiveBlock = liveBlock;
      records->Open();
      const std::vector<TRow> rows = Query(sql);
      EXPECT_EQ(records->GetRecordCount(), std::ssize(rows)) << sql;
      EXPECT_EQ(Walk(*records), rows) << sql;
      EXPECT_EQ(Walk(*records), rows) << sql;
    }
}

TEST_F(QXSmartFetch, KeepsTheParametersOfItsStatement) {
  const auto records = Fetch("SELECT * FROM t WHERE id > ? AND id < 50 ORDER BY id LIMIT 30", 20);
  records->Open();
  EXPECT_EQ(Walk(*records), Query("SELECT * FROM t WHERE id > 20 ORDER BY id LIMIT 30"));
}

TEST_F(QXSmartFetch, ReadsOnlyTheBlockThatIsAskedFor) {
  const auto records = Fetch("SELECT * FROM t ORDER BY id, \"part \"\"1\"");
  records->PrefetchedFields = {"name", "ID"};
  records->BlockRows = 10;
  records->Open();
  connection->ExecuteSQL("UPDATE t SET note = 'changed'");
  records->SetRecordNo(50);
  const TFieldDesc& note = records->FieldByName("note");
  const TFieldDesc& name = records->FieldByName("name");
  EXPECT_EQ(Text(records->GetField(name, records->KeyRecord())), "row 50");
  EXPECT_TRUE(records->KeyRecord().IsNull(note));
  EXPECT_EQ(Text(records->GetField(note, *records->ReadRecord())), "changed");
  connection->ExecuteSQL("UPDATE t SET note = 'again'");
  records->SetRecordNo(59);
  EXPECT_EQ(Text(records->GetField(note, *records->ReadRecord())), "changed");
  records->SetRecordNo(60);
  EXPECT_EQ(Text(records->GetField(note, *records->ReadRecord())), "again");
  records->SetRecordNo(59);
  EXPECT_TRUE(records->KeyRecord().IsNull(note));
  EXPECT_EQ(Text(records->GetField(note, *records->ReadRecord())), "again");
}

TEST_F(QXSmartFetch, DeletedRowsDisappear) {
  const char* const sql = "SELECT * FROM t ORDER BY id, \"part \"\"1\"";
  const auto records = Fetch(sql);
  records->Open();
  connection->ExecuteSQL("DELETE FROM t WHERE id IN (0, 12, 13, 30, 50)");
  records->SetRecordNo(records->GetRecordCount());
  EXPECT_EQ(records->ReadRecord(), std::nullopt);
  EXPECT_EQ(records->GetRecordCount(), 99);
  EXPECT_EQ(Walk(*records), Query(sql));
  EXPECT_EQ(records->GetRecordCount(), 92);
}

TEST_F(QXSmartFetch, RefusesKeysThatDontTellRowsApart) {
  const auto records = Fetch("SELECT u.id, what, name FROM u JOIN t ON u.id = t.id");
  records->BlockRows = 1;
  records->Open();
  records->GetNextRecord();
  EXPECT_EQ(Failure<ESmartFetchError>([&] { records->ReadRecord(); }), "Key fields not found");
}

TEST_F(QXSmartFetch, NeedsKeysAndTheNamesOfOrderedColumns) {
  const auto failure = [&](const char* sql) {
    return Failure<Exception>([&] { Fetch(sql)->Open(); });
  };
  EXPECT_EQ(failure("SELECT count(*) FROM t"), "Key fields not found");
  EXPECT_EQ(failure("SELECT 1"), "Key fields not found");
  EXPECT_EQ(failure("SELECT * FROM t ORDER BY 1"), "ORDER BY must name its columns");
  EXPECT_EQ(failure("DELETE FROM t"), "SQL statement doesn't return rows");
}

}  // namespace
}  // namespace vornask
