// What values and tokens there are, in JSON text and in BSON.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace vornask {

enum class TJSONTag : std::uint8_t {
#define JSON_TAG(name, className, bsonType) name,
#include "json/JSONTags.def"
#undef JSON_TAG
};

struct TJSONTagInfo {
  std::string_view Name;       // "jtArray"
  std::string_view ClassName;  // "TJSONArray"; empty for a mere token
  std::uint8_t BsonType;
};

inline constexpr TJSONTagInfo kJSONTags[] = {
#define JSON_TAG(name, className, bsonType) {#name, className, bsonType},
#include "json/JSONTags.def"
#undef JSON_TAG
};

constexpr const TJSONTagInfo& TagInfo(TJSONTag tag) {
  return kJSONTags[static_cast<std::size_t>(tag)];
}

using TObjectIdBytes = std::array<std::uint8_t, 12>;

// How deep values may lie within each other in what is read.
inline constexpr std::size_t kMaxJSONDepth = 512;

}  // namespace vornask
