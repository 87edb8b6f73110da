#include "engine/AdoNetTransaction.h"

#include "engine/AdoNetConnection.h"
#include "engine/Messages.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

TAdoNetIsolationLevel EngineIsolationLevel(TQXIsolationLevel level) {
  switch (level) {
    case TQXIsolationLevel::ilReadCommitted:
      return TAdoNetIsolationLevel::anilReadCommitted;
    case TQXIsolationLevel::ilReadUnCommitted:
      return TAdoNetIsolationLevel::anilReadUncommitted;
    case TQXIsolationLevel::ilRepeatableRead:
      return TAdoNetIsolationLevel::anilRepeatableRead;
    case TQXIsolationLevel::ilSnapshot:
      return TAdoNetIsolationLevel::anilSnapshot;
    default:
      throw Exception(adonetconsts::sUnsupportedIsolationLevel);
  }
}

}  // namespace

void TAdoNetTransaction::StartTransaction() {
  CheckInactive();
  if (connections_.empty()) throw Exception(adonetconsts::sNoConnectionsInTransaction);
  // Only connections of this provider make and join such a transaction.
  const auto& connection = static_cast<const TAdoNetConnection&>(*connections_.front());
  if (!connection.GetConnected()) throw Exception(adonetconsts::sConnectionInTransactionNotActive);
  engineTransaction_ =
      connection.GetEngineConnection().BeginTransaction2(EngineIsolationLevel(isolationLevel_));
  inTransaction_ = true;
  ownsNativeTransaction_ = true;
}

void TAdoNetTransaction::Commit() { End(&IAdoNetTransaction::CommitTransaction); }

void TAdoNetTransaction::Rollback() { End(&IAdoNetTransaction::RollbackTransaction); }

void TAdoNetTransaction::End(void (IAdoNetTransaction::*end)()) {
  CheckActive();
  if (ownsNativeTransaction_) ((*engineTransaction_).*end)();
  Reset();
}

void TAdoNetTransaction::Reset() {
  engineTransaction_.reset();
  inTransaction_ = false;
}

}  // namespace vornask
