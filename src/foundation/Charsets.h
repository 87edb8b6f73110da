// Charset names as mail and HTTP headers give them.
#pragma once

#include <string_view>

#include "foundation/Encoding.h"

namespace vornask {

constexpr int kUtf8CodePage = 65001;

// The code page of a charset by any of its registered names, in either case; UTF-8 for others.
int CodePageOfCharset(std::string_view name);
inline const Encoding& GetEncodingByName(std::string_view name) {
  return Encoding::GetEncoding(CodePageOfCharset(name));
}

}  // namespace vornask
