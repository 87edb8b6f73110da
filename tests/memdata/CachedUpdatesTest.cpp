/*
 * Checks how a table with cached updates keeps changes until they are applied, and how it takes
 * them back. The first test plays random steps on a table and on a model made of rows, a database
 * and its last committed state, and compares what both show after each step. ApplyUpdates passes
 * each pending change to ApplyRecordHook, whose answer decides what becomes of it; CommitUpdates
 * then makes applied changes final, while RestoreUpdates makes them pending again. The remaining
 * tests fix single rules, such as hooks that throw, close the table or alter its list.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "Table.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// Records of an id and a memo, with cached updates on.
class TCachedTable : public TTable {
 public:
  explicit TCachedTable(int count) : TTable({{"id", dkInt32}, {"text", dkMemo}}) {
    Open();
    for (int id = 1; id <= count; ++id) AppendRecord(Record(id, "first"));
    // Switched on after the rows are in, so they count as stored records and not as pending
    // inserts.
    SetCachedUpdates(true);
  }
  ~TCachedTable() override { Close(); }

  TRecordBuffer Record(int id, const std::string& text) const {
    TRecordBuffer buffer = NewRecord();
    buffer.Record().Set(Field(0), id);
    buffer.Record().SetText(Field(1), text);
    buffer.Record().GetBlob(Field(1));  // an object, whose references must be right
    return buffer;
  }
  int Id(TRecord record) const { return record.Get<std::int32_t>(Field(0)); }
  std::string Text(TRecord record) const { return std::string(record.GetText(Field(1))); }
  // Replaces the whole current record but keeps its id, so the caller has to stand on a record
  // first.
  void Update(const std::string& text) { UpdateRecord(Record(Id(CurrentRecord()), text)); }

  // "1 first, 2 second"
  std::string Shown() {
    // Walks the whole table, checking on the way that record numbers run from 1 without gaps and
    // agree with the count. It leaves the table at its end, so a test has to choose a record again
    // before changing one.
    std::string result;
    int number = 0;
    SetToBegin();
    for (GetNextRecord(); !GetEOF(); GetNextRecord()) {
      EXPECT_EQ(GetRecordNo(), ++number);
      const TRecord record = CurrentRecord();
      result += (result.empty() ? "" : ", ") + std::to_string(Id(record)) + " " + Text(record);
    }
    EXPECT_EQ(GetRecordCount(), number);
    return result;
  }
};

// A database that answers each change at random, and what its user sees.
class TModel {
 public:
  explicit TModel(TCachedTable& table, int count, unsigned seed) : table_(table), random_(seed) {
    for (int id = 1; id <= count; ++id) rows_.push_back({id, "first"});
    for (const TRow& row : rows_) database_[row.Id] = row.Text;
    committed_ = database_;
    nextId_ = count + 1;
    // The hook keeps a pointer to this model, so the table may apply updates only while the model
    // lives.
    table.ApplyRecordHook = [this](TRecordChange& change) { Answer(change); };
  }

  void Step() {
    const int visible = table_.GetRecordCount();
    // Of twelve equally likely actions, three insert, three update, two delete, two apply and two
    // end the transaction. The last of these also takes changes back.
    const int action = Random(12);
    if (visible == 0 || action < 3) return Insert();
    table_.SetRecordNo(1 + Random(visible));
    const int id = table_.Id(table_.CurrentRecord());
    if (action < 6) {
      Row(id).Text = "text " + std::to_string(Random(1000));
      table_.Update(Row(id).Text);
    } else if (action < 8) {
      table_.DeleteRecord();
      Row(id).IsDeleted = true;
    } else if (action < 10) {
      // Changes that were suspended in an earlier call don't join the batch of this one.
      batch_.clear();
      // From 1 to 7, so at least one kind of change is chosen each time.
      table_.ApplyUpdates(static_cast<TUpdateRecKinds>(1 + Random(7)));
    } else {
      // After this database_ and committed_ are equal, whichever way the transaction ended, so
      // taking back has one clear state to return to.
      EndTransaction();
      if (action == 10) return;
      if (Random(2)) {
        table_.CancelUpdates();
        EXPECT_FALSE(table_.GetUpdatesPending());
        TakeBack([](const TRow&) { return true; });
      } else if (table_.GetRecordCount() > 0) {
        table_.SetRecordNo(1);
        const int first = table_.Id(table_.CurrentRecord());
        table_.RevertRecord();
        TakeBack([&](const TRow& row) { return row.Id == first; });
      }
    }
  }

  std::string Shown() const {
    std::string result;
    for (const TRow& row : rows_)
      if (!row.IsDeleted)
        result += (result.empty() ? "" : ", ") + std::to_string(row.Id) + " " + row.Text;
    return result;
  }

 private:
  struct TRow {
    int Id;
    std::string Text;
    bool IsDeleted = false;
  };

  int Random(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }
  // There is no check for a missing row: callers pass ids that the table has just shown. Deleted
  // rows stay in the list with a mark, as they may return.
  TRow& Row(int id) { return *std::ranges::find(rows_, id, &TRow::Id); }

  void Insert() {
    const int id = nextId_++;
    auto place = rows_.end();
    if (table_.GetRecordCount() > 0 && Random(2)) {
      table_.SetRecordNo(1 + Random(table_.GetRecordCount()));
      // The new record goes before the current one, so the place is looked up before the insertion
      // moves the table.
      place = std::ranges::find(rows_, table_.Id(table_.CurrentRecord()), &TRow::Id);
    } else {
      table_.SetToEnd();
    }
    rows_.insert(place, {id, "new"});
    table_.InsertRecord(table_.Record(id, "new"));
  }

  void Answer(TRecordChange& change) {
    const int id = table_.Id(change.NewValues);
    const std::string text = table_.Text(change.NewValues);
    // The table must know what is stored: an insert may come only for an id the database lacks,
    // and an update or deletion only for one it has.
    ASSERT_EQ(database_.contains(id), change.Kind != ukInsert) << "record " << id;
    if (change.Kind == ukUpdate) {
      EXPECT_EQ(table_.Text(change.OldValues), database_[id]);
    }
    constexpr TUpdateRecAction kAnswers[] = {urApplied, urApplied, urApplied,   urFail,
                                             urSkip,    urRetry,   urSuspended, urSuspended};
    change.Action = kAnswers[Random(8)];
    // The closure copies the kind, id and text, as it may run during a later call of the hook,
    // when this change is gone.
    batch_.push_back([this, kind = change.Kind, id, text] {
      kind == ukDelete ? static_cast<void>(database_.erase(id)) : void(database_[id] = text);
    });
    // A suspended change waits for the next answer that isn't a suspension, and shares its fate.
    // If 1 and 2 are suspended and 3 is applied, all three are stored; if 3 fails, none is.
    if (change.Action == urSuspended) return;
    for (const auto& apply : batch_)
      if (change.Action == urApplied) apply();
    batch_.clear();
  }

  void EndTransaction() {
    batch_.clear();
    if (Random(2)) {
      table_.CommitUpdates();
      committed_ = database_;
    } else {
      table_.RestoreUpdates();
      database_ = committed_;
    }
    batch_.clear();
  }

  // What the user did to these rows since the last commit.
  template <class F>
  void TakeBack(F isMeant) {
    // Rows that the database doesn't hold were inserted and not stored, so they vanish. This must
    // come first, since the lookup below would create an empty entry for them.
    std::erase_if(rows_,
                  [&](const TRow& row) { return isMeant(row) && !database_.contains(row.Id); });
    for (TRow& row : rows_)
      if (isMeant(row)) row = {row.Id, database_[row.Id]};
  }

  TCachedTable& table_;
  std::vector<TRow> rows_;
  std::map<int, std::string> database_, committed_;
  std::vector<std::function<void()>> batch_;
  int nextId_;
  std::mt19937 random_;
};

TEST(CachedUpdates, AgreeWithADatabaseInEveryOrder) {
  for (unsigned seed = 0; seed < 200; ++seed) {
    TCachedTable table(5);
    TModel model(table, 5, seed);
    for (int step = 0; step < 60; ++step) {
      model.Step();
      ASSERT_EQ(table.Shown(), model.Shown()) << "seed " << seed << ", step " << step;
    }
  }
}

TEST(CachedUpdates, ARecordTellsWhatBecameOfIt) {
  TCachedTable table(3);
  table.SetRecordNo(1);
  table.Update("changed");
  table.Update("changed twice");
  EXPECT_EQ(table.GetUpdateStatus(), isUpdated);
  EXPECT_EQ(table.GetUpdateResult(), urNone);
  // The second update doesn't move the old value forward: it is still the one from before the
  // first.
  EXPECT_EQ(table.Text(table.GetOldRecord().Record()), "first");
  table.SetRecordNo(2);
  EXPECT_EQ(table.GetUpdateStatus(), isUnmodified);
  table.DeleteRecord();
  // After a deletion the table stands on the record that followed.
  EXPECT_EQ(table.Id(table.CurrentRecord()), 3);
  EXPECT_TRUE(table.HasPendingModifications());
  table.SetFilterItemTypes(isDeleted);
  EXPECT_EQ(table.Shown(), "2 first");
  table.SetRecordNo(1);
  table.RevertRecord();
  EXPECT_EQ(table.Shown(), "");
  // Switching cached updates off takes back the pending changes, and the deleted-only view ends
  // with them.
  table.SetCachedUpdates(false);
  EXPECT_EQ(table.Shown(), "1 first, 2 first, 3 first");
}

TEST(CachedUpdates, TheHookCompletesWhatItApplies) {
  TCachedTable table(2);
  table.SetRecordNo(1);
  table.Update("b");
  // The update before it is swallowed: record 1 has a deletion to apply and nothing else.
  table.DeleteRecord();
  table.SetToEnd();
  for (const int id : {3, 4}) table.AppendRecord(table.Record(id, "c"));
  table.SetRecordNo(1);
  table.Update("d");

  std::string calls;
  TUpdateRecAction answer = urSkip;
  table.ApplyRecordHook = [&](TRecordChange& change) {
    EXPECT_TRUE(table.GetInCacheProcessing());
    calls += std::to_string(table.Id(change.NewValues)) + (change.IsLast ? "! " : " ");
    change.NewValues.SetText(table.Field(1), "completed");
    change.Action = answer;
    if (answer == urAbort) throw Exception("The line broke");
  };
  table.ApplyUpdates();
  // Deletions go first, then inserts, then updates, and "!" marks the last change of each kind.
  EXPECT_EQ(calls, "1! 3 4! 2! ");
  EXPECT_EQ(table.Shown(), "2 d, 3 completed, 4 completed") << "a skipped update stays as it was";
  table.SetRecordNo(2);
  // Only the inserts are asked for, and the hook throws at the first, id 3, which is the current
  // record.
  answer = urAbort;
  EXPECT_THROW(table.ApplyUpdates(ukInsert), Exception);
  EXPECT_FALSE(table.GetInCacheProcessing());
  EXPECT_EQ(table.GetUpdateResult(), urAbort);
  answer = urApplied;
  table.ApplyUpdates();
  EXPECT_EQ(table.Shown(), "2 completed, 3 completed, 4 completed");
  EXPECT_FALSE(table.GetUpdatesPending());
  table.ApplyUpdates();
  // Nothing is pending at this point, but the applied changes aren't committed yet, so they become
  // pending once more.
  table.RestoreUpdates();
  table.ApplyUpdates();
  EXPECT_FALSE(table.GetUpdatesPending()) << "what was taken back is applied again";
}

TEST(CachedUpdates, TheHookMayChangeTheListOrCloseTheDataSet) {
  TCachedTable table(3);
  const auto change = [&] {
    for (int number = 1; number <= 3; ++number) {
      table.SetRecordNo(number);
      table.Update("changed");
    }
  };
  change();
  table.ApplyRecordHook = [&](TRecordChange& applied) {
    applied.Action = urApplied;
    // The hook reverts a record while the table is still going through its list. The reversal wins
    // over the answer urApplied.
    table.RevertRecord();
  };
  table.ApplyUpdates();
  EXPECT_EQ(table.Shown(), "1 first, 2 first, 3 first");
  change();
  table.ApplyRecordHook = [&](TRecordChange&) { table.Close(); };
  table.ApplyUpdates();
  EXPECT_FALSE(table.GetActive());
}

TEST(CachedUpdates, ARecordThatComesBackIsTheNextOne) {
  TCachedTable table(1);
  table.SetRecordNo(1);
  table.DeleteRecord();
  table.ApplyUpdates();
  // The deletion was applied but not committed, so it can still be cancelled, and the table must
  // then find the record although it had become empty.
  table.CancelUpdates();
  table.GetNextRecord();
  EXPECT_EQ(table.GetRecordNo(), 1);
}

TEST(CachedUpdates, LocalChangesAreNotKept) {
  TCachedTable table(2);
  table.UpdateRecordHook = table.DeleteRecordHook = [](TRecord) { FAIL() << "it isn't asked"; };
  table.LocalUpdate = true;
  table.SetRecordNo(1);
  table.DeleteRecord();
  // The deletion left the table on record 2, which is the one changed here.
  table.Update("changed");
  EXPECT_FALSE(table.GetUpdatesPending());
  table.CancelUpdates();
  EXPECT_EQ(table.Shown(), "2 changed");
}

TEST(CachedUpdates, ARecordThatWasReadAgainIsNoChange) {
  TCachedTable table(2);
  table.SetRecordNo(1);
  table.Update("changed");
  table.PutRecord(table.Record(1, "as read"));
  // Reading a changed record again leaves it pending. PutRecordUnmodified ends that, and the text
  // it brings is what a later cancel keeps.
  EXPECT_EQ(table.GetUpdateStatus(), isUpdated);
  table.PutRecordUnmodified(table.Record(1, "as read again"));
  EXPECT_FALSE(table.GetUpdatesPending());
  table.CancelUpdates();
  EXPECT_EQ(table.Shown(), "1 as read again, 2 first");
}

TEST(CachedUpdates, AFailingFilterKeepsWhatWasAppliedAndReverted) {
  TCachedTable table(3);
  const auto fail = [](TRecord) -> bool { throw Exception("Who knows?"); };
  table.ApplyRecordHook = [&](TRecordChange& change) {
    change.NewValues.SetText(table.Field(1), "as stored");
    change.Action = urApplied;
  };
  table.SetRecordNo(2);
  table.Update("changed");
  table.FilterRecordHook = fail;
  // The filter throws after the hook has answered, and the text from the hook must survive that.
  EXPECT_THROW(table.ApplyUpdates(), Exception);
  table.FilterRecordHook = nullptr;
  // The filter hook was swapped by hand, so the table has to be told to judge its records afresh.
  table.FilterUpdated();
  EXPECT_EQ(table.Shown(), "1 first, 2 as stored, 3 first");

  // Makes "as stored" the value that the cancel below returns to.
  table.CommitUpdates();
  for (const int number : {1, 2}) {
    table.SetRecordNo(number);
    table.Update("changed");
  }
  table.FilterRecordHook = fail;
  EXPECT_THROW(table.CancelUpdates(), Exception);
  // The second call has no changes left to take back, but it still meets the failing filter.
  EXPECT_THROW(table.CancelUpdates(), Exception);
  EXPECT_FALSE(table.GetUpdatesPending());
  table.FilterRecordHook = nullptr;
  table.FilterUpdated();
  EXPECT_EQ(table.Shown(), "1 first, 2 as stored, 3 first");

  table.SetRecordNo(1);
  table.Update("changed");
  table.FilterRecordHook = fail;
  table.CalcFieldsHook = [](TRecord) { throw Exception("Nor this"); };
  table.DeleteRecord();  // which nobody needs to judge
  table.FilterRecordHook = nullptr;
  EXPECT_EQ(table.Shown(), "2 as stored, 3 first");
}

TEST(CachedUpdates, RecordsGoBackToTheirSortedPlace) {
  TCachedTable table(3);
  table.SetIndexFieldNames("text BIN; id");
  table.SetRecordNo(1);
  table.Update("z");
  // Sorted by text and then by id, "z" goes behind both "first". Cancelling restores the text and
  // with it the place.
  EXPECT_EQ(table.Shown(), "2 first, 3 first, 1 z");
  table.CancelUpdates();
  EXPECT_EQ(table.Shown(), "1 first, 2 first, 3 first");
}

}  // namespace
}  // namespace vornask
