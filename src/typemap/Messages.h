// Message texts of the mapping of data types, letter for letter as users see them. Those of failed
// conversions stand in Convert.cpp, by status.
#pragma once

#include <string_view>

namespace vornask::daconsts {

inline constexpr std::string_view snotdefineddbtype = "Database type is not defined";
inline constexpr std::string_view sunsupporteddbtype = "Unsupported database type: %s";
inline constexpr std::string_view sinvaliddblength =
    "Length can't be specified for the \"%s\" database type";
inline constexpr std::string_view sinvaliddbscale =
    "Scale can't be specified for the \"%s\" database type";
inline constexpr std::string_view sDuplicatesNotAllowed = "List does not allow duplicates";

}  // namespace vornask::daconsts
