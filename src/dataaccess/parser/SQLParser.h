// The lexer's SQL flavour: keywords with codes, strings in apostrophes, names in double quotes,
// comments after "--". It knows in which order the clauses of a SELECT statement come.
#pragma once

#include <string_view>

#include "dataaccess/parser/QXParser.h"

namespace vornask {

enum TSQLLexemCode : int {
  lxALL = 100,
  lxAND,
  lxAS,
  lxBEGIN,
  lxBY,
  lxCASE,
  lxCOMMIT,
  lxDELETE = 108,
  lxDESC,
  lxDISTINCT,
  lxELSE,
  lxEND,
  lxEXECUTE,
  lxFETCH,
  lxFOR,
  lxFROM,
  lxFULL,
  lxGROUP,
  lxHAVING,
  lxINNER,
  lxINSERT,
  lxINTO = 123,
  lxIS,
  lxJOIN,
  lxLEFT,
  lxLIMIT,
  lxLOCK,
  lxMINUS,
  lxNOT,
  lxOFFSET,
  lxON,
  lxOR = 134,
  lxORDER,
  lxOUTER = 137,
  lxRELEASE = 142,
  lxRETURNING,
  lxRIGHT,
  lxROLLBACK,
  lxSAVEPOINT,
  lxSELECT,
  lxSET,
  lxTHEN,
  lxTO,
  lxTRANSACTION,
  lxUNION,
  lxUPDATE,
  lxWHEN,
  lxWHERE,
  lxWITH,
  lxVALUES,
  lxCONFLICT = 161,
};

class TSQLParser : public TParser {
 public:
  explicit TSQLParser(std::string_view text);

  static bool IsKeyword(int code) { return code >= lxALL; }
  static bool IsWord(int code) { return code == lxIdent || IsKeyword(code); }
  static bool IsJoinKeyword(int code) {
    return code == lxFULL || code == lxINNER || code == lxJOIN || code == lxLEFT ||
           code == lxOUTER || code == lxRIGHT;
  }
  static bool IsSelectModifier(int code) { return code == lxALL || code == lxDISTINCT; }
  static bool IsNullKeyword(std::string_view text) { return text == "NULL"; }  // as written

  // WHERE, GROUP, HAVING, UNION, MINUS, ORDER, in this order.
  static bool IsClauseLexem(int code);
  // Below 0 when clause a comes before b, above 0 when after; -2 when one isn't a clause.
  static int CompareClauses(int a, int b);

  bool IsIdentQuote(char c) const override { return c == '"'; }  // names keep theirs

 protected:
  bool IsAlpha(char c) const override { return c == '#' || c == '$' || TParser::IsAlpha(c); }
  bool IsStringQuote(char c) const override { return c == '\''; }
  bool IsInlineComment() override { return LookingAt("--"); }
  void ToChar(char c) override;  // a doubled quote belongs to its name
};

// For statements on their way to an engine, which also takes names in brackets and in backquotes.
class TStatementParser : public TSQLParser {
 public:
  using TSQLParser::TSQLParser;

  bool IsIdentQuote(char c) const override {
    return c == '[' || c == '`' || TSQLParser::IsIdentQuote(c);
  }

 protected:
  void ToChar(char c) override { TSQLParser::ToChar(c == '[' ? ']' : c); }
};

}  // namespace vornask
