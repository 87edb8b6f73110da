/*
 * Checks the tree of JSON values itself: searching by name and path, changing it, copying,
 * assigning and comparing. Trees mostly come from text, are changed through references to their
 * nodes, and are compared again as text. Paths and contexts depend on a value's place in its tree,
 * so several tests change the tree first and ask afterwards. Two tests set bounds on time and
 * memory.
 */
#include <gtest/gtest.h>
#include <malloc.h>

#include <ctime>

#include "foundation/OperationExceptions.h"
#include "json/VlJson.h"

namespace vornask {
namespace {

std::unique_ptr<TJSONObject> ReadObject(std::string_view text) {
  // The cast gives null for a root of another kind, and callers use the result unchecked, so the
  // text must be that of an object.
  return std::unique_ptr<TJSONObject>(dynamic_cast<TJSONObject*>(DeserializeText(text).release()));
}

TEST(VlJson, FindsValuesByNameAndPath) {
  const auto object = ReadObject(R"({"A":{"b":[1,{"c":"x"}]},"name":1,"NAME":2})");
  // Case is ignored and the first match wins, so this finds "name" with 1, not "NAME" with 2.
  EXPECT_EQ(object->FindPair("Name")->Value->AsString(), "1");
  EXPECT_EQ(object->FindPair("b"), nullptr);  // members only
  EXPECT_EQ(object->FindValue("a.B.0")->AsString(), "1");
  // A single name is also searched for in deeper levels; the path then shows the names as they are
  // spelled in the tree.
  EXPECT_EQ(object->FindValue("c")->AsString(), "x");
  EXPECT_EQ(object->FindValue("c")->GetPath(), "A.b.1.c");
  EXPECT_EQ(object->FindValue("0"), nullptr);  // elements have no names
  EXPECT_EQ(
      ReadObject(R"({"f":{"$code":"","$scope":{"x":5}}})")->FindValue("f.scope.x")->AsString(),
      "5");
}

TEST(VlJson, PathsFollowTheTree) {
  const auto object = ReadObject(R"({"a":[1,2,3]})");
  auto& array = dynamic_cast<TJSONArray&>(*object->FindValue("a"));
  const TJSONValue& last = array.GetItem(2);
  // The reference to the last element must survive the removal, and its index drops from 2 to 1.
  array.RemoveElement(array.GetItem(0));
  object->SetPath("root");
  EXPECT_EQ(last.GetPath(), "root.a.1");
  const TJSONValuePtr copy = array.Clone();
  // A copy remembers the path it had in the tree, although it has no parent.
  EXPECT_EQ(copy->GetItem(1).GetPath(), "root.a.1");
  EXPECT_EQ(copy->GetParent(), nullptr);
}

TEST(VlJson, FindsThePathsOfManyElementsQuickly) {
  TJSONArray array;
  constexpr std::size_t kCount = 200'000;
  for (std::size_t i = 0; i < kCount; ++i) array.AddElement(std::make_unique<TJSONNull>());
  const std::clock_t start = std::clock();
  // Finding each index by a search from the front would take about 200,000 * 200,000 / 2 = 20
  // billion steps; the limit is processor time and leaves ample room for slow machines.
  for (std::size_t i = 0; i < kCount; ++i)
    ASSERT_EQ(array.GetItem(i).Clone()->GetPath(), std::to_string(i));
  EXPECT_LT(std::clock() - start, 30 * CLOCKS_PER_SEC);
}

TEST(VlJson, SmallDocumentsTakeLittleMemory) {
  const auto used = [] { return ::mallinfo2().uordblks; };
  const std::size_t before = used();
  if (before == 0) GTEST_SKIP() << "a sanitizer's memory isn't counted";
  constexpr std::size_t kCount = 1000;
  std::vector<TJSONValuePtr> kept(kCount);
  // The values are kept, so their memory is still in use when it is measured; the limit is 200
  // bytes for each document.
  for (TJSONValuePtr& value : kept) value = DeserializeText("[]");
  EXPECT_LT(used() - before, kCount * 200);
}

TEST(VlJson, CountsAnewWhenManyWereRemoved) {
  TJSONArray array;
  for (int i = 0; i < 1000; ++i) array.AddElement(std::make_unique<TJSONInt32>(i));
  // After a removal the next element slides into place i and the loop steps over it: 0 goes, 1
  // moves up, then 2 goes. The odd numbers remain, so element i holds 2 * i + 1.
  for (std::size_t i = 0; i < array.GetCount(); ++i) {  // the even ones
    array.RemoveElement(array.GetItem(i));
    EXPECT_EQ(array.GetItem(array.GetCount() - 1).GetPath(), std::to_string(array.GetCount() - 1));
  }
  ASSERT_EQ(array.GetCount(), 500u);
  for (std::size_t i = 0; i < 500; ++i) {
    EXPECT_EQ(array.GetItem(i).AsString(), std::to_string(2 * i + 1));
    EXPECT_EQ(array.GetItem(i).GetPath(), std::to_string(i));
  }
}

TEST(VlJson, ReplacesValuesAndNames) {
  const auto object = ReadObject(R"({"a":1,"b":[2,3]})");
  object->SetItem(0, std::make_unique<TJSONBoolean>(true));
  object->SetItemName(0, "c");
  auto& array = dynamic_cast<TJSONArray&>(object->GetItem(1));
  // The new value comes from a text that is gone after this line, so it must not depend on the
  // source of the tree it joins.
  array.SetItem(1, DeserializeText(R"({"d":"a text of its own document"})"));
  EXPECT_EQ(object->AsString(), R"({"c":true,"b":[2,{"d":"a text of its own document"}]})");
  EXPECT_EQ(object->FindValue("d")->GetPath(), "b.1.d");
  // The index equals the count; setting an item replaces one and never appends.
  EXPECT_THROW(array.SetItem(2, std::make_unique<TJSONNull>()), std::exception);
  array.Clear();
  EXPECT_EQ(object->AsString(), R"({"c":true,"b":[]})");
}

TEST(VlJson, ContextBelongsToTheTree) {
  int context = 0;
  const auto object = ReadObject(R"({"a":[1]})");
  // Set once at the root, the pointer is seen from every level below and goes along into a copy.
  // The caller keeps ownership of what it points to.
  object->SetContext(&context);
  EXPECT_EQ(object->FindValue("a.0")->GetContext(), &context);
  EXPECT_EQ(object->Clone()->GetItem(0).GetContext(), &context);
}

TEST(VlJson, AssignsToTheMembersThatExist) {
  const auto target = ReadObject(R"({"a":1,"c":[1,2],"f":{"$code":"x","$scope":{"y":1}}})");
  // Members are matched by name and elements by index: b is missing in the target and isn't added,
  // and [1,2] with [7] becomes [7,2]. A value of another kind is refused.
  target->Assign(*ReadObject(R"({"a":5,"b":2,"c":[7],"f":{"$code":"z","$scope":{"y":2}}})"));
  EXPECT_EQ(target->AsString(), R"({"a":5,"c":[7,2],"f":{"$code":"z","$scope":{"y":2}}})");
  EXPECT_THROW(target->Assign(*ReadObject(R"({"a":true})")), JSONException);
}

// Values don't count, so 1 equals 2 here. The order of members, their exact case and the length of
// arrays do, unlike in the search by name.
TEST(VlJson, ComparesKindsAndNames) {
  const auto object = ReadObject(R"({"a":1,"b":[true]})");
  EXPECT_TRUE(object->IsEqual(*ReadObject(R"({"a":2,"b":[false]})")));
  for (const char* other : {R"({"b":[true],"a":1})", R"({"A":1,"b":[true]})", R"({"a":1,"b":[1]})",
                            R"({"a":1,"b":[]})", R"({"a":1})"})
    EXPECT_FALSE(object->IsEqual(*ReadObject(other))) << other;
}

TEST(VlJson, RemovesPairs) {
  const auto object = ReadObject(R"({"a":1,"b":2})");
  object->RemovePair(*object->FindPair("a"));
  EXPECT_EQ(object->AsString(), R"({"b":2})");
  EXPECT_THROW(object->AddPair("c", nullptr), JSONException);
}

TEST(VlJson, ConvertsDates) {
  TJSONDateTime moment;
  // Lies six hours before 1899-12-30, the day from which dates count, so the day is negative while
  // the time still runs forward from midnight.
  moment.SetValue(EncodeDateTime({1899, 12, 29}, {18, 0, 0, 1}));
  EXPECT_EQ(moment.AsString(), R"({"$date":"1899-12-29T18:00:00.001Z"})");
  EXPECT_EQ(DecodeTime(moment.GetValue()), (TTimeParts{18, 0, 0, 1}));
}

}  // namespace
}  // namespace vornask
