// All entries of the engine, found by the names that a host asks for.
#pragma once

#include <string_view>

namespace vornask::local_engine {

struct Entry {
  std::string_view group, name;
  void* function;
};

// Null when there is none of that name.
const Entry* FindEntry(std::string_view name);

}  // namespace vornask::local_engine
