// Text that stays readable: only what a mail can't carry becomes "=" and two digits.
#pragma once

#include "http/mime/VlCoder.h"

namespace vornask {

class TVlCoderQuotedPrintable final : public TVlCoder {
 public:
  void EncodeBlock(TByteView input, TBytes& output) override;
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;

 private:
  void Start() override { column_ = 0; }

  int column_ = 0;  // of the line being written, from block to block
};

// The "Q" encoding of words in headers: RFC 2047, section 4.2. The first prefix and the last suffix
// are the caller's; a long text is broken into several words.
class TVlCoderQuotedPrintableSpecial final : public TVlCoder {
 public:
  void SetSpecials(std::string_view specials, std::string_view prefix, std::string_view suffix);

  void EncodeBlock(TByteView input, TBytes& output) override;
  std::size_t DecodeBlock(TByteView input, bool& isLast, TBytes& output) override;

 private:
  std::string specials_;  // escaped though they are printable
  std::string prefix_, suffix_;
};

}  // namespace vornask
