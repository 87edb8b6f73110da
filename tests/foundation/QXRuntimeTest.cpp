#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "foundation/Bytes.h"
#include "foundation/QXRuntime.h"

namespace vornask {
namespace {

TEST(QXRuntime, FindsItsOwnFile) {
  const auto self = std::filesystem::canonical("/proc/self/exe");
  EXPECT_EQ(GetModuleDirectory(), self.parent_path().string() + "/");
  EXPECT_EQ(GetModuleName(), self.filename());
}

TEST(QXRuntime, RunsMethodsInTheMainThreadWhereAHostOffersIt) {
  std::thread::id ranIn;
  const auto method = [&] { ranIn = std::this_thread::get_id(); };
  std::thread([&] {
    EXPECT_FALSE(IsMainThread());
    SynchronizeMethod(method);
    EXPECT_TRUE(IsCurrentThread(ranIn));
  }).join();
  EXPECT_FALSE(IsCurrentThread(ranIn));

  int passedOn = 0;
  SetMainThreadExecutor([&](const std::function<void()>& task) {
    ++passedOn;
    task();
  });
  std::thread([&] { SynchronizeMethod(method); }).join();
  EXPECT_EQ(passedOn, 1);
  EXPECT_TRUE(IsMainThread());
  SynchronizeMethod(method);
  EXPECT_EQ(passedOn, 1);
  EXPECT_EQ(ranIn, std::this_thread::get_id());
  SetMainThreadExecutor({});
}

TEST(QXRuntime, FindsALargeDivisor) {
  EXPECT_EQ(GreedyDivisor(60, 16), 15);
  EXPECT_EQ(GreedyDivisor(49, 10), 7);
  EXPECT_EQ(GreedyDivisor(64, 64), 64);
  EXPECT_EQ(GreedyDivisor(13, 100), 1);
  EXPECT_EQ(GreedyDivisor(0, 100), 1);
}

TEST(QXRuntime, HashesAsPublished) {
  // The published vectors count the length once; the seeds make up for the other three times.
  const auto text = AsBytes("Four score and seven years ago");
  EXPECT_EQ(Lookup3Hash(text, 0U - 90), 0x17770551U);
  EXPECT_EQ(Lookup3Hash(text, 1U - 90), 0xCD628161U);
  EXPECT_EQ(Lookup3Hash({}, 0), 0xDEADBEEFU);
}

}  // namespace
}  // namespace vornask
