// What help() shows of the module: one text for each of its functions, types, methods, attributes
// and exceptions.
#pragma once

#include <cstddef>

namespace vornask {

// A text whose lines end in CR LF, written here with plain line ends.
template <std::size_t N>
class TDocstring {
 public:
  // Taking the array by reference makes N known; it counts the closing zero, and the loop copies
  // that zero too, which ends the result. For a text of "a", a line end and "b", N is 4 and the
  // result is a, CR, LF, b and zero, 5 of the 8 places. Being consteval, the conversion is done
  // while compiling and costs nothing when the module loads.
  consteval TDocstring(const char (&text)[N]) {  // NOLINT: texts convert silently
    std::size_t length = 0;
    for (char c : text) {
      // Expects plain LF in the source text. A CR LF already written there would come out as CR CR
      // LF.
      if (c == '\n') text_[length++] = '\r';
      text_[length++] = c;
    }
  }
  // The pointer leads into the object itself, so the object must outlive everything that keeps the
  // pointer, such as a type or a member table. The constants below last as long as the module; a
  // temporary TDocstring wouldn't do.
  constexpr operator const char*() const { return text_; }  // NOLINT

 private:
  // Each character becomes two at most, so twice N is enough even for a text of line ends alone.
  // The places left over stay zero.
  char text_[2 * N] = {};
};

// The module and its functions

inline constexpr TDocstring kModuleDescription =
    R"(This module gives Python programs SQL access to Dynamics 365 Customer Engagement data.
It follows the Python DB API 2.0 specification (PEP 249): connect, take a cursor, execute
SELECT, INSERT, UPDATE and DELETE statements and fetch their rows as Python values.)";

// By the quoting rule in this text, the value a;b"c is written as "a;b""c" in the connection
// string, while the same value as a keyword argument is passed unchanged. The defaults named here
// are promises to programs, so a changed default needs a changed text.
inline constexpr TDocstring kConnectDoc =
    R"(Creates a new connection to the database.

SYNTAX

    connect(connection_string, **parameters) -> connection

ARGUMENTS

    connection_string
        A text of the form "parameter=value;parameter=value". A value that holds ";", "=" or
        quotes stands in double quotes, with each double quote inside it doubled.

    parameters
        The same parameters as keyword arguments. Their values need no quoting.

    Authentication   Basic (the default) or OAuth.
    Server           The address of the Dynamics 365 server.
    UserID           The user name, for Basic authentication.
    Password         The password, for Basic authentication.
    RefreshToken     The refresh token, for OAuth authentication.
    ProxyHostName    The host name or address of a proxy server.
    ProxyPort        The port of the proxy server.
    ProxyUserName    The user name for the proxy server.
    ProxyPassword    The password for the proxy server.
    PoolId           The number of the connection pool to use when pooling is enabled.
    DisablePooling   True to open a connection outside the pools. The default is False.
    Autocommit       False to end transactions by `commit` and `rollback`. The default is True:
                     each statement is a transaction of its own.
    TimeKind         Local (the default) or UTC. The connection only keeps it: values don't change.

RETURN VALUE

    A `connection` object.)";

// The result's key is "Refresh Token" with a space, though the parameter list of connect spells it
// RefreshToken. Programs look the key up by this spelling, so it is part of the interface.
inline constexpr TDocstring kSignInDoc =
    R"(Gets the Dynamics 365 OAuth 2.0 refresh token to use with OAuth authentication.

SYNTAX

    signin([options,] **options) -> dict

ARGUMENTS

    Server           The address of the Dynamics 365 server.
    Timeout          How long to wait for the user and the server, in milliseconds. The default is
                     60000, 60 seconds; 0 waits without limit.
    ProxyHostName    The host name or address of a proxy server.
    ProxyPort        The port of the proxy server.
    ProxyUserName    The user name for the proxy server.
    ProxyPassword    The password for the proxy server.

    They are keyword arguments, or stand in a text of the form "parameter=value;parameter=value".

RETURN VALUE

    A dictionary with the key "Refresh Token". The `connect` function takes it as it is, beside
    Authentication="OAuth" and the Server.

REMARKS

    The login form opens in the default browser. The call waits for the server's response until the
    time-out.)";

// The three constructors Date, Time and Timestamp give objects of the standard datetime module, so
// programs can use them and plain datetime values alike.
inline constexpr TDocstring kDateDoc =
    R"(Creates an object that holds a date value.

