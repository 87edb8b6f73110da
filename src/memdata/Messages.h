// Message texts of the in-memory data model, letter for letter as users see them.
#pragma once

#include <string_view>

namespace vornask::daconsts {

inline constexpr std::string_view sfieldnotfound = "Field %s not found";
inline constexpr std::string_view scannotconverttype = "Cannot convert type";
inline constexpr std::string_view sneedblobtype = "Field is not BLOB";
inline constexpr std::string_view sattributenotfount = "Attribute %s not found";
inline constexpr std::string_view sillegalfilter = "Illegal filter expression";
inline constexpr std::string_view sillegalaggregate = "Illegal aggregate expression";
inline constexpr std::string_view sillegalinternalcalc = "Illegal internal calc expression";
inline constexpr std::string_view sillegalconstraint = "Illegal constraint expression";
inline constexpr std::string_view sinvalidindexfieldnames = "Invalid IndexFieldNames format!";
inline constexpr std::string_view scannotallocrows =
    "Memory can't be allocated for %s rows, size of %s each";

}  // namespace vornask::daconsts
