// The schema collections of a small database.

#include <cstring>

#include "EngineTest.h"

namespace {

class SchemaTest : public EngineTest {
 protected:
  void SetUp() override {
    EngineTest::SetUp();
    Run("CREATE TABLE land (code CHAR(2) PRIMARY KEY, name VARCHAR(40) NOT NULL UNIQUE)");
    Run("CREATE TABLE city (land CHAR(2) REFERENCES land, name TEXT, area DECIMAL(9, 2) DEFAULT "
        "1.5,"
        " PRIMARY KEY (name, land))");
    Run("CREATE VIEW big AS SELECT name FROM city");
  }

  // The collection's rows, with the columns' names first.
  std::string Schema(std::string_view collection, const std::vector<std::u16string>& names = {}) {
    const std::u16string name = Wide(collection);
    const std::string restrictions = Pack(names);
    Handle table = nullptr;
    EXPECT_EQ(Engine().GetConnectionSchema3(
                  connection_, TEXT(name),
                  reinterpret_cast<const std::uint8_t*>(restrictions.data()), &table),
              0)
        << Error(connection_);
    return TableText(table);
  }

  std::string TableText(Handle table) {
    Handle columns = nullptr, reader = nullptr;
    std::int32_t count = 0;
    std::string text;
    Keep(table, Engine().ReleaseDataTable);
    EXPECT_EQ(Engine().GetDataTableColumns(table, &columns), 0);
    EXPECT_EQ(Engine().GetColumnsCount(columns, &count), 0);
    for (std::int32_t i = 0; i < count; ++i) {
      Handle column = nullptr, name = nullptr;
      EXPECT_EQ(Engine().GetColumnByIndex(columns, i, &column), 0);
      EXPECT_EQ(Engine().GetColumnName(column, &name), 0);
      text += (i ? "|" : "") + Text(name);
      EXPECT_EQ(Engine().ReleaseColumn(column), 0);
    }
    EXPECT_EQ(Engine().ReleaseColumnCollection(columns), 0);
    EXPECT_EQ(Engine().CreateDataTableReader(table, &reader), 0);
    return text + '\n' + Rows(Keep(reader, Engine().ReleaseDataReader));
  }

  // The number of the texts, then the length and the units of each.
  static std::string Pack(const std::vector<std::u16string>& texts) {
    std::string buffer;
    const auto append = [&](const void* data, std::size_t size) {
      buffer.append(static_cast<const char*>(data), size);
    };
    const auto count = static_cast<std::int32_t>(texts.size());
    append(&count, sizeof count);
    for (const std::u16string& text : texts) {
      const auto length = static_cast<std::int32_t>(text.size());
      append(&length, sizeof length);
      append(text.data(), text.size() * sizeof(char16_t));
    }
    return buffer;
  }
};

TEST_F(SchemaTest, TablesAndColumns) {
  EXPECT_EQ(Schema("Tables"),
            "CATALOG_NAME|SCHEMA_NAME|TABLE_NAME|TABLE_TYPE\n"
            "main|NULL|big|VIEW\nmain|NULL|city|TABLE\nmain|NULL|land|TABLE");
  EXPECT_EQ(Schema("tables", {u"CITY"}),
            "CATALOG_NAME|SCHEMA_NAME|TABLE_NAME|TABLE_TYPE\nmain|NULL|city|TABLE");
  const std::string columns =
      "TABLE_CATALOG|TABLE_SCHEMA|TABLE_NAME|COLUMN_NAME|ORDINAL_POSITION|DATA_TYPE|"
      "CHARACTER_MAXIMUM_LENGTH|NUMERIC_PRECISION|NUMERIC_SCALE|IS_NULLABLE|COLUMN_DEFAULT\n";
  EXPECT_EQ(Schema("Columns", {u"city"}), columns +
                                              "main|NULL|city|land|1|CHAR|2|NULL|NULL|NO|NULL\n"
                                              "main|NULL|city|name|2|TEXT|NULL|NULL|NULL|NO|NULL\n"
                                              "main|NULL|city|area|3|DECIMAL|NULL|9|2|YES|1.5");
  EXPECT_EQ(Schema("Columns", {u"", u"code"}),
            columns + "main|NULL|land|code|1|CHAR|2|NULL|NULL|NO|NULL");
}

TEST_F(SchemaTest, KeysAndTheirColumns) {
  const std::string keys =
      "TABLE_CATALOG|TABLE_SCHEMA|TABLE_NAME|CONSTRAINT_NAME|CONSTRAINT_TYPE\n";
  const std::string columns =
      "TABLE_CATALOG|TABLE_SCHEMA|TABLE_NAME|CONSTRAINT_CATALOG|CONSTRAINT_SCHEMA|CONSTRAINT_NAME|"
      "CONSTRAINT_TYPE|COLUMN_NAME|ORDINAL_POSITION\n";
  EXPECT_EQ(Schema("PrimaryKeys"), keys +
                                       "main|NULL|city|PK_city|PRIMARY KEY\n"
                                       "main|NULL|land|PK_land|PRIMARY KEY");
  EXPECT_EQ(Schema("PrimaryKeyColumns", {u"city"}),
            columns +
                "main|NULL|city|main|NULL|PK_city|PRIMARY KEY|name|1\n"
                "main|NULL|city|main|NULL|PK_city|PRIMARY KEY|land|2");
  EXPECT_EQ(Schema("UniqueKeys"), keys + "main|NULL|land|sqlite_autoindex_land_2|UNIQUE");
  EXPECT_EQ(Schema("UniqueKeyColumns", {u"land", u"sqlite_autoindex_land_2"}),
            columns + "main|NULL|land|main|NULL|sqlite_autoindex_land_2|UNIQUE|name|1");
  EXPECT_EQ(Schema("ForeignKeys"), keys + "main|NULL|city|FK_city_0|FOREIGN KEY");
  EXPECT_EQ(Schema("ForeignKeyColumns"),
            columns + "main|NULL|city|main|NULL|FK_city_0|FOREIGN KEY|land|1");
}

TEST_F(SchemaTest, TheListOfCollectionsAndFilters) {
  Handle table = nullptr;
  ASSERT_EQ(Engine().GetConnectionSchema(connection_, &table), 0);
  const std::u16string name = u"COLLECTIONNAME", pattern = u"unique%", unknown = u"Indexes";
  ASSERT_EQ(Engine().ApplyDataTableFilter(table, TEXT(name), TEXT(pattern)), 0);
  EXPECT_EQ(TableText(table),
            "CollectionName|NumberOfRestrictions\nUniqueKeys|2\nUniqueKeyColumns|2");
  EXPECT_EQ(Engine().ApplyDataTableFilter(table, TEXT(unknown), TEXT(pattern)), kFailure);
  EXPECT_EQ(Engine().GetConnectionSchema2(connection_, TEXT(unknown), &table), kFailure);
  EXPECT_EQ(Error(connection_), "There is no schema collection 'Indexes'.");

  const std::u16string tables = u"Tables";
  std::string tooMany = Pack({u"city", u"name"});
  const std::int32_t negative = -1;
  std::string malformed = Pack({u"city"});
  std::memcpy(&malformed[4], &negative, sizeof negative);
  for (const std::string& restrictions : {tooMany, malformed})
    EXPECT_EQ(Engine().GetConnectionSchema3(
                  connection_, TEXT(tables),
                  reinterpret_cast<const std::uint8_t*>(restrictions.data()), &table),
              kFailure);
}

}  // namespace
