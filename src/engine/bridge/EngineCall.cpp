#include "engine/bridge/EngineCall.h"

#include <algorithm>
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
  char16_t* const begin = Reserve(text.size());
  char16_t* const end = WriteUtf16(text, begin);
  *end = 0;
  size_ = static_cast<std::size_t>(end - begin);
}

TText::TText(std::u16string_view text) : size_(text.size()) {
  *std::ranges::copy(text, Reserve(size_)).out = 0;
}

char16_t* TText::Reserve(std::size_t units) {
  if (units <= kShort) return short_;
  long_ = std::make_unique_for_overwrite<char16_t[]>(units + 1);
  return long_.get();
}

}  // namespace engine_call
}  // namespace vornask
