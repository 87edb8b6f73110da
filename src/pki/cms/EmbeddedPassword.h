// The password that some programs write in front of a PKCS #12 file, together with the key to it:
// whoever has the file can read it.
#pragma once

#include <string>

#include "foundation/Stream.h"

namespace vornask {

// The stream then stands before the file itself. sePKCS12DataBroken
std::string ReadEmbeddedPassword(TStream& stream);

}  // namespace vornask
