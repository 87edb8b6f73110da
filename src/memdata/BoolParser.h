// The lexer's flavour for filters and for the names of sort columns.
#pragma once

#include <string>

#include "dataaccess/parser/QXParser.h"

namespace vornask {

enum TBoolLexemCode : int {
  blEqual = 1,
  blMore,
  blLess,
  blMoreEqual,
  blLessEqual,
  blNoEqual,
  blLeftParen,
  blRightParen = 9,
  blMinus,
  blPlus,
  blAsterisk,
  blSlash,
  blLeftBracket,
  blRightBracket,
  blAND,
  blFALSE,
  blIS,
  blLIKE,
  blNOT,
  blNULL,
  blOR,
  blTRUE,
  blIN,
  blLOWER,
  blUPPER,
  blBETWEEN,
  blYEAR,
  blMONTH,
  blDAY,
  blHOUR,
  blMINUTE,
  blSECOND,
  blGETDATE,
  blDATE,
  blTIME,
  blTRIM,
  blTRIMLEFT,
  blTRIMRIGHT,
};

class TBoolParser : public TParser {
 public:
  explicit TBoolParser(std::string_view text);

  // Behind a "[": everything up to the next "]", which comes next, or to the end.
  std::string TakeBracketedName();

 protected:
  // Two apostrophes stand for one inside a string.
  void ToChar(char c) override;
};

}  // namespace vornask
