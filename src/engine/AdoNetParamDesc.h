// A parameter of an engine command. The data type decides how the value crosses: each has the
// engine type that it is declared as and the operation that takes its values.
#pragma once

#include "dataaccess/ParamDesc.h"
#include "engine/bridge/IAdoNetParameter.h"

namespace vornask {

// A direction as the engine names it, and the other way round.
TAdoNetParameterDirection ParamTypeToAdoNetDirection(TParamDirection type);
TParamDirection AdoNetDirectionToParamType(TAdoNetParameterDirection direction);

class TAdoNetParamDesc : public TParamDesc {
 public:
  // Name, direction, type and value. A value of no data type fails with "Unsupported data type",
  // unless it is null.
  void BindTo(IAdoNetParameter& parameter) const;
  void WriteValue(IAdoNetParameter& parameter) const;  // only that, the rest being the same

  // The value that the statement gave an output parameter.
  void ReadEngineValue(IAdoNetParameter& parameter);
  bool IsOutput() const {
    return GetParamType() != TParamDirection::pdUnknown &&
           GetParamType() != TParamDirection::pdInput;
  }

 protected:
  // 16 bytes are a GUID, in its usual binary form.
  bool BytesAsGuid = false;

 private:
  bool BindAsGuid(IAdoNetParameter& parameter) const;
};

}  // namespace vornask
