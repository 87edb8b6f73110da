// Expressions that a record must fulfil: the filter of a data set and its constraints. The language
// is that of a WHERE clause with some functions:
//
//   Name LIKE 'A%' AND (Price * 2 > 10.5 OR [Due Date] IS NULL) AND NOT (Id IN (1, 2, 3))
//
// In patterns, "%" and "*" are any text, "_" is one character, and "\" takes their meaning away.
// "=" and "<>" read texts as patterns too.
#pragma once

#include <list>
#include <string>
#include <string_view>

#include "memdata/Expression.h"

namespace vornask {

class TCondition {
 public:
  virtual ~TCondition() = default;
  TCondition(const TCondition&) = delete;
  TCondition& operator=(const TCondition&) = delete;

  std::string Text;

  // Reads the text; once more when it or the fields change. A text that is no expression, or names
  // an unknown field, throws an Exception and leaves no tree.
  virtual void Parse();
  void Clear();
  const TExpressionNode* Root() const { return root_; }  // null: every record fulfils it

 protected:
  TCondition(const TFieldDescs& fields, std::string_view text, std::string_view errorText)
      : Text(text), fields_(fields), errorText_(errorText) {}
  virtual const TFieldDesc* FindField(std::string_view name) { return fields_.FindField(name); }

 private:
  friend class TExpressionParser;

  const TFieldDescs& fields_;
  std::string_view errorText_;
  std::list<TExpressionNode> nodes_;
  const TExpressionNode* root_ = nullptr;
};

class TFilter : public TCondition {
 public:
  TFilter(const TFieldDescs& fields, std::string_view text);
};

class TAggregateExpression : public TCondition {
 public:
  TAggregateExpression(const TFieldDescs& fields, std::string_view text);
};

class TInternalCalcExpression : public TCondition {
 public:
  TInternalCalcExpression(const TFieldDescs& fields, std::string_view text);
};

// What a whole record must fulfil, and what to say if it doesn't.
class TConstraint : public TCondition {
 public:
  TConstraint(const TFieldDescs& fields, std::string_view text, std::string_view errorMessage);

  std::string ErrorMessage;
  [[noreturn]] void RaiseConstraintError() const;
};

// What the value of one field must fulfil. A name that no field has stands for that value.
class TFieldConstraint : public TConstraint {
 public:
  TFieldConstraint(const TFieldDescs& fields, std::string_view text, std::string_view errorMessage,
                   const TFieldDesc& field)
      : TConstraint(fields, text, errorMessage), field_(field) {}

  void Parse() override;
  // Then it can't be checked by the field's value alone.
  bool RefersToOtherFields() const { return refersToOtherFields_; }

 protected:
  const TFieldDesc* FindField(std::string_view name) override;

 private:
  const TFieldDesc& field_;
  std::string valueName_;
  bool refersToOtherFields_ = false;
};

}  // namespace vornask