SYNTAX

    Date(year, month, day) -> datetime.date)";

// With a fraction, a second of 3.5 stands for 3 seconds and 500000 microseconds, the unit in which
// datetime.time keeps it.
inline constexpr TDocstring kTimeDoc =
    R"(Creates an object that holds a time value.

SYNTAX

    Time(hour, minute, second[, tzinfo]) -> datetime.time

REMARKS

    `second` may have a fraction.)";

// The nested brackets mean that an argument can be given by position only when those before it
// are: a tzinfo needs hour, minute and second first, even if they are 0.
inline constexpr TDocstring kTimestampDoc =
    R"(Creates an object that holds a timestamp value.

SYNTAX

    Timestamp(year, month, day[, hour[, minute[, second[, tzinfo]]]]) -> datetime.datetime

REMARKS

    `second` may have a fraction.)";

// Local time matters for the day: ticks 0 is 1970-01-01 in UTC, but 1969-12-31 in a zone five
// hours behind it.
inline constexpr TDocstring kDateFromTicksDoc =
    R"(Creates an object that holds a date value from the given ticks value
(number of seconds since the epoch, as time.time() gives it), in local time.

SYNTAX

    DateFromTicks(ticks) -> datetime.date)";

// The same ticks give different times on machines in different zones: ticks 0 is 19:00 in a zone
// five hours behind UTC.
inline constexpr TDocstring kTimeFromTicksDoc =
    R"(Creates an object that holds a time value from the given ticks value (number
of seconds since the epoch, as time.time() gives it), in local time.

SYNTAX

    TimeFromTicks(ticks) -> datetime.time)";

// Keeps date and time together, so unlike DateFromTicks and TimeFromTicks it drops neither half of
// the ticks value.
inline constexpr TDocstring kTimestampFromTicksDoc =
    R"(Creates an object that holds a timestamp value from the given ticks value
(number of seconds since the epoch, as time.time() gives it), in local time.

SYNTAX

    TimestampFromTicks(ticks) -> datetime.datetime)";

// The encoding matters for text beyond ASCII: "é" becomes the two bytes C3 A9. A type cast of a
// fetched text to bytes uses UTF-16 instead, as the text of addtypecast says.
inline constexpr TDocstring kBinaryFunctionDoc =
    R"(Creates an object that holds binary data.

SYNTAX

    Binary(value) -> binary

ARGUMENTS

    value
        A text, which is taken as UTF-8, or any object with the buffer protocol.)";

// Connections

inline constexpr TDocstring kConnectionDoc =
    R"(The `connection` class encapsulates a database session. It provides methods
for creating cursors, type casting and handling transactions. `connect` creates its objects.)";

// The rollback concerns work done with autocommit off. A program that wants to keep such changes
// has to call commit() before close().
inline constexpr TDocstring kConnectionCloseDoc =
    R"(Closes the connection.

SYNTAX

    close()

REMARKS

    Cursors of the connection are closed with it, and a pending transaction is rolled back.)";

// The name is optional, and giving one has a price: the cursor can't be used again for a second
// statement.
inline constexpr TDocstring kConnectionCursorDoc =
    R"(Creates a new cursor object, which is used to manage the context of fetch
operations.

SYNTAX

    cursor([name]) -> cursor

REMARKS

    A cursor with a name can execute only one statement.)";

// The text ends in "commit()": its last parenthesis belongs to the syntax, and the one right
// before the quote closes the raw string. A closing parenthesis directly followed by a double
// quote inside such a text would cut it off there.
inline constexpr TDocstring kConnectionCommitDoc =
    R"(Commits any pending transaction to the database.

SYNTAX

    commit())";

// Has an effect only on changes made while autocommit is off; with it on, each statement has
// already ended its own transaction.
inline constexpr TDocstring kConnectionRollbackDoc =
    R"(Causes the database to roll back any pending transaction.

SYNTAX

    rollback())";

// Adjacent literals join without a line end, so this text is one long line with no CR LF in it.
// The space before an inner closing quote keeps the words apart.
inline constexpr TDocstring kConnectionIdDoc =
    "The `id` connection attribute is a number that identifies the database session. A session "
    "that returns from a pool keeps its number.";
// Tells where the session came from, not whether pooling is enabled now; the first session of an
// empty pool is a new one.
inline constexpr TDocstring kConnectionPooledDoc =
    "The `pooled` connection attribute tells whether the database session came from a pool.";
