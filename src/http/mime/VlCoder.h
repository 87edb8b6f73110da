// Coders turn bytes into characters that every mail gateway lets through, and back. An object codes
// one text at a time and may be used again.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "foundation/Handler.h"
#include "foundation/Stream.h"

namespace vornask {

class TVlCoder {
 public:
  virtual ~TVlCoder() = default;

  // Called after each block of a stream.
  THandler<void(std::int64_t total, std::int64_t done)> OnProgress;
  // For the formats that name the file.
  std::string FileName;
  int FileMode = 0;

  TBytes Encode(TByteView bytes);
  TBytes Decode(TByteView bytes);  // InvalidDataException where the format can tell
  std::string EncodeString(std::string_view text);
  std::string DecodeString(std::string_view text);

  // So many bytes from the input's position, or all; the output ends with what was decoded.
  void EncodeStream(TStream& input, TStream& output, std::int64_t count = -1);
  void DecodeStream(TStream& input, TStream& output, std::int64_t count = -1);

  // For a text that comes in pieces, by a coder that has coded no other: its header, the blocks and
  // its footer. A block ends between lines, or groups of characters. Both append to `output`.
  virtual std::string GetEncodeHeader() const { return {}; }
  virtual std::string GetEncodeFooter() const { return {}; }
  virtual void EncodeBlock(TByteView input, TBytes& output) = 0;
  // Answers how much of the input was used; the rest comes again with what follows it. `isLast` is
  // set when nothing follows, and by the coder when it finds the end.
  virtual std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) = 0;

 protected:
  static void Append(TBytes& output, std::string_view text);

  virtual void Start() {}  // a new text
  // How much of a stream is coded at once; 0: all of it.
  virtual std::size_t GetBlockSize() const { return 65535; }
};

}  // namespace vornask
