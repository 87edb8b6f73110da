#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <future>
#include <semaphore>

#include "LocalPeers.h"
#include "net/AsyncEvents.h"
#include "net/VlThread.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlEventCallMode;

TEST(AsyncEvents, RunInTheirOrderOnAThreadOfTheirOwn) {
  const auto events = TAsyncEvents::Shared();
  EXPECT_EQ(TAsyncEvents::Shared(), events);
  std::vector<int> order;
  std::promise<std::thread::id> thread;
  events->Notify(ecAsynchronous, nullptr, [&] { order.push_back(1); });
  events->Notify(ecAsynchronous, nullptr, [] { throw std::runtime_error("lost"); });
  events->Notify(ecAsynchronous, nullptr, [&] {
    order.push_back(2);
    thread.set_value(std::this_thread::get_id());
  });
  EXPECT_NE(thread.get_future().get(), std::this_thread::get_id());
  EXPECT_EQ(order, (std::vector<int>{1, 2}));
  bool called = false;
  events->Notify(ecDirectly, nullptr, [&] { called = true; });
  EXPECT_TRUE(called);
}

TEST(AsyncEvents, AfterCancelNothingOfTheirOwnerRuns) {
  const auto events = TAsyncEvents::Shared();
  std::promise<void> entered, others;
  std::atomic<int> calls = 0;
  const int owner = 0, other = 0;
  events->Notify(ecAsynchronous, &owner, [&] {
    entered.set_value();
    std::this_thread::sleep_for(20ms);
    events->Cancel(&owner);  // from the event itself it doesn't wait
    ++calls;
  });
  events->Notify(ecAsynchronous, &owner, [&] { ++calls; });
  events->Notify(ecAsynchronous, &other, [&] { others.set_value(); });
  entered.get_future().get();
  events->Cancel(&owner);
  EXPECT_EQ(calls, 1);
  others.get_future().get();
}

TEST(AsyncEvents, TheLastHolderEndsTheThreadEvenWhenItIsAnEvent) {
  const long threads = CountThreads();
  TAsyncEvents::Shared();
  EXPECT_TRUE(HaveThreadsEnded(threads));

  std::promise<void> gone;
  auto events = TAsyncEvents::Shared();
  TAsyncEvents* const queue = events.get();
  std::promise<std::shared_ptr<TAsyncEvents>> last;
  queue->Notify(ecAsynchronous, nullptr, [&] {
    last.get_future().get().reset();
    gone.set_value();
  });
  last.set_value(std::move(events));
  gone.get_future().get();
  EXPECT_TRUE(HaveThreadsEnded(threads));
}

TEST(AsyncEvents, ReachOwnersInAForkedProcessToo) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "the thread sanitizer lets no forked process start threads";
#endif
  const auto events = TAsyncEvents::Shared();
  const pid_t child = ::fork();
  if (child == 0) {
    ::alarm(60);
    std::promise<void> called;
    const auto own = TAsyncEvents::Shared();
    own->Notify(ecAsynchronous, nullptr, [&] { called.set_value(); });
    called.get_future().wait();
    ::_exit(0);
  }
  int status = -1;
  ::waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST(IntervalThread, WorksAtTheTimesThatItSetsAndWhenItIsWoken) {
  std::counting_semaphore calls(0);
  int count = 0;
  const auto start = TDeadline::TClock::now();
  TIntervalThread thread([&] {
    calls.release();
    return ++count < 3 ? TDeadline::After(20ms) : TDeadline::Never();
  });
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(calls.try_acquire_for(10s));
  EXPECT_GE(TDeadline::TClock::now() - start, 40ms);
  EXPECT_FALSE(calls.try_acquire_for(50ms));
  thread.Wake();
  EXPECT_TRUE(calls.try_acquire_for(10s));
}

}  // namespace
}  // namespace vornask
