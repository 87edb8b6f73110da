#include "RowSource.h"

namespace vornask::local_engine {

std::span<const Cell> StatementRows::Next() {
  if (ended_) return {};
  ended_ = true;  // also after a failure: SQLite would start the statement again
  row_ = {};
  row_ = statement_->Next(*limits_);
  ended_ = row_.empty();
  if (ended_ && statement_->ChangesRows())
    recordsAffected_ = sqlite3_changes(statement_->GetDatabase()->Get());
  return row_;
}

}  // namespace vornask::local_engine
