#include "pki/asn1/ASN1Builder.h"

#include <algorithm>

#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Pattern.h"

namespace vornask {

using enum TVlASN1DataType;

TBytes TASN1Builder::Build(TVlLexemInfo& tree) {
  PutFields(tree.children_);
  std::reverse(reversed_.begin(), reversed_.end());
  for (const auto& [field, behind] : gaps_)
    field->offset_ = static_cast<std::int64_t>(reversed_.size() - behind);
  return std::move(reversed_);
}

TBytes TASN1Builder::BuildElement(std::uint8_t tag, TByteView content) {
  TASN1Builder builder;
  builder.PutBytes(content);
  builder.PutHeader(tag, builder.Length());
  std::reverse(builder.reversed_.begin(), builder.reversed_.end());
  return std::move(builder.reversed_);
}

void TASN1Builder::PutFields(std::vector<TVlLexemInfo>& fields) {
  for (auto field = fields.rbegin(); field != fields.rend(); ++field) PutField(*field);
}

void TASN1Builder::PutField(TVlLexemInfo& field) {
  const TLexemPattern& pattern = *field.pattern_;
  // Where one must stand, an empty list or sequence is a value. A choice that nobody made is a
  // fault.
  const bool isNeeded =
      !pattern.IsOptional && (pattern.IsArray || pattern.Type == dtChoice ||
                              pattern.Type == dtSequence || pattern.Type == dtSet);
  if (field.GetIsNull() && !isNeeded) return;
  if (field.isEncodedData_) return PutBytes(field.data_);
  if (pattern.Type == dtAny && field.source_ && !field.hasData_)
    return PutBytes(field.GetEncodedData());
  const std::int64_t behind = Length();
  PutContent(field);
  if (!field.isElement_) PutTags(field, Length() - behind);
}

void TASN1Builder::PutContent(TVlLexemInfo& field) {
  if (field.isPreDefined_) {
    gaps_.emplace_back(&field, reversed_.size());
    omitted_ += field.size_;
  } else if (field.hasData_) {
    PutBytes(field.data_);
  } else if (!field.pattern_->Children.empty()) {
    if (field.type_ == dtChoice && !field.isElement_ && field.children_.empty())
      throw EVlError(TVlErrorCode::seChoiceLexemNotDefined);
    PutFields(field.children_);
    if (field.type_ == dtBit) PutBytes(TBytes{0});  // no unused bits
  } else if (!field.pattern_->PredefinedOID.empty()) {
    PutBytes(field.pattern_->PredefinedOID);
  } else {
    TBytes buffer;
    PutBytes(field.Content(buffer));
  }
}

void TASN1Builder::PutTags(const TVlLexemInfo& field, std::int64_t contentLength) {
  const TLexemPattern& pattern = *field.pattern_;
  if (pattern.IsImplicit) return PutHeader(pattern.ContextTag, contentLength);
  const std::int64_t behind = Length() - contentLength;
  const std::uint8_t tag = TagOfType(field.type_);
  if (tag != kNoTag)
    PutHeader(tag, contentLength);
  else if (field.type_ == dtSimpleChoice || (field.type_ == dtAny && !pattern.HasExplicitTag()))
    throw EVlError(TVlErrorCode::seCannotConvert);  // nobody said what it is
  if (pattern.HasExplicitTag()) PutHeader(pattern.ContextTag, Length() - behind);
}

void TASN1Builder::PutHeader(std::uint8_t tag, std::int64_t length) {
  if (length < 0x80) {
    reversed_.push_back(static_cast<std::uint8_t>(length));
  } else {
    std::uint8_t count = 0;
    for (; length > 0; length >>= 8, ++count)
      reversed_.push_back(static_cast<std::uint8_t>(length));
    reversed_.push_back(0x80 | count);
  }
  reversed_.push_back(tag);
}

void TASN1Builder::PutBytes(TByteView bytes) {
  reversed_.insert(reversed_.end(), bytes.rbegin(), bytes.rend());
}

}  // namespace vornask
