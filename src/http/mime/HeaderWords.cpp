#include "http/mime/HeaderWords.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "foundation/Base64.h"
#include "foundation/Charsets.h"
#include "foundation/Text.h"
#include "http/mime/QuotedPrintable.h"

namespace vornask {
namespace {

constexpr std::size_t kMaxWord = 75;  // RFC 2047, 2
constexpr std::string_view kBlanks = "\t\n\r ";

class TWordEncoder {
 public:
  TWordEncoder(std::string_view specials, char letter, std::string_view charset)
      : encoding_(GetEncodingByName(charset)) {
    // RFC 2047, 5: a character must not be spread over two words. A long readable text takes
    // several, which end between characters only where each is a byte or UTF-8.
    const bool isDivisible = encoding_.IsSingleByte() || &encoding_ == &Encoding::UTF8();
    isQuoted_ = UpperAscii(letter) == 'Q' && isDivisible;
    prefix_ = "=?" + std::string(charset) + (isQuoted_ ? "?Q?" : "?B?");
    quoted_.SetSpecials(std::string(specials) + "=?_", prefix_, "?=");
  }

  std::string Encode(std::string_view words) {
    if (!isQuoted_) return EncodeBase64(words);
    const TBytes text = quoted_.Encode(encoding_.GetAnsiBytes(words));
    return prefix_ + std::string(text.begin(), text.end()) + "?=";
  }

 private:
  // As many words as it takes, each with whole characters and the charset's own beginning and end.
  std::string EncodeBase64(std::string_view text) const {
    const std::size_t frame = prefix_.size() + 2;
    const std::size_t room = frame < kMaxWord ? (kMaxWord - frame) / 4 * 3 : 0;
    std::string result;
    TBytes word;
    for (std::size_t start = 0, end = 0; end < text.size();) {
      int length = 1;
      GetUtf32Char(text, static_cast<int>(end) + 1, length);
      TBytes longer = encoding_.GetAnsiBytes(
          text.substr(start, end - start + static_cast<std::size_t>(length)));
      if (longer.size() > room && end > start) {
        result += prefix_ + TBase64::Encode(word) + "?=\r\n ";
        start = end;
        continue;
      }
      word = std::move(longer);
      end += static_cast<std::size_t>(length);
    }
    return result + prefix_ + TBase64::Encode(word) + "?=";
  }

  const Encoding& encoding_;
  bool isQuoted_;
  std::string prefix_;
  TVlCoderQuotedPrintableSpecial quoted_;
};

std::optional<TBytes> DecodeText(char encoding, std::string_view text) {
  switch (UpperAscii(encoding)) {
    case 'B':
      return TBase64::Decode(text);
    case 'Q':
      return TVlCoderQuotedPrintableSpecial().Decode(AsBytes(text));
    case '8':
      return TBytes(text.begin(), text.end());
  }
  return std::nullopt;
}

struct TEncodedWord {
  const Encoding* Charset;
  TBytes Bytes;
  std::size_t Start, End;  // in the header
};

class TWordReader {
 public:
  explicit TWordReader(std::string_view header) : header_(header) {}

  // The first one that begins at this position or behind it. Ask in the order of the header.
  std::optional<TEncodedWord> FindNext(std::size_t position) {
    std::optional<TEncodedWord> word;
    while (!word && (position = header_.find("=?", position)) != header_.npos)
      word = Read(position++);
    return word;
  }

 private:
  std::optional<TEncodedWord> Read(std::size_t start);
  std::size_t FindTextEnd(std::size_t textStart);

  std::string_view header_;
  std::size_t textEnd_ = 0;
};

// The next "?=", or the blank that ends the word before. It is kept, since a text full of
// beginnings without an end would be searched again for each.
std::size_t TWordReader::FindTextEnd(std::size_t textStart) {
  if (textEnd_ >= textStart) return textEnd_;
  for (textEnd_ = textStart; textEnd_ < header_.size(); ++textEnd_)
    if (kBlanks.find(header_[textEnd_]) != kBlanks.npos || header_.substr(textEnd_, 2) == "?=")
      break;
  return textEnd_;
}

std::optional<TEncodedWord> TWordReader::Read(std::size_t start) {
  const std::size_t charsetEnd = header_.find('?', start + 2);
  if (charsetEnd == header_.npos || charsetEnd + 3 > header_.size() ||
      header_[charsetEnd + 2] != '?')
    return std::nullopt;
  std::string_view charset = header_.substr(start + 2, charsetEnd - start - 2);
  const std::size_t textStart = charsetEnd + 3, textEnd = FindTextEnd(textStart);
  if (charset.find_first_of(kBlanks) != charset.npos || !header_.substr(textEnd).starts_with("?="))
    return std::nullopt;
  charset = charset.substr(0, charset.find('*'));  // RFC 2231 adds a language
  auto bytes = DecodeText(header_[charsetEnd + 1], header_.substr(textStart, textEnd - textStart));
  if (!bytes) return std::nullopt;
  return TEncodedWord{&GetEncodingByName(charset), std::move(*bytes), start, textEnd + 2};
}

}  // namespace

std::string EncodeHeaderWords(std::string_view header, std::string_view specials, char encoding,
                              std::string_view charset) {
  if (encoding == '8') {
    const TBytes bytes = GetEncodingByName(charset).GetAnsiBytes(header);
    return {bytes.begin(), bytes.end()};
  }
  // What reads like an encoded word has to be one.
  const bool hidesEquals = DecodeHeaderWords(header) != header;
  const auto mustEncode = [&](char c) {
    return c < ' ' || c > '~' || specials.find(c) != std::string_view::npos ||
           (hidesEquals && c == '=');
  };

  TWordEncoder encoder(specials, encoding, charset);
  std::string result, run;  // consecutive words that need it, with the blanks between them
  for (std::size_t start = 0; start < header.size();) {
    const std::size_t body = std::min(header.find_first_not_of(kBlanks, start), header.size());
    const std::size_t end = std::min(header.find_first_of(kBlanks, body), header.size());
    const std::string_view blanks = header.substr(start, body - start);
    const std::string_view word = header.substr(body, end - body);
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
  TWordReader reader(header);
  std::string result;
  // What the last words hold. Some mailers cut within a character, so that only the bytes of all
  // neighbours make sense.
  TBytes bytes;
  const Encoding* charset = nullptr;
  const auto decodeBytes = [&] {
    if (charset) result += charset->GetString(bytes);
    bytes.clear();
  };
  std::size_t position = 0;
  while (const auto word = reader.FindNext(position)) {
    const std::string_view between = header.substr(position, word->Start - position);
    // Blanks between two encoded words only keep them apart.
    const bool isNeighbour = charset && between.find_first_not_of(kBlanks) == between.npos;
    if (!isNeighbour || word->Charset != charset) decodeBytes();
    if (!isNeighbour) result += between;
    bytes.insert(bytes.end(), word->Bytes.begin(), word->Bytes.end());
    charset = word->Charset;
    position = word->End;
  }
  decodeBytes();
  return result.append(header.substr(position));
}

}  // namespace vornask
