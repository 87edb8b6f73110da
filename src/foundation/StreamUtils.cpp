#include "foundation/StreamUtils.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

namespace vornask {
namespace {

void SkipLineFeed(TStream& stream) {
  std::uint8_t next = 0;
  if (stream.Read({&next, 1}) == 1 && next != '\n') stream.Seek(-1, TSeekOrigin::soCurrent);
}

}  // namespace

TBytes WriteToBytes(const std::function<void(TStream&)>& write) {
  TMemoryStream target;
  write(target);
  return std::move(target).Bytes();
}

void TStreamUtils::WriteLine(TStream& stream, std::string_view text) {
  const std::string line = std::string(text) + '\n';
  stream.WriteBuffer({reinterpret_cast<const std::uint8_t*>(line.data()), line.size()});
}

bool TStreamUtils::ReadLine(TStream& stream, std::string& line, std::size_t maxLength,
                            const Encoding& encoding) {
  line.clear();
  std::array<std::uint8_t, 16384> buffer;
  while (line.size() < maxLength) {
    // Few lines are longer, and what lies behind one is read for nothing.
    const std::size_t atOnce = line.empty() ? 1024 : buffer.size();
    const std::size_t wanted = std::min(maxLength - line.size(), atOnce);
    const std::size_t count = stream.Read(std::span(buffer).first(wanted));
    if (count == 0) break;
    const auto end = buffer.begin() + static_cast<std::ptrdiff_t>(count);
    const auto lineEnd =
        std::find_if(buffer.begin(), end, [](auto byte) { return byte == '\r' || byte == '\n'; });
    line.append(buffer.begin(), lineEnd);
    if (lineEnd == end) continue;
    stream.Seek(lineEnd + 1 - end, TSeekOrigin::soCurrent);
    if (*lineEnd == '\r') SkipLineFeed(stream);
    break;
  }
  line = encoding.GetString(AsBytes(line));
  return !line.empty();
}

}  // namespace vornask
