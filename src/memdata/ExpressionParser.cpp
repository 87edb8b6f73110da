/*
 * Turns the text of a condition into a tree by recursive descent with one lexeme of lookahead,
 * held in code_. Control goes from OR through AND, relations, sums and products to single factors,
 * so what is read deeper binds tighter. Brackets and signs lead back up through Nested. The nodes
 * are stored in the condition and point to each other, so they must keep their addresses while
 * more are added. Errors leave as exceptions, and two limits guard the stack: one on nesting while
 * reading, one on the depth of the tree.
 */
#include "memdata/ExpressionParser.h"

#include <algorithm>

#include "foundation/Exceptions.h"
#include "foundation/Format.h"
#include "foundation/Numbers.h"
#include "foundation/TimeZone.h"
#include "memdata/Messages.h"

namespace vornask {
namespace {

using enum TExpressionType;

// Deeper texts aren't written by people, and both reading and evaluation take stack for each level.
constexpr int kMaxNesting = 1000;

struct TOperator {
  int Lexem;
  TExpressionType Type;
};
// LIKE is here because it is read like any comparison. IN, BETWEEN, IS and the forms with NOT have
// operands of their own shape and are handled in Relation.
constexpr TOperator kComparisons[] = {{blEqual, ntEqual},
                                      {blMore, ntMore},
                                      {blLess, ntLess},
                                      {blMoreEqual, ntMoreEqual},
                                      {blLessEqual, ntLessEqual},
                                      {blNoEqual, ntNoEqual},
                                      {blLIKE, ntLike}};
constexpr TOperator kSums[] = {{blPlus, ntPlus}, {blMinus, ntMinus}};
constexpr TOperator kProducts[] = {{blAsterisk, ntMul}, {blSlash, ntDiv}};
constexpr TOperator kFunctions[] = {
    {blLOWER, ntLower},        {blUPPER, ntUpper},   {blYEAR, ntYear},
    {blMONTH, ntMonth},        {blDAY, ntDay},       {blHOUR, ntHour},
    {blMINUTE, ntMinute},      {blSECOND, ntSecond}, {blDATE, ntDate},
    {blTIME, ntTime},          {blTRIM, ntTrim},     {blTRIMLEFT, ntTrimLeft},
    {blTRIMRIGHT, ntTrimRight}};

// ntUnknown when the lexeme is none of them.
template <std::size_t N>
TExpressionType TypeOf(const TOperator (&operators)[N], int lexem) {
  // No table maps a lexeme to ntUnknown, so that value can stand for "not found".
  const auto* found = std::ranges::find(operators, lexem, &TOperator::Lexem);
  return found == std::end(operators) ? ntUnknown : found->Type;
}

TVariant NumberOf(std::string_view text) {
  std::int64_t integer = 0;
  // Integers are tried first because a double can't hold all of them: 9007199254740993 would
  // become 9007199254740992. What isn't accepted as a 64-bit integer, such as 1.5, is read as a
  // double.
  if (TryTextToInt64(text, integer)) return integer;
  return TVariant(text).ToDouble();
}

std::string WithoutDoubledQuotes(std::string_view text) {
  std::string result;
  for (std::size_t i = 0; i < text.size(); ++i) {
    result += text[i];
    // The first quote of a pair has been added already and the second is skipped, so it''s becomes
    // it's and four quotes become two.
    if (text.substr(i, 2) == "''") ++i;
  }
  return result;
}

}  // namespace

const TExpressionNode* TExpressionParser::Parse() {
  Next();
  const TExpressionNode* root = OrExpression();
  // Without this, text behind a complete condition, as in "A = 1 B", would be ignored silently.
  Require({lxEnd});
  return root;
}

TExpressionNode* TExpressionParser::OrExpression() {
  return ReadChain(ntOr, blOR, &TExpressionParser::AndExpression);
}

TExpressionNode* TExpressionParser::AndExpression() {
  return ReadChain(ntAnd, blAND, &TExpressionParser::Relation);
}

// Puts a whole chain into one node: A OR B OR C has three operands and is no deeper than A OR B.
// Long chains therefore don't run into the depth limit. A single operand is returned as it is,
// without a node around it.
TExpressionNode* TExpressionParser::ReadChain(TExpressionType type, int lexem, TLevel operand) {
  TNode first = (this->*operand)();
  if (!Is({lexem})) return first;
  TOperands operands{first};
  while (Is({lexem})) {
    Next();
    operands.push_back((this->*operand)());
  }
  return NewNode(type, std::move(operands));
}

TExpressionNode* TExpressionParser::Relation() {
  TNode left = Additive();
  // Next overwrites code_, so the operator is remembered for the choices below.
  const int code = code_;
  const TExpressionType comparison = TypeOf(kComparisons, code);
  // An operand may stand alone, as a truth value or as part of a larger expression.
  if (comparison == ntUnknown && !Is({blIS, blIN, blBETWEEN, blNOT})) return left;
  Next();
  if (comparison != ntUnknown) return NewNode(comparison, {left, Additive()});
  if (code == blIS) return IsNull(left);
  if (code == blIN) return In(ntIn, left);
  if (code == blBETWEEN) return Between(left, false);
  return NegatedRelation(left);
}

TExpressionNode* TExpressionParser::NegatedRelation(TNode left) {
  Require({blLIKE, blIN, blBETWEEN});
  const int code = code_;
  Next();
  if (code == blLIKE) return NewNode(ntNotLike, {left, Additive()});
  return code == blIN ? In(ntNotIn, left) : Between(left, true);
}

TExpressionNode* TExpressionParser::IsNull(TNode left) {
  const bool negated = Is({blNOT});
  if (negated) Next();
  Pass(blNULL);
  // There is no node type for IS: it becomes = or <> with a null constant, which the evaluation
  // compares as equal to null.
  return NewNode(negated ? ntNoEqual : ntEqual, {left, NewValue(TVariant::Null())});
}

TExpressionNode* TExpressionParser::Between(TNode left, bool negated) {
  if (negated) Require({lxString, lxNumber, blMinus});
  // Reading at the level of sums stops before AND, which here separates the bounds and doesn't
  // join conditions.
  TNode low = Additive();
  Pass(blAND);
  Require({lxString, lxNumber, blMinus});
  TNode high = Additive();
  // X NOT BETWEEN 2 AND 5 becomes X < 2 OR X > 5. Both comparisons share the node of X, so it
  // mustn't be changed for one of them. With a null X both forms are false, unlike NOT IN, which
  // is true.
  return negated ? NewNode(ntOr, {NewNode(ntLess, {left, low}), NewNode(ntMore, {left, high})})
                 : NewNode(ntAnd,
                           {NewNode(ntMoreEqual, {left, low}), NewNode(ntLessEqual, {left, high})});
}

// The commas may be missing.
TExpressionNode* TExpressionParser::In(TExpressionType type, TNode left) {
  Pass(blLeftParen);
  if (Is({blRightParen})) RaiseError();
  TVariant::Array items;
  // The loop can't run past the end of the text, since ListItem raises the error for anything but
  // a number or a string.
  while (!Is({blRightParen})) {
    if (IsSymbol(","))
      Next();
    else
      items.push_back(ListItem());
  }
  Next();
  return NewNode(type, {left, NewValue(std::move(items))});
}

TVariant TExpressionParser::ListItem() {
  std::string text;
  // The sign is kept as text and joined with the digits, so that -5 is converted in one piece and
  // the list holds a plain constant.
  if (Is({blMinus, blPlus})) {
    text = parser_.GetText();
    Next();
  }
  Require({lxNumber, lxString});
  const bool isNumber = code_ == lxNumber;
  text += isNumber ? std::string(parser_.GetText()) : WithoutDoubledQuotes(parser_.GetText());
  Next();
  return isNumber ? NumberOf(text) : text;
}

// Groups from the left: 10 - 3 - 2 is (10 - 3) - 2 = 5. Each operator adds a level, so a sum of
// 1000 constants just reaches the depth limit.
TExpressionNode* TExpressionParser::Additive() {
  TNode result = Term();
  while (Is({blPlus, blMinus})) {
    const TExpressionType type = TypeOf(kSums, code_);
    Next();
    result = NewNode(type, {result, Term()});
  }
  return result;
}

// Is read within Additive, so 2 + 3 * 4 gives 14.
TExpressionNode* TExpressionParser::Term() {
  TNode result = Factor();
  while (Is({blAsterisk, blSlash})) {
    const TExpressionType type = TypeOf(kProducts, code_);
    Next();
    result = NewNode(type, {result, Factor()});
  }
  return result;
}

TExpressionNode* TExpressionParser::Factor() {
  const int code = code_;
  // Fields and functions read their own lexemes, so they branch off before the Next below.
  if (Is({lxIdent, blLeftBracket})) return Field();
  if (const TExpressionType function = TypeOf(kFunctions, code); function != ntUnknown)
    return Function(function);
  // The text is copied because Next moves the parser on to another lexeme.
  const std::string text(parser_.GetText());
  Next();
  switch (code) {
    case lxString:
      return NewValue(WithoutDoubledQuotes(text));
    case lxNumber:
      return NewValue(NumberOf(text));
    case blTRUE:
    case blFALSE:
      return NewValue(code == blTRUE);
    case blNULL:
      return NewValue(TVariant::Null());
    case blGETDATE:
      // The time is taken while reading and kept as a constant: all records are compared with the
      // same moment until the text is read again.
      return NewValue(Now());
    case blLeftParen: {
      TNode inner = Nested(&TExpressionParser::OrExpression);
      Pass(blRightParen);
      return inner;
    }
    case blMinus:
      Require({lxIdent, lxNumber, blLeftParen, blPlus});
      // A minus is a product with -1. It takes one factor only, so -2 * 3 is (-1 * 2) * 3.
      return NewNode(ntMul, {NewValue(-1), Nested(&TExpressionParser::Factor)});
    case blPlus:
      Require({lxIdent, lxNumber, blLeftParen, blPlus, blMinus});
      return Nested(&TExpressionParser::Factor);
    case blNOT:
      // NOT also takes just one factor: NOT A = 1 reads as (NOT A) = 1, and a whole comparison
      // needs brackets.
      return NewNode(ntNot, {Nested(&TExpressionParser::Factor)});
    default:
      RaiseError();
  }
}

// Counts the levels that are open at the moment. The depth of the nodes can't replace this, since
// ((((1)))) takes stack but makes one node; nor the other way round, since a long sum nests
// nothing.
TExpressionNode* TExpressionParser::Nested(TLevel level) {
  if (++nesting_ > kMaxNesting) RaiseError();
  TNode result = (this->*level)();
  --nesting_;
  return result;
}

// A name, names with dots between them, or anything in brackets.
TExpressionNode* TExpressionParser::Field() {
  std::string name;
  if (Is({blLeftBracket})) {
    // The name must be taken while the bracket is still the current lexeme, because it may hold
    // characters that would otherwise be read as lexemes of their own.
    name = parser_.TakeBracketedName();
    Next();
    Next();
  } else {
    name = parser_.GetText();
    Next();
    while (IsSymbol(".")) {
      Next();
      // A dot without a name behind it is dropped, so A..B is looked up as A.B.
      if (!Is({lxIdent})) continue;
      name += '.';
      name += parser_.GetText();
      Next();
    }
  }
  const TFieldDesc* field = condition_.FindField(name);
  if (!field) throw Exception(Format(daconsts::sfieldnotfound, name));
  TNode node = NewNode(ntField, {});
  // The tree keeps a pointer to the descriptor, so a text has to be read again once the fields
  // have been described anew.
  node->FieldDesc = field;
  return node;
}

TExpressionNode* TExpressionParser::Function(TExpressionType type) {
  Next();
  Pass(blLeftParen);
  // Only a name or a string is let in, so Factor returns a field or constant node made just now.
  // It has room for one function, which is why LOWER(TRIM(Name)) is refused.
  Require({lxIdent, lxString});
  TNode argument = Factor();
  Pass(blRightParen);
  argument->Function = type;
  return argument;
}

bool TExpressionParser::Is(std::initializer_list<int> codes) const {
  return std::ranges::find(codes, code_) != codes.end();
}

bool TExpressionParser::IsSymbol(std::string_view text) const {
  return code_ == lxSymbol && parser_.GetText() == text;  // a string may have the same text
}

void TExpressionParser::Require(std::initializer_list<int> codes) const {
  if (!Is(codes)) RaiseError();
}

void TExpressionParser::Pass(int code) {
  Require({code});
  Next();
}

void TExpressionParser::RaiseError() const { throw Exception(condition_.errorText_); }

TExpressionNode* TExpressionParser::NewNode(TExpressionType type, TOperands operands) {
  int depth = 0;
  for (const TExpressionNode* operand : operands) depth = std::max(depth, operand->Depth);
  // Checked before the node is added: operands may be up to 999 levels deep, which makes 1000 with
  // the new node. A node without operands has depth 1.
  if (depth >= kMaxNesting) RaiseError();
  TNode node = &condition_.nodes_.emplace_back();
  node->NodeType = type;
  node->Operands = std::move(operands);
  node->Depth = depth + 1;
  return node;
}

TExpressionNode* TExpressionParser::NewValue(TVariant value) {
  TNode node = NewNode(ntValue, {});
  node->Value = std::move(value);
  return node;
}

}  // namespace vornask
