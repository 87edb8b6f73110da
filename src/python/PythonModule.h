// The module object and the state behind it. There is one for the process, whatever Python does
// with its module objects: it lives on when the module is deleted from sys.modules, and so do its
// settings.
#pragma once

#include <cstdint>
#include <span>

#include "python/PyRef.h"
#include "python/PythonConnectionPool.h"

namespace vornask {

// The groups of database types that have a DB-API type object.
enum class TPythonDbType { pdString, pdBinary, pdNumber, pdDateTime, pdRowId, pdSpecific };

class TPythonModule {
 public:
  virtual ~TPythonModule() = default;

  // A new Python module with all its attributes.
  virtual PyRef CreateModule();

  TPythonConnectionPooling& GetConnectionPooling() { return pooling_; }
  PyObject* NegInfinity() const { return negInfinity_.Get(); }  // borrowed

 protected:
  // The provider's type codes that belong to a group.
  virtual std::span<const std::uint16_t> GetDbTypeCodes(TPythonDbType) const { return {}; }

 private:
  TPythonConnectionPooling pooling_;
  PyRef negInfinity_;
};

TPythonModule& CurrentModule();

}  // namespace vornask
