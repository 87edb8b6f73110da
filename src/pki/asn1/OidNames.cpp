#include "pki/asn1/OidNames.h"

#include <algorithm>
#include <array>

#include "foundation/Text.h"

namespace vornask {
namespace {

struct TOID_DESC {
  std::string_view Oid, Name;
};

constexpr std::array kNames = std::to_array<TOID_DESC>({
#define OID_NAME(oid, name) {oid, name},
#include "pki/asn1/OidNames.def"
#undef OID_NAME
});
static_assert(std::ranges::is_sorted(kNames, {}, &TOID_DESC::Oid));

}  // namespace

std::string_view OidToName(std::string_view oid) {
  const auto row = std::ranges::lower_bound(kNames, oid, {}, &TOID_DESC::Oid);
  return row != kNames.end() && row->Oid == oid ? row->Name : std::string_view();
}

std::string_view NameToOid(std::string_view name) {
  const auto row = std::ranges::find_if(
      kNames, [=](const TOID_DESC& row) { return SameTextAscii(row.Name, name); });
  return row != kNames.end() && !name.empty() ? row->Oid : std::string_view();
}

}  // namespace vornask
