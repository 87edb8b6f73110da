// The module object and the state behind it. There is one for the process, whatever Python does
// with its module objects: it lives on when the module is deleted from sys.modules, and so do its
// settings and connections.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "dataaccess/QXConnectionPool.h"
#include "python/PyRef.h"
#include "python/PythonConnectionPool.h"

namespace vornask {

class TPythonConnection;

// The groups of database types that have a DB-API type object.
enum class TPythonDbType { pdString, pdBinary, pdNumber, pdDateTime, pdRowId, pdSpecific };

class TPythonModule {
 public:
  virtual ~TPythonModule() = default;

  // A new Python module with all its attributes. The first one starts the provider's engine.
  PyRef CreateModule();
  // Closes the idle connections and releases the engine. Python calls it at its very end, when no
  // object of the module is left that could want either.
  void Unload();

  // A connection of the provider's, yet to be opened.
  virtual std::unique_ptr<TPythonConnection> CreateConnection() const = 0;
  // Lets the user sign in with the provider and answers the refresh token. The options are written
  // as a connection string. One sign-in runs at a time.
  virtual std::string SignIn(std::string_view options) = 0;

  TPythonConnectionPooling& GetConnectionPooling() { return pooling_; }
  TQXConnectionPoolManager& GetPoolManager() { return *poolManager_; }
  PyObject* NegInfinity() const { return negInfinity_.Get(); }  // borrowed

 protected:
  virtual void StartEngine() = 0;
  virtual void ReleaseEngine() = 0;
  // The provider's type codes that belong to a group.
  virtual std::vector<std::uint16_t> GetDbTypeCodes(TPythonDbType group) const = 0;

 private:
  void AddAttributes(PyObject* module);

  TPythonConnectionPooling pooling_;
  std::unique_ptr<TQXConnectionPoolManager> poolManager_;  // null until the engine runs
  pid_t process_ = 0;                                      // that the engine runs in
  PyRef negInfinity_;
};

TPythonModule& CurrentModule();

}  // namespace vornask
