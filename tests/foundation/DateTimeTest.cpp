#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <limits>
#include <map>
#include <string_view>

#include "foundation/DateTime.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

std::uint32_t Crc32(std::uint32_t crc, std::string_view text) {
  static const auto table = [] {
    std::array<std::uint32_t, 256> rows{};
    for (std::uint32_t i = 0; i < rows.size(); ++i) {
      rows[i] = i;
      for (int bit = 0; bit < 8; ++bit) rows[i] = rows[i] >> 1 ^ (rows[i] & 1 ? 0xEDB88320u : 0);
    }
    return rows;
  }();
  crc = ~crc;
  for (const char c : text) crc = crc >> 8 ^ table[(crc ^ static_cast<std::uint8_t>(c)) & 0xFF];
  return ~crc;
}

TEST(DateTime, EveryDayOfTheYears1To9999IsTheOneThatPythonKnows) {
  std::map<int, std::uint32_t> centuries;
  for (std::int32_t day = 1; day <= kMaxDayNumber; ++day) {
    const TDateParts date = DayNumberToDate(day);
    std::int32_t back = 0;
    if (!TryDateToDayNumber(date, back) || back != day) FAIL() << day << " became " << back;
    const int isoWeekday = DayOfWeek(day) == 1 ? 7 : DayOfWeek(day) - 1;
    char line[40];
    const int length = std::snprintf(line, sizeof line, "%d-%d-%d %d %d\n", date.Year, date.Month,
                                     date.Day, day, isoWeekday);
    std::uint32_t& crc = centuries[date.Year / 100];
    crc = Crc32(crc, {line, static_cast<std::size_t>(length)});
  }
  std::ifstream file(TEST_DATA "/calendar.txt");
  int century = 0, count = 0;
  for (std::uint32_t crc = 0; file >> century >> crc; ++count)
    EXPECT_EQ(centuries[century], crc) << "century " << century;
  EXPECT_EQ(count, 100);
}

TEST(DateTime, CountsTheTimeOfDayForwardOnBothSidesOfDay0) {
  const struct {
    TDateParts date;
    TTimeParts time;
    double days;
  } cases[] = {
      {{1899, 12, 30}, {0, 0, 0, 0}, 0},
      {{1899, 12, 30}, {12, 0, 0, 0}, 0.5},
      {{1899, 12, 28}, {18, 0, 0, 0}, -2.75},
      {{1970, 1, 1}, {6, 0, 0, 0}, 25569.25},
      {{1, 1, 1}, {0, 0, 0, 0}, -693593},
      {{9999, 12, 31}, {23, 59, 59, 999}, 2958465 + 86399999.0 / 86400000},
  };
  for (const auto& c : cases) {
    EXPECT_DOUBLE_EQ(EncodeDateTime(c.date, c.time).Days, c.days);
    EXPECT_EQ(DecodeDate({c.days}), c.date) << c.days;
    EXPECT_EQ(DecodeTime({c.days}), c.time) << c.days;
    EXPECT_EQ(TimeStampToDateTime(DateTimeToTimeStamp({c.days})).Days, c.days);
  }
}

TEST(DateTime, RoundsToTheNearestMillisecondAndCarriesIntoTheNextDay) {
  const double almostOne = 1 - 1e-11;
  EXPECT_EQ(DateTimeToTimeStamp({40000 + almostOne}), (TTimeStamp{40001 + kDateDelta, 0}));
  EXPECT_EQ(DateTimeToTimeStamp({-2 - almostOne}), (TTimeStamp{-1 + kDateDelta, 0}));
  EXPECT_EQ(DecodeDate({2958465.9999999995}), (TDateParts{9999, 12, 31}));
}

TEST(DateTime, RefusesWhatIsNoDateOrTime) {
  TDateTime value;
  EXPECT_TRUE(TryEncodeDate(2000, 2, 29, value));
  for (const TDateParts& date : {TDateParts{1900, 2, 29},
                                 {0, 1, 1},
                                 {10000, 1, 1},
                                 {2021, 13, 1},
                                 {2021, 0, 1},
                                 {2021, 4, 31},
                                 {2021, 4, 0}})
    EXPECT_FALSE(TryEncodeDate(date.Year, date.Month, date.Day, value)) << date.Year;
  for (const TTimeParts& time :
       {TTimeParts{24, 0, 0, 0}, {0, 60, 0, 0}, {0, 0, 60, 0}, {0, 0, 0, 1000}, {-1, 0, 0, 0}})
    EXPECT_FALSE(TryEncodeTime(time.Hour, time.Minute, time.Second, time.Millisecond, value));
  for (const double days :
       {-693594.0, 2958466.0, std::nan(""), std::numeric_limits<double>::infinity()})
    EXPECT_THROW(DecodeDate({days}), EConvertError) << days;
  try {
    TimeStampToDateTime({0, 0});
    FAIL();
  } catch (const EConvertError& error) {
    EXPECT_EQ(error.Message(), "'0.0' is not a valid timestamp");
  }
}

}  // namespace
}  // namespace vornask
