/*
 * Holds the fields of a data set in order and finds them by name in two passes, so that a
 * top-level field wins over an attribute or actual name that reads the same, wherever it stands.
 */
#include "memdata/FieldDesc.h"

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/TextOrder.h"
#include "memdata/Messages.h"

namespace vornask {

TFieldDesc& TFieldDescs::Add(std::unique_ptr<TFieldDesc> field) {
  fields_.push_back(std::move(field));
  // Count already includes the new field, so the first one gets number 1.
  fields_.back()->FieldNo = Count();
  return *fields_.back();
}

TFieldDesc* TFieldDescs::FindField(std::string_view name) const {
  for (const auto& field : fields_)
    if (!field->ParentField && SameText(field->Name, name)) return field.get();
  for (const auto& field : fields_)
    if ((field->ParentField && SameText(field->Name, name)) || SameText(field->ActualName, name))
      return field.get();
  return nullptr;
}

TFieldDesc& TFieldDescs::FieldByName(std::string_view name) const {
  if (TFieldDesc* field = FindField(name)) return *field;
  throw Exception(Format(daconsts::sfieldnotfound, name));
}

}  // namespace vornask
