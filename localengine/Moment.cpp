/*
 * Turns ISO text into ticks and back, and ticks into a fractional count of days and back. For
 * reading, ReadMoment hands one Scanner to ReadDate, ReadClock and ReadZone in turn; each takes
 * its characters off the front, and the clock is added to the ticks of the day. A part that
 * doesn't fit answers false, which ParseMoment turns into an exception. For writing, the Format
 * functions append fixed-width numbers to a string, after CheckTicks has made sure that the ticks
 * give a four-digit year.
 */
#include "Moment.h"

#include <chrono>
#include <cmath>
#include <cstdlib>

#include "foundation/Exceptions.h"
#include "foundation/Text.h"

namespace vornask::local_engine {
namespace {

using std::chrono::days;
using std::chrono::sys_days;
using std::chrono::year_month_day;

constexpr std::int64_t kTicksPerSecond = 10'000'000;
constexpr std::int64_t kTicksPerMinute = 60 * kTicksPerSecond;
constexpr std::int64_t kTicksPerDay = kTicksPerMinute * 60 * 24;
constexpr std::int64_t kLastTick = 3'155'378'975'999'999'999;  // the end of the year 9999
constexpr std::int32_t kWidestZone = 14 * 60;

constexpr sys_days Day(int year, unsigned month, unsigned day) {
  return std::chrono::year(year) / std::chrono::month(month) / std::chrono::day(day);
}
constexpr sys_days kFirstDay = Day(1, 1, 1);
// 693,593 days after 0001-01-01. It serves both as the day of a text that has only a clock and as
// the zero of the day counts.
constexpr std::int64_t kDayZero = (Day(1899, 12, 30) - kFirstDay).count() * kTicksPerDay;

// Takes a text apart from its front. Every operation answers whether it found what it wants.
class Scanner {
 public:
  explicit Scanner(std::string_view text) : rest_(text) {}

  bool AtEnd() const { return rest_.empty(); }
  bool Skip(char letter) {
    if (!rest_.starts_with(letter)) return false;
    rest_.remove_prefix(1);
    return true;
  }
  // Takes exactly kDigits digits or nothing. After a failure the text is unmoved but the number is
  // meaningless, so look at the answer first. Further digits stay for the next step: "123:05"
  // gives the hour 12 and then fails for want of a colon.
  template <std::size_t kDigits>
  bool Number(int& number) {
    if (rest_.size() < kDigits) return false;
    number = 0;
    bool valid = true;
    for (std::size_t i = 0; i < kDigits; ++i) {
      valid &= IsDigit(rest_[i]);
      number = number * 10 + (rest_[i] - '0');
    }
    if (valid) rest_.remove_prefix(kDigits);
    return valid;
  }
  // The fraction of a second in ticks; digits beyond the seventh are less than a tick.
  std::int64_t Fraction() {
    std::int64_t ticks = 0;
    std::int64_t unit = kTicksPerSecond / 10;
    // The unit is 1'000'000 for the first digit, 1 for the seventh and 0 from the eighth on, so
    // ".25" gives 2'500'000. Surplus digits must still be consumed, or they would be taken for the
    // start of a zone.
    for (int digit; Number<1>(digit); unit /= 10) ticks += digit * unit;
    return ticks;
  }
  // In a clock the fifth character is a digit of the minute, so "13:05-05:00" isn't mistaken for a
  // date.
  bool LooksLikeDate() const { return rest_.size() > 4 && rest_[4] == '-'; }

