// What can go wrong in the mapping of data types. The texts of failed conversions stand with their
// status codes in Convert.h.
#pragma once

#include "foundation/Exceptions.h"

namespace vornask {

class EDataTypeMappingError : public Exception {
 public:
  using Exception::Exception;
};

// A mapping rule that doesn't fit the database type it names.
class EInvalidDBTypeMapping : public EDataTypeMappingError {
 public:
  using EDataTypeMappingError::EDataTypeMappingError;
};

// A field value that its mapping rule can't convert.
class EDataMappingError : public EDataTypeMappingError {
 public:
  using EDataTypeMappingError::EDataTypeMappingError;
  EDataMappingError() : EDataTypeMappingError("Unexpected data type mapping error") {}
};

}  // namespace vornask
