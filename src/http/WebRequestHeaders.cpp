/*
 * Keeps callers from setting, as plain list items, those request headers that have a property or
 * method of their own.
 */
#include "http/WebRequestHeaders.h"

namespace vornask {

// Throwing is the only way to refuse an item; a normal return accepts it. The built-in rule goes
// by the name alone and ignores the value.
void TVlWebRequestHeaderCollection::CheckItem(std::string_view name, const std::string& value) {
  static constexpr std::string_view kProtected[] = {"Accept",
                                                    "Cache-Control",
                                                    "Connection",
                                                    "Content-Length",
                                                    "Content-Type",
                                                    "Cookie",
                                                    "Date",
                                                    "Expect",
                                                    "From",
                                                    "Host",
                                                    "If-Modified-Since",
                                                    "Port",
                                                    "Pragma",
                                                    "Proxy-Connection",
                                                    "Range",
                                                    "Referer",
                                                    "Transfer-Encoding",
                                                    "Upgrade",
                                                    "User-Agent"};
  // A handler replaces the list below altogether, so it may let even "Host" pass, and must itself
  // throw for what it refuses.
  if (OnCheckNewStrValue) return OnCheckNewStrValue(name, value);
  // Case doesn't matter: "host" is refused like "Host", and the message shows the name as the
  // caller wrote it.
  for (const std::string_view header : kProtected)
    if (SameTextAscii(header, name))
      throw Exception(Format(
          "The '%s' header must be modified using the appropriate property or method", name));
}

}  // namespace vornask
