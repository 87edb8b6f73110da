/*
 * Opens or protects result columns, depending on whether they come from the table being updated,
 * and quotes their names for statements.
 */
#include "dataaccess/QXFieldDesc.h"

#include "dataaccess/SQLInfo.h"

namespace vornask {

void TQXFieldDesc::SetFieldReadOnly(bool value, const TQXTableInfo* updatingTable) {
  if (FieldDescKind != TFieldDescKind::fdkData) return;
  // Two null tables don't match: a column of unknown origin counts as foreign.
  const bool ofUpdatingTable = TableInfo != nullptr && TableInfo == updatingTable;
  if (!value) {
    ReadOnly = false;
    if (!ofUpdatingTable) Updatable = false;
  } else if (!ofUpdatingTable) {
    ReadOnly = true;
  }
}

std::string TQXFieldDesc::GetQuotedActualName(const TSQLInfo& dialect) const {
  return dialect.QuotePlain(ActualName);
}

}  // namespace vornask
