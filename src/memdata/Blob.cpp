#include "memdata/Blob.h"

#include <algorithm>
#include <cstring>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"
#include "memdata/LineBreaks.h"
#include "memdata/Messages.h"

namespace vornask {
namespace {

template <class Char>
std::basic_string<Char> TextOf(std::span<const std::uint8_t> bytes) {
  // An odd last byte of UTF-16 text is completed with a zero.
  std::basic_string<Char> text((bytes.size() + sizeof(Char) - 1) / sizeof(Char), Char{});
  if (!bytes.empty()) std::memcpy(text.data(), bytes.data(), bytes.size());
  return text;
}

template <class Char>
TBytes BytesOf(std::basic_string_view<Char> text) {
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
  return {bytes, bytes + text.size() * sizeof(Char)};
}

}  // namespace

TBytes& TBlob::Change() {
  Assert(!usingRollback_, daconsts::sBlobShowsOldValue);
  if (rollbackEnabled_ && !rollback_) rollback_ = std::make_shared<Data>(*data_);
  data_->isNull = false;
  return data_->bytes;
}

void TBlob::Replace(Data value) {
  Assert(!usingRollback_, daconsts::sBlobShowsOldValue);
  std::swap(*data_, value);
  if (rollbackEnabled_ && !rollback_) rollback_ = std::make_shared<Data>(std::move(value));
}

void TBlob::Clear() {
  if (!IsNull()) Replace({IsUnicode(), true, {}});
}

void TBlob::SetSize(std::size_t size) {
  if (size != GetSize()) Change().resize(size);
}

void TBlob::Truncate(std::size_t size) {
  if (size < GetSize()) SetSize(size);
}

std::size_t TBlob::Read(std::size_t position, std::span<std::uint8_t> target) const {
  const auto bytes = Bytes();
  if (position >= bytes.size()) return 0;
  const std::size_t count = std::min(target.size(), bytes.size() - position);
  std::copy_n(bytes.begin() + static_cast<std::ptrdiff_t>(position), count, target.begin());
  return count;
}

void TBlob::Write(std::size_t position, std::span<const std::uint8_t> source) {
  TBytes& bytes = Change();
  position = std::min(position, bytes.size());
  const std::size_t overwritten = std::min(source.size(), bytes.size() - position);
  std::copy_n(source.begin(), overwritten, bytes.begin() + static_cast<std::ptrdiff_t>(position));
  bytes.insert(bytes.end(), source.begin() + static_cast<std::ptrdiff_t>(overwritten),
               source.end());
}

void TBlob::SetIsUnicode(bool value) {
  if (value == IsUnicode()) return;
  if (IsEmpty())
    data_->isUnicode = value;
  else
    Replace({value, false,
             value ? BytesOf<char16_t>(GetAsWideString()) : BytesOf<char>(GetAsString())});
}

std::string TBlob::GetAsString() const {
  return IsUnicode() ? Utf16ToUtf8(TextOf<char16_t>(Bytes())) : TextOf<char>(Bytes());
}

std::u16string TBlob::GetAsWideString() const {
  return IsUnicode() ? TextOf<char16_t>(Bytes()) : Utf8ToUtf16(TextOf<char>(Bytes()));
}

TBytes TBlob::GetAsBytes() const {
  const auto bytes = Bytes();
  return {bytes.begin(), bytes.end()};
}

void TBlob::SetAsString(std::string_view text) {
  SetBytes(IsUnicode() ? BytesOf<char16_t>(Utf8ToUtf16(text)) : BytesOf(text));
}

void TBlob::SetAsWideString(std::u16string_view text) {
  SetBytes(IsUnicode() ? BytesOf(text) : BytesOf<char>(Utf16ToUtf8(text)));
}

void TBlob::SetAsBytes(std::span<const std::uint8_t> bytes) {
  SetBytes(TBytes(bytes.begin(), bytes.end()));
}

std::size_t TBlob::GetSizeAnsi() const {
  Assert(IsUnicode());
  return GetAsString().size();
}

std::size_t TBlob::GetSizeUni() const {
  Assert(!IsUnicode());
  return GetAsWideString().size() * sizeof(char16_t);
}

void TBlob::AddCR() {
  if (IsEmpty()) return;
  if (IsUnicode()) return SetAsWideString(ConvertLFToCRLF<char16_t>(TextOf<char16_t>(Bytes())));
  std::string text = ConvertLFToCRLF<char>(TextOf<char>(Bytes()));
  if (text.back() == '\r') text += '\n';  // of 8-bit text only
  SetAsString(text);
}

void TBlob::RemoveCR() {
  if (IsEmpty()) return;
  if (IsUnicode())
    SetAsWideString(ConvertCRLFToLF<char16_t>(TextOf<char16_t>(Bytes())));
  else
    SetAsString(ConvertCRLFToLF<char>(TextOf<char>(Bytes())));
}

void TBlob::Commit() {
  UseRollback(false);
  rollback_.reset();
}

void TBlob::Cancel() {
  UseRollback(false);
  if (rollback_) data_ = std::exchange(rollback_, nullptr);
}

void TBlob::UseRollback(bool value) { usingRollback_ = value && rollback_; }

void TBlob::Assign(const TBlob& source) {
  Assert(!usingRollback_, daconsts::sBlobShowsOldValue);
  data_ = source.usingRollback_ ? source.rollback_ : source.data_;
}

Ref<TBlob> TBlob::Clone(bool fromRollback, bool withData) const {
  auto clone = MakeRef<TBlob>(IsUnicode());
  if (fromRollback && rollback_)
    clone->data_ = rollback_;
  else if (fromRollback || withData)
    clone->Assign(*this);
  return clone;
}

void TBlob::CopyFrom(const TBlob& source) { Replace(source.Value()); }

void TBlob::LoadFromStream(TStream& stream) {
  TBytes bytes(static_cast<std::size_t>(stream.GetSize()));
  stream.Seek(0, TSeekOrigin::soBeginning);
  stream.ReadBuffer(bytes);
  bytes.empty() ? Clear() : SetBytes(std::move(bytes));
}

void TBlob::SaveToStream(TStream& stream) const {
  stream.SetSize(0);
  stream.Seek(0, TSeekOrigin::soBeginning);
  stream.WriteBuffer(Bytes());
}

void TBlob::LoadFromFile(const std::string& fileName) {
  TFileStream file(fileName, TFileMode::fmOpenRead);
  LoadFromStream(file);
}

void TBlob::SaveToFile(const std::string& fileName) const {
  TFileStream file(fileName, TFileMode::fmCreate);
  SaveToStream(file);
}

}  // namespace vornask
