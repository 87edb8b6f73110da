// Lines of text on streams, a stretch of a stream, and what is written to one as bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <limits>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "foundation/Encoding.h"
#include "foundation/Stream.h"

namespace vornask {

// The bytes of a stream that hold some content. The stream belongs to somebody else.
struct TVlStreamInfo {
  TStream* Stream = nullptr;
  std::int64_t Position = 0;
  std::int64_t Count = 0;
};

// What `write` writes, in memory.
TBytes WriteToBytes(const std::function<void(TStream&)>& write);

class TStreamUtils {
 public:
  // The text and a line feed.
  static void WriteLine(TStream& stream, std::string_view text);

  // The text up to the next CR, LF or CR LF, or so many bytes of it; the stream then stands behind
  // it. False at the end of the stream, and for an empty line too.
  static bool ReadLine(TStream& stream, std::string& line,
                       std::size_t maxLength = std::numeric_limits<std::size_t>::max(),
                       const Encoding& encoding = Encoding::Default());
};

}  // namespace vornask
