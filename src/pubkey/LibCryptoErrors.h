// What goes wrong in libcrypto, it notes in a list for each thread, which the host's ssl module
// reads, too, and would take for its own errors.
#pragma once

#include <string_view>

namespace vornask {

// Takes back what is noted during its life.
class TLibCryptoErrors {
 public:
  TLibCryptoErrors();
  ~TLibCryptoErrors();
  TLibCryptoErrors(const TLibCryptoErrors&) = delete;
  TLibCryptoErrors& operator=(const TLibCryptoErrors&) = delete;

  static std::string_view LastReason();
};

}  // namespace vornask
