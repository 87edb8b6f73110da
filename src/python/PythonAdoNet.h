// What the Python classes do alike for every provider that works through the managed engine.
#pragma once

#include "python/PythonModule.h"

namespace vornask {

class TPythonAdoNetModule : public TPythonModule {
 protected:
  std::span<const std::uint16_t> GetDbTypeCodes(TPythonDbType group) const override;
};

}  // namespace vornask
