// RSA encryption, as TVlKey offers it, done by libcrypto. What it refuses throws EVlError.
#pragma once

#include <cstdint>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/KeyParams.h"

struct evp_pkey_st;

namespace vornask {

TBytes EncryptWithRsa(evp_pkey_st* key, TByteView data, TVlPaddingMode padding,
                      const TVlOAEPParams& oaep);
TSecretBytes DecryptWithRsa(evp_pkey_st* key, TByteView data, TVlPaddingMode padding,
                            const TVlOAEPParams& oaep);
TSecretBytes DecryptPreMasterWithRsa(evp_pkey_st* key, TByteView data, std::uint16_t clientVersion);

}  // namespace vornask