 private:
  std::string_view rest_;
};

bool ReadDate(Scanner& text, std::int64_t& ticks) {
  int year, month, day;
  if (!text.Number<4>(year) || !text.Skip('-') || !text.Number<2>(month) || !text.Skip('-') ||
      !text.Number<2>(day))
    return false;
  const year_month_day date = std::chrono::year(year) /
                              std::chrono::month(static_cast<unsigned>(month)) /
                              std::chrono::day(static_cast<unsigned>(day));
  // ok() refuses 2023-02-29 but accepts the year 0, whose ticks would be negative.
  if (year < 1 || !date.ok()) return false;
  ticks = (sys_days(date) - kFirstDay).count() * kTicksPerDay;
  return true;
}

bool ReadClock(Scanner& text, std::int64_t& ticks) {
  int hour, minute, second = 0;
  if (!text.Number<2>(hour) || !text.Skip(':') || !text.Number<2>(minute)) return false;
  // Seconds may be missing, but a second colon demands them: "13:05" is read, "13:05:" is not.
  if (text.Skip(':') && !text.Number<2>(second)) return false;
  if (hour > 23 || minute > 59 || second > 59) return false;
  ticks += (hour * 60 + minute) * kTicksPerMinute + second * kTicksPerSecond;
  if (text.Skip('.')) ticks += text.Fraction();
  return true;
}

bool ReadZone(Scanner& text, std::int32_t& zone) {
  if (text.Skip('Z')) return true;
  // The sign is kept apart from the hours, since "-00:30" would lose it in the number 0.
  const int sign = text.Skip('-') ? -1 : text.Skip('+') ? 1 : 0;
  int hour, minute;
  if (!sign || !text.Number<2>(hour) || !text.Skip(':') || !text.Number<2>(minute)) return false;
  zone = sign * (hour * 60 + minute);
  return minute <= 59 && std::abs(zone) <= kWidestZone;
}

bool ReadMoment(Scanner text, Moment& moment) {
  moment.ticks = kDayZero;
  if (text.LooksLikeDate()) {
    if (!ReadDate(text, moment.ticks)) return false;
    if (text.AtEnd()) return true;
    if (!text.Skip(' ') && !text.Skip('T')) return false;
  }
  if (!ReadClock(text, moment.ticks)) return false;
  text.Skip(' ');
  // Whatever is left must be a zone and nothing more. "Z" leaves the zone at 0, so hasZone alone
  // tells it from a text without one.
  moment.hasZone = !text.AtEnd();
  return !moment.hasZone || (ReadZone(text, moment.zone) && text.AtEnd());
}

// Guards the divisions that follow: negative ticks would leave negative remainders, which
// AppendNumber can't write as digits.
void CheckTicks(std::int64_t ticks) {
  if (ticks < 0 || ticks > kLastTick) throw Exception("The date lies outside the years 1 to 9999.");
}

template <int kDigits>
void AppendNumber(std::string& text, int number) {
  char digits[kDigits];
  // Fills from the right, so that 7 in two digits becomes "07".
  for (int i = kDigits; i-- > 0; number /= 10) digits[i] = static_cast<char>('0' + number % 10);
  text.append(digits, kDigits);
}

void AppendDate(std::string& text, std::int64_t ticks) {
  CheckTicks(ticks);
  const year_month_day date = kFirstDay + days(ticks / kTicksPerDay);
  AppendNumber<4>(text, static_cast<int>(date.year()));
  text += '-';
  AppendNumber<2>(text, static_cast<int>(static_cast<unsigned>(date.month())));
  text += '-';
  AppendNumber<2>(text, static_cast<int>(static_cast<unsigned>(date.day())));
}

void AppendTime(std::string& text, std::int64_t ticks) {
  CheckTicks(ticks);
  const auto seconds = static_cast<int>(ticks % kTicksPerDay / kTicksPerSecond);
  AppendNumber<2>(text, seconds / 3600);
  text += ':';
  AppendNumber<2>(text, seconds / 60 % 60);
  text += ':';
  AppendNumber<2>(text, seconds % 60);
  const auto fraction = static_cast<int>(ticks % kTicksPerSecond);
  if (fraction == 0) return;
  text += '.';
  AppendNumber<7>(text, fraction);
  // Half a second is first ".5000000", then ".5". A fraction of 0 has returned already, so a digit
  // is sure to remain after the point.
  text.erase(text.find_last_not_of('0') + 1);
}

}  // namespace

bool Moment::IsDate() const { return ticks % kTicksPerDay == 0 && zone == 0; }

// 13:05 at +05:30 is 07:35 in UTC. The result isn't checked and may leave the valid range near
// either end.
std::int64_t Moment::UtcTicks() const { return ticks - zone * kTicksPerMinute; }

Moment ParseMoment(std::string_view text) {
  Moment moment;
  if (!ReadMoment(Scanner(Trim(text)), moment))
    throw Exception("'" + std::string(TruncateUtf8(text, 40)) + "' is no date or time.");
  return moment;
}

std::string FormatDate(std::int64_t ticks) {
  std::string text;
  AppendDate(text, ticks);
  return text;
}

std::string FormatTime(std::int64_t ticks) {
  std::string text;
  AppendTime(text, ticks);
  return text;
}

std::string FormatDateTime(std::int64_t ticks) {
  std::string text;
  // Includes room for the offset that FormatMoment appends to this string.
  text.reserve(std::string_view("2024-02-29 13:05:07.1234567+05:30").size());
  AppendDate(text, ticks);
  text += ' ';
  AppendTime(text, ticks);
  return text;
}

std::string FormatMoment(std::int64_t ticks, std::int32_t zone) {
  const int minutes = std::abs(zone);
  if (minutes > kWidestZone) throw Exception("The time-zone offset is wider than 14 hours.");
  std::string text = FormatDateTime(ticks);
  text += zone < 0 ? '-' : '+';
  AppendNumber<2>(text, minutes / 60);
  text += ':';
  AppendNumber<2>(text, minutes % 60);
  return text;
}

// Before day zero the whole days count down while the clock counts up. 1899-12-29 18:00 is a
// quarter of a day before zero; day 0 and clock -0.25 become day -1 and clock 0.75, and the result
// is -1.75, not -0.25.
double TicksToDays(std::int64_t ticks) {
  const std::int64_t sinceZero = ticks - kDayZero;
  std::int64_t day = sinceZero / kTicksPerDay;
  std::int64_t clock = sinceZero % kTicksPerDay;
  if (clock >= 0) return static_cast<double>(sinceZero) / kTicksPerDay;
  clock += kTicksPerDay;
  --day;
  return static_cast<double>(day * kTicksPerDay - clock) / kTicksPerDay;
}

std::int64_t DaysToTicks(double days) {
  constexpr double kWidestDays = 3'000'000;
  // Written as a negation so that NaN fails too. The bound lies just above the last valid day,
  // 2,958,465, and keeps the conversion to an integer from overflowing; CheckTicks does the exact
  // check.
  if (!(std::abs(days) < kWidestDays))
    throw Exception("The date lies outside the years 1 to 9999.");
  const double day = std::trunc(days);
  // Undoes TicksToDays: -1.75 is day -1 plus 0.75 of a day forward. Rounding hides the error of
  // the double, and may carry into the next day.
  const double milliseconds = std::nearbyint(std::abs(days - day) * 86'400'000);
  const std::int64_t ticks = static_cast<std::int64_t>(day) * kTicksPerDay +
                             static_cast<std::int64_t>(milliseconds) * 10'000 + kDayZero;
  CheckTicks(ticks);
  return ticks;
}

}  // namespace vornask::local_engine
