// Converters for the module's own two kinds of value: a time of day with its microseconds, which
// the system's plain times would cut to milliseconds. Both are held as SQL time stamps whose date
// means nothing.
#pragma once

#include "typemap/ConverterManager.h"

namespace vornask {

// Makes dkPythonTime and dkPythonTimeStamp convertible from and to text. Once for each manager.
void RegisterPythonConverters(TConverterManager& manager);

}  // namespace vornask
