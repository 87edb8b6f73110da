#include "foundation/VlLogger.h"

#include <fstream>

#include "foundation/Exceptions.h"
#include "foundation/QXTimeStamp.h"
#include "foundation/TimeZone.h"

namespace vornask {

void WriteLogFile(std::string_view text) {
  static std::mutex lock;
  const std::lock_guard guard(lock);
  std::ofstream file(LogFileName, std::ios::app | std::ios::binary);
  file << SQLTimeStampToStr("", DateTimeToSQLTimeStamp(Now())) << '\t' << text << "\r\n";
  file.close();
  if (!file) throw EStreamError(Format("Cannot write file \"%s\"", LogFileName));
}

}  // namespace vornask
