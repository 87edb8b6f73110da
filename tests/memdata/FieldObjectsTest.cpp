/*
 * Checks fields whose content has an inner structure: texts that are read and written in parts,
 * and objects whose attributes appear as fields. The first tests count positions in bytes of the
 * encoding that the caller uses, whatever the field stores. The others build an object type by
 * hand, look up paths in it, and then let a table make child fields from it that pass values to
 * and from a TDBObject.
 */
#include <gtest/gtest.h>

#include <map>
#include <string>

#include "Table.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

TEST(BlobFields, PartsCountInTheCallersText) {
  TTable table({{"memo", dkWideMemo}});
  TFieldDesc& memo = table.Field(0);
  const TRecord record = table.AddRecord();
  EXPECT_EQ(table.GetBlobFieldSize(memo, record, false, false), 0u);
  table.WriteBlobField(memo, record, 0, AsBytes("aé😀b"), false);
  EXPECT_EQ(record.GetWideText(memo), u"aé😀b");
  // In UTF-8 the characters take 1 + 2 + 4 + 1 = 8 bytes. In UTF-16 the emoji needs two units, so
  // there are 5 units, or 10 bytes.
  EXPECT_EQ(table.GetBlobFieldSize(memo, record, false, false), 8u);
  EXPECT_EQ(table.GetBlobFieldSize(memo, record, false, true), 10u);
  // Byte 7 of the UTF-8 text is where "b" begins, so "cd" replaces it and makes the text one byte
  // longer.
  table.WriteBlobField(memo, record, 7, AsBytes("cd"), false);
  EXPECT_EQ(record.GetWideText(memo), u"aé😀cd");
  std::vector<std::uint8_t> read(4);
  // The text has 9 bytes now. From byte 7 on there are 2, fewer than the buffer could take, and
  // the result tells how many were read.
  EXPECT_EQ(table.ReadBlobField(memo, record, 7, read, false, false), 2u);
  EXPECT_EQ(read[1], 'd');
}

TEST(BlobFields, AreCutBetweenWholeCharactersAndKeepTheirOldValue) {
  TTable table({{"memo", dkMemo}});
  TFieldDesc& memo = table.Field(0);
  TRecord record = table.AddRecord();
  for (const bool asUnicode : {false, true}) {
    record.SetText(memo, "é😀b");
    // The emoji takes bytes 2 to 5 in both encodings. Position 5 in UTF-8 and 4 in UTF-16 both lie
    // within it, so it goes as a whole and "é" remains.
    table.TruncateBlobField(memo, record, asUnicode ? 4 : 5, asUnicode);  // inside the second
    EXPECT_EQ(record.GetText(memo), "é");
    EXPECT_EQ(table.GetFieldAsVariant(memo, record, true), "é😀b");
    EXPECT_EQ(table.GetFieldAsVariant(memo, record), "é");
  }
  for (const bool asUnicode : {false, true}) {
    record.SetText(memo, "é");
    // Cutting to nothing makes the field null, whereas writing an empty part below makes it empty
    // but not null.
    table.TruncateBlobField(memo, record, 0, asUnicode);
    EXPECT_TRUE(record.IsNull(memo));
  }
  table.WriteBlobField(memo, record, 0, {}, false);
  EXPECT_FALSE(record.IsNull(memo));
  record.SetText(memo, "é😀b");
  table.SetBlobFieldSize(memo, record, 5, false);
  EXPECT_EQ(record.GetText(memo), "é");
  // "é" has 2 bytes, so a size of 3 adds a zero byte. The expected text needs its length stated,
  // as a plain literal would end at the zero.
  table.SetBlobFieldSize(memo, record, 3, false);
  EXPECT_EQ(record.GetText(memo), std::string_view("é\0", 3));
}

