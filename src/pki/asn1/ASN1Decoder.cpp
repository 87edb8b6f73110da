#include "pki/asn1/ASN1Decoder.h"

#include <algorithm>

#include "pki/asn1/ASN1Errors.h"
#include "pki/asn1/ASN1Pattern.h"
#include "pki/asn1/DerReader.h"

namespace vornask {
namespace {

using enum TVlASN1DataType;

constexpr int kMaxDepth = 64;  // of elements without a length, and of strings in parts
// A field of a tree takes a hundred bytes, and a list's element of two bytes can have dozens.
constexpr std::size_t kMaxFields = 1'000'000;
constexpr std::int64_t kEndMarkSize = 2;

// The least that the contents of single values hold.
bool HasValidLength(TVlASN1DataType type, std::int64_t length) {
  switch (type) {
    case dtNull:
      return length == 0;
    case dtBoolean:
      return length == 1;
    case dtInteger:
    case dtEnumerated:
    case dtBit:
    case dtObjectIdentifier:
    case dtUTCTime:
    case dtGeneralizedTime:
      return length >= 1;
    default:
      return true;
  }
}

}  // namespace

std::optional<TElement> TASN1Decoder::ReadElement(std::int64_t position, std::int64_t end) {
  const std::int64_t available = std::min<std::int64_t>(end - position, TElementHeader::kMaxSize);
  const auto header = TElementHeader::Parse(source_.Read(position, available, buffer_));
  const std::int64_t content = position + header.Size;
  if (!header.Length) {
    if ((header.Tag & kConstructed) == 0) return std::nullopt;
    const std::int64_t contentEnd = FindEndMark(content, end, 0);
    return TElement{header.Tag, position, content, contentEnd, contentEnd + kEndMarkSize};
  }
  if (*header.Length > end - content) return std::nullopt;
  const std::int64_t contentEnd = content + *header.Length;
  return TElement{header.Tag, position, content, contentEnd, contentEnd};
}

std::int64_t TASN1Decoder::FindEndMark(std::int64_t position, std::int64_t end, int depth) {
  if (depth > kMaxDepth) RaiseFormat();
  for (;;) {
    const std::int64_t available = std::min<std::int64_t>(end - position, TElementHeader::kMaxSize);
    const auto header = TElementHeader::Parse(source_.Read(position, available, buffer_));
    // An end mark is two zeros. The long form of the same would be cut in the middle.
    if (header.Tag == 0 && header.Length == 0 && header.Size == kEndMarkSize) return position;
    position += header.Size;
    if (!header.Length)
      position = FindEndMark(position, end, depth + 1) + kEndMarkSize;
    else if (*header.Length > end - position)
      RaiseFormat();
    else
      position += *header.Length;
  }
}

void TASN1Decoder::ForEachPart(std::int64_t position, std::int64_t end,
                               const std::function<void(const TElement&)>& part, int depth) {
  if (depth > kMaxDepth) RaiseFormat();
  while (position < end) {
    const auto element = ReadElement(position, end);
    if (!element || (element->Tag & ~kConstructed) != TagOfType(dtOctetString)) RaiseFormat();
    if ((element->Tag & kConstructed) != 0)
      ForEachPart(element->Content, element->ContentEnd, part, depth + 1);
    else
      part(*element);
    position = element->End;
  }
}

bool TASN1Decoder::Belongs(const std::vector<TVlLexemInfo>& fields, std::size_t index,
                           std::uint8_t tag) {
  const TLexemPattern& pattern = *fields[index].pattern_;
  if (!pattern.Accepts(tag)) return false;
  if (pattern.Type != dtAny || pattern.ContextTag != kNoTag || !pattern.IsOptional) return true;
  return std::none_of(fields.begin() + static_cast<std::ptrdiff_t>(index) + 1, fields.end(),
                      [&](const TVlLexemInfo& later) {
                        return later.pattern_->Type != dtAny && later.pattern_->Accepts(tag);
                      });
}

bool TASN1Decoder::DecodeFields(std::vector<TVlLexemInfo>& fields, std::int64_t& position,
                                std::int64_t end) {
  std::optional<TElement> element;  // read, but not yet given to a field
  for (std::size_t i = 0; i < fields.size(); ++i) {
    TVlLexemInfo& field = fields[i];
    if (field.type_ == dtImplicitArray) {
      if (!DecodeArray(field, position, end)) return false;
      position = end;
      continue;
    }
    if (!element && end - position >= 2) {
      element = ReadElement(position, end);
      if (!element) return false;
    }
    if (!element || !Belongs(fields, i, element->Tag)) {
      if (!field.pattern_->IsOptional) return false;
      continue;
    }
    if (!DecodeValue(field, *element)) return false;
    position = element->End;
    element.reset();
  }
  return true;
}

bool TASN1Decoder::DecodeValue(TVlLexemInfo& field, TElement element) {
  const TLexemPattern& pattern = *field.pattern_;
  field.source_ = &source_;
  field.isPresent_ = true;
  field.offset_ = element.Start;
  field.encodedSize_ = element.End - element.Start;
  if (pattern.HasExplicitTag() && pattern.Type != dtAny) {
    const auto inner = ReadElement(element.Content, element.ContentEnd);
    if (!inner || !pattern.AcceptsValue(inner->Tag)) return false;
    element = *inner;
  }
  field.contentOffset_ = element.Content;
  field.size_ = element.ContentEnd - element.Content;

  if (pattern.Type == dtChoice) {
    const auto alternative =
        std::find_if(pattern.Children.begin(), pattern.Children.end(),
                     [&](const TLexemPattern& p) { return p.Accepts(element.Tag); });
    TVlLexemInfo& chosen = field.Choose(*alternative);
    CountFields(chosen);
    return DecodeValue(chosen, element);
  }
  if (pattern.Type == dtAny) {
    field.type_ = TypeOfTag(element.Tag).value_or(dtPrintableString);
    return true;
  }
  if (pattern.Type == dtSimpleChoice) field.type_ = *TypeOfTag(element.Tag);
  return DecodeContent(field, element);
}

bool TASN1Decoder::DecodeContent(TVlLexemInfo& field, const TElement& element) {
  const TLexemPattern& pattern = *field.pattern_;
  std::int64_t position = element.Content;
  if (pattern.IsArray) return DecodeArray(field, position, element.ContentEnd);
  if (!HasValidLength(field.type_, field.size_)) return false;
  field.isInParts_ = field.type_ == dtOctetString && (element.Tag & kConstructed) != 0;
  if (!pattern.Children.empty()) {
    if (field.isInParts_) return false;  // what they hold lies in pieces
    if (field.type_ == dtBit) ++position;
    return DecodeFields(field.children_, position, element.ContentEnd);
  }
  return pattern.PredefinedOID.empty() ||
         std::ranges::equal(source_.Read(position, field.size_, buffer_), pattern.PredefinedOID);
}

void TASN1Decoder::CountFields(const TVlLexemInfo& added) {
  if (++fieldCount_ > kMaxFields) RaiseFormat();
  for (const TVlLexemInfo& child : added.children_) CountFields(child);
}

bool TASN1Decoder::DecodeArray(TVlLexemInfo& array, std::int64_t position, std::int64_t end) {
  array.isPresent_ = true;
  while (position < end) {
    TVlLexemInfo& element = array.AddElement();
    CountFields(element);
    const std::int64_t start = position;
    if (!DecodeFields(element.children_, position, end) || position == start) return false;
    element.source_ = &source_;
    element.isPresent_ = true;
    element.offset_ = element.contentOffset_ = start;
    element.encodedSize_ = element.size_ = position - start;
  }
  return true;
}

}  // namespace vornask
