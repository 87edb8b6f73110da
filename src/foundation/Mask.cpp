#include "foundation/Mask.h"

#include <cstdint>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace vornask {
namespace {

constexpr int kMaxStars = 30;

std::uint8_t Upper(char c) { return static_cast<std::uint8_t>(UpperAscii(c)); }

// Reads a mask from left to right; errors name the position where it stands.
class TMaskReader {
 public:
  explicit TMaskReader(std::string_view mask) : mask_(mask) {}

  bool AtEnd() const { return at_ == mask_.size(); }
  char Take() {
    if (AtEnd()) Fail();
    return mask_[at_++];
  }

  // The set behind a "[", with its "]".
  std::bitset<256> TakeSet() {
    std::bitset<256> set;
    const bool negated = !AtEnd() && mask_[at_] == '!';
    if (negated) ++at_;
    int rangeStart = -1;
    for (char c = Take(); c != ']'; c = Take()) {
      if (c != '-') {
        rangeStart = Upper(c);
        set.set(Upper(c));
        continue;
      }
      if (rangeStart < 0) FailAtLast();
      const int rangeEnd = Upper(Take());
      for (int i = rangeStart; i <= rangeEnd; ++i) set.set(static_cast<std::size_t>(i));
    }
    if (rangeStart < 0) FailAtLast();
    return negated ? ~set : set;
  }

  [[noreturn]] void Fail() const {
    throw Exception(Format("'%s' is an invalid mask at (%d)", mask_, at_ + 1));
  }
  [[noreturn]] void FailAtLast() {
    --at_;
    Fail();
  }

 private:
  std::string_view mask_;
  std::size_t at_ = 0;
};

}  // namespace

TVlMask::TVlMask(std::string_view mask) {
  TMaskReader reader(mask);
  int stars = 0;
  bool afterStar = false;
  const auto countStar = [&] {
    if (afterStar && ++stars > kMaxStars) reader.FailAtLast();
  };
  while (!reader.AtEnd()) {
    const char c = reader.Take();
    if (c == '*') {
      afterStar = true;
      continue;
    }
    if (c == '?' && afterStar) continue;  // "*?" is "*"
    std::bitset<256> characters;
    if (c == '?')
      characters.set();
    else if (c == '[')
      characters = reader.TakeSet();
    else
      characters.set(Upper(c));
    countStar();
    elements_.push_back({characters, afterStar});
    afterStar = false;
  }
  countStar();
  openEnd_ = afterStar;
}

bool TVlMask::Matches(std::string_view text) const {
  // Only the last star passed can need more text than it got: an earlier one would merely shift a
  // match that has been found already.
  constexpr std::size_t kNone = -1;
  std::size_t element = 0, at = 0, star = kNone, starAt = 0;
  while (true) {
    if (element < elements_.size() && elements_[element].AfterStar && star != element) {
      star = element;
      starAt = at;
    }
    if (element == elements_.size() && (at == text.size() || openEnd_)) return true;
    if (element < elements_.size() && at < text.size() &&
        elements_[element].Characters.test(Upper(text[at]))) {
      ++element;
      ++at;
      continue;
    }
    if (star == kNone || starAt == text.size()) return false;
    element = star;
    at = ++starAt;
  }
}

bool MatchesMask(std::string_view text, std::string_view mask) {
  return TVlMask(mask).Matches(text);
}

}  // namespace vornask
