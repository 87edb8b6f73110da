// The one numbering of options. Connections, commands, record sets, transactions and loaders take
// them through SetProp and GetProp, and the parameters of connection strings carry them. Each class
// handles its own codes and passes the rest to its base; a code that nobody knows is a broken
// precondition.
#pragma once

#include <cstdint>

namespace vornask {

using TOption = std::int32_t;

// Connections
constexpr TOption prUsername = 1;
constexpr TOption prPassword = 2;
constexpr TOption prServer = 3;
constexpr TOption prConnectionTimeout = 4;
constexpr TOption prConvertEOL = 16;
constexpr TOption prIsolationLevel = 22;  // transactions too
constexpr TOption prDatabase = 24;
constexpr TOption prPort = 25;
constexpr TOption prEnableBCD = 27;     // commands too
constexpr TOption prEnableFmtBCD = 28;  // commands too
constexpr TOption prDefaultSortType = 34;
constexpr TOption prHttpEnabled = 50;
constexpr TOption prHttpUrl = 51;
constexpr TOption prHttpUsername = 52;
constexpr TOption prHttpPassword = 53;
constexpr TOption prHttpTrustServerCertificate = 54;
constexpr TOption prProxyHostname = 55;
constexpr TOption prProxyPort = 56;
constexpr TOption prProxyUsername = 57;
constexpr TOption prProxyPassword = 58;
constexpr TOption prProxySocksVersion = 59;
constexpr TOption prProxyResolveDNS = 60;
constexpr TOption prSSLEnabled = 61;
constexpr TOption prSSLCA = 62;
constexpr TOption prSSLCert = 63;
constexpr TOption prSSLKey = 64;
constexpr TOption prSSLCipher = 65;
constexpr TOption prSSLIgnoreServerCertificateValidity = 66;
constexpr TOption prSSLIgnoreServerCertificateConstraints = 67;
constexpr TOption prSSLTrustServerCertificate = 68;
constexpr TOption prSSLIgnoreServerCertificateInsecurity = 69;
constexpr TOption prSSHEnabled = 71;
constexpr TOption prSSHHostname = 72;
constexpr TOption prSSHPort = 73;
constexpr TOption prSSHUsername = 74;
constexpr TOption prSSHPassword = 75;
constexpr TOption prSSHClientKey = 76;
constexpr TOption prSSHServerKey = 77;
constexpr TOption prSSHPath = 78;
constexpr TOption prSSHClientKeyPassword = 79;
constexpr TOption prCacheMetadata = 96;
constexpr TOption prUTCDates = 97;
constexpr TOption prTimeKind = 98;

// Commands
constexpr TOption prParamCheck = 7;
constexpr TOption prRowsAffected = 9;
constexpr TOption prSQLParsed = 20;
constexpr TOption prCommandTimeout = 89;
constexpr TOption prBatchIters = 93;
constexpr TOption prBatchOffset = 94;

// Record sets
constexpr TOption prUniDirectional = 10;
constexpr TOption prFetchRows = 11;
constexpr TOption prFetchAllOnExecute = 12;
constexpr TOption prLongTextAsString = 14;
constexpr TOption prInlineLongValues = 15;
constexpr TOption prIndexFieldNames = 17;
constexpr TOption prRefreshAllTables = 30;
constexpr TOption prLockFetchAll = 33;
constexpr TOption prResolveFieldTables = 37;
constexpr TOption prAlwaysReportColumnsInfo = 38;
constexpr TOption prFieldOrigins = 39;
constexpr TOption prEncryptedFields = 42;
constexpr TOption prRefreshAllKeys = 81;
constexpr TOption prReadOnlyOtherTables = 82;
constexpr TOption prKeyFields = 83;
constexpr TOption prUpdatingTable = 84;
constexpr TOption prTrackChangedFields = 91;

// The engine provider and its Dynamics layer
constexpr TOption prProviderAssembly = 2001;
constexpr TOption prConnectionClass = 2002;
constexpr TOption prExtraText = 2003;
constexpr TOption prAuthentication = 2201;
constexpr TOption prRefreshToken = 2202;
constexpr TOption prClientId = 2203;
constexpr TOption prClientSecret = 2204;

// The Python connection
constexpr TOption prAutocommit = 50002;
constexpr TOption prDisablePooling = 50003;
constexpr TOption prPoolId = 50004;

}  // namespace vornask
