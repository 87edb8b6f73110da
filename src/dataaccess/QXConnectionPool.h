// Keeps open connections for reuse. Whoever needs a connection makes one that isn't open yet and
// asks the manager with it: the answer is an idle, open connection that was made with the same
// parameters, or the caller's own, which belongs to their pool from now on. Either is given back
// with TQXConnection::ReturnToPool or simply destroyed.
// All operations may be called from any thread. No lock is held while a connection is opened,
// checked or closed.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "dataaccess/QXConnection.h"
#include "foundation/TransportOptions.h"

namespace vornask {

// What a connection is like, and how its pool treats it. Connections with equal parameters share a
// pool.
struct TQXConnectionParameters {
  std::int32_t PoolId = 0;
  std::string ConnectionString;
  std::string Username;  // compared without regard to case, as is Server
  std::string Server;
  std::string Password;
  THttpOptions HttpOptions;
  TProxyOptions ProxyOptions;
  TSSLOptions SSLOptions;

  std::int32_t MinPoolSize = 0;         // idle connections that a shrinking pool keeps
  std::int32_t MaxPoolSize = 100;       // connections that may be idle, and lent if that is limited
  std::int32_t ConnectionLifeTime = 0;  // milliseconds after connecting; 0: without end
  bool Validate = false;                // check an idle connection before it is lent

  bool operator==(const TQXConnectionParameters& other) const;

  // For a log: a line for each setting, without passwords.
  std::string GetText() const { return GetLoginText() + GetPoolSettingsText(); }
  std::string GetLoginText() const;
  std::string GetPoolSettingsText() const;
};

enum class TPoolKind {
  pkOverflow,  // lends any number of connections
  pkLocal      // lends MaxPoolSize connections and lets further callers wait
};

class TQXConnectionPool : public std::enable_shared_from_this<TQXConnectionPool> {
 public:
  TQXConnectionPool(TPoolKind kind, TQXConnectionParameters parameters)
      : kind_(kind), parameters_(std::move(parameters)) {}
  ~TQXConnectionPool();
  TQXConnectionPool(const TQXConnectionPool&) = delete;
  TQXConnectionPool& operator=(const TQXConnectionPool&) = delete;

  const TQXConnectionParameters& GetParameters() const { return parameters_; }
  std::size_t GetIdleCount() const;
  std::size_t GetTotalConnections() const;  // with those that are lent

  // See above. Exception "Maximum connections reached in pool" for a local pool that lends none.
  std::unique_ptr<TQXConnection> GetConnection(std::unique_ptr<TQXConnection> own);
  // True when the connection was kept; otherwise it was closed.
  bool PutConnection(std::unique_ptr<TQXConnection> connection);

  // One pass over the idle connections. It closes those that nobody used since the eighth pass
  // before this one, that are too old or don't answer, and an eighth of what exceeds MinPoolSize.
  void Validate();
  // Every connection made so far is checked before it is lent again, or is closed instead.
  void Clear() { ++version_; }
  void Invalidate() {
    const std::lock_guard lock(mutex_);  // or an older call could end last and win
    invalidVersion_ = ++version_;
  }
  // Closes the idle connections, and from now on each one that comes back.
  void Close();

 private:
  friend class TPoolLease;
  struct TIdle {
    std::unique_ptr<TQXConnection> Connection;
    std::int32_t Version;
    std::int64_t ReturnNumber;
  };

  void TakePlace();
  void FreePlace();
  TIdle TakeIdle();  // without a connection when none is idle
  // Takes one to check or to close. It counts as lent, so that nobody opens another in its place.
  TIdle TakeToCheck();
  void EndCheck(TIdle idle, bool keep);  // stores or closes it
  bool StoreIdle(TIdle& idle);           // false when there are enough, or the pool is closed
  bool CanKeep(const TIdle& idle) const;
  bool Answers(TIdle& idle) const;  // which makes it as good as new

  const TPoolKind kind_;
  const TQXConnectionParameters parameters_;
  std::atomic<std::int32_t> version_ = 0;         // connections of an older one are to be checked
  std::atomic<std::int32_t> invalidVersion_ = 0;  // and those of one before this are to be closed

  mutable std::mutex mutex_;  // guards what follows
  std::condition_variable placeFreed_;
  std::int32_t lent_ = 0;   // or being checked
  std::deque<TIdle> idle_;  // the one returned first is lent first
  bool isClosed_ = false;
  std::int64_t returnNumber_ = 0;
  std::array<std::int64_t, 8> returnHistory_{};  // returnNumber_ at the last passes, newest first
  std::int64_t surplus_ = 0;                     // of idle connections, at the last pass
};

// A place in a pool, held by a connection while it is lent.
class TPoolLease {
 public:
  explicit TPoolLease(std::shared_ptr<TQXConnectionPool> pool);
  ~TPoolLease() { pool_->FreePlace(); }
  TPoolLease(const TPoolLease&) = delete;
  TPoolLease& operator=(const TPoolLease&) = delete;

  const std::shared_ptr<TQXConnectionPool>& Pool() const { return pool_; }
  std::int32_t Version() const { return version_; }  // the pool's, when it lent the connection

 private:
  std::shared_ptr<TQXConnectionPool> pool_;
  std::int32_t version_;
};

// Finds the pool for a request, or makes it, and lets the pools pass over their idle connections at
// every interval, on a thread of its own. Its destructor ends the thread and closes what is idle;
// connections that are still lent are closed when they come back.
class TQXConnectionPoolManager {
 public:
  explicit TQXConnectionPoolManager(TPoolKind kind = TPoolKind::pkOverflow,
                                    std::chrono::milliseconds interval = std::chrono::seconds(30))
      : kind_(kind), interval_(interval) {}
  ~TQXConnectionPoolManager();

  std::unique_ptr<TQXConnection> GetConnection(const TQXConnectionParameters& parameters,
                                               std::unique_ptr<TQXConnection> own);
  void Clear();  // closes all idle connections
  void Invalidate();
  std::size_t GetPoolCount() const;

 private:
  std::shared_ptr<TQXConnectionPool> GetConnectionPool(const TQXConnectionParameters& parameters);
  std::vector<std::shared_ptr<TQXConnectionPool>> GetPools() const;
  void ValidatePools(const std::stop_token& stop);

  const TPoolKind kind_;
  const std::chrono::milliseconds interval_;
  mutable std::mutex mutex_;
  std::condition_variable_any wake_;
  std::vector<std::shared_ptr<TQXConnectionPool>> pools_;
  std::jthread validator_;
};

}  // namespace vornask
