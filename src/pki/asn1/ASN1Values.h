// Between values and the content octets of the ASN.1 types. A type that doesn't hold such a value
// throws seCannotConvert, octets that are malformed seWrongDataFormat.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"
#include "pki/asn1/ASN1Types.h"

namespace vornask {

// 2026-12-25 12:34:56, in UTC
std::string TimeToText(std::chrono::sys_seconds value);

struct TVlASN1Reader {
  // The content; of a BIT STRING without the count of unused bits.
  static TByteView ReadBytes(TVlASN1DataType type, TByteView content);
  // Texts in UTF-8, numbers and bits as 01AB, times as the system shows them, others as "01 ab".
  static std::string ReadString(TVlASN1DataType type, TByteView content);
  static bool ReadBoolean(TVlASN1DataType type, TByteView content);
  static std::int64_t ReadInteger(TVlASN1DataType type, TByteView content);  // without sign
  static TByteView ReadIntegerBytes(TVlASN1DataType type, TByteView content);
  static std::string ReadOID(TVlASN1DataType type, TByteView content);
  static std::optional<std::chrono::sys_seconds> ReadDateTime(TVlASN1DataType type,
                                                              TByteView content);
};

struct TVlASN1Writer {
  static TBytes WriteBytes(TVlASN1DataType type, TByteView value);
  static TBytes WriteString(TVlASN1DataType type,
                            std::string_view value);  // as ReadString shows it
  static TBytes WriteBoolean(bool value);
  static TBytes WriteInteger(std::int64_t value);  // not below 0
  static TBytes WriteIntegerBytes(TByteView value);
  static TBytes WriteOID(std::string_view value);
  static TBytes WriteDateTime(TVlASN1DataType type, std::chrono::sys_seconds value);
};

}  // namespace vornask
