/*
 * Checks how TParser and its SQL variant TSQLParser cut a text into lexemes. Many tests write out
 * what the parser returned as one string of codes and texts, so an expectation shows the order and
 * the end as well. Others cover positions, skipping and errors. The last two test the parser on
 * large and random input: a slow stream has to give the same as a plain text, and joined lexemes
 * have to give back their text.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

#include "dataaccess/parser/QXParser.h"
#include "dataaccess/parser/SQLParser.h"
#include "foundation/Exceptions.h"
#include "foundation/Stream.h"

namespace vornask {
namespace {

// "-103 a|12 ,|0 ": every lexeme with its code, up to the end.
std::string Lexemes(TParser& parser) {
  std::string result;
  int code;
  do {
    code = parser.GetNext();
    result += std::to_string(code) + " " + std::string(parser.GetText()) + "|";
  } while (code != lxEnd);
  return result;
}

struct TCase {
  std::string_view Text;
  std::string_view Lexemes;
};

TEST(Parser, CutsATextIntoLexemes) {
  // A dot belongs to a number when digits stand on both sides, so 12.x is three lexemes, and there
  // is no exponent: 1.5e3 gives 1.5 and e3. A doubled quote ends one string and begins the next.
  // Strings and comments left open run to the end of the text.
  const TCase cases[] = {
      {"", "0 |"},
      {" \t\r\n", "0 |"},
      {"a and b", "-103 a|29 AND|-103 b|0 |"},
      {"x1$y $y", "-103 x1$y|4 $|-103 y|0 |"},
      {"12.50 12.x .5 1.5e3", "-105 12.50|-105 12|14 .|-103 x|14 .|-105 5|-105 1.5|-103 e3|0 |"},
      {"{a}", "-102 {|-103 a|-102 }|0 |"},
      {"'it''s' \"x", "-106 it|-106 s|-106 x|0 |"},
      {"'' ''", "-106 |-106 |0 |"},
      {"/*/ x */y // z\nw /* v", "-108 /*/ x */|-103 y|-108 // z|-103 w|-108 /* v|0 |"},
      {"na\xC3\xAFve", "-103 na\xC3\xAFve|0 |"},
  };
  for (const TCase& test : cases) {
    TParser parser(test.Text);
    EXPECT_EQ(Lexemes(parser), test.Lexemes) << test.Text;
  }
}

TEST(Parser, FollowsItsSettings) {
  TParser blanks("a  b");
  blanks.SkipBlanks = false;
  EXPECT_EQ(Lexemes(blanks), "-103 a|-107   |-103 b|0 |");

  TParser words("a and 'b' '");
  words.UpperKeywords = false;
  words.KeepQuotes = true;
  EXPECT_EQ(Lexemes(words), "-103 a|29 and|-106 'b'|-106 '|0 |");

  TParser plain("or // x /*");
  plain.KeywordTable = nullptr;
  plain.NoLineComments = true;
  plain.BlockCommentBegin = {};
  EXPECT_EQ(Lexemes(plain), "-103 or|15 /|15 /|-103 x|15 /|10 *|0 |");
}

TEST(Parser, FindsTheLongestSymbol) {
  static constexpr TLexem symbols[] = {{"<", 1}, {"<=", 2}, {"<=>=", 3}, {"=", 4}};
  static constinit const TLexemList table(symbols);
  // The parser has to look past <=>, which is no symbol, to find <=>=. At the end of the text that
  // fails, so it falls back to <= and gives > as a symbol outside the table.
  TParser parser("<==<=>=<=>");
  parser.SymbolTable = &table;
  EXPECT_EQ(Lexemes(parser), "2 <=|4 =|3 <=>=|2 <=|-102 >|0 |");
}

TEST(Parser, KnowsWhereItsLexemesLie) {
  TParser parser("a /*c*/ b");
  parser.SkipComments = true;
  parser.GetNext();
  parser.GetNext();
  EXPECT_EQ(parser.GetText(), "b");
  // PrevPos is where the last GetNext began, just behind a, and not where b stands at 8. Back
  // returns there, so the comment is skipped once more and b comes again.
  EXPECT_EQ(parser.BeforePrevPos(), 0);
  EXPECT_EQ(parser.PrevPos(), 1);
  EXPECT_EQ(parser.CurrPos(), 9);
  parser.Back();
  EXPECT_EQ(parser.GetNext(), lxIdent);
  EXPECT_EQ(parser.GetText(), "b");
}

TEST(Parser, RefusesControlCharactersOutsideStrings) {
  // The length is given because the text holds a zero, where a string_view made from the pointer
  // alone would end.
  TParser parser(std::string_view("a '\0' \x1F", 8));
  EXPECT_EQ(parser.GetNext(), lxIdent);
  EXPECT_EQ(parser.GetNext(), lxString);
  // The error leaves the position where it was, so a second call fails in the same way.
  for (int attempt = 0; attempt < 2; ++attempt) {
    try {
      parser.GetNext();
      FAIL();
    } catch (const Exception& error) {
      EXPECT_EQ(error.Message(), "Parser: The unknown symbol $1F  '\x1F'");
    }
  }
}

