// Finds the fields of a tree in its source.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "pki/asn1/ASN1Source.h"
#include "pki/asn1/VlASN1.h"

namespace vornask {

struct TElement {
  std::uint8_t Tag;
  // Where it starts, its content, and what follows. An end mark lies between the last two.
  std::int64_t Start, Content, ContentEnd, End;
};

class TASN1Decoder {
 public:
  explicit TASN1Decoder(const TASN1Source& source) : source_(source) {}

  // Nothing when the element is longer than what holds it.
  std::optional<TElement> ReadElement(std::int64_t position, std::int64_t end);

  // Whether fields and source match. `position` moves behind the last field that was found.
  // seWrongDataFormat for what is no BER.
  bool DecodeFields(std::vector<TVlLexemInfo>& fields, std::int64_t& position, std::int64_t end);

  // Calls back with the elements of a string in parts, however deep they are nested.
  void ForEachPart(std::int64_t position, std::int64_t end,
                   const std::function<void(const TElement&)>& part, int depth = 0);

 private:
  std::int64_t FindEndMark(std::int64_t position, std::int64_t end, int depth);
  // Whether a value is the field `index`. An optional field of any type leaves it to a later one
  // that expects it.
  static bool Belongs(const std::vector<TVlLexemInfo>& fields, std::size_t index, std::uint8_t tag);
  bool DecodeValue(TVlLexemInfo& field, TElement element);
  bool DecodeContent(TVlLexemInfo& field, const TElement& element);
  void CountFields(const TVlLexemInfo& added);  // seWrongDataFormat for too many
  bool DecodeArray(TVlLexemInfo& array, std::int64_t position, std::int64_t end);

  const TASN1Source& source_;
  TBytes buffer_;
  std::size_t fieldCount_ = 0;
};

}  // namespace vornask
