/*
 * Compares a sought value with a field's value in three forms: 8-bit text, UTF-16 text and bytes.
 * Both text forms go through one template, Match, which deals with the partial options first and
 * leaves the rest to Compare. Bytes take a shorter path that knows neither case nor language.
 */
#include "memdata/Compare.h"

#include "foundation/Bytes.h"
#include "foundation/TextOrder.h"

namespace vornask {
namespace {

int CompareByLanguage(std::string_view a, std::string_view b, bool ignoreCase) {
  return ignoreCase ? AnsiBufCompareText(a, b) : AnsiBufCompare(a, b);
}
int CompareByLanguage(std::u16string_view a, std::u16string_view b, bool ignoreCase) {
  return ignoreCase ? WideBufCompareText(a, b) : WideBufCompare(a, b);
}

template <class View>
int Compare(View value, View field, TCompareOptions options) {
  // The ordinal option wins over the one that ignores case.
  if (options & coOrdinalCompare) return value.compare(field);
  return CompareByLanguage(value, field, (options & coCaseInsensitive) != 0);
}

template <class View>
int Match(View value, View field, TCompareOptions options) {
  if (options & coPartialCompare) {
    // find() would report an empty value at position 0 of any text.
    if (value.empty()) return 1;
    const bool occurs = options & coCaseInsensitive
                            ? UpperText(field).find(UpperText(value)) != View::npos
                            : field.find(value) != View::npos;
    return occurs ? 0 : 1;
  }
  if (options & coPartialKey) {
    // With the value "ab", a field "abcd" is cut to "ab" and equals it; with "abc", a field "ab"
    // is too short and the value counts as greater.
    if (field.size() < value.size()) return 1;
    field = field.substr(0, value.size());
  }
  return Compare(value, field, options);
}

}  // namespace

int MatchStr(std::string_view value, std::string_view field, TCompareOptions options) {
  // Otherwise each field would be cut to nothing and match an empty key.
  if (value.empty()) options &= ~static_cast<TCompareOptions>(coPartialKey);
  return Match(value, field, options);
}

int MatchWideStr(std::u16string_view value, std::u16string_view field, TCompareOptions options) {
  return Match(value, field, options);
}

int CompareBytes(std::span<const std::uint8_t> value, std::span<const std::uint8_t> field,
                 TCompareOptions options) {
  // Characters compare as unsigned bytes.
  const std::string_view v = AsText(value);
  const std::string_view f = AsText(field);
  // Unlike in Match, an empty value is found here in any field.
  if (options & coPartialCompare) return f.find(v) == f.npos ? 1 : 0;
  if (options & coPartialKey) return f.size() < v.size() ? 1 : v.compare(f.substr(0, v.size()));
  return v.compare(f);
}

}  // namespace vornask
