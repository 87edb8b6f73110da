// Base64, as one run of characters and in the lines of mails.
#pragma once

#include "http/mime/SixBitCode.h"
#include "http/mime/VlCoder.h"

namespace vornask {

// What the coders share whose characters stand for six bits each.
class TVlCustomBase64Coder : public TVlCoder {
 public:
  // In place of the format's own characters. ArgumentException unless the alphabet has 64.
  void SetCodingTable(std::string_view alphabet, char padding);

 protected:
  explicit TVlCustomBase64Coder(const TSixBitCode& code) : code_(code) {}

  TSixBitCode code_;
};

class TVlBase64Coder final : public TVlCustomBase64Coder {
 public:
  TVlBase64Coder() : TVlCustomBase64Coder(kBase64Code) {}

 private:
  void Start() override { bits_.DropRest(); }
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;
  void EncodeBlock(TByteView input, TBytes& output) override { code_.Encode(input, output); }

  TSixBitCollector bits_;
};

// Several texts may follow each other in lines of their own, each with its padding; an empty line
// ends them.
class TVlCoderMIME final : public TVlCustomBase64Coder {
 public:
  TVlCoderMIME() : TVlCustomBase64Coder(kBase64Code) {}

 private:
  void Start() override;
  std::size_t GetBlockSize() const override;
  void EncodeBlock(TByteView input, TBytes& output) override;
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;

  TSixBitCollector bits_;
  bool isLineEmpty_ = false, isLinePadded_ = false;  // the line being read
};

}  // namespace vornask
