// Words in headers that aren't ASCII: RFC 2047. A charset that this machine can't convert throws
// EEncodingError, an unknown one is read as UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace vornask {

// Words with characters beyond ASCII, or with one of `specials`, become encoded words in that
// charset: 'B' for Base64, 'Q' for a readable form (where the charset has one), '8' leaves the
// bytes as they are.
std::string EncodeHeaderWords(std::string_view header, std::string_view specials, char encoding,
                              std::string_view charset);
std::string DecodeHeaderWords(std::string_view header);

}  // namespace vornask
