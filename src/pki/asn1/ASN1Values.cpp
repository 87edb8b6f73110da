#include "pki/asn1/ASN1Values.h"

#include "foundation/DateTime.h"
#include "foundation/Encoding.h"
#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "foundation/TimeZone.h"
#include "pki/asn1/ASN1Errors.h"
#include "pki/asn1/ObjectIdentifier.h"

namespace vornask {
namespace {

using enum TVlASN1DataType;
using std::chrono::sys_seconds;

std::string ReadUtf8(TByteView content) {
  const std::string_view text = AsText(content);
  return IsAscii(text) ? std::string(text) : Utf16ToUtf8(Utf8ToUtf16(text));
}

// The string types with a byte for each character, by their definition.
bool IsByteText(TVlASN1DataType type) { return type >= dtNumericString && type <= dtGeneralString; }

// Issuers put UTF-8 as well as Latin-1 into the old string types.
std::string ReadByteText(TByteView content) {
  std::string text = ReadUtf8(content);
  if (text == AsText(content)) return text;
  return Utf16ToUtf8(std::u16string(content.begin(), content.end()));
}

std::string ReadUniversalText(TByteView content) {
  std::u16string text;
  for (; content.size() >= 4; content = content.subspan(4)) {
    const char32_t code = char32_t{content[0]} << 24 | char32_t{content[1]} << 16 |
                          char32_t{content[2]} << 8 | char32_t{content[3]};
    if (code > 0x10FFFF) {
      text += u'\xFFFD';
    } else if (code > 0xFFFF) {
      text += static_cast<char16_t>(0xD7C0 + (code >> 10));
      text += static_cast<char16_t>(0xDC00 + (code & 0x3FF));
    } else {
      text += static_cast<char16_t>(code);
    }
  }
  return Utf16ToUtf8(text);
}

TBytes WriteUniversalText(std::string_view text) {
  TBytes content;
  for (int position = 1, length = 0; position <= static_cast<int>(text.size());
       position += length) {
    const char32_t code = GetUtf32Char(text, position, length);
    for (int shift = 24; shift >= 0; shift -= 8)
      content.push_back(static_cast<std::uint8_t>(code >> shift));
  }
  return content;
}

int ReadDigits(std::string_view text) {
  int value = 0;
  for (const char c : text) {
    if (!IsDigit(c)) RaiseFormat();
    value = value * 10 + (c - '0');
  }
  return value;
}

// 20261225 and 123456 with such separators.
std::string TimeDigits(sys_seconds value, std::string_view dateSeparator, std::string_view dateEnd,
                       std::string_view timeSeparator) {
  using namespace std::chrono_literals;
  if (value < std::chrono::sys_days(0y / 1 / 1) || value >= std::chrono::sys_days(10000y / 1 / 1))
    RaiseConvert();
  const auto day = std::chrono::floor<std::chrono::days>(value);
  const std::chrono::year_month_day date(day);
  const std::chrono::hh_mm_ss time(value - day);
  const int year = static_cast<int>(date.year());
  const auto two = [](auto number) { return TwoDigitStr(static_cast<int>(number)); };
  std::string text = two(year / 100) + two(year % 100);
  text.append(dateSeparator).append(two(static_cast<unsigned>(date.month())));
  text.append(dateSeparator).append(two(static_cast<unsigned>(date.day()))).append(dateEnd);
  text.append(two(time.hours().count())).append(timeSeparator);
  text.append(two(time.minutes().count())).append(timeSeparator);
  return text.append(two(time.seconds().count()));
}

}  // namespace

std::string TimeToText(sys_seconds value) { return TimeDigits(value, "-", " ", ":"); }

TByteView TVlASN1Reader::ReadBytes(TVlASN1DataType type, TByteView content) {
  return type == dtBit && !content.empty() ? content.subspan(1) : content;
}

std::string TVlASN1Reader::ReadString(TVlASN1DataType type, TByteView content) {
  if (IsByteText(type)) return ReadByteText(content);
  switch (type) {
    case dtBoolean:
      return ReadBoolean(type, content) ? "True" : "False";
    case dtInteger:
    case dtEnumerated:
    case dtBit:
      return BinToHex(ReadBytes(type, content));
    case dtNull:
      return {};
    case dtObjectIdentifier:
      return DecodeOID(content);
    case dtUTF8String:
      return ReadUtf8(content);
    case dtUniversalString:
      return ReadUniversalText(content);
    case dtBMPString:
      return Encoding::BigEndianUnicode().GetString(content);
    case dtUTCTime:
    case dtGeneralizedTime: {
      const auto time = ReadDateTime(type, content);
      return time ? TimeToText(*time) : std::string();
    }
    default:
      return BytesToHexWithSeparator(content, " ");
  }
}

bool TVlASN1Reader::ReadBoolean(TVlASN1DataType type, TByteView content) {
  if (type != dtBoolean) RaiseConvert();
  return !content.empty() && content.front() != 0;
}

std::int64_t TVlASN1Reader::ReadInteger(TVlASN1DataType type, TByteView content) {
  if ((type != dtInteger && type != dtEnumerated) || content.size() > sizeof(std::int64_t))
    RaiseConvert();
  std::uint64_t value = 0;
  for (const std::uint8_t byte : content) value = value << 8 | byte;
  return static_cast<std::int64_t>(value);
}

TByteView TVlASN1Reader::ReadIntegerBytes(TVlASN1DataType type, TByteView content) {
  if (type != dtInteger) RaiseConvert();
  while (content.size() > 1 && content.front() == 0) content = content.subspan(1);
  return content;
}

std::string TVlASN1Reader::ReadOID(TVlASN1DataType type, TByteView content) {
  if (type != dtObjectIdentifier) RaiseConvert();
  return DecodeOID(content);
}

std::optional<sys_seconds> TVlASN1Reader::ReadDateTime(TVlASN1DataType type, TByteView content) {
  if (content.empty()) return std::nullopt;
  const std::size_t yearSize = type == dtUTCTime ? 2 : 4;
  if ((type != dtUTCTime && type != dtGeneralizedTime) || content.size() != yearSize + 11)
    RaiseConvert();
  std::string_view text = AsText(content);
  if (text.back() != 'Z') RaiseFormat();
  const auto take = [&](std::size_t size) {
    const int value = ReadDigits(text.substr(0, size));
    text.remove_prefix(size);
    return value;
  };
  int year = take(yearSize);
  if (type == dtUTCTime) year += year < 50 ? 2000 : 1900;
  const int month = take(2), day = take(2), hour = take(2), minute = take(2), second = take(2);
  const std::chrono::year_month_day date{std::chrono::year(year),
                                         std::chrono::month(static_cast<unsigned>(month)),
                                         std::chrono::day(static_cast<unsigned>(day))};
  if (!date.ok() || hour > 23 || minute > 59 || second > 59) RaiseFormat();
  return std::chrono::sys_days(date) + std::chrono::hours(hour) + std::chrono::minutes(minute) +
         std::chrono::seconds(second);
}

TBytes TVlASN1Writer::WriteBytes(TVlASN1DataType type, TByteView value) {
  TBytes content;
  if (type == dtBit) content.push_back(0);  // no unused bits
  content.insert(content.end(), value.begin(), value.end());
  return content;
}

TBytes TVlASN1Writer::WriteString(TVlASN1DataType type, std::string_view value) {
  if (IsByteText(type)) return WriteBytes(type, AsBytes(value));
  switch (type) {
    case dtNull:
      return {};
    case dtInteger:
    case dtEnumerated:
    case dtBit:
      return WriteBytes(type, HexToBytes(value));
    case dtObjectIdentifier:
      return WriteOID(value);
    case dtUTF8String:
      return WriteBytes(type, AsBytes(value));
    case dtUniversalString:
      return WriteUniversalText(value);
    case dtBMPString:
      return Encoding::BigEndianUnicode().GetAnsiBytes(value);
    case dtBoolean:
    case dtUTCTime:
    case dtGeneralizedTime:
      RaiseConvert();
    default: {
      std::string digits(value);
      std::erase_if(digits, [](char c) { return c == ' ' || c == ':'; });
      return HexToBytes(digits);
    }
  }
}

TBytes TVlASN1Writer::WriteBoolean(bool value) {
  return {static_cast<std::uint8_t>(value ? 0xFF : 0)};
}

TBytes TVlASN1Writer::WriteInteger(std::int64_t value) {
  if (value < 0) RaiseConvert();
  TBytes bytes;
  for (int shift = 56; shift >= 0; shift -= 8)
    bytes.push_back(static_cast<std::uint8_t>(value >> shift));
  return WriteIntegerBytes(TVlASN1Reader::ReadIntegerBytes(dtInteger, bytes));
}

TBytes TVlASN1Writer::WriteIntegerBytes(TByteView value) {
  TBytes content;
  content.reserve(value.size() + 1);
  // A first bit would make the number negative.
  if (value.empty() || (value.front() & 0x80) != 0) content.push_back(0);
  content.insert(content.end(), value.begin(), value.end());
  return content;
}

TBytes TVlASN1Writer::WriteOID(std::string_view value) { return EncodeOID(value); }

TBytes TVlASN1Writer::WriteDateTime(TVlASN1DataType type, sys_seconds value) {
  std::string text = TimeDigits(value, "", "", "") + 'Z';
  if (type == dtUTCTime) {
    if (text < "1950" || text >= "2050") RaiseConvert();
    text.erase(0, 2);
  } else if (type != dtGeneralizedTime) {
    RaiseConvert();
  }
  return TBytes(text.begin(), text.end());
}

}  // namespace vornask
