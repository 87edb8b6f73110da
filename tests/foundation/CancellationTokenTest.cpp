#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "foundation/CancellationToken.h"
#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

void Count(void* counter) { ++*static_cast<int*>(counter); }

TEST(CancellationToken, RunsEachRegisteredCallbackOnce) {
  TVlCancellationToken token;
  int first = 0, second = 0, removed = 0;
  token.Register(Count, &first);
  token.Register(Count, &first);
  token.Register(Count, &second);
  token.Register(Count, &removed);
  token.Unregister(Count, &removed);
  EXPECT_NO_THROW(token.ThrowIfCancellationRequested());
  token.Cancel();
  token.Cancel();
  EXPECT_EQ(first, 1);
  EXPECT_EQ(second, 1);
  EXPECT_EQ(removed, 0);

  token.Register(Count, &first);
  EXPECT_EQ(first, 2);
  token.Reset();
  token.Register(Count, &first);
  EXPECT_EQ(first, 2);
}

TEST(CancellationToken, ReportsEveryFailingCallback) {
  TVlCancellationToken token;
  int called = 0;
  token.Register([](void*) { throw JSONException("a"); }, nullptr);
  token.Register([](void*) { throw std::runtime_error("b"); }, nullptr);
  token.Register(Count, &called);
  try {
    token.Cancel();
    FAIL();
  } catch (const AggregateException& error) {
    EXPECT_EQ(error.Message(), "a\r\nb");
    ASSERT_EQ(error.InnerExceptions.size(), 2u);
    EXPECT_THROW(std::rethrow_exception(error.InnerExceptions[0]), JSONException);
  }
  EXPECT_EQ(called, 1);
  EXPECT_TRUE(token.IsCancellationRequested());
}

TEST(CancellationToken, EndsAWaitAtOnce) {
  TVlCancellationToken token;
  EXPECT_NO_THROW(token.Wait(1ms));
  std::thread other([&] { token.Cancel(); });
  EXPECT_THROW(token.Wait(1h), OperationCanceledException);
  other.join();
}

TEST(CancellationToken, ACallbackMayUnregisterOneThatStillWaits) {
  struct TOwner {
    TVlCancellationToken Token;
    int Called = 0;
  } owner;
  const auto unregister = [](void* data) {
    auto& owner = *static_cast<TOwner*>(data);
    owner.Token.Unregister(Count, &owner.Called);
  };
  owner.Token.Register(unregister, &owner);
  owner.Token.Register(Count, &owner.Called);
  owner.Token.Cancel();
  EXPECT_EQ(owner.Called, 0);
}

TEST(CancellationGuard, ItsEndWaitsForAnInterruptInAnotherThread) {
  TVlCancellationToken token;
  TEvent entered;
  std::atomic<bool> done = false;
  std::thread other;
  {
    const TCancellationGuard guard(&token, [&] {
      entered.SetEvent();
      std::this_thread::sleep_for(20ms);
      done = true;
    });
    other = std::thread([&] { token.Cancel(); });
    entered.Wait();
  }
  EXPECT_TRUE(done);
  other.join();
}

TEST(CancellationGuard, InterruptsOnlyWhileItLives) {
  TVlCancellationToken token;
  int interrupts = 0;
  {
    const TCancellationGuard guard(&token, [&] { ++interrupts; });
  }
  token.Cancel();
  EXPECT_EQ(interrupts, 0);
  const TCancellationGuard late(&token, [&] { ++interrupts; });
  EXPECT_EQ(interrupts, 1);
  const TCancellationGuard none(nullptr, [&] { ++interrupts; });
  EXPECT_EQ(interrupts, 1);
}

TEST(Event, AWaitWithoutLimitWaits) {
  for (const auto timeout : {std::chrono::milliseconds::max(), std::chrono::milliseconds(1h)}) {
    TEvent event;
    std::thread other([&] {
      std::this_thread::sleep_for(5ms);
      event.SetEvent();
    });
    EXPECT_TRUE(event.WaitFor(timeout));
    other.join();
  }
  EXPECT_FALSE(TEvent().WaitFor(1ms));
}

}  // namespace
}  // namespace vornask
