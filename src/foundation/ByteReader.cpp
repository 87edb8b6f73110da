#include "foundation/ByteReader.h"

namespace vornask {

void TByteWriter::WriteVector(std::size_t lengthSize, const std::function<void()>& content) {
  const std::size_t start = Bytes.size();
  Bytes.resize(start + lengthSize);
  content();
  std::uint64_t length = Bytes.size() - start - lengthSize;
  for (std::size_t i = lengthSize; i-- > 0; length >>= 8)
    Bytes[start + i] = static_cast<std::uint8_t>(length);
  if (length != 0) throw ERangeError("A part is too long for its length field");
}

}  // namespace vornask
