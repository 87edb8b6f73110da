#include "foundation/TextOrder.h"

#include <langinfo.h>
#include <locale.h>  // NOLINT: newlocale isn't in <clocale>
#include <wchar.h>
#include <wctype.h>

#include <cstdint>

#include "foundation/Text.h"

namespace vornask {
namespace {

// Our own locale object, so that neither the host's setlocale nor another thread matters.
locale_t UserLocale() {
  static const locale_t locale = [] {
    locale_t user = ::newlocale(LC_ALL_MASK, "", nullptr);
    if (!user) user = ::newlocale(LC_ALL_MASK, "C", nullptr);
    // The plain C locale knows the case of A to Z alone.
    if (std::string_view(::nl_langinfo_l(CODESET, user)) != "UTF-8")
      if (const locale_t better = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", user)) user = better;
    return user;
  }();
  return locale;
}

// One wchar_t for each character, as the C library compares them.
std::wstring ToWide(std::u16string_view text) {
  std::wstring wide;
  wide.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); ++i) {
    wchar_t code = text[i];
    const bool isPair =
        (text[i] & 0xFC00) == 0xD800 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00;
    if (isPair) code = 0x10000 + ((code - 0xD800) << 10) + (text[++i] - 0xDC00);
    wide += code;
  }
  return wide;
}

// Numbers that compare as the texts do; the characters themselves without a language.
std::wstring Weights(const std::wstring& text) {
  std::wstring weights(8 * text.size() + 8, 0);
  const auto transform = [&] {
    return ::wcsxfrm_l(weights.data(), text.c_str(), weights.size(), UserLocale());
  };
  const std::size_t size = transform();
  const bool hadRoom = size < weights.size();
  weights.resize(size + 1);
  if (!hadRoom) transform();
  weights.resize(size);
  return weights;
}

// Unsigned numbers as bytes in the same order, the small ones short.
void AppendWeight(std::string& key, std::uint32_t weight) {
  const auto append = [&](std::uint32_t byte) { key += static_cast<char>(byte & 0xFF); };
  if (weight < 0x80) return append(weight);
  if (weight < 0x4000) {
    append(0x80 | weight >> 8);
  } else {
    append(0xC0 | weight >> 24);
    append(weight >> 16);
    append(weight >> 8);
  }
  append(weight);
}

std::u16string Upper(std::u16string_view text, locale_t locale) {
  std::u16string result(text);
  for (char16_t& unit : result)
    unit = static_cast<char16_t>(::towupper_l(static_cast<wint_t>(unit), locale));
  return result;
}

}  // namespace

int WideBufCompare(std::u16string_view a, std::u16string_view b) {
  if (a == b) return 0;
  const std::wstring wideA = ToWide(a), wideB = ToWide(b);
  const int order = ::wcscoll_l(wideA.c_str(), wideB.c_str(), UserLocale());
  // The library stops at a zero character and finds some different texts equal.
  return order != 0 ? order : wideA.compare(wideB);
}

int WideBufCompareText(std::u16string_view a, std::u16string_view b) {
  return WideBufCompare(UpperText(a), UpperText(b));
}

int AnsiBufCompare(std::string_view a, std::string_view b) {
  if (a == b || IsTextOrderOfBytes()) return a.compare(b);
  return WideBufCompare(Utf8ToUtf16(a), Utf8ToUtf16(b));
}

int AnsiBufCompareText(std::string_view a, std::string_view b) {
  return a == b ? 0 : WideBufCompareText(Utf8ToUtf16(a), Utf8ToUtf16(b));
}

bool IsTextOrderOfBytes() {
  static const bool hasNoRules = Weights(L"aB") == L"aB";
  return hasNoRules;
}

std::string TextOrderKey(std::u16string_view text, bool ignoreCase) {
  if (ignoreCase) return TextOrderKey(UpperText(text), false);
  if (IsTextOrderOfBytes()) return Utf16ToUtf8(text);
  std::string key;
  for (const wchar_t weight : Weights(ToWide(text)))
    AppendWeight(key, static_cast<std::uint32_t>(weight));
  // No weight is 0; behind it stands what tells different texts apart that the library finds equal.
  return (key += '\0') += Utf16ToUtf8(text);
}

std::u16string UpperText(std::u16string_view text) { return Upper(text, UserLocale()); }

std::string LowerText(std::string_view text) {
  std::u16string result = Utf8ToUtf16(text);
  for (char16_t& unit : result)
    unit = static_cast<char16_t>(::towlower_l(static_cast<wint_t>(unit), UserLocale()));
  return Utf16ToUtf8(result);
}

std::string UpperText(std::string_view text) { return Utf16ToUtf8(UpperText(Utf8ToUtf16(text))); }

std::string UpperName(std::string_view name) {
  if (IsAscii(name)) return UpperAscii(name);
  static const locale_t neutral = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return Utf16ToUtf8(Upper(Utf8ToUtf16(name), neutral ? neutral : UserLocale()));
}

bool SameText(std::string_view a, std::string_view b) {
  return SameTextAscii(a, b) || (!IsAscii(a) && !IsAscii(b) && UpperName(a) == UpperName(b));
}

}  // namespace vornask
