// The parameters of a command. A host gives each one a name, a type and a value, and adds it to the
// command's collection.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "ColumnInfo.h"
#include "DataReader.h"
#include "Registry.h"
#include "Value.h"

namespace vornask::local_engine {

// Holds one value that a host sets in one type and may read in another. Setters reduce what they
// get to an integer, a double, text or bytes, and getters convert a borrowed view of that value on
// each call. Getters that return text may build it in a shared buffer, so their result must be
// used before the next call on the same parameter. The type should be set before a date or time,
// because it shapes the stored text. A ParameterCollection shares ownership of its parameters and
// finds them by position, identity or name.
class Parameter {
 public:
  explicit Parameter(char decimalSeparator = '.') : decimalSeparator_(decimalSeparator) {}

  // What SQLite binds.
  Cell GetValue() const { return Borrow(value_); }

  // For a collection that takes it: whether one did before. Only then need it look for the
  // parameter.
  bool NoteCollection() { return std::exchange(wasInCollection_, true); }

  // Gives up the handle only. A collection that holds the parameter keeps it alive.
  static Status ReleaseParameter(Handle handle) {
    return Registry::Get().Release<Parameter>(handle);
  }
  bool GetParameterIsNullable() const { return true; }
  const std::string& GetParameterName() const { return name_; }
  void SetParameterName(std::string name) { name_ = std::move(name); }
  std::int32_t GetParameterDbType() const { return static_cast<std::int32_t>(type_); }
  void SetParameterDbType(std::int32_t type);
  std::int32_t GetParameterDirection() const { return direction_; }
  void SetParameterDirection(std::int32_t direction);
  // Precision, scale and size are kept for the host to read back; the setters here neither round
  // nor cut a value by them.
  std::int16_t GetParameterPrecision() const { return precision_; }
  void SetParameterPrecision(std::int16_t precision) { precision_ = precision; }
  std::int16_t GetParameterScale() const { return scale_; }
  void SetParameterScale(std::int16_t scale) { scale_ = scale; }
  std::int32_t GetParameterSize() const { return size_; }
  void SetParameterSize(std::int32_t size) { size_ = size; }
  // Resets the value alone; name, type, direction and sizes stay for the next row.
  void ClearParameter() { value_ = {}; }
  bool GetParameterIsDBNull() const { return IsNull(GetValue()); }

  bool GetParameterAsBoolean() const { return ToBoolean(GetValue()); }
  // Any number but 0 is stored as 1, so 5 reads back as 1.
  void SetParameterAsBoolean(std::int32_t value) { value_ = std::int64_t{value != 0}; }
  std::uint8_t GetParameterAsByte() const { return ToInteger<std::uint8_t>(GetValue()); }
  void SetParameterAsByte(std::uint8_t value) { value_ = std::int64_t{value}; }
  std::uint16_t GetParameterAsUInt16() const { return ToInteger<std::uint16_t>(GetValue()); }
  void SetParameterAsUInt16(std::uint16_t value) { value_ = std::int64_t{value}; }
  std::uint32_t GetParameterAsUInt32() const { return ToInteger<std::uint32_t>(GetValue()); }
  void SetParameterAsUInt32(std::uint32_t value) { value_ = std::int64_t{value}; }
  std::uint64_t GetParameterAsUInt64() const { return ToInteger<std::uint64_t>(GetValue()); }
  // The narrower unsigned types fit into a signed 64-bit integer, but this one doesn't above
  // 9'223'372'036'854'775'807 and needs a conversion of its own.
  void SetParameterAsUInt64(std::uint64_t value) { value_ = FromUnsigned(value); }
  std::int8_t GetParameterAsSByte() const { return ToInteger<std::int8_t>(GetValue()); }
  void SetParameterAsSByte(std::int8_t value) { value_ = std::int64_t{value}; }
  std::int16_t GetParameterAsInt16() const { return ToInteger<std::int16_t>(GetValue()); }
  void SetParameterAsInt16(std::int16_t value) { value_ = std::int64_t{value}; }
  std::int32_t GetParameterAsInt32() const { return ToInteger<std::int32_t>(GetValue()); }
  void SetParameterAsInt32(std::int32_t value) { value_ = std::int64_t{value}; }
  std::int64_t GetParameterAsInt64() const { return ToInteger<std::int64_t>(GetValue()); }
  void SetParameterAsInt64(std::int64_t value) { value_ = value; }
  float GetParameterAsFloat() const { return ToFloat(GetValue()); }
  // Widening is exact, so it keeps the float's own error: 0.1f is stored as about 0.10000000149,
  // not as 0.1.
  void SetParameterAsFloat(float value) { value_ = double{value}; }
  double GetParameterAsDouble() const { return ToDouble(GetValue()); }
  void SetParameterAsDouble(double value) { value_ = value; }

  // Uses the same separator as the setter, so that a text set with a decimal comma is also read
  // with one. The const getters can fill built_ because it is mutable; hence even two reads of one
  // parameter must not run at once.
  std::string_view GetParameterAsDecimal() const {
    return ToDecimalText(GetValue(), decimalSeparator_, built_);
  }
  void SetParameterAsDecimal(const std::string& value) {
    value_ = FromDecimalText(value, decimalSeparator_);
  }
  // Currency is a decimal under another name, without a scale of its own.
  std::string_view GetParameterAsCurrency() const { return GetParameterAsDecimal(); }
  void SetParameterAsCurrency(const std::string& value) { SetParameterAsDecimal(value); }

