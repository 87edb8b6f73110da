#include <charconv>

#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"
#include "http/VlHttpParser.h"

namespace vornask {
namespace {

char32_t ReadCode(std::string_view digits, int base) {
  std::uint32_t code = 0;
  const char* const end = digits.data() + digits.size();
  const auto [stop, error] = std::from_chars(digits.data(), end, code, base);
  if (digits.empty() || error != std::errc() || stop != end || code > 0x10FFFF)
    throw EArgumentOutOfRangeException("Unknown symbol");
  return code;
}

char32_t ReadEntity(std::string_view digits) {
  for (const std::string_view prefix : {"0x", "x", "X", "$"})
    if (digits.starts_with(prefix)) return ReadCode(digits.substr(prefix.size()), 16);
  return ReadCode(digits, 10);
}

// Collects the bytes. Characters that come as numbers wait for their neighbours, since a pair of
// them may be the two halves of one.
class TDecodedText {
 public:
  explicit TDecodedText(const Encoding& encoding) : encoding_(encoding) {}

  void AddByte(std::uint8_t byte) {
    EncodeUnits();
    bytes_.push_back(byte);
  }
  void AddCharacter(char32_t code) {
    if (code > 0xFFFF) {
      units_ += static_cast<char16_t>(0xD7C0 + (code >> 10));
      code = 0xDC00 + (code & 0x3FF);
    }
    units_ += static_cast<char16_t>(code);
  }
  std::string GetText() {
    EncodeUnits();
    return encoding_.GetString(bytes_);
  }

 private:
  void EncodeUnits() {
    if (units_.empty()) return;
    const TBytes encoded = encoding_.GetWideBytes(units_);
    bytes_.insert(bytes_.end(), encoded.begin(), encoded.end());
    units_.clear();
  }

  const Encoding& encoding_;
  TBytes bytes_;
  std::u16string units_;
};

}  // namespace

std::string UrlDecode(std::string_view text, const Encoding& encoding) {
  TDecodedText result(encoding);
  const auto take = [&](std::size_t count) {
    const std::string_view taken = text.substr(0, count);
    text.remove_prefix(taken.size());
    return taken;
  };
  while (!text.empty()) {
    const char c = take(1)[0];
    if (c == '+') {
      result.AddByte(' ');
    } else if (c == '%' && (text.starts_with('u') || text.starts_with('U'))) {
      take(1);
      result.AddCharacter(ReadCode(take(4), 16));
    } else if (c == '%') {
      result.AddByte(static_cast<std::uint8_t>(ReadCode(take(2), 16)));
    } else if (c == '&' && text.starts_with('#')) {
      const std::size_t end = text.find(';');
      if (end == std::string_view::npos) continue;  // it isn't one, and the rest stays as it is
      result.AddCharacter(ReadEntity(take(end).substr(1)));
      take(1);
    } else {
      result.AddByte(static_cast<std::uint8_t>(c));
    }
  }
  return result.GetText();
}

}  // namespace vornask
