// What a process leaves behind in memory that it has freed.
#pragma once

#include <cstdint>
#include <cstdio>
#include <fstream>
#include <string>
#include <string_view>

namespace vornask::test {

// How often the heap holds these bytes, which themselves must lie elsewhere. Always 0 where a
// sanitizer has put the heap to another place.
inline int CountInHeap(std::string_view bytes) {
  std::ifstream regions("/proc/self/maps");
  for (std::string line; std::getline(regions, line);) {
    std::uintptr_t start = 0, end = 0;
    if (!line.ends_with("[heap]") || std::sscanf(line.c_str(), "%lx-%lx", &start, &end) != 2)
      continue;
    const std::string_view heap(reinterpret_cast<const char*>(start), end - start);
    int count = 0;
    for (auto at = heap.find(bytes); at != heap.npos; at = heap.find(bytes, at + 1)) ++count;
    return count;
  }
  return 0;
}

}  // namespace vornask::test
