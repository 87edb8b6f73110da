// Base64, as one run of characters and in the lines of mails.
#pragma once

#include "http/mime/SixBitCode.h"
#include "http/mime/VlCoder.h"

namespace vornask {

class TVlBase64Coder : public TVlCoder {
 protected:
  void Start() override { bits_.DropRest(); }
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;
  void EncodeBlock(TByteView input, TBytes& output) override { kBase64Code.Encode(input, output); }

  TSixBitCollector bits_;
};

// Several texts may follow each other, each with its own padding; an empty line ends them.
class TVlCoderMIME final : public TVlBase64Coder {
 private:
  void Start() override;
  std::size_t GetBlockSize() const override;
  void EncodeBlock(TByteView input, TBytes& output) override;
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;

  bool isLineEmpty_ = false;
};

}  // namespace vornask
