#include "foundation/QXTimeStamp.h"

namespace vornask {

TSQLTimeStamp DateTimeToSQLTimeStamp(TDateTime value) {
  const TDateParts date = DecodeDate(value);
  const TTimeParts time = DecodeTime(value);
  const auto field = [](int number) { return static_cast<std::uint16_t>(number); };
  return {field(date.Year),
          field(date.Month),
          field(date.Day),
          field(time.Hour),
          field(time.Minute),
          field(time.Second),
          static_cast<std::uint32_t>(time.Millisecond) * 1000};
}

TDateTime SQLTimeStampToDateTime(const TSQLTimeStamp& value) {
  if (value == NullSQLTimeStamp) return {};
  return EncodeDateTime(
      {value.Year, value.Month, value.Day},
      {value.Hour, value.Minute, value.Second, static_cast<int>(value.Fractions / 1000)});
}

}  // namespace vornask
