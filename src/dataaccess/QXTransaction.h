// A transaction over the connections that take part in it. A provider begins, commits and rolls
// back.
#pragma once

#include <cstdint>
#include <mutex>
#include <string_view>
#include <vector>

#include "dataaccess/Options.h"
#include "foundation/Variant.h"

namespace vornask {

class TQXConnection;

enum class TQXIsolationLevel : std::uint8_t {
  ilReadCommitted,
  ilReadUnCommitted,
  ilRepeatableRead,
  ilIsolated,
  ilSnapshot,
  ilCustom
};

class TQXTransaction {
 public:
  TQXTransaction() = default;
  virtual ~TQXTransaction() = default;
  TQXTransaction(const TQXTransaction&) = delete;
  TQXTransaction& operator=(const TQXTransaction&) = delete;

  bool AddConnection(TQXConnection& connection);     // false when it took part already
  bool RemoveConnection(TQXConnection& connection);  // false when it didn't

  virtual void SetProp(TOption code, const TVariant& value);
  virtual TVariant GetProp(TOption code) const;

  bool GetInTransaction() const { return inTransaction_; }

  virtual void StartTransaction() = 0;
  virtual void Commit() = 0;
  virtual void Rollback() = 0;
  virtual void Savepoint(std::string_view name);
  virtual void ReleaseSavepoint(std::string_view name);
  virtual void RollbackToSavepoint(std::string_view name);

  // Takes over another transaction's active state, but leaves the native one to it.
  virtual void AssignConnect(const TQXTransaction& other);
  virtual void Reset() { inTransaction_ = false; }

  // Held around work that mustn't mix with other work on the same transaction.
  [[nodiscard]] std::unique_lock<std::recursive_mutex> Lock() { return std::unique_lock(lock_); }

 protected:
  void CheckInactive() const;  // Exception "Can't perform operation on active transaction"
  void CheckActive() const;    // Exception "Can't perform operation on inactive transaction"

  std::vector<TQXConnection*> connections_;
  TQXIsolationLevel isolationLevel_ = TQXIsolationLevel::ilReadCommitted;
  bool inTransaction_ = false;
  bool ownsNativeTransaction_ = true;

 private:
  std::recursive_mutex lock_;
};

}  // namespace vornask
