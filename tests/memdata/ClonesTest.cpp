/*
 * Checks datasets that share the records of another dataset while keeping a position of their own.
 * TSource hands out numbers through Fetch, three at a time, and AssignSourceData attaches a plain
 * TMemData to it or to another clone. Walk then reads a dataset from its current position to the
 * end, which may make the source fetch more. The later tests change, drop, close or hand over the
 * shared records and look at what becomes of the clones.
 */
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "Table.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// Numbers from 1 on, fetched three at a time.
class TSource : public TTable {
 public:
  explicit TSource(int count) : TTable({{"number", dkInt32}}), count_(count) { Open(); }
  ~TSource() override { Close(); }

  // next_ goes on where the last call stopped, so seven numbers come as blocks of 3, 3 and 1, and
  // a fourth call links nothing and returns false, which ends the fetching.
  bool Fetch() override {
    // The old block has to go before the new one is made, or two would be held at once.
    if (KeepsOneBlock) DropFetchedRecords();
    TFetchBlock block(Store(), 3);
    std::int32_t filled = 0;
    for (; filled < 3 && next_ <= count_; ++filled) block[filled].Set(Field(0), next_++);
    // A last block may be partly filled; the count keeps its unused places out of the records.
    LinkFetchedBlock(block, filled);
    return filled > 0;
  }
  bool KeepsOneBlock = false;

 private:
  std::int32_t count_, next_ = 1;
};

int Number(TMemData& data) {
  return data.CurrentRecord().Get<std::int32_t>(data.FieldByName("number"));
}

std::string Walk(TMemData& data) {
  // The walk begins with the record after the current one, so a fresh dataset gives its first
  // record and one that stands on 1 starts with 2.
  std::string result;
  for (data.GetNextRecord(); !data.GetEOF(); data.GetNextRecord())
    result += std::to_string(Number(data)) + " ";
  return result;
}

TEST(Clones, WalkOverTheSourcesRecordsOnTheirOwn) {
  TSource source(7);
  TMemData clone, second;
  clone.AssignSourceData(source);
  second.AssignSourceData(clone);
  clone.GetNextRecord();
  clone.GetNextRecord();
  // Walking the clone of a clone fetches up to 7 through both, while the first clone stays on
  // record 2.
  EXPECT_EQ(Walk(second), "1 2 3 4 5 6 7 ") << "it has the source fetch";
  EXPECT_EQ(Number(clone), 2);
  EXPECT_EQ(clone.GetRecordCount(), 7);
  EXPECT_EQ(Walk(source), "1 2 3 4 5 6 7 ");
}

TEST(Clones, FollowEveryChange) {
  TSource source(4);
  Walk(source);
  TMemData clone;
  clone.AssignSourceData(source);
  clone.SetRecordNo(2);
  source.SetRecordNo(2);
  source.DeleteRecord();
  // Both stood on 2. With it gone, the clone moves to the next record, 3, which now has number 2.
  EXPECT_EQ(Number(clone), 3) << "its record is gone";
  EXPECT_EQ(clone.GetRecordNo(), 2);

  source.FilterRecordHook = [&](TRecord record) {
    return record.Get<std::int32_t>(source.Field(0)) != 3;
  };
  source.FilterUpdated();
  EXPECT_EQ(Number(clone), 4) << "its record is hidden";
  // Of 1 and the hidden 3, just 1 is shown once 4 is deleted. Nothing follows it, so the clone
  // steps back to 1.
  clone.DeleteRecord();
  EXPECT_EQ(Number(clone), 1);
  source.SetIndexFieldNames("number DESC");
  source.FilterRecordHook = nullptr;
  source.FilterUpdated();
  clone.SetToBegin();
  // The clone follows the source's descending order, and 3 is back because it was hidden, not
  // deleted.
  EXPECT_EQ(Walk(clone), "3 1 ");
  while (source.GetRecordCount() > 0) {
    source.SetRecordNo(1);
    source.DeleteRecord();
  }
  EXPECT_TRUE(clone.GetBOF() && clone.GetEOF());
}

TEST(Clones, AreReopenedWithTheirSourceOnly) {
  TSource source(3);
  Walk(source);
  TMemData clone;
  clone.AssignSourceData(source);
  clone.Reopen();
  EXPECT_TRUE(clone.GetActive() && clone.HasSourceData());
  EXPECT_EQ(Walk(clone), "1 2 3 ");
}

TEST(Clones, SurviveABlockThatIsDropped) {
  TSource source(5);
  source.KeepsOneBlock = true;
  TMemData clone;
  clone.AssignSourceData(source);
  source.GetNextRecord();
  // The clone now stands on 1, in the block of 1 to 3. When the source walks on to 4, Fetch drops
  // that block and the clone loses its current record.
  clone.SetToBookmark(source.GetBookmark());
  EXPECT_EQ(Number(clone), 1);
  EXPECT_EQ(Walk(source), "2 3 4 5 ");
  EXPECT_FALSE(clone.HasCurrentRecord());
}

TEST(Clones, AreClosedWithTheirSourceTheLastFirst) {
  TSource source(3);
  std::string closed;
  struct TClone : TMemData {
    void InternalClose() override { *Log += Name; }
    std::string* Log;
    char Name;
  } clones[3];
  for (char name = 'a'; TClone & clone : clones) {
    clone.Log = &closed;
    clone.Name = name++;
    clone.AssignSourceData(source);
  }
  clones[1].SourceClosedHook = [&, name = std::string("hook of the second clone ")] {
    // The hook clears itself and then still uses its captured text. This works only if the caller
    // keeps the function alive until it returns.
    clones[1].SourceClosedHook = nullptr;
    closed += name;
  };
  source.Close();
  // The second clone has a hook, so the hook runs in place of its closing: no "b" is logged, and
  // the clone stays open without records.
  EXPECT_EQ(closed, "chook of the second clone a");
  EXPECT_FALSE(clones[0].GetActive());
  EXPECT_TRUE(clones[1].GetActive());
  EXPECT_EQ(clones[1].GetRecordCount(), 0);
  EXPECT_THROW(clones[0].AssignSourceData(source), EAssertionFailed);
  EXPECT_THROW(clones[0].AssignSourceData(clones[0]), EAssertionFailed);
}

TEST(Clones, MayOutliveTheirSourceOrTakeItsRecordsOver) {
  TMemData clone, other;
  {
    TSource source(2);
    Walk(source);
    clone.AssignSourceData(source);
    other.AssignSourceData(source);
    // The clone becomes the owner of the records and the other clone now hangs on it, which is why
    // closing the first also closes the other at the end.
    source.HandOverData(clone);
    EXPECT_EQ(source.GetRecordCount(), 0);
    EXPECT_FALSE(clone.HasSourceData());
  }
  EXPECT_EQ(Walk(clone), "1 2 ");
  EXPECT_EQ(Walk(other), "1 2 ");
  clone.Close();
  EXPECT_FALSE(other.GetActive());
}

}  // namespace
}  // namespace vornask
