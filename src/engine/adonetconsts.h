// Message texts of the engine bridge, letter for letter as users see them.
#pragma once

#include <string_view>

namespace vornask::adonetconsts {

// %s is the file name of the engine assembly.
inline constexpr std::string_view sadonetenginenotloaded = "\"%s\" can't be loaded";
inline constexpr std::string_view sadonetenginenotfound = "\"%s\" can't be found";
inline constexpr std::string_view sinitializationerror = "Initialization error";

inline constexpr std::string_view sinvalidhandle = "Invlid handle";  // known to users as it is
inline constexpr std::string_view sunknownerror = "Unknown error";
inline constexpr std::string_view svaluetoolong = "The value is too long for the engine";
inline constexpr std::string_view senginestopped = "The engine has stopped: the process is ending";

}  // namespace vornask::adonetconsts
