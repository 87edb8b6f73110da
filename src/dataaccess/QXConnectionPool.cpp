/*
 * Lends connections and takes them back. The manager finds the pool with equal parameters; its
 * GetConnection takes a place through a TPoolLease, tries the front of the idle queue and attaches
 * the lease to what it lends. PutConnection detaches the lease and stores or closes the
 * connection. Versions tell how to treat older connections: below invalidVersion_ they are closed,
 * below version_ they must answer a check first. A thread of the manager runs Validate on the
 * pools at each interval.
 */
#include "dataaccess/QXConnectionPool.h"

#include <algorithm>
#include <exception>
#include <tuple>

#include "dataaccess/Messages.h"
#include "dataaccess/QXTransaction.h"
#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace vornask {

namespace {

// Nobody waits for the outcome.
void CloseConnection(std::unique_ptr<TQXConnection> connection) {
  // The pool's destructor gets here through Close, and an exception that escaped from it would end
  // the program.
  try {
    connection->Disconnect();
  } catch (const std::exception&) {
  }
}

}  // namespace

bool TQXConnectionParameters::operator==(const TQXConnectionParameters& other) const {
  const auto exact = [](const TQXConnectionParameters& p) {
    // ConnectionString has to match exactly, so the same options in another order lead to another
    // pool.
    return std::tie(p.PoolId, p.ConnectionString, p.Password, p.HttpOptions, p.ProxyOptions,
                    p.SSLOptions, p.MinPoolSize, p.MaxPoolSize, p.ConnectionLifeTime, p.Validate);
  };
  return exact(*this) == exact(other) && SameTextAscii(Username, other.Username) &&
         SameTextAscii(Server, other.Server);
}

std::string TQXConnectionParameters::GetLoginText() const {
  return Format("Username=%s\rServer=%s\r", Username, Server);
}

std::string TQXConnectionParameters::GetPoolSettingsText() const {
  return Format("PoolId=%d\rMinPoolSize=%d\rMaxPoolSize=%d\rConnectionLifeTime=%d\rValidate=%s\r",
                PoolId, MinPoolSize, MaxPoolSize, ConnectionLifeTime, Validate ? "True" : "False");
}

// One pool

TPoolLease::TPoolLease(std::shared_ptr<TQXConnectionPool> pool) : pool_(std::move(pool)) {
  // This may wait or throw. After a throw the lease doesn't exist, so its destructor can't free a
  // place that wasn't taken.
  pool_->TakePlace();
  // Read after the wait, so a Clear during it is included. One that comes later makes the versions
  // differ, and PutConnection then asks for an answer.
  version_ = pool_->version_;
}

TQXConnectionPool::~TQXConnectionPool() { Close(); }

void TQXConnectionPool::Close() {
  std::deque<TIdle> idle;
  {
    const std::lock_guard lock(mutex_);
    isClosed_ = true;
    idle.swap(idle_);
  }
  for (TIdle& each : idle) CloseConnection(std::move(each.Connection));
}

std::size_t TQXConnectionPool::GetIdleCount() const {
  const std::lock_guard lock(mutex_);
  return idle_.size();
}

std::size_t TQXConnectionPool::GetTotalConnections() const {
  const std::lock_guard lock(mutex_);
  return idle_.size() + static_cast<std::size_t>(lent_);
}

std::unique_ptr<TQXConnection> TQXConnectionPool::GetConnection(
    std::unique_ptr<TQXConnection> own) {
  Assert(own != nullptr, "A request brings a connection");
  // The place is taken before the queue is touched, so a caller who waits or is refused removes no
  // idle connection.
  auto lease = std::make_unique<TPoolLease>(shared_from_this());
  TIdle idle = TakeIdle();
  if (idle.Connection) {
    const bool isToCheck = parameters_.Validate || idle.Version < version_;
    // With version_ 5 and invalidVersion_ 4, an idle connection of version 3 is closed unasked,
    // one of 4 must answer, and one of 5 is lent as it is unless Validate is set. Only one is
    // tried; if it fails, the caller gets its own back.
    if (idle.Version >= invalidVersion_ && (!isToCheck || Answers(idle))) {
      own = std::move(idle.Connection);
    } else {
      CloseConnection(std::move(idle.Connection));
    }
  }
  own->poolLease_ = std::move(lease);
  return own;
}

