#include "foundation/Exceptions.h"

#include "foundation/Format.h"

namespace vornask {

void AssertionFailed(std::string_view message, std::source_location where) {
  std::string_view file = where.file_name();
  file.remove_prefix(file.rfind('/') + 1);  // npos + 1 is 0
  throw EAssertionFailed(Format("%s (%s, line %d)", message, file, where.line()));
}

}  // namespace vornask
