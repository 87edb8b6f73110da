/*
 * Checks TBlob, a run of bytes that can be null, carries a Unicode flag and can go back to an
 * earlier value. The first test makes random changes to a blob and to a std::string beside it and
 * compares the two after each step; the others fix single rules by example. Going back needs
 * EnableRollback first: from then on Cancel restores the last committed content, and UseRollback
 * merely shows it.
 */
#include <gtest/gtest.h>

#include <random>
#include <string>

#include "foundation/Exceptions.h"
#include "memdata/Blob.h"

namespace vornask {
namespace {

TEST(Blob, PartsAreReadAndWrittenLikeThoseOfAString) {
  // The fixed seed makes a failure come back at the same step.
  std::mt19937 random(2);
  TBlob blob;
  blob.EnableRollback();
  std::string model, committed;
  for (int step = 0; step < 20000; ++step) {
    const std::size_t position = random() % 300;
    const std::size_t count = random() % 60;
    switch (random() % 8) {
      case 0:
        blob.Truncate(position);
        // Truncate can only shorten, while SetSize below also lengthens, filling up with zero
        // bytes as resize does.
        if (position < model.size()) model.resize(position);
        break;
      case 1:
        if (random() % 8 == 0) {
          blob.SetSize(position);
          model.resize(position);
        }
        break;
      case 2: {
        std::vector<std::uint8_t> target(count);
        // Read returns how many bytes it got, which is fewer than asked near the end and none
        // behind it.
        target.resize(blob.Read(position, target));
        ASSERT_EQ(std::string(target.begin(), target.end()),
                  position < model.size() ? model.substr(position, count) : "");
        break;
      }
      case 3:
        if (random() % 2) {
          blob.Commit();
          committed = model;
        } else {
          blob.Cancel();
          model = committed;
        }
        break;
      default: {
        const std::string text(count, static_cast<char>('a' + step % 26));
        blob.Write(position, AsBytes(text));
        // A write behind the end leaves no gap: with 10 bytes and position 200 the text is
        // appended at 10.
        model.replace(std::min(position, model.size()), count, text);
      }
    }
    ASSERT_EQ(blob.GetAsString(), model);
  }
}

TEST(Blob, NullEmptyAndFilledAreTold) {
  TBlob blob;
  EXPECT_TRUE(blob.IsNull());
  blob.SetAsString("");
  EXPECT_FALSE(blob.IsNull());
  EXPECT_TRUE(blob.IsEmpty());
  blob.SetAsString("x");
  // Cutting everything off leaves an empty value, not a null one.
  blob.Truncate(0);
  EXPECT_FALSE(blob.IsNull());
  blob.Clear();
  EXPECT_TRUE(blob.IsNull());
}

TEST(Blob, TheOldValueCanBeSeenAndRestored) {
  TBlob blob;
  blob.SetAsString("old");
  EXPECT_FALSE(blob.CanRollback()) << "rollback isn't enabled yet";
  blob.EnableRollback();
  blob.SetIsUnicode(true);
  blob.SetAsString("new");
  blob.UseRollback(true);
  EXPECT_EQ(blob.GetAsString(), "old");
  // While the old value is on show, the blob refuses to be written.
  EXPECT_THROW(blob.SetAsString("x"), EAssertionFailed);
  EXPECT_EQ(blob.Clone(true, true)->GetAsString(), "old");
  blob.UseRollback(false);
  EXPECT_EQ(blob.GetAsString(), "new");
  blob.Cancel();
  EXPECT_FALSE(blob.CanRollback());
  // The flag was changed after rollback was enabled, so it goes back along with the content.
  EXPECT_FALSE(blob.IsUnicode());
  EXPECT_EQ(blob.GetAsString(), "old");
}

TEST(Blob, TextIsConvertedWhole) {
  TBlob blob;
  blob.SetAsWideString(u"é😀");
  EXPECT_EQ(blob.GetAsString(), "é😀");
  // Both encodings happen to take 6 bytes: 2 + 4 in UTF-8, and three units of 2 in UTF-16.
  EXPECT_EQ(blob.GetSize(), 6u);
  EXPECT_EQ(blob.GetSizeUni(), 6u);
  blob.SetIsUnicode(true);
  EXPECT_EQ(blob.GetSize(), 6u);
  EXPECT_EQ(blob.GetAsWideString(), u"é😀");
  EXPECT_EQ(blob.GetSizeAnsi(), 6u);
  // The cut falls inside the emoji's second unit, DE00, whose low byte 00 comes first and remains.
  blob.SetSize(5);  // half a code unit is completed with a zero byte
  EXPECT_EQ(blob.GetAsWideString(), std::u16string(u"é\xD83D") + char16_t(0x00));
}

TEST(Blob, AssignedValuesAreSharedAndCopiedOnesAreNot) {
  TBlob source, shared, copy;
  source.SetAsString("one");
  shared.Assign(source);
  copy.CopyFrom(source);
  source.SetAsString("two");
  EXPECT_EQ(shared.GetAsString(), "two");
  EXPECT_EQ(copy.GetAsString(), "one");
}

TEST(Blob, LineBreaks) {
  // A \r inside the text stays; one at the very end gets its \n only without Unicode. RemoveCR
  // need not restore the start: "\n\n\r\n" ends as three \n.
  struct {
    bool isUnicode;
    const char *before, *with, *without;
  } const cases[] = {
      {false, "a\nb", "a\r\nb", "a\nb"},
      {false, "\n\n\r\n", "\r\n\r\n\r\n", "\n\n\n"},
      {false, "a\rb\r", "a\rb\r\n", "a\rb\n"},
      {true, "é\r\r\n\r", "é\r\r\n\r", "é\r\n\r"},
  };
  for (const auto& test : cases) {
    TBlob blob(test.isUnicode);
    blob.SetAsString(test.before);
    blob.AddCR();
    EXPECT_EQ(blob.GetAsString(), test.with);
    blob.RemoveCR();
    EXPECT_EQ(blob.GetAsString(), test.without);
  }
}

TEST(Blob, StreamsAreLoadedWholeWhereverTheyStand) {
  TMemoryStream stream;
  TBlob blob;
  blob.SetAsString(std::string(200000, 'x') + "end");
  blob.SaveToStream(stream);
  TBlob loaded;
  // The stream is not rewound after the save.
  loaded.LoadFromStream(stream);
  EXPECT_EQ(loaded.GetAsString(), blob.GetAsString());
  blob.SetAsString("short");
  blob.SaveToStream(stream);
  // Saving again must drop the rest of the longer content.
  EXPECT_EQ(stream.GetSize(), 5);
}

}  // namespace
}  // namespace vornask
