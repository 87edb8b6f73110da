// Finding the addresses of a host.
#pragma once

#include <sys/socket.h>

#include <memory>
#include <string>
#include <vector>

#include "net/QXVio.h"

namespace vornask {

struct TSocketAddress {
  sockaddr_storage Storage{};
  socklen_t Size = sizeof(sockaddr_storage);

  sockaddr* Get() { return reinterpret_cast<sockaddr*>(&Storage); }
  const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&Storage); }
  std::string GetText() const;  // "127.0.0.1", "::1"
  int GetPort() const;
};

// Nothing interrupts the system's look-up, and a silent name server takes its time. So it has a
// thread of its own that nobody joins: it owns its request and touches nothing else.
class THostLookup {
 public:
  // Starts it. An empty host stands for all addresses of this machine.
  THostLookup(const std::string& host, int port, TIPVersion version);

  // At least one address, those of IPv6 first, or SocketException.
  std::vector<TSocketAddress> Wait(const TDeadline& deadline);
  void Cancel();  // ends a Wait in another thread

 private:
  struct TRequest;
  std::shared_ptr<TRequest> request_;
};

}  // namespace vornask
