#include <gtest/gtest.h>

#include <limits>

#include "engine/bridge/AdoNetValues.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// Computed with Python's datetime.
TEST(AdoNetValues, TicksAreTheSameMomentInEveryForm) {
  const struct {
    std::int64_t ticks;
    double days;
    TSQLTimeStamp stamp;
  } cases[] = {
      {0, -693593, {1, 1, 1}},
      {599263272000000000, -2.75, {1899, 12, 28, 18}},
      {599264352000000000, 0, {1899, 12, 30}},
      {599265648000000000, 1.5, {1899, 12, 31, 12}},
      {630874655999990000, 36585.999999988424, {2000, 2, 29, 23, 59, 59, 999000}},
      {3155378975999990000, 2958465.9999999884, {9999, 12, 31, 23, 59, 59, 999000}},
  };
  for (const auto& [ticks, days, stamp] : cases) {
    EXPECT_EQ(TicksToDateTime(ticks).Days, days) << ticks;
    EXPECT_EQ(DateTimeToTicks({days}), ticks);
    EXPECT_EQ(TicksToSQLTimeStamp(ticks), stamp) << ticks;
    EXPECT_EQ(SQLTimeStampToTicks(stamp), ticks);
  }
}

TEST(AdoNetValues, TimeStampsKeepMicroseconds) {
  const TSQLTimeStamp stamp{2024, 2, 29, 13, 5, 7, 123456};
  EXPECT_EQ(SQLTimeStampToTicks(stamp), 638448087071234560);
  EXPECT_EQ(TicksToSQLTimeStamp(638448087071234567), stamp);
  EXPECT_EQ(SQLTimeStampToTicks({0, 0, 0, 18}), 599264352000000000 + 18 * 36000000000);
}

TEST(AdoNetValues, TheLastMomentOfADayStaysInIt) {
  for (const std::int64_t ticks : {630874655999996000, 630874655999999999, 3155378975999999999}) {
    const TDateTime value = TicksToDateTime(ticks);
    EXPECT_EQ(DateTimeToTicks(value), ticks / 10000 * 10000);
    EXPECT_EQ(DecodeTime(value), (TTimeParts{23, 59, 59, 999}));
  }
}

TEST(AdoNetValues, RefusesWhatIsNoDate) {
  for (const std::int64_t ticks :
       {std::int64_t{-1}, std::int64_t{3155378976000000000},
        std::numeric_limits<std::int64_t>::min(), std::numeric_limits<std::int64_t>::max()}) {
    EXPECT_THROW(TicksToDateTime(ticks), EConvertError) << ticks;
    EXPECT_THROW(TicksToSQLTimeStamp(ticks), EConvertError) << ticks;
  }
  for (const double days : {-800000.0, 1e300, std::numeric_limits<double>::quiet_NaN()})
    EXPECT_THROW(DateTimeToTicks({days}), EConvertError) << days;
  EXPECT_THROW(SQLTimeStampToTicks({2023, 2, 29}), EConvertError);
}

}  // namespace
}  // namespace vornask
