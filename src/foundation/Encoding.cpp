/*
 * Converts text between UTF-8, UTF-16 and the code pages that the C library's iconv knows. UTF-16
 * is the hub: the base class turns narrow text, which is UTF-8, into UTF-16 and leaves the rest to
 * the virtual wide functions, while the UTF-8 class takes a shorter way. GetEncoding hands out one
 * shared object for a code page. These objects hold no conversion state, since each call on a code
 * page opens a TConversion of its own.
 */
#include "foundation/Encoding.h"

#include <iconv.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

#include "foundation/Format.h"
#include "foundation/LocaleCodePage.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

// The characters to write, once they and the place for them are found to exist.
template <class Text>
Text PartToWrite(Text text, int charIndex, int charCount, std::span<std::uint8_t> target,
                 int byteIndex) {
  // Both callers have already answered a count below 1, so an empty target is an error only when
  // there is something to write.
  if (target.empty()) throw EEncodingError("invalid destination array");
  if (byteIndex < 0 || std::cmp_greater(byteIndex, target.size()))
    throw EEncodingError(Format("invalid destination index [%d]", byteIndex));
  // charIndex counts from 1: in a text of 5, index 3 and count 3 end at 5 and pass, while count 4
  // throws. The sum is made in 64 bits, so two large ints can't overflow it.
  if (std::cmp_greater(std::int64_t{charIndex} + charCount - 1, text.size()))
    throw EEncodingError(Format("invalid count [%d]", charCount));
  if (charIndex < 1) throw EEncodingError(Format("character index out of bounds [%d]", charIndex));
  return text.substr(static_cast<std::size_t>(charIndex) - 1, static_cast<std::size_t>(charCount));
}

// Needs a byteIndex that PartToWrite has checked, or subspan would have no valid start. The length
// is compared before the copy, so a target that is too small stays unchanged.
std::size_t Write(const TBytes& bytes, std::span<std::uint8_t> target, int byteIndex) {
  target = target.subspan(static_cast<std::size_t>(byteIndex));
  if (bytes.size() > target.size()) throw EEncodingError("Invalid buffer length");
  std::copy(bytes.begin(), bytes.end(), target.begin());
  return bytes.size();
}

std::span<const std::uint8_t> Range(std::span<const std::uint8_t> bytes, int index, int count) {
  // An empty count is answered before the index is looked at, so it never throws.
  if (count <= 0) return {};
  if (index < 0 || std::cmp_greater(index, bytes.size()))
    throw EEncodingError(Format("invalid destination index [%d]", index));
  bytes = bytes.subspan(static_cast<std::size_t>(index));
  // A count beyond the end is cut to what is there; an index right at the end gives an empty
  // range.
  return bytes.first(std::min(bytes.size(), static_cast<std::size_t>(count)));
}

class UTF8Encoding : public Encoding {
 public:
  TBytes GetAnsiBytes(std::string_view text) const override { return {text.begin(), text.end()}; }
  TBytes GetWideBytes(std::u16string_view text) const override {
    return GetAnsiBytes(Utf16ToUtf8(text));
  }
  std::string GetString(std::span<const std::uint8_t> bytes) const override {
    return {bytes.begin(), bytes.end()};
  }
  std::u16string GetWideString(std::span<const std::uint8_t> bytes) const override {
    return Utf8ToUtf16(AsText(bytes), u'?');
  }
  // Index and count are in UTF-8 bytes here, and the part is copied without decoding, so a range
  // can begin or end inside a character.
  std::size_t GetAnsiBytesTo(std::string_view text, int charIndex, int charCount,
                             std::span<std::uint8_t> target, int byteIndex) const override {
    if (charCount < 1) return 0;
    const auto part = PartToWrite(text, charIndex, charCount, target, byteIndex);
    return Write(GetAnsiBytes(part), target, byteIndex);
  }
  // A UTF-16 unit takes at most 3 bytes in UTF-8; a surrogate pair takes 4 for its two units.
  std::size_t GetMaxByteCount(std::size_t units) const override { return 3 * units; }
};

// UTF-16; `low` and `high` are the places of the two bytes of a unit.
class UnicodeEncoding : public Encoding {
 public:
  UnicodeEncoding(std::size_t low, std::size_t high) : low_(low), high_(high) {}

