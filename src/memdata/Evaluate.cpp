// The value of an expression for one record. There are two truth values: what is null isn't true,
// and NOT makes it true.
#include <algorithm>
#include <cmath>

#include "foundation/Exceptions.h"
#include "foundation/TextOrder.h"
#include "memdata/Data.h"
#include "memdata/Messages.h"
#include "memdata/Pattern.h"
#include "memdata/VariantMath.h"

namespace vornask {
namespace {

using enum TExpressionType;

// Null and empty are ruled out before ToBool is called, so they count as false and needn't be
// convertible.
bool IsTrue(const TVariant& value) { return !value.IsEmptyOrNull() && value.ToBool(); }

std::string Trimmed(std::string_view text, bool left, bool right) {
  // The cast matters where char is signed: without it the bytes of UTF-8 letters from 0x80 up
  // would be negative and count as blanks. Control characters such as tab and line feed go as
  // well.
  const auto isBlank = [](char c) { return static_cast<unsigned char>(c) <= ' '; };
  while (left && !text.empty() && isBlank(text.front())) text.remove_prefix(1);
  while (right && !text.empty() && isBlank(text.back())) text.remove_suffix(1);
  return std::string(text);
}

TVariant Apply(TExpressionType function, const TVariant& value) {
  // Null passes through each function unchanged, so LOWER of a null field is null and not an empty
  // text.
  if (function == ntUnknown || value.IsNull()) return value;
  switch (function) {
    case ntLower:
      return LowerText(value.ToText());
    case ntUpper:
      return UpperText(value.ToText());
    case ntTrim:
      return Trimmed(value.ToText(), true, true);
    case ntTrimLeft:
      return Trimmed(value.ToText(), true, false);
    case ntTrimRight:
      return Trimmed(value.ToText(), false, true);
    case ntYear:
      return DecodeDate(value.ToDateTime()).Year;
    case ntMonth:
      return DecodeDate(value.ToDateTime()).Month;
    case ntDay:
      return DecodeDate(value.ToDateTime()).Day;
    case ntHour:
      return DecodeTime(value.ToDateTime()).Hour;
    case ntMinute:
      return DecodeTime(value.ToDateTime()).Minute;
    case ntSecond:
      return DecodeTime(value.ToDateTime()).Second;
    case ntDate:
      // The day is kept and the time set to zero, so two moments of the same day give equal
      // values.
      return TimeStampToDateTime({DateTimeToTimeStamp(value.ToDateTime()).Date, 0});
    case ntTime:
      // All results get the same date, so that times taken from different days can be compared
      // with each other.
      return TimeStampToDateTime({kDateDelta, DateTimeToTimeStamp(value.ToDateTime()).Time});
    default:
      AssertionFailed(daconsts::sUnknownFunction);
  }
}

// Says whether a value can stand before or after another. NaN is excluded along with null and
// empty, because no comparison of it with a number would mean anything.
bool HasOrder(const TVariant& value) {
  const double* number = value.GetIf<double>();
  return !value.IsEmptyOrNull() && !(number && std::isnan(*number));
}

// A text is matched as a pattern, but a date with the date that it says.
bool IsEqual(TExpressionType type, const TVariant& left, const TVariant& right) {
  // LIKE looks at a date as text, which lets a pattern match parts of it; the other operators keep
  // it a date.
  const bool isLike = type == ntLike || type == ntNotLike;
  const bool isDate = !isLike && (IsDateVariant(left) || IsDateVariant(right));
  // With a text on the left, = and IN match patterns too, so Name = 'A%' finds Anna. With a text
  // on the right only, = compares values instead.
  const bool isPattern = IsTextVariant(left) || (IsTextVariant(right) && type != ntEqual);
  if (isPattern && !(isDate && HasOrder(left) && HasOrder(right)))
    return MatchesPattern(left.ToText(), right.ToText());
  // IS NULL is read as = with a null constant and ends here for a null field: both sides are null,
  // so it is true. Null against 5 is false.
  if (left.IsEmptyOrNull() || right.IsEmptyOrNull())
    return left.IsEmptyOrNull() && right.IsEmptyOrNull();
  // With a truth value on the left, the right side is turned into one as well, so that the two
  // aren't compared as numbers.
  if (left.Is<bool>()) return left.ToBool() == right.ToBool();
  return VarCompare(left, right) == 0;
}

// Walks a tree recursively for one record. It keeps references to the data and to the replacement
// value, so it mustn't outlive the call that creates it. The depth of the recursion is bounded by
// the limit that the parser puts on a tree.
class TEvaluator {
 public:
  // Whoever passes a field must pass its value too, since FieldValue dereferences that pointer as
  // soon as the field occurs in the tree.
  TEvaluator(const TData& data, TRecord record, const TFieldDesc* field = nullptr,
             const TVariant* fieldValue = nullptr)
      : data_(data), record_(record), field_(field), fieldValue_(fieldValue) {}

  TVariant Value(const TExpressionNode& node) const;

