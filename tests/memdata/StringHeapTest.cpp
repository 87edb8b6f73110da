#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <random>
#include <set>
#include <string>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"
#include "memdata/StringHeap.h"

namespace vornask {
namespace {

std::byte* NewText(TStringHeap& heap, const std::string& text) {
  std::byte* buffer = heap.NewBuf(text.size());
  std::memcpy(buffer, text.data(), text.size());
  return buffer;
}

std::string TextAt(const std::byte* buffer, std::size_t size) {
  return {reinterpret_cast<const char*>(buffer), size};
}

TEST(StringHeap, BuffersKeepTheirContentWhileOthersComeAndGo) {
  std::mt19937 random(1);
  TStringHeap heap;
  struct TExpected {
    std::string text;
    int references;
  };
  std::map<std::byte*, TExpected> live;
  const auto pick = [&] { return std::next(live.begin(), random() % live.size()); };
  for (int step = 0; step < 50000; ++step) {
    const int action = live.empty() ? 0 : random() % 5;
    if (action <= 1) {
      const std::size_t size = random() % 50 == 0 ? 1990 + random() % 4000 : 1 + random() % 100;
      std::string text(size, static_cast<char>('a' + step % 26));
      std::byte* buffer = NewText(heap, text);
      ASSERT_EQ(reinterpret_cast<std::uintptr_t>(buffer) % alignof(char16_t), 0u);
      ASSERT_TRUE(live.emplace(buffer, TExpected{text, 1}).second) << "a live buffer given twice";
    } else if (action == 2) {
      const auto it = pick();
      TStringHeap::AddRefStr(it->first);
      ++it->second.references;
    } else {
      const auto it = pick();
      ASSERT_EQ(TextAt(it->first, it->second.text.size()), it->second.text);
      heap.DisposeBuf(it->first);
      if (--it->second.references == 0) live.erase(it);
    }
    if (step % 20000 == 19999) {
      heap.Clear();
      live.clear();
    }
  }
}

TEST(StringHeap, TextsAreConvertedAndMostlyShared) {
  const std::u16string texts[] = {
      u"", u"a", u"Město", u"ABC Ltd.", u"😀 and more", u"Praha 1", std::u16string(700, u'é')};
  TStringHeap heap;
  std::map<std::u16string, std::set<std::byte*>> buffers;
  for (int round = 0; round < 2000; ++round) {
    heap.NewUtf8(u"Number " + std::u16string(5, static_cast<char16_t>(u'0' + round)));
    for (const std::u16string& text : texts) {
      std::byte* buffer = heap.NewUtf8(text);
      ASSERT_EQ(TextAt(buffer, TStringHeap::Content(buffer).size()), Utf16ToUtf8(text));
      buffers[text].insert(buffer);
      if (round % 3 == 0) heap.DisposeBuf(buffer);  // the others keep theirs
    }
  }
  EXPECT_LT(buffers[u"Praha 1"].size(), 100u);
}

TEST(StringHeap, ClearFreesEverythingAndStartsANewGeneration) {
  TStringHeap heap;
  heap.NewBuf(10);
  heap.NewBuf(100000);
  const std::uint64_t generation = heap.Generation();
  EXPECT_FALSE(heap.Empty());
  heap.Clear();
  EXPECT_TRUE(heap.Empty());
  EXPECT_NE(heap.Generation(), generation);
}

TEST(StringHeap, AFreedBufferIsReusedForItsSizeOnly) {
  TStringHeap heap;
  std::byte* buffer = heap.NewBuf(20);
  heap.DisposeBuf(buffer);
  EXPECT_NE(heap.NewBuf(8), buffer);
  EXPECT_EQ(heap.NewBuf(19), buffer);
  heap.DisposeBuf(buffer);
  EXPECT_EQ(heap.NewUtf8(u"twenty characters..."), buffer);
  EXPECT_EQ(TextAt(buffer, 20), "twenty characters...");
}

TEST(StringHeap, BrokenCountsAreFound) {
  TStringHeap heap;
  std::byte* buffer = heap.NewBuf(20);
  heap.DisposeBuf(buffer);
  EXPECT_THROW(heap.DisposeBuf(buffer), EAssertionFailed);
  EXPECT_THROW(TStringHeap::AddRefStr(buffer), EAssertionFailed);
  heap.DisposeBuf(nullptr);
  EXPECT_EQ(heap.NewBuf(0), nullptr);
}

}  // namespace
}  // namespace vornask
