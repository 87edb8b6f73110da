// Writes a tree as DER. It starts at the end, so that every length is known when its turn comes.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "pki/asn1/VlASN1.h"

namespace vornask {

class TASN1Builder {
 public:
  TBytes Build(TVlLexemInfo& tree);
  static TBytes BuildElement(std::uint8_t tag, TByteView content);

 private:
  void PutFields(std::vector<TVlLexemInfo>& fields);
  void PutField(TVlLexemInfo& field);
  void PutContent(TVlLexemInfo& field);
  void PutTags(const TVlLexemInfo& field, std::int64_t contentLength);
  void PutHeader(std::uint8_t tag, std::int64_t length);
  void PutBytes(TByteView bytes);
  // Of what follows in the result, the contents that the caller writes included.
  std::int64_t Length() const { return static_cast<std::int64_t>(reversed_.size()) + omitted_; }

  TBytes reversed_;
  std::int64_t omitted_ = 0;
  // The fields whose content the caller writes, and how much stands behind them.
  std::vector<std::pair<TVlLexemInfo*, std::size_t>> gaps_;
};

}  // namespace vornask
