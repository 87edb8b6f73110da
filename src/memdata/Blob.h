// The value of a large-object field or parameter: bytes, 8-bit text or UTF-16 text. It can be read
// and written in parts, viewed as either kind of text, and, once rollback is enabled, put back to
// what it was before its pending change.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "foundation/SharedObject.h"
#include "foundation/Stream.h"
#include "foundation/Variant.h"

namespace vornask {

class TBlob : public TSharedObject {
 public:
  explicit TBlob(bool isUnicode = false) { data_->isUnicode = isUnicode; }

  // Whether the value is UTF-16 text. Changing it converts the value.
  bool IsUnicode() const { return Value().isUnicode; }
  void SetIsUnicode(bool value);

  // Null until something is written, if only an empty text, and again after Clear.
  bool IsNull() const { return Value().isNull; }
  bool IsEmpty() const { return GetSize() == 0; }
  void Clear();

  // The stored bytes in place; valid until the value changes.
  std::span<const std::uint8_t> Bytes() const { return Value().bytes; }

  // Positions and sizes count bytes. A read answers how much there was; a write beyond the end
  // appends and never leaves a gap; growing adds zero bytes.
  std::size_t GetSize() const { return Bytes().size(); }
  void SetSize(std::size_t size);
  void Truncate(std::size_t size);
  std::size_t Read(std::size_t position, std::span<std::uint8_t> target) const;
  void Write(std::size_t position, std::span<const std::uint8_t> source);

  // The whole value, converted where the blob holds the other kind of text.
  std::string GetAsString() const;
  std::u16string GetAsWideString() const;
  TBytes GetAsBytes() const;
  void SetAsString(std::string_view text);
  void SetAsWideString(std::u16string_view text);
  void SetAsBytes(std::span<const std::uint8_t> bytes);

  // Sizes in bytes as the other kind of text would have them.
  std::size_t GetSizeAnsi() const;  // of a UTF-16 blob
  std::size_t GetSizeUni() const;   // of an 8-bit blob

  // LF becomes CR LF where no CR precedes it, and back.
  void AddCR();
  void RemoveCR();

  // With rollback enabled, the first change keeps the old value. Commit forgets it, Cancel restores
  // it.
  void EnableRollback() { rollbackEnabled_ = true; }
  bool CanRollback() const { return rollback_ != nullptr; }
  void Commit();
  void Cancel();
  // While true, reads see the old value, if there is one; the value must not be changed then.
  void UseRollback(bool value);
  bool IsUsingRollback() const { return usingRollback_; }

  // Shares the value of `source`: what either writes, both see. A clone shares it too, if asked to
  // take data, or starts empty.
  void Assign(const TBlob& source);
  Ref<TBlob> Clone(bool fromRollback, bool withData) const;
  void CopyFrom(const TBlob& source);  // a value of its own

  void LoadFromStream(TStream& stream);  // all of it, whatever its position
  void SaveToStream(TStream& stream) const;
  void LoadFromFile(const std::string& fileName);
  void SaveToFile(const std::string& fileName) const;

 private:
  struct Data {
    bool isUnicode = false;
    bool isNull = true;
    TBytes bytes;
  };

  const Data& Value() const { return usingRollback_ ? *rollback_ : *data_; }
  TBytes& Change();          // the value, for writing parts of it
  void Replace(Data value);  // both keep the old value if need be
  void SetBytes(TBytes bytes) { Replace({IsUnicode(), false, std::move(bytes)}); }

  std::shared_ptr<Data> data_ = std::make_shared<Data>();
  std::shared_ptr<Data> rollback_;  // the old value of a changed blob
  bool rollbackEnabled_ = false;
  bool usingRollback_ = false;
};

// Lets a blob show its old value, if it has one, for as long as this lives. Null is ignored.
class TRollbackView {
 public:
  explicit TRollbackView(TBlob* blob) : blob_(blob && !blob->IsUsingRollback() ? blob : nullptr) {
    if (blob_) blob_->UseRollback(true);
  }
  ~TRollbackView() {
    if (blob_) blob_->UseRollback(false);
  }
  TRollbackView(const TRollbackView&) = delete;
  TRollbackView& operator=(const TRollbackView&) = delete;

 private:
  TBlob* blob_;
};

// The value of a dkVariant field.
class TVariantObject : public TSharedObject {
 public:
  TVariant Value;
};

}  // namespace vornask
