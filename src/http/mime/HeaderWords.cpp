#include "http/mime/HeaderWords.h"

#include <algorithm>
#include <optional>

#include "foundation/Base64.h"
#include "foundation/Charsets.h"
#include "foundation/Text.h"
#include "http/mime/QuotedPrintable.h"

namespace vornask {
namespace {

constexpr std::string_view kBlanks = "\t\n\r ";

std::string_view AsText(TByteView bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

class TWordEncoder {
 public:
  TWordEncoder(std::string_view specials, char encoding, std::string_view charset)
      : prefix_("=?" + std::string(charset) + "?" + encoding + "?"), isQuoted_(encoding == 'Q') {
    quoted_.SetSpecials(std::string(specials) + "=?_", prefix_, "?=");
  }

  std::string Encode(std::string_view words) {
    return prefix_ + (isQuoted_ ? quoted_.EncodeString(words) : TBase64::Encode(AsBytes(words))) +
           "?=";
  }

 private:
  std::string prefix_;
  bool isQuoted_;
  TVlCoderQuotedPrintableSpecial quoted_;
};

struct TEncodedWord {
  std::string Text;
  std::size_t End;  // in the header
};

// The one that begins at this position.
std::optional<TEncodedWord> ReadEncodedWord(std::string_view header, std::size_t start) {
  const std::size_t charsetEnd = header.find('?', start + 2);
  if (charsetEnd == std::string_view::npos || charsetEnd + 3 > header.size() ||
      header[charsetEnd + 2] != '?')
    return std::nullopt;
  const std::size_t textStart = charsetEnd + 3, textEnd = header.find("?=", textStart);
  if (textEnd == std::string_view::npos ||
      header.substr(start, textEnd - start).find_first_of(kBlanks) != std::string_view::npos)
    return std::nullopt;

  // RFC 2231 adds a language behind the charset.
  std::string_view charset = header.substr(start + 2, charsetEnd - start - 2);
  charset = charset.substr(0, charset.find('*'));
  const std::string_view text = header.substr(textStart, textEnd - textStart);
  TBytes bytes;
  switch (UpperAscii(header[charsetEnd + 1])) {
    case 'B':
      bytes = TBase64::Decode(text);
      break;
    case 'Q':
      bytes = TVlCoderQuotedPrintableSpecial().Decode(AsBytes(text));
      break;
    case '8':
      bytes.assign(text.begin(), text.end());
      break;
    default:
      return std::nullopt;
  }
  return TEncodedWord{GetEncodingByName(charset).GetString(bytes), textEnd + 2};
}

}  // namespace

std::string EncodeHeaderWords(std::string_view header, std::string_view specials, char encoding,
                              std::string_view charset) {
  const TBytes bytes = GetEncodingByName(charset).GetAnsiBytes(header);
  const std::string_view text = AsText(bytes);
  if (encoding == '8') return std::string(text);
  // What reads like an encoded word has to be one.
  const bool hidesEquals = DecodeHeaderWords(header) != header;
  const auto mustEncode = [&](char c) {
    return c < ' ' || c == 0x7F || specials.find(c) != std::string_view::npos ||
           (hidesEquals && c == '=');
  };

  TWordEncoder encoder(specials, encoding, charset);
  std::string result, run;  // consecutive words that need it, with the blanks between them
  for (std::size_t start = 0; start < text.size();) {
    const std::size_t body = std::min(text.find_first_not_of(kBlanks, start), text.size());
    const std::size_t end = std::min(text.find_first_of(kBlanks, body), text.size());
    const std::string_view blanks = text.substr(start, body - start);
    const std::string_view word = text.substr(body, end - body);
    start = end;
    if (std::any_of(word.begin(), word.end(), mustEncode)) {
      (run.empty() ? result : run) += blanks;
      run += word;
    } else {
      if (!run.empty()) result += encoder.Encode(run);
      run.clear();
      result.append(blanks).append(word);
    }
  }
  return run.empty() ? result : result + encoder.Encode(run);
}

std::string DecodeHeaderWords(std::string_view header) {
  std::string result;
  bool followsWord = false;
  for (std::size_t position = 0;;) {
    std::size_t start = header.find("=?", position);
    std::optional<TEncodedWord> word;
    while (start != std::string_view::npos && !(word = ReadEncodedWord(header, start)))
      start = header.find("=?", start + 1);
    const std::string_view between = header.substr(position, start - position);
    // Blanks between two encoded words only keep them apart.
    if (!word || !followsWord || between.find_first_not_of(kBlanks) != std::string_view::npos)
      result += between;
    if (!word) return result;
    result += word->Text;
    position = word->End;
    followsWord = true;
  }
}

}  // namespace vornask
