// Generated statements, run on a database whose names try to break out of them.
#include "Provider.h"
#include "dataaccess/DASQLGenerator.h"
#include "dataaccess/SQLInfo.h"

namespace vornask {
namespace {

// Holds the helpers that carry a generated statement to the connection of ProviderTest and bring
// back what the database made of it. The tests judge statements by their effect, not by their
// text, so the generator may word them differently without breaking a test.
class DASQLGenerator : public ProviderTest {
 protected:
  // Returns the affected rows as the command reports them, which tells the caller how many rows
  // the condition of the statement matched.
  std::int32_t Run(const TGeneratedSQL& statement) {
    const auto command = connection->CreateCommand();
    command->SetConnection(connection.get());
    statement.GiveTo(*command);
    command->Execute();
    return command->GetProp(prRowsAffected).ToInt32();
  }
  // For generated statements that return rows. GiveTo fills the record set's own command, so the
  // connection has to be set and the statement given before Open.
  std::vector<TRow> Rows(const TGeneratedSQL& statement) {
    const auto records = connection->CreateRecordSet();
    records->SetConnection(connection.get());
    statement.GiveTo(records->GetCommand());
    records->Open();
    return ReadAll(*records);
  }

  // Changes the first row of the result and has the database follow; the number of changed rows.
  std::int32_t Update(TQXRecordSet& records, const std::function<void(TRecord)>& change) {
    // The current record supplies the old values and the buffer the new ones. The generator needs
    // both: the old to find the row, the new to tell which columns changed.
    records.SetRecordNo(1);
    const TRecordBuffer changed = records.GetRecord();
    change(changed.Record());
    const TGeneratedSQL statement =
        TDASQLGenerator(records).GenerateUpdateSQL(records.CurrentRecord(), changed.Record(), true);
    // A change that alters nothing gives an empty statement, which is counted as zero rows and not
    // sent to the database.
    return statement.SQL.empty() ? 0 : Run(statement);
  }
  // Goes through PutFieldAsVariant, so that the text is stored in whatever form the data type of
  // the field asks for.
  static void SetText(TQXRecordSet& records, TRecord record, const char* field,
                      std::string_view text) {
    records.PutFieldAsVariant(records.FieldByName(field), record, text);
  }
};

// Each table name is combined with all the column names, and every kind of generated statement is
// run on the table. A name that escaped its quotes would cause a syntax error, a wrong value or a
// loss in victim, which is checked at the end.
TEST_F(DASQLGenerator, NoNameReachesBeyondItsQuotes) {
  connection->ExecuteSQL("CREATE TABLE victim (id INT)");
  connection->ExecuteSQL("INSERT INTO victim VALUES (1)");
  // Some names differ by little, such as plain and the same word in quotes, or two words with a
  // space and with an underscore. They are separate columns, and each must keep its own value.
  const char* const names[] = {
      "plain",      "order",        "two words",   "a.b",
      "semi;colon", "größe",        "x\" = 1; --", "\"plain\"",
      "q\"uote",    "it's :here ?", "Old_plain",   "1; DELETE FROM victim; --",
      "two_words",  "/* comment ",  "F2",
  };
  for (const std::string table :
       {"t", "my \"table\"", "ta.ble", "select", "t; DROP TABLE victim"}) {
    SCOPED_TRACE(table);
    const TSQLInfo& dialect = connection->GetSQLInfo();
    std::string columns = "\"the id\" INTEGER PRIMARY KEY";
    for (const char* name : names) columns += ", " + dialect.QuotePlain(name) + " TEXT String(20)";
    const std::string quoted = dialect.QuotePlain(table);
    connection->ExecuteSQL("CREATE TABLE " + quoted + " (" + columns + ")");
    const std::string select = "SELECT * FROM " + quoted + " ORDER BY 1";

    // The table has just been created, so this result has no rows. It is opened for its fields,
    // from which the new record and the generator take their layout.
    const auto empty = Open(select);
    const int count = empty->GetFields().Count();
    TRow expected = {"7"};
    const TRecordBuffer row = empty->NewRecord();
    // The key is 7 and the other columns get "value 1" to "value 15", all different, so a value
    // that lands in the wrong column shows up in the comparison.
    row.Record().Set<std::int64_t>(empty->Field(0), 7);
    for (int i = 1; i < count; ++i) {
      expected.push_back("value " + std::to_string(i));
      empty->PutFieldAsVariant(empty->Field(i), row.Record(), expected.back());
    }
    TDASQLGenerator generator(*empty);
    EXPECT_EQ(Run(generator.GenerateInsertSQL(row.Record(), true)), 1);
    EXPECT_EQ(Query(select), std::vector<TRow>{expected});
    EXPECT_EQ(Rows(generator.GenerateRefreshSQL(row.Record())), std::vector<TRow>{expected});
    const TRecord rows[] = {row.Record()};
    EXPECT_EQ(Rows(generator.GenerateKeysSQL(rows)), std::vector<TRow>{expected});
    // Only the key column comes back here, while the refresh and the keys statement before it
    // return the whole row.
    EXPECT_EQ(Rows(generator.GenerateCheckDeletedSQL()), std::vector<TRow>{{"7"}});

    // Opened anew because the earlier result was read before the insert and has no row to change.
    const auto records = Open(select);
    const auto changeAll = [&](TRecord record) {
      // Starts at 1 to leave the key alone. The expected row is changed together with the record:
      // "value 1" becomes "new value 1" in both.
      for (int i = 1; i < count; ++i) {
        std::string& value = expected[static_cast<std::size_t>(i)];
        value = "new " + value;
        records->PutFieldAsVariant(records->Field(i), record, value);
      }
    };
    EXPECT_EQ(Update(*records, changeAll), 1);
    EXPECT_EQ(Query(select), std::vector<TRow>{expected});
    // The row buffer still holds the values from before the update. The delete finds its row all
    // the same, because the key is still 7.
    EXPECT_EQ(Run(generator.GenerateDeleteSQL(row.Record())), 1);
    EXPECT_EQ(Query(select), std::vector<TRow>{});
  }
  // Checked after all the table names, since any of them or of the column names could have reached
  // this table.
  EXPECT_EQ(Query("SELECT * FROM victim"), std::vector<TRow>{{"1"}});
}

// The key has two columns, and the rows share values of a, so a condition on one key column alone
// would touch too many rows. SQLite lets a column of such a key be NULL, which the last part of
// the test relies on.
TEST_F(DASQLGenerator, ChangesOneRowByItsKeys) {
  connection->ExecuteSQL(
      "CREATE TABLE t (a INT, b TEXT String(9), amount TEXT Decimal(9,2), note TEXT, "
      "code BLOB Binary(16), PRIMARY KEY (a, b))");
  connection->ExecuteSQL(
      "INSERT INTO t VALUES (1, 'x', '1.5', 'n', X'00112233445566778899AABBCCDDEEFF'),"
      " (1, 'y', '1.5', 'n', NULL), (2, NULL, '1.5', 'n', NULL), (2, 'z', '1.5', 'n', NULL)");
  // SQLite sorts NULL below other values, so with b descending the row without b comes last.
  const std::string select = "SELECT * FROM t ORDER BY a, b DESC";
  const auto records = Open("SELECT * FROM t WHERE a = 1");
  EXPECT_EQ(Update(*records, [](TRecord) {}), 0);
  // Changes b, which is part of the key. The condition must therefore use the old value x, while
  // the new value goes into the assignment. The amount becomes NULL, and the code column is left
  // out of the change and must keep its bytes.
  const auto change = [&](TRecord record) {
    SetText(*records, record, "b", "new");
    SetText(*records, record, "note", "long");
    record.SetNull(records->FieldByName("amount"));
  };
  EXPECT_EQ(Update(*records, change), 1);
  const std::string bytes = "00112233445566778899AABBCCDDEEFF";
  const std::vector<TRow> rows = {{"1", "y", "1.5", "n", "NULL"},
                                  {"1", "new", "NULL", "long", bytes},
                                  {"2", "z", "1.5", "n", "NULL"},
                                  {"2", "NULL", "1.5", "n", "NULL"}};
  EXPECT_EQ(Query(select), rows);

  // Comparing with = NULL matches no row in SQL, so an empty key column needs a test for NULL of
  // its own. One deleted row shows that the condition has it.
  const auto withNull = Open("SELECT * FROM t WHERE b IS NULL");
  withNull->SetRecordNo(1);
  EXPECT_EQ(Run(TDASQLGenerator(*withNull).GenerateDeleteSQL(withNull->CurrentRecord())), 1);
  EXPECT_EQ(Query(select), (std::vector<TRow>{rows[0], rows[1], rows[2]}));
}

// With no key to go by, the values of the row have to identify it. The first two rows are equal,
// NULL included, so one delete removes both, and the row with x stays because b is compared too.
TEST_F(DASQLGenerator, WithoutAKeyEqualRowsGoTogether) {
  connection->ExecuteSQL("CREATE TABLE t (a INT, b TEXT String(9))");
  connection->ExecuteSQL("INSERT INTO t VALUES (1, NULL), (1, NULL), (1, 'x')");
  const auto records = Open("SELECT * FROM t");
  records->SetRecordNo(1);
  EXPECT_EQ(Run(TDASQLGenerator(*records).GenerateDeleteSQL(records->CurrentRecord())), 2);
}

// With true, fields that were not given are left out of the statement and the default 5 applies.
// With false they are written as NULL, which replaces the default. The id is numbered by SQLite in
// both cases, as an INTEGER PRIMARY KEY that gets no value or NULL takes the next number.
TEST_F(DASQLGenerator, AnInsertLeavesWhatWasNotGivenToTheDatabase) {
  connection->ExecuteSQL("CREATE TABLE t (id INTEGER PRIMARY KEY, a INT DEFAULT 5)");
  const auto records = Open("SELECT * FROM t");
  const TRecordBuffer row = records->NewRecord();
  TDASQLGenerator generator(*records);
  Run(generator.GenerateInsertSQL(row.Record(), true));
  Run(generator.GenerateInsertSQL(row.Record(), false));
  EXPECT_EQ(Query("SELECT * FROM t"), (std::vector<TRow>{{"1", "5"}, {"2", "NULL"}}));
}

// The statement has aliases, a parameter, an order and a limit, all of which the generator has to
// cope with when it derives others from it. Changes go to the table that prUpdatingTable names by
// its alias, here the lines.
TEST_F(DASQLGenerator, KnowsTheTablesOfAJoin) {
  connection->ExecuteSQL("CREATE TABLE orders (id INT PRIMARY KEY, name TEXT String(9))");
  connection->ExecuteSQL(
      "CREATE TABLE lines (id INT PRIMARY KEY, orderId INT, what TEXT String(9))");
  connection->ExecuteSQL("INSERT INTO orders VALUES (1, 'one'), (2, 'two')");
  connection->ExecuteSQL("INSERT INTO lines VALUES (1, 2, 'nail'), (2, 2, 'nut'), (3, 1, 'oil')");
  const auto records = connection->CreateRecordSet();
  records->SetConnection(connection.get());
  records->SetSQL(
      "SELECT o.id, name, l.id AS line, what FROM orders o JOIN lines l ON l.orderId = o.id "
      "WHERE o.id > :id ORDER BY line LIMIT 2 OFFSET 1");
  records->GetCommand().GetParams()[0].SetDataType(dkInt32);
  records->GetCommand().GetParams()[0].SetValue(0);
  records->SetProp(prUpdatingTable, "l");
  records->Open();
  ASSERT_EQ(ReadAll(*records),
            (std::vector<TRow>{{"2", "two", "2", "nut"}, {"1", "one", "3", "oil"}}));
  EXPECT_EQ(Update(*records,
                   [&](TRecord record) {
                     // The name comes from orders, so the update leaves it out. The rows read
                     // afterwards still say "two", while "nail" and "nut" belong to the updated
                     // table and "nut" becomes "bolt".
                     SetText(*records, record, "name", "not of this table");
                     SetText(*records, record, "what", "bolt");
                   }),
            1);
  records->SetRecordNo(1);
  TDASQLGenerator generator(*records);
  const TRecord row = records->CurrentRecord();
  const std::vector<TRow> fresh = {{"2", "two", "2", "bolt"}};
  // The refresh reads the fields of the updated table only, here the key and what. The keys
  // statement returns every column of the query, and with prRefreshAllTables the refresh does so
  // too.
  EXPECT_EQ(Rows(generator.GenerateRefreshSQL(row)), (std::vector<TRow>{{"2", "bolt"}}));
  EXPECT_EQ(Rows(generator.GenerateKeysSQL(std::span(&row, 1))), fresh);
  records->SetProp(prRefreshAllTables, true);
  EXPECT_EQ(Rows(generator.GenerateRefreshSQL(row)), fresh);
  // The count respects the limit of the statement: 2, although three lines match.
  EXPECT_EQ(Rows(generator.GenerateRecCountSQL()), (std::vector<TRow>{{"2"}}));
  EXPECT_EQ(Rows(generator.GenerateEmptyQuerySQL()), std::vector<TRow>());
  // The limit is not applied here, so all three lines appear. Each row holds the keys of both
  // tables, the line first and then its order.
  EXPECT_EQ(Rows(generator.GenerateCheckDeletedSQL()),
            (std::vector<TRow>{{"1", "2"}, {"2", "2"}, {"3", "1"}}));
  records->SetProp(prRefreshAllTables, false);
  // With every field read-only there is nothing left to refresh, and the statement falls back to
  // selecting the key, so that it still has a column.
  for (const auto& field : records->GetFields()) field->ReadOnly = true;
  EXPECT_EQ(Rows(generator.GenerateRefreshSQL(row)), std::vector<TRow>{{"2"}}) << "the key";
}

// A table joined with itself, a view and an aggregate offer no key that would identify a row. Each
// generator call must then throw before anything is sent to the database.
TEST_F(DASQLGenerator, RefusesWhatItCanNotTellApart) {
  connection->ExecuteSQL("CREATE TABLE t (id INT PRIMARY KEY, parent INT)");
  connection->ExecuteSQL("CREATE VIEW v AS SELECT * FROM t");
  // The row is its own parent, so the join returns a row as well and there is a current record in
  // all three cases.
  connection->ExecuteSQL("INSERT INTO t VALUES (1, 1)");
  for (const char* sql : {"SELECT * FROM t a JOIN t b ON a.id = b.parent", "SELECT * FROM v",
                          "SELECT count(*) FROM t"}) {
    const auto records = Open(sql);
    records->SetRecordNo(1);
    const TRecord row = records->CurrentRecord();
    TDASQLGenerator generator(*records);
    const auto fails = [&](auto action) { return Failure<Exception>(action); };
    const char* const message = "Key fields not found";
    EXPECT_EQ(fails([&] { generator.GenerateInsertSQL(row, false); }), message) << sql;
    EXPECT_EQ(fails([&] { generator.GenerateUpdateSQL(row, row, true); }), message) << sql;
    EXPECT_EQ(fails([&] { generator.GenerateDeleteSQL(row); }), message) << sql;
    EXPECT_EQ(fails([&] { generator.GenerateKeyOnlySQL(); }), message) << sql;
  }
}

// A valid name is an underscore followed by decimal digits only. Anything else gives -1, including
// a number too large for 32 bits.
TEST_F(DASQLGenerator, ReadsTheFieldFromTheNameOfARefreshedColumn) {
  EXPECT_EQ(TDASQLGenerator::ParamIndexFromName("_12"), 12);
  for (const char* name : {"_x", "12", "_", "_-1", "_1x", "_99999999999"})
    EXPECT_EQ(TDASQLGenerator::ParamIndexFromName(name), -1) << name;
}

TEST_F(DASQLGenerator, ReadsAndEmptiesATable) {
  connection->ExecuteSQL("CREATE TABLE \"a b\" (n INT)");
  connection->ExecuteSQL("INSERT INTO \"a b\" VALUES (1), (3), (2)");
  // This record set gets neither a connection nor a statement, as these two methods work from the
  // table name they are given.
  const auto records = connection->CreateRecordSet();
  const TDASQLGenerator generator(*records);
  EXPECT_EQ(Query(generator.GenerateTableSQL("a b", "n DESC")),
            (std::vector<TRow>{{"3"}, {"2"}, {"1"}}));
  connection->ExecuteSQL(generator.GenerateEmptyTableSQL("a b"));
  // A blank order is accepted like no order at all.
  EXPECT_EQ(Query(generator.GenerateTableSQL("a b", " ")), std::vector<TRow>());
}

// The tables are never created, so the refusal can only come from the text of the statement.
// RETURNING makes these statements yield rows, yet running them again, even for an empty result,
// would change data. A blank text has a message of its own.
TEST_F(DASQLGenerator, RepeatsNoStatementThatChangesData) {
  const auto records = connection->CreateRecordSet();
  records->SetConnection(connection.get());
  for (const char* sql :
       {"DELETE FROM t RETURNING id", "INSERT INTO t SELECT * FROM u RETURNING id",
        "WITH c AS (SELECT 1) UPDATE t SET id = 2 RETURNING id"}) {
    records->SetSQL(sql);
    TDASQLGenerator generator(*records);
    EXPECT_EQ(Failure<Exception>([&] { generator.GenerateEmptyQuerySQL(); }),
              "Only SELECT statement is allowed")
        << sql;
  }
  records->SetSQL(" ");
  EXPECT_EQ(Failure<Exception>([&] { TDASQLGenerator(*records).GenerateRecCountSQL(); }),
            "No SQL statement provided");
}

TEST_F(DASQLGenerator, EncryptedFieldsReachTheDatabaseEncrypted) {
  // Adds 1 to each byte on the way in and takes it off on the way out, so IBM in the database
  // reads as HAL, and GNU is stored as HOV.
  struct TRotator : TQXEncryptor {
    static void Rotate(TBytes& value, int by) {
      for (auto& byte : value)  // zeros are halves of UTF-16 characters
        if (byte != 0) byte = static_cast<std::uint8_t>(byte + by);
    }
    void Encrypt(TBytes& value) override { Rotate(value, 1); }
    bool Decrypt(TBytes& value) override {
      Rotate(value, -1);
      return true;
    }
  };
  connection->ExecuteSQL("CREATE TABLE t (id INT PRIMARY KEY, name TEXT String(9), memo TEXT)");
  connection->ExecuteSQL("INSERT INTO t VALUES (1, 'IBM', 'IBM')");
  const auto rotator = std::make_shared<TRotator>();
  const auto records = connection->CreateRecordSet();
  records->SetConnection(connection.get());
  records->SetSQL("SELECT * FROM t");
  records->Encryptor = rotator;
  records->SetProp(prEncryptedFields, "name;memo");
  records->Open();
  const auto change = [&](const char* from, const char* to) {
    return Update(*records, [&](TRecord record) {
      // The field must already show the decrypted text before it is changed. This runs inside the
      // update, so the old value is checked on the very record that is altered.
      EXPECT_EQ(record.GetValue(records->FieldByName("name")).ToText(), from);
      SetText(*records, record, "name", to);
      SetText(*records, record, "memo", to);
    });
  };
  EXPECT_EQ(change("HAL", "GNU"), 1);
  EXPECT_EQ(Query("SELECT * FROM t"), (std::vector<TRow>{{"1", "HOV", "HOV"}}));
  // Without the encryptor the same fields show what is really stored.
  records->Encryptor = nullptr;
  records->Reopen();
  EXPECT_EQ(ReadAll(*records), (std::vector<TRow>{{"1", "HOV", "HOV"}}));

  // Now the fields are described while no encryptor is set, and it is only assigned afterwards.
  // Open has to take it into account all the same, or GNU would not be read from HOV.
  records->Close();
  records->Prepare();  // which describes the fields
  records->Encryptor = rotator;
  records->Open();
  EXPECT_EQ(change("GNU", "HAL"), 1);
  EXPECT_EQ(Query("SELECT * FROM t"), (std::vector<TRow>{{"1", "IBM", "IBM"}}));
  records->Close();
  records->Encryptor = nullptr;
  records->Open();
  EXPECT_EQ(ReadAll(*records), (std::vector<TRow>{{"1", "IBM", "IBM"}}));
}

// An aggregate such as count(*) gives a row even when no rows go in, so a false condition inside
// the statement would not be enough. The columns must survive, as callers open such a result to
// learn its fields.
TEST_F(DASQLGenerator, AnEmptyResultHasNoRowsWhateverItsStatement) {
  for (const char* sql : {"SELECT 1 AS a", "SELECT count(*) AS a FROM sqlite_master",
                          "SELECT 1 AS a UNION SELECT 2", "SELECT 1 AS a EXCEPT SELECT 2; -- end",
                          "WITH c AS (SELECT 1 AS a) SELECT max(a) AS a FROM c",
                          "SELECT 1 AS a WHERE 1 IN (SELECT 1)"}) {
    const auto records = connection->CreateRecordSet();
    records->SetConnection(connection.get());
    records->SetSQL(TDASQLGenerator(*Open(sql)).GenerateEmptyQuerySQL().SQL);
    records->Open();
    EXPECT_EQ(records->GetRecordCount(), 0) << sql;
    EXPECT_EQ(records->GetFields().Count(), 1) << sql;
    EXPECT_NE(records->FindField("a"), nullptr) << sql;
  }
}

// Each text gives two rows. A trailing semicolon or comment must not cut off what the generator
// puts behind the statement: after "-- two" the rest of the line would be lost.
TEST_F(DASQLGenerator, CountsTheRowsOfAnyText) {
  for (const char* sql : {"SELECT 1 UNION SELECT 2", "SELECT 1 UNION SELECT 2;",
                          "SELECT 1 UNION SELECT 2 -- two", "SELECT 1 UNION SELECT 2 /* ; */ ; --"})
    EXPECT_EQ(Rows(TDASQLGenerator(*Open(sql)).GenerateRecCountSQL()), (std::vector<TRow>{{"2"}}))
        << sql;
}

}  // namespace
}  // namespace vornask
