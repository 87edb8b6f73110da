// Options that are a field of their object and nothing else: a class names each in a row of a
// table, and reads and writes them all through it.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <type_traits>
#include <variant>

#include "dataaccess/Options.h"
#include "foundation/Variant.h"

namespace vornask {

template <class Owner>
struct TOptionField {
  TOption Code;
  std::variant<bool Owner::*, std::int32_t Owner::*, std::string Owner::*> Field;
};

// False for an option that isn't in the table.
template <class Owner>
bool SetOptionField(std::type_identity_t<std::span<const TOptionField<Owner>>> table, Owner& owner,
                    TOption code, const TVariant& value) {
  for (const auto& option : table) {
    if (option.Code != code) continue;
    if (const auto* flag = std::get_if<bool Owner::*>(&option.Field))
      owner.** flag = value.ToBool();
    else if (const auto* number = std::get_if<std::int32_t Owner::*>(&option.Field))
      owner.** number = value.ToInt32();
    else
      owner.*std::get<std::string Owner::*>(option.Field) = value.ToText();
    return true;
  }
  return false;
}

template <class Owner>
bool GetOptionField(std::type_identity_t<std::span<const TOptionField<Owner>>> table,
                    const Owner& owner, TOption code, TVariant& value) {
  for (const auto& option : table) {
    if (option.Code != code) continue;
    std::visit([&](auto field) { value = owner.*field; }, option.Field);
    return true;
  }
  return false;
}

}  // namespace vornask
