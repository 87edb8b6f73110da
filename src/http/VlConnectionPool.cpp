#include "http/VlConnectionPool.h"

#include <algorithm>
#include <atomic>
#include <system_error>

namespace vornask {
namespace {

constexpr std::chrono::seconds kValidationInterval{30};
constexpr std::chrono::minutes kMaxIdleTime{4};
constexpr std::size_t kMaxPools = 100;  // each may keep files open

// What arrives on an idle connection is its end, or an answer that nobody asked for.
bool IsUsable(TQXVio& vio) {
  try {
    return vio.GetConnected() && !vio.WaitForData(TDeadline::After({})) && vio.GetConnected();
  } catch (const Exception&) {
    return false;
  }
}

// It has changed or gone since: only pools still hold the copy, and nobody will ask for them.
bool HasLostItsStorage(const TVlConnectionPool& pool,
                       const std::vector<std::shared_ptr<TVlConnectionPool>>& pools) {
  const auto& storage = pool.GetParameters().Storage;
  return storage && storage.use_count() == std::ranges::count_if(pools, [&](const auto& other) {
                      return other->GetParameters().Storage == storage;
                    });
}

}  // namespace

bool TVlConnectionPool::IsTooOld(const TKept& connection) const {
  return parameters_.ConnectionLifeTime > 0 &&
         TDeadline::TClock::now() - connection.OpenTime >
             std::chrono::milliseconds(parameters_.ConnectionLifeTime);
}

TVlConnectionPool::TKept TVlConnectionPool::TakeOldest() {
  const std::lock_guard guard(lock_);
  if (idle_.empty()) return {};
  TKept connection = std::move(idle_.front());
  idle_.pop_front();
  return connection;
}

TVlConnectionPool::TKept TVlConnectionPool::Take(const TDeadline& deadline,
                                                 TVlCancellationToken* token) {
  {
    const TCancellationGuard interrupt(token, [this] {
      const std::lock_guard guard(lock_);
      returned_.notify_all();
    });
    std::unique_lock guard(lock_);
    const auto mayGoOn = [&] {
      return lentCount_ < parameters_.MaxPoolSize || (token && token->IsCancellationRequested());
    };
    const bool hasRoom = deadline.Wait(returned_, guard, mayGoOn);
    if (token) token->ThrowIfCancellationRequested();
    if (!hasRoom) throw Exception("Maximum connections reached in pool");
    ++lentCount_;
  }
  for (;;) {
    TKept connection = TakeOldest();
    if (!connection.Vio || (!IsTooOld(connection) && IsUsable(*connection.Vio))) return connection;
  }
}

void TVlConnectionPool::Put(TKept connection) {
  const bool isKept = connection.Vio && !IsTooOld(connection);
  connection.ReturnTime = TDeadline::TClock::now();
  const std::lock_guard guard(lock_);
  if (isKept) idle_.push_back(std::move(connection));
  --lentCount_;
  returned_.notify_one();
}

void TVlConnectionPool::Validate() {
  std::deque<TKept> checked;
  int dropped = 0;
  {
    const std::lock_guard guard(lock_);
    checked.swap(idle_);
    const int count = static_cast<int>(checked.size());
    // A peak leaves more than is needed; they go bit by bit, the oldest first.
    dropped = std::min((surplus_ + 6) / 8, count);
    surplus_ = std::max(0, count - parameters_.MinPoolSize - dropped);
  }
  checked.erase(checked.begin(), checked.begin() + dropped);
  const auto now = TDeadline::TClock::now();
  std::erase_if(checked, [&](const TKept& connection) {
    return now - connection.ReturnTime > kMaxIdleTime || IsTooOld(connection) ||
           !IsUsable(*connection.Vio);
  });
  const std::lock_guard guard(lock_);
  std::move(checked.rbegin(), checked.rend(), std::front_inserter(idle_));
}

TVlConnectionPoolManager& TVlConnectionPoolManager::Instance() {
  static std::atomic<TVlConnectionPoolManager*> instance = nullptr;
  TVlConnectionPoolManager* current = instance;
  // The parent's is left alone: its connections are in use there, its thread isn't here, and its
  // locks may have been held when the process forked.
  if (current && current->forkCount_ == GetForkCount()) return *current;
  auto created = std::make_unique<TVlConnectionPoolManager>();
  return instance.compare_exchange_strong(current, created.get()) ? *created.release() : *current;
}

TVlConnectionPoolManager::TPoolPtr TVlConnectionPoolManager::FindPool(
    const TVlSecureConnectionParameters& parameters) {
  std::vector<TPoolPtr> pools;  // those that are dropped close their connections without the lock
  const std::lock_guard guard(lock_);
  const auto found = std::find_if(pools_.begin(), pools_.end(), [&](const TPoolPtr& pool) {
    return pool->GetParameters() == parameters;
  });
  if (found != pools_.end()) {
    std::rotate(found, found + 1, pools_.end());
    return pools_.back();
  }
  pools = pools_;
  std::erase_if(pools_, [&](const TPoolPtr& pool) { return HasLostItsStorage(*pool, pools); });
  if (pools_.size() == kMaxPools) pools_.erase(pools_.begin());
  return pools_.emplace_back(std::make_shared<TVlConnectionPool>(parameters));
}

std::unique_ptr<TVlSecureConnection> TVlConnectionPoolManager::GetConnection(
    const TVlSecureConnectionParameters& parameters, const TDeadline& deadline,
    TVlCancellationToken* token) {
  const TPoolPtr pool = FindPool(parameters);
  TVlConnectionPool::TKept kept = pool->Take(deadline, token);
  const auto openTime = kept.Vio ? kept.OpenTime : TDeadline::TClock::now();
  const auto giveBack = [this, pool, openTime](std::unique_ptr<TQXVio> vio) {
    const bool isKept = vio != nullptr;
    pool->Put({std::move(vio), openTime, {}});
    if (isKept) StartValidating(pool);
  };
  try {
    return std::make_unique<TVlSecureConnection>(parameters, std::move(kept.Vio), giveBack);
  } catch (...) {
    giveBack(nullptr);
    throw;
  }
}

void TVlConnectionPoolManager::StartValidating(const TPoolPtr& pool) {
  const std::lock_guard guard(lock_);
  // Once the pools were cleared, who returns a connection is the last to know its pool.
  if (isValidating_ || std::find(pools_.begin(), pools_.end(), pool) == pools_.end()) return;
  if (thread_.joinable()) thread_.join();  // it ended by itself, and needs no lock any more
  try {
    thread_ = std::thread([this] { ValidateRegularly(); });
    isValidating_ = true;
  } catch (const std::system_error&) {  // whoever returns the next connection tries again
  }
}

void TVlConnectionPoolManager::ValidateRegularly() {
  std::unique_lock guard(lock_);
  while (!ending_.wait_for(guard, kValidationInterval, [this] { return isEnding_; })) {
    std::vector<TPoolPtr> pools = pools_;
    guard.unlock();
    for (const TPoolPtr& pool : pools) pool->Validate();
    pools.clear();
    guard.lock();
    // Nobody else can get at a pool that only this list holds.
    std::erase_if(pools_, [](const TPoolPtr& pool) {
      return pool.use_count() == 1 && pool->GetIdleCount() == 0;
    });
    if (std::none_of(pools_.begin(), pools_.end(),
                     [](const TPoolPtr& pool) { return pool->GetIdleCount() > 0; }))
      break;
  }
  isValidating_ = false;
}

void TVlConnectionPoolManager::Clear() {
  std::thread thread;
  std::vector<TPoolPtr> pools;
  {
    const std::lock_guard guard(lock_);
    isEnding_ = true;
    ending_.notify_all();
    thread.swap(thread_);
    pools.swap(pools_);
  }
  if (thread.joinable()) thread.join();
  const std::lock_guard guard(lock_);
  isEnding_ = false;
}

}  // namespace vornask
