/*
 * Checks the dates of mail and HTTP headers, the local time zone and sums on day counts. Reading
 * takes two steps: TryParseDateText removes the date and time from the front of the text, and
 * ZoneTextToOffset turns what is left into a part of a day. Tests that depend on the local zone
 * hold a TLocalZone for as long as they run.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <random>
#include <string>

#include "LocalZone.h"
#include "foundation/RfcDate.h"
#include "foundation/TimeZone.h"

namespace vornask {
namespace {

// Half a day, 43200 seconds, gives kUnixDateDelta + 0.5.
TDateTime FromUnix(double seconds) { return {seconds / 86400 + kUnixDateDelta}; }

TEST(RfcDate, ReadsAndWritesHeaderDatesAsPythonsEmailModuleDoes) {
  std::ifstream file(TEST_DATA "/rfc_dates.txt");
  double utc = 0;
  int offset = 0, count = 0;
  // A row holds the UTC seconds, the offset in minutes and the text, which runs to the end of the
  // line and may contain blanks.
  for (std::string text; file >> utc >> offset && std::getline(file >> std::ws, text); ++count) {
    SCOPED_TRACE(text);
    std::string rest = text;
    TDateTime value;
    ASSERT_TRUE(TryParseDateText(rest, value));
    // The offset is a fraction of a day, so it takes rounding to get whole minutes back.
    EXPECT_EQ(std::lround(ZoneTextToOffset(rest) * 1440), offset);
    value = AddToDateTime(value, -ZoneTextToOffset(rest));
    // Both sides reach their day count by different sums, so they are compared as time stamps and
    // not as raw doubles.
    EXPECT_EQ(DateTimeToTimeStamp(value), DateTimeToTimeStamp(FromUnix(utc)));
    // Of the many forms read, this one of 29 characters is the one written, so it must come back
    // unchanged.
    const bool standardForm = text.size() == 29 && text.ends_with("GMT");
    EXPECT_TRUE(!standardForm || DateTimeToRfc1123Str(value) == text);
  }
  // Without this a missing file would pass, as the loop would never run.
  EXPECT_GT(count, 800);
}

TEST(RfcDate, MovesBetweenTheZoneOfTheTextAndTheLocalOne) {
  const TLocalZone zone("XXX+3:30");  // as POSIX has it: west of Greenwich
  EXPECT_EQ(GetTimeZoneBiasMinutes(), -210);
  // The clock is read twice, hence the tolerance of 0.1 minutes.
  EXPECT_NEAR((Now().Days - UtcNow().Days) * 1440, -210, 0.1);
  const TDateTime local = EncodeDateTime({1994, 11, 6}, {3, 49, 37, 0});
  // 08:49:37 at +01:30 is 07:19:37 UTC, and 3:30 less makes 03:49:37.
  EXPECT_EQ(DecodeTime(Rfc1123StrToLocalDateTime("Sun, 06 Nov 1994 08:49:37 +0130")),
            DecodeTime(local));
  EXPECT_EQ(DateTimeToRfc822Str(local, true), "Sun, 6 Nov 1994 03:49:37 -0330");
  EXPECT_EQ(DecodeTime(UtcToLocalDateTime(EncodeDateTime({1994, 11, 6}, {7, 19, 37, 0}))),
            DecodeTime(local));
}

TEST(TimeZone, AMomentHasTheOffsetOfItsOwnSeason) {
  const TLocalZone zone(kCentralEurope);
  for (const auto& [month, offset] : {std::pair(1, 60), std::pair(7, 120)}) {
    EXPECT_EQ(GetLocalOffsetMinutes({2024, month, 15}, {12, 0, 0, 0}), offset);
    // This hour comes twice; what was asked before doesn't decide.
    EXPECT_EQ(GetLocalOffsetMinutes({2024, 10, 27}, {2, 30, 0, 0}), GetTimeZoneBiasMinutes());
  }
  // The offset must come from the date converted, not from the season in which the test runs.
  for (const auto& [universal, local] :
       {std::pair("Mon, 15 Jan 2024 12:00:00 GMT", "Mon, 15 Jan 2024 13:00:00 +0100"),
        std::pair("Mon, 15 Jul 2024 12:00:00 GMT", "Mon, 15 Jul 2024 14:00:00 +0200")})
    EXPECT_EQ(DateTimeToRfc822Str(Rfc1123StrToLocalDateTime(universal), false), local);
}

TEST(RfcDate, KnowsItsOddForms) {
  std::string text = "06 Nov 1994 8:49:37 PM +0130";
  TDateTime value;
  ASSERT_TRUE(TryParseDateText(text, value));
  EXPECT_EQ(DecodeTime(value), (TTimeParts{20, 49, 37, 0}));
  EXPECT_EQ(text, "");
  text = "06 Nov 1994 08:49:37.5 PMST";  // a zone, not an afternoon
  ASSERT_TRUE(TryParseDateText(text, value));
  // The half second is read over but not kept.
  EXPECT_EQ(DecodeTime(value), (TTimeParts{8, 49, 37, 0}));
  EXPECT_EQ(text, "PMST");
  for (const char* odd :
       {"06 Nov 1994 08.49.37", "06 Nov 1994  08:49:37", "Nov  6  08:49:37  1994"})
    EXPECT_EQ(Rfc1123StrToDateTime(odd), EncodeDateTime({1994, 11, 6}, {8, 49, 37, 0})) << odd;
  // The literal is split because the hex escape would otherwise take the "c" as one more digit.
  EXPECT_EQ(MonthNameIndex("d\xC3\xA9"
                           "c"),
            12);
  EXPECT_EQ(MonthNameIndex(""), 0);
  // This function doesn't throw: a text it can't read gives day 0.
  for (const char* unreadable : {"", "Sun", "31 Feb 2021", "6 Foo 2021", "06 Nov 1994 25:00:00"})
    EXPECT_EQ(Rfc1123StrToDateTime(unreadable).Days, 0) << unreadable;
  EXPECT_EQ(ZoneTextToOffset("+01"), 1 / 24.0);
  // Hours need two digits, and 24 hours or 60 minutes are out of range; what isn't understood
  // counts as UTC.
  for (const char* useless : {"", "+1", "+0x00", "+2460", "+ 1 1", "NOWHERE"})
    EXPECT_EQ(ZoneTextToOffset(useless), 0) << useless;
  EXPECT_EQ(ZoneOffsetText(-330, false), "-0530");
  EXPECT_EQ(ZoneOffsetText(0, true), "GMT");
}

TEST(RfcDate, AnyTextIsSafe) {
  std::mt19937 random(1);
  const std::string seed = "Sun, 06-Nov 1994 08:49:37.5 PM +01:30 GMT";
  for (int round = 0; round < 50000; ++round) {
    std::string text = seed.substr(random() % 8, random() % seed.size());
    // The check for an empty text also keeps the remainder below from dividing by zero.
    for (std::size_t i = random() % 4; i-- > 0 && !text.empty();)
      text[random() % text.size()] =
          static_cast<char>(random() % 2 ? random() : " :-9.,"[random() % 6]);
    TDateTime value;
    if (TryParseDateText(text, value)) DateTimeToRfc1123Str(value);
    ZoneTextToOffset(text);
  }
}

TEST(DateTime, AddsDaysOnBothSidesOfDay0) {
  // Before day 0 the whole part is negative but the fraction still counts forward: -1.25 is 06:00
  // on day -1. Half a day later is 18:00 that day, -1.75, where a plain sum would give -0.75.
  EXPECT_EQ(AddToDateTime({-1.25}, 0.5).Days, -1.75);
  EXPECT_EQ(AddToDateTime({0.25}, -0.5).Days, -1.75);
  EXPECT_EQ(AddToDateTime({-1.75}, 1.5).Days, 1.25);
  // The sum stops just before midnight of the earliest day instead of leaving the range.
  EXPECT_EQ(AddToDateTimeBounded({-693593}, -1).Days, -693593.99999999);
}

TEST(DateTime, FindsTheNthWeekdayOfAMonth) {
  const auto date = [](int year, int month, int weekday, int week) {
    return DecodeDate(EncodeNthWeekday(year, month, weekday, week, {2, 0, 0, 0}));
  };
  // Weekdays count from 0 for Sunday and weeks from 1: the Sundays of March 2021 begin on the 7th,
  // so the second is the 14th.
  EXPECT_EQ(date(2021, 3, 0, 2), (TDateParts{2021, 3, 14}));
  EXPECT_EQ(date(2021, 10, 0, 5), (TDateParts{2021, 10, 31}));
  EXPECT_EQ(date(2021, 10, 6, 5), (TDateParts{2021, 10, 30}));
  EXPECT_EQ(date(2021, 10, 5, 1), (TDateParts{2021, 10, 1}));
}

}  // namespace
}  // namespace vornask
