// The headers of requests and responses under their names, for programs that write and read them
// themselves; TVlHttpWebRequest has members of its own. The list of pairs is the only store, so
// that a property and its header always agree. Dates are local times, day 0 when absent.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/DateTime.h"
#include "http/mime/VlHeaderList.h"
#include "http/mime/VlRanges.h"

namespace vornask {

class TVlGeneralHeaderCollection : public TVlHeaderList {
 public:
  TVlGeneralHeaderCollection() = default;
  TVlGeneralHeaderCollection(const TVlGeneralHeaderCollection&) = delete;  // Assign takes the pairs

  THeaderText Allow{*this, "Allow"};
  THeaderText CacheControl{*this, "Cache-control"};
  THeaderText Connection{*this, "Connection"};
  THeaderText ContentDisposition{*this, "Content-Disposition"};
  THeaderText ContentEncoding{*this, "Content-Encoding"};
  THeaderText ContentLanguage{*this, "Content-Language"};
  THeaderText ContentVersion{*this, "Content-Version"};
  THeaderText ETag{*this, "ETag"};
  THeaderText Expect{*this, "Expect"};
  THeaderText Pragma{*this, "Pragma"};
  THeaderText ProxyConnection{*this, "Proxy-Connection"};
  THeaderText TransferEncoding{*this, "Transfer-Encoding"};
  THeaderText Upgrade{*this, "Upgrade"};

  std::string GetContentType() const { return GetValue("Content-Type"); }
  void SetContentType(std::string_view value);  // text gets its default charset
  std::string GetCharset() const;               // as it stands there, perhaps in quotes
  void SetCharset(std::string_view value);      // empty: the default one

  std::int64_t GetContentLength() const;  // -1 when absent
  void SetContentLength(std::int64_t value);
  TVlContentRange GetContentRange() const;
  void SetContentRange(const TVlContentRange& range);
  // One part of it, beside those that stand there. What isn't given changes nothing.
  void SetContentRangeFirst(std::int64_t value) { SetRangePart(&TVlContentRange::First, value); }
  void SetContentRangeLast(std::int64_t value) { SetRangePart(&TVlContentRange::Last, value); }
  void SetContentRangeInstanceLength(std::int64_t value) {
    SetRangePart(&TVlContentRange::InstanceLength, value);
  }
  void SetContentRangeUnits(std::string_view value);

  TDateTime GetDate() const { return GetDateValue("Date"); }
  void SetDate(TDateTime value) { SetDateValue("Date", value); }
  TDateTime GetExpires() const;  // a number in it counts seconds from now
  void SetExpires(TDateTime value) { SetDateValue("Expires", value); }
  virtual TDateTime GetLastModified() const { return GetDateValue("Last-Modified"); }
  virtual void SetLastModified(TDateTime value) { SetDateValue("Last-Modified", value); }

 protected:
  TDateTime GetDateValue(std::string_view name) const;
  void SetDateValue(std::string_view name, TDateTime value);

 private:
  void SetRangePart(std::int64_t TVlContentRange::*part, std::int64_t value);
};

class TVlRequestHeaderCollection final : public TVlGeneralHeaderCollection {
 public:
  THeaderText Accept{*this, "Accept"};
  THeaderText AcceptCharset{*this, "Accept-Charset"};
  THeaderText AcceptEncoding{*this, "Accept-Encoding"};
  THeaderText AcceptLanguage{*this, "Accept-Language"};
  THeaderText Authorization{*this, "Authorization"};
  THeaderText Host{*this, "Host"};
  THeaderText From{*this, "From"};
  THeaderText Referer{*this, "Referer"};
  THeaderText UserAgent{*this, "User-Agent"};

  std::string GetMethodOverride() const;
  void SetMethodOverride(std::string value) {
    SetValue("X-HTTP-Method-Override", std::move(value));
  }
  std::string GetRange() const { return GetValue("Range"); }
  void SetRange(std::string_view value) { SetRanges(TVlRanges::Parse(value)); }
  TVlRanges GetRanges() const { return TVlRanges::Parse(GetValue("Range")); }
  void SetRanges(const TVlRanges& ranges) { SetValue("Range", ranges.GetText()); }

  // A request says since when it wants to know of changes.
  TDateTime GetLastModified() const override;
  void SetLastModified(TDateTime value) override { SetDateValue("If-Modified-Since", value); }
};

class TVlResponseHeaderCollection final : public TVlGeneralHeaderCollection {
 public:
  TVlResponseHeaderCollection() { Server = "Coppermantle/10.6.0"; }

  THeaderText AcceptPatch{*this, "Accept-Patch"};
  THeaderText AcceptRanges{*this, "Accept-Ranges"};
  THeaderText Location{*this, "Location"};
  THeaderText Server{*this, "Server"};

  // Challenges as pairs: "Basic realm" and its value in quotes.
  TVlHeaderList GetProxyAuthenticate() const { return GetChallenge("Proxy-Authenticate"); }
  void SetProxyAuthenticate(const TVlHeaderList& pairs) {
    SetChallenge("Proxy-Authenticate", pairs);
  }
  TVlHeaderList GetWWWAuthenticate() const { return GetChallenge("WWW-Authenticate"); }
  void SetWWWAuthenticate(const TVlHeaderList& pairs) { SetChallenge("WWW-Authenticate", pairs); }

 private:
  TVlHeaderList GetChallenge(std::string_view name) const;
  void SetChallenge(std::string_view name, const TVlHeaderList& pairs);
};

}  // namespace vornask
