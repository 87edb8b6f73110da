#include "foundation/TimeZone.h"

#include <charconv>
#include <cmath>
#include <cstdlib>

#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr int kSecondsPerDay = 24 * 60 * 60;

// Of the names that several zones share, one is listed: in North America for EST, EDT, CST and CDT,
// as RFC 822 has them.
constexpr std::string_view kZones =
    "A+0100 ACDT+1030 ACST+0930 ACT+0800 ADT-0300 AEDT+1100 AEST+1000 AFT+0430 AKDT-0800 "
    "AKST-0900 AMST-0300 AMT-0400 ART-0300 AST-0400 AWDT+0900 AWST+0800 AZOST-0100 AZT+0400 "
    "B+0200 BDT+0800 BIOT+0600 BIT-1200 BOT-0400 BRT-0300 BST+0100 BTT+0600 C+0300 CAT+0200 "
    "CCT+0630 CDT-0500 CEDT+0200 CEST+0200 CET+0100 CHADT+1345 CHAST+1245 CHOT+0800 "
    "ChST+1000 CHUT+1000 CIST-0800 CIT+0800 CKT-1000 CLST-0300 CLT-0400 COST-0400 COT-0500 "
    "CST-0600 CT+0800 CVT-0100 CWST+0845 CXT+0700 D+0400 DAVT+0700 DDUT+1000 DFT+0100 E+0500 "
    "EASST-0500 EAST-0600 EAT+0300 ECT-0400 EDT-0400 EEDT+0300 EEST+0300 EET+0200 EGST+0000 "
    "EGT-0100 EIT+0900 EST-0500 F+0600 FET+0300 FJT+1200 FKST-0300 FKT-0400 FNT-0200 G+0700 "
    "GALT-0600 GAMT-0900 GET+0400 GFT-0300 GILT+1200 GIT-0900 GMT+0000 GST-0200 GYT-0400 "
    "H+0800 HAA-0300 HAC-0500 HADT-0900 HAE-0400 HAEC+0200 HAP-0700 HAR-0600 HAST-1000 "
    "HAT-0230 HAY-0800 HKT+0800 HMT+0500 HNA-0400 HNC-0600 HNE-0500 HNP-0800 HNR-0700 "
    "HNT-0330 HNY-0900 HOVT+0700 HST-1000 I+0900 ICT+0700 IDT+0300 IOT+0300 IRDT+0430 "
    "IRKT+0900 IRST+0330 IST+0100 JST+0900 K+1000 KGT+0600 KOST+1100 KRAT+0700 KST+0900 "
    "L+1100 LHST+1030 LINT+1400 M+1200 MAGT+1200 MART-0930 MAWT+0500 MDT-0600 MEHSZ+0300 "
    "MEST+0200 MESZ+0200 MET+0100 MEZ+0100 MHT+1200 MIST+1100 MIT-0930 MMT+0630 MSD+0400 "
    "MSK+0300 MST-0700 MUT+0400 MVT+0500 MYT+0800 N-0100 NCT+1100 NDT-0230 NFT+1130 NPT+0545 "
    "NST-0330 NT-0330 NUT-1100 NZDT+1300 NZST+1200 O-0200 OMST+0700 ORAT+0500 P-0300 "
    "PDT-0700 PET-0500 PETT+1200 PGT+1000 PHOT+1300 PKT+0500 PMDT-0200 PMST-0300 PONT+1100 "
    "PST-0800 PYST-0300 PYT-0400 Q-0400 R-0500 RET+0400 ROTT-0300 S-0600 SAKT+1100 SAMT+0400 "
    "SAST+0200 SBT+1100 SCT+0400 SGT+0800 SLST+0530 SRT-0300 SST-1100 SYOT+0300 T-0700 "
    "TAHT-1000 THA+0700 TFT+0500 TJT+0500 TKT+1300 TLT+0900 TMT+0500 TOT+1300 TVT+1200 "
    "U-0800 UCT+0000 ULAT+0800 UT+0000 UTC+0000 UYST-0200 UYT-0300 UZT+0500 V-0900 VET-0430 "
    "VLAT+1000 VOLT+0400 VOST+0600 VUT+1100 W-1000 WAKT+1200 WAST+0200 WAT+0100 WDT+0900 "
    "WEDT+0100 WEST+0100 WET+0000 WIT+0700 WST+0900 X-1100 Y-1200 YAKT+1000 YEKT+0600 Z+0000";

