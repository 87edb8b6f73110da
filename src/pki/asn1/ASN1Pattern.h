// A structure as its description tells it, compiled once and shared by all trees of its kind.
//
// The language: items, separated by blanks and commas. An item is
//   "Name"  OPTIONAL  [tag]  IMPLICIT  TYPE  []  (oid)  {items}
// of which only TYPE, a keyword of ASN1Types.h, is needed. SEQ[], SET[] and ARRAY[] are lists of
// what stands in their braces. OID(1.2.3) takes only this value, and is written by itself. Braces
// behind BIT and OCTSTR describe what is encoded inside them. <Name> stands for a fragment.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/Bytes.h"
#include "pki/asn1/ASN1Types.h"
#include "pki/asn1/VlASN1.h"

namespace vornask {

struct TLexemPattern {
  std::string Name;
  TVlASN1DataType Type = TVlASN1DataType::dtSequence;
  std::uint8_t ContextTag = kNoTag;
  bool IsImplicit = false;  // the context tag stands in place of the type's own
  bool IsOptional = false;
  bool IsArray = false;
  TBytes PredefinedOID;           // as it is encoded; empty for any
  std::uint32_t ChoiceTypes = 0;  // of a simple choice: a bit for each type
  std::vector<TLexemPattern> Children;

  bool HasExplicitTag() const { return ContextTag != kNoTag && !IsImplicit; }
  // Whether a value that begins with this tag can be this field.
  bool Accepts(std::uint8_t tag) const;
  // The same for what stands inside an explicit tag.
  bool AcceptsValue(std::uint8_t tag) const;
};

// One pattern that has the items as its children. seWrongDataFormat for a faulty text.
TLexemPattern CompilePattern(std::string_view description);

const TLexemPattern& PatternOf(TVlASN1Description description);

}  // namespace vornask
