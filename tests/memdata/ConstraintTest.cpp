/*
 * Checks the conditions that a field or a whole record must fulfil, and the messages when they
 * fail. An expression is made from the field list and a text, and Parse has to run before it is
 * used. A field's constraint is judged by PutField, those of a record by CheckRecordConstraints.
 */
#include <gtest/gtest.h>

#include <string>

#include "Table.h"
#include "foundation/Exceptions.h"

namespace vornask {
namespace {

// Gives an empty text if nothing is thrown, so a comparison with a message also fails when the
// action succeeds. Exceptions of other kinds pass through.
template <class F>
std::string MessageOf(F action) {
  try {
    action();
  } catch (const Exception& error) {
    return error.Message();
  }
  return "";
}

TEST(Constraint, AFieldTakesOnlyWhatItsConstraintAllows) {
  TTable table({{"low", dkInt32}, {"high", dkInt32}});
  TFieldDesc& low = table.Field(0);
  const auto constrain = [&](const char* text) {
    low.FieldConstraint =
        std::make_shared<TFieldConstraint>(table.GetFields(), text, "Too low", low);
    low.FieldConstraint->Parse();
  };
  const TRecord record = table.AddRecord();
  // "value" stands for what is about to be stored, in upper or lower case. 5 fits, 10 is refused,
  // and the field keeps the 5.
  constrain("value > 0 AND Value < 10");
  EXPECT_FALSE(low.FieldConstraint->RefersToOtherFields());
  table.PutField(low, record, 5);
  EXPECT_EQ(MessageOf([&] { table.PutField(low, record, 10); }), "Too low");
  EXPECT_EQ(record.Get<std::int32_t>(low), 5);

  constrain("LOW > 0");
  EXPECT_EQ(MessageOf([&] { table.PutField(low, record, 0); }), "Too low");
  // PutField leaves such a constraint unjudged: 10 is stored although "high" is still null.
  constrain("low < high");  // only the whole record can tell
  EXPECT_TRUE(low.FieldConstraint->RefersToOtherFields());
  table.PutField(low, record, 10);

  EXPECT_EQ(MessageOf([&] { constrain("value > 0 AND other < 10"); }), "Field other not found");
  EXPECT_EQ(MessageOf([&] { constrain("value >"); }), "Illegal constraint expression");
}

TEST(Constraint, ARecordMustFulfilAllOfThem) {
  TTable table({{"low", dkInt32}, {"high", dkInt32}});
  const TRecord record = table.AddRecord();
  table.PutField(table.Field(0), record, 5);
  // A constraint with an empty text holds for any record; otherwise "never" would be reported
  // first.
  TConstraint none(table.GetFields(), "", "never"),
      order(table.GetFields(), "low < high", "Wrong order");
  none.Parse();
  order.Parse();
  const TConstraint* const constraints[] = {&none, &order};
  // "high" is null here, and 5 < null doesn't count as fulfilled. With 6 in it the check passes
  // without throwing.
  EXPECT_EQ(MessageOf([&] { table.CheckRecordConstraints(record, constraints); }), "Wrong order");
  table.PutField(table.Field(1), record, 6);
  table.CheckRecordConstraints(record, constraints);
}

TEST(Constraint, OtherExpressionsSayWhatTheyAre) {
  const TFieldDescs fields;
  EXPECT_EQ(MessageOf([&] { TAggregateExpression(fields, "1 +").Parse(); }),
            "Illegal aggregate expression");
  EXPECT_EQ(MessageOf([&] { TInternalCalcExpression(fields, "1 +").Parse(); }),
            "Illegal internal calc expression");
}

}  // namespace
}  // namespace vornask
