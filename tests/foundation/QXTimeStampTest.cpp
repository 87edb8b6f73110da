/*
 * Checks time stamps through their whole life: written by a format, read back from text, moved by
 * a zone offset, checked, turned into a day count and carried in variants. The Try functions
 * report failure by their result, the others throw EConvertError, and the variant readers throw
 * EVariantError for a type they don't take. A last test feeds random texts to the readers and uses
 * those that were read as formats too.
 */
#include <gtest/gtest.h>

#include <random>
#include <string>

#include "foundation/Exceptions.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/QXTimeStampVariant.h"
#include "foundation/TimeZone.h"

namespace vornask {
namespace {

// The casts are needed because a braced initializer refuses to narrow int to int16_t.
TSQLTimeStampOffset At(const TSQLTimeStamp& value, int hour, int minute) {
  return {value, static_cast<std::int16_t>(hour), static_cast<std::int16_t>(minute)};
}

TEST(SQLTimeStamp, IsWrittenByItsFormat) {
  // The last field counts millionths of a second, so 123400 is .1234.
  const TSQLTimeStamp afternoon{2007, 5, 4, 13, 5, 9, 123400};
  const TSQLTimeStamp midnight{99, 12, 31, 0, 0, 0, 0};
  const struct {
    const char* format;
    TSQLTimeStamp value;
    const char* text;
  } cases[] = {
      {"", afternoon, "2007-05-04 13:05:09"},
      {"", midnight, "0099-12-31"},
      {"", {2007, 5, 4, 0, 0, 0, 1}, "2007-05-04 00:00:00"},
      {"yyyy-mm-dd hh:mm:ss.zzz", afternoon, "2007-05-04 13:05:09.123"},
      {"z zzzzzz zzzzzzzzz", afternoon, "1 123400 1234000"},
      {"hh:mm", afternoon, "13:05"},
      {"mm/dd", afternoon, "05-04"},
      {"H:M AM/pm", afternoon, "1:5 pm"},
      {"h:nn a/p", midnight, "12:00 a"},
      {"ampm h", afternoon, "PM 1"},
      {"hh aaaa", afternoon, "13 Friday"},
      {"d ddd dddd", afternoon, "4 Fri Friday"},
      {"m mmm mmmm", afternoon, "5 May May"},
      {"y yy yyy yyyy", afternoon, "07 07 2007 2007"},
      {"ddddd|dddddd", afternoon, "2007-05-04|Friday, May 4, 2007"},
      {"t|tt", afternoon, "13:05|13:05:09"},
      {"\"day\" d 'of' m \"open", afternoon, "day 4 of 5 open"},
      {"a b x", afternoon, "a b x"},
  };
  // An empty format leaves the time out only if all of it is zero, including a fraction that isn't
  // shown. "mm" means minutes after an hour and the month elsewhere. An am/pm mark anywhere, even
  // before the hour, switches to the 12-hour clock, but "aaaa" is the name of the day. An unclosed
  // quote runs to the end of the format.
  for (const auto& c : cases) EXPECT_EQ(SQLTimeStampToStr(c.format, c.value), c.text) << c.format;
  // A day that doesn't exist has no weekday to name, and month 0 has no name either.
  EXPECT_THROW(SQLTimeStampToStr("ddd", {2021, 2, 30}), EConvertError);
  EXPECT_THROW(SQLTimeStampToStr("mmm", NullSQLTimeStamp), EConvertError);
  TFormatSettings settings;
  settings.DateSeparator = '\0';
  settings.ShortDateFormat = "yyyy/mm c t";  // a format of the settings names no other
  // With no separator '/' vanishes, giving "0099" and "12"; the nested "c" and "t" write nothing,
  // so just their two blanks remain.
  EXPECT_EQ(SQLTimeStampToStr("c", midnight, settings), "009912  ");
}

TEST(SQLTimeStamp, IsReadFromText) {
  const struct {
    const char* text;
    TSQLTimeStamp value;
  } cases[] = {
      {"2021-05-04", {2021, 5, 4}},
      {" 2021-05-04 10:30 ", {2021, 5, 4, 10, 30}},
      {"2021-05-04 10:30:07.1234567", {2021, 5, 4, 10, 30, 7, 123456}},
      {"2021-05-04 10:30:07.05", {2021, 5, 4, 10, 30, 7, 50000}},
      {"2021-may-04 12:30 am", {2021, 5, 4, 0, 30}},
      {"2049-5-4 1:02 PM", {2049, 5, 4, 13, 2}},
      {"23:59:59", {1899, 12, 30, 23, 59, 59}},
  };
  // Fraction digits count by their place, so .05 is 50000, and a seventh digit is cut off. A time
  // without a date gets day 0, 1899-12-30.
  for (const auto& c : cases) {
    TSQLTimeStamp value;
    EXPECT_TRUE(TryStrToSQLTimeStamp(c.text, value)) << c.text;
    EXPECT_EQ(value, c.value) << c.text;
  }
  for (const char* text :
       {"2021-02-30", "2021-13-01", "0000-00-00", "2021-05-04 24:00:00", "2021-05-04 10:60", "10",
        "2021-05-04x", "2021-05-04 10", "2021-05-04 10:30:07.", "2021.05.04", "12021-05-04",
        "2021-05-04 13:00 PM", "99999999999999999999:00", "-", ":"}) {
    // The value starts out with a year so that the reset on failure can be seen.
    TSQLTimeStamp value{2021};
    EXPECT_FALSE(TryStrToSQLTimeStamp(text, value)) << text;
    EXPECT_EQ(value, NullSQLTimeStamp) << text;
  }
  // Empty text fails as well, but unlike unreadable text it leaves the caller's value alone.
  TSQLTimeStamp kept{2021};
  EXPECT_FALSE(TryStrToSQLTimeStamp("", kept));
  EXPECT_EQ(kept.Year, 2021);
  EXPECT_THROW(StrToSQLTimeStamp("soon"), EConvertError);

  TFormatSettings german;
  german.ShortDateFormat = "dd.mm.yyyy";
  german.DateSeparator = '.';
  EXPECT_TRUE(TryStrToSQLTimeStampEx("4.5.2021 10:30", kept, german));
  EXPECT_EQ(kept, (TSQLTimeStamp{2021, 5, 4, 10, 30}));
}

TEST(SQLTimeStamp, AYearOfTwoDigitsIsNear) {
  const int thisYear = DecodeDate(Now()).Year;
  // The window from 50 years back to 49 ahead spans exactly 100 years, so two digits fit one year
  // in it. In 2024, 74 would mean 1974 and 73 would mean 2073.
  for (const int year : {thisYear - 50, thisYear, thisYear + 49})
    EXPECT_EQ(StrToSQLTimeStamp(TwoDigitStr(year % 100) + "-05-04").Year, year);
}

TEST(SQLTimeStamp, IsReadWithItsOffset) {
  const TSQLTimeStamp base{2021, 5, 4, 10, 30};
  const struct {
    const char* text;
    int hour, minute;
  } cases[] = {{"2021-05-04 10:30:00 -05:30", -5, 30}, {"2021-05-04 10:30:00 +02:00", 2, 0},
               {"2021-05-04 10:30:00", 0, 0},          {"2021-05-04 10:30:00 -00:30", 0, -30},
               {"2021-05-04 10:30:00 +13", 13, 0},     {"2021-05-04 10:30:00+14:00", 14, 0}};
  // The sign sits on the hour, and the minute then goes the same way: -05:30 is held as -5 and 30.
  // An hour of zero can't carry a sign, so -00:30 is held as 0 and -30.
  for (const auto& c : cases)
    EXPECT_EQ(StrToSQLTimeStampOffset(c.text), At(base, c.hour, c.minute)) << c.text;
  // In text the offset may reach +14:00 but not -13:00.
  for (const char* offset : {"-13:00", "+14:01", "+2:60", "x02:00", "+", "+1234567890123"})
    EXPECT_THROW(StrToSQLTimeStampOffset(std::string("2021-05-04 10:30 ") + offset), EConvertError)
        << offset;
}

TEST(SQLTimeStamp, MovesByItsOffset) {
  const struct {
    TSQLTimeStampOffset value;
    TSQLTimeStamp utc;
  } cases[] = {
      {At({2021, 1, 1, 0, 30}, 2, 0), {2020, 12, 31, 22, 30}},
      {At({2021, 12, 31, 23, 0}, -5, 0), {2022, 1, 1, 4, 0}},
      {At({2021, 5, 4, 10, 30, 7, 5}, -5, 30), {2021, 5, 4, 16, 0, 7, 5}},
      {At({2021, 5, 4, 10, 30}, 0, -30), {2021, 5, 4, 11, 0}},
  };
  for (const auto& c : cases) {
    // UTC is the local time minus the offset: 10:30 at -5:30 is 16:00.
    EXPECT_EQ(SQLTimeStampOffsetToUtc(c.value), c.utc);
    // The way back takes UTC fields along with the target offset. The cast compares the date and
    // time alone, without the offset.
    EXPECT_EQ(SQLTimeStampOffsetToLocal(At(c.utc, c.value.TimeZoneHour, c.value.TimeZoneMinute)),
              static_cast<const TSQLTimeStamp&>(c.value));
    EXPECT_TRUE(CompareSQLTimeStampOffset(c.value, At(c.utc, 0, 0)) == 0);
  }
  // Moments are compared, not fields: 10:00 at +2 is 08:00 UTC, which is before 09:00.
  EXPECT_TRUE(CompareSQLTimeStampOffset(At({2021, 5, 4, 10}, 2, 0), At({2021, 5, 4, 9}, 0, 0)) < 0);
  // This would be 04:00 on the first day of the year 10000, beyond the range of dates.
  EXPECT_THROW(SQLTimeStampOffsetToUtc(At({9999, 12, 31, 23}, -5, 0)), EConvertError);
}

TEST(SQLTimeStamp, IsCheckedBeforeItIsStored) {
  // A date of all zeros stands for no date and may come with a time; a date that is zero in part
  // is refused, as 0-05-01 below.
  for (const TSQLTimeStamp& value :
       {NullSQLTimeStamp, TSQLTimeStamp{0, 0, 0, 0, 0, 0, 5}, TSQLTimeStamp{2020, 2, 29},
        TSQLTimeStamp{0, 0, 0, 23, 59, 59}})
    EXPECT_NO_THROW(VarSQLTimeStampCreate(value));
  for (const TSQLTimeStamp& value :
       {TSQLTimeStamp{2021, 13, 1}, TSQLTimeStamp{2021, 4, 31}, TSQLTimeStamp{0, 5, 1},
        TSQLTimeStamp{2021, 5, 4, 24}, TSQLTimeStamp{2021, 5, 4, 0, 0, 0, 1000000}})
    EXPECT_THROW(VarSQLTimeStampCreate(value), EConvertError);
  // This check allows 14 hours in both directions, more to the west than the text reader does.
  EXPECT_NO_THROW(CheckSQLTimeStampOffset(At({2021, 5, 4}, -14, 0)));
  EXPECT_THROW(CheckSQLTimeStampOffset(At({2021, 5, 4}, -14, 1)), EConvertError);
  EXPECT_THROW(CheckSQLTimeStampOffset(At({2021, 5, 4}, 14, 1)), EConvertError);
  EXPECT_THROW(CheckSQLTimeStampOffset(At({2021, 5, 4}, 1, 60)), EConvertError);
}

TEST(SQLTimeStamp, KeepsWholeMillisecondsAsADayCount) {
  // This date lies before day 0, so its day count is negative while its time of day still counts
  // forward from midnight. The microseconds are cut to milliseconds, not rounded: 123999 becomes
  // 123000.
  const TSQLTimeStamp value{1850, 5, 4, 18, 30, 7, 123999};
  const TDateTime days = SQLTimeStampToDateTime(value);
  EXPECT_EQ(DateTimeToSQLTimeStamp(days), (TSQLTimeStamp{1850, 5, 4, 18, 30, 7, 123000}));
  EXPECT_EQ(SQLTimeStampToDateTime(NullSQLTimeStamp).Days, 0);
  EXPECT_THROW(SQLTimeStampToDateTime({2021, 2, 30}), EConvertError);
}

TEST(SQLTimeStamp, TravelsInVariants) {
  const TSQLTimeStamp value{2021, 5, 4, 10, 30, 0, 250000};
  const TVariant variant = VarSQLTimeStampCreate(value);
  EXPECT_TRUE(VarIsSQLTimeStamp(variant));
  // A variant writes the fraction in full, so that its text can be read back without loss.
  EXPECT_EQ(variant.ToText(), "2021-05-04 10:30:00.250000");
  EXPECT_EQ(VarToSQLTimeStamp(variant), value);
  // This survives the detour over a day count because 250000 millionths are whole milliseconds.
  EXPECT_EQ(VarToSQLTimeStamp(variant.ToDateTime()), value);
  EXPECT_EQ(VarToSQLTimeStamp(TVariant::Null{}), NullSQLTimeStamp);
  // Text isn't converted here, though VarToSQLTimeStampOffset below does read it.
  EXPECT_THROW(VarToSQLTimeStamp("2021-05-04"), EVariantError);
  const TSQLTimeStampOffset offset = At(value, -5, 30);
  EXPECT_EQ(VarToSQLTimeStampOffset(TVariant(offset).ToText()), offset);
  EXPECT_THROW(VarToSQLTimeStampOffset(5), EVariantError);
}

TEST(SQLTimeStamp, AnyTextIsSafe) {
  std::mt19937 random(1);
  const std::string seed = "2021-05-04 10:30:07.123456 PM +02:00";
  constexpr std::string_view kAlphabet = "019:-+. aApPmMdhyz/'\"\\\xFF";
  for (int round = 0; round < 50000; ++round) {
    // The text is a beginning of the seed of any length, with up to three runs of one to three
    // equal characters put in. The fixed random seed makes a failure repeatable.
    std::string text = seed.substr(0, random() % (seed.size() + 1));
    for (std::size_t i = random() % 4; i-- > 0;)
      text.insert(random() % (text.size() + 1), 1 + random() % 3,
                  kAlphabet[random() % kAlphabet.size()]);
    TSQLTimeStampOffset value;
    TryStrToSQLTimeStampOffset(text, value);
    if (TryStrToSQLTimeStamp(text, value)) {
      // The inner conversion drops the offset, so the variant holds a plain time stamp whose text
      // must read back as the same value.
      EXPECT_EQ(StrToSQLTimeStamp(TVariant(TSQLTimeStamp(value)).ToText()), value) << text;
      // The text now serves as a format. Nothing is compared; a value that was read has a real
      // date, so naming its day or month must not throw.
      SQLTimeStampToStr(text, value);
    }
  }
}

}  // namespace
}  // namespace vornask
