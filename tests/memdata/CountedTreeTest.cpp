/*
 * Compares a tree that numbers its counting entries with a plain list that gets the same changes.
 * Insert and Remove change both sides, and Check then walks them together, forwards and by count.
 * The random numbers have a fixed seed, so a failure comes back on the next run.
 */
#include <gtest/gtest.h>

#include <deque>
#include <iterator>
#include <random>
#include <vector>

#include "memdata/CountedTree.h"

namespace vornask {
namespace {

// A tree of three levels beside a plain list of the same entries.
class CountedTree : public testing::Test {
 protected:
  int Random(std::size_t below) { return static_cast<int>(random_() % below); }

  void Insert(int place) {
    // A deque leaves its elements where they are when it grows at the end, so the pointers in the
    // tree and the list stay valid. Removed entries remain in it unused.
    TTreeEntry* entry = &entries_.emplace_back();
    entry->Count = Random(4) == 0;  // long runs don't count
    const bool isLast = place == std::ssize(list_);
    // A new entry goes before the given one; null puts it at the end.
    tree_.Insert(entry, isLast ? nullptr : list_[static_cast<std::size_t>(place)]);
    list_.insert(list_.begin() + place, entry);
  }
  void Remove(int place) {
    // The tree comes first, as the pointer is taken from the list.
    tree_.Remove(list_[static_cast<std::size_t>(place)]);
    list_.erase(list_.begin() + place);
  }
  void Check() {
    std::vector<TTreeEntry*> counted;
    const TTreeEntry* prior = nullptr;
    TTreeEntry* next = tree_.First();
    for (TTreeEntry* entry : list_) {
      ASSERT_EQ(next, entry);
      ASSERT_EQ(tree_.Prior(entry), prior);
      ASSERT_EQ(tree_.CountBefore(entry), std::ssize(counted));
      ASSERT_EQ(tree_.Prior(entry, true), counted.empty() ? nullptr : counted.back());
      // Added after the checks, because CountBefore and Prior leave out the entry itself. With
      // counts 0, 1, 0, 1 the last entry has one before it.
      if (entry->Count) counted.push_back(entry);
      prior = entry;
      next = tree_.Next(entry);
    }
    ASSERT_EQ(next, nullptr);
    ASSERT_EQ(tree_.Last(), prior);
    ASSERT_EQ(tree_.Count(), std::ssize(counted));
    next = tree_.First(true);
    for (int i = 0; i < std::ssize(counted); ++i, next = tree_.Next(next, true)) {
      ASSERT_EQ(next, counted[static_cast<std::size_t>(i)]);
      // Find numbers the counting entries from 0: with counts 0, 1, 0, 1, Find(1) is the fourth
      // entry and Find(2) is null.
      ASSERT_EQ(tree_.Find(i), next);
    }
    ASSERT_EQ(next, nullptr);
    ASSERT_EQ(tree_.Find(tree_.Count()), nullptr);
  }

  std::mt19937 random_{3};
  std::deque<TTreeEntry> entries_;
  std::vector<TTreeEntry*> list_;
  TCountedTree tree_;
};

TEST_F(CountedTree, AgreesWithAListInEveryOrder) {
  Check();
  for (int i = 0; i < 3000; ++i) Insert(i);
  Check();
  for (int i = 0; i < 3000; ++i) Insert(0);
  Check();
  for (const int inserts : {6, 2}) {  // of eight steps: it grows, then goes to the last entry
    // Six inserts in eight steps add about 3000 entries in 6000 steps. With two in eight, half an
    // entry goes per step on average, until none is left.
    for (int step = 0; !list_.empty() && (inserts == 2 || step < 6000); ++step) {
      Random(8) < inserts ? Insert(Random(list_.size() + 1)) : Remove(Random(list_.size()));
      // The step may have removed the last entry, and Random can't choose among none.
      if (list_.empty()) break;
      TTreeEntry* entry = list_[static_cast<std::size_t>(Random(list_.size()))];
      tree_.SetCount(entry, Random(4) == 0);
      if (step % 3000 == 0) Check();
    }
    Check();
  }
}

TEST_F(CountedTree, FindsWhereAConditionBegins) {
  EXPECT_EQ(tree_.FindFirst([](TTreeEntry*) { return true; }), nullptr);
  for (int i = 0; i < 5000; ++i) Insert(i);
  // With every entry counting, CountBefore is the place in the list, so Find(place) is the
  // expected answer.
  for (TTreeEntry& entry : entries_) tree_.SetCount(&entry, 1);
  for (const int place : {0, 1, 63, 64, 2500, 4999}) {
    int calls = 0;
    // FindFirst relies on a condition that stays true once it has become true, as this one does.
    const auto isBehind = [&](TTreeEntry* entry) {
      ++calls;
      return tree_.CountBefore(entry) >= place;
    };
    EXPECT_EQ(tree_.FindFirst(isBehind), tree_.Find(place));
    // Halving 5000 entries takes about 13 calls, while a search from the start would need 2501 for
    // place 2500.
    EXPECT_LE(calls, 20);
  }
  EXPECT_EQ(tree_.FindFirst([](TTreeEntry*) { return false; }), nullptr);
}

}  // namespace
}  // namespace vornask
