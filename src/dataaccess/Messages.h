// Message texts of the data-access core, letter for letter as users see them.
#pragma once

#include <string_view>

namespace vornask::daconsts {

// Connection strings
inline constexpr std::string_view sconnectparamnamemissing = "Connection parameter name missing";
// The %s stands for the name that was given twice.
inline constexpr std::string_view sconnectparamaddedtwice =
    "Connection parameter can't be added twice: %s";
inline constexpr std::string_view sconnectparamnameunknown =
    "Connection parameter name is unknown: %s";
// Takes two texts in this order: the one before the equals sign, then the one behind it. Given
// "Port" and "abc", the second line reads "  Port=abc". The CR LF and the indent belong to the
// text.
inline constexpr std::string_view sinvalidconnectparamvalue =
    "Invalid connection parameter or value:\r\n  %s=%s";
// The parameter goes on a line of its own, behind the CR LF.
inline constexpr std::string_view sconnectparaminternalerror =
    "Internal error\r\nConnection parameter: %s";

// Commands and parameters
inline constexpr std::string_view sinvalidindex = "Array index out of range";
// ExecuteBatch throws this before it touches the transaction, when IsDMLStatement answers false,
// as it does in the base class for a plain SELECT.
inline constexpr std::string_view sinvalidbatchoperation =
    "The SQL statement is not allowable for a bulk operation";
// ExecuteBatch throws this when the first parameter holds fewer values than iterations and offset
// together: 10 iterations from offset 5 need 15 values, and 14 are refused. A longer array is
// accepted, and so is a command without parameters.
inline constexpr std::string_view sinvalidbatchparameters = "Invalid batch parameters count";

// Transactions and pools
inline constexpr std::string_view sintransaction = "Can't perform operation on active transaction";
inline constexpr std::string_view snotintransaction =
    "Can't perform operation on inactive transaction";
inline constexpr std::string_view soperationnotsupported =
    "Operation is not supported by the database";
inline constexpr std::string_view smaxconnectionsreached = "Maximum connections reached in pool";

// Record sets
inline constexpr std::string_view sIndexFieldNamesUniDirectional =
    "IndexFieldNames must be empty when UniDirectional is True";
inline constexpr std::string_view sOpeningCanceled =
    "Query opening was canceled during data fetching";
// The %s falls in the middle of the sentence and takes the name of the table, not the whole
// setting.
inline constexpr std::string_view sWrongUpdatingTable =
    "Wrong UpdatingTable value - table %s is unknown";
// The %s takes the data type as text, so a type code has to be turned into a name or digits first.
inline constexpr std::string_view sCannotEncryptType = "Data type can't be encrypted: %s";

// Generated statements
inline constexpr std::string_view sbadtableinfoname = "TableInfo name must be provided";
inline constexpr std::string_view snokeyfields = "Key fields not found";
inline constexpr std::string_view sFieldsDoNotCorrespond =
    "Fields of received result set do not correspond to fields of source dataset";
inline constexpr std::string_view sonlyselectallowed = "Only SELECT statement is allowed";
inline constexpr std::string_view sNoDataToFetch = "There is no data to fetch";
inline constexpr std::string_view sOrderByNumber = "ORDER BY must name its columns";
inline constexpr std::string_view semptysqlstatement = "No SQL statement provided";

// Loaders
inline constexpr std::string_view stablenamenotdefined = "TableName must be defined";
inline constexpr std::string_view sInvalidColumnNumber = "Invalid column number";
inline constexpr std::string_view sInvalidColumnName = "Invalid column name";
inline constexpr std::string_view sInvalidRowNumber = "Invalid row number";
inline constexpr std::string_view sLoaderNotPrepared =
    "The PutColumnData method must be called from the OnPutData event only";

// Metadata
inline constexpr std::string_view sunsupportedmetadatakind = "Unsupported metadata kind";

// The one placeholder here that is %d: it needs an integer, where the others take text.
inline constexpr std::string_view slistindexerror = "List index (%d) out of bounds";

}  // namespace vornask::daconsts
