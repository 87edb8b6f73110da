// The keys under which a process seals its session tickets.
#pragma once

#include <chrono>
#include <mutex>
#include <optional>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

struct TTicketKey {
  static constexpr std::size_t kNameSize = 16;

  TBytes Name;  // stands in the ticket
  TSecretBytes Password;
};

class TTicketKeys {  // for all threads
 public:
  static TTicketKeys& Shared();

  // For a new ticket. A key serves a day; then tickets of it are good until the next change.
  TTicketKey GetTicketKeys(std::chrono::sys_seconds now);
  std::optional<TTicketKey> GetTicketKeyByName(TByteView name) const;

 private:
  mutable std::mutex lock_;
  TTicketKey current_, previous_;
  std::chrono::sys_seconds generated_;
};

}  // namespace vornask
