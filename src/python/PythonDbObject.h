// What connections and cursors have in common: rules for the types that columns are fetched as.
#pragma once

#include "python/PythonApi.h"
#include "typemap/MapRules.h"

namespace vornask {

class TPythonDbObject {
 public:
  virtual ~TPythonDbObject() = default;

  virtual void AddTypeCast(TQXMapRule rule) = 0;
  virtual void ClearTypeCast() = 0;
};

// The body of "addtypecast": reads its arguments and adds their rules, up to the first one that is
// wrong.
void ParseTypeCastArgs(TPythonDbObject& owner, PyObject* args);

}  // namespace vornask