  // The parameter's type decides whether a date, a time or both are stored.
  double GetParameterAsDateTime() const { return TicksToDays(GetParameterAsCharpTicks()); }
  // Passes through ticks, which rounds to the millisecond. With the type Time, 0.5 is stored as
  // "12:00:00"; with Date it is "1899-12-30".
  void SetParameterAsDateTime(double value) { SetParameterAsCharpTicks(DaysToTicks(value)); }
  // The clock time as written. An offset in the text is dropped, not applied: 13:05 at +05:30
  // gives the ticks of 13:05.
  std::int64_t GetParameterAsCharpTicks() const { return ToMoment(GetValue()).ticks; }
  void SetParameterAsCharpTicks(std::int64_t value);
  Zoned<double> GetParameterAsDateTimeOffset() const {
    const Moment time = ToMoment(GetValue());
    return {TicksToDays(time.ticks), time.zone};
  }
  // The days stand for the local clock at that offset, not for UTC; nothing is shifted on the way
  // in or out.
  void SetParameterAsDateTimeOffset(double value, std::int32_t zone) {
    SetParameterAsCharpTicksOffset(DaysToTicks(value), zone);
  }
  Zoned<std::int64_t> GetParameterAsCharpTicksOffset() const {
    const Moment time = ToMoment(GetValue());
    return {time.ticks, time.zone};
  }
  // Doesn't look at the type: date, clock and offset are all stored. FormatMoment throws before
  // the assignment if the ticks or the offset are out of range, so the old value survives.
  void SetParameterAsCharpTicksOffset(std::int64_t value, std::int32_t zone) {
    value_ = FormatMoment(value, zone);
  }

  std::string_view GetParameterAsAnsiString() const { return ToText(GetValue(), built_); }
  // The same as SetParameterAsString: the text arrives as UTF-16 and is stored as UTF-8, whatever
  // the name says.
  void SetParameterAsAnsiString(std::u16string_view value) { SetText(value); }
  std::string_view GetParameterAsString() const { return ToText(GetValue(), built_); }
  void SetParameterAsString(std::u16string_view value) { SetText(value); }
  std::string_view GetParameterAsGuid() const { return ToGuid(GetValue(), built_); }
  void SetParameterAsGuid(const std::string& value) {
    // The result of ToGuid may lie in built_, which a later getter overwrites, so the value takes
    // a copy.
    value_ = std::string(ToGuid(std::string_view(value), built_));
  }
  std::string_view GetParameterAsXML() const { return ToText(GetValue(), built_); }
  void SetParameterAsXML(std::u16string_view value) { SetText(value); }
  // A view, to be used before the value is set again.
  std::span<const std::uint8_t> GetParameterAsBytes() const { return ToBytes(GetValue()); }
  void SetParameterAsBytes(std::span<const std::uint8_t> value) {
    // Copies the bytes, so the caller's buffer may go afterwards.
    value_ = Bytes(value.begin(), value.end());
  }

 private:
  void SetText(std::u16string_view text);

  // Fixed by the constructor, since a change between writing and reading a decimal would alter its
  // meaning.
  char decimalSeparator_;
  std::string name_;
  // Until a host sets another type, a date is stored with its clock.
  DbType type_ = DbType::String;
  std::int32_t direction_ = 1;  // input
  std::int32_t size_ = 0;
  std::int16_t precision_ = 0;
  std::int16_t scale_ = 0;
  // Stays true after a removal. That costs a search when the parameter is added again, but doesn't
  // forbid it.
  bool wasInCollection_ = false;
  Value value_;
  mutable std::string built_;  // the last text that the value doesn't hold
};

// Names match without regard to case and with or without the marker (":name" is "name").
class ParameterCollection {
 public:
  // The parameter of that name, or null.
  const Parameter* Find(std::string_view name, std::size_t likelyIndex) const {
    // A shortcut for callers that remember a position. It compares exactly, marker and case
    // included, which is cheaper than the rules of the full search. An index past the end or a
    // different name there falls back to that search, so ":id" still finds "id".
    const bool isThere =
        likelyIndex < parameters_.size() && parameters_[likelyIndex]->GetParameterName() == name;
    return isThere ? parameters_[likelyIndex].get() : Find(name);
  }
  const Parameter* Find(std::string_view name) const;

  static Status ReleaseParameterCollection(Handle handle) {
    return Registry::Get().Release<ParameterCollection>(handle);
  }
  // The count is signed because indexes are, with -1 for none.
  std::int32_t GetParametersCount() const { return static_cast<std::int32_t>(parameters_.size()); }
  bool GetParameterIsFixedSize() const { return false; }
  bool GetParameterIsReadOnly() const { return false; }
  std::shared_ptr<Parameter> GetParameterByIndex(std::int32_t index) const;
  std::shared_ptr<Parameter> GetParameterByName(const std::string& name) const;
  bool ContainsParameter(const std::shared_ptr<Parameter>& parameter) const {
    return IndexOfParameter(parameter) >= 0;
  }
  bool ContainsParameterName(const std::string& name) const {
    return IndexOfParameterName(name) >= 0;
  }
  std::int32_t IndexOfParameter(const std::shared_ptr<Parameter>& parameter) const;  // -1: none
  std::int32_t IndexOfParameterName(const std::string& name) const;                  // -1: none
  std::int32_t AddParameter(const std::shared_ptr<Parameter>& parameter);            // its index
  void InsertParameter(std::int32_t index, const std::shared_ptr<Parameter>& parameter);
  void RemoveParameter(const std::shared_ptr<Parameter>& parameter);
  void RemoveParameterAt(std::int32_t index);
  void RemoveParameterAtName(const std::string& name);
  // Drops the collection's share only; a parameter whose handle is still live remains usable.
  void ClearParameters() { parameters_.clear(); }

 private:
  std::int32_t RequireName(const std::string& name) const;

  // The order is the host's, and removing one moves those behind it down by one.
  std::vector<std::shared_ptr<Parameter>> parameters_;
};

}  // namespace vornask::local_engine