  TBytes GetWideBytes(std::u16string_view text) const override {
    TBytes bytes(2 * text.size());
    // U+20AC becomes AC 20 with low_ 0 and high_ 1, and 20 AC with the two swapped.
    for (std::size_t i = 0; i < text.size(); ++i) {
      bytes[2 * i + low_] = static_cast<std::uint8_t>(text[i]);
      bytes[2 * i + high_] = static_cast<std::uint8_t>(text[i] >> 8);
    }
    return bytes;
  }
  std::u16string GetWideString(std::span<const std::uint8_t> bytes) const override {
    // The division drops an odd last byte.
    std::u16string text(bytes.size() / 2, u'\0');
    for (std::size_t i = 0; i < text.size(); ++i)
      text[i] = static_cast<char16_t>(bytes[2 * i + high_] << 8 | bytes[2 * i + low_]);
    return text;
  }
  std::size_t GetMaxByteCount(std::size_t units) const override { return 2 * units; }
  std::size_t GetMaxCharCount(std::size_t bytes) const override { return bytes / 2; }

 private:
  const std::size_t low_, high_;
};

// With the byte order in the name, iconv writes no byte order mark, and the bytes fit what
// Unicode() reads and writes.
constexpr const char* kUtf16 = "UTF-16LE";

// One conversion by the C library, which keeps a state and so can't be shared.
class TConversion {
 public:
  TConversion(const std::string& target, const std::string& source)
      : handle_(::iconv_open(target.c_str(), source.c_str())) {}
  ~TConversion() {
    if (IsOpen()) ::iconv_close(handle_);
  }
  // A copy would close the same handle a second time.
  TConversion(const TConversion&) = delete;
  TConversion& operator=(const TConversion&) = delete;

  bool IsOpen() const {
    return handle_ != reinterpret_cast<iconv_t>(-1);  // NOLINT: how iconv_open reports a failure
  }

  // Converts up to the end, or up to what can't be converted, and answers the rest.
  std::span<const std::uint8_t> Feed(std::span<const std::uint8_t> source) {
    // iconv wants a pointer to non-const but only reads the source, so the cast changes nothing in
    // it.
    char* from = reinterpret_cast<char*>(const_cast<std::uint8_t*>(source.data()));
    std::size_t left = source.size();
    while (Step(&from, &left) == E2BIG) continue;
    // iconv counts left down as it reads, so this is the unread tail: empty after full success,
    // otherwise starting at the bytes that stopped it.
    return source.last(left);
  }
  // Writes out what was held back for the next character, and returns to the initial state.
  TBytes& Flush() {
    while (Step(nullptr, nullptr) == E2BIG) continue;
    return output_;
  }
  TBytes& Output() { return output_; }

 private:
  // Makes one iconv call into a fixed chunk and appends what came out. E2BIG means that the chunk
  // was full, and the callers then go on with another; any other error ends their loop.
  int Step(char** from, std::size_t* left) {
    std::array<char, 4096> chunk;
    char* to = chunk.data();
    std::size_t room = chunk.size();
    const std::size_t result = ::iconv(handle_, from, left, &to, &room);
    // errno is read before the insert below, which may allocate and change it. A positive result
    // counts inexact conversions and is no error.
    const int error = result == static_cast<std::size_t>(-1) ? errno : 0;
    // iconv moves the pointer past what it wrote even when it fails, so the text before a bad
    // character is kept.
    output_.insert(output_.end(), chunk.data(), to);
    return error;
  }

  iconv_t handle_;
  TBytes output_;
};

