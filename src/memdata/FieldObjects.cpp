// Fields whose values are objects: large objects read and written in parts, and the attributes of
// structured fields.
#include <algorithm>
#include <string>
#include <utility>

#include "foundation/Format.h"
#include "memdata/Data.h"

namespace vornask {
namespace {

constexpr std::int32_t kMaxArrayItems = 100;  // child fields that a collection is shown by

// The blob itself, or a copy of it as the other kind of text.
Ref<TBlob> ViewOf(TBlob& blob, bool asUnicode) {
  // In this case the caller works on the record's own blob. Otherwise it gets a separate copy, and
  // changes to that must be copied back, as ChangeBlob does.
  if (blob.IsUnicode() == asUnicode) return Ref<TBlob>(&blob);
  auto view = MakeRef<TBlob>();
  view->CopyFrom(blob);
  view->SetIsUnicode(asUnicode);
  return view;
}

// The nearest size, not above the given one, that splits no character.
std::size_t WholeCharacters(const TBlob& text, std::size_t size) {
  const auto bytes = text.Bytes();
  if (size >= bytes.size()) return bytes.size();
  if (text.IsUnicode()) {
    // Wide characters take two bytes each, so an odd size loses its last byte.
    size -= size % 2;
    // The last byte kept is the high one of its unit; 0xD8 to 0xDB there mean the first half of a
    // surrogate pair. For 61 00 3D D8 00 DE cut to 4 bytes, byte 3 is D8, so 2 bytes remain.
    const bool splitsPair = size >= 2 && (bytes[size - 1] & 0xFC) == 0xD8;
    return splitsPair ? size - 2 : size;
  }
  while (size > 0 && (bytes[size] & 0xC0) == 0x80) --size;
  // In UTF-8, bytes of the form 10xxxxxx continue a character. The loop steps back until the first
  // byte cut off starts one: 61 C3 A9 cut to 2 would split the last character and becomes 1.
  return size;
}

// Lets `change` work on the value in the caller's view and stores the result.
template <class F>
void ChangeBlob(const TFieldDesc& field, TRecord record, bool asUnicode, F change) {
  Ref<TBlob> blob(record.GetBlob(field));
  // A field without a blob gets a new one, with the kind of text that suits the field.
  if (!blob) blob = MakeRef<TBlob>(field.DataType == dkWideMemo);
  // Must come before the change, while the blob still has its old contents.
  blob->EnableRollback();
  const Ref<TBlob> view = ViewOf(*blob, asUnicode);
  change(*view);
  // A separate view is turned back into the blob's kind of text before it is copied, so the record
  // keeps the kind it had.
  if (!(view == blob)) {
    view->SetIsUnicode(blob->IsUnicode());
    blob->CopyFrom(*view);
  }
  // Needed even when the blob was changed in place, because one created above isn't in the record
  // yet.
  record.SetBlob(field, blob);
}

// The structured field that holds an attribute's value, and the attribute's path in it.
std::pair<const TFieldDesc*, std::string> GetChildFieldPath(const TFieldDesc& field) {
  std::string path = field.Name;
  // The field must have a parent, as the loop dereferences it at once. The name of the outermost
  // field isn't part of the path: Street in Address in Customer gives "Address.Street", and item
  // [2] of a table Lines in Customer gives "Lines[2]".
  const TFieldDesc* node = field.ParentField;
  for (; node->ParentField; node = node->ParentField)
    path = node->Name + (node->DataType == dkTable ? "" : ".") + path;
  return {node, path};
}

}  // namespace

bool TData::GetNull(const TFieldDesc& field, TRecord record) const {
  return field.ParentField ? GetChildFieldNull(field, record) : record.IsNull(field);
}

std::size_t TData::GetBlobFieldSize(const TFieldDesc& field, TRecord record, bool fromRollback,
                                    bool asUnicode) const {
  TBlob* blob = record.GetBlob(field);
  if (!blob) return 0;
  // Has to exist before ViewOf may copy the blob and to last until the size is taken, so it is a
  // named variable. It is given null when the current contents are wanted.
  const TRollbackView old(fromRollback ? blob : nullptr);
  return ViewOf(*blob, asUnicode)->GetSize();
}

std::size_t TData::ReadBlobField(const TFieldDesc& field, TRecord record, std::size_t position,
                                 std::span<std::uint8_t> target, bool fromRollback,
                                 bool asUnicode) const {
  TBlob* blob = record.GetBlob(field);
  if (!blob) return 0;
  const TRollbackView old(fromRollback ? blob : nullptr);
  // The position counts bytes of the caller's view, not of the stored text: the third letter of
  // "abc" is at 2 in UTF-8 and at 4 in the wide form.
  return ViewOf(*blob, asUnicode)->Read(position, target);
}

void TData::WriteBlobField(const TFieldDesc& field, TRecord record, std::size_t position,
                           std::span<const std::uint8_t> source, bool asUnicode) const {
  ChangeBlob(field, record, asUnicode, [&](TBlob& view) { view.Write(position, source); });
}

void TData::TruncateBlobField(const TFieldDesc& field, TRecord record, std::size_t size,
                              bool asUnicode) const {
  ChangeBlob(field, record, asUnicode, [&](TBlob& view) {
    // Binary data may be cut at any byte. Text may end up shorter than asked, down to nothing, and
    // is then cleared.
    if (field.DataType != dkBlob) size = WholeCharacters(view, size);
    size > 0 ? view.Truncate(size) : view.Clear();
  });
}

void TData::SetBlobFieldSize(const TFieldDesc& field, TRecord record, std::size_t size,
                             bool asUnicode) const {
  ChangeBlob(field, record, asUnicode, [&](TBlob& view) {
    // Determined from the size before the change. Only shortening can split a character, so a
    // larger size is used as it is.
    const bool isCut = field.DataType != dkBlob && size < view.GetSize();
    view.Write(0, {});  // so that it isn't null
    view.SetSize(isCut ? WholeCharacters(view, size) : size);
  });
}

void TData::CreateObjectFields(const TObjectType& type, TFieldDesc* parent) {
  const bool isCollection = type.DataType != dkObject && type.DataType != dkReference;
  // A collection has one field per item up to the limit: 3 items give [0] to [2], and 250 give 100
  // fields. An object has one field per attribute.
  const std::int32_t count =
      isCollection && !SingleElementCollections ? std::min(type.Size, kMaxArrayItems) : 1;
  const std::string parentName = parent ? parent->ActualName : "";
  for (const auto& attribute : type.Attributes)
    for (std::int32_t i = 0; i < count; ++i) {
      auto created = CreateFieldDesc();
      created->ParentField = parent;
      created->Name = isCollection ? Format("[%d]", i) : attribute->Name;
      // Gives the full path for lookup by actual name: "Address.Street" for an attribute,
      // "Lines[0]" for an item, with no dot before the bracket.
      created->ActualName = parentName + (parent && !isCollection ? "." : "") + created->Name;
      created->DataType = attribute->DataType;
      created->Size = attribute->Size;
      created->Fixed = attribute->Fixed;
      created->Length = attribute->Length;
      created->ObjectType = attribute->ObjectType;
      created->ReadOnly = parent && parent->ReadOnly;
      // The parent is added before its attributes and so precedes them in the list. The reference
      // stays valid while the recursion adds more, since the list holds pointers to the fields.
      TFieldDesc& field = GetFields().Add(std::move(created));
      // References aren't opened, so a type that refers to itself through one doesn't lead to
      // endless recursion.
      if (field.ObjectType && (field.DataType == dkObject || field.DataType == dkTable))
        CreateObjectFields(*field.ObjectType, &field);
    }
}

// The value comes from the object that the record holds for the outermost field, which must be a
// TDBObject. Without an object all its attributes are null, as GetChildFieldNull reports too.
TVariant TData::GetChildFieldData(const TFieldDesc& field, TRecord record) const {
  const auto [root, path] = GetChildFieldPath(field);
  const auto* object = static_cast<const TDBObject*>(record.GetObject(*root));
  return object ? object->GetAttributeValue(path) : TVariant::Null();
}

bool TData::GetChildFieldNull(const TFieldDesc& field, TRecord record) const {
  const auto [root, path] = GetChildFieldPath(field);
  const auto* object = static_cast<const TDBObject*>(record.GetObject(*root));
  return !object || object->GetAttrIsNull(path);
}

// Changes the object that the record refers to in place; the record itself isn't written.
void TData::PutChildField(const TFieldDesc& field, TRecord record, const TVariant& value) const {
  const auto [root, path] = GetChildFieldPath(field);
  if (auto* object = static_cast<TDBObject*>(record.GetObject(*root)))
    object->SetAttributeValue(path, value);
}

}  // namespace vornask
