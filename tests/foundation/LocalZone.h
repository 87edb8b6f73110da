// The local zone of one test, as POSIX writes it.
#pragma once

#include <cstdlib>
#include <ctime>

namespace vornask {

class TLocalZone {
 public:
  explicit TLocalZone(const char* zone) { Set(zone); }
  ~TLocalZone() { Set("UTC"); }
  TLocalZone(const TLocalZone&) = delete;
  TLocalZone& operator=(const TLocalZone&) = delete;

 private:
  static void Set(const char* zone) {
    setenv("TZ", zone, 1);
    tzset();
  }
};

constexpr const char* kCentralEurope = "CET-1CEST,M3.5.0,M10.5.0/3";

}  // namespace vornask
