// BLAKE2b of RFC 7693, without a key. libcrypto 3.0 has it for 64 bytes only.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

class TBlake2b {
 public:
  static constexpr std::size_t kLargestSize = 64;

  explicit TBlake2b(std::size_t size);  // of the hash, 1 to 64 bytes
  ~TBlake2b();

  void Update(TByteView data);
  TSecretBytes Finish();

 private:
  void AbsorbBlock(bool isLast);

  std::array<std::uint64_t, 8> state_;
  std::array<std::uint64_t, 16> block_{};  // its words have their lowest byte first
  std::size_t size_, filled_ = 0;
  std::uint64_t absorbed_ = 0;
};

}  // namespace vornask