// Code pages whose name in the C library isn't "CP" and the number.
std::string CharsetName(int codePage) {
  static constexpr struct {
    int CodePage;
    const char* Name;
  } kNames[] = {
      {37, "CP037"},
      {708, "ISO-8859-6"},
      {10000, "MACINTOSH"},
      {10017, "MAC-UK"},
      {10029, "MAC-CENTRALEUROPE"},
      {10079, "MAC-IS"},
      {12000, "UTF-32LE"},
      {12001, "UTF-32BE"},
      {20105, "ASCII"},
      {20106, "ISO646-DE"},
      {20107, "ISO646-SE"},
      {20108, "ISO646-NO"},
      {20261, "T.61-8BIT"},
      {20269, "ISO_6937"},
      {20866, "KOI8-R"},
      {20932, "EUC-JP"},
      {20936, "EUC-CN"},
      {20949, "EUC-KR"},
      {21025, "CP1025"},
      {21866, "KOI8-U"},
      {38598, "ISO-8859-8"},
      {50220, "ISO-2022-JP"},
      {50221, "ISO-2022-JP"},
      {50222, "ISO-2022-JP"},
      {50225, "ISO-2022-KR"},
      {50227, "ISO-2022-CN"},
      {51932, "EUC-JP"},
      {51936, "EUC-CN"},
      {51949, "EUC-KR"},
      {54936, "GB18030"},
      {65000, "UTF-7"},
  };
  // The table goes before the ranges because they overlap: 20866 must give KOI8-R, while the
  // EBCDIC range would make IBM866 of it.
  for (const auto& [number, name] : kNames)
    if (number == codePage) return name;
  // 28591 gives ISO-8859-1 and 28605 gives ISO-8859-15.
  if (codePage >= 28591 && codePage <= 28605) return Format("ISO-8859-%d", codePage - 28590);
  if (codePage >= 20273 && codePage <= 20905) return Format("IBM%d", codePage - 20000);  // EBCDIC
  if (codePage >= 50930 && codePage <= 50939) return Format("IBM%d", codePage - 50000);
  return Format("CP%d", codePage);
}

class CodePageEncoding : public Encoding {
 public:
  explicit CodePageEncoding(int codePage) : codePage_(codePage), charset_(CharsetName(codePage)) {}

  TBytes GetWideBytes(std::u16string_view text) const override {
    TConversion conversion(charset_, kUtf16);
    CheckOpen(conversion);
    // Beyond a character that the code page lacks, the C library converts thousands for nothing. So
    // it gets few behind each such character, and then ever more.
    std::size_t atOnce = text.size();
    // Each round feeds one piece, drops the units that were converted, and doubles the size of the
    // next piece. If the piece stopped at a character, a question mark takes its place and the
    // size falls back to 32, then grows to 64, 128 and so on.
    do {
      const TBytes source = Unicode().GetWideBytes(TruncateUtf16(text, atOnce));
      const auto rest = conversion.Feed(source);
      // The source has two bytes for each unit, so half of the bytes read is the number of units
      // done.
      text.remove_prefix((source.size() - rest.size()) / 2);
      atOnce *= 2;
      // In a do loop, continue goes on to the condition, so this ends the loop once the text is
      // used up.
      if (rest.empty()) continue;
      // The question mark takes the same way, since not every code page has it at 0x3F.
      conversion.Feed(AsBytes({"?\0", 2}));
      text.remove_prefix(1);
      atOnce = 32;
    } while (!text.empty());
    // Flush returns a reference to the buffer in conversion; the move hands it over without a
    // copy. The flush also ends a stateful charset in its initial state.
    return std::move(conversion.Flush());
  }
  std::u16string GetWideString(std::span<const std::uint8_t> bytes) const override {
    TConversion conversion(kUtf16, charset_);
    CheckOpen(conversion);
    // Each round puts a question mark for one byte that stopped the conversion and feeds the rest
    // again. In ASCII, 41 81 42 becomes "A?B". An incomplete character at the end stops it too and
    // is replaced byte by byte.
    for (auto rest = conversion.Feed(bytes); !rest.empty(); rest = conversion.Feed(rest)) {
      // A character held back must come out before the question mark, or the two would change
      // places.
      TBytes& output = IsShifted() ? conversion.Output() : conversion.Flush();
      // The output is UTF-16LE, so the question mark goes in as two bytes.
      output.insert(output.end(), {'?', 0});
      rest = rest.subspan(1);
    }
    return Unicode().GetWideString(conversion.Flush());
  }
  bool IsSingleByte() const override {
    static constexpr int kLonger[] = {932,   936,   949,   950,   1361,  12000, 12001,
                                      20261, 20269, 20932, 20936, 20949, 65000};
    // The range covers the shifted, EUC and GB18030 code pages, the list the others: 1252 is
    // single-byte, 932 and 54936 are not.
    return (codePage_ < 50000 || codePage_ > 59999) && !std::ranges::count(kLonger, codePage_);
  }

