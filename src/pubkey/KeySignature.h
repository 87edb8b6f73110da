// The signatures of TVlKey, made and checked by libcrypto. What it refuses throws EVlError.
#pragma once

#include "foundation/Bytes.h"
#include "pubkey/KeyParams.h"

struct evp_pkey_st;

namespace vornask {

TBytes MakeSignature(evp_pkey_st* key, TByteView digest, const TSignatureParams& params);
bool CheckSignature(evp_pkey_st* key, TByteView digest, TByteView signature,
                    const TSignatureParams& params);

}  // namespace vornask