bool ReadTwoDigits(std::string_view text, int& number) {
  return text.size() == 2 &&
         std::from_chars(text.data(), text.data() + 2, number).ptr == text.data() + 2;
}

// Minutes of "+0130"; false for anything else.
bool ReadOffset(std::string_view text, int& minutes) {
  int hour = 0, minute = 0;
  if (text.size() != 5 || !ReadTwoDigits(text.substr(1, 2), hour) ||
      !ReadTwoDigits(text.substr(3, 2), minute) || hour < 0 || hour > 23 || minute < 0 ||
      minute > 59)
    return false;
  minutes = (hour * 60 + minute) * (text[0] == '-' ? -1 : 1);
  return true;
}

// The offset while the local clock shows what UTC is at that moment. Where two fit, today's is
// taken, so that the present is right.
int GetOffsetOfClock(std::time_t shown) {
  const int today = GetUtcOffsetSeconds(), offset = GetUtcOffsetSeconds(shown - today);
  return offset == today ? today : GetUtcOffsetSeconds(shown - offset);
}

std::time_t ToUnixTime(TDateTime value) {
  return std::llround((value.Days - kUnixDateDelta) * kSecondsPerDay);
}

TDateTime AddSeconds(TDateTime value, int seconds) {
  return AddToDateTimeBounded(value, static_cast<double>(seconds) / kSecondsPerDay);
}

}  // namespace

int GetUtcOffsetSeconds() { return GetUtcOffsetSeconds(std::time(nullptr)); }

int GetUtcOffsetSeconds(std::time_t moment) {
  std::tm local{};
  return localtime_r(&moment, &local) ? static_cast<int>(local.tm_gmtoff) : 0;
}

int GetTimeZoneBiasMinutes() { return GetUtcOffsetSeconds() / 60; }

int GetLocalOffsetMinutes(const TDateParts& date, const TTimeParts& time) {
  std::tm local{};
  local.tm_year = date.Year - 1900;
  local.tm_mon = date.Month - 1;
  local.tm_mday = date.Day;
  local.tm_hour = time.Hour;
  local.tm_min = time.Minute;
  local.tm_sec = time.Second;
  return GetOffsetOfClock(timegm(&local)) / 60;
}

double GetTimeZoneBiasDays() { return static_cast<double>(GetUtcOffsetSeconds()) / kSecondsPerDay; }

TDateTime UtcToLocalDateTime(TDateTime utc) {
  return AddSeconds(utc, GetUtcOffsetSeconds(ToUnixTime(utc)));
}

TDateTime LocalToUtcDateTime(TDateTime local) {
  return AddSeconds(local, -GetOffsetOfClock(ToUnixTime(local)));
}

TDateTime UtcNow() {
  return {kUnixDateDelta + static_cast<double>(GetUtcUnixTime()) / kSecondsPerDay};
}

TDateTime Now() { return UtcToLocalDateTime(UtcNow()); }

std::int64_t GetUtcUnixTime() { return std::time(nullptr); }

std::int32_t GetLocalUnixTime() {
  return static_cast<std::int32_t>(GetUtcUnixTime() + GetUtcOffsetSeconds());
}

std::string TwoDigitStr(int number) { return (number < 10 ? "0" : "") + std::to_string(number); }

std::string ZoneOffsetText(int minutes, bool useGmt) {
  if (minutes == 0 && useGmt) return "GMT";
  const int size = std::abs(minutes);
  return (minutes < 0 ? "-" : "+") + TwoDigitStr(size / 60) + TwoDigitStr(size % 60);
}

std::string ZoneAbbreviationToOffsetText(std::string_view abbreviation) {
  std::string_view zones = kZones;
  while (!zones.empty()) {
    const std::string_view zone = TakePart(zones, ' ');
    const std::size_t nameLength = zone.size() - 5;
    if (SameTextAscii(zone.substr(0, nameLength), abbreviation))
      return std::string(zone.substr(nameLength));
  }
  return "-0000";
}

double ZoneTextToOffset(std::string_view text) {
  text = Trim(text);
  std::string zone(text.substr(0, text.find(' ')));
  if (zone.empty()) return 0;
  if (zone[0] != '+' && zone[0] != '-') zone = ZoneAbbreviationToOffsetText(zone);
  if (zone.size() == 6 && zone[3] == ':') zone.erase(3, 1);
  if (zone.size() == 3) zone += "00";
  int minutes = 0;
  return ReadOffset(zone, minutes) ? minutes / 1440.0 : 0;
}

}  // namespace vornask
