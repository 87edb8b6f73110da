// BinHex 4.0, in which files of one family of computers travel. Only their data is looked at.
#pragma once

#include "http/mime/Base64Coders.h"

namespace vornask {

class TVlBinHex4Coder final : public TVlCustomBase64Coder {
 public:
  TVlBinHex4Coder();
  static std::uint16_t ComputeCRC(TByteView bytes);

  void EncodeBlock(TByteView input, TBytes& output) override;  // needs a FileName
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;

 private:
  std::size_t GetBlockSize() const override { return 0; }
};

}  // namespace vornask
