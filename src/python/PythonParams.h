// Python values on their way into the parameters of a command.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "dataaccess/ParamDesc.h"
#include "python/PythonSequence.h"
#include "python/PythonValue.h"

namespace vornask {

class TConverterManager;

// What "setinputsizes" prescribes for each parameter.
class TPythonInputSizes {
 public:
  void Set(PyObject* sizes) { sizes_.emplace(sizes); }
  void Clear() { sizes_.reset(); }

  // Exception "incorrect number of inputsizes, expected ..."
  void CheckCount(int paramCount) const;

  struct TInputSize {
    TPythonType Type = TPythonType::ptUnknown;  // ptUnknown: as the value has it
    std::int64_t Size = 0;
  };
  TInputSize GetInputSize(int index) const { return sizes_ ? ReadInputSize(index) : TInputSize(); }

 private:
  TInputSize ReadInputSize(int index) const;

  std::optional<TPythonSequence> sizes_;
};

// Gives a set of values to the parameters, by position or, from a dictionary, by name. A value that
// isn't of its parameter's type goes through a converter.
void BindParams(TParamDescs& params, const TPythonSequence& values,
                const TPythonInputSizes& inputSizes, const TConverterManager& converters);
// As if each value were None.
void BindNulls(TParamDescs& params, const TPythonInputSizes& inputSizes,
               const TConverterManager& converters);

}  // namespace vornask