bool TQXConnectionPool::PutConnection(std::unique_ptr<TQXConnection> connection) {
  // The lease lives until this method returns. Its place is thus freed after the connection is
  // stored, and a waiting caller finds it idle.
  const std::unique_ptr<TPoolLease> lease = std::move(connection->poolLease_);
  Assert(lease && lease->Pool().get() == this, "The connection belongs to another pool");
  TIdle idle{std::move(connection), lease->Version(), 0};
  // A connection with an open transaction is closed, or the next borrower would work inside it.
  const bool isReusable = idle.Connection->GetConnected() && idle.Connection->GetIsValid() &&
                          !idle.Connection->GetInternalTransaction().GetInTransaction();
  if (isReusable && CanKeep(idle) && (idle.Version == version_ || Answers(idle))) {
    {
      const std::lock_guard lock(mutex_);
      idle.ReturnNumber = ++returnNumber_;
    }
    if (StoreIdle(idle)) return true;
  }
  CloseConnection(std::move(idle.Connection));
  return false;
}

void TQXConnectionPool::TakePlace() {
  std::unique_lock lock(mutex_);
  if (kind_ == TPoolKind::pkLocal) {
    // Without this the wait below could not end, as lent_ is never below 0.
    if (parameters_.MaxPoolSize <= 0) throw Exception(daconsts::smaxconnectionsreached);
    placeFreed_.wait(lock, [this] { return lent_ < parameters_.MaxPoolSize; });
  }
  ++lent_;
}

void TQXConnectionPool::FreePlace() {
  {
    const std::lock_guard lock(mutex_);
    --lent_;
  }
  placeFreed_.notify_one();
}

TQXConnectionPool::TIdle TQXConnectionPool::TakeIdle() {
  const std::lock_guard lock(mutex_);
  if (idle_.empty()) return {};
  TIdle idle = std::move(idle_.front());
  idle_.pop_front();
  return idle;
}

TQXConnectionPool::TIdle TQXConnectionPool::TakeToCheck() {
  const std::lock_guard lock(mutex_);
  // With every place taken, somebody is about to take what is idle.
  const bool isFull = kind_ == TPoolKind::pkLocal && lent_ >= parameters_.MaxPoolSize;
  if (idle_.empty() || isFull) return {};
  TIdle idle = std::move(idle_.front());
  idle_.pop_front();
  // The place taken here is given back by EndCheck, which must follow for each connection taken.
  ++lent_;
  return idle;
}

void TQXConnectionPool::EndCheck(TIdle idle, bool keep) {
  if (!keep || !StoreIdle(idle)) CloseConnection(std::move(idle.Connection));
  FreePlace();
}

bool TQXConnectionPool::StoreIdle(TIdle& idle) {
  const std::lock_guard lock(mutex_);
  // A refused connection stays in the caller's hands, to be closed outside the lock. A negative
  // MaxPoolSize counts as 0 and keeps none.
  if (isClosed_ || std::cmp_greater_equal(idle_.size(), std::max(parameters_.MaxPoolSize, 0)))
    return false;
  idle_.push_back(std::move(idle));
  return true;
}

bool TQXConnectionPool::CanKeep(const TIdle& idle) const {
  const std::chrono::milliseconds lifeTime(parameters_.ConnectionLifeTime);
  const auto age = std::chrono::steady_clock::now() - idle.Connection->GetConnectTime();
  return idle.Version >= invalidVersion_ && (lifeTime.count() == 0 || age <= lifeTime);
}

bool TQXConnectionPool::Answers(TIdle& idle) const {
  // Read before the check: if Clear runs meanwhile, the connection keeps the older version and is
  // checked again.
  const std::int32_t version = version_;
  try {
    if (!idle.Connection->CheckIsValid()) return false;
  } catch (const std::exception&) {
    return false;
  }
  idle.Version = version;
  return true;
}

