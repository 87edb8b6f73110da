#include "python/PythonAdoNet.h"

namespace vornask {

std::span<const std::uint16_t> TPythonAdoNetModule::GetDbTypeCodes(TPythonDbType group) const {
  static constexpr std::uint16_t kString[] = {3001, 3017, 3023, 3024};
  static constexpr std::uint16_t kBinary[] = {3002};
  static constexpr std::uint16_t kNumber[] = {3008, 3009, 3011, 3012, 3013, 3019, 3020, 3021};
  static constexpr std::uint16_t kDateTime[] = {3006, 3007, 3018, 3026, 3027};
  static constexpr std::uint16_t kRowId[] = {3010};
  switch (group) {
    case TPythonDbType::pdString:
      return kString;
    case TPythonDbType::pdBinary:
      return kBinary;
    case TPythonDbType::pdNumber:
      return kNumber;
    case TPythonDbType::pdDateTime:
      return kDateTime;
    case TPythonDbType::pdRowId:
      return kRowId;
    case TPythonDbType::pdSpecific:
      break;
  }
  return TPythonModule::GetDbTypeCodes(group);
}

}  // namespace vornask