// The number alone doesn't mean that the connection is pooled: pooling must also be enabled.
inline constexpr TDocstring kConnectionPoolIdDoc =
    "The `pool_id` connection attribute is the number of the pool that the connection uses when "
    "pooling is enabled.";

inline constexpr TDocstring kConnectionConnectStringDoc =
    R"(A read-only attribute that returns a string literal of the form
"parameter=value;parameter=value": the parameters that the connection was made with.)";

// The switch to True is not neutral: it commits what is pending. To drop the changes, call
// rollback() before setting it.
inline constexpr TDocstring kConnectionAutocommitDoc =
    "The `autocommit` connection attribute tells whether every statement is committed at once. "
    "When it is False, changes wait for `commit` or `rollback`. Setting it to True commits a "
    "pending transaction.";

// Three outcomes need to be told apart here. A datetime cast to a date loses its time, a text that
// is no number is an error when cast to int, and a number column cast to a date is left alone. As
// UTF-16, little-endian, the text "A" becomes the bytes 41 00.
inline constexpr TDocstring kConnectionAddTypeCastDoc =
    R"(Defines a data type cast rule to use when fetching data from the cursor.

SYNTAX

    addtypecast(column_name, python_type)
    addtypecast(database_type, python_type)
    addtypecast({column_name_or_type_code: python_type, ...})

ARGUMENTS

    column_name, database_type
        A column name, a type code or a row of `description`; a tuple or list of them; or a type
        object such as NUMBER.

    python_type
        str, int, float, bool, bytes, binary, datetime.date, datetime.time, datetime.datetime, or
        a number for text of that length.

REMARKS

    The rule holds for the statements that are executed after it was defined. A value may lose a
    part, as a datetime.datetime its time when it becomes a datetime.date, but a value that is none
    of the type is an error. A column of a type that never becomes the wanted one, as a number never
    becomes a date, stays as it is. A text as bytes is UTF-16, little-endian.)";

// Rules set on a cursor are a list of their own, cleared by the cursor's method of the same name.
inline constexpr TDocstring kConnectionClearTypeCastDoc =
    R"(Removes all data type cast rules defined for the connection.

SYNTAX

    cleartypecast())";

// Cursors

inline constexpr TDocstring kCursorDoc =
    R"(The `cursor` class represents a database cursor, which is used to manage
the context of fetch operations. The `cursor` method of a connection creates its objects.)";

// For three parameters, (int, 20, None) means an integer, a text of length 20 and a type taken
// from the value.
inline constexpr TDocstring kCursorSetInputSizesDoc =
    R"(Predefines the types of parameters for the further call to the `execute*()`
method.

SYNTAX

    setinputsizes(sizes)

ARGUMENTS

    sizes
        One item for each parameter: a type such as int or datetime.date, a number for text of
        that length, or None to take the type from the parameter's value. No argument at all
        removes the definition.)";

// The method exists so that programs written for the DB-API run unchanged; they may call it with
// any size.
inline constexpr TDocstring kCursorSetOutputSizeDoc =
    R"(Predefines the types of values returned by the further call
to the `execute*()` method. Values are always fetched whole, so it has no effect.

SYNTAX

    setoutputsize(size[, column]))";

// A single value by position still needs a tuple: (5,) with its comma, since (5) is just the
// number 5 in Python.
inline constexpr TDocstring kCursorExecuteDoc =
    R"(Prepares and executes a database operation.

SYNTAX

    execute(query[, parameters]) -> cursor

ARGUMENTS

    query
        A SQL statement. Parameters are marked with ":name" or "?".

    parameters
        The values: a tuple or list by position, or a dictionary by name.)";

// By the remark in this text, 1000 parameter sets with autocommit on are 1000 transactions, but
// only one when it is off and commit() follows.
inline constexpr TDocstring kCursorExecuteManyDoc =
    R"(Prepares and executes a batch database operation.

SYNTAX

    executemany(query, parameter_sets) -> cursor

ARGUMENTS

    parameter_sets
        A sequence with the parameters of each execution, as `execute` takes them.

REMARKS

    While autocommit is on, each execution is a transaction of its own and waits for the disk or
    the server. To load many rows, turn it off and call commit() once at the end.)";

