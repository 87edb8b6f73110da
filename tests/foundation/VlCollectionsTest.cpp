#include <gtest/gtest.h>

#include "foundation/StreamUtils.h"
#include "foundation/VlCollection.h"
#include "foundation/VlPersistent.h"

namespace vornask {
namespace {

struct TLetter {
  std::string Text;
  std::string GetAsString() const { return Text; }
  void SetAsString(std::string_view text) {
    if (text == "bad") throw EVlError(TVlErrorCode::seInvalidCipherAlgorithm);
    Text = text;
  }
};

TEST(VlCollection, ReadsAndWritesAsOneText) {
  TVlCollection<TLetter> letters;
  int changes = 0;
  letters.OnChanged = [&](auto&) { ++changes; };
  letters.SetAsString(" A ,,B");
  EXPECT_EQ(letters.GetAsString(), "A,B");
  letters.SetAsString("A,B");
  EXPECT_EQ(changes, 1);
  EXPECT_THROW(letters.SetAsString("C,bad,D"), EVlError);
  EXPECT_EQ(letters.GetAsString(), "C");
  EXPECT_EQ(changes, 2);
}

struct TName : TVlPersistentValue<TName> {
  explicit TName(std::string text) : Text(std::move(text)) {}
  std::string Text;
};
struct TNumber : TVlPersistentValue<TNumber> {};

TEST(VlPersistentObjectList, OwnsItsItemsAndCopiesThem) {
  TVlPersistentObjectList<TVlPersistent> list;
  list.Add(std::make_unique<TName>("a"));
  list.Insert(0, std::make_unique<TNumber>());
  const auto copy = list;
  EXPECT_NE(&copy[1], &list[1]);
  EXPECT_EQ(dynamic_cast<const TName&>(copy[1]).Text, "a");
  EXPECT_EQ(list.IndexOf(copy[1]), list.kNone);
  EXPECT_EQ(list.IndexOf(list[1]), 1u);
  EXPECT_EQ(list.Remove(copy[1]), list.kNone);
  EXPECT_EQ(list.Remove(list[0]), 0u);
  EXPECT_EQ(list.GetCount(), 1u);
  EXPECT_EQ(copy.GetCount(), 2u);
  EXPECT_THROW(list.Add(nullptr), EVlError);

  list[0].Assign(TName("b"));
  EXPECT_EQ(dynamic_cast<TName&>(list[0]).Text, "b");
  try {
    list[0].Assign(copy[0]);
    FAIL();
  } catch (const EVlError& error) {
    EXPECT_EQ(error.Message(), "Cannot assign a TNumber to a TName");
  }
}

TEST(StreamUtils, ReadsLinesWithAnyEnd) {
  TMemoryStream stream;
  const std::string longLine(1024 + 16383, 'x');  // its CR LF lies across two reads
  TStreamUtils::WriteLine(stream, longLine + "\r");
  TStreamUtils::WriteLine(stream, "ab\rcd");
  stream.WriteBuffer(std::vector<std::uint8_t>{'\r', 'e'});
  stream.Seek(0, TSeekOrigin::soBeginning);
  std::string line;
  EXPECT_TRUE(TStreamUtils::ReadLine(stream, line));
  EXPECT_EQ(line, longLine);
  for (const char* expected : {"ab", "cd", "", "e", ""}) {
    EXPECT_EQ(TStreamUtils::ReadLine(stream, line), *expected != '\0');
    EXPECT_EQ(line, expected);
  }
  stream.Seek(-1, TSeekOrigin::soEnd);
  TStreamUtils::WriteLine(stream, "ab");
  stream.Seek(-3, TSeekOrigin::soEnd);
  EXPECT_TRUE(TStreamUtils::ReadLine(stream, line, 1));
  EXPECT_EQ(line, "a");
  EXPECT_TRUE(TStreamUtils::ReadLine(stream, line));
  EXPECT_EQ(line, "b");
  TMemoryStream latin({0xE9, '\n'});
  EXPECT_TRUE(TStreamUtils::ReadLine(latin, line, 10, Encoding::GetEncoding(28591)));
  EXPECT_EQ(line, "é");
}

}  // namespace
}  // namespace vornask
