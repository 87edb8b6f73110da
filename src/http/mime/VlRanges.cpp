/*
 * Reads the values of range headers into positions and writes them back. Parsing throws nothing of
 * its own: what is no number becomes -1, and each GetText decides how such a gap is shown.
 */
#include "http/mime/VlRanges.h"

#include <algorithm>

#include "foundation/Numbers.h"
#include "foundation/Text.h"
#include "foundation/VlUtils.h"

namespace vornask {
namespace {

// Negative numbers end as -1 as well, so that a test for < 0 finds every absent position.
std::int64_t ReadPosition(std::string_view text) {
  return std::max<std::int64_t>(TextToInt64Or(Trim(text), -1), -1);
}

std::string ShowPosition(std::int64_t position) {
  return position < 0 ? std::string() : std::to_string(position);
}

}  // namespace

std::string TVlRangeItem::GetText() const {
  if (FirstPos < 0 && LastPos < 0) return {};
  return ShowPosition(FirstPos) + '-' + ShowPosition(LastPos);
}

TVlRangeItem TVlRangeItem::Parse(std::string_view text) {
  text = Trim(text);
  const std::string_view first = TakePart(text, '-');
  return {ReadPosition(first), ReadPosition(TakePart(text, ' '))};
}

std::string TVlRanges::GetText() const {
  std::string text;
  for (const TVlRangeItem& item : Items) {
    const std::string range = item.GetText();
    // Tests the text and not the index: with an empty item before 0-99 the units still come first,
    // "bytes=0-99".
    if (!range.empty()) text += (text.empty() ? Units + '=' : ",") + range;
  }
  return text;
}

TVlRanges TVlRanges::Parse(std::string_view text) {
  TVlRanges ranges;
  // For "0-99" and "=0-99" Units stays "bytes".
  if (text.find('=') != std::string_view::npos)
    if (const std::string_view units = Trim(TakePart(text, '=')); !units.empty())
      ranges.Units = units;
  for (const std::string& part : SplitString(text, ',', true))
    ranges.Items.push_back(TVlRangeItem::Parse(part));
  return ranges;
}

std::string TVlContentRange::GetText() const {
  if (Last < 0 && InstanceLength < 0) return {};
  const std::string range =
      Last < 0 ? "*"
               : std::to_string(std::max<std::int64_t>(First, 0)) + '-' + std::to_string(Last);
  return (Units.empty() ? "bytes" : Units) + ' ' + range + '/' +
         (InstanceLength < 0 ? "*" : std::to_string(InstanceLength));
}

TVlContentRange TVlContentRange::Parse(std::string_view text) {
  TVlContentRange range;
  range.Units = TakePart(text, ' ');
  // A "*" for the positions or the length is no number and reads as -1.
  std::string_view positions = TakePart(text, '/');
  range.First = ReadPosition(TakePart(positions, '-'));
  range.Last = ReadPosition(positions);
  range.InstanceLength = ReadPosition(TakePart(text, ' '));
  return range;
}

}  // namespace vornask
