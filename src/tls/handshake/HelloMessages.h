// The messages that open a handshake, but for their extensions, which stand in the session's
// options.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/Bytes.h"
#include "tls/types/HandshakeMessage.h"

namespace vornask {

using THelloRandom = std::array<std::uint8_t, 32>;

// Reading ends before the extensions. A hello with a compression that isn't "none", the only one
// that we know, ends in illegal_parameter.
struct TClientHello {
  std::uint16_t Version = 0;  // the highest one, but TLS 1.3 counts as 1.2
  THelloRandom Random{};
  TBytes SessionId;                         // at most 32 bytes
  std::vector<std::uint16_t> CipherSuites;  // codes, in the client's order

  void Write(TByteWriter& writer) const;
  static TClientHello Read(TByteReader& reader);
};

struct TServerHello {
  std::uint16_t Version = 0;  // TLS 1.3 counts as 1.2 and says more in supported_versions
  THelloRandom Random{};
  TBytes SessionId;
  std::uint16_t CipherSuite = 0;

  bool IsHelloRetryRequest() const { return Random == kHelloRetryRequestRandom; }

  void Write(TByteWriter& writer) const;
  static TServerHello Read(TByteReader& reader);
};

}  // namespace vornask
