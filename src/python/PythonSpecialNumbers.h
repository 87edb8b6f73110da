// NaN and the infinities: objects without a value whose type says it all.
#pragma once

#include "python/PythonObjectType.h"

namespace vornask {

class TPythonSpecialNumberType : public TPythonObjectType {
 protected:
  TPythonSpecialNumberType(const std::string& moduleName, const char* name, const char* doc);
};

// Equal to itself, and neither less nor greater than anything.
class TPythonNaNType final : public TPythonSpecialNumberType {
 public:
  explicit TPythonNaNType(const std::string& moduleName);
};

class TPythonNegInfinityType final : public TPythonSpecialNumberType {
 public:
  explicit TPythonNegInfinityType(const std::string& moduleName);
};

// Its negation is the one object of the negative type.
class TPythonInfinityType final : public TPythonSpecialNumberType {
 public:
  explicit TPythonInfinityType(const std::string& moduleName);
};

// The module's own.
TPythonNaNType& NaNType();
TPythonInfinityType& InfinityType();
TPythonNegInfinityType& NegInfinityType();

}  // namespace vornask
