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

// Broken preconditions
inline constexpr std::string_view srecordrequired = "There is no current record";
inline constexpr std::string_view sblobshowsoldvalue =
    "A blob can't be changed while it shows its old value";
inline constexpr std::string_view srecordsremain = "Fields can't be laid out anew under records";
inline constexpr std::string_view sunknownfunction = "Unknown function";
inline constexpr std::string_view sunknownoperator = "Unknown operator";
inline constexpr std::string_view sinvaliddatasize = "Invalid data size";
inline constexpr std::string_view sinvalidvtype = "Invalid VType";
inline constexpr std::string_view srecordsizefixed = "The record size can't change under records";
inline constexpr std::string_view sitemfreedtwice = "An item can't be freed twice";
inline constexpr std::string_view ssourceclosed = "Only an open data set can have a clone";
inline constexpr std::string_view srecordofclosedresult =
    "The record belongs to a result that was closed";
inline constexpr std::string_view svaluetoolarge = "A value of a record can't be larger than 4 GiB";
inline constexpr std::string_view saddreffailed = "AddRefStr failed";
inline constexpr std::string_view sdisposefailed = "DisposeBuf failed";
inline constexpr std::string_view sothervaluetype = "The field holds values of another type";

}  // namespace vornask::daconsts