// ADDRESS {CITY, LINES: array of 3 elements {X}}
Ref<TObjectType> AddressType() {
  // The attribute is held by pointer, so the returned reference stays valid when the list of
  // attributes grows.
  const auto add = [](TObjectType& type, const char* name, TDataType kind) -> TAttribute& {
    type.Attributes.push_back(std::make_unique<TAttribute>());
    type.Attributes.back()->Name = name;
    type.Attributes.back()->DataType = kind;
    return *type.Attributes.back();
  };
  auto line = MakeRef<TObjectType>();
  add(*line, "X", dkInt32);
  auto lines = MakeRef<TObjectType>();
  lines->DataType = dkTable;
  lines->Size = 3;
  // A collection describes its elements with a single attribute, whose type they share; Size is
  // their number.
  add(*lines, "ELEMENT", dkObject).ObjectType = line;
  auto address = MakeRef<TObjectType>();
  add(*address, "City", dkString);
  add(*address, "Lines", dkTable).ObjectType = lines;
  return address;
}

TEST(ObjectTypes, PathsLeadToAttributes) {
  const Ref<TObjectType> address = AddressType();
  // An empty name marks a path that leads nowhere, and index -1 a last step without an element
  // number. Upper and lower case are the same, blanks are skipped, and the dot after a bracket may
  // be missing.
  struct {
    const char *path, *name;
    std::int32_t index;
  } const cases[] = {{"CITY", "City", -1},      {"lines[2]", "ELEMENT", 2}, {"Lines[1].x", "X", -1},
                     {" Lines. [1]x", "X", -1}, {"City.X", "", 0},          {"Lines[2", "", 0},
                     {"Lines[x]", "", 0},       {"Street", "", 0},          {"", "", 0},
                     {"Lines.", "", 0}};
  for (const auto& test : cases) {
    const auto steps = address->FindAttributeChain(test.path);
    ASSERT_EQ(steps.empty(), *test.name == 0) << test.path;
    // An empty chain has no last step to look at.
    if (steps.empty()) continue;
    EXPECT_EQ(steps.back().Attribute->Name, test.name) << test.path;
    EXPECT_EQ(steps.back().Index, test.index) << test.path;
  }
  // The chain is written with the names as declared and with the dot put in: "lines[2]X" becomes
  // "Lines[2].X".
  EXPECT_EQ(AttributeChainAsString(address->AttributeChainByName("lines[2]X")), "Lines[2].X");
  EXPECT_THROW(address->AttributeByName("Street"), Exception);
}

struct TAddress : TDBObject {
  // The transparent comparison lets find take a string_view without making a string of it.
  std::map<std::string, TVariant, std::less<>> Values;
  TVariant GetAttributeValue(std::string_view path) const override {
    const auto it = Values.find(path);
    return it == Values.end() ? TVariant::Null() : it->second;
  }
  void SetAttributeValue(std::string_view path, const TVariant& value) override {
    Values.insert_or_assign(std::string(path), value);
  }
  bool GetAttrIsNull(std::string_view path) const override { return !Values.contains(path); }
};

TEST(ObjectTypes, AttributesAreChildFields) {
  TTable table({{"address", dkObject}});
  table.AutoInitFields = false;
  table.Field(0).ActualName = "address";
  table.CreateObjectFields(*AddressType(), &table.Field(0));
  table.InitFieldDescs();
  // 1 + 2 + 3 + 3 = 9.
  ASSERT_EQ(table.GetFields().Count(), 9);  // the field, City, Lines, 3 elements with an X each
  const TFieldDesc& x = table.FieldByName("address.Lines[1].X");
  TRecord record = table.AddRecord();
  // As long as the record holds no object, its child fields are null.
  EXPECT_TRUE(table.GetNull(x, record));
  auto address = MakeRef<TAddress>();
  record.SetObject(table.Field(0), address);
  table.PutFieldAsVariant(x, record, "12");
  // The object is asked with the path below its own field, so "address." is not part of the key.
  EXPECT_EQ(address->Values["Lines[1].X"], 12);
  EXPECT_EQ(table.GetFieldAsVariant(x, record), 12);
  EXPECT_FALSE(table.GetNull(x, record));

  TTable small({{"address", dkObject}});
  small.SingleElementCollections = true;
  small.CreateObjectFields(*AddressType(), &small.Field(0));
  // One element stands for the collection, which leaves the field, City, Lines, the element and
  // its X.
  EXPECT_EQ(small.GetFields().Count(), 5);
}

}  // namespace
}  // namespace vornask
