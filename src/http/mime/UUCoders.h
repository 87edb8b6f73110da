// The formats of uuencode and xxencode: lines that begin with their length, between a line with the
// file's name and one that says "end".
#pragma once

#include "http/mime/Base64Coders.h"

namespace vornask {

class TVlCustomCoderUUE : public TVlCustomBase64Coder {
 public:
  std::string GetEncodeHeader() const override;
  std::string GetEncodeFooter() const override;
  void EncodeBlock(TByteView input, TBytes& output) override;
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;

 protected:
  // With `isBlankZero`, a blank stands for 0 too.
  TVlCustomCoderUUE(const TCode& code, bool isBlankZero)
      : TVlCustomBase64Coder(code), isBlankZero_(isBlankZero) {}

 private:
  void Start() override { isFirstLine_ = true; }
  std::size_t GetBlockSize() const override;
  // False for the closing line.
  bool DecodeLine(std::string_view line, bool isWhole, TBytes& output) const;
  int GetValue(char character) const;

  const bool isBlankZero_;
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
