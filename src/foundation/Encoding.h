// Text as the bytes of some encoding, and back. All 8-bit text of the system is UTF-8; bytes in any
// other encoding exist only on the way through these objects. They never change, live until the
// process ends and may be used by any thread. None writes or expects a byte-order mark.
//
// A character that an encoding lacks becomes "?" (two for one beyond U+FFFF), and so does each byte
// that begins no character.
//
// Some operations take only `count` bytes from `index` on; where the bytes end before, so does the
// range.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "foundation/Exceptions.h"

namespace vornask {

class EEncodingError : public Exception {
 public:
  using Exception::Exception;
};

class Encoding {
 public:
  virtual ~Encoding() = default;

  static const Encoding& UTF8();
  static const Encoding& Default() { return UTF8(); }
  static const Encoding& Unicode();  // UTF-16, low byte first
  static const Encoding& BigEndianUnicode();
  static const Encoding& ANSI();  // the Windows code page of the user's language
  static const Encoding& ASCII() { return ANSI(); }
  // By code page number. Any number gives an encoding; one that this machine can't convert throws
  // EEncodingError when it is used.
  static const Encoding& GetEncoding(int codePage);

  // Bytes of one encoding as bytes of another; the same encoding copies them unread.
  static TBytes Convert(const Encoding& source, const Encoding& target,
                        std::span<const std::uint8_t> bytes);
  static TBytes Convert(const Encoding& source, const Encoding& target,
                        std::span<const std::uint8_t> bytes, int index, int count);

  virtual TBytes GetAnsiBytes(std::string_view text) const;
  virtual TBytes GetWideBytes(std::u16string_view text) const = 0;
  virtual std::string GetString(std::span<const std::uint8_t> bytes) const;
  virtual std::u16string GetWideString(std::span<const std::uint8_t> bytes) const = 0;
  // An index outside the bytes throws EEncodingError.
  std::string GetStringRange(std::span<const std::uint8_t> bytes, int index, int count) const;
  std::u16string GetWideStringRange(std::span<const std::uint8_t> bytes, int index,
                                    int count) const;

  // Write `charCount` characters from `charIndex` on into the target, from `byteIndex` on, and
  // answer the number of bytes. Characters are UTF-16 units and count from 1 (those of 8-bit text
  // are bytes in UTF-8). What doesn't fit throws EEncodingError and writes nothing.
  virtual std::size_t GetAnsiBytesTo(std::string_view text, int charIndex, int charCount,
                                     std::span<std::uint8_t> target, int byteIndex) const;
  std::size_t GetWideBytesTo(std::u16string_view text, int charIndex, int charCount,
                             std::span<std::uint8_t> target, int byteIndex) const;

  // Whether every character takes one byte.
  virtual bool IsSingleByte() const { return false; }

  // The most bytes that so many UTF-16 units take, and the most units that so many bytes give.
  virtual std::size_t GetMaxByteCount(std::size_t units) const { return units; }
  virtual std::size_t GetMaxCharCount(std::size_t bytes) const { return bytes; }
};

// Between UTF-8 and the bytes of the user's code page.
inline std::string AnsiToUtf8(std::span<const std::uint8_t> bytes) {
  return Encoding::ANSI().GetString(bytes);
}
inline TBytes Utf8ToAnsi(std::string_view text) { return Encoding::ANSI().GetAnsiBytes(text); }

}  // namespace vornask