TEST(Parser, SkipsToACodeOutsideParentheses) {
  // The comma at 4 lies inside parentheses, so the one at 10 is found. The next search meets a
  // closing parenthesis without a partner and stops there.
  TParser parser("a (b, c) d, e) f");
  EXPECT_EQ(parser.SkipTo(lxComma, true), lxComma);
  EXPECT_EQ(parser.CurrPos(), 11);
  EXPECT_EQ(parser.SkipToAny({lxComma}, true), lxRightParen);
  EXPECT_EQ(parser.SkipTo(lxComma, false), lxEnd);

  TParser nested("(a, (b; c)) ;");
  EXPECT_EQ(nested.SkipToAny({lxComma, lxSemicolon}), lxSemicolon);
  EXPECT_EQ(nested.CurrPos(), 13);
}

TEST(SQLParser, KnowsTheLanguagesWordsAndQuotes) {
  const TCase cases[] = {
      {"select * from T where a=1",
       "147 SELECT|10 *|116 FROM|-103 T|155 WHERE|-103 a|19 =|-105 1|0 |"},
      {"a<>b", "-103 a|-102 <|-102 >|-103 b|0 |"},
      {"x.y 1.5 -5 #t $1 @p :p",
       "-103 x|14 .|-103 y|-105 1.5|-102 -|-105 5|-103 #t|-103 $1|22 @|-103 p|16 :|-103 p|0 |"},
      {"SELECT \"Name\", 'a''b' FROM t -- x",
       "147 SELECT|-103 \"Name\"|12 ,|-106 'a'|-106 'b'|116 FROM|-103 t|0 |"},
      {"\"a \"\"b\"\"\" \"\"\"\" \"x", "-103 \"a \"\"b\"\"\"|-103 \"\"\"\"|-103 \"x|0 |"},
      {"null in", "-103 null|-103 in|0 |"},
  };
  for (const TCase& test : cases) {
    TSQLParser parser(test.Text);
    parser.KeepQuotes = true;
    parser.SkipComments = true;
    EXPECT_EQ(Lexemes(parser), test.Lexemes) << test.Text;
  }
}

TEST(SQLParser, OrdersTheClausesOfASelect) {
  EXPECT_EQ(TSQLParser::CompareClauses(lxWHERE, lxORDER), -1);
  EXPECT_EQ(TSQLParser::CompareClauses(lxORDER, lxWHERE), 1);
  EXPECT_EQ(TSQLParser::CompareClauses(lxUNION, lxUNION), 0);
  EXPECT_EQ(TSQLParser::CompareClauses(lxFROM, lxWHERE), -2);
}

// A stream that gives a few bytes at a time, as a socket does.
class TDrippingStream : public TMemoryStream {
 public:
  using TMemoryStream::TMemoryStream;
  std::size_t Read(std::span<std::uint8_t> target) override {
    return TMemoryStream::Read(target.first(std::min<std::size_t>(target.size(), 7)));
  }
};

std::vector<std::uint8_t> Bytes(std::string_view text) { return {text.begin(), text.end()}; }

TEST(Parser, ReadsAStreamLikeAText) {
  std::string text = "'" + std::string(150'000, 'x') + "' ";
  for (int i = 0; i < 20'000; ++i) text += "w" + std::to_string(i) + " /* c */ 1.5 ; ";
  TParser whole(text);
  // Parsing starts behind the 7 bytes of "skipped" and ends after the given size, before "rest".
  // Positions count from that start, so they equal those of the plain text. The long string has to
  // be pieced together from many short reads.
  TDrippingStream stream(Bytes("skipped" + text + "rest"));
  stream.Seek(7, TSeekOrigin::soBeginning);
  TParser blocks(stream, static_cast<std::int64_t>(text.size()));
  int code;
  do {
    code = whole.GetNext();
    ASSERT_EQ(blocks.GetNext(), code);
    ASSERT_EQ(blocks.GetText(), whole.GetText());
    ASSERT_EQ(blocks.CurrPos(), whole.CurrPos());
    ASSERT_EQ(blocks.PrevPos(), whole.PrevPos());
    ASSERT_EQ(blocks.BeforePrevPos(), whole.BeforePrevPos());
  } while (code != lxEnd);
}

// Whatever the text, the lexemes follow one another without gaps and end with the text.
TEST(Parser, PassesEveryByteOfAnyTextOnce) {
  constexpr std::string_view kPieces = "aZ_9.'\"/*-;=(),:?@#$ \t\n\xC3\xA9\x01";
  std::mt19937 random(1);
  for (int round = 0; round < 5000; ++round) {
    std::string text(random() % 40, ' ');
    for (char& c : text) c = kPieces[random() % kPieces.size()];
    TSQLParser parser(text);
    // With blanks, quotes and the original spelling kept, the lexemes together have to give the
    // text byte for byte. After an error, joined ends just before the refused byte, so its size is
    // that byte's position.
    parser.SkipBlanks = false;
    parser.KeepQuotes = true;
    parser.UpperKeywords = false;
    std::string joined;
    try {
      while (parser.GetNext() != lxEnd) joined += parser.GetText();
      EXPECT_EQ(joined, text);
    } catch (const Exception&) {
      EXPECT_EQ(text[joined.size()], '\x01') << text;
    }
  }
}

}  // namespace
}  // namespace vornask
