// The engine's connection string: "key=value;key=value". A value may stand in double or single
// quotes, with the quote doubled inside it; blanks around an unquoted value don't count. Keys are
// matched without regard to case, and one that the engine doesn't know is a failure.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vornask::local_engine {

// What this engine uses. The sign-in and proxy settings are accepted, and a file needs neither.
struct ConnectionSettings {
  std::string server;
  std::int32_t timeout = 15;  // seconds; 0: no limit
};

ConnectionSettings ParseConnectionString(std::string_view text);

}  // namespace vornask::local_engine
