/*
 * Checks a record set from opening to closing against rows held in memory. Opening executes a fake
 * command, which rewinds the rows; the fields are then described from a list of columns, and
 * blocks of rows are copied in as the tests move forward. On top of that come sorting, clones,
 * rules that map columns to other types, key fields, change marks and encrypted fields. Options
 * and rules are mostly set before opening, since the field descriptions are built then.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "FakeProvider.h"
#include "dataaccess/QXRecordSet.h"
#include "typemap/ConverterManager.h"

namespace vornask {
namespace {

constexpr std::uint16_t kInteger = 3012, kText = 3017, kDecimal = 3008;

// Rule sets of the connection and of the record set are separate objects, but they share this one
// manager, so both know the same database types and converters.
class TMapRulesOfTest : public TQXMapRules {
 public:
  const TConverterManager& GetConverterManager() const override {
    static const TManager manager;
    return manager;
  }

 private:
  struct TManager : TConverterManager {
    TManager() {
      static constexpr TDBTypeInfo kTypes[] = {{kInteger, "Int32", false, false},
                                               {kText, "String", true, false},
                                               {kDecimal, "Decimal", true, true}};
      DBTypeInfos().Add(kTypes);
      // A decimal column that a rule maps to dkBCD is fetched as dkFmtBCD and converted when its
      // value is read.
      AddFetchConverter({kDecimal, {}, dkBCD, dkFmtBCD});
    }
  };
};

class TConnectionOfTest : public TFakeConnection {
 public:
  using TFakeConnection::TFakeConnection;

 protected:
  // Gives the connection rules that know the types of this test, so that rules added to it can
  // apply to the record set's columns.
  std::unique_ptr<TQXMapRules> CreateMapRules() override {
    return std::make_unique<TMapRulesOfTest>();
  }
};

struct TColumn {
  std::string Name;
  std::uint16_t DBType;
  TDataType DataType;
  // Zero stands for a column described without a length, not for an empty one.
  std::uint16_t Length = 0;
  std::uint16_t Scale = 0;
};

// Serves rows from memory.
class TRowsRecordSet : public TQXRecordSet {
 public:
  explicit TRowsRecordSet(TLog& log)
      : TQXRecordSet(std::make_unique<TFakeCommand>(log), std::make_unique<TMapRulesOfTest>()) {
    // Each execution rewinds to the first row, which is what makes Reopen deliver everything
    // again. The cast holds because the constructor has just passed in a command of that type.
    static_cast<TFakeCommand&>(GetCommand()).OnExecute = [this] {
      next_ = 0;
      GetCommand().SetCursorState(TCursorState::csExecuted);
    };
  }
  // Closing here lets the overrides and the rows still exist while it runs; in the base destructor
  // virtual calls would no longer reach this class.
  ~TRowsRecordSet() override { Close(); }

  std::vector<TColumn> Columns{{"id", kInteger, dkInt32}, {"name", kText, dkString, 20}};
  std::vector<std::vector<TVariant>> Rows;
  // Counted from zero, so 3 means the fourth row; the default is an index no row reaches.
  std::size_t FailAtRow = SIZE_MAX;
  std::string Table = "people";

  // The first column of all remaining rows.
  std::vector<TVariant> Walk() {
    std::vector<TVariant> values;
    // Starts by moving on, so the current record is left out. Right after opening, the first step
    // leads to the first row.
    for (GetNextRecord(); !GetEOF(); GetNextRecord()) values.push_back(Value(0));
    return values;
  }
  TVariant Value(int field) { return GetField(Field(field), CurrentRecord()); }
  using TQXRecordSet::GetTablesInfo;

 protected:
  void CreateFieldDescs() override {
    // Runs on every opening, so the table of the previous one must go first. The fields keep a
    // pointer to the new entry.
    GetTablesInfo().Clear();
    const TQXTableInfo& table = GetTablesInfo().Add(Table, "p");
    for (const TColumn& column : Columns) {
      auto& field = static_cast<TQXFieldDesc&>(GetFields().Add(CreateFieldDesc()));
      field.Name = field.ActualName = column.Name;
      field.DBType = column.DBType;
      field.DBLength = field.Length = column.Length;
      field.DBScale = field.Scale = column.Scale;
      field.IsKey = column.Name == "id";
      field.TableInfo = &table;
      // If a rule needs a special way of fetching, the field is buffered in the type that the
      // converter expects; otherwise it keeps the type of the column.
      const auto* converter =
          GetMapFetchConverter(column.Name, column.DBType, column.Length, column.Scale);
      field.DataType = converter ? converter->FetchDataType : column.DataType;
    }
  }
  // Copies rows until the block is full or the rows run out, and reports the end only for a block
  // that is not full. With blocks of two, four rows therefore take three calls, returning 2, 2 and
  // 0, while five rows return 2, 2 and 1.
  std::int32_t InternalFetch(TFetchBlock& block) override {
    std::int32_t count = 0;
    for (; count < block.Count() && next_ < Rows.size(); ++count, ++next_) {
      // Rows copied earlier in the same block have already moved the position, so a later call
      // would go on from here and skip them.
      if (next_ == FailAtRow) throw Exception("line broke");
      for (int i = 0; i < GetFields().Count(); ++i)
        block[count].SetValue(Field(i), Rows[next_][static_cast<std::size_t>(i)]);
    }
    if (count < block.Count()) GetCommand().SetCursorState(TCursorState::csFetched);
    return count;
  }

 private:
  std::size_t next_ = 0;
};

class QXRecordSetTest : public testing::Test {
 protected:
  QXRecordSetTest() { records_.SetConnection(&connection_); }

  void SetRows(int count) {
    // Appends to the rows already there; a test that wants a fresh set has to clear them first.
    for (int i = 1; i <= count; ++i) records_.Rows.push_back({i, "row " + std::to_string(i)});
  }
  static std::vector<TVariant> Numbers(int first, int last) {
    std::vector<TVariant> numbers;
    // Both ends are included, and a last number below the first gives an empty list, as needed for
    // zero rows.
    for (; first <= last; ++first) numbers.emplace_back(first);
    return numbers;
  }

  // The order matters: the connection and the record set refer to the log, and the record set to
  // the connection, so members are destroyed in the reverse order of that dependence.
  TLog log_;
  TConnectionOfTest connection_{log_};
  TRowsRecordSet records_{log_};
};

TEST_F(QXRecordSetTest, FetchesABlockAtATime) {
  // Covers no rows, a partly filled block, an exact multiple of the block size and a remainder.
  for (const int rows : {0, 1, 4, 5}) {
    SCOPED_TRACE(rows);
    records_.Rows.clear();
    SetRows(rows);
    records_.SetProp(prFetchRows, 2);
    records_.Open();
    // Opening fetches one block and no more, so five rows show up as two at first.
    EXPECT_EQ(records_.GetRecordCount(), std::min(rows, 2));
    EXPECT_EQ(records_.Walk(), Numbers(1, rows));
    EXPECT_TRUE(records_.IsFetched());
    EXPECT_EQ(records_.GetRecordCount(), rows);
    records_.Close();
  }
}

TEST_F(QXRecordSetTest, FetchesEverythingOnExecuteIfAsked) {
  // The block size stays at its default; the test says something only while that is below 60.
  SetRows(60);
  records_.SetProp(prFetchAllOnExecute, true);
  records_.Open();
  EXPECT_EQ(records_.GetRecordCount(), 60);
  EXPECT_TRUE(records_.IsFetched());
}

TEST_F(QXRecordSetTest, OpensABatchAsTheCommandSays) {
  records_.SetSQL("INSERT INTO t VALUES (1) RETURNING id");
  records_.GetCommand().SetProp(prBatchIters, 3);
  records_.Open();
  // The first number is the count of iterations, taken from the command instead of the usual 1.
  EXPECT_EQ(log_, "execute 3@0 ");
}

TEST_F(QXRecordSetTest, OneDirectionKeepsOneBlock) {
  SetRows(5);
  records_.SetProp(prFetchAllOnExecute, true);
  records_.SetProp(prUniDirectional, true);  // which ends the other option
  records_.SetProp(prFetchRows, 2);
  records_.Open();
  EXPECT_EQ(records_.GetRecordCount(), 2);
  EXPECT_EQ(records_.Walk(), Numbers(1, 5));
  // Earlier blocks are gone by now, so going back ends before the first record.
  records_.GetPriorRecord();
  EXPECT_TRUE(records_.GetBOF());
}

TEST_F(QXRecordSetTest, OneDirectionDeletesOnTheWay) {
  SetRows(5);
  records_.SetProp(prUniDirectional, true);
  records_.SetProp(prFetchRows, 2);
  records_.Open();
  std::vector<TVariant> deleted;
  // Called while the values of the record can still be read.
  records_.DeleteRecordHook = [&](TRecord record) {
    deleted.push_back(records_.GetField(records_.Field(0), record));
  };
  // Steps onto the first row. After that DeleteRecord itself moves to the next one and fetches
  // further blocks, so a GetNextRecord in the loop would skip rows.
  records_.GetNextRecord();
  while (records_.HasCurrentRecord()) records_.DeleteRecord();
  EXPECT_EQ(deleted, Numbers(1, 5));
  EXPECT_TRUE(records_.GetEOF());
}

TEST_F(QXRecordSetTest, AFailureKeepsTheRowsFetchedBefore) {
  SetRows(5);
  records_.SetProp(prFetchRows, 2);
  // Opening fetches rows 1 and 2. The second block copies row 3 and breaks at row 4, so the whole
  // block is dropped and the position stays on row 2.
  records_.FailAtRow = 3;
  records_.Open();
  EXPECT_THROW(records_.Walk(), Exception);
  EXPECT_EQ(records_.GetRecordCount(), 2);
  EXPECT_EQ(records_.Value(0), TVariant(2));
  records_.FailAtRow = SIZE_MAX;
  // The source could deliver again, but it would go on with row 4. Refusing is what keeps the gap
  // from passing unnoticed; executing anew is the way out.
  EXPECT_THROW(records_.GetNextRecord(), Exception) << "the third row is lost";
  records_.Reopen();
  EXPECT_EQ(records_.Walk(), Numbers(1, 5));

  records_.Close();
  // Now the first block fails, so the failure belongs to opening itself: the hook hears of it and
  // the record set ends up closed.
  records_.FailAtRow = 0;
  bool succeeded = true;
  records_.AfterExecuteHook = [&](bool success) { succeeded = success; };
  EXPECT_THROW(records_.Open(), Exception);
  EXPECT_FALSE(succeeded);
  EXPECT_FALSE(records_.GetActive());
}

TEST_F(QXRecordSetTest, FetchingCanBeCancelled) {
  SetRows(5);
  records_.SetProp(prFetchRows, 2);
  records_.Open();
  // Set after opening, so the first block is already there and the walk ends with it instead of
  // throwing.
  records_.FetchCancelHook = [] { return true; };
  EXPECT_EQ(records_.Walk(), Numbers(1, 2));  // quietly

  records_.Close();
  records_.FetchCancelHook = nullptr;
  records_.Open();
  // Unlike the hook, this makes the next fetch throw.
  records_.CancelOpening();
  EXPECT_THROW(records_.Walk(), Exception);

  // A hook that closes the record set in the middle of opening must lead to an exception, not to a
  // half-open state, both for Open and for Reopen.
  for (const bool isOpen : {false, true}) {
    // The hook of the previous round would also close the preparatory Open below.
    records_.AfterFetchHook = nullptr;
    records_.Close();
    if (isOpen) records_.Open();
    records_.AfterFetchHook = [&] { records_.Close(); };
    EXPECT_THROW(isOpen ? records_.Reopen() : records_.Open(), Exception);
    EXPECT_FALSE(records_.GetActive());
  }
}

TEST_F(QXRecordSetTest, RefusesOptionsThatItDoesNotKnow) {
  try {
    records_.SetProp(13, 1);
    FAIL();
  } catch (const EAssertionFailed& error) {
    EXPECT_EQ(error.Message().substr(0, 2), "13");
  }
  // Zero and 65536, the first number that needs more than 16 bits, are both refused.
  EXPECT_THROW(records_.SetProp(prFetchRows, 0), EAssertionFailed);
  EXPECT_THROW(records_.SetProp(prFetchRows, 65536), EAssertionFailed);
}

TEST_F(QXRecordSetTest, OrdersAllRowsByColumns) {
  // Numbers the names from 1: b is 1, C is 2, a is 3, B is 4 and c is 5.
  for (const char* name : {"b", "C", "a", "B", "c"})
    records_.Rows.push_back({static_cast<int>(records_.Rows.size()) + 1, name});
  connection_.SetProp(prDefaultSortType, stBinary);
  records_.SetProp(prFetchRows, 2);
  records_.SetProp(prIndexFieldNames, "name");
  records_.Open();
  // In binary order capitals come before small letters: B, C, a, b, c. Sorting needs every row, so
  // the small block size must not limit it.
  EXPECT_EQ(records_.Walk(), (std::vector<TVariant>{4, 2, 3, 1, 5}));
  // Changes the order while open. Ignoring case leaves the pairs c/C and b/B equal, and the
  // descending id settles them: 5, 2, then 4, 1, then 3.
  records_.SetProp(prIndexFieldNames, "name CIS DESC; id DESC");
  records_.SetToBegin();
  EXPECT_EQ(records_.Walk(), (std::vector<TVariant>{5, 2, 4, 1, 3}));
  records_.SetProp(prIndexFieldNames, "");
  records_.SetToBegin();
  EXPECT_EQ(records_.Walk(), Numbers(1, 5));

  records_.Close();
  records_.SetProp(prIndexFieldNames, "id");
  records_.SetProp(prUniDirectional, true);
  // One direction keeps a single block, which cannot be sorted as a whole, so opening fails.
  EXPECT_THROW(records_.Open(), Exception);
  EXPECT_FALSE(records_.GetActive());
}

TEST_F(QXRecordSetTest, AnswersForItsClones) {
  SetRows(5);
  records_.SetProp(prFetchRows, 2);
  records_.SetFilterText("id <> 3");
  records_.Open();
  TRowsRecordSet clone(log_);
  // The clone has no rows of its own. Reading past the first block therefore has to fetch through
  // the source, and the missing 3 shows that the filter applies too.
  clone.AssignSourceData(records_);
  EXPECT_EQ(clone.Walk(), (std::vector<TVariant>{1, 2, 4, 5}));
}

TEST_F(QXRecordSetTest, RulesGiveAColumnAnotherType) {
  records_.Columns.push_back({"price", kDecimal, dkDouble, 20, 4});
  records_.Rows = {{7, "12", StrToBcd("2.5")}};
  // The rule by name wins over the one by database type below, so id comes out as text and not as
  // a double. Names match without regard to case.
  records_.GetMapRules().AddRule({.FieldName = "ID", .DataType = dkString});
  records_.GetMapRules().AddRule({.DBType = kInteger, .DataType = dkDouble});
  // The connection's rules fill in for columns that the record set's own rules leave alone.
  connection_.GetMapRules().AddRule({.FieldName = "name", .DataType = dkInt64});
  connection_.GetMapRules().AddRule({.DBType = kDecimal, .DataType = dkBCD});
  records_.Open();
  records_.GetNextRecord();
  EXPECT_EQ(records_.Value(0), TVariant("7"));
  EXPECT_EQ(records_.Value(1), TVariant(std::int64_t{12}));
  EXPECT_EQ(records_.Field(2).DataType, dkFmtBCD);
  // A TCurrency counts ten-thousandths, so 2.5 is 25000.
  EXPECT_EQ(records_.Value(2), TVariant(TCurrency{25000}));

  const TRecord record = records_.CurrentRecord();
  records_.PutField(records_.Field(0), record, "8");
  // The rule changes what is handed out, not the buffer: the text is converted back and stored as
  // a 32-bit integer.
  EXPECT_EQ(record.Get<std::int32_t>(records_.Field(0)), 8);
}

TEST_F(QXRecordSetTest, ARuleForTheSameTypeChangesNothing) {
  SetRows(1);
  records_.GetMapRules().AddRule({.FieldName = "name", .DataType = dkFixedString});
  records_.GetMapRules().AddRule({.DBType = kInteger, .DataType = dkInt32});
  records_.Open();
  // Without a converter the value is handed out as it is stored.
  EXPECT_EQ(records_.Field(0).FetchConverter, nullptr);
  EXPECT_EQ(records_.Field(1).FetchConverter, nullptr);
}

TEST_F(QXRecordSetTest, ALongTextWithoutALengthStaysWhole) {
  const std::string text(5000, 'x');
  records_.Columns = {{"note", kText, dkMemo}, {"unlimited", kText, dkString}};
  records_.Rows = {{text, text}};
  records_.GetMapRules().AddRule(
      {.FieldName = "note", .DataType = dkString, .AllowTruncation = true});
  records_.GetMapRules().AddRule(
      {.FieldName = "unlimited", .DataType = dkWideString, .AllowTruncation = true});
  records_.Open();
  records_.GetNextRecord();
  EXPECT_EQ(records_.Value(0), TVariant(text));
  EXPECT_EQ(records_.Value(1).ToText(), text);
}

TEST_F(QXRecordSetTest, OnlyTheLengthOfARuleCutsAFetchedValue) {
  const std::string text = "longer than it was described";
  // The text has 28 characters although the columns are described with 4. That description cuts
  // nothing, not even where a rule allows truncation; the FieldLength of 6 leaves "longer".
  records_.Columns = {
      {"raw", kText, dkString, 4}, {"wide", kText, dkString, 4}, {"cut", kText, dkString, 4}};
  records_.Rows = {{text, text, text}};
  records_.GetMapRules().AddRule(
      {.FieldName = "wide", .DataType = dkWideString, .AllowTruncation = true});
  records_.GetMapRules().AddRule(
      {.FieldName = "cut", .DataType = dkString, .FieldLength = 6, .AllowTruncation = true});
  records_.Open();
  records_.GetNextRecord();
  EXPECT_EQ(records_.Value(0).ToText(), text);
  EXPECT_EQ(records_.Value(1).ToText(), text);
  EXPECT_EQ(records_.Value(2).ToText(), "longer");
}

TEST_F(QXRecordSetTest, FieldNamesHaveNoCaseInAnyLanguage) {
  records_.Columns = {
      {"Größe", kInteger, dkInt32}, {"GRÖßE", kInteger, dkInt32}, {"жук", kInteger, dkInt32}};
  records_.Rows = {{1, 2, 3}};
  records_.GetMapRules().AddRule({.FieldName = "ЖУК", .DataType = dkString});
  records_.Open();
  records_.GetNextRecord();
  // Case is compared letter by letter: ß does not equal SS, while ö equals Ö.
  EXPECT_EQ(records_.FindField("gröSSe"), nullptr);
  EXPECT_EQ(records_.FindField("GRÖßE"), &records_.Field(0));
  // It equals the first name when case is ignored, so it gets a suffix to stay distinct.
  EXPECT_EQ(records_.Field(1).Name, "GRÖßE_1");
  EXPECT_EQ(records_.Value(2), TVariant("3"));
}

TEST_F(QXRecordSetTest, SaysWhichValueCouldNotBeConverted) {
  SetRows(1);
  const TQXMapRule rule{.FieldName = "name", .DataType = dkInt32};
  records_.GetMapRules().AddRule(rule);
  records_.Open();
  records_.GetNextRecord();
  try {
    // The conversion takes place on reading, so opening and moving succeed even though the value
    // does not fit.
    records_.Value(1);
    FAIL();
  } catch (const EDataMappingError& error) {
    EXPECT_EQ(error.Message(), "Field: name\r\nrow 1 is an invalid integer value");
  }
}

TEST_F(QXRecordSetTest, ATolerantRuleAcceptsACutValueButNoOther) {
  SetRows(1);
  // Opens anew for each rule, because converters are chosen when the fields are described.
  const auto value = [&](const TQXMapRule& rule) {
    records_.Close();
    records_.GetMapRules().Clear();
    records_.GetMapRules().AddRule(rule);
    records_.Open();
    records_.GetNextRecord();
    return records_.Value(1);
  };
  TQXMapRule rule{.FieldName = "name", .DataType = dkString, .FieldLength = 3};
  EXPECT_THROW(value(rule), EDataMappingError);
  rule.AllowTruncation = true;
  EXPECT_EQ(value(rule), TVariant("row"));
  rule.DataType = dkInt32;
  EXPECT_THROW(value(rule), EDataMappingError);  // 0 would be made up
}

TEST_F(QXRecordSetTest, KnowsTheFieldsOfTheTableThatIsChanged) {
  using TList = TQXRecordSet::TFieldList;
  SetRows(1);
  records_.Open();
  TQXFieldDesc *const id = &records_.Field(0), *const name = &records_.Field(1);
  // Without a list of key fields, those marked as keys in their description count.
  EXPECT_EQ(records_.GetKeyFieldDescs(), TList{id});
  EXPECT_EQ(records_.GetDataFieldDescs(), (TList{id, name}));
  records_.SetProp(prKeyFields, " name; id ");
  // The order of the list is kept and blanks around the names are dropped.
  EXPECT_EQ(records_.GetKeyFieldDescs(), (TList{name, id}));
  records_.SetProp(prKeyFields, "name;other");
  // An unknown key field is noticed when the keys are asked for, whereas an unknown updating table
  // is refused as soon as it is set.
  EXPECT_THROW(records_.GetKeyFieldDescs(), Exception);
  records_.SetProp(prUpdatingTable, "P");  // the alias
  EXPECT_EQ(records_.GetUpdatingTableInfo()->TableName, "people");
  EXPECT_THROW(records_.SetProp(prUpdatingTable, "cars"), Exception);
}

TEST_F(QXRecordSetTest, MarksChangedFieldsIfAsked) {
  SetRows(1);
  records_.SetProp(prTrackChangedFields, true);
  records_.Open();
  records_.GetNextRecord();
  const TRecord record = records_.CurrentRecord();
  const TQXFieldDesc &id = records_.Field(0), &name = records_.Field(1);
  records_.PutField(name, record, "new");
  EXPECT_FALSE(records_.GetFieldChanged(id, record));
  EXPECT_TRUE(records_.GetFieldChanged(name, record));
  // Writing null counts as a change too.
  records_.PutFieldAsVariant(id, record, TVariant::Null());
  EXPECT_TRUE(records_.GetFieldChanged(id, record));
}

TEST_F(QXRecordSetTest, KeepsPlainValuesOfEncryptedFieldsInMemoryAlone) {
  struct TReverser : TQXEncryptor {
    void Encrypt(TBytes& value) override { std::ranges::reverse(value); }
    bool Decrypt(TBytes& value) override {
      // Returning false says that the value is not encrypted; the record set then keeps it as it
      // came.
      if (value.empty() || value.front() == '!') return false;
      std::ranges::reverse(value);
      return true;
    }
  };
  records_.Rows = {{1, "olleh"}, {2, TVariant::Null()}, {3, "!plain"}};
  records_.Encryptor = std::make_shared<TReverser>();
  records_.SetProp(prEncryptedFields, "NAME");
  records_.Open();
  records_.GetNextRecord();
  EXPECT_EQ(records_.Value(1), TVariant("hello"));
  EXPECT_EQ(records_.GetStoredValue(records_.Field(0), records_.CurrentRecord()), TVariant(1));
  // Memory holds "hello", and the stored value is encrypted again on request.
  EXPECT_EQ(records_.GetStoredValue(records_.Field(1), records_.CurrentRecord()),
            TVariant("olleh"));
  const TFieldDesc& name = records_.Field(1);
  EXPECT_TRUE(records_.GetEncryptedFlag(name, records_.CurrentRecord()));
  records_.SetRecordNo(3);
  EXPECT_EQ(records_.Value(1), TVariant("!plain"));
  // The flag tells whether this value was decrypted, so it can differ from row to row within one
  // field. Writing a new value sets it.
  EXPECT_FALSE(records_.GetEncryptedFlag(name, records_.CurrentRecord()));
  records_.PutField(name, records_.CurrentRecord(), "new");
  EXPECT_TRUE(records_.GetEncryptedFlag(name, records_.CurrentRecord()));
  records_.Close();
  // An integer column cannot hold an encrypted value, so opening is refused.
  records_.SetProp(prEncryptedFields, "id");
  EXPECT_THROW(records_.Open(), Exception);
}

TEST(QXEncryptor, CanNotLeaveHalfAUtf16Character) {
  struct TMarker : TQXEncryptor {
    void Encrypt(TBytes& value) override { value.push_back('!'); }
    bool Decrypt(TBytes&) override { return false; }
  } marker;
  EXPECT_EQ(EncryptValue(marker, "Anna"), TVariant("Anna!"));
  // Four UTF-16 characters take 8 bytes and the mark makes 9, which no longer divides into
  // two-byte units. The same extra byte is harmless in the single-byte text above.
  EXPECT_THROW(EncryptValue(marker, u"Anna"), EAssertionFailed);
}

}  // namespace
}  // namespace vornask
