// The formats of uuencode and xxencode: lines that begin with their length, between a line with the
// file's name and one that says "end".
#pragma once

#include "http/mime/SixBitCode.h"
#include "http/mime/VlCoder.h"

namespace vornask {

class TVlCustomCoderUUE : public TVlCoder {
 protected:
  explicit TVlCustomCoderUUE(const TSixBitCode& code) : code_(code) {}

 private:
  void Start() override { isFirstLine_ = true; }
  std::string GetHeader() const override;
  std::string GetFooter() const override;
  std::size_t GetBlockSize() const override;
  void EncodeBlock(TByteView input, TBytes& output) override;
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;
  bool DecodeLine(std::string_view line, TBytes& output) const;  // false for the closing one
  int GetValue(char character) const;

  const TSixBitCode& code_;
  bool isFirstLine_ = true;
};

class TVlCoderUUE final : public TVlCustomCoderUUE {
 public:
  TVlCoderUUE();
};
class TVlCoderXXE final : public TVlCustomCoderUUE {
 public:
  TVlCoderXXE();
};

}  // namespace vornask
