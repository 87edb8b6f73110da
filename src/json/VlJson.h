// The tree; text and BSON share token operations of the writers and readers. Only a root stores
// a path; below it, paths are put together from the parents when somebody asks.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/Stream.h"

namespace vornask {

enum class TJSONTag : std::uint8_t;
class TJSONValue {
 public:
  virtual ~TJSONValue() = default;
  virtual TJSONTag GetTag() const = 0;
  virtual std::string AsString() const = 0;
  virtual std::unique_ptr<TJSONValue> Clone() const = 0;
};
std::unique_ptr<TJSONValue> DeserializeText(
    std::string_view text);  // JSONException; at most 512 levels deep
std::unique_ptr<TJSONValue> DeserializeBson(
    TStream& stream);  // one document and not a byte more; the next may follow

}  // namespace vornask
