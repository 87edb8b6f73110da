#include "net/HostLookup.h"

#include <netdb.h>
#include <netinet/in.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <thread>

#include "foundation/Format.h"
#include "net/Socket.h"

namespace vornask {

std::string TSocketAddress::GetText() const {
  std::array<char, NI_MAXHOST> text{};
  if (::getnameinfo(Get(), Size, text.data(), text.size(), nullptr, 0, NI_NUMERICHOST) != 0)
    return {};
  return text.data();
}

int TSocketAddress::GetPort() const {
  // The port lies at the same place in both families.
  return ntohs(reinterpret_cast<const sockaddr_in*>(&Storage)->sin_port);
}

struct THostLookup::TRequest {
  std::string Host;
  std::string Port;
  int Family = AF_UNSPEC;

  std::mutex Lock;
  std::condition_variable Changed;
  bool IsDone = false;
  std::vector<TSocketAddress> Addresses;
  int Error = 0;  // as getaddrinfo(3) gives it

  // False when the host is a name and the flags allow only addresses.
  bool Run(int flags) {
    addrinfo hints{};
    hints.ai_family = Family;
    hints.ai_socktype = SOCK_STREAM;
    hints.ai_flags = AI_PASSIVE | AI_NUMERICSERV | flags;
    addrinfo* found = nullptr;
    const int error =
        ::getaddrinfo(Host.empty() ? nullptr : Host.c_str(), Port.c_str(), &hints, &found);
    if (error == EAI_NONAME && (flags & AI_NUMERICHOST) != 0) return false;
    std::vector<TSocketAddress> addresses;
    for (const addrinfo* each = found; each; each = each->ai_next) {
      TSocketAddress& address = addresses.emplace_back();
      std::memcpy(&address.Storage, each->ai_addr, each->ai_addrlen);
      address.Size = each->ai_addrlen;
    }
    if (found) ::freeaddrinfo(found);
    std::stable_partition(addresses.begin(), addresses.end(), [](const auto& address) {
      return address.Storage.ss_family == AF_INET6;
    });

    const std::lock_guard guard(Lock);
    Addresses = std::move(addresses);
    Error = error;
    IsDone = true;
    Changed.notify_all();
    return true;
  }
};

THostLookup::THostLookup(const std::string& host, int port, TIPVersion version)
    : request_(std::make_shared<TRequest>()) {
  request_->Host = host;
  request_->Port = std::to_string(port);
  if (version != TIPVersion::ivIPBoth)
    request_->Family = version == TIPVersion::ivIPv4 ? AF_INET : AF_INET6;
  if (!request_->Run(AI_NUMERICHOST))
    std::thread([request = request_] { request->Run(0); }).detach();
}

std::vector<TSocketAddress> THostLookup::Wait(const TDeadline& deadline) {
  std::unique_lock guard(request_->Lock);
  if (!deadline.Wait(request_->Changed, guard, [this] { return request_->IsDone; }))
    throw SocketError(sResolvingFailed, ETIMEDOUT);
  if (request_->Addresses.empty())
    throw SocketException(Format("%s \"%s\":\r\n%s", sResolvingFailed, request_->Host,
                                 ::gai_strerror(request_->Error)),
                          request_->Error);
  return request_->Addresses;
}

void THostLookup::Cancel() {
  const std::lock_guard guard(request_->Lock);
  if (request_->IsDone) return;
  request_->Error = EAI_CANCELED;
  request_->IsDone = true;
  request_->Changed.notify_all();
}

}  // namespace vornask
