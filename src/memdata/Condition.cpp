/*
 * Turns the text of a condition into a tree of nodes that the condition itself owns. Parse drops
 * the old tree and hands the object to the parser; the derived classes differ in the error text
 * they pass on. A field constraint also changes how names are looked up and notes during that
 * lookup what it refers to.
 */
#include "memdata/Condition.h"

#include "foundation/Exceptions.h"
#include "foundation/Text.h"
#include "foundation/TextOrder.h"
#include "memdata/ExpressionParser.h"
#include "memdata/Messages.h"

namespace vornask {

void TCondition::Parse() {
  Clear();
  if (Trim(Text).empty()) return;
  try {
    root_ = TExpressionParser(*this).Parse();
  } catch (...) {
    // Nodes made before the failure must not remain.
    Clear();
    throw;
  }
}

void TCondition::Clear() {
  root_ = nullptr;
  nodes_.clear();
}

TFilter::TFilter(const TFieldDescs& fields, std::string_view text)
    : TCondition(fields, text, daconsts::sillegalfilter) {}

TAggregateExpression::TAggregateExpression(const TFieldDescs& fields, std::string_view text)
    : TCondition(fields, text, daconsts::sillegalaggregate) {}

TInternalCalcExpression::TInternalCalcExpression(const TFieldDescs& fields, std::string_view text)
    : TCondition(fields, text, daconsts::sillegalinternalcalc) {}

TConstraint::TConstraint(const TFieldDescs& fields, std::string_view text,
                         std::string_view errorMessage)
    : TCondition(fields, text, daconsts::sillegalconstraint), ErrorMessage(errorMessage) {}

void TConstraint::RaiseConstraintError() const { throw Exception(ErrorMessage); }

void TFieldConstraint::Parse() {
  // FindField sets both of these anew, so what an earlier text left behind has to go before
  // parsing starts.
  refersToOtherFields_ = false;
  valueName_.clear();
  TConstraint::Parse();
}

const TFieldDesc* TFieldConstraint::FindField(std::string_view name) {
  if (const TFieldDesc* field = TConstraint::FindField(name)) {
    // Once set, the mark stays, even if the constraint's own field is named later.
    refersToOtherFields_ |= field != &field_;
    return field;
  }
  // The first unknown name becomes the name of the value: in "V > 0 AND V < 9" both stand for the
  // field, while a further unknown name W gives null.
  if (valueName_.empty()) valueName_ = name;
  return SameText(name, valueName_) ? &field_ : nullptr;
}

}  // namespace vornask
