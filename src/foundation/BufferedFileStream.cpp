#include "foundation/BufferedFileStream.h"

#include <algorithm>

namespace vornask {

TBufferedFileStream::TBufferedFileStream(const std::string& fileName, TFileMode mode,
                                         std::size_t bufferSize, unsigned rights)
    : file_(fileName, mode, rights), window_(bufferSize) {}

TBufferedFileStream::~TBufferedFileStream() {
  try {
    Flush();
  } catch (const std::exception&) {
  }
}

void TBufferedFileStream::Flush() {
  if (!modified_) return;
  file_.Seek(start_, TSeekOrigin::soBeginning);
  file_.WriteBuffer(std::span(window_).first(length_));
  modified_ = false;
}

bool TBufferedFileStream::Holds(std::size_t count) const {
  const std::int64_t offset = position_ - start_;
  return offset >= 0 && static_cast<std::size_t>(offset) + count <= length_;
}

void TBufferedFileStream::MoveWindow() {
  Flush();
  length_ = 0;
  start_ = position_;
  file_.Seek(position_, TSeekOrigin::soBeginning);
}

std::size_t TBufferedFileStream::Read(std::span<std::uint8_t> target) {
  std::size_t count = 0;
  if (target.size() >= window_.size()) {
    MoveWindow();
    count = file_.Read(target);
  } else {
    if (!Holds(target.size())) {
      MoveWindow();
      length_ = file_.Read(window_);
    }
    const auto offset = static_cast<std::size_t>(position_ - start_);
    count = std::min(target.size(), length_ - offset);
    std::copy_n(window_.begin() + static_cast<std::ptrdiff_t>(offset), count, target.begin());
  }
  position_ += static_cast<std::int64_t>(count);
  return count;
}

std::size_t TBufferedFileStream::Write(std::span<const std::uint8_t> source) {
  if (source.size() >= window_.size()) {
    MoveWindow();
    file_.WriteBuffer(source);
  } else {
    // Only what continues the window goes into it, so that it never holds bytes that nobody wrote.
    if (!Holds(0) || static_cast<std::size_t>(position_ - start_) + source.size() > window_.size())
      MoveWindow();
    const auto offset = static_cast<std::size_t>(position_ - start_);
    std::copy(source.begin(), source.end(), window_.begin() + static_cast<std::ptrdiff_t>(offset));
    length_ = std::max(length_, offset + source.size());
    modified_ = modified_ || !source.empty();
  }
  position_ += static_cast<std::int64_t>(source.size());
  return source.size();
}

std::int64_t TBufferedFileStream::Seek(std::int64_t offset, TSeekOrigin origin) {
  std::int64_t base = 0;
  if (origin == TSeekOrigin::soCurrent) base = position_;
  if (origin == TSeekOrigin::soEnd) {
    base = file_.Seek(0, TSeekOrigin::soEnd);
    if (modified_) base = std::max(base, start_ + static_cast<std::int64_t>(length_));
  }
  return position_ = PositionFrom(base, offset);
}

void TBufferedFileStream::SetSize(std::int64_t size) {
  MoveWindow();
  file_.SetSize(size);
}

}  // namespace vornask