 private:
  // ISO-2022 and the longer EBCDIC code pages switch between character sets. They hold no character
  // back, and a flush would lose the set that the bytes after a bad one are in.
  bool IsShifted() const { return codePage_ >= 50000 && codePage_ <= 50999; }
  // A code page unknown to iconv is noticed here, at the first conversion; GetEncoding still
  // returns an object for it.
  void CheckOpen(const TConversion& conversion) const {
    if (!conversion.IsOpen())
      throw EEncodingError(Format("Code page %d can't be converted on this system", codePage_));
  }

  const int codePage_;
  const std::string charset_;
};

}  // namespace

const Encoding& Encoding::UTF8() {
  static const UTF8Encoding encoding;
  return encoding;
}

const Encoding& Encoding::Unicode() {
  static const UnicodeEncoding encoding(0, 1);
  return encoding;
}

const Encoding& Encoding::BigEndianUnicode() {
  static const UnicodeEncoding encoding(1, 0);
  return encoding;
}

const Encoding& Encoding::ANSI() {
  // The locale is asked at the first call only; a later change of it has no effect here.
  static const Encoding& encoding = GetEncoding(GetLocaleCodePage());
  return encoding;
}

const Encoding& Encoding::GetEncoding(int codePage) {
  // Answering these before the map keeps one object for each of them, which lets Convert compare
  // addresses.
  switch (codePage) {
    case 1200:
      return Unicode();
    case 1201:
      return BigEndianUnicode();
    case 20127:
      return ASCII();
    case 65001:
      return UTF8();
  }
  static std::mutex lock;
  static auto& encodings = *new std::map<int, CodePageEncoding>;  // outlives every user
  const std::lock_guard guard(lock);
  // Builds the object only if the number is new. Map nodes don't move, so the reference stays
  // valid after the lock is released and others are added.
  return encodings.try_emplace(codePage, codePage).first->second;
}

TBytes Encoding::Convert(const Encoding& source, const Encoding& target,
                         std::span<const std::uint8_t> bytes) {
  // The same encoding on both sides copies the bytes as they are, malformed ones included.
  if (&source == &target) return {bytes.begin(), bytes.end()};
  return target.GetWideBytes(source.GetWideString(bytes));
}

// Cuts the range to the bytes that exist instead of throwing: index -2 with count 5 takes the
// first three bytes. The end is computed in 64 bits so that it can't overflow.
TBytes Encoding::Convert(const Encoding& source, const Encoding& target,
                         std::span<const std::uint8_t> bytes, int index, int count) {
  const std::int64_t from = std::max(index, 0);
  const std::int64_t to = std::min(std::int64_t{index} + count, std::ssize(bytes));
  if (from >= to) return {};
  return Convert(
      source, target,
      bytes.subspan(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from)));
}

TBytes Encoding::GetAnsiBytes(std::string_view text) const {
  return GetWideBytes(Utf8ToUtf16(text, u'?'));
}

std::string Encoding::GetString(std::span<const std::uint8_t> bytes) const {
  return Utf16ToUtf8(GetWideString(bytes));
}

std::string Encoding::GetStringRange(std::span<const std::uint8_t> bytes, int index,
                                     int count) const {
  return GetString(Range(bytes, index, count));
}

std::u16string Encoding::GetWideStringRange(std::span<const std::uint8_t> bytes, int index,
                                            int count) const {
  return GetWideString(Range(bytes, index, count));
}

// Index and count apply after the conversion, in UTF-16 units: in "é1" index 2 is the digit, while
// UTF8Encoding would find the second byte of the "é" there.
std::size_t Encoding::GetAnsiBytesTo(std::string_view text, int charIndex, int charCount,
                                     std::span<std::uint8_t> target, int byteIndex) const {
  return GetWideBytesTo(Utf8ToUtf16(text, u'?'), charIndex, charCount, target, byteIndex);
}

std::size_t Encoding::GetWideBytesTo(std::u16string_view text, int charIndex, int charCount,
                                     std::span<std::uint8_t> target, int byteIndex) const {
  if (charCount < 1) return 0;
  const auto part = PartToWrite(text, charIndex, charCount, target, byteIndex);
  return Write(GetWideBytes(part), target, byteIndex);
}

}  // namespace vornask
