// MD2 of RFC 1319, which libcrypto no longer has. Old certificates are named by it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "foundation/Bytes.h"

namespace vornask {

class TMd2 {  // a value: its copy goes on from the same place
 public:
  static constexpr std::size_t kHashSize = 16;

  void Update(TByteView data);
  TBytes Finish();

 private:
  void AbsorbBlock();

  std::array<std::uint8_t, 48> digest_{};
  std::array<std::uint8_t, 16> checksum_{}, block_{};
  std::size_t filled_ = 0;
};

}  // namespace vornask
