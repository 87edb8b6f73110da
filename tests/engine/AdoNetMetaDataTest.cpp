// The schema of a database as metadata, beside what SQLite itself says of it.
#include "Provider.h"
#include "dataaccess/QXMetaData.h"

namespace vornask {
namespace {

class AdoNetMetaData : public ProviderTest {
 protected:
  void SetUp() override {
    ProviderTest::SetUp();
    for (const char* sql : {
             "CREATE TABLE customer (id INTEGER PRIMARY KEY, name NVARCHAR(40) NOT NULL UNIQUE)",
             "CREATE TABLE \"order lines\" (orderId INT, line INT, customerId INT REFERENCES "
             "customer (id), price DECIMAL(9,2) DEFAULT 1.5, what NVARCHAR(20) DEFAULT 'nail', "
             "PRIMARY KEY (orderId, line), UNIQUE (what, price))",
             "CREATE VIEW names AS SELECT name FROM customer",
         })
      connection->ExecuteSQL(sql);
  }

  // Names of columns, or everything, of a kind; restrictions are lines of "name=value".
  std::vector<TRow> Ask(const char* kind, const std::vector<std::string>& restrictions = {}) {
    TStrValueStringList list;
    list.AddStrings(restrictions);
    const auto result = connection->CreateMetaData()->GetMetaData(kind, list);
    EXPECT_TRUE(result->GetBOF());
    return ReadAll(*result);
  }
  // The columns with these names.
  std::vector<TRow> Ask(const char* kind, const std::vector<std::string>& restrictions,
                        const std::vector<int>& columns) {
    std::vector<TRow> rows;
    for (const TRow& row : Ask(kind, restrictions)) {
      rows.emplace_back();
      for (const int column : columns) rows.back().push_back(row[static_cast<std::size_t>(column)]);
    }
    return rows;
  }
};

TEST_F(AdoNetMetaData, TellsWhatCanBeAsked) {
  const std::vector<TRow> kinds = {{"MetaDataKinds"}, {"Restrictions"}, {"Tables"},
                                   {"Columns"},       {"Constraints"},  {"ConstraintColumns"}};
  EXPECT_EQ(Ask(""), kinds);
  EXPECT_EQ(Ask(" metadatakinds "), kinds);
  EXPECT_EQ(Ask("Restrictions").size(), 1u + 1u + 2u + 3u + 3u);
  EXPECT_EQ(Ask("Restrictions", {"METADATA_NAME= Columns "}),
            (std::vector<TRow>{{"columns", "TABLE_NAME"}, {"columns", "COLUMN_NAME"}}));
  for (const char* kind : {"Procedures", "ProcedureParameters", "Users", "x"})
    EXPECT_EQ(Failure<Exception>([&] { Ask(kind); }), "Unsupported metadata kind");
}

TEST_F(AdoNetMetaData, ListsTables) {
  EXPECT_EQ(Ask(" Tables "), Query("SELECT 'main', '', name, iif(type = 'view', 2, 1) "
                                   "FROM sqlite_master WHERE type <> 'index' ORDER BY name"));
  EXPECT_EQ(Ask("tables", {"TABLE_NAME=names"}), (std::vector<TRow>{{"main", "", "names", "2"}}));
  EXPECT_EQ(Ask("tables", {"TABLE_NAME=' OR 1=1 --"}), std::vector<TRow>());
}

TEST_F(AdoNetMetaData, ListsColumns) {
  EXPECT_EQ(Ask("Columns", {}, {2, 3, 4, 9}),
            Query("SELECT t.name, c.name, cid + 1, iif(\"notnull\" OR pk, 0, 1) FROM sqlite_master "
                  "t, pragma_table_info(t.name) c WHERE t.type <> 'index' ORDER BY 1, 3"));
  EXPECT_EQ(Ask("Columns", {"TABLE_NAME=order lines", "COLUMN_NAME=price"}),
            (std::vector<TRow>{{"main", "", "order lines", "price", "4", "DECIMAL", "NULL", "9",
                                "2", "1", "1.5"}}));
  EXPECT_EQ(Ask("Columns", {"COLUMN_NAME=what"}, {5, 6, 7, 10}),
            (std::vector<TRow>{{"NVARCHAR", "20", "NULL", "'nail'"}}));
}

TEST_F(AdoNetMetaData, ListsKeysAsConstraints) {
  const TRow primary = {"order lines", "PRIMARY KEY"}, unique = {"order lines", "UNIQUE"},
             foreign = {"order lines", "FOREIGN KEY"};
  const std::string table = "TABLE_NAME=order lines";
  EXPECT_EQ(Ask("Constraints", {table}, {2, 4}), (std::vector<TRow>{primary, unique, foreign}));
  EXPECT_EQ(Ask("Constraints", {table, "CONSTRAINT_TYPE=foreign key, PRIMARY KEY"}, {2, 4}),
            (std::vector<TRow>{primary, foreign}));
  EXPECT_EQ(Ask("ConstraintColumns", {table, "CONSTRAINT_TYPE=UNIQUE"}, {4, 5}),
            Query("SELECT i.name, seqno + 1 FROM pragma_index_list('order lines') l, "
                  "pragma_index_info(l.name) i WHERE origin = 'u'"));
  EXPECT_EQ(Ask("ConstraintColumns", {table, "CONSTRAINT_TYPE=FOREIGN KEY"}, {4, 5}),
            Query("SELECT \"from\", seq + 1 FROM pragma_foreign_key_list('order lines')"));
}

TEST_F(AdoNetMetaData, ListsKeysAsIndexes) {
  EXPECT_EQ(Ask("Indexes", {"TABLE_NAME=order lines"}, {2, 3, 6}),
            (std::vector<TRow>{{"order lines", "NULL", "1"}, {"order lines", "NULL", "1"}}));
  EXPECT_EQ(Ask("IndexColumns", {"TABLE_NAME=order lines", "UNIQUE=1"}, {6, 7, 8}),
            (std::vector<TRow>{{"orderId", "1", "NULL"}, {"line", "2", "NULL"}}));
  EXPECT_EQ(Ask("IndexColumns", {"TABLE_NAME=order lines"}), std::vector<TRow>());
  connection->ExecuteSQL("CREATE TABLE t (a INT UNIQUE)");
  EXPECT_EQ(Ask("IndexColumns", {"TABLE_NAME=t", "UNIQUE=1"}, {6}), (std::vector<TRow>{{"a"}}));
}

TEST_F(AdoNetMetaData, NeedsAConnection) {
  connection->Disconnect();
  EXPECT_EQ(Failure<Exception>([&] { Ask("Tables"); }), "Connection is not connected");
}

}  // namespace
}  // namespace vornask
