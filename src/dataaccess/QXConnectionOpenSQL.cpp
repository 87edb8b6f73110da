/*
 * Runs a statement on a new record set, which is destroyed when it has no rows and otherwise
 * belongs to the caller.
 */
#include "dataaccess/QXConnection.h"
#include "dataaccess/QXRecordSet.h"

namespace vornask {

std::unique_ptr<TQXRecordSet> TQXConnection::OpenSQL(std::string_view text) {
  std::unique_ptr<TQXRecordSet> records = CreateRecordSet();
  records->SetConnection(this);
  records->SetSQL(text);
  records->SetProp(prFetchAllOnExecute, true);
  records->Open();
  if (records->GetRecordCount() == 0) return nullptr;
  return records;
}

}  // namespace vornask
