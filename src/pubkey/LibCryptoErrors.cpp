/*
 * Brackets libcrypto calls with a mark and a pop, so LastReason must be asked before the object
 * dies.
 */
#include "pubkey/LibCryptoErrors.h"

#include <openssl/err.h>

namespace vornask {

TLibCryptoErrors::TLibCryptoErrors() { ERR_set_mark(); }
TLibCryptoErrors::~TLibCryptoErrors() { ERR_pop_to_mark(); }

std::string_view TLibCryptoErrors::LastReason() {
  const char* reason = ERR_reason_error_string(ERR_peek_last_error());
  return reason != nullptr ? reason : "unknown reason";
}

}  // namespace vornask
