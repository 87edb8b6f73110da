// Message texts of the Python module, letter for letter as users see them.
#pragma once

namespace vornask::pythonconsts {

// Arguments and types
inline constexpr char sInvalidParamType[] = "invalid param type";
// The constructor of binary reports this when positional and keyword arguments together are not
// exactly one. Being inline, the array is one and the same in all files that include this header.
inline constexpr char sIncorrectArgumentCount[] = "incorrect number of arguments";
inline constexpr char sIncorrectArgumentType[] = "incorrect argument type";
inline constexpr char sNoArguments[] = "no arguments specified";
inline constexpr char sInvalidDatabaseType[] = "invalid database type";
inline constexpr char sInvalidPythonType[] = "invalid python type";
// The place of %d takes one integer, so whoever raises this has to format it with exactly that.
inline constexpr char sTypeInfoNotFound[] = "cannot find type info for %d";
inline constexpr char sIndexOutOfRange[] = "index out of range";
inline constexpr char sTicksOutOfRange[] = "Ticks value is out of range";
// The text begins with its placeholder, which takes one string.
inline constexpr char sTypeNotInitialized[] = "%s type object initialization failed";
// Takes the version as a string, not a number: "3.10" as a floating-point number would lose its
// zero.
inline constexpr char sOtherPython[] = "vornask was built for Python %s";

// Connections
inline constexpr char sConnectionClosed[] = "connection is closed";
inline constexpr char sConnectionOpen[] = "the connection is already open";
inline constexpr char sAutocommitNotSupported[] = "autocommit is not supported";

// Cursors
inline constexpr char sCursorClosed[] = "the cursor already closed";
inline constexpr char sCursorInitialized[] = "the cursor is already initialized";
inline constexpr char sCursorInUse[] = "the cursor was executed again while it was in use";
inline constexpr char sNamedCursorExecuted[] = "named cursor can not be executed more than once";
inline constexpr char sCursorNotExecuted[] = "cannot fetch from a cursor which is not executed yet";
inline constexpr char sNoRows[] = "the cursor does not return rows";
// Kept apart from sEmptyQuery, whose text speaks of a query that is there but empty.
inline constexpr char sNoQuery[] = "no query specified";
inline constexpr char sInvalidQuery[] = "invalid query specified";
inline constexpr char sEmptyQuery[] = "cannot execute a cursor with an empty query";
inline constexpr char sInvalidScrollMode[] = "invalid scroll mode";
inline constexpr char sInvalidScrollValue[] = "invalid scroll value";
inline constexpr char sInvalidRowType[] = "invalid row type";

// Connection pools
inline constexpr char sInvalidPoolSize[] = "Invalid pool size";
inline constexpr char sInvalidPoolValue[] = "Invalid value";
inline constexpr char sInvalidLifetime[] = "Invalid connection lifetime";

// Sign-in
inline constexpr char sInvalidSignInParamType[] = "Invalid parametr type";
inline constexpr char sSignInStarted[] = "OAuth2 has already started";
inline constexpr char sSignInTimedOut[] = "Server response timed out";
// One integer fills the placeholder; with 7 the text reads "OAuth parameter with code 7 not found"
// behind its prefix.
inline constexpr char sSignInParameterNotFound[] =
    "Internal error: OAuth parameter with code %d not found";

// Parameters and values
inline constexpr char sIncorrectValueCount[] = "incorrect number of parameter values";
// The backquotes belong to the text, so the name goes in without quotes: id gives "parameter `id`
// not found".
inline constexpr char sParameterNotFound[] = "parameter `%s` not found";
inline constexpr char sInvalidParameterValue[] = "invalid parameter value";
// Takes one string. With list it reads "cannot create value from the list object".
inline constexpr char sCannotCreateValue[] = "cannot create value from the %s object";
inline constexpr char sUnsupportedValueType[] = "unsupported value type";
// The number is the count that was expected, not the one that was given.
inline constexpr char sIncorrectInputSizeCount[] = "incorrect number of inputsizes, expected %d";
// No placeholder here; the backquotes around int are printed as they stand.
inline constexpr char sInvalidInputSize[] = "invalid inputsize, must be an `int` or Type Object";

}  // namespace vornask::pythonconsts
