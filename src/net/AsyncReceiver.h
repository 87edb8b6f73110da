// The thread that tells a connection's owner when there is something to read.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "net/Socket.h"

namespace vornask {

class TAsyncReceiver {
 public:
  ~TAsyncReceiver() { Set(nullptr, nullptr); }

  // As TQXVio::SetAsyncReceive describes it. No socket: the connection is closed.
  void Set(std::shared_ptr<const TSocket> socket, std::function<bool()> onReadable);
  void Wake();  // the handler is called once more, if there is one; from any thread

 private:
  void Run(const TSocket* socket);

  std::mutex settingLock_;  // held by who starts and ends the thread, never by the thread itself
  std::thread thread_;
  std::mutex wakeLock_;            // guards the pointer, which changes only while no thread runs
  std::unique_ptr<TSocket> wake_;  // readable when the thread shall end, or call the handler
  std::atomic<std::thread::id> runner_;
  std::atomic<bool> ended_ = false;

  // For the thread itself, and for who starts it.
  std::function<bool()> next_;  // the handler that takes the place of the running one, if any
  bool isReplaced_ = false;
};

}  // namespace vornask
