#include "pki/asn1/ASN1Pattern.h"

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>

#include "foundation/Numbers.h"
#include "foundation/Text.h"
#include "pki/asn1/ASN1Errors.h"
#include "pki/asn1/ASN1Values.h"

namespace vornask {
namespace {

using enum TVlASN1DataType;

struct TNamedText {
  std::string_view Name, Text;
};

constexpr std::array kFragments = std::to_array<TNamedText>({
#define ASN1_FRAGMENT(name, text) {#name, text},
#define ASN1_DESCRIPTION(name, text)
#include "pki/asn1/ASN1Descriptions.def"
#undef ASN1_FRAGMENT
#undef ASN1_DESCRIPTION
});

constexpr std::array kDescriptions = std::to_array<std::string_view>({
#define ASN1_FRAGMENT(name, text)
#define ASN1_DESCRIPTION(name, text) text,
#include "pki/asn1/ASN1Descriptions.def"
#undef ASN1_FRAGMENT
#undef ASN1_DESCRIPTION
});

bool IsOneOf(TVlASN1DataType type, std::initializer_list<TVlASN1DataType> types) {
  return std::find(types.begin(), types.end(), type) != types.end();
}

bool HasPlainType(const TLexemPattern& pattern) {
  return !pattern.IsImplicit && !pattern.IsArray &&
         !IsOneOf(pattern.Type, {dtAny, dtImplicitArray, dtChoice, dtSimpleChoice, dtBit,
                                 dtOctetString, dtObjectIdentifier, dtSequence, dtSet});
}

class TPatternParser {
 public:
  explicit TPatternParser(std::string_view text) : rest_(text) {}

  std::vector<TLexemPattern> ParseItems(bool inBraces) {
    std::vector<TLexemPattern> items;
    for (;;) {
      SkipBlanks(" \n,");
      if (rest_.empty() || rest_.front() == '}') break;
      items.push_back(ParseItem());
    }
    if (inBraces != Take("}")) RaiseFormat();
    return items;
  }

 private:
  TLexemPattern ParseItem() {
    TLexemPattern item;
    if (Take("\"")) item.Name = TakeUntil('"');
    item.IsOptional = Take("OPTIONAL");
    std::int64_t number = -1;
    if (Take("[") && (!TryTextToInt64(TakeUntil(']'), number) || number < 0 || number > 30))
      RaiseFormat();
    item.IsImplicit = Take("IMPLICIT");
    if (item.IsImplicit && number < 0) RaiseFormat();
    if (Take("<"))
      TakeFragment(item);
    else
      ParseType(item);
    if (item.IsImplicit && IsOneOf(item.Type, {dtAny, dtImplicitArray, dtChoice, dtSimpleChoice}))
      RaiseFormat();
    if (number >= 0) {
      const bool constructed = !item.IsImplicit || IsOneOf(item.Type, {dtSequence, dtSet});
      item.ContextTag =
          static_cast<std::uint8_t>(kContextSpecific | (constructed ? kConstructed : 0) | number);
    }
    return item;
  }

  void TakeFragment(TLexemPattern& item) {
    const std::string_view name = TakeUntil('>');
    const auto* fragment = std::find_if(kFragments.begin(), kFragments.end(),
                                        [&](const TNamedText& f) { return f.Name == name; });
    if (fragment == kFragments.end()) RaiseFormat();
    TLexemPattern content = std::move(TPatternParser(fragment->Text).ParseItems(false).at(0));
    content.Name = std::move(item.Name);
    content.IsOptional = item.IsOptional;
    content.IsImplicit = content.IsImplicit || item.IsImplicit;
    item = std::move(content);
  }

