/*
 * Exercises fetching, moving, changing, filtering, bookmarks and hooks of an in-memory data set.
 * TNumberTable supplies records from a list of numbers, and because both texts follow from the
 * number, Number() notices a record whose contents got mixed up. Walk() and WalkBack() turn the
 * table into a plain list, which is compared with a range, a literal or a model changed in step
 * with the table. Many hooks here throw, move the position or close the table in the middle of an
 * operation, to pin down what state is left. TDriver instead writes down the order in which
 * opening, preparing and closing call their internal steps.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "Table.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

using TNumbers = std::vector<std::int32_t>;

// Records of a number and a text, fetched from `Source` a block at a time.
class TNumberTable : public TTable {
 public:
  explicit TNumberTable(std::int32_t sourceSize = 0)
      : TTable({{"number", dkInt32}, {"text", dkHeapString}, {"memo", dkMemo}}) {
    for (std::int32_t i = 1; i <= sourceSize; ++i) Source.push_back(i);
  }
  // Closes while this class still exists. From a base destructor, virtual calls would no longer
  // reach its overrides.
  ~TNumberTable() override { Close(); }

  // Fills up to BlockSize records from the front of `Source` and links them together at the end.
  // False means that nothing was left to fetch.
  bool Fetch() override {
    if (KeepsOneBlock) DropFetchedRecords();
    TFetchBlock block(Store(), BlockSize);
    std::int32_t count = 0;
    for (; count < block.Count() && !Source.empty(); ++count) {
      Fill(block[count], Source.front());
      // Leaves before LinkFetchedBlock, so none of this block's records join the table, not even
      // those already filled.
      if (Source.front() == FailsAt) throw Exception("The driver failed");
      Source.erase(Source.begin());
    }
    LinkFetchedBlock(block, count);
    return count > 0;
  }

  void Fill(TRecord record, std::int32_t number) const {
    record.Set(Field(0), number);
    record.SetText(Field(1), TextOf(number));
    record.SetText(Field(2), TextOf(number));
    if (number % 7 == 0) record.GetBlob(Field(2));  // some are objects
  }
  // Makes a record that is not in the table until the buffer is handed to an operation such as
  // InsertRecord.
  TRecordBuffer Record(std::int32_t number) const {
    TRecordBuffer buffer = NewRecord();
    Fill(buffer.Record(), number);
    return buffer;
  }
  // Lengths vary with the number: 7 gives seven x and "7", while multiples of 5, zero included,
  // give 3000 x before the number.
  static std::string TextOf(std::int32_t number) {
    return std::string(static_cast<std::size_t>(number % 5 == 0 ? 3000 : std::abs(number) % 40),
                       'x') +
           std::to_string(number);
  }

  // Needs a current record. It also checks both texts, so it can't be used where a hook has
  // changed them.
  std::int32_t Number() {
    const TRecord record = CurrentRecord();
    const auto number = record.Get<std::int32_t>(Field(0));
    EXPECT_EQ(record.GetText(Field(1)), TextOf(number));
    EXPECT_EQ(record.GetText(Field(2)), TextOf(number));
    return number;
  }
  // All records as walking over them shows them, with the numbers they report.
  TNumbers Walk() {
    TNumbers numbers;
    // SetToBegin stands before the first record, not on it, so the loop has to start with a move.
    SetToBegin();
    for (GetNextRecord(); !GetEOF(); GetNextRecord()) {
      numbers.push_back(Number());
      EXPECT_EQ(GetRecordNo(), static_cast<std::int32_t>(numbers.size()));
    }
    // Compared only after the walk, when everything has been fetched.
    EXPECT_EQ(GetRecordCount(), static_cast<std::int32_t>(numbers.size()));
    return numbers;
  }
  TNumbers WalkBack() {
    TNumbers numbers;
    SetToEnd();
    for (GetPriorRecord(); !GetBOF(); GetPriorRecord()) numbers.push_back(Number());
    // Reversed so that both directions can be compared with the same list.
    std::reverse(numbers.begin(), numbers.end());
    return numbers;
  }

  // Numbers not fetched yet. Fetch takes them from the front, and a test may refill it later.
  std::vector<std::int32_t> Source;
  std::int32_t BlockSize = 25;
  std::int32_t FailsAt = -1000;
  bool KeepsOneBlock = false;
};

TNumbers Range(std::int32_t first, std::int32_t last) {
  TNumbers numbers;
  for (; first <= last; ++first) numbers.push_back(first);
  return numbers;
}

TEST(MemData, AnEmptyDataSetIsAtBothEnds) {
  TNumberTable table;
  for (const auto move : {&TMemData::GetNextRecord, &TMemData::GetPriorRecord,
                          &TMemData::SetToBegin, &TMemData::SetToEnd}) {
    (table.*move)();
    EXPECT_TRUE(table.GetBOF());
    EXPECT_TRUE(table.GetEOF());
    EXPECT_THROW(table.CurrentRecord(), EAssertionFailed);
  }
}

TEST(MemData, FetchedBlocksAreWalkedBothWays) {
  // With blocks of 25 these sizes give a part of a block, exactly one block, one record more, and
  // several blocks with a rest of five.
  for (const std::int32_t size : {1, 24, 25, 26, 130}) {
    TNumberTable table(size);
    EXPECT_EQ(table.Walk(), Range(1, size));
    EXPECT_EQ(table.WalkBack(), Range(1, size));
    table.GetNextRecord();
    EXPECT_EQ(table.Number(), 1) << "moving on from before the first record";
  }
}

TEST(MemData, AFailedBlockLeavesTheRecordsBeforeIt) {
  TNumberTable table(60);
  // 40 lies in the second block, 26 to 50. The whole block is lost, and the 25 records of the
  // first remain.
  table.FailsAt = 40;
  EXPECT_THROW(table.Walk(), Exception);
  EXPECT_EQ(table.GetRecordCount(), 25);
  EXPECT_EQ(table.WalkBack(), Range(1, 25));
}

TEST(MemData, ARecordThatNobodyCanJudgeDoesntCostItsNeighbours) {
  TNumberTable table(60);
  table.FilterRecordHook = [&](TRecord record) {
    if (record.Get<std::int32_t>(table.Field(0)) == 40) throw Exception("Who knows?");
    return true;
  };
  EXPECT_THROW(table.Walk(), Exception);
  // The position stays on the last record reached before the failing fetch. The next walk goes on
  // through the other records and misses only 40, which makes 59.
  EXPECT_EQ(table.Number(), 25);
  EXPECT_EQ(table.Walk().size(), 59U);

  const TNumbers before = table.Walk();
  table.SetCachedUpdates(true);
  table.SetRecordNo(3);
  EXPECT_THROW(table.InsertRecord(table.Record(40)), Exception);
  EXPECT_THROW(table.UpdateRecord(table.Record(40)), Exception);
  EXPECT_FALSE(table.GetUpdatesPending()) << "what was refused isn't sent later";
  EXPECT_EQ(table.Walk(), before);
}

TEST(MemData, WhatTheDatabaseHasIsKeptThoughNobodyCanJudgeIt) {
  TNumberTable table(5);
  table.Walk();
  table.FilterRecordHook = [](TRecord) -> bool { throw Exception("Who knows?"); };
  table.InsertRecordHook = table.UpdateRecordHook = [](TRecord) {};
  table.SetRecordNo(2);
  EXPECT_THROW(table.UpdateRecord(table.Record(20)), Exception);
  EXPECT_THROW(table.AppendRecord(table.Record(6)), Exception);
  // Both changes stay although the calls threw, but neither record is shown: of the five, 1, 3, 4
  // and 5 are left. They appear once the filter is gone.
  EXPECT_EQ(table.GetRecordCount(), 4);
  table.FilterRecordHook = nullptr;
  table.FilterUpdated();
  EXPECT_EQ(table.Walk(), (TNumbers{1, 20, 3, 4, 5, 6}));
}

TEST(MemData, OneBlockCanServeTheWholeResult) {
  TNumberTable table(60);
  // Each fetch drops the block before it, yet the record numbers and the count that Walk() checks
  // must still run up to 60.
  table.KeepsOneBlock = true;
  EXPECT_EQ(table.Walk(), Range(1, 60));
}

TEST(MemData, NumbersStayRightWhileRecordsComeAndGo) {
  std::mt19937 random(3);
  TNumberTable table;
  const auto isShown = [](std::int32_t number) { return number % 3 != 0; };
  TNumbers model;  // all records, hidden ones included
  bool isFiltered = false;
  const auto visible = [&] {
    TNumbers result;
    for (const auto number : model)
      if (!isFiltered || isShown(number)) result.push_back(number);
    return result;
  };
  for (std::int32_t step = 1; step <= 3000; ++step) {
    const TNumbers shown = visible();
    const int action = random() % 9;
    // Without a visible record there is none to insert before, delete or update, so appending is
    // the only choice.
    if (shown.empty() || action == 0) {
      table.AppendRecord(table.Record(step));
      model.push_back(step);
    } else if (action == 1 && step % 10 == 0) {
      isFiltered = !isFiltered;
      table.FilterRecordHook = nullptr;
      if (isFiltered)
        table.FilterRecordHook = [&](TRecord record) {
          return isShown(record.Get<std::int32_t>(table.Field(0)));
        };
      // Setting the hook isn't enough: the records already there have to be judged again.
      table.FilterUpdated();
    } else {
      const auto wanted = static_cast<std::int32_t>(1 + random() % shown.size());
      table.SetRecordNo(wanted);
      ASSERT_EQ(table.GetRecordNo(), wanted);
      const std::int32_t number = shown[static_cast<std::size_t>(wanted - 1)];
      ASSERT_EQ(table.Number(), number);
      // Each step number is used at most once, so the search finds exactly the current record,
      // even with hidden ones in between.
      const auto place = std::find(model.begin(), model.end(), number);
      if (action < 5) {
        table.InsertRecord(table.Record(step));
        // Inserting goes in front of the current record, in the table as in the model.
        model.insert(place, step);
      } else if (action < 7) {
        table.DeleteRecord();
        model.erase(place);
      } else {
        table.UpdateRecord(table.Record(step));
        *place = step;
      }
    }
    if (step % 10 == 0) {
      ASSERT_EQ(table.Walk(), visible()) << "step " << step;
    }
  }
}

TEST(MemData, ARecordNumberThatDoesntExistMovesNothing) {
  TNumberTable table(30);
  // Fetches the first block only, so record 28 isn't there yet when it is asked for.
  table.GetNextRecord();
  table.SetRecordNo(28);
  EXPECT_EQ(table.Number(), 28) << "found by fetching on";
  for (const std::int32_t number : {0, -1, 31}) {
    table.SetRecordNo(number);
    EXPECT_EQ(table.Number(), 28);
  }
}

TEST(MemData, DeletingMovesToTheNextRecordOrElseTheOneBefore) {
  TNumberTable table(3);
  table.Walk();
  table.SetRecordNo(2);
  table.DeleteRecord();
  EXPECT_EQ(table.Number(), 3);
  // Record 3 is the last one now, so the position falls back to 1.
  table.DeleteRecord();
  EXPECT_EQ(table.Number(), 1);
  table.DeleteRecord();
  EXPECT_TRUE(table.GetBOF() && table.GetEOF());
}

TEST(MemData, ABookmarkOfALostRecordLeadsToItsNumber) {
  TNumberTable table(10);
  table.Walk();
  table.SetRecordNo(5);
  const TRecBookmark five = table.GetBookmark();
  table.SetRecordNo(8);
  const TRecBookmark eight = table.GetBookmark();
  EXPECT_EQ(table.CompareBookmarks(five, eight), -1);
  EXPECT_EQ(table.CompareBookmarks(eight, five), 1);
  EXPECT_EQ(table.CompareBookmarks(five, five), 0);
  EXPECT_EQ(table.CompareBookmarks({}, eight), 1) << "no position comes last";

  table.SetRecordNo(1);
  // The marked record is number 4 after this, but the bookmark still finds it by the record
  // itself.
  table.DeleteRecord();
  table.SetToBookmark(five);
  EXPECT_EQ(table.Number(), 5);
  table.DeleteRecord();
  table.InsertRecord(table.Record(50));  // may well take the freed place in memory
  table.SetToBookmark(five);
  // With 5 deleted and 50 inserted before 6, the records run 2, 3, 4, 50, 6. The bookmark falls
  // back to its number, five, and must not take 50 for the lost record.
  EXPECT_EQ(table.Number(), 6);

  table.Close();
  EXPECT_FALSE(table.BookmarkValid(five));
  // A bookmark from before Close() doesn't throw; it leaves the table without a current record.
  table.SetToBookmark(five);
  EXPECT_FALSE(table.HasCurrentRecord());
}

TEST(MemData, ABufferTouchesItsRecordOnlyWhenItIsGivenBack) {
  TNumberTable table(7);
  table.Walk();
  // 7 is a multiple of seven, so its memo is held as a blob object, which the buffer must keep
  // apart from the table's own.
  table.SetRecordNo(7);
  {
    TRecordBuffer dropped = table.GetRecord();
    dropped.Record().SetText(table.Field(1), "new");
    dropped.Record().GetBlob(table.Field(2))->SetAsString("new");
  }
  EXPECT_EQ(table.Number(), 7);
  TRecordBuffer kept = table.GetRecord();
  TBlob* blob = kept.Record().GetBlob(table.Field(2));
  blob->SetAsString("new");
  // The change can be taken back as long as the buffer holds it. UpdateRecord makes it final, and
  // the pointer remains usable because the blob moves into the table with its record.
  EXPECT_TRUE(blob->CanRollback());
  table.UpdateRecord(std::move(kept));
  EXPECT_EQ(table.CurrentRecord().GetText(table.Field(2)), "new");
  EXPECT_FALSE(blob->CanRollback());

  EXPECT_THROW(table.InitFieldDescs(), EAssertionFailed);
  EXPECT_EQ(table.CurrentRecord().GetText(table.Field(2)), "new")
      << "the records need their fields";
  // This buffer was made for the old field descriptions, so it must be refused once they have been
  // built anew.
  TRecordBuffer late = table.GetRecord();
  table.Close();
  table.InitFieldDescs();
  EXPECT_THROW(table.InsertRecord(std::move(late)), EAssertionFailed);
}

TEST(MemData, HooksSeeAndPreventChanges) {
  TNumberTable table(1);
  table.GetNextRecord();
  // Set after the first record was fetched, so that record keeps the text that Number() expects
  // below.
  table.CalcFieldsHook = [&](TRecord record) { record.SetText(table.Field(1), "calculated"); };
  const auto refuse = [](TRecord) { throw Exception("No"); };
  table.InsertRecordHook = table.UpdateRecordHook = table.DeleteRecordHook = refuse;
  EXPECT_THROW(table.InsertRecord(table.Record(2)), Exception);
  EXPECT_THROW(table.UpdateRecord(table.Record(2)), Exception);
  EXPECT_THROW(table.DeleteRecord(), Exception);
  EXPECT_EQ(table.Number(), 1);
  EXPECT_EQ(table.GetRecordCount(), 1);
  table.InsertRecordHook = nullptr;
  table.InsertRecord(table.Record(2));
  EXPECT_EQ(table.CurrentRecord().GetText(table.Field(1)), "calculated");
}

TEST(MemData, ARecordIsChangedThoughHooksWalkOverTheOthers) {
  TNumberTable table(5);
  table.Walk();
  // Walks over the whole table and so loses the position. The operation that called the hook has
  // to return to its own record, whether the hook ends or throws.
  const auto findDuplicates = [&](TRecord record) {
    const auto number = record.Get<std::int32_t>(table.Field(0));
    table.SetToBegin();
    for (table.GetNextRecord(); !table.GetEOF(); table.GetNextRecord())
      if (table.Number() == number) throw Exception("There is one");
  };
  // Runs one operation at a record number and expects the changed record to be current afterwards.
  const auto change = [&](std::int32_t recordNo, void (TMemData::*operation)(TRecordBuffer),
                          std::int32_t number) {
    table.SetRecordNo(recordNo);
    (table.*operation)(table.Record(number));
    EXPECT_EQ(table.Number(), number);
  };
  table.UpdateRecordHook = table.InsertRecordHook = findDuplicates;
  change(2, &TMemData::UpdateRecord, 20);
  EXPECT_THROW(table.UpdateRecord(table.Record(4)), Exception);
  EXPECT_EQ(table.Number(), 20) << "the user tries again with the same record";
  change(1, &TMemData::InsertRecord, 10);
  table.CalcFieldsHook = findDuplicates;
  change(4, &TMemData::PutRecord, 30);
  change(5, &TMemData::PutRecordUnmodified, 40);
  table.AppendRecord(table.Record(6));
  EXPECT_EQ(table.Walk(), (TNumbers{10, 1, 20, 30, 40, 5, 6}));

  table.CalcFieldsHook = nullptr;
  // The hook deletes the very record being updated. The update fails, but the deletion stays, so 1
  // is missing afterwards.
  table.UpdateRecordHook = [&](TRecord) { table.DeleteRecord(); };
  table.SetRecordNo(2);
  EXPECT_THROW(table.UpdateRecord(table.Record(7)), EAssertionFailed);
  EXPECT_EQ(table.Walk(), (TNumbers{10, 20, 30, 40, 5, 6}));

  table.InsertRecordHook = [&](TRecord record) {
    // The inner AppendRecord calls this hook again with 7, which ends the recursion. 7 is in the
    // table before 8, whose hook is still running.
    if (record.Get<std::int32_t>(table.Field(0)) == 8) table.AppendRecord(table.Record(7));
  };
  while (table.GetRecordCount() > 0) {
    table.SetRecordNo(1);
    table.DeleteRecord();
  }
  table.AppendRecord(table.Record(8));
  EXPECT_EQ(table.Walk(), (TNumbers{7, 8}));

  table.Source = {9, 10};
  table.CalcFieldsHook = [&](TRecord) { table.DeleteRecord(); };
  // Record 2 is the last one, so moving on after its deletion fetches 9 and 10, and CalcFieldsHook
  // then deletes in the middle of that. Afterwards 7 and 8 are gone, while the fetched records
  // stay.
  table.SetRecordNo(2);
  EXPECT_THROW(table.DeleteRecord(), EAssertionFailed) << "the hook of a fetched record did";
  EXPECT_EQ(table.Walk(), (TNumbers{9, 10}));
}

TEST(MemData, HooksRememberWhatTheyCounted) {
  TNumberTable table(2);
  std::vector<int> counts;
  // Each assignment copies the lambda with its own n, still 0, so the second hook starts at 1
  // again. Within one hook the count must carry on from call to call.
  const auto count = [&, n = 0](TRecord) mutable { counts.push_back(++n); };
  table.CalcFieldsHook = count;
  table.Walk();
  table.CalcFieldsHook = nullptr;
  table.InsertRecordHook = count;
  for (const int number : {3, 4}) table.AppendRecord(table.Record(number));
  EXPECT_EQ(counts, (std::vector{1, 2, 1, 2}));
}

TEST(MemData, HooksMayTakeThemselvesAwayOrCloseTheDataSet) {
  using THook = THandler<void(TRecord)> TData::*;
  // Performs the operation that triggers the given hook. An update serves for CalcFieldsHook as
  // well.
  const auto change = [](TTable& table, THook hook) {
    table.SetToBegin();
    table.GetNextRecord();
    if (hook == &TData::DeleteRecordHook) return table.DeleteRecord();
    hook == &TData::InsertRecordHook ? table.InsertRecord(table.NewRecord())
                                     : table.UpdateRecord(table.NewRecord());
  };
  for (const THook hook : {&TData::InsertRecordHook, &TData::UpdateRecordHook,
                           &TData::DeleteRecordHook, static_cast<THook>(&TMemData::CalcFieldsHook)})
    for (const bool isClone : {false, true}) {
      // Two records, so that the second change still finds one after the first has deleted.
      TNumberTable source(2);
      source.Open();
      source.Walk();
      TTable clone({});
      clone.AssignSourceData(source);
      TTable& table = isClone ? clone : source;
      // CalcFieldsHook is set on the source even when the change goes through the clone; the other
      // hooks are set on the table that is changed.
      TMemData& owner = hook == static_cast<THook>(&TMemData::CalcFieldsHook) ? source : table;
      std::string called;
      owner.*hook = [&, text = std::string("a text that doesn't fit into the hook")](TRecord) {
        // Clears the hook while it runs. The captured text is read after that, so the function
        // must be kept alive until it returns.
        owner.*hook = nullptr;
        called += text;
      };
      change(table, hook);
      EXPECT_EQ(called, "a text that doesn't fit into the hook");
      // After this the operation has no record to return to, so it must fail instead of going on.
      owner.*hook = [&](TRecord) { table.Close(); };
      EXPECT_THROW(change(table, hook), EAssertionFailed);
    }

  TNumberTable table(2);
  table.Open();
  table.CalcFieldsHook = [&](TRecord) { table.Close(); };
  EXPECT_THROW(table.GetNextRecord(), EAssertionFailed);
  EXPECT_EQ(table.GetRecordCount(), 0);
}

TEST(MemData, BlocksBeyondTwoGigabytesAreRefused) {
  TBlockManager blocks;
  blocks.SetRecordSize(40000);
  // 65535 times 40000 is 2,621,400,000 bytes, more than the 2,147,483,647 that a signed 32-bit
  // size can hold. The inner handler checks the message and throws again for EXPECT_THROW.
  EXPECT_THROW(
      try { blocks.AllocBlock(65535); } catch (const Exception& e) {
        EXPECT_EQ(e.Message(), "Memory can't be allocated for 65535 rows, size of 40000 each");
        throw;
      },
      Exception);
}

// A driver whose steps are written down.
class TDriver : public TMemData {
 public:
  ~TDriver() override { Close(); }
  std::string Steps;
  // Letter of the step that is to throw; 0 matches none.
  char Fails = 0;

 protected:
  void Step(char step) {
    // Written down before the check, so a failing step shows up in `Steps` too.
    Steps += step;
    if (step == Fails) throw Exception("The driver failed");
  }
  void InternalPrepare() override { Step('p'); }
  void InternalUnprepare() override { Step('u'); }
  void InternalOpen(bool) override {
    Step('o');
    // Columns that are still there, from preparing or added by hand, are used again, so 'f'
    // follows 'o' only when there are none.
    if (GetFields().Count() == 0) InitFieldDescs();
  }
  void InternalClose() override { Step('c'); }
  void CreateFieldDescs() override {
    Step('f');
    GetFields().Add(CreateFieldDesc());
  }
};

TEST(Data, ColumnsLastWhileOpenOrPrepared) {
  TDriver data;
  data.Open();
  data.Open();
  data.Close();
  EXPECT_EQ(data.GetFields().Count(), 0);
  data.Prepare();
  data.Open();
  data.Reopen();
  data.Close();
  EXPECT_EQ(data.GetFields().Count(), 1);
  data.Unprepare();
  data.Unprepare();
  EXPECT_EQ(data.GetFields().Count(), 0);
  // Open gives "of" and Close "c", Prepare "p", Open "of", Reopen "co", Close "c" and Unprepare
  // "u". The second Open and the second Unprepare add nothing.
  EXPECT_EQ(data.Steps, "ofcpofcocu");
  data.AutoInitFields = false;
  data.GetFields().Add(std::make_unique<TFieldDesc>());
  data.Open();
  data.Close();
  EXPECT_EQ(data.GetFields().Count(), 1) << "columns added by hand stay";
}

TEST(Data, FailuresLeaveTheDataSetClosed) {
  TDriver data;
  data.Fails = 'o';
  EXPECT_THROW(data.Open(), Exception);
  EXPECT_FALSE(data.GetActive());
  data.Fails = 'c';
  data.Open();
  data.AppendRecord(data.NewRecord());
  // The exception reaches the caller, but the table is closed and its records are gone all the
  // same.
  EXPECT_THROW(data.Close(), Exception);
  EXPECT_FALSE(data.GetActive());
  EXPECT_EQ(data.GetRecordCount(), 0);
}

}  // namespace
}  // namespace vornask
