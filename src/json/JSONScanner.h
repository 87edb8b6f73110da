// Finds the pieces of JSON text, one after the other. The operations that take something pass over
// blanks first, answer whether it came next, and leave the text alone when it didn't (of names and
// quoted texts a part may be read then).
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vornask {

class TJSONScanner {
 public:
  explicit TJSONScanner(std::string_view text) : text_(text) {  // must outlive the scanner
    // Some editors and servers put a byte order mark in front.
    if (constexpr std::string_view kMark = "\uFEFF"; text.starts_with(kMark))
      position_ = kMark.size();
  }

  std::size_t GetPosition() const { return position_; }
  void SetPosition(std::size_t position) { position_ = position; }

  char Next();  // the character that comes next; 0 at the end
  bool NextIs(std::string_view text);
  std::string_view PeekWord();  // letters, digits, "_" and "$"; empty if none comes next
  bool Take(char c);
  bool TakeWord(std::string_view word);  // in any case
  bool TakeQuoted(std::string& text);    // with its escapes resolved
  bool TakeText(std::string& text);      // quoted or a word
  bool TakeName(std::string_view name);  // quoted, in any case, with its colon
  std::string_view TakeNumber();         // up to a blank, a comma or a closing bracket

 private:
  std::string_view text_;
  std::size_t position_ = 0;
};

}  // namespace vornask
