#include "net/VlTCPServer.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "foundation/VlErrors.h"

namespace vornask {

TVlCustomTCPServer::~TVlCustomTCPServer() {
  Close();
  JoinWorkers(false);
}

void TVlCustomTCPServer::CheckInactive() const {
  if (isActive_) throw EVlError(TVlErrorCode::seServerOpened);
}

void TVlCustomTCPServer::Open(const TVlTCPServerOptions& options) {
  CheckInactive();
  JoinWorkers(false);
  auto listener = std::make_shared<TQXVioTcp>(options.BindAddress, options.Port, options.IPVersion);
  listener->Bind();
  listener->Listen(options.Backlog);
  port_ = listener->GetLocalPort();
  isActive_ = true;
  StartWorker(listener, [this, options](TQXVioTcp& vio) { Accept(vio, options); });
}

void TVlCustomTCPServer::Close() noexcept {
  std::vector<std::shared_ptr<TQXVioTcp>> open;
  bool isWorker = false;
  {
    const std::lock_guard guard(lock_);
    isActive_ = false;
    for (const TWorker& worker : workers_) {
      open.push_back(worker.Vio);
      isWorker |= worker.Thread.get_id() == std::this_thread::get_id();
    }
    workerDone_.notify_all();
  }
  for (const auto& vio : open) vio->Close();
  if (!isWorker) JoinWorkers(false);
}

void TVlCustomTCPServer::StartWorker(std::shared_ptr<TQXVioTcp> vio,
                                     std::function<void(TQXVioTcp&)> work) {
  const std::lock_guard guard(lock_);
  if (!isActive_) return;
  TWorker& worker = workers_.emplace_back(std::move(vio));
  try {
    worker.Thread = std::thread([this, &worker, work = std::move(work)] { Run(worker, work); });
  } catch (const std::system_error&) {
    workers_.pop_back();
    throw;
  }
}

void TVlCustomTCPServer::Run(TWorker& worker, const std::function<void(TQXVioTcp&)>& work) {
  try {
    work(*worker.Vio);
  } catch (const std::exception&) {
    ReportError();
  }
  worker.Vio->Close();
  const std::lock_guard guard(lock_);
  worker.IsDone = true;
  workerDone_.notify_all();
}

void TVlCustomTCPServer::ReportError() const {
  try {
    if (OnError) OnError(std::current_exception());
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
      const auto running = std::count_if(workers_.begin(), workers_.end(),
                                         [](const TWorker& worker) { return !worker.IsDone; });
      return !isActive_ || options.MaxConnections == 0 || running <= options.MaxConnections;
    });
  }
  std::shared_ptr<TQXVioTcp> vio = listener.Accept();
  JoinWorkers(true);
  vio->SetTimeout(options.Timeout);
  StartWorker(std::move(vio), OnProcessConnection);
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
  for (TWorker& worker : ended) worker.Thread.join();
}

}  // namespace vornask
