/*
 * Holds a parameter's values in a vector that keeps at least one element, so a single value is an
 * array of one and GetValue can read the front unchecked. Changes of type or array size reset the
 * elements, while access by index goes through one range check. Blobs live inside the variants as
 * objects and are recognised by a cast.
 */
#include "dataaccess/ParamDesc.h"

#include <algorithm>
#include <utility>

#include "dataaccess/Messages.h"
#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask {

namespace {

TBlob* BlobOf(const TVariant& value) {
  const auto* object = value.GetIf<TVariant::Object>();
  return object ? dynamic_cast<TBlob*>(object->get()) : nullptr;
}

}  // namespace

void TParamDesc::Assign(const TParamDesc& source) {
  // The copy below would overwrite the values too, so they are set aside first and put back after
  // it.
  std::vector<TVariant> values = std::move(values_);
  *this = source;
  values_ = std::move(values);
}

void TParamDesc::SetDataType(TDataType type) {
  if (type == dataType_) return;
  // The array keeps its length, but its elements become empty. A blob has to go because
  // GetItemBlob fixes its wide or narrow form from the type when it makes it.
  if (GetArraySize() > 1 || BlobOf(values_.front())) values_.assign(values_.size(), {});
  dataType_ = type;
}

void TParamDesc::SetArraySize(std::int32_t count) {
  Assert(count > 0, "A parameter has at least one value");
  if (count != GetArraySize()) values_.assign(static_cast<std::size_t>(count), {});
}

void TParamDesc::SetValue(TVariant value) {
  const auto* array = value.GetIf<TVariant::Array>();
  // An empty array is stored as a plain value in the first element, since taking it over would
  // leave no element at all. A value that is no array replaces the first element and leaves the
  // others.
  if (array && !array->empty()) {
    values_ = *array;
  } else {
    values_.front() = std::move(value);
  }
}

std::size_t TParamDesc::Checked(std::int32_t index) const {
  if (index < 0 || index >= GetArraySize()) throw ERangeError(daconsts::sinvalidindex);
  return static_cast<std::size_t>(index);
}

bool TParamDesc::IsNullBlob(const TVariant& value) {
  const TBlob* blob = BlobOf(value);
  return blob && blob->IsNull();
}

TBlob& TParamDesc::GetItemBlob(std::int32_t index) {
  TVariant& value = values_[Checked(index)];
  // Whatever else the element held, a null or a plain value, is replaced by a new blob.
  if (!BlobOf(value)) value = TVariant::Object(MakeRef<TBlob>(dataType_ == dkWideMemo));
  return *BlobOf(value);
}

TParamDesc& TParamDescs::Add(std::unique_ptr<TParamDesc> param) {
  return *params_.emplace_back(std::move(param));
}

int TParamDescs::IndexOfName(std::string_view name) const {
  const auto found = std::ranges::find_if(
      params_, [&](const auto& param) { return SameTextAscii(param->GetName(), name); });
  return found == params_.end() ? -1 : static_cast<int>(found - params_.begin());
}

TParamDesc* TParamDescs::FindParam(std::string_view name) const {
  const int index = IndexOfName(name);
  return index < 0 ? nullptr : &(*this)[index];
}

}  // namespace vornask
