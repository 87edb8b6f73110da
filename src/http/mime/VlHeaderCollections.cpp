#include "http/mime/VlHeaderCollections.h"

#include <algorithm>

#include "foundation/Numbers.h"
#include "foundation/RfcDate.h"
#include "foundation/TimeZone.h"
#include "http/mime/HeaderParams.h"

namespace vornask {
namespace {

constexpr auto kQuoting = TVlHeaderQuotingType::qtHTTP;

// RFC 2616, section 3.7.1, and RFC 3023 for XML.
std::string GetDefaultCharset(std::string_view mediaType) {
  const std::string subtype =
      LowerAscii(mediaType.substr(std::min(mediaType.find('/') + 1, mediaType.size())));
  const bool isXml =
      subtype == "xml" || subtype == "xml-external-parsed-entity" || subtype.ends_with("+xml");
  return isXml ? "us-ascii" : "ISO-8859-1";
}

}  // namespace

TDateTime TVlGeneralHeaderCollection::GetDateValue(std::string_view name) const {
  return Rfc1123StrToLocalDateTime(GetValue(name));
}

void TVlGeneralHeaderCollection::SetDateValue(std::string_view name, TDateTime value) {
  SetValue(name, value.Days > 0 ? DateTimeToRfc1123Str(LocalToUtcDateTime(value)) : std::string());
}

TDateTime TVlGeneralHeaderCollection::GetExpires() const {
  constexpr double kSecondsPerDay = 86400;
  const std::string value = GetValue("Expires");
  std::int64_t seconds = 0;
  if (!TryTextToInt64(value, seconds)) return GetDateValue("Expires");
  if (seconds < 0) return {};
  return UtcToLocalDateTime({UtcNow().Days + static_cast<double>(seconds) / kSecondsPerDay});
}

void TVlGeneralHeaderCollection::SetContentType(std::string_view value) {
  SetValue("Content-Type", std::string(value));
  if (!value.empty() && GetCharset().empty()) SetCharset({});
}

std::string TVlGeneralHeaderCollection::GetCharset() const {
  return GetHeaderParam(GetContentType(), "charset", kQuoting);
}

void TVlGeneralHeaderCollection::SetCharset(std::string_view value) {
  std::string contentType = GetContentType(), oldValue;
  if (contentType.empty() && value.empty()) return;
  if (contentType.empty()) contentType = "text/plain";
  const std::string mediaType = HeaderMainValue(contentType);
  const std::string charset = value.empty() && MediaTypeMatches(mediaType, "text")
                                  ? GetDefaultCharset(mediaType)
                                  : std::string(value);
  SetValue("Content-Type", SetHeaderParam(contentType, "charset", charset, oldValue, kQuoting));
}

std::int64_t TVlGeneralHeaderCollection::GetContentLength() const {
  return TextToInt64Or(GetValue("Content-Length"), -1);
}

void TVlGeneralHeaderCollection::SetContentLength(std::int64_t value) {
  SetValue("Content-Length", value < 0 ? std::string() : std::to_string(value));
}

TVlContentRange TVlGeneralHeaderCollection::GetContentRange() const {
  return TVlContentRange::Parse(GetValue("Content-Range"));
}

void TVlGeneralHeaderCollection::SetContentRange(const TVlContentRange& range) {
  SetValue("Content-Range", range.GetText());
}

void TVlGeneralHeaderCollection::SetRangePart(std::int64_t TVlContentRange::*part,
                                              std::int64_t value) {
  TVlContentRange range = GetContentRange();
  if (value >= 0) range.*part = value;
  SetContentRange(range);
}

void TVlGeneralHeaderCollection::SetContentRangeUnits(std::string_view value) {
  TVlContentRange range = GetContentRange();
  if (!value.empty()) range.Units = value;
  SetContentRange(range);
}

std::string TVlRequestHeaderCollection::GetMethodOverride() const {
  for (const std::string_view name :
       {"X-HTTP-Method-Override", "X-HTTP-Method", "X-METHOD-OVERRIDE"})
    if (std::string value = GetValue(name); !value.empty()) return value;
  return {};
}

TDateTime TVlRequestHeaderCollection::GetLastModified() const {
  const bool isAsked = !GetValue("If-Modified-Since").empty();
  return isAsked ? GetDateValue("If-Modified-Since")
                 : TVlGeneralHeaderCollection::GetLastModified();
}

TVlHeaderList TVlResponseHeaderCollection::GetChallenge(std::string_view name) const {
  std::string lines = GetValue(name);
  bool isQuoted = false;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    if (lines[i] == '"') isQuoted = !isQuoted;
    if (lines[i] == '\\' && isQuoted)
      ++i;  // the next character is an ordinary one
    else if (lines[i] == ',' && !isQuoted)
      lines[i] = '\n';
  }
  TVlHeaderList pairs;
  pairs.SetNameValueText(lines);
  return pairs;
}

void TVlResponseHeaderCollection::SetChallenge(std::string_view name, const TVlHeaderList& pairs) {
  std::string text;
  for (const auto& [pairName, value] : pairs) {
    if (!text.empty()) text += ", ";
    text += value.empty() ? pairName : pairName + '=' + value;
  }
  SetValue(name, text);
}

}  // namespace vornask
