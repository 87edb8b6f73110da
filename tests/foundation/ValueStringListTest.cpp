/*
 * Checks lists of name and value pairs, and the exceptions for failed array operations. A list
 * keeps its pairs in the order they came and accepts duplicates until Sort is called; from then on
 * Add finds the place itself and refuses a name already there. Names are compared without regard
 * to case throughout.
 */
#include <gtest/gtest.h>

#include "foundation/QXTypes.h"
#include "foundation/ValueStringList.h"

namespace vornask {
namespace {

std::string Text(const TStrValueStringList& list) {
  std::string text;
  for (const auto& item : list) text += item.Name + "=" + item.Value + ";";
  return text;
}

TEST(ValueStringList, KeepsOrderAndDuplicatesUntilSorted) {
  TIntValueStringList list;
  EXPECT_EQ(list.Add("b", 1), 0);
  EXPECT_EQ(list.Add("a", 2), 1);
  EXPECT_EQ(list.Add("B", 3), 2);
  // Among duplicates the first one is found, here "b" at 0 and not "B" at 2.
  EXPECT_EQ(list.IndexOf("B"), 0);
  EXPECT_EQ(list.IndexOf("c"), -1);
  EXPECT_EQ(list.GetValue("A"), 2);
  std::int32_t value = 5;
  EXPECT_FALSE(list.TryGetValue("c", value));
  // A failed lookup overwrites the caller's 5 with 0.
  EXPECT_EQ(value, 0);
}

TEST(ValueStringList, ASortedListKeepsOrderAndRefusesDuplicates) {
  TStrValueStringList list;
  list.Add("c", "3");
  list.Add("a", "1");
  list.Sort();
  EXPECT_EQ(list.Add("b", "2"), 1);
  // A name that isn't there is added, in a sorted list at its place.
  list.SetValue("D", "4");
  try {
    list.Add("B", "x");
    FAIL();
  } catch (const Exception& error) {
    EXPECT_EQ(error.Message(), "String \"B\" is already in the list");
  }
  EXPECT_EQ(Text(list), "a=1;b=2;c=3;D=4;");
  for (const char* name : {"a", "B", "C", "d"}) EXPECT_GE(list.IndexOf(name), 0) << name;
  int index = 0;
  EXPECT_FALSE(list.Find("bb", index));
  // After a failed search the index tells where the name would go: "bb" belongs between "b" and
  // "c".
  EXPECT_EQ(index, 2);
}

TEST(ValueStringList, ReplacesRemovesAndCopies) {
  TStrValueStringList list;
  list.AddStrings(std::vector<std::string>{"x=1=2", "flag", "y=3"});
  // The first '=' separates, so "x" has the value "1=2". A text without one leaves a pair with
  // both sides empty, which Remove("") takes out below.
  EXPECT_EQ(Text(list), "x=1=2;=;y=3;");
  list.SetValue("X", "9");
  list.Remove("none");
  list.Remove("");
  EXPECT_EQ(Text(list), "x=9;y=3;");

  // The list is its own source, so the count must be fixed before the first pair is added, or the
  // loop would chase its own end.
  list.AddValueList(list);
  EXPECT_EQ(Text(list), "x=9;y=3;x=9;y=3;");
  list.Assign(list);
  EXPECT_EQ(list.GetCount(), 4);
  TStrValueStringList other;
  other.Add("old", "");
  other.Assign(list);
  EXPECT_EQ(Text(other), Text(list));

  EXPECT_THROW(list.GetName(4), ERangeError);
  EXPECT_THROW(list.Delete(-1), ERangeError);
}

TEST(ValueStringList, TellsItsOwnerOfChangesOnce) {
  int changes = 0;
  TStrValueStringList list;
  list.OnChange = [&](auto&) { ++changes; };
  list.Add("a", "1");
  list.SetValueFromIndex(0, "2");
  EXPECT_EQ(changes, 2);
  const TStrValueStringList copy = list;
  list.AddValueList(copy);
  EXPECT_EQ(changes, 3);

  list.Sort();
  // The list is sorted now, so the name "a" from the copy is a duplicate and is refused.
  EXPECT_THROW(list.AddValueList(copy), Exception);
  list.Delete(0);
  EXPECT_EQ(changes, 5);  // a list that failed halfway reports its change as well
}

TEST(ValueStringList, AListMayRefusePairs) {
  class TNamed : public TStrValueStringList {
    void CheckItem(std::string_view name, const std::string&) override {
      if (name.empty()) throw Exception("no name");
    }
  } list;
  // The hook runs before anything is stored, for Add as well as SetValue, so a refused pair leaves
  // the list empty.
  EXPECT_THROW(list.Add("", "1"), Exception);
  EXPECT_THROW(list.SetValue("", "1"), Exception);
  EXPECT_EQ(list.GetCount(), 0);
}

TEST(QXTypes, AFailedArrayOperationThrowsByItsCode) {
  EXPECT_NO_THROW(CheckSafeArrayResult(0));
  // These codes have the top bit set and exceed the range of int32_t, so they are written unsigned
  // and converted to the same bits.
  const auto failure = [](std::uint32_t code) { return static_cast<std::int32_t>(code); };
  EXPECT_THROW(CheckSafeArrayResult(failure(0x8002000D)), ESafeArrayLockedError);
  try {
    CheckSafeArrayResult(failure(0x8002000B));
    FAIL();
  } catch (const ESafeArrayBoundsError& error) {
    EXPECT_EQ(error.Message(), "Variant array bounds error");
    EXPECT_EQ(error.ErrorCode, failure(0x8002000B));
  }
  try {
    CheckSafeArrayResult(failure(0x80070057));
    FAIL();
  } catch (const ESafeArrayError& error) {
    // A code without an exception type of its own is shown in hex.
    EXPECT_EQ(error.Message(), "Unexpected variant or safe array error: 0x80070057");
  }
}

}  // namespace
}  // namespace vornask
