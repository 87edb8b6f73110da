/*
 * Runs events one after another on a single background thread that all holders of the shared
 * object use. Notify appends to Waiting, and the thread moves each entry to Running, calls it
 * without the lock and then wakes those who wait in Cancel. The thread holds the queue too, so the
 * queue can outlive the TAsyncEvents object.
 */
#include "net/AsyncEvents.h"

#include <unistd.h>

#include <condition_variable>
#include <exception>
#include <iterator>
#include <list>
#include <mutex>
#include <thread>
#include <utility>

namespace vornask {

struct TAsyncEvents::TQueue {
  struct TEntry {
    const void* Owner;
    std::function<void()> Event;
  };

  std::mutex Lock;
  std::condition_variable Changed;
  std::list<TEntry> Waiting;
  std::list<TEntry> Running;  // at most one
  bool IsEnding = false;
  std::thread Thread;

  void Run() {
    std::unique_lock guard(Lock);
    for (;;) {
      Changed.wait(guard, [this] { return IsEnding || !Waiting.empty(); });
      // Reached with nothing waiting only when IsEnding is set, so events already queued still run
      // before the thread ends.
      if (Waiting.empty()) return;
      Running.splice(Running.end(), Waiting, Waiting.begin());
      guard.unlock();
      try {
        Running.front().Event();
      } catch (const std::exception&) {
      }
      // The entry itself stays in Running until the lock is taken again, so Cancel also waits for
      // what the event held to be destroyed.
      Running.front().Event = nullptr;  // what it holds may use the queue while it goes
      guard.lock();
      Running.clear();
      Changed.notify_all();
    }
  }
};

std::shared_ptr<TAsyncEvents> TAsyncEvents::Shared() {
  // Never destroyed, so that Shared still works while static objects go at the end of the process.
  static std::mutex& lock = *new std::mutex;
  static std::weak_ptr<TAsyncEvents>& current = *new std::weak_ptr<TAsyncEvents>;
  static pid_t process = 0;
  const std::lock_guard guard(lock);
  // The parent's thread isn't here after a fork.
  if (const pid_t own = ::getpid(); std::exchange(process, own) != own) current.reset();
  std::shared_ptr<TAsyncEvents> events = current.lock();
  if (!events) current = events = std::shared_ptr<TAsyncEvents>(new TAsyncEvents);
  return events;
}

TAsyncEvents::TAsyncEvents() : queue_(std::make_shared<TQueue>()) {
  queue_->Thread = std::thread([queue = queue_] { queue->Run(); });
}

TAsyncEvents::~TAsyncEvents() {
  {
    const std::lock_guard guard(queue_->Lock);
    queue_->IsEnding = true;
    queue_->Changed.notify_all();
  }
  // The last holder may have been an event. Then the thread ends by itself, with the queue.
  if (queue_->Thread.get_id() == std::this_thread::get_id())
    queue_->Thread.detach();
  else
    queue_->Thread.join();
}

void TAsyncEvents::Notify(TVlEventCallMode mode, const void* owner, std::function<void()> event) {
  // In the other modes the event runs in the caller's thread, and its exceptions reach the caller.
  if (mode != TVlEventCallMode::ecAsynchronous) return event();
  const std::lock_guard guard(queue_->Lock);
  queue_->Waiting.push_back({owner, std::move(event)});
  queue_->Changed.notify_all();
}

void TAsyncEvents::Cancel(const void* owner) {
  std::list<TQueue::TEntry> cancelled;  // destroyed after the lock is free
  std::unique_lock guard(queue_->Lock);
  for (auto each = queue_->Waiting.begin(); each != queue_->Waiting.end();) {
    const auto next = std::next(each);
    if (each->Owner == owner) cancelled.splice(cancelled.end(), queue_->Waiting, each);
    each = next;
  }
  // Called from an event, it would wait for that very event to end.
  if (queue_->Thread.get_id() == std::this_thread::get_id()) return;
  // The lock is free during the wait, and what the owner queues then isn't removed: it must have
  // stopped notifying before.
  queue_->Changed.wait(
      guard, [&] { return queue_->Running.empty() || queue_->Running.front().Owner != owner; });
  guard.unlock();
}

}  // namespace vornask
