// Connection pooling as Python sees it: the settings, and the module's "connection_pool" object
// through which programs change them. A connection copies the settings of its pool when it opens.
#pragma once

#include <cstdint>
#include <map>

#include "python/PythonObjectType.h"

namespace vornask {

struct TPythonConnectionPool {
  std::int32_t MinSize = 0;
  std::int32_t MaxSize = 100;
  std::int32_t Lifetime = 0;  // milliseconds; 0 for no limit
  bool Validate = false;
};

struct TPythonConnectionPooling {
  bool Enabled = false;
  std::map<std::int32_t, TPythonConnectionPool> Pools;  // by id; [] makes one with the defaults
};

// One pool: an object that holds nothing but the pool's id.
class TPythonConnectionPoolType : public TPythonObjectType {
 public:
  explicit TPythonConnectionPoolType(const std::string& moduleName);
};
TPythonConnectionPoolType& ConnectionPoolType();  // the module's own

// The object "connection_pool": pool 0, the switch for pooling, and the other pools by index.
class TPythonConnectionPoolingType final : public TPythonObjectType {
 public:
  TPythonConnectionPoolingType(const std::string& moduleName, TPythonConnectionPoolType& base);
};
TPythonConnectionPoolingType& ConnectionPoolingType();

}  // namespace vornask
