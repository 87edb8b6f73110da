#include "pki/asn1/ObjectIdentifier.h"

#include <algorithm>

#include "foundation/Text.h"
#include "pki/asn1/ASN1Errors.h"

namespace vornask {
namespace {

__extension__ typedef unsigned __int128 TArc;

constexpr TArc kArcsPerRoot = 40;  // the first two numbers share one, as 40 * first + second
constexpr std::uint8_t kMore = 0x80;

void AppendArc(std::string& text, TArc arc) {
  const std::size_t start = text.size();
  do {
    text += static_cast<char>('0' + static_cast<int>(arc % 10));
    arc /= 10;
  } while (arc > 0);
  std::reverse(text.begin() + static_cast<std::ptrdiff_t>(start), text.end());
}

void AppendArc(TBytes& content, TArc arc) {
  const std::size_t start = content.size();
  std::uint8_t more = 0;
  do {
    content.push_back(static_cast<std::uint8_t>(arc & 0x7F) | more);
    more = kMore;
    arc >>= 7;
  } while (arc > 0);
  std::reverse(content.begin() + static_cast<std::ptrdiff_t>(start), content.end());
}

TArc TakeArc(TByteView& content) {
  TArc arc = 0;
  if (content.front() == kMore) RaiseFormat();
  for (std::size_t i = 0; i < content.size(); ++i) {
    if (arc >> 121 != 0) RaiseFormat();
    arc = arc << 7 | (content[i] & 0x7F);
    if ((content[i] & kMore) == 0) {
      content = content.subspan(i + 1);
      return arc;
    }
  }
  RaiseFormat();
}

TArc TakeArc(std::string_view& text) {
  TArc arc = 0;
  std::size_t length = 0;
  for (; length < text.size() && IsDigit(text[length]); ++length) {
    if (arc > (~TArc{0} - 9) / 10) RaiseConvert();
    arc = arc * 10 + static_cast<unsigned>(text[length] - '0');
  }
  if (length == 0) RaiseConvert();
  text.remove_prefix(length);
  return arc;
}

}  // namespace

std::string DecodeOID(TByteView content) {
  std::string text;
  if (content.empty()) return text;
  text.reserve(3 * content.size());
  const TArc first = TakeArc(content);
  const TArc root = std::min<TArc>(first / kArcsPerRoot, 2);
  AppendArc(text, root);
  text += '.';
  AppendArc(text, first - root * kArcsPerRoot);
  while (!content.empty()) {
    text += '.';
    AppendArc(text, TakeArc(content));
  }
  return text;
}

TBytes EncodeOID(std::string_view text) {
  const auto takeNext = [&] {
    if (!text.starts_with('.')) RaiseConvert();
    text.remove_prefix(1);
    return TakeArc(text);
  };
  TBytes content;
  const TArc root = TakeArc(text);
  const TArc second = takeNext();
  if (root > 2 || (root < 2 && second >= kArcsPerRoot) || second > ~TArc{0} - 80) RaiseConvert();
  AppendArc(content, root * kArcsPerRoot + second);
  while (!text.empty()) AppendArc(content, takeNext());
  return content;
}

}  // namespace vornask
