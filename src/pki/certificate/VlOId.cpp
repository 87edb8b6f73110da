#include "pki/certificate/VlOId.h"

#include "foundation/Text.h"
#include "pki/asn1/OidNames.h"

namespace vornask {

void TVlOId::SetValue(std::string_view value) {
  value_ = value;
  ownName_.clear();
}

std::string_view TVlOId::GetName() const {
  if (!ownName_.empty()) return ownName_;
  const std::string_view name = OidToName(value_);
  return name.empty() ? value_ : name;
}

void TVlOId::SetName(std::string_view name) {
  const std::string_view oid = NameToOid(name);
  if (!oid.empty()) value_ = oid;
  ownName_ = name;
}

bool TVlOId::IsCalled(std::string_view valueOrName) const {
  return value_ == valueOrName || SameTextAscii(GetName(), valueOrName);
}

}  // namespace vornask
