// How dates, times and numbers look as text. The defaults below hold for the whole system and never
// change; who needs others for one call makes a local copy.
#pragma once

#include <array>
#include <string_view>

namespace vornask {

struct TFormatSettings {
  char DecimalSeparator = '.';
  char ThousandSeparator = ' ';
  char DateSeparator = '-';  // '\0': none
  char TimeSeparator = ':';
  std::string_view ShortDateFormat = "yyyy-mm-dd";
  std::string_view LongDateFormat = "dddd, mmmm d, yyyy";
  std::string_view ShortTimeFormat = "hh:mm";
  std::string_view LongTimeFormat = "hh:mm:ss";
  std::string_view TimeAMString = "AM";
  std::string_view TimePMString = "PM";
  std::array<std::string_view, 12> ShortMonthNames = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                                      "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  std::array<std::string_view, 12> LongMonthNames = {
      "January", "February", "March",     "April",   "May",      "June",
      "July",    "August",   "September", "October", "November", "December"};
  std::array<std::string_view, 7> ShortDayNames = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  std::array<std::string_view, 7> LongDayNames = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                                  "Thursday", "Friday", "Saturday"};
};

inline constexpr TFormatSettings DefaultFormatSettings{};

}  // namespace vornask
