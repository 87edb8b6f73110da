// A transaction of the engine, on the first of its connections.
#pragma once

#include <memory>

#include "dataaccess/QXTransaction.h"
#include "engine/bridge/IAdoNetConnection.h"

namespace vornask {

class TAdoNetTransaction final : public TQXTransaction {
 public:
  void StartTransaction() override;
  // A failure leaves the transaction active, so that it can still be rolled back.
  void Commit() override;
  void Rollback() override;
  void Reset() override;  // gives the transaction up; what wasn't committed is lost

 private:
  void End(void (IAdoNetTransaction::*end)());

  std::shared_ptr<IAdoNetTransaction> engineTransaction_;  // null while inactive
};

}  // namespace vornask
