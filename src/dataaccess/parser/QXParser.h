// The lexer of the system. It cuts a text into blanks, comments, identifiers, numbers, quoted
// strings and symbols. Tables say which symbols and words have codes of their own; a flavour
// (TSQLParser below, the filters', the connection strings' and the JSON lexer) derives from TParser
// and changes the tables, the settings and what counts as a quote or a letter.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

namespace vornask {

class TStream;

// What a lexeme is: one of the kinds, which aren't positive, or the code that a table gives it.
enum TLexemCode : int {
  lxEnd = 0,
  lxSymbol = -102,  // a symbol without a code
  lxIdent = -103,
  lxNumber = -105,
  lxString = -106,
  lxBlank = -107,
  lxComment = -108,

  lxAmpersand = 6,
  lxLeftParen = 8,
  lxRightParen = 9,
  lxAsterisk = 10,
  lxPlus = 11,
  lxComma = 12,
  lxMinusSign = 13,
  lxPoint = 14,
  lxSlash = 15,
  lxColon = 16,
  lxSemicolon = 17,
  lxEqualSign = 19,
  lxQuestionMark = 21,
  lxAtSign = 22,
  lxLeftBracket = 23,
  lxRightBracket = 25,
};

struct TLexem {
  std::string_view Text;  // words in upper case
  int Code;
};

// A table of symbols or of words. Tables are constants, sorted by text, which is checked when they
// are compiled.
class TLexemList {
 public:
  template <std::size_t N>
  consteval explicit TLexemList(const TLexem (&lexems)[N]) : lexems_(lexems) {
    for (std::size_t i = 0; i < N; ++i) {
      if (i > 0 && lexems[i].Text <= lexems[i - 1].Text) throw "the lexemes aren't sorted";
      if (lexems[i].Text.size() > maxLength_) maxLength_ = lexems[i].Text.size();
    }
  }

  const TLexem* Find(std::string_view text) const;  // null when it isn't there
  std::size_t MaxLength() const { return maxLength_; }

 private:
  std::span<const TLexem> lexems_;
  std::size_t maxLength_ = 0;
};

extern const TLexemList SymbolLexems;  // ! " # $ % & ' ( ) * + , - . / : ; < = > ? @ [ \ ] ^ _ `
extern const TLexemList WordLexems;    // AND, NOT, OR

// One caller reads one text from its start to its end. Positions count bytes from 0.
class TParser {
 public:
  explicit TParser(std::string_view text) : text_(text) {}
  // Reads `size` bytes of UTF-8 text from the stream's position, or up to its end, block by block.
  // The stream must outlive the lexer.
  explicit TParser(TStream& stream, std::int64_t size = -1);
  virtual ~TParser() = default;
  TParser(const TParser&) = delete;
  TParser& operator=(const TParser&) = delete;

  bool SkipBlanks = true;
  bool SkipComments = false;
  bool NoLineComments = false;
  bool UpperKeywords = true;  // a word of the table is given in upper case
  bool KeepQuotes = false;    // the text of a string includes its quotes
  char DecimalSeparator = '.';
  std::string_view BlockCommentBegin = "/*";  // empty: there are no block comments
  std::string_view BlockCommentEnd = "*/";
  const TLexemList* SymbolTable = &SymbolLexems;
  const TLexemList* KeywordTable = &WordLexems;  // null: there are no keywords

  // The code of the next lexeme; lxEnd again and again at the end. A control character outside a
  // string is an Exception and stays the next character.
  int GetNext();
  // The text of that lexeme, until the next one is read.
  std::string_view GetText() const { return lexeme_; }
  // Goes back before the last lexeme, once.
  void Back() { position_ = scanStart_; }

  // Reads on to the code and answers it, or lxEnd. Nested: not inside parentheses.
  int SkipTo(int code, bool nested);
  // Reads on to one of the codes outside parentheses. On request it stops also at a ")" that was
  // opened before.
  int SkipToAny(std::initializer_list<int> codes, bool stopAtUnmatchedClose = false);

  std::int64_t CurrPos() const { return Absolute(position_); }   // after the last lexeme
  std::int64_t PrevPos() const { return Absolute(scanStart_); }  // after the one before it
  std::int64_t BeforePrevPos() const { return beforePrevPos_; }  // one lexeme further back

 protected:
  virtual bool IsSymbol(char c) const;
  virtual bool IsAlpha(char c) const;  // also every byte of a character beyond ASCII
  virtual bool IsNumber(char c) const { return c >= '0' && c <= '9'; }
  virtual bool IsStringQuote(char c) const { return c == '"' || c == '\''; }
  virtual bool IsIdentQuote(char) const { return false; }
  virtual bool IsInlineComment() { return LookingAt("//"); }
  // Moves to the next occurrence of a closing quote, or to the end. A flavour that has a way to
  // write the quote inside its strings passes over that.
  virtual void ToChar(char c);

  // The text around the position, for the operations above.
  bool AtEnd() { return !Has(0); }
  char CharAt(std::ptrdiff_t offset = 0);  // NUL outside the text
  bool LookingAt(std::string_view text);
  void Advance(std::size_t count = 1) { position_ += count; }

 private:
  std::int64_t Absolute(std::size_t position) const {
    return dropped_ + static_cast<std::int64_t>(position);
  }
  bool Has(std::size_t offset) { return position_ + offset < text_.size() || ReadUpTo(offset); }
  bool ReadUpTo(std::size_t offset);
  void DropPassedText();

  int Scan();
  bool PassBlanks();
  bool PassComment();
  int ScanWord();
  int ScanNumber();
  int ScanQuoted(int code, bool keepQuotes);
  int ScanSymbol();
  int Take(int code, std::size_t start) { return Take(code, start, position_); }
  int Take(int code, std::size_t start, std::size_t end);

  std::string text_;  // of a stream: what was read and not yet passed
  std::size_t position_ = 0;
  std::size_t scanStart_ = 0;  // before the blanks and comments that the last scan skipped
  std::int64_t beforePrevPos_ = 0;
  std::string_view lexeme_;

  TStream* stream_ = nullptr;
  std::int64_t unread_ = 0;   // bytes still to come from the stream; -1: up to its end
  std::int64_t dropped_ = 0;  // bytes of the stream before text_
};

}  // namespace vornask
