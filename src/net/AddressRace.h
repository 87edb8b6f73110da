// Connecting to a host that has several addresses, of which some may be dead.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "net/HostLookup.h"
#include "net/Socket.h"

namespace vornask {

class TAddressRace {
 public:
  using TOpen = std::function<std::shared_ptr<TSocket>(const TSocketAddress& address)>;

  explicit TAddressRace(TOpen open) : open_(std::move(open)) {}  // makes a socket to connect with

  // The first connection that stands. An address gets its try when the one before has failed or
  // kept silent for a moment (RFC 8305). SocketException
  std::shared_ptr<TSocket> Run(std::span<const TSocketAddress> addresses,
                               const TDeadline& deadline);
  void Cancel();  // ends a Run in another thread

 private:
  void Start(const TSocketAddress& address);
  std::shared_ptr<TSocket> WaitForOne(const TDeadline& deadline);

  const TOpen open_;
  std::mutex lock_;  // guards what follows
  std::vector<std::shared_ptr<TSocket>> running_;
  bool isCancelled_ = false;
};

}  // namespace vornask
