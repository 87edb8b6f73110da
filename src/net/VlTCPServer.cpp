/*
 * Runs a TCP server on worker threads: the first accepts, each other one handles a connection at a
 * time. Open binds and starts the listener's worker; its loop passes each new connection to Serve,
 * which queues it for an idle worker or starts a thread. After the handler, Run closes the
 * connection and waits briefly for another. The list and the queue change only under lock_, while
 * isActive_ tells the loops when to stop.
 */
#include "net/VlTCPServer.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "foundation/VlErrors.h"

namespace vornask {

namespace {

// How long a thread waits for its next connection. That costs less than a new thread.
constexpr std::chrono::seconds kIdleTime(1);

// Whose thread this is
thread_local const TVlCustomTCPServer* runningServer = nullptr;

}  // namespace

TVlCustomTCPServer::~TVlCustomTCPServer() {
  Close();
  JoinWorkers(false);
}

void TVlCustomTCPServer::CheckInactive() {
  // After a handler has called Close, isActive_ is already false; only the second test then keeps
  // this thread from joining itself.
  if (isActive_ || runningServer == this) throw EVlError(TVlErrorCode::seServerOpened);
  JoinWorkers(false);
}

void TVlCustomTCPServer::Open(const TVlTCPServerOptions& options) {
  CheckInactive();
  auto listener = std::make_shared<TQXVioTcp>(options.BindAddress, options.Port, options.IPVersion);
  listener->Bind();
  listener->Listen(options.Backlog);
  port_ = listener->GetLocalPort();
  // Must come before StartWorker, which starts nothing while the server is inactive.
  isActive_ = true;
  StartWorker(listener, [this, options](TQXVioTcp& vio) { Accept(vio, options); });
}

void TVlCustomTCPServer::Close() noexcept {
  std::deque<TVioPtr> open;
  {
    const std::lock_guard guard(lock_);
    isActive_ = false;
    open = std::exchange(arrived_, {});
    for (const TWorker& worker : workers_) {
      if (worker.Vio) open.push_back(worker.Vio);
    }
    workerDone_.notify_all();
    vioArrived_.notify_all();
  }
  // Outside the lock; the copied pointers keep each connection alive even if its worker lets go of
  // it meanwhile.
  for (const auto& vio : open) vio->Close();
  if (runningServer != this) JoinWorkers(false);
}

void TVlCustomTCPServer::StartWorker(TVioPtr vio, std::function<void(TQXVioTcp&)> work) {
  const std::lock_guard guard(lock_);
  if (!isActive_) return;
  // The thread keeps a reference to this element. A list leaves it in place when others come or
  // go, and when JoinWorkers splices it out.
  TWorker& worker = workers_.emplace_back(std::move(vio));
  try {
    worker.Thread = std::thread([this, &worker, work = std::move(work)] { Run(worker, work); });
  } catch (const std::system_error&) {
    // The lock has been held since the insertion, so the last element is still the new one.
    workers_.pop_back();
    throw;
  }
}

void TVlCustomTCPServer::Run(TWorker& worker, const std::function<void(TQXVioTcp&)>& work) {
  runningServer = this;
  do {
    try {
      work(*worker.Vio);
    } catch (const std::exception&) {
      ReportError();
    }
    worker.Vio->Close();
  } while (WaitForNext(worker));
}

bool TVlCustomTCPServer::WaitForNext(TWorker& worker) {
  TVioPtr last;  // goes after the lock
  std::unique_lock guard(lock_);
  last.swap(worker.Vio);
  workerDone_.notify_all();
  vioArrived_.wait_for(guard, kIdleTime, [this] { return !isActive_ || !arrived_.empty(); });
  // The queue decides, not the reason for waking. Set under the lock, so that Serve no longer
  // counts on a worker that is about to end.
  worker.IsDone = arrived_.empty();
  if (worker.IsDone) return false;
  worker.Vio = std::move(arrived_.front());
  arrived_.pop_front();
  return true;
}

void TVlCustomTCPServer::Serve(TVioPtr vio) {
  {
    const std::lock_guard guard(lock_);
    const auto waiting = std::ranges::count_if(
        workers_, [](const TWorker& worker) { return !worker.IsDone && !worker.Vio; });
    // Each queued connection already claims an idle worker: with two idle and one queued, this one
    // is queued too; with two queued, it gets a new thread.
    if (isActive_ && waiting > std::ssize(arrived_)) {
      arrived_.push_back(std::move(vio));
      return vioArrived_.notify_one();
    }
  }
  StartWorker(std::move(vio), OnProcessConnection);
}

void TVlCustomTCPServer::ReportError() const {
  try {
    OnError(std::current_exception());
  } catch (const std::exception&) {  // beyond a thread it would end the process
  }
}

void TVlCustomTCPServer::Accept(TQXVioTcp& listener, const TVlTCPServerOptions& options) {
  while (isActive_) {
    try {
      AcceptNext(listener, options);
    } catch (const std::exception&) {
      if (!isActive_) return;
      ReportError();
      // The process may be out of descriptors or threads: leave it time to give some back.
      std::unique_lock guard(lock_);
      workerDone_.wait_for(guard, std::chrono::milliseconds(100), [this] { return !isActive_; });
    }
  }
}

void TVlCustomTCPServer::AcceptNext(TQXVioTcp& listener, const TVlTCPServerOptions& options) {
  {
    std::unique_lock guard(lock_);
    workerDone_.wait(guard, [&] {
      const auto busy =
          std::ssize(arrived_) + std::ranges::count_if(workers_, [](const TWorker& worker) {
            return worker.Vio != nullptr;
          });  // with the listener
      // The listener counts as busy, hence <=. With a limit of 2, one connection makes busy 2 and
      // accepting goes on; two make it 3 and it waits.
      return !isActive_ || options.MaxConnections == 0 || busy <= options.MaxConnections;
    });
  }
  TVioPtr vio = listener.Accept();
  JoinWorkers(true);
  vio->SetTimeout(options.Timeout);
  Serve(std::move(vio));
}

void TVlCustomTCPServer::JoinWorkers(bool onlyDone) {
  std::list<TWorker> ended;
  {
    const std::lock_guard guard(lock_);
    for (auto each = workers_.begin(); each != workers_.end();) {
      const auto next = std::next(each);
      if (each->IsDone || !onlyDone) ended.splice(ended.end(), workers_, each);
      each = next;
    }
  }
  // Joined without the lock, since a worker needs it in WaitForNext before it can end.
  for (TWorker& worker : ended) worker.Thread.join();
}

}  // namespace vornask
