#include "memdata/BoolParser.h"

namespace vornask {
namespace {

constexpr TLexem kSymbols[] = {{"(", blLeftParen},   {")", blRightParen},  {"*", blAsterisk},
                               {"+", blPlus},        {"-", blMinus},       {"/", blSlash},
                               {"<", blLess},        {"<=", blLessEqual},  {"<>", blNoEqual},
                               {"=", blEqual},       {">", blMore},        {">=", blMoreEqual},
                               {"[", blLeftBracket}, {"]", blRightBracket}};

constexpr TLexem kWords[] = {{"AND", blAND},
                             {"BETWEEN", blBETWEEN},
                             {"DATE", blDATE},
                             {"DAY", blDAY},
                             {"FALSE", blFALSE},
                             {"GETDATE", blGETDATE},
                             {"HOUR", blHOUR},
                             {"IN", blIN},
                             {"IS", blIS},
                             {"LIKE", blLIKE},
                             {"LOWER", blLOWER},
                             {"MINUTE", blMINUTE},
                             {"MONTH", blMONTH},
                             {"NOT", blNOT},
                             {"NULL", blNULL},
                             {"OR", blOR},
                             {"SECOND", blSECOND},
                             {"TIME", blTIME},
                             {"TRIM", blTRIM},
                             {"TRIMLEFT", blTRIMLEFT},
                             {"TRIMRIGHT", blTRIMRIGHT},
                             {"TRUE", blTRUE},
                             {"UPPER", blUPPER},
                             {"YEAR", blYEAR}};

constinit const TLexemList kBoolSymbols(kSymbols);
constinit const TLexemList kBoolWords(kWords);

}  // namespace

TBoolParser::TBoolParser(std::string_view text) : TParser(text) {
  SymbolTable = &kBoolSymbols;
  KeywordTable = &kBoolWords;
}

std::string TBoolParser::TakeBracketedName() {
  std::string name;
  for (; !AtEnd() && CharAt() != ']'; Advance()) name += CharAt();
  return name;
}

void TBoolParser::ToChar(char c) {
  while (!AtEnd() && (CharAt() != c || (c == '\'' && CharAt(1) == c)))
    Advance(CharAt() == c ? 2 : 1);
}

}  // namespace vornask
