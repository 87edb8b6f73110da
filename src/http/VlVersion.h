// Version numbers of two to four parts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vornask {

struct TVlVersion {
  std::int32_t Major = 0;
  std::int32_t Minor = 0;
  std::int32_t Build = -1;  // -1: absent
  std::int32_t Revision = -1;

  std::string ToString() const;                    // 1.1
  static TVlVersion Parse(std::string_view text);  // EConvertError

  bool operator==(const TVlVersion&) const = default;
};

}  // namespace vornask
