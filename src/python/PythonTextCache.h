// Makes one Python object of a column's equal texts: owners, cities and states repeat in thousands
// of rows. A column whose texts rarely repeat is noticed early, and each gets an object of its own.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "python/PyRef.h"
#include "python/PythonValue.h"

namespace vornask {

class TPythonTextCache {
 public:
  // The texts must stay where they are while the cache exists. Null with the Python error set.
  PyObject* Get(std::string_view text) {
    if (!isUseful_ || text.empty() || text.size() > kLongestText) return NewText(text);
    if (++lookups_ == kTrial) {
      isUseful_ = hits_ >= kTrial / 8;
      lookups_ = hits_ = 0;
    }
    TEntry& entry = entries_[SlotOf(text)];
    if (entry.Object && entry.Text == text) {
      ++hits_;
      return NewRef(entry.Object.Get());
    }
    PyObject* object = NewText(text);
    if (object) entry = {text, PyRef::Share(object)};
    return object;
  }

 private:
  struct TEntry {
    std::string_view Text;
    PyRef Object;
  };
  static constexpr std::size_t kLongestText = 256, kSlots = 256;
  static constexpr int kTrial = 256;

  static std::size_t SlotOf(std::string_view text) {
    std::uint64_t head = 0, tail = 0;
    const std::size_t part = std::min(text.size(), sizeof head);
    std::memcpy(&head, text.data(), part);
    std::memcpy(&tail, text.data() + text.size() - part, part);
    return ((head ^ (tail << 7 | tail >> 57) ^ text.size()) * 0x9E3779B97F4A7C15) >> 56;
  }

  std::array<TEntry, kSlots> entries_;
  int lookups_ = 0, hits_ = 0;
  bool isUseful_ = true;
};

}  // namespace vornask
