// A key as stored users hold it.
#pragma once

#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"

namespace vornask {

TVlKey ReadKeyRecord(TByteView record);  // seWrongDataFormat
TSecretBytes WriteKeyRecord(const TVlKey& key);

}  // namespace vornask
