#include "http/mime/QuotedPrintable.h"

#include <charconv>
#include <optional>

#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

constexpr int kFullLine = 73;  // an escape and "=" still fit into 76 characters

bool IsLineEnd(std::uint8_t byte) { return byte == '\r' || byte == '\n'; }
bool IsVisible(std::uint8_t byte) { return byte > ' ' && byte < 0x7F; }

std::string Escape(std::uint8_t byte) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  return {'=', kDigits[byte >> 4], kDigits[byte & 0x0F]};
}

// What follows a "=".
struct TEscape {
  std::size_t Length = 0;  // 0: it isn't complete
  std::optional<std::uint8_t> Byte = {};
  bool IsLineBreak = false;
};

TEscape ReadEscape(TByteView rest) {
  if (!rest.empty() && rest[0] == '\n') return {.Length = 1, .IsLineBreak = true};
  if (rest.size() < 2) return {};
  if (rest[0] == '\r' && rest[1] == '\n') return {.Length = 2, .IsLineBreak = true};
  const char* const digits = AsText(rest).data();
  std::uint8_t byte = 0;
  if (std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) return {.Length = 2};
  return {.Length = 2, .Byte = byte};
}

}  // namespace

void TVlCoderQuotedPrintable::EncodeBlock(TByteView input, TBytes& output) {
  for (std::size_t i = 0; i < input.size(); ++i) {
    const std::uint8_t byte = input[i];
    if (IsLineEnd(byte)) {
      output.push_back(byte);
      column_ = 0;
      continue;
    }
    if (column_ >= kFullLine) {
      Append(output, "=\r\n");
      column_ = 0;
    }
    // Gateways drop blanks at the end of a line, and mail servers read a lone dot as the end.
    const bool isInnerBlank =
        (byte == ' ' || byte == '\t') && i + 1 < input.size() && !IsLineEnd(input[i + 1]);
    const bool isPlain =
        isInnerBlank || (IsVisible(byte) && byte != '=' && !(byte == '.' && column_ == 0));
    const std::string text = isPlain ? std::string(1, static_cast<char>(byte)) : Escape(byte);
    Append(output, text);
    column_ += static_cast<int>(text.size());
  }
}

std::size_t TVlCoderQuotedPrintable::DecodeBlock(TByteView input, bool& isLast, TBytes& output) {
  for (std::size_t i = 0; i < input.size(); ++i) {
    const std::uint8_t byte = input[i];
    if (byte == '=') {
      const TEscape escape = ReadEscape(input.subspan(i + 1));
      if (escape.Length == 0) return isLast ? input.size() : i;
      if (escape.Byte)
        output.push_back(*escape.Byte);
      else if (!escape.IsLineBreak)
        output.insert(output.end(), {byte, input[i + 1], input[i + 2]});
      i += escape.Length;
    } else if (IsVisible(byte) || IsLineEnd(byte) || byte == ' ' || byte == '\t') {
      output.push_back(byte);
    } else {
      throw InvalidDataException("Data contain illegal characters");
    }
  }
  return input.size();
}

void TVlCoderQuotedPrintableSpecial::SetSpecials(std::string_view specials, std::string_view prefix,
                                                 std::string_view suffix) {
  specials_ = specials;
  prefix_ = prefix;
  suffix_ = suffix;
}

void TVlCoderQuotedPrintableSpecial::EncodeBlock(TByteView input, TBytes& output) {
  // RFC 2047, 5: a character must not be spread over two words. So a word ends some bytes early,
  // where in UTF-8 another character begins.
  constexpr int kNearlyFull = kFullLine - 9;
  const int start = static_cast<int>(prefix_.size() + suffix_.size());
  int column = start;
  for (const std::uint8_t byte : input) {
    const bool mayBeginCharacter = (byte & 0xC0) != 0x80;
    if (column > start && column >= (mayBeginCharacter ? kNearlyFull : kFullLine)) {
      Append(output, suffix_ + "\r\n " + prefix_);
      column = start;
    }
    const char character = static_cast<char>(byte);
    const bool isPlain = IsVisible(byte) && specials_.find(character) == std::string::npos;
    const std::string text = byte == ' ' ? "_" : isPlain ? std::string(1, character) : Escape(byte);
    Append(output, text);
    column += static_cast<int>(text.size());
  }
}

std::size_t TVlCoderQuotedPrintableSpecial::DecodeBlock(TByteView input, bool& isLast,
                                                        TBytes& output) {
  for (std::size_t i = 0; i < input.size(); ++i) {
    const std::uint8_t byte = input[i];
    if (byte == '=') {
      const TEscape escape = ReadEscape(input.subspan(i + 1));
      if (escape.Length == 0) return isLast ? input.size() : i;
      if (!escape.IsLineBreak) output.push_back(escape.Byte.value_or(' '));
      i += escape.Length;
    } else {
      output.push_back(byte == '_' ? ' ' : byte);
    }
  }
  return input.size();
}

}  // namespace vornask
