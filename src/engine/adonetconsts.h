// Message texts of the engine bridge and its provider, letter for letter as users see them.
#pragma once

#include <string_view>

namespace vornask::adonetconsts {

// Engine. %s is the file name of the engine assembly.
inline constexpr std::string_view sadonetenginenotloaded = "\"%s\" can't be loaded";
inline constexpr std::string_view sadonetenginenotfound = "\"%s\" can't be found";
inline constexpr std::string_view sinitializationerror = "Initialization error";

inline constexpr std::string_view sinvalidhandle = "Invlid handle";  // known to users as it is
inline constexpr std::string_view sunknownerror = "Unknown error";
inline constexpr std::string_view svaluetoolong = "The value is too long for the engine";
inline constexpr std::string_view senginestopped = "The engine has stopped: the process is ending";

// Connections and transactions
inline constexpr std::string_view sconnectionnotdefined = "Connection is not defined";
inline constexpr std::string_view sconnectionnotconnected = "Connection is not connected";
inline constexpr std::string_view snoconnectionsintransaction =
    "There are no connections in the transaction";
inline constexpr std::string_view sconnectionintransactionnotactive =
    "One of the connections in the transaction is not active";
inline constexpr std::string_view sunsupportedisolationlevel =
    "Unsupported transaction isolation level";

// Commands
inline constexpr std::string_view snosqlstatement = "No SQL statement provided";
inline constexpr std::string_view sbatchnotsupported = "Execute Batch is not supported";
inline constexpr std::string_view sinvalidparamdirection =
    "Internal error: invalid parameter direction";
inline constexpr std::string_view sunsupporteddatatype = "Unsupported data type";
inline constexpr std::string_view scannotconverttype = "Cannot convert type";

// Results
inline constexpr std::string_view snotrows = "SQL statement doesn't return rows";
inline constexpr std::string_view scolumnnameunknown = "Column name is unknown";
inline constexpr std::string_view scolumntypeunknown = "Column type is unknown";

}  // namespace vornask::adonetconsts
