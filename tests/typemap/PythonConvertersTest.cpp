#include <gtest/gtest.h>

#include "typemap/PythonConverters.h"

namespace vornask {
namespace {

using enum TConvertStatus;

class PythonConvertersTest : public ::testing::Test {
 protected:
  PythonConvertersTest() { RegisterPythonConverters(manager_); }

  TConvertStatus Convert(TDataType source, TDataType target, TVariant value) {
    info_.Source = std::move(value);
    return manager_.FindOnDemandConverter(source, target)->ConvertProc(info_);
  }

  TConverterManager manager_;
  TConvertInfo info_;
};

TEST_F(PythonConvertersTest, KeepMicrosecondsBothWays) {
  ASSERT_EQ(Convert(dkString, dkPythonTime, " 12:30:45.123456 "), csSuccess);
  const TVariant time = info_.Target;
  const auto& fields = *time.GetIf<TSQLTimeStamp>();
  EXPECT_EQ(fields.Hour, 12);
  EXPECT_EQ(fields.Fractions, 123456u);

  info_.SourceScale = 6;
  ASSERT_EQ(Convert(dkPythonTime, dkString, time), csSuccess);
  EXPECT_EQ(info_.Target, TVariant("12:30:45.123456"));
  ASSERT_EQ(Convert(dkPythonTimeStamp, dkWideString, time), csSuccess);
  EXPECT_EQ(info_.Target, TVariant(u"12:30:45.123456"));
}

TEST_F(PythonConvertersTest, TakeTheTimeOfATimeStamp) {
  ASSERT_EQ(Convert(dkWideString, dkPythonTimeStamp, std::u16string(u"2024-05-06 00:00:00")),
            csSuccess);
  ASSERT_EQ(Convert(dkPythonTimeStamp, dkString, TVariant(info_.Target)), csSuccess);
  EXPECT_EQ(info_.Target, TVariant("00:00:00"));
}

TEST_F(PythonConvertersTest, ReportWhatIsNoTimeOrDoesNotFit) {
  EXPECT_EQ(Convert(dkString, dkPythonTime, "25:00:00"), csInvalidDateTimeValue);
  EXPECT_TRUE(info_.Target.IsEmpty());
  EXPECT_EQ(Convert(dkPythonTime, dkString, TSQLTimeStamp{0, 0, 0, 25, 0, 0, 0}),
            csInvalidDateTimeValue);
  info_.TargetLength = 5;
  EXPECT_EQ(Convert(dkPythonTime, dkString, TSQLTimeStamp{0, 0, 0, 12, 0, 0, 0}), csValueOverflow);
}

}  // namespace
}  // namespace vornask
