// Who takes the bytes that a plain socket receives.
#pragma once

#include <cstddef>
#include <exception>

#include "pubkey/ssh/DataPacket.h"

namespace vornask {

// More than any SSH packet takes. Whoever wants more is damaged or hostile.
constexpr std::size_t kMaxSshPacketSize = 133120;

class TDataHandler {
 public:
  virtual ~TDataHandler() = default;

  // Takes what it can use. The answer is how many more bytes it needs to go on, 0 when it takes
  // whatever comes next.
  virtual std::size_t ProcessData(TDataPacket& received) = 0;
  virtual void OnError(const std::exception& error) = 0;
  virtual void OnDisconnect() = 0;  // once
};

}  // namespace vornask
