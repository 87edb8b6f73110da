// Base64, as one run of characters and in the lines of mails.
#pragma once

#include "foundation/BitAlphabet.h"
#include "http/mime/VlCoder.h"

namespace vornask {

// What the coders share whose characters stand for six bits each.
class TVlCustomBase64Coder : public TVlCoder {
 public:
  // In place of the format's own characters. ArgumentException unless the alphabet has 64.
  void SetCodingTable(std::string_view alphabet, char padding);

 protected:
  using TCode = TBitAlphabet<6>;
  explicit TVlCustomBase64Coder(const TCode& code) : code_(code) {}

  void AppendEncoded(TByteView input, TBytes& output) const;

  TCode code_;
};

class TVlBase64Coder final : public TVlCustomBase64Coder {
 public:
  TVlBase64Coder() : TVlCustomBase64Coder(kBase64Alphabet) {}

  void EncodeBlock(TByteView input, TBytes& output) override { AppendEncoded(input, output); }
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;

 private:
  void Start() override { bits_.DropRest(); }

  TBitCollector<6> bits_;
};

// Several texts may follow each other in lines of their own, each with its padding; an empty line
// ends them.
class TVlCoderMIME final : public TVlCustomBase64Coder {
 public:
  TVlCoderMIME() : TVlCustomBase64Coder(kBase64Alphabet) {}

  void EncodeBlock(TByteView input, TBytes& output) override;
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;

 private:
  void Start() override;
  std::size_t GetBlockSize() const override;

  TBitCollector<6> bits_;
  bool isLineEmpty_ = false, isLinePadded_ = false;  // the line being read
};

}  // namespace vornask
