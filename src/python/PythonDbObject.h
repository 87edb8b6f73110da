// What connections and cursors have in common: rules for the types that columns are fetched as.
#pragma once

#include <cstdint>
#include <string_view>

#include "python/PythonApi.h"
#include "typemap/DataTypes.h"

namespace vornask {

class TPythonDbObject {
 public:
  virtual ~TPythonDbObject() = default;

  // Columns of a database type, or the column of a name, become this data type. The length of text
  // is -1 for any.
  virtual void AddTypeCast(std::uint16_t dbType, TDataType dataType, std::int32_t length) = 0;
  virtual void AddTypeCast(std::string_view fieldName, TDataType dataType, std::int32_t length) = 0;
  virtual void ClearTypeCast() = 0;
};

// The body of "addtypecast": reads its arguments and adds their rules, up to the first one that is
// wrong.
void ParseTypeCastArgs(TPythonDbObject& owner, PyObject* args);

}  // namespace vornask
