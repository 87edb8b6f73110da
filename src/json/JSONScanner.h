// Finds the pieces of JSON text, one after the other. The operations that take something pass over
// blanks first, answer whether it came next, and leave the text alone when it didn't (of names and
// quoted texts a part may be read then). The views that some answer hold until the next operation.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "json/JSONInput.h"

namespace vornask {

class TJSONScanner {
 public:
  // What comes first may be a byte order mark, which some editors and servers put in front.
  explicit TJSONScanner(std::string_view text) : input_(text) { SkipMark(); }
  TJSONScanner(TStream& stream, std::int64_t count) : input_(stream, count) { SkipMark(); }

  std::int64_t GetPosition() const { return input_.GetPosition(); }
  // Unless `action` succeeds, the text is left alone whatever was taken.
  template <class Action>
  bool Try(Action action) {
    input_.Remember();
    const bool succeeded = action();
    succeeded ? input_.Forget() : input_.GoBack();
    return succeeded;
  }

  char Next() {  // the character that comes next; 0 at the end
    const std::string_view rest = input_.Rest();
    const bool isThere = !rest.empty() && static_cast<unsigned char>(rest[0]) > ' ';
    return isThere ? rest[0] : SkipBlanks();
  }
  char NextBehindCommas();
  char Second();                // the one behind it, be it a blank
  std::string_view PeekWord();  // letters, digits, "_" and "$"; empty if none comes next
  bool Take(char c) {
    if (Next() != c) return false;
    input_.Skip(1);
    return true;
  }
  bool TakeWord(std::string_view word);  // in any case
  bool TakeQuoted(std::string& text);    // with its escapes resolved
  bool TakeText(std::string& text);      // quoted or a word
  bool TakeName(std::string_view name);  // quoted, in any case, with its colon
  std::string_view PeekNumber();         // up to a blank, a comma or a closing bracket
  std::string_view TakeNumber();         // likewise
  std::string_view TakePeeked(std::size_t count) {
    const std::string_view taken = input_.Rest().substr(0, count);
    input_.Skip(count);
    return taken;
  }

 private:
  void SkipMark();
  char SkipBlanks();
  template <class Belongs>
  std::string_view PeekRun(Belongs belongs);

  TJSONInput input_;
};

}  // namespace vornask
