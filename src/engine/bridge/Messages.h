// Message texts of the engine bridge, letter for letter as users see them.
#pragma once

#include <string_view>

namespace vornask::adonetconsts {

// Starting the engine. %s is the file name of its assembly.
inline constexpr std::string_view sadonetenginenotloaded = "\"%s\" can't be loaded";
inline constexpr std::string_view sadonetenginenotfound = "\"%s\" can't be found";
inline constexpr std::string_view sInitializationError = "Initialization error";

inline constexpr std::string_view sInvalidHandle = "Invlid handle";  // known to users as it is
inline constexpr std::string_view sUnknownError = "Unknown error";
inline constexpr std::string_view sValueTooLong = "The value is too long for the engine";
inline constexpr char sEngineStopped[] = "The engine has stopped: the process is ending";
inline constexpr char sEngineForked[] =
    "The engine doesn't run in a forked process: import the module after the fork, or start the "
    "process with the method \"spawn\"";

inline constexpr std::string_view sReturnsNoRows = "SQL statement doesn't return rows";

}  // namespace vornask::adonetconsts
