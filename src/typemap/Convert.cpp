/*
 * Turns a conversion status into its message template by using the status as an index.
 */
#include "typemap/Convert.h"

#include <array>

namespace vornask {

std::string_view ConvertStatusMessage(TConvertStatus status) {
  // The texts must stand in the order of TConvertStatus, one for each enumerator:
  // csValueOutOfRange is 10 and finds the text at index 10. A new status needs its text at the
  // same position.
  static constexpr std::array<std::string_view, 18> kMessages = {
      "",
      "Binary value is too long: %s",
      "String value is too long: %s",
      "Date or time value was truncated: %s",
      "Fractional part was truncated: %s",
      "Invalid binary value: %s",
      "Invalid blob value: %s",
      "Value can't be converted: %s",
      "%s has invalid scale",
      "Value is too long: %s",
      "Value is out of range: %s",
      "%s is an invalid boolean value",
      "%s is an invalid GUID value",
      "%s is an invalid Interval value",
      "%s is an invalid date or time value",
      "%s is an invalid SQLTimeStamp value",
      "%s is an invalid integer value",
      "%s is an invalid numeric value",
  };
  return kMessages[static_cast<std::size_t>(status)];
}

}  // namespace vornask
