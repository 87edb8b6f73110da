// Wildcard masks: "*" is any text, "?" any character, "[a-c]" one of a set and "[!a-c]" none of it.
// Letters A to Z match in either case.
#pragma once

#include <bitset>
#include <string_view>
#include <vector>

namespace vornask {

// A compiled mask never changes: several threads may match with it at once.
class TVlMask {
 public:
  // Throws Exception for a set that is empty or not closed, and for more than 30 stars.
  explicit TVlMask(std::string_view mask);

  // Whether the mask covers the whole text.
  bool Matches(std::string_view text) const;

 private:
  struct TElement {
    std::bitset<256> Characters;  // those that match, letters in upper case
    bool AfterStar;               // any text may lie before it
  };

  std::vector<TElement> elements_;
  bool openEnd_ = false;  // the mask ends with a star
};

bool MatchesMask(std::string_view text, std::string_view mask);

}  // namespace vornask
