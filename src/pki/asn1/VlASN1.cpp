#include "pki/asn1/VlASN1.h"

#include <algorithm>

#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Builder.h"
#include "pki/asn1/ASN1Decoder.h"
#include "pki/asn1/ASN1Pattern.h"
#include "pki/asn1/ASN1Source.h"
#include "pki/asn1/ASN1Values.h"

namespace vornask {
namespace {

using enum TVlASN1DataType;

[[noreturn]] void Raise(TVlErrorCode code) { throw EVlError(code); }

}  // namespace

TVlLexemInfo::TVlLexemInfo(const TLexemPattern& pattern)
    : pattern_(&pattern), type_(pattern.Type), isPresent_(!pattern.PredefinedOID.empty()) {
  if (!pattern.IsArray && type_ != dtChoice) MakeFields();
}

void TVlLexemInfo::MakeFields() {
  children_.reserve(pattern_->Children.size());
  for (const TLexemPattern& child : pattern_->Children) children_.emplace_back(child);
}

TVlLexemInfo& TVlLexemInfo::AddElement() {
  TVlLexemInfo& element = children_.emplace_back(*pattern_);
  element.isElement_ = true;
  element.MakeFields();
  return element;
}

std::string_view TVlLexemInfo::GetName() const { return pattern_->Name; }

bool TVlLexemInfo::HasValue() const {
  return isPresent_ || std::any_of(children_.begin(), children_.end(),
                                   [](const TVlLexemInfo& child) { return child.HasValue(); });
}
bool TVlLexemInfo::GetIsNull() const { return type_ != dtNull && !HasValue(); }

void TVlLexemInfo::SetDataType(TVlASN1DataType type) {
  const bool isOpen =
      type_ == dtAny ||
      (type_ == dtSimpleChoice && (pattern_->ChoiceTypes >> static_cast<unsigned>(type) & 1U) != 0);
  if (!isOpen) Raise(TVlErrorCode::seDataTypeIsSet);
  type_ = type;
}

const TVlLexemInfo& TVlLexemInfo::Actual() const {
  return pattern_->Type == dtChoice && !isElement_ && !children_.empty()
             ? children_.front().Actual()
             : *this;
}

const TVlLexemInfo* TVlLexemInfo::FindLexem(std::string_view name) const {
  for (const TVlLexemInfo& child : children_)
    if (!child.isElement_ && SameTextAscii(child.GetName(), name)) return &child;
  for (const TVlLexemInfo& child : children_)
    if (const TVlLexemInfo* found = child.FindLexem(name)) return found;
  return nullptr;
}

const TVlLexemInfo& TVlLexemInfo::GetValueByName(std::string_view name) const {
  const TVlLexemInfo* found = FindLexem(name);
  if (!found) throw EVlError::CreateFmt(TVlErrorCode::seLexemNotFound, name);
  return found->Actual();
}
TVlLexemInfo& TVlLexemInfo::GetValueByName(std::string_view name) {
  return const_cast<TVlLexemInfo&>(std::as_const(*this).GetValueByName(name));
}

std::span<const TVlLexemInfo> TVlLexemInfo::GetItems() const {
  if (!pattern_->IsArray || isElement_) return {};
  return children_;
}
std::size_t TVlLexemInfo::GetCount() const { return GetItems().size(); }

void TVlLexemInfo::SetCount(std::size_t count) {
  if (!pattern_->IsArray || isElement_) Raise(TVlErrorCode::seCannotConvert);
  if (count < children_.size())
    children_.erase(children_.begin() + static_cast<std::ptrdiff_t>(count), children_.end());
  children_.reserve(count);
  while (children_.size() < count) AddElement();
}

const TVlLexemInfo& TVlLexemInfo::GetItem(std::size_t index) const {
  if (index >= GetCount()) Raise(TVlErrorCode::seInvalidInputArgs);
  return children_[index];
}
TVlLexemInfo& TVlLexemInfo::GetItem(std::size_t index) {
  return const_cast<TVlLexemInfo&>(std::as_const(*this).GetItem(index));
}

TVlLexemInfo& TVlLexemInfo::Choose(const TLexemPattern& alternative) {
  children_.clear();
  return children_.emplace_back(alternative);
}

void TVlLexemInfo::SelectChoice(std::string_view name) {
  const auto& alternatives = pattern_->Children;
  const auto found = std::find_if(alternatives.begin(), alternatives.end(),
                                  [&](const auto& p) { return SameTextAscii(p.Name, name); });
  if (type_ != dtChoice || found == alternatives.end()) Raise(TVlErrorCode::seInvalidInputArgs);
  Choose(*found);
}

// --- values ------------------------------------------------------------------------------------

TByteView TVlLexemInfo::Content(TBytes& buffer) const {
  if (hasData_) return data_;
  if (!source_) return {};
  if (!isInParts_) return source_->Read(contentOffset_, size_, buffer);
  TBytes part;
  TASN1Decoder(*source_).ForEachPart(
      contentOffset_, contentOffset_ + size_, [&](const TElement& element) {
        const TByteView bytes =
            source_->Read(element.Content, element.ContentEnd - element.Content, part);
        buffer.insert(buffer.end(), bytes.begin(), bytes.end());
      });
  return buffer;
}

TBytes TVlLexemInfo::GetAsBytes() const {
  TBytes buffer;
  const TByteView bytes = TVlASN1Reader::ReadBytes(type_, Content(buffer));
  return TBytes(bytes.begin(), bytes.end());
}
std::string TVlLexemInfo::GetAsString() const {
  TBytes buffer;
  return TVlASN1Reader::ReadString(type_, Content(buffer));
}
std::string TVlLexemInfo::GetAsOID() const {
  TBytes buffer;
  return TVlASN1Reader::ReadOID(type_, Content(buffer));
}
std::int64_t TVlLexemInfo::GetAsInteger() const {
  TBytes buffer;
  return TVlASN1Reader::ReadInteger(type_, Content(buffer));
}
TBytes TVlLexemInfo::GetAsIntegerBytes() const {
  TBytes buffer;
  const TByteView bytes = TVlASN1Reader::ReadIntegerBytes(type_, Content(buffer));
  return TBytes(bytes.begin(), bytes.end());
}
bool TVlLexemInfo::GetAsBoolean() const {
  TBytes buffer;
  return TVlASN1Reader::ReadBoolean(type_, Content(buffer));
}
std::optional<std::chrono::sys_seconds> TVlLexemInfo::GetAsDateTime() const {
  TBytes buffer;
  return TVlASN1Reader::ReadDateTime(type_, Content(buffer));
}

void TVlLexemInfo::SetData(TBytes data) {
  data_ = std::move(data);
  hasData_ = isPresent_ = true;
  isEncodedData_ = false;
}
void TVlLexemInfo::SetAsBytes(TByteView value) { SetData(TVlASN1Writer::WriteBytes(type_, value)); }
void TVlLexemInfo::SetAsString(std::string_view value) {
  SetData(TVlASN1Writer::WriteString(type_, value));
}
void TVlLexemInfo::SetAsOID(std::string_view value) {
  if (type_ != dtObjectIdentifier) Raise(TVlErrorCode::seCannotConvert);
  SetData(TVlASN1Writer::WriteOID(value));
}
void TVlLexemInfo::SetAsInteger(std::int64_t value) {
  if (type_ != dtInteger && type_ != dtEnumerated) Raise(TVlErrorCode::seCannotConvert);
  SetData(TVlASN1Writer::WriteInteger(value));
}
void TVlLexemInfo::SetAsIntegerBytes(TByteView value) {
  if (type_ != dtInteger) Raise(TVlErrorCode::seCannotConvert);
  SetData(TVlASN1Writer::WriteIntegerBytes(value));
}
void TVlLexemInfo::SetAsBoolean(bool value) {
  if (type_ != dtBoolean) Raise(TVlErrorCode::seCannotConvert);
  SetData(TVlASN1Writer::WriteBoolean(value));
}
void TVlLexemInfo::SetAsDateTime(std::chrono::sys_seconds value) {
  SetData(TVlASN1Writer::WriteDateTime(type_, value));
}

TBytes TVlLexemInfo::GetEncodedData() const {
  if (!source_) return isEncodedData_ ? data_ : TBytes();
  TBytes buffer;
  const TByteView bytes = source_->Read(offset_, encodedSize_, buffer);
  return TBytes(bytes.begin(), bytes.end());
}
void TVlLexemInfo::SetEncodedData(TByteView der) {
  SetData(TBytes(der.begin(), der.end()));
  isEncodedData_ = true;
}

TByteView TVlLexemInfo::ViewAsBytes() const {
  if (isInParts_ || GetIsInStream()) Raise(TVlErrorCode::seCannotConvert);
  TBytes unused;
  return TVlASN1Reader::ReadBytes(type_, Content(unused));
}
TByteView TVlLexemInfo::ViewEncodedData() const {
  if (!source_) return {};
  if (GetIsInStream()) Raise(TVlErrorCode::seCannotConvert);
  TBytes unused;
  return source_->Read(offset_, encodedSize_, unused);
}

bool TVlLexemInfo::GetIsInStream() const { return source_ && source_->Stream(); }
TVlStreamInfo TVlLexemInfo::GetValueLocation() const {
  if (GetIsNull()) return {};
  if (!GetIsInStream()) Raise(TVlErrorCode::seInternalError);
  return {source_->Stream(), contentOffset_, size_};
}
void TVlLexemInfo::ForEachPart(const std::function<void(const TVlStreamInfo&)>& part) const {
  const TVlStreamInfo whole = GetValueLocation();
  if (!isInParts_) return part(whole);
  TASN1Decoder(*source_).ForEachPart(
      contentOffset_, contentOffset_ + size_, [&](const TElement& element) {
        part({whole.Stream, element.Content, element.ContentEnd - element.Content});
      });
}

void TVlLexemInfo::SetPreDefinedSize(std::int64_t size) {
  if (size < 0) Raise(TVlErrorCode::seInvalidInputArgs);
  size_ = size;
  isPreDefined_ = size > 0;
  isPresent_ = true;
}

// --- compiler ----------------------------------------------------------------------------------

TVlASN1Compiler::TVlASN1Compiler() = default;
TVlASN1Compiler::TVlASN1Compiler(TVlASN1Compiler&&) noexcept = default;
TVlASN1Compiler& TVlASN1Compiler::operator=(TVlASN1Compiler&&) noexcept = default;
TVlASN1Compiler::~TVlASN1Compiler() = default;

void TVlASN1Compiler::Parse(TVlASN1Description description) {
  tree_ = std::make_unique<TVlLexemInfo>(PatternOf(description));
  source_.reset();
}

bool TVlASN1Compiler::ParseData(TVlASN1Description description, TByteView bytes) {
  return Decode(description, std::make_unique<TASN1Source>(bytes));
}
bool TVlASN1Compiler::ParseStream(TVlASN1Description description, TStream& stream) {
  return Decode(description, std::make_unique<TASN1Source>(stream));
}

bool TVlASN1Compiler::Decode(TVlASN1Description description, std::unique_ptr<TASN1Source> source) {
  Parse(description);
  source_ = std::move(source);
  std::int64_t position = source_->Start();
  return TASN1Decoder(*source_).DecodeFields(tree_->children_, position, source_->End());
}

const TVlLexemInfo& TVlASN1Compiler::Tree() const {
  if (!tree_) Raise(TVlErrorCode::seInternalError);
  return *tree_;
}
const TVlLexemInfo& TVlASN1Compiler::GetRoot() const { return Tree().children_.front().Actual(); }
TVlLexemInfo& TVlASN1Compiler::GetRoot() {
  return const_cast<TVlLexemInfo&>(std::as_const(*this).GetRoot());
}
const TVlLexemInfo& TVlASN1Compiler::GetValueByName(std::string_view name) const {
  return Tree().GetValueByName(name);
}
TVlLexemInfo& TVlASN1Compiler::GetValueByName(std::string_view name) {
  return const_cast<TVlLexemInfo&>(std::as_const(*this).GetValueByName(name));
}

TBytes TVlASN1Compiler::Build() {
  Tree();
  return TASN1Builder().Build(*tree_);
}

}  // namespace vornask
