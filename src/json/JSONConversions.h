// Between single values and their JSON text.
#pragma once

#include <string>
#include <string_view>

#include "json/JSONTags.h"

namespace vornask {

struct TJSONConversions {
  // Only the quotes around a text: what lies between them keeps its escapes, or its lack of them.
  static bool IsQuotedString(std::string_view text);
  static std::string QuoteString(std::string_view text);    // unless it is quoted
  static std::string UnquoteString(std::string_view text);  // if it is

  // Takes 24 hexadecimal digits, also with blanks between them, in quotes, or as {"$oid":"..."};
  // JSONException for anything else.
  static TObjectIdBytes ObjectIdFromString(std::string_view text);
  static bool ReadObjectIdDigits(std::string_view digits, TObjectIdBytes& id);  // them alone
};

}  // namespace vornask
