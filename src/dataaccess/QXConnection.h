// The connection that every provider implements: login and options by code, the internal
// transaction, the data-type mapping rules and the dialect of its SQL. A provider answers the
// factories and opens, closes and pings its native connection.
// One thread uses a connection at a time. The final class disconnects in its own destructor.
#pragma once

#include <chrono>
#include <cstdint>
#include <exception>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "dataaccess/ConnectionParams.h"
#include "foundation/Exceptions.h"
#include "foundation/Handler.h"
#include "foundation/TransportOptions.h"
#include "foundation/Variant.h"

namespace vornask {

enum class TTimeKind : std::uint8_t { tkLocal, tkUTC };

class TQXCommand;
class TPoolLease;
class TQXMapRules;
class TQXMetaData;
class TQXRecordSet;
class TQXTransaction;
class TSQLInfo;

// A lost connection was opened again. What was under way in it is gone and must begin anew.
class EFailOver : public Exception {
 public:
  explicit EFailOver(std::uint8_t mode) : Exception(""), Mode(mode) {}

  std::uint8_t Mode;  // as OnError left it
};

class TQXConnection {
 public:
  TQXConnection();
  virtual ~TQXConnection();
  TQXConnection(const TQXConnection&) = delete;
  TQXConnection& operator=(const TQXConnection&) = delete;

  // Factories for objects that work on this connection.
  virtual std::unique_ptr<TQXCommand> CreateCommand() = 0;
  virtual std::unique_ptr<TQXRecordSet> CreateRecordSet() = 0;
  virtual std::unique_ptr<TQXMetaData> CreateMetaData() const = 0;

  // A provider opens its native connection, sets the connected flag and then calls this one.
  virtual void Connect(std::string_view connectionString);
  virtual void Disconnect() = 0;
  virtual void Ping() = 0;
  virtual bool CheckIsValid() = 0;  // pings; a failure clears IsValid and isn't thrown
  bool GetConnected() const { return connected_; }
  bool GetIsValid() const { return isValid_; }

  // Whoever works on the connection may hand its failures to ProcessError, which asks OnError what
  // to do. With `retry`, it connects anew, and asks again, `retry` being true already, until that
  // succeeds or OnError gives up. With `failOver` as well, success ends in EFailOver. Without the
  // hook nothing happens, nor does anything in a call that comes from a hook. `context` is the
  // caller's.
  void ProcessError(const std::exception& error, void* context = nullptr);
  THandler<void(const std::exception& error, void* context, bool& retry, bool& failOver,
                std::int32_t retryCount, std::uint8_t& mode)>
      OnError;
  THandler<void()> OnConnectionLost;  // OnError gave up after a retry
  THandler<void()> OnReconnected;

  std::chrono::steady_clock::time_point GetConnectTime() const { return connectTime_; }

  // Gives a connection that belongs to a pool back to it, which keeps or closes it.
  bool HasPool() const { return poolLease_ != nullptr; }
  static void ReturnToPool(std::unique_ptr<TQXConnection> connection);

  // Options by code (Options.h): those of every connection, which are fields of this class, and the
  // parameters of the provider.
  virtual void SetProp(TOption code, const TVariant& value);
  virtual TVariant GetProp(TOption code) const;
  // Takes over the options and OnError of another connection.
  virtual void Assign(const TQXConnection& source);

  // Runs a statement for which nobody needs parameters. OpenSQL answers the rows in a record set
  // that is open, or null when there are none.
  void ExecuteSQL(std::string_view text);
  std::unique_ptr<TQXRecordSet> OpenSQL(std::string_view text);

  // A command or record set on this connection for such statements. One that is given back serves
  // the next caller, OpenSQL too, with the options, hooks and filter that it has then.
  std::unique_ptr<TQXCommand> GetSQLCommand();
  void ReleaseSQLCommand(std::unique_ptr<TQXCommand> command);
  std::unique_ptr<TQXRecordSet> GetSQLRecordSet();
  void ReleaseSQLRecordSet(std::unique_ptr<TQXRecordSet> recordSet);

  // Made on first use and owned by the connection.
  TQXTransaction& GetInternalTransaction();
  TQXMapRules& GetMapRules();
  TSQLInfo& GetSQLInfo();

 protected:
  virtual std::unique_ptr<TQXTransaction> CreateTransaction() = 0;
  virtual std::unique_ptr<TQXMapRules> CreateMapRules() = 0;
  virtual std::unique_ptr<TSQLInfo> CreateSQLInfo() = 0;

  // A provider adds its table in its constructor.
  TConnectionParamValues providerParams_;

  bool connected_ = false;
  bool isValid_ = true;
  std::string username_, password_, server_, database_;
  THttpOptions httpOptions_;
  TProxyOptions proxyOptions_;
  TSSLOptions sslOptions_;
  TSSHOptions sshOptions_;

 private:
  friend class TQXConnectionPool;

  // Calls `visit` with the field that holds an option; false for an option that has none.
  template <class Connection, class Visitor>
  static bool VisitOption(Connection& connection, TOption code, Visitor visit);

  bool Reconnect(bool isFirstTry);

  std::chrono::steady_clock::time_point connectTime_;
  bool convertEOL_ = false;
  bool enableBCD_ = false;
  bool enableFmtBCD_ = false;
  TTimeKind timeKind_ = TTimeKind::tkLocal;
  std::uint8_t isolationLevel_ = 0;
  std::uint8_t defaultSortType_ = 0;
  std::unique_ptr<TQXTransaction> internalTransaction_;
  std::unique_ptr<TQXMapRules> mapRules_;
  std::unique_ptr<TSQLInfo> sqlInfo_;
  std::unique_ptr<TPoolLease> poolLease_;
  bool inProcessError_ = false;

  std::mutex idleLock_;  // guards the two that wait for a caller
  std::unique_ptr<TQXCommand> idleSQLCommand_;
  std::unique_ptr<TQXRecordSet> idleSQLRecordSet_;
};

}  // namespace vornask
