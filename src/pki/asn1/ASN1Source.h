// What an ASN.1 tree was read from: bytes, or a stream whose contents are too long for memory.
#pragma once

#include "foundation/Bytes.h"
#include "foundation/Stream.h"

namespace vornask {

// Belongs to somebody else, as do the bytes and the stream. Offsets in a stream are its positions.
class TASN1Source {
 public:
  explicit TASN1Source(TByteView bytes)
      : bytes_(bytes), end_(static_cast<std::int64_t>(bytes.size())) {}
  explicit TASN1Source(TStream& stream)
      : stream_(&stream), start_(stream.GetPosition()), end_(stream.GetSize()) {}

  std::int64_t Start() const { return start_; }
  std::int64_t End() const { return end_; }
  TStream* Stream() const { return stream_; }  // null for bytes

  // These bytes; `buffer` holds them if they come from a stream.
  TByteView Read(std::int64_t offset, std::int64_t count, TBytes& buffer) const {
    if (!stream_)
      return CheckedRange(bytes_, static_cast<std::size_t>(offset),
                          static_cast<std::size_t>(count));
    buffer.resize(static_cast<std::size_t>(count));
    stream_->Seek(offset, TSeekOrigin::soBeginning);
    stream_->ReadBuffer(buffer);
    return buffer;
  }

 private:
  TByteView bytes_;
  TStream* stream_ = nullptr;
  std::int64_t start_ = 0, end_ = 0;
};

}  // namespace vornask
