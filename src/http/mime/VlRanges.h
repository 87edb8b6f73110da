// Parts of a file as the headers Range and Content-Range name them. -1 stands for what isn't given.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vornask {

struct TVlRangeItem {
  std::int64_t FirstPos = -1;  // absent: the last so many bytes
  std::int64_t LastPos = -1;

  std::string GetText() const;  // "0-99", "200-", "-500"
  static TVlRangeItem Parse(std::string_view text);

  bool operator==(const TVlRangeItem&) const = default;
};

struct TVlRanges {
  std::string Units = "bytes";
  std::vector<TVlRangeItem> Items;

  std::string GetText() const;  // "bytes=0-99,200-"; empty without ranges
  static TVlRanges Parse(std::string_view text);
};

struct TVlContentRange {
  std::string Units;
  std::int64_t First = -1, Last = -1, InstanceLength = -1;

  std::string GetText() const;  // "bytes 0-499/1234"; empty when it says nothing
  static TVlContentRange Parse(std::string_view text);
};

}  // namespace vornask
