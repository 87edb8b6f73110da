// Reads rows one after another, forward only. A host asks a cell whether it is null and then for
// its value in the column's type.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "ColumnInfo.h"
#include "DataTable.h"
#include "Moment.h"
#include "Registry.h"
#include "RowSource.h"
#include "Value.h"

namespace vornask::local_engine {

// A value that crosses together with its time-zone offset in minutes.
template <class T>
struct Zoned {
  T value;
  std::int32_t zone;
};

class DataReader {
 public:
  // Fetches the first row, which also runs a statement that returns none.
  explicit DataReader(std::unique_ptr<RowSource> source, char decimalSeparator = '.')
      : source_(std::move(source)),
        decimalSeparator_(decimalSeparator),
        ahead_(source_->Next()),
        hasRows_(!ahead_->empty()) {}

  const std::string& GetFieldName(std::int32_t i) const { return ColumnAt(i).name; }
  std::int32_t GetFieldOrdinal(const std::string& name) const;
  bool GetFieldIsDBNull(std::int32_t i) const { return IsNull(Field(i)); }
  bool GetFieldAsBoolean(std::int32_t i) const {
    const auto* number = std::get_if<std::int64_t>(&Field(i));
    return number && (*number == 0 || *number == 1) ? *number == 1 : UnusualBoolean(i);
  }
  std::uint8_t GetFieldAsByte(std::int32_t i) const { return ToInteger<std::uint8_t>(Field(i)); }
  std::int16_t GetFieldAsInt16(std::int32_t i) const { return ToInteger<std::int16_t>(Field(i)); }
  std::int32_t GetFieldAsInt32(std::int32_t i) const { return ToInteger<std::int32_t>(Field(i)); }
  std::int64_t GetFieldAsInt64(std::int32_t i) const { return ToInteger<std::int64_t>(Field(i)); }
  float GetFieldAsFloat(std::int32_t i) const { return ToFloat(Field(i)); }
  double GetFieldAsDouble(std::int32_t i) const { return ToDouble(Field(i)); }
  std::string_view GetFieldAsDecimal(std::int32_t i) const {
    return ToDecimalText(Field(i), decimalSeparator_, built_);
  }
  double GetFieldAsDateTime(std::int32_t i) const { return TicksToDays(GetFieldAsCharpTicks(i)); }
  std::int64_t GetFieldAsCharpTicks(std::int32_t i) const {
    const Moment time = Time(i);
    if (time.hasZone) [[unlikely]]
      CheckKeepsZone(i);
    return time.ticks;
  }
  double GetFieldAsUtcDateTime(std::int32_t i) const { return TicksToDays(Time(i).UtcTicks()); }
  std::int64_t GetFieldAsUtcCharpTicks(std::int32_t i) const { return Time(i).UtcTicks(); }
  Zoned<double> GetFieldAsDateTimeOffset(std::int32_t i) const {
    const Moment time = Time(i);
    return {TicksToDays(time.ticks), time.zone};
  }
  Zoned<std::int64_t> GetFieldAsCharpTicksOffset(std::int32_t i) const {
    const Moment time = Time(i);
    return {time.ticks, time.zone};
  }
  char16_t GetFieldAsChar(std::int32_t i) const { return ToCharacter(Field(i)); }
  std::string_view GetFieldAsString(std::int32_t i) const { return ToText(Field(i), built_); }
  std::string_view GetFieldAsGuid(std::int32_t i) const { return ToGuid(Field(i), built_); }
  std::string_view GetFieldAsXML(std::int32_t i) const { return ToText(Field(i), built_); }
  std::span<const std::uint8_t> GetFieldAsBytes(std::int32_t i) const;
  // The column's type. On a row with a value that the type doesn't hold, it is another one, and the
  // whole column has it when the statement runs again.
  std::uint16_t GetFieldDBType(std::int32_t i) const;

  static Status ReleaseDataReader(Handle handle) {
    return Registry::Get().Release<DataReader>(handle);
  }
  std::int32_t GetDataReaderDepth() const { return 0; }
  std::int32_t GetDataReaderFieldCount() const {
    return static_cast<std::int32_t>(Columns().size());
  }
  bool GetDataReaderHasRows() const { return hasRows_; }
  bool GetDataReaderIsClosed() const { return !source_; }
  std::int32_t GetDataReaderRecordsAffected() const {
    return source_ ? source_->RecordsAffected() : recordsAffected_;
  }
  std::int32_t GetDataReaderVisibleFieldCount() const { return GetDataReaderFieldCount(); }
  // A row for each column, with its name, type, size and where it comes from.
  std::shared_ptr<DataTable> GetDataReaderSchemaTable() const;
  bool NextDataReaderResult() const { return false; }  // a command holds one statement
  bool ReadDataReader();
  void CloseDataReader();

 private:
  RowSource& Source() const;
  const std::vector<ColumnInfo>& Columns() const { return Source().Columns(); }
  const ColumnInfo& ColumnAt(std::int32_t i) const;
  const Cell& Field(std::int32_t i) const {
    if (static_cast<std::size_t>(i) >= row_.size()) [[unlikely]]
      NoField(i);
    return row_[static_cast<std::size_t>(i)];
  }
  [[noreturn]] void NoField(std::int32_t i) const;
  bool UnusualBoolean(std::int32_t i) const;
  void CheckKeepsZone(std::int32_t i) const;
  Moment Time(std::int32_t i) const { return ToMoment(Field(i)); }

  std::unique_ptr<RowSource> source_;  // null once closed
  char decimalSeparator_;
  std::optional<std::span<const Cell>> ahead_;  // the first row, until it is read
  bool hasRows_;
  std::span<const Cell> row_;
  std::int32_t recordsAffected_ = -1;
  mutable std::string built_;  // the last text that no cell holds
};

}  // namespace vornask::local_engine
