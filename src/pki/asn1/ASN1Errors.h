// The two ways in which ASN.1 fails.
#pragma once

#include "foundation/VlErrors.h"

namespace vornask {

// For bytes or texts that are malformed.
[[noreturn]] inline void RaiseFormat() { throw EVlError(TVlErrorCode::seWrongDataFormat); }
// For a value that the other type doesn't hold.
[[noreturn]] inline void RaiseConvert() { throw EVlError(TVlErrorCode::seCannotConvert); }

}  // namespace vornask
