// A statement as a cursor runs it. It can stay prepared for the next execution of the same text,
// also when its cursor is closed: the connection keeps it for new cursors then.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "dataaccess/QXConnection.h"
#include "dataaccess/QXRecordSet.h"
#include "python/PyRef.h"

namespace vornask {

struct TPythonStatement {
  explicit TPythonStatement(TQXConnection& connection) : RecordSet(connection.CreateRecordSet()) {
    RecordSet->SetConnection(&connection);
    RecordSet->TrimFixedChar = true;
    RecordSet->SetProp(prInlineLongValues, false);
    RecordSet->SetProp(prLongTextAsString, true);
    RecordSet->SetProp(prFetchAllOnExecute, true);
    RecordSet->FieldsChangedHook = [this] { Description = {}; };
  }
  TPythonStatement(const TPythonStatement&) = delete;

  std::string SQL;  // set on the record set; empty when the next execution starts afresh
  // The connection's ages of statements and commands when it was prepared.
  std::uint64_t Age = 0, CommandAge = 0;
  PyRef Description;  // of the columns; null until they are described
  std::unique_ptr<TQXRecordSet> RecordSet;
};

}  // namespace vornask
