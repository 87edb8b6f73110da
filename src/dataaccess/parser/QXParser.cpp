/*
 * Cuts text into lexemes, one per GetNext call. GetNext trims stream text already passed, notes
 * where the scan starts and lets Scan try blanks, comments, words, numbers, quoted text and
 * symbols in that order. The scanners move position_ forward and finish with Take, which leaves
 * the lexeme as a view into text_. AtEnd, CharAt and LookingAt fetch further blocks on demand, so
 * the scanners needn't know whether a stream is behind the text.
 */
#include "dataaccess/parser/QXParser.h"

#include <algorithm>

#include "foundation/Exceptions.h"
#include "foundation/Stream.h"
#include "foundation/Text.h"

namespace vornask {

namespace {

constexpr std::size_t kBlockSize = 65536;

constexpr TLexem kSymbols[] = {{"!", 1},  {"\"", 2}, {"#", 3},  {"$", 4},  {"%", 5},  {"&", 6},
                               {"'", 7},  {"(", 8},  {")", 9},  {"*", 10}, {"+", 11}, {",", 12},
                               {"-", 13}, {".", 14}, {"/", 15}, {":", 16}, {";", 17}, {"<", 18},
                               {"=", 19}, {">", 20}, {"?", 21}, {"@", 22}, {"[", 23}, {"\\", 24},
                               {"]", 25}, {"^", 26}, {"_", 27}, {"`", 28}};

constexpr TLexem kWords[] = {{"AND", 29}, {"NOT", 30}, {"OR", 31}};

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

bool IsBetween(char c, char first, char last) { return c >= first && c <= last; }

[[noreturn]] void ThrowUnknownSymbol(char c) {
  constexpr std::string_view kHex = "0123456789ABCDEF";
  const auto code = static_cast<unsigned char>(c);
  throw Exception(std::string("Parser: The unknown symbol $") + kHex[code >> 4] + kHex[code & 15] +
                  "  '" + c + "'");
}

}  // namespace

constinit const TLexemList SymbolLexems(kSymbols);
constinit const TLexemList WordLexems(kWords);

// The search finds the first entry not below the text, so a hit still needs the equality test.
// Case matters, which is why ScanWord upper-cases first.
const TLexem* TLexemList::Find(std::string_view text) const {
  const auto found = std::ranges::lower_bound(lexems_, text, {}, &TLexem::Text);
  return found != lexems_.end() && found->Text == text ? &*found : nullptr;
}

TParser::TParser(TStream& stream, std::int64_t size) : stream_(&stream), unread_(size) {}

int TParser::GetNext() {
  // This can move text_, so the view from the last GetText() is invalid from here on.
  DropPassedText();
  beforePrevPos_ = PrevPos();
  scanStart_ = position_;
  return Scan();
}

int TParser::SkipTo(int code, bool nested) {
  int depth = 0;
  for (int next = GetNext(); next != lxEnd; next = GetNext()) {
    if (next == code && depth == 0) return code;
    if (nested && next == lxLeftParen) ++depth;
    if (nested && next == lxRightParen) --depth;
  }
  return lxEnd;
}

// Parentheses are handled before the codes are compared, so listing them in codes has no effect.
// For "(a, b), c" and lxComma the first comma is at depth 1 and passed; the second is returned.
int TParser::SkipToAny(std::initializer_list<int> codes, bool stopAtUnmatchedClose) {
  int depth = 0;
  for (int next = GetNext(); next != lxEnd; next = GetNext()) {
    if (next == lxLeftParen) {
      ++depth;
    } else if (next == lxRightParen) {
      if (--depth < 0 && stopAtUnmatchedClose) return next;
    } else if (depth == 0 && std::ranges::find(codes, next) != codes.end()) {
      return next;
    }
  }
  return lxEnd;
}

bool TParser::IsSymbol(char c) const {
  return IsBetween(c, '!', '/') || IsBetween(c, ':', '@') || IsBetween(c, '[', '^') || c == '`' ||
         IsBetween(c, '{', '\x7F');
}

bool TParser::IsAlpha(char c) const {
  return IsBetween(c, 'a', 'z') || IsBetween(c, 'A', 'Z') || c == '_' ||
         static_cast<unsigned char>(c) >= 0x80;
}

void TParser::ToChar(char c) {
  while (!AtEnd() && CharAt() != c) Advance();
}

char TParser::CharAt(std::ptrdiff_t offset) {
  if (offset < 0 && static_cast<std::size_t>(-offset) > position_) return '\0';
  const std::size_t index = position_ + static_cast<std::size_t>(offset);
  return index < text_.size() || Has(static_cast<std::size_t>(offset)) ? text_[index] : '\0';
}

bool TParser::LookingAt(std::string_view text) {
  // An empty text never matches, which is how an empty BlockCommentBegin turns block comments off.
  return !text.empty() && Has(text.size() - 1) &&
         std::string_view(text_).substr(position_, text.size()) == text;
}

// Makes the byte at the offset from the position available; false when the stream ends before it.
bool TParser::ReadUpTo(std::size_t offset) {
  // A read may bring less than was asked for, so this repeats until the offset is covered. A read
  // of 0 bytes sets unread_ to 0 and ends it for good.
  while (stream_ != nullptr && unread_ != 0 && position_ + offset >= text_.size()) {
    const std::size_t read = text_.size();
    const std::size_t wanted =
        unread_ < 0 ? kBlockSize
                    : static_cast<std::size_t>(std::min<std::int64_t>(unread_, kBlockSize));
    text_.resize(read + wanted);
    const std::size_t count =
        stream_->Read({reinterpret_cast<std::uint8_t*>(text_.data()) + read, wanted});
    text_.resize(read + count);
    if (count == 0) {
      unread_ = 0;
    } else if (unread_ > 0) {
      unread_ -= static_cast<std::int64_t>(count);
    }
  }
  return position_ + offset < text_.size();
}

// Keeps the memory for a stream at the longest lexeme and some blocks.
void TParser::DropPassedText() {
  if (stream_ == nullptr || scanStart_ < kBlockSize) return;
  // With scanStart_ 70000 and position_ 70010, they become 0 and 10 while dropped_ grows by 70000,
  // so absolute positions hold.
  text_.erase(0, scanStart_);
  dropped_ += static_cast<std::int64_t>(scanStart_);
  position_ -= scanStart_;
  scanStart_ = 0;
}

int TParser::Scan() {
  do {
    const std::size_t start = position_;
    if (PassBlanks() && !SkipBlanks) return Take(lxBlank, start);
    if (AtEnd()) return Take(lxEnd, position_);
    const std::size_t comment = position_;
    // Blanks and comments can alternate, hence the loop. Comments are tried before symbols, or
    // their opening would come out as symbols.
    if (!PassComment()) break;
    if (!SkipComments) return Take(lxComment, comment);
  } while (true);

  const char c = CharAt();
  if (IsAlpha(c)) return ScanWord();
  if (IsNumber(c)) return ScanNumber();
  // Nothing has moved past the character yet, so a further GetNext meets it again. Quotes must
  // also pass IsSymbol, or they would be rejected here.
  if (!IsSymbol(c)) ThrowUnknownSymbol(c);
  if (IsStringQuote(c)) return ScanQuoted(lxString, KeepQuotes);
  if (IsIdentQuote(c)) return ScanQuoted(lxIdent, true);
  return ScanSymbol();
}

bool TParser::PassBlanks() {
  const std::size_t start = position_;
  while (!AtEnd() && IsBlank(CharAt())) Advance();
  return position_ > start;
}

bool TParser::PassComment() {
  if (!NoLineComments && IsInlineComment()) {
    while (!AtEnd() && CharAt() != '\r' && CharAt() != '\n') Advance();
    return true;
  }
  if (!LookingAt(BlockCommentBegin)) return false;
  Advance(BlockCommentBegin.size());
  while (!AtEnd() && !LookingAt(BlockCommentEnd)) Advance();
  if (!AtEnd()) Advance(BlockCommentEnd.size());
  return true;
}

int TParser::ScanWord() {
  const std::size_t start = position_;
  while (!AtEnd() && (IsAlpha(CharAt()) || IsNumber(CharAt()) || CharAt() == '$')) Advance();
  Take(lxIdent, start);
  if (KeywordTable == nullptr || lexeme_.size() > KeywordTable->MaxLength()) return lxIdent;
  const TLexem* keyword = KeywordTable->Find(UpperAscii(lexeme_));
  if (keyword == nullptr) return lxIdent;
  // The new view points into the constant table and has the word's own length, so a caller can
  // still subtract GetText().size() from CurrPos().
  if (UpperKeywords) lexeme_ = keyword->Text;
  return keyword->Code;
}

int TParser::ScanNumber() {
  const std::size_t start = position_;
  const auto passDigits = [&] {
    while (!AtEnd() && IsNumber(CharAt())) Advance();
  };
  passDigits();
  // The separator counts only before a digit: "1.5" is one number, "1.x" gives "1", "." and "x",
  // and "1.2.3" gives "1.2", "." and "3".
  if (CharAt() == DecimalSeparator && IsNumber(CharAt(1))) {
    Advance();
    passDigits();
  }
  return Take(lxNumber, start);
}

// Without a closing quote the text runs to the end.
int TParser::ScanQuoted(int code, bool keepQuotes) {
  // Offsets, unlike pointers, stay right when ToChar reads more of the stream. For 'ab' at 0, end
  // is 3 and position_ becomes 4; without quotes the lexeme is bytes 1 and 2.
  const std::size_t start = position_;
  const char quote = CharAt();
  Advance();
  ToChar(quote);
  const std::size_t end = position_;
  if (!AtEnd()) Advance();
  return keepQuotes ? Take(code, start) : Take(code, start + 1, end);
}

int TParser::ScanSymbol() {
  const std::size_t start = position_;
  const TLexem* longest = nullptr;
  // The last hit wins, so a table with "<" and "<=>" yields "<=>" even if "<=" is missing. Without
  // a hit one character is taken as lxSymbol.
  for (std::size_t length = 1; length <= SymbolTable->MaxLength(); ++length) {
    if (!Has(length - 1) || !IsSymbol(text_[start + length - 1])) break;
    const TLexem* symbol = SymbolTable->Find(std::string_view(text_).substr(start, length));
    if (symbol != nullptr) longest = symbol;
  }
  Advance(longest != nullptr ? longest->Text.size() : 1);
  return Take(longest != nullptr ? longest->Code : lxSymbol, start);
}

int TParser::Take(int code, std::size_t start, std::size_t end) {
  lexeme_ = std::string_view(text_).substr(start, end - start);
  return code;
}

}  // namespace vornask
