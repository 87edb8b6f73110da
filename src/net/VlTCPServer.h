// A server that gives each connection a thread of its own. One that is free takes the next.
//
// Set the functions, then Open. Its owner holds it as the last member, so that its threads end
// before what they use.
#pragma once

#include <sys/socket.h>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <exception>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "foundation/Handler.h"
#include "net/QXVioTcp.h"

namespace vornask {

struct TVlTCPServerOptions {
  std::string BindAddress;  // empty: every local address
  int Port = 0;             // 0: a free one
  TIPVersion IPVersion = TIPVersion::ivIPv4;
  int Timeout = 120;  // seconds, for each wait of a connection
  int Backlog = SOMAXCONN;
  int MaxConnections = 0;  // at a time; further ones wait for their turn. 0: no limit
};

class TVlCustomTCPServer {
 public:
  ~TVlCustomTCPServer();  // not from one of its functions

  // Called by the connection's thread; afterwards the connection is closed.
  THandler<void(TQXVioTcp&)> OnProcessConnection;
  // Called by the connection's thread with what OnProcessConnection threw, and by the listener's.
  THandler<void(std::exception_ptr)> OnError;

  // Listens when it returns. SocketException, or what CheckInactive throws
  void Open(const TVlTCPServerOptions& options);
  // Ends the listener and all connections. It waits for their threads, but not when one of them
  // calls; then they are waited for at the end or by the next Open.
  void Close() noexcept;
  bool GetActive() const { return isActive_; }
  // For owners that have options themselves: afterwards no thread of the server uses them. EVlError
  // seServerOpened, also for the server's own threads: it can't wait for them.
  void CheckInactive();
  int GetPort() const { return port_; }

 private:
  using TVioPtr = std::shared_ptr<TQXVioTcp>;
  struct TWorker {
    TVioPtr Vio;  // null while it waits for the next one
    std::thread Thread;
    bool IsDone = false;
  };

  void StartWorker(TVioPtr vio, std::function<void(TQXVioTcp&)> work);
  void Run(TWorker& worker, const std::function<void(TQXVioTcp&)>& work);
  bool WaitForNext(TWorker& worker);
  void Serve(TVioPtr vio);
  void ReportError() const;  // the exception that is being handled
  void Accept(TQXVioTcp& listener, const TVlTCPServerOptions& options);
  void AcceptNext(TQXVioTcp& listener, const TVlTCPServerOptions& options);
  void JoinWorkers(bool onlyDone);

  std::atomic<bool> isActive_ = false;
  std::atomic<int> port_ = 0;
  std::mutex lock_;  // guards the workers
  std::condition_variable workerDone_, vioArrived_;
  std::list<TWorker> workers_;   // the listener is the first one
  std::deque<TVioPtr> arrived_;  // for workers that wait
};

}  // namespace vornask
