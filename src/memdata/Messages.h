// Message texts of the in-memory data model, letter for letter as users see them.
#pragma once

#include <string_view>

namespace vornask::daconsts {

inline constexpr std::string_view sfieldnotfound = "Field %s not found";
inline constexpr std::string_view scannotconverttype = "Cannot convert type";
inline constexpr std::string_view sneedblobtype = "Field is not BLOB";
inline constexpr std::string_view sattributenotfount = "Attribute %s not found";
inline constexpr std::string_view scannotallocrows =
    "Memory can't be allocated for %s rows, size of %s each";

}  // namespace vornask::daconsts
