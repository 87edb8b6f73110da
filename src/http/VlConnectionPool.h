// Connections that outlive the request they were made for.
//
// There is a pool for each set of parameters. It lends connections, keeps those that come back, and
// limits how many are lent at a time. While any are kept, a thread closes those that nobody used
// for some minutes, that died or that are too many. For all threads.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "http/VlSecureConnection.h"

namespace vornask {

class TVlConnectionPool {
 public:
  struct TKept {
    std::unique_ptr<TQXVio> Vio;
    TDeadline::TClock::time_point OpenTime, ReturnTime;
  };

  explicit TVlConnectionPool(const TVlSecureConnectionParameters& parameters)
      : parameters_(parameters) {}

  const TVlSecureConnectionParameters& GetParameters() const { return parameters_; }

  // Waits until one more may be lent and answers a live connection, or an empty one when none is
  // kept. Exception "Maximum connections reached in pool"
  TKept Take(const TDeadline& deadline, TVlCancellationToken* token);
  void Put(TKept connection);  // an empty one only makes room
  void Validate();             // closes what isn't worth keeping
  std::size_t GetIdleCount() const {
    const std::lock_guard guard(lock_);
    return idle_.size();
  }

 private:
  TKept TakeOldest();
  bool IsTooOld(const TKept& connection) const;

  const TVlSecureConnectionParameters parameters_;
  mutable std::mutex lock_;  // guards what follows; connections are checked and closed without it
  std::condition_variable returned_;
  std::deque<TKept> idle_;  // the one that came back first is used first
  int lentCount_ = 0;
  int surplus_ = 0;  // idle ones beyond MinPoolSize, as the last Validate found them
};

class TVlConnectionPoolManager {
 public:
  static TVlConnectionPoolManager& Instance();  // a forked process has one of its own

  // New ones aren't open yet.
  std::unique_ptr<TVlSecureConnection> GetConnection(
      const TVlSecureConnectionParameters& parameters, const TDeadline& deadline,
      TVlCancellationToken* token);
  // Closes all that is kept and ends the thread. What is lent is closed when it comes back.
  void Clear();

 private:
  using TPoolPtr = std::shared_ptr<TVlConnectionPool>;

  TPoolPtr FindPool(const TVlSecureConnectionParameters& parameters);
  void StartValidating(const TPoolPtr& pool);
  void ValidateRegularly();

  const unsigned forkCount_ = GetForkCount();
  std::mutex lock_;              // guards what follows
  std::vector<TPoolPtr> pools_;  // the one used last is last
  std::thread thread_;
  bool isValidating_ = false, isEnding_ = false;
  std::condition_variable ending_;
};

}  // namespace vornask
