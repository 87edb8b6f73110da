// The bytes of a value, as a byte string or blob carries it to another system or back: integers and
// floats as the machine has them, a date as its day number, a time as its milliseconds, a date and
// time as a double of milliseconds, a boolean as a 16-bit word.
#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <utility>

#include "typemap/Converted.h"
#include "typemap/DataTypes.h"
#include "typemap/Moments.h"

namespace vornask {

// The 10-byte float: a 64-bit significand with its leading 1, then the exponent and the sign.
using TExtendedImage = std::array<std::uint8_t, 10>;
TExtendedImage DoubleToExtended(double value);
double ExtendedToDouble(const TExtendedImage& image);

template <TDataType K>
auto ToImage(const TValueOf<K>& value) {
  if constexpr (K == dkBoolean) {
    return static_cast<std::uint16_t>(value);
  } else if constexpr (K == dkExtended) {
    return DoubleToExtended(value);
  } else if constexpr (K == dkBCD) {
    return value.Units;
  } else if constexpr (K == dkDate) {
    return DateTimeToTimeStamp(value).Date;
  } else if constexpr (K == dkTime) {
    return DateTimeToTimeStamp(value).Time;
  } else if constexpr (K == dkDateTime) {
    const TTimeStamp parts = DateTimeToTimeStamp(value);
    return static_cast<double>(parts.Date * kMSecsPerDay + parts.Time);
  } else {
    return value;
  }
}

template <TDataType K>
using TImageOf = decltype(ToImage<K>(std::declval<TValueOf<K>>()));

// Milliseconds counted from day 0 of the day numbers; day zero for what is before 0001-01-01.
TConverted<TDateTime> MSecsToDateTime(double milliseconds);

template <TDataType K>
TConverted<TValueOf<K>> FromImage(const TImageOf<K>& image) {
  constexpr auto kDay = static_cast<double>(kMSecsPerDay);
  if constexpr (K == dkBoolean) {
    return {image != 0};
  } else if constexpr (K == dkExtended) {
    return {ExtendedToDouble(image)};
  } else if constexpr (K == dkBCD) {
    return {{image}};
  } else if constexpr (K == dkDate) {
    return MSecsToDateTime(image * kDay);
  } else if constexpr (K == dkTime) {
    return MSecsToDateTime(image < 0 ? -1 : kDateDelta * kDay + image);
  } else if constexpr (K == dkDateTime) {
    return MSecsToDateTime(image);
  } else if constexpr (K == dkSQLTimeStamp || K == dkSQLTimeStampOffset) {
    const auto moment = ToMoment(static_cast<const TSQLTimeStamp&>(image));
    if (moment.Status != TConvertStatus::csSuccess) return {{moment.Value}, moment.Status};
    return {image};
  } else {
    return {image};
  }
}

// A value from bytes that must be exactly its image; of others, what is there.
template <TDataType K>
TConverted<TValueOf<K>> FromBytes(std::span<const std::uint8_t> bytes, TConvertStatus wrongSize) {
  TImageOf<K> image{};
  std::copy_n(bytes.begin(), std::min(bytes.size(), sizeof image),
              reinterpret_cast<std::uint8_t*>(&image));
  TConverted<TValueOf<K>> result = FromImage<K>(image);
  if (bytes.size() != sizeof image) result.Status = wrongSize;
  return result;
}

}  // namespace vornask
