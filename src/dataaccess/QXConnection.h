// The connection that every provider implements: login and options by code, the internal
// transaction, the data-type mapping rules and the dialect of its SQL. A provider answers the
// factories and opens, closes and pings its native connection.
// One thread uses a connection at a time. The final class disconnects in its own destructor.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "dataaccess/Options.h"
#include "foundation/Variant.h"

namespace vornask {

class TQXCommand;
class TQXMapRules;
class TQXRecordSet;
class TQXTransaction;
class TSQLInfo;

class TQXConnection {
 public:
  TQXConnection();
  virtual ~TQXConnection();
  TQXConnection(const TQXConnection&) = delete;
  TQXConnection& operator=(const TQXConnection&) = delete;

  // Factories for objects that work on this connection.
  virtual std::unique_ptr<TQXCommand> CreateCommand() = 0;
  virtual std::unique_ptr<TQXRecordSet> CreateRecordSet() = 0;

  // A provider opens its native connection, sets the connected flag and then calls this one.
  virtual void Connect(std::string_view connectionString);
  virtual void Disconnect() = 0;
  virtual void Ping() = 0;
  virtual bool CheckIsValid() = 0;  // pings; a failure clears IsValid and isn't thrown
  bool GetConnected() const { return connected_; }
  bool GetIsValid() const { return isValid_; }

  // Options by code (Options.h).
  virtual void SetProp(TOption code, const TVariant& value);
  virtual TVariant GetProp(TOption code) const;

  // Made on first use and owned by the connection.
  TQXTransaction& GetInternalTransaction();
  TQXMapRules& GetMapRules();
  TSQLInfo& GetSQLInfo();

 protected:
  virtual std::unique_ptr<TQXTransaction> CreateTransaction() = 0;
  virtual std::unique_ptr<TQXMapRules> CreateMapRules() = 0;
  virtual std::unique_ptr<TSQLInfo> CreateSQLInfo() = 0;

  bool connected_ = false;
  bool isValid_ = true;
  std::string username_, password_, server_;

 private:
  std::unique_ptr<TQXTransaction> internalTransaction_;
  std::unique_ptr<TQXMapRules> mapRules_;
  std::unique_ptr<TSQLInfo> sqlInfo_;
};

}  // namespace vornask
