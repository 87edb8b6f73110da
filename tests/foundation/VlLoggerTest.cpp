#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <thread>

#include "foundation/SimpleSemaphore.h"
#include "foundation/VlLogger.h"

namespace vornask {
namespace {

using std::chrono::milliseconds;

TEST(VlLogger, HandsTextsToItsHandlers) {
  std::string heard;
  TVlLogger logger;
  Log::Message1(&logger, "nobody listens");
  Log::Message1Fmt(nullptr, "%s", "nobody is there");
  logger.OnMessage2 = [&](TVlLogger& sender, std::string_view text) {
    heard += text;
    Log::Error(&sender, "again", nullptr);
  };
  logger.OnError = [&](TVlLogger&, std::string_view text, const std::exception*) { heard += text; };
  Log::Message2Fmt(&logger, "%d,", 5);
  EXPECT_EQ(heard, "5,again");
  const std::runtime_error error("cause");
  Log::ErrorFmt(&logger, &error, " %s", "failed");
  EXPECT_EQ(heard, "5,again failed\r\ncause");
}

TEST(VlLogger, AppendsToTheLogFile) {
  const auto before = std::filesystem::current_path();
  const auto directory =
      std::filesystem::temp_directory_path() /
      ("vornask-log-" + std::to_string(std::hash<std::thread::id>()(std::this_thread::get_id())));
  std::filesystem::create_directory(directory);
  std::filesystem::current_path(directory);
  WriteLogFile("one");
  WriteLogFile("two");
  std::ifstream file(LogFileName);
  const std::string text{std::istreambuf_iterator<char>(file), {}};
  std::filesystem::current_path(before);
  std::filesystem::remove_all(directory);
  EXPECT_TRUE(std::regex_match(text, std::regex("(\\d{4}-\\d\\d-\\d\\d( \\d\\d:\\d\\d:\\d\\d)?\t"
                                                "(one|two)\r\n){2}")))
      << text;
}

TEST(SimpleSemaphore, BelongsToOneThreadUntilReleasedAsOftenAsAcquired) {
  TSimpleSemaphore semaphore;
  const auto acquiredElsewhere = [&](milliseconds timeout) {
    bool acquired = false;
    std::thread([&] {
      acquired = semaphore.Acquire(timeout);
      if (acquired) semaphore.Release();
    }).join();
    return acquired;
  };
  EXPECT_TRUE(semaphore.Acquire(milliseconds(0)));
  EXPECT_TRUE(semaphore.Acquire(milliseconds(0)));
  semaphore.Release();
  EXPECT_FALSE(acquiredElsewhere(milliseconds(0)));
  EXPECT_FALSE(acquiredElsewhere(milliseconds(5)));
  std::thread([&] { EXPECT_THROW(semaphore.Release(), EAssertionFailed); }).join();
  semaphore.Release();
  EXPECT_TRUE(acquiredElsewhere(milliseconds(0)));
  EXPECT_THROW(semaphore.Release(), EAssertionFailed);
}

}  // namespace
}  // namespace vornask
