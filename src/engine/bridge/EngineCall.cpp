#include "engine/bridge/EngineCall.h"

#include <cstring>
#include <limits>

#include "engine/bridge/AdoNetErrors.h"
#include "engine/bridge/Messages.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

void Append(TBytes& out, const void* data, std::size_t size) {
  const std::size_t before = out.size();
  out.resize(before + size);
  if (size > 0) std::memcpy(out.data() + before, data, size);
}

void AppendCount(TBytes& out, std::size_t size) {
  const std::int32_t count = engine_call::Count(size);
  Append(out, &count, sizeof(count));
}

}  // namespace

TBytes PackSchemaRestrictions(std::span<const std::string> restrictions) {
  TBytes packed;
  AppendCount(packed, restrictions.size());
  for (const std::string& restriction : restrictions) {
    const std::u16string units = Utf8ToUtf16(restriction);
    AppendCount(packed, units.size());
    Append(packed, units.data(), units.size() * sizeof(char16_t));
  }
  return packed;
}

namespace engine_call {

std::int32_t Count(std::size_t size) {
  if (size > static_cast<std::size_t>(std::numeric_limits<std::int32_t>::max()))
    throw EAdoNetError(0, adonetconsts::sValueTooLong);
  return static_cast<std::int32_t>(size);
}

void ThrowNoObject() { throw Exception(adonetconsts::sInvalidHandle); }

TText::TText(std::string_view text) {
  if (text.size() > kShort) {
    long_ = Utf8ToUtf16(text);
    return;
  }
  char16_t* const end = WriteUtf16(text, short_);
  *end = 0;
  shortSize_ = static_cast<std::int32_t>(end - short_);
}

}  // namespace engine_call
}  // namespace vornask