void TQXConnectionPool::Validate() {
  std::int64_t recentNumber, oldNumber, closeCount;
  std::size_t count;
  {
    const std::lock_guard lock(mutex_);
    recentNumber = returnHistory_.front();
    oldNumber = returnHistory_.back();
    // The oldest entry moves to the front and is overwritten. During the first eight passes back()
    // is still 0, which every return number exceeds, so none is closed as unused.
    std::ranges::rotate(returnHistory_, returnHistory_.end() - 1);
    returnHistory_.front() = returnNumber_;
    count = idle_.size();
    // With MinPoolSize 2 and 22 idle, a pass that finds surplus_ 0 closes none as surplus and
    // records 20; the next computes 26 / 8 = 3 and records 17.
    closeCount = (surplus_ + 6) / 8;
    surplus_ = static_cast<std::int64_t>(count) - parameters_.MinPoolSize - closeCount;
  }
  // Kept connections go to the back of the queue, so the count is what stops the loop from meeting
  // them again.
  for (; count > 0; --count) {
    TIdle idle = TakeToCheck();
    if (!idle.Connection) return;
    const bool keep =
        idle.ReturnNumber > oldNumber && CanKeep(idle) &&
        ((idle.ReturnNumber > recentNumber && idle.Version == version_) || Answers(idle));
    EndCheck(std::move(idle), keep);
    if (!keep) --closeCount;
  }
  for (; closeCount > 0; --closeCount) {
    TIdle idle = TakeToCheck();
    if (!idle.Connection) return;
    EndCheck(std::move(idle), false);
  }
}

// All pools

TQXConnectionPoolManager::~TQXConnectionPoolManager() {
  validator_ = {};  // asks the thread to stop and waits for it
  Clear();
}

std::unique_ptr<TQXConnection> TQXConnectionPoolManager::GetConnection(
    const TQXConnectionParameters& parameters, std::unique_ptr<TQXConnection> own) {
  return GetConnectionPool(parameters)->GetConnection(std::move(own));
}

std::shared_ptr<TQXConnectionPool> TQXConnectionPoolManager::GetConnectionPool(
    const TQXConnectionParameters& parameters) {
  const std::lock_guard lock(mutex_);
  if (!validator_.joinable()) {
    validator_ = std::jthread([this](std::stop_token stop) {
      std::unique_lock waiting(mutex_);
      while (!wake_.wait_for(waiting, stop, interval_, [&] { return stop.stop_requested(); })) {
        // ValidatePools locks mutex_ itself, and requests must get through while connections are
        // being checked.
        waiting.unlock();
        ValidatePools(stop);
        waiting.lock();
      }
    });
  }
  for (const auto& pool : pools_)
    if (pool->GetParameters() == parameters) return pool;
  return pools_.emplace_back(std::make_shared<TQXConnectionPool>(kind_, parameters));
}

std::vector<std::shared_ptr<TQXConnectionPool>> TQXConnectionPoolManager::GetPools() const {
  const std::lock_guard lock(mutex_);
  return pools_;
}

std::size_t TQXConnectionPoolManager::GetPoolCount() const { return GetPools().size(); }

void TQXConnectionPoolManager::ValidatePools(const std::stop_token& stop) {
  // The copied list dies with the loop. If it lived on, each use_count below would be at least 2
  // and no pool would be removed.
  for (const auto& pool : GetPools()) {
    if (stop.stop_requested()) return;
    pool->Validate();
  }
  // Only this list still knows a pool without requests and lent connections, and only under this
  // lock can that change.
  const std::lock_guard lock(mutex_);
  std::erase_if(pools_, [](const std::shared_ptr<TQXConnectionPool>& pool) {
    return pool.use_count() == 1 && pool->GetIdleCount() == 0;
  });
}

void TQXConnectionPoolManager::Clear() {
  std::vector<std::shared_ptr<TQXConnectionPool>> pools;
  {
    const std::lock_guard lock(mutex_);
    pools.swap(pools_);
  }
  // A lent connection keeps its pool alive, but not the idle ones beside it.
  for (const auto& pool : pools) pool->Close();
}

void TQXConnectionPoolManager::Invalidate() {
  // Nothing is closed here; each pool closes its outdated connections when they are next taken,
  // returned or validated.
  for (const auto& pool : GetPools()) pool->Invalidate();
}

}  // namespace vornask
