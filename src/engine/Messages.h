// Message texts of the engine's provider, letter for letter as users see them.
#pragma once

#include <string_view>

namespace vornask::adonetconsts {

// Connections and transactions
inline constexpr std::string_view sConnectionNotDefined = "Connection is not defined";
inline constexpr std::string_view sConnectionNotConnected = "Connection is not connected";
inline constexpr std::string_view sNoConnectionsInTransaction =
    "There are no connections in the transaction";
inline constexpr std::string_view sConnectionInTransactionNotActive =
    "One of the connections in the transaction is not active";
inline constexpr std::string_view sUnsupportedIsolationLevel =
    "Unsupported transaction isolation level";

// Commands
inline constexpr std::string_view sNoSQLStatement = "No SQL statement provided";
inline constexpr std::string_view sBatchNotSupported = "Execute Batch is not supported";
inline constexpr std::string_view sInvalidParamDirection =
    "Internal error: invalid parameter direction";
inline constexpr std::string_view sInvalidAdoNetDirection =
    "Internal error: invalid AdoNet parameter direction";
inline constexpr std::string_view sUnsupportedDataType = "Unsupported data type";

// Results
inline constexpr std::string_view sColumnNameUnknown = "Column name is unknown";
inline constexpr std::string_view sColumnTypeUnknown = "Column type is unknown";

// Sign-in
inline constexpr std::string_view sServerNotSpecified = "Please specify Server before Sign in";
inline constexpr std::string_view sAuthorizationError = "Aauthorization error: ";
inline constexpr std::string_view sMalformedResponse = "Malformed authorization response";
inline constexpr std::string_view sNoFreePort =
    "The browser can't come back: other programs use all ports that are meant for it";
inline constexpr std::string_view sBrowserNotOpened = "The browser can't be opened: %s: %s";

}  // namespace vornask::adonetconsts