inline constexpr TDocstring kCursorCloseDoc =
    R"(Closes the cursor.

SYNTAX

    close())";

// The end of the rows is a None here, while next() raises StopIteration for it. A loop must test
// for None itself, not for a false value.
inline constexpr TDocstring kCursorFetchOneDoc =
    R"(Fetches the next row of a query result set.

SYNTAX

    fetchone() -> row

RETURN VALUE

    The row as `rowtype` says, or None when no row is left.)";

// As arraysize is 1 by default, a call without a size asks for one row, and still gives a list.
inline constexpr TDocstring kCursorFetchManyDoc =
    R"(Fetches the next set of rows of a query result.

SYNTAX

    fetchmany([size]) -> list

ARGUMENTS

    size
        The number of rows; `arraysize` when it isn't given.)";

inline constexpr TDocstring kCursorFetchAllDoc =
    R"(Fetches all remaning rows of a query result.

SYNTAX

    fetchall() -> list)";

// Because -1 stands for an unknown number, a program mustn't add it up or take it for "no rows".
inline constexpr TDocstring kCursorRowCountDoc =
    R"(A read-only attribute that specifies the number of rows that the last
`execute*()` returned or changed; -1 when it isn't known.)";

inline constexpr TDocstring kCursorLastRowIdDoc =
    R"(This read-only attribute is provided for compatibility with the DB API 2.0
specification. It is always -1 once a statement was executed.)";

// Affects only fetchmany without a size; a size given in the call comes first.
inline constexpr TDocstring kCursorArraySizeDoc =
    R"(A read/write attribute that specifies the number of rows to fetch at a time
with `fetchmany`. The default is 1.)";

inline constexpr TDocstring kCursorDescriptionDoc =
    R"(A read-only attribute that describes the columns in a rowset returned
by the last statement: a tuple of `description` objects, or None when it returned no rows.)";

// Counts from 0, so the number is one less than the place of the row when counted from 1.
inline constexpr TDocstring kCursorRowNumberDoc =
    R"(A read-only attribute that specifies the current 0-based index of the cursor
in the result set.)";

inline constexpr TDocstring kCursorNextDoc =
    R"(Returns the next row from the currently executed SQL statement.

SYNTAX

    next() -> row

REMARKS

    Raises StopIteration when no row is left.)";

// From row 3, scroll(2) aims at row 5. With "absolute" the current row doesn't matter.
inline constexpr TDocstring kCursorScrollDoc =
    R"(Scrolls the cursor in the result set to a new position.

SYNTAX

    scroll(value[, mode]) -> cursor

ARGUMENTS

    mode
        "relative" (the default) counts from the current row, "absolute" from the first one.)";

inline constexpr TDocstring kCursorConnectionDoc =
    R"(A read-only attribute that specifies the `connection` object
that created the cursor.)";

// The order decides when both have a rule for a column: with str on the connection and int on the
// cursor, int is used.
inline constexpr TDocstring kCursorAddTypeCastDoc =
    R"(Defines a data type cast rule to use when fetching data from the cursor.

SYNTAX

    addtypecast(column_name_or_database_type, python_type)

REMARKS

    The arguments are those of the connection's `addtypecast`. The cursor's rules come before the
    connection's.)";

inline constexpr TDocstring kCursorClearTypeCastDoc =
    R"(Removes all data type cast rules defined for the cursor.

SYNTAX

    cleartypecast())";

// Tuples and lists keep the order of the columns for access by position; a dictionary is read by
// name instead.
inline constexpr TDocstring kCursorRowTypeDoc =
    R"(A read/write attribute that specifies the type of rows fetched with
the cursor: tuple (the default), list or dict. A dictionary has the column names as its keys.)";

// Description rows

inline constexpr TDocstring kDescriptionDoc =
    R"(Describes a column in a rowset returned by the cursor.
It is also a sequence of its seven attributes.)";
// This text and the six after it go into the member table of the description type, one for each
// item of the sequence.
inline constexpr TDocstring kDescriptionNameDoc = "The name of the column in the rowset.";
// The number that is tested against the type objects, as in "column.type_code in NUMBER".
inline constexpr TDocstring kDescriptionTypeCodeDoc = "The database type code.";
// Set for string, byte and GUID columns alone; for other types the attribute is None.
inline constexpr TDocstring kDescriptionDisplaySizeDoc =
    "The length of the column's text or bytes.";
