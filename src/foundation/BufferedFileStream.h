// A file read and written through a window of bytes kept in memory, for many small transfers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "foundation/Stream.h"

namespace vornask {

class TBufferedFileStream : public TStream {
 public:
  TBufferedFileStream(const std::string& fileName, TFileMode mode, std::size_t bufferSize,
                      unsigned rights = 0666);
  // Writes back what is left. A failure goes unnoticed here: who must know calls Flush first.
  ~TBufferedFileStream() override;

  void Flush();

  std::size_t Read(std::span<std::uint8_t> target) override;
  std::size_t Write(std::span<const std::uint8_t> source) override;
  std::int64_t Seek(std::int64_t offset, TSeekOrigin origin) override;
  void SetSize(std::int64_t size) override;

 private:
  // Whether the window holds `count` bytes from the position on.
  bool Holds(std::size_t count) const;
  void MoveWindow();  // writes the window back and empties it at the position

  TFileStream file_;
  std::vector<std::uint8_t> window_;
  std::size_t length_ = 0;  // the bytes of the window in use,
  std::int64_t start_ = 0;  // which are those of the file from here
  std::int64_t position_ = 0;
  bool modified_ = false;
};

}  // namespace vornask
