// Message texts of the in-memory data model, letter for letter as users see them.
#pragma once

#include <string_view>

namespace vornask::daconsts {

// Texts with %s are patterns: whoever raises the message has to fill in a value, here the name of
// the field. The views refer to literals and stay valid as long as the program runs.
inline constexpr std::string_view sfieldnotfound = "Field %s not found";
inline constexpr std::string_view scannotconverttype = "Cannot convert type";
inline constexpr std::string_view sneedblobtype = "Field is not BLOB";
inline constexpr std::string_view sattributenotfount = "Attribute %s not found";
inline constexpr std::string_view sillegalfilter = "Illegal filter expression";
inline constexpr std::string_view sillegalaggregate = "Illegal aggregate expression";
inline constexpr std::string_view sillegalinternalcalc = "Illegal internal calc expression";
inline constexpr std::string_view sillegalconstraint = "Illegal constraint expression";
inline constexpr std::string_view sInvalidIndexFieldNames = "Invalid IndexFieldNames format!";
// Takes two values in this order: the number of rows, then the size of one. With 25 and 64 it
// reads "Memory can't be allocated for 25 rows, size of 64 each".
inline constexpr std::string_view sCannotAllocRows =
    "Memory can't be allocated for %s rows, size of %s each";

// Broken preconditions
inline constexpr std::string_view sRecordRequired = "There is no current record";
inline constexpr std::string_view sBlobShowsOldValue =
    "A blob can't be changed while it shows its old value";
inline constexpr std::string_view sRecordsRemain = "Fields can't be laid out anew under records";
inline constexpr std::string_view sUnknownFunction = "Unknown function";
inline constexpr std::string_view sUnknownOperator = "Unknown operator";
inline constexpr std::string_view sInvalidDataSize = "Invalid data size";
inline constexpr std::string_view sInvalidVType = "Invalid VType";
inline constexpr std::string_view sRecordSizeFixed = "The record size can't change under records";
inline constexpr std::string_view sItemFreedTwice = "An item can't be freed twice";
// AssignSourceData checks this after closing the data set that was to become the clone, so that
// one stays closed when the source is refused.
inline constexpr std::string_view sSourceClosed = "Only an open data set can have a clone";
// LinkFetchedBlock raises this when the generation of the string heap changed while hooks were
// judging a fetched block.
inline constexpr std::string_view sRecordOfClosedResult =
    "The record belongs to a result that was closed";
inline constexpr std::string_view sAddRefFailed = "AddRefStr failed";
inline constexpr std::string_view sDisposeFailed = "DisposeBuf failed";
inline constexpr std::string_view sOtherValueType = "The field holds values of another type";

}  // namespace vornask::daconsts