// Filled for every column, unlike the display size.
inline constexpr TDocstring kDescriptionInternalSizeDoc =
    "The size of the column's value in bytes.";
// Only columns of the types dkBCD and dkFmtBCD get it; an integer column has None here.
inline constexpr TDocstring kDescriptionPrecisionDoc = "The number of digits of a decimal column.";
// Filled together with the precision, so either both are None or neither is.
inline constexpr TDocstring kDescriptionScaleDoc =
    "The number of digits after the decimal point of a decimal column.";
// The opposite of the field's Required flag: a required column gives False.
inline constexpr TDocstring kDescriptionNullOkDoc = "Tells whether the column accepts None.";

// Exceptions

inline constexpr TDocstring kWarningDoc =
    "This exception stands for important warnings. The module never raises it.";
// Warning isn't below this class, so "except Error" doesn't catch it.
inline constexpr TDocstring kErrorDoc =
    R"(This exception is the base class of all error exceptions. You can use
it to catch all errors of the module with one `except` statement.)";
// Derives straight from Error, so "except DatabaseError" misses it.
inline constexpr TDocstring kInterfaceErrorDoc =
    "This exception is raised for the wrong use of the module, such as a call to a closed cursor.";
inline constexpr TDocstring kDatabaseErrorDoc =
    "This exception is the base class of all errors that are related to the database.";
// Even an exception that isn't raised must exist, because programs name it in their except
// statements.
inline constexpr TDocstring kDataErrorDoc =
    "This exception stands for problems with the processed data. The module never raises it.";
inline constexpr TDocstring kOperationalErrorDoc =
    "This exception is raised when the database or the connection to it fails.";
inline constexpr TDocstring kIntegrityErrorDoc =
    "This exception stands for violated relations between records. The module never raises it.";
inline constexpr TDocstring kInternalErrorDoc =
    "This exception stands for internal errors of the database. The module never raises it.";
// Lies below DatabaseError, so a handler for that class catches wrong arguments as well.
inline constexpr TDocstring kProgrammingErrorDoc =
    "This exception is raised for programming errors, such as a wrong number of arguments.";
inline constexpr TDocstring kNotSupportedErrorDoc =
    "This exception is raised for a feature that the database doesn't support.";

// Values and type objects

inline constexpr TDocstring kBinaryDoc =
    R"(This type object describes an object that holds binary data. By default, this
is what large binary columns are fetched as.)";
inline constexpr TDocstring kBinaryValueDoc =
    "The `value` attribute of a binary object is its data as bytes.";
// The test works on codes: each type object holds a dictionary from code to name, and "in" looks
// for the column's code.
inline constexpr TDocstring kDbTypeDoc =
    R"(Type objects are used to establish type correspondence
between a column and a group of database types: `column.type_code in NUMBER`.)";
inline constexpr TDocstring kNaNDoc = "The type of the `NaN` object, which stands for no number.";
inline constexpr TDocstring kInfinityDoc = "The type of the `Infinity` object.";
inline constexpr TDocstring kNegInfinityDoc = "The type of the `-Infinity` object.";

// Connection pools

inline constexpr TDocstring kPoolDoc =
    "The `connection_pool` object holds the settings of connection pooling. Those of the pool with "
    "the number i are `connection_pool[i]`; the object's own attributes are those of pool 0.";
// When this is False, the pool number given to connect has no use.
inline constexpr TDocstring kPoolEnabledDoc =
    "The `enabled` attribute tells whether new connections use the pools.";
inline constexpr TDocstring kPoolIdDoc = "The `id` attribute is the number of the pool.";
// Counts idle connections only, so it isn't a limit on those in use.
inline constexpr TDocstring kPoolMinSizeDoc =
    "The `min_size` attribute is the number of idle connections that the pool keeps when it "
    "shrinks.";
inline constexpr TDocstring kPoolMaxSizeDoc =
    "The `max_size` attribute is the largest number of idle connections in the pool.";
// In milliseconds, so 60000 is one minute. As 0 means no limit, it can't be used to forbid reuse.
inline constexpr TDocstring kPoolLifetimeDoc =
    "The `lifetime` attribute is the time in milliseconds after which a connection isn't reused; 0 "
    "for no limit.";
inline constexpr TDocstring kPoolValidateDoc =
    "The `validate` attribute tells whether a connection is checked before it is reused.";

}  // namespace vornask
