// The types of ASN.1 that the descriptions know, with their keywords and tags.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

namespace vornask {

enum class TVlASN1DataType : std::uint8_t {
  dtAny,
  dtImplicitArray,  // a run of elements without a wrapper of their own
  dtChoice,
  dtSimpleChoice,  // between plain types: one field, whose type is what was found
  dtBoolean,
  dtInteger,
  dtBit,
  dtOctetString,
  dtNull,
  dtObjectIdentifier,
  dtEnumerated,
  dtUTF8String,
  dtNumericString,
  dtPrintableString,
  dtTeletexString,
  dtVideotexString,
  dtIA5String,
  dtGraphicString,
  dtVisibleString,
  dtGeneralString,
  dtUniversalString,
  dtBMPString,
  dtUTCTime,
  dtGeneralizedTime,
  dtSequence,
  dtSet,
};

struct TASN1TypeInfo {
  std::string_view Keyword;
  std::uint8_t Tag;  // kNoTag: the type has none of its own
};

constexpr std::uint8_t kNoTag = 0xFF;
constexpr std::uint8_t kConstructed = 0x20;
constexpr std::uint8_t kContextSpecific = 0x80;

inline constexpr std::array kASN1Types = std::to_array<TASN1TypeInfo>({
    {"ANY", kNoTag},        {"ARRAY", kNoTag},      {"CHOICE", kNoTag},   {"", kNoTag},
    {"BOOL", 0x01},         {"INT", 0x02},          {"BIT", 0x03},        {"OCTSTR", 0x04},
    {"NULL", 0x05},         {"OID", 0x06},          {"ENUM", 0x0A},       {"UTF8STR", 0x0C},
    {"NUMERICSTR", 0x12},   {"PRINTABLESTR", 0x13}, {"TELETEXSTR", 0x14}, {"VIDEOTEXSTR", 0x15},
    {"IA5STR", 0x16},       {"GRAPHICSTR", 0x19},   {"VISIBLESTR", 0x1A}, {"GENERALSTR", 0x1B},
    {"UNIVERSALSTR", 0x1C}, {"BMPSTR", 0x1E},       {"UTCTIME", 0x17},    {"GENTIME", 0x18},
    {"SEQ", 0x30},          {"SET", 0x31},
});
static_assert(kASN1Types.size() == static_cast<std::size_t>(TVlASN1DataType::dtSet) + 1);

constexpr std::uint8_t TagOfType(TVlASN1DataType type) {
  return kASN1Types[static_cast<std::size_t>(type)].Tag;
}
constexpr std::optional<TVlASN1DataType> TypeOfTag(std::uint8_t tag) {
  for (std::size_t i = 0; i < kASN1Types.size(); ++i)
    if (kASN1Types[i].Tag == tag && tag != kNoTag) return static_cast<TVlASN1DataType>(i);
  return std::nullopt;
}

}  // namespace vornask
