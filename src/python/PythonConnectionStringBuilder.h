// The connection-string parameters that only the Python connection knows; a provider's layer adds
// its own behind them.
#pragma once

#include "dataaccess/QXConnectionString.h"
#include "python/PythonApi.h"

namespace vornask {

class TPythonConnectionStringBuilder : public TConnectionStringBuilder {
 public:
  TPythonConnectionStringBuilder(TGetPropProc getProp, TSetPropProc setProp,
                                 bool supportsAutocommit = true);

  bool SupportsAutocommit() const { return FindParamByCode(prAutocommit) != nullptr; }

 protected:
  // Programs written for several databases pass the common names even when they are empty.
  bool IgnoreUnknownParam(const TPair& pair) const override;
};

// Adds keyword arguments to a connection string. Each value stays one value, whatever characters it
// holds. The keywords may be null.
void AppendKeywords(std::string& text, PyObject* keywords);

}  // namespace vornask