 private:
  TVariant FieldValue(const TFieldDesc& field) const {
    // The field is recognized by the address of its descriptor. Its new value takes the place of
    // the stored one and goes through Counted in the same way, so that a check before storing sees
    // what a check afterwards would see.
    return TData::Counted(field, &field == field_ ? *fieldValue_ : data_.GetField(field, record_));
  }
  bool IsMatch(const TExpressionNode& node) const;
  TVariant Calculate(TExpressionType type, const TVariant& left, const TVariant& right) const;

  const TData& data_;
  TRecord record_;
  const TFieldDesc* field_;
  const TVariant* fieldValue_;
};

TVariant TEvaluator::Value(const TExpressionNode& node) const {
  const auto isTrue = [this](const TExpressionNode* operand) { return IsTrue(Value(*operand)); };
  switch (node.NodeType) {
    case ntField:
      return Apply(node.Function, FieldValue(*node.FieldDesc));
    case ntValue:
      return Apply(node.Function, node.Value);
    case ntAnd:
      // Evaluation stops at the first operand that decides the result; those behind it aren't
      // evaluated. The same goes for OR.
      return std::ranges::all_of(node.Operands, isTrue);
    case ntOr:
      return std::ranges::any_of(node.Operands, isTrue);
    case ntNot:
      return !isTrue(node.Operands[0]);
    case ntEqual:
    case ntLike:
    case ntIn:
      return IsMatch(node);
    case ntNoEqual:
    case ntNotLike:
    case ntNotIn:
      // The negative forms are the exact opposite of the match, so Amount <> 5 is true for a
      // record whose Amount is null.
      return !IsMatch(node);
    default:
      // Arithmetic and the comparisons by order need both values, so these are computed before
      // Calculate picks the operator.
      return Calculate(node.NodeType, Value(*node.Operands[0]), Value(*node.Operands[1]));
  }
}

bool TEvaluator::IsMatch(const TExpressionNode& node) const {
  const TExpressionNode* leftNode = node.Operands[0];
  // "NOT Name LIKE 'A%'" negates the match and not the name.
  const bool isLike = node.NodeType == ntLike || node.NodeType == ntNotLike;
  // The parser binds NOT to the name alone, which makes it the left operand here. For operators
  // other than LIKE it stays there, and its truth value is compared.
  const bool isNegated = isLike && leftNode->NodeType == ntNot;
  if (isNegated) leftNode = leftNode->Operands[0];
  const TVariant left = Value(*leftNode), right = Value(*node.Operands[1]);
  const auto isEqual = [&](const TVariant& item) { return IsEqual(node.NodeType, left, item); };
  const auto* items = right.GetIf<TVariant::Array>();
  // A list matches when one item does, and its texts are patterns where IsEqual treats them so.
  // The last comparison flips the result for a leading NOT: for Bob, NOT Name LIKE 'A%' gives
  // false != true, which is true.
  return (items ? std::ranges::any_of(*items, isEqual) : isEqual(right)) != isNegated;
}

TVariant TEvaluator::Calculate(TExpressionType type, const TVariant& left,
                               const TVariant& right) const {
  switch (type) {
    case ntPlus:
      return VarAdd(left, right);
    case ntMinus:
      return VarSubtract(left, right);
    case ntMul:
      return VarMultiply(left, right);
    case ntDiv:
      return VarDivide(left, right);
    default:
      break;
  }
  // Null < 5 and null >= 5 are both false. This comes after the arithmetic, which is handed nulls
  // as they are.
  if (!HasOrder(left) || !HasOrder(right)) return false;
  const std::weak_ordering order = VarCompare(left, right);
  switch (type) {
    case ntMore:
      return order > 0;
    case ntLess:
      return order < 0;
    case ntMoreEqual:
      return order >= 0;
    case ntLessEqual:
      return order <= 0;
    default:
      AssertionFailed(daconsts::sUnknownOperator);
  }
}

}  // namespace

TVariant TData::EvalFilter(const TExpressionNode& node, TRecord record) const {
  return TEvaluator(*this, record).Value(node);
}

// Evaluates as if the field already held the value, while the record stays unchanged; other fields
// are read from the record.
TVariant TData::EvalForField(const TExpressionNode& node, TRecord record, const TFieldDesc& field,
                             const TVariant& value) const {
  return TEvaluator(*this, record, &field, &value).Value(node);
}

// A condition without a tree holds for every record. A null result doesn't fulfil one.
bool TData::IsFulfilled(const TCondition& condition, TRecord record) const {
  return !condition.Root() || IsTrue(EvalFilter(*condition.Root(), record));
}

// Judges a value before it is put into the record, hence EvalForField. A constraint that comes out
// null counts as broken.
void TData::CheckFieldConstraint(const TFieldDesc& field, TRecord record, const TVariant& value,
                                 const TConstraint& constraint) const {
  if (constraint.Root() && !IsTrue(EvalForField(*constraint.Root(), record, field, value)))
    constraint.RaiseConstraintError();
}

// Works on what the record holds now, so the values must have been stored before. The constraints
// are checked in the order given, and none of the pointers may be null.
void TData::CheckRecordConstraints(TRecord record,
                                   std::span<const TConstraint* const> constraints) const {
  for (const TConstraint* constraint : constraints)
    if (!IsFulfilled(*constraint, record)) constraint->RaiseConstraintError();
}

}  // namespace vornask