  void ParseType(TLexemPattern& item) {
    const std::string_view keyword = TakeKeyword();
    const auto* row = std::find_if(kASN1Types.begin(), kASN1Types.end(),
                                   [&](const TASN1TypeInfo& t) { return t.Keyword == keyword; });
    if (keyword.empty() || row == kASN1Types.end()) RaiseFormat();
    item.Type = static_cast<TVlASN1DataType>(row - kASN1Types.begin());
    item.IsArray = Take("[]");
    if (item.Type == dtObjectIdentifier && Take("("))
      item.PredefinedOID = TVlASN1Writer::WriteOID(TakeUntil(')'));
    const bool needsBody = IsOneOf(item.Type, {dtChoice, dtSequence, dtSet});
    const bool mayHaveBody =
        needsBody || IsOneOf(item.Type, {dtImplicitArray, dtBit, dtOctetString});
    if (mayHaveBody && Take("{"))
      item.Children = ParseItems(true);
    else if (needsBody)
      RaiseFormat();
    if (item.Type == dtChoice) MakeSimpleChoice(item);
  }

  static void MakeSimpleChoice(TLexemPattern& item) {
    if (!std::all_of(item.Children.begin(), item.Children.end(), HasPlainType)) return;
    item.Type = dtSimpleChoice;
    for (const TLexemPattern& child : item.Children)
      item.ChoiceTypes |= 1U << static_cast<unsigned>(child.Type);
    item.Children.clear();
  }

  void SkipBlanks(std::string_view blanks) {
    rest_.remove_prefix(std::min(rest_.find_first_not_of(blanks), rest_.size()));
  }
  bool Take(std::string_view text) {
    if (!rest_.starts_with(text)) return false;
    rest_.remove_prefix(text.size());
    if (text != "\"") SkipBlanks(" \n");
    return true;
  }
  std::string_view TakeUntil(char end) {
    const std::size_t length = rest_.find(end);
    if (length == std::string_view::npos) RaiseFormat();
    const std::string_view text = rest_.substr(0, length);
    rest_.remove_prefix(length + 1);
    SkipBlanks(" \n");
    return text;
  }
  std::string_view TakeKeyword() {
    const auto* end = std::find_if_not(rest_.begin(), rest_.end(),
                                       [](char c) { return IsDigit(c) || (c >= 'A' && c <= 'Z'); });
    const std::string_view word = rest_.substr(0, static_cast<std::size_t>(end - rest_.begin()));
    rest_.remove_prefix(word.size());
    SkipBlanks(" \n");
    return word;
  }

  std::string_view rest_;
};

}  // namespace

bool TLexemPattern::Accepts(std::uint8_t tag) const {
  if (ContextTag == kNoTag) return AcceptsValue(tag);
  // Long octet strings come in parts, under the constructed form of their tag.
  return tag == ContextTag ||
         (IsImplicit && Type == dtOctetString && tag == (ContextTag | kConstructed));
}

bool TLexemPattern::AcceptsValue(std::uint8_t tag) const {
  switch (Type) {
    case dtAny:
      return true;
    case dtChoice:
      return std::any_of(Children.begin(), Children.end(),
                         [=](const TLexemPattern& child) { return child.Accepts(tag); });
    case dtSimpleChoice: {
      const auto type = TypeOfTag(tag);
      return type && (ChoiceTypes >> static_cast<unsigned>(*type) & 1U) != 0;
    }
    case dtOctetString:
      return (tag & ~kConstructed) == TagOfType(Type);
    default:
      return tag == TagOfType(Type);
  }
}

TLexemPattern CompilePattern(std::string_view description) {
  TLexemPattern root;
  root.Children = TPatternParser(description).ParseItems(false);
  return root;
}

const TLexemPattern& PatternOf(TVlASN1Description description) {
  struct TEntry {
    std::once_flag Once;
    TLexemPattern Pattern;
  };
  static auto& entries = *new std::array<TEntry, kDescriptions.size()>;
  const auto index = static_cast<std::size_t>(description);
  TEntry& entry = entries.at(index);
  std::call_once(entry.Once, [&] { entry.Pattern = CompilePattern(kDescriptions[index]); });
  return entry.Pattern;
}

}  // namespace vornask
