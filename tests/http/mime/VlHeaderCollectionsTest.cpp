/*
 * Checks how header parameters are edited and how the header collections turn typed properties
 * into header lines and back. The tests set a property and read the raw value, or the other way
 * round, for content types, ranges, dates and challenges. An empty value, -1 or an empty date
 * stands for a header that is absent.
 */
#include <gtest/gtest.h>

#include "../../foundation/LocalZone.h"
#include "foundation/OperationExceptions.h"
#include "foundation/TimeZone.h"
#include "http/mime/HeaderParams.h"
#include "http/mime/VlHeaderCollections.h"

namespace vornask {
namespace {

using enum TVlHeaderQuotingType;

TEST(HeaderParams, AreReplacedAddedAndRemoved) {
  const struct {
    // An empty Value removes the parameter. OldValue is the text as it stood, with its quotes, and
    // is empty if there was none or its quote was never closed.
    std::string Header, Value, Result, OldValue;
    // With qtHTTP, values with blanks or quotes are quoted and escaped, so a value cannot bring in
    // a parameter of its own, and parts without "=" are dropped. With qtPlain, "a/b" stays bare
    // and "a=b;c" comes through unchanged.
    TVlHeaderQuotingType Quoting = qtHTTP;
  } cases[] = {
      {"text/html; charset=\"utf-8\"; q=1", "", "text/html; q=1", "\"utf-8\""},
      {"text/plain", "ISO-8859-1", "text/plain; charset=ISO-8859-1", ""},
      {"text/plain;Charset=a ;b=\"x;\\\"y\"", "a b", "text/plain; Charset=\"a b\"; b=\"x;\\\"y\"",
       "a"},
      {"text/plain; broken; charset=\"open; b=2", "", "text/plain; b=2", ""},
      {"text/plain;; format; charset=a", "b", "text/plain; charset=b", "a"},
      {"text/plain; charset=a (Plain text); b=2 c=3", "", "text/plain; b=2; c=3", "a"},
      {"multipart/related; type=text/xml; boundary=----=_Part_1", "",
       "multipart/related; type=text/xml; boundary=----=_Part_1", ""},
      {"text/plain", "\"a\"; b=\"2\"", "text/plain; charset=\"\\\"a\\\"; b=\\\"2\\\"\"", ""},
      {"", "utf-8", "", ""},
      {"text/plain", "a/b", "text/plain; charset=a/b", "", qtPlain},
      {"text/plain; a=b;c; charset=d; e=f", "", "text/plain; a=b;c; e=f", "d", qtPlain},
  };
  for (const auto& [header, value, result, oldValue, quoting] : cases) {
    std::string old;
    // A parameter that is replaced keeps its place and the spelling of its name, as "Charset"
    // does. An empty header stays empty.
    EXPECT_EQ(SetHeaderParam(header, "charset", value, old, quoting), result) << header;
    EXPECT_EQ(old, oldValue) << header;
  }
  // A pattern without a slash stands for the whole part before the slash, and case does not count.
  EXPECT_TRUE(MediaTypeMatches("TEXT/xml", "text") && MediaTypeMatches("text/xml", "Text/XML"));
  // The value needs a subtype, and a common beginning is not enough.
  EXPECT_FALSE(MediaTypeMatches("text", "text") || MediaTypeMatches("textual/x", "text"));
}

TEST(VlHeaderCollections, TextHasACharset) {
  TVlRequestHeaderCollection headers;
  headers.SetContentType("text/xml");
  // Text types get a charset when none is given: us-ascii for XML, ISO-8859-1 for plain text as
  // below. The atom type is not text and gets none.
  EXPECT_EQ(headers.GetContentType(), "text/xml; charset=us-ascii");
  headers.SetContentType("application/atom+xml");
  EXPECT_EQ(headers.GetContentType(), "application/atom+xml");
  headers.SetContentType("text/plain; charset=utf-8");
  EXPECT_EQ(headers.GetCharset(), "utf-8");
  headers.SetCharset("");
  EXPECT_EQ(headers.GetContentType(), "text/plain; charset=ISO-8859-1");
}

TEST(VlHeaderCollections, PropertiesAndHeadersAgree) {
  TVlRequestHeaderCollection headers;
  headers.Host = "a";
  headers.Accept = "b";
  EXPECT_EQ(headers.GetHeaderText(), "Host: a\r\nAccept: b\r\n");
  // An empty value takes the whole line away, as -1 does for the length below.
  headers.Host = "";
  headers.SetContentLength(5);
  EXPECT_EQ(headers.GetNameValueText(), "Accept=b\r\nContent-Length=5\r\n");
  headers.SetContentLength(-1);
  EXPECT_EQ(headers.GetContentLength(), -1);
  // Replaces all earlier headers. Each line is split at its first "=", and one without it becomes
  // a name with an empty value.
  headers.SetNameValueText("Accept=a=b\r\nno value\r\n");
  EXPECT_EQ(std::string(headers.Accept), "a=b");
  EXPECT_EQ(headers.GetLine(1), "no value: ");
  TVlResponseHeaderCollection answer;
  // Carries over the value only; it still lands under the name of the field on the left.
  answer.Server = headers.Accept;
  EXPECT_EQ(answer.GetValue("Server"), "a=b");
}

TEST(VlHeaderCollections, NoValueMakesAnotherHeader) {
  TVlRequestHeaderCollection headers;
  // A line break followed by a blank and more text continues the same header, so it is allowed.
  headers.Host = "folded\r\n line";
  EXPECT_EQ(headers.GetHeaderText(), "Host: folded\r\n line\r\n");
  for (const char* value : {"a\r\nSet-Cookie: b", "a\nb", "a\r", "a\r\n", "a\r\n \r\n\r\n"}) {
    headers.Host = value;
    // The assignment itself goes through; the refusal comes when the text is put together, before
    // anything could be sent.
    EXPECT_THROW(headers.GetHeaderText(), ArgumentException) << value;
  }
}

TEST(VlHeaderCollections, RangesAreReadAndWritten) {
  TVlRequestHeaderCollection headers;
  headers.SetRanges(TVlRanges::Parse("bytes=0-99, 200-, -500"));
  EXPECT_EQ(headers.GetValue("Range"), "bytes=0-99,200-,-500");
  // -1 marks a missing bound. In {-1, 500} the second number is therefore a count, the last 500
  // bytes, and not a position.
  EXPECT_EQ(headers.GetRanges().Items, (std::vector<TVlRangeItem>{{0, 99}, {200, -1}, {-1, 500}}));
  headers.SetRange(" bytes = 0-99, 200-");
  EXPECT_EQ(headers.GetRange(), "bytes=0-99,200-");
  EXPECT_EQ(TVlContentRange::Parse("bytes 0-499/1234").InstanceLength, 1234);
  EXPECT_EQ(TVlContentRange::Parse("bytes */1234").GetText(), "bytes */1234");
  // Missing units become "bytes" and an unknown length becomes "*".
  EXPECT_EQ((TVlContentRange{"", 0, 499, -1}.GetText()), "bytes 0-499/*");
  // With neither a last position nor a length there is nothing to say, and the header is left out.
  EXPECT_EQ((TVlContentRange{"", 0, -1, -1}.GetText()), "");
  headers.SetContentRangeFirst(100);
  EXPECT_EQ(headers.GetValue("Content-Range"), "");
  headers.SetContentRangeInstanceLength(1234);
  EXPECT_EQ(headers.GetValue("Content-Range"), "bytes */1234");
  // The last position is set before the first, so half a range has to be kept until the other half
  // arrives.
  headers.SetContentRangeLast(499);
  headers.SetContentRangeFirst(100);
  headers.SetContentRangeUnits("lines");
  EXPECT_EQ(headers.GetValue("Content-Range"), "lines 100-499/1234");
}

TEST(VlHeaderCollections, DatesAreLocalHereAndUniversalThere) {
  TVlRequestHeaderCollection headers;
  const TLocalZone zone(kCentralEurope);
  // The same noon in GMT is 13 o'clock local time in winter and 14 in summer, so a fixed offset
  // would fail one of the two.
  for (const auto& [month, hour, text] : {std::tuple(1, 13, "Mon, 15 Jan 2024 12:00:00 GMT"),
                                          std::tuple(7, 14, "Mon, 15 Jul 2024 12:00:00 GMT")}) {
    const TDateTime local = EncodeDateTime({2024, month, 15}, {hour, 0, 0, 0});
    headers.SetLastModified(local);
    // In a request, the date of last change is sent as a condition.
    EXPECT_EQ(headers.GetValue("If-Modified-Since"), text);
    // A millionth of a day is less than a tenth of a second.
    EXPECT_NEAR(headers.GetLastModified().Days, local.Days, 1e-6);
  }
  const std::string never = "Fri, 31 Dec 9999 23:59:59 GMT";  // the local clock is a year further
  headers.SetValue("Expires", never);
  headers.SetExpires(headers.GetExpires());
  EXPECT_EQ(headers.GetValue("Expires"), never);
  headers.SetDate({});
  EXPECT_EQ(headers.IndexOf("Date"), -1);
  headers.SetValue("Expires", "3600");
  // A bare number counts as seconds from now, so 3600 is one hour or 1/24 of a day. The tolerance
  // of about 86 seconds covers the time between the two clock readings.
  EXPECT_NEAR(headers.GetExpires().Days, Now().Days + 1.0 / 24, 1e-3);
}

TEST(VlHeaderCollections, ChallengesStayOnOneLine) {
  TVlResponseHeaderCollection headers;
  TVlHeaderList pairs;
  // The scheme is part of the first name. The value holds an escaped quote and a comma, where
  // reading back must not split it.
  pairs.Add("Basic realm", "\"a\\\", b\"");
  pairs.Add("charset", "\"UTF-8\"");
  headers.SetWWWAuthenticate(pairs);
  EXPECT_EQ(headers.GetValue("WWW-Authenticate"), "Basic realm=\"a\\\", b\", charset=\"UTF-8\"");
  EXPECT_EQ(headers.GetWWWAuthenticate().GetNameValueText(), pairs.GetNameValueText());
}

}  // namespace
}  // namespace vornask
