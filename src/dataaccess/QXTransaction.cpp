#include "dataaccess/QXTransaction.h"

#include <algorithm>
#include <string>

#include "dataaccess/Messages.h"
#include "foundation/Exceptions.h"

namespace vornask {

bool TQXTransaction::AddConnection(TQXConnection& connection) {
  if (std::ranges::find(connections_, &connection) != connections_.end()) return false;
  connections_.push_back(&connection);
  return true;
}

bool TQXTransaction::RemoveConnection(TQXConnection& connection) {
  return std::erase(connections_, &connection) > 0;
}

void TQXTransaction::SetProp(TOption code, const TVariant& value) {
  Assert(code == prIsolationLevel, std::to_string(code));
  isolationLevel_ = static_cast<TQXIsolationLevel>(value.ToInt32());
}

TVariant TQXTransaction::GetProp(TOption code) const {
  Assert(code == prIsolationLevel, std::to_string(code));
  return static_cast<std::int32_t>(isolationLevel_);
}

void TQXTransaction::Savepoint(std::string_view) {
  throw Exception(daconsts::soperationnotsupported);
}

void TQXTransaction::ReleaseSavepoint(std::string_view) {
  throw Exception(daconsts::soperationnotsupported);
}

void TQXTransaction::RollbackToSavepoint(std::string_view) {
  throw Exception(daconsts::soperationnotsupported);
}

void TQXTransaction::AssignConnect(const TQXTransaction& other) {
  inTransaction_ = other.inTransaction_;
  if (inTransaction_) ownsNativeTransaction_ = false;
}

void TQXTransaction::CheckInactive() const {
  if (inTransaction_) throw Exception(daconsts::sintransaction);
}

void TQXTransaction::CheckActive() const {
  if (!inTransaction_) throw Exception(daconsts::snotintransaction);
}

}  // namespace vornask
