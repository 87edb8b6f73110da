// Reads the text of a condition into a tree. Each operation below reads one level of the grammar,
// starts at the current lexeme and leaves the one behind what it has read.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "memdata/BoolParser.h"
#include "memdata/Condition.h"

namespace vornask {

class TExpressionParser {
 public:
  explicit TExpressionParser(TCondition& condition)
      : condition_(condition), parser_(condition.Text) {}

  const TExpressionNode* Parse();

 private:
  using TNode = TExpressionNode*;
  using TOperands = std::vector<const TExpressionNode*>;
  using TLevel = TNode (TExpressionParser::*)();

  TNode OrExpression();
  TNode AndExpression();
  TNode Relation();
  TNode Additive();
  TNode Term();
  TNode Factor();

  TNode Nested(TLevel level);  // a level within a factor
  TNode ReadChain(TExpressionType type, int lexem, TLevel operand);
  TNode NegatedRelation(TNode left);
  TNode IsNull(TNode left);
  TNode In(TExpressionType type, TNode left);
  TNode Between(TNode left, bool negated);
  TVariant ListItem();
  TNode Field();
  TNode Function(TExpressionType type);

  void Next() { code_ = parser_.GetNext(); }
  bool Is(std::initializer_list<int> codes) const;
  bool IsSymbol(std::string_view text) const;            // one without a code
  void Require(std::initializer_list<int> codes) const;  // the current lexeme is one of them
  void Pass(int code);                                   // requires it and goes on
  [[noreturn]] void RaiseError() const;

  TNode NewNode(TExpressionType type, TOperands operands);
  TNode NewValue(TVariant value);

  TCondition& condition_;
  TBoolParser parser_;
  int code_ = 0;     // of the current lexeme
  int nesting_ = 0;  // of factors
};

}  // namespace vornask
