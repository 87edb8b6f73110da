// The columns by which a data set orders its records, and the text that names them:
//
//   Name; [Due Date] DESC, City CIS
//
// ASC or DESC is the direction; CS, CIS or BIN says how texts compare.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "memdata/Compare.h"
#include "memdata/FieldDesc.h"

namespace vornask {

enum TSortType : std::uint8_t {
  stCaseSensitive,  // in the order of the user's language
  stCaseInsensitive,
  stBinary  // by the characters' codes
};

struct TSortColumn {
  const TFieldDesc* FieldDesc = nullptr;
  bool DescendingOrder = false;
  TSortType SortType = stCaseSensitive;
  TCompareOptions Options = 0;  // as the data set derives them from the type
};

// `defaults` holds for what the text doesn't say. An unknown field or option is an Exception.
std::vector<TSortColumn> ReadSortColumns(std::string_view text, const TFieldDescs& fields,
                                         const TSortColumn& defaults);

}  // namespace vornask
