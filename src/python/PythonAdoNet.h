// What the module does alike for every provider that works through the managed engine.
#pragma once

#include "python/PythonConnection.h"
#include "python/PythonModule.h"

namespace vornask {

class TAdoNetFactoryLoader;

class TPythonAdoNetModule : public TPythonModule {
 protected:
  virtual TAdoNetFactoryLoader& GetEngineLoader() const = 0;

  void StartEngine() override;
  void ReleaseEngine() override;
  std::vector<std::uint16_t> GetDbTypeCodes(TPythonDbType group) const override;
};

class TPythonAdoNetConnection : public TPythonConnection {
 protected:
  void AddMapRules(TQXMapRules& rules) const override;
};

}  // namespace vornask
