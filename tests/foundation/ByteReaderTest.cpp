#include <gtest/gtest.h>

#include "foundation/ByteReader.h"
#include "foundation/Deadline.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

void RaiseRangeError() { throw ERangeError("too short"); }

TEST(ByteReader, ReadsNumbersAndPartsWithinTheirBounds) {
  const TBytes bytes = {1, 2, 3, 0x34, 0x12, 2, 7, 8, 9};
  TByteReader reader(bytes, RaiseRangeError);
  EXPECT_EQ((reader.Read<std::uint32_t, 3>()), 0x010203u);
  EXPECT_EQ(reader.ReadLittleEndian<std::uint16_t>(), 0x1234);
  TByteReader part = reader.ReadPart(reader.Read<std::uint8_t>());
  EXPECT_THROW(part.ExpectEnd(), ERangeError);
  EXPECT_THROW((part.Read<std::uint32_t, 3>()), ERangeError);  // the 9 belongs to somebody else
  EXPECT_EQ(part.Read<std::uint16_t>(), 0x0708);
  EXPECT_NO_THROW(part.ExpectEnd());
  EXPECT_EQ(reader.Rest().size(), 1u);
  EXPECT_THROW(reader.ReadBytes(std::size_t(-1)), ERangeError);
}

TEST(ByteWriter, PutsTheLengthBeforeAVector) {
  TByteWriter writer;
  writer.WriteVector(2, [&] {
    writer.Write<std::uint32_t, 3>(0x010203);
    writer.WriteVector(1, [] {});
  });
  EXPECT_EQ(writer.Bytes, (TBytes{0, 4, 1, 2, 3, 0}));
  EXPECT_THROW(writer.WriteVector(1, [&] { writer.WriteBytes(TBytes(256)); }), ERangeError);
}

TEST(Deadline, CountsWhatIsLeftAsPollTakesIt) {
  EXPECT_EQ(TDeadline::Never().PollTimeout(), -1);
  EXPECT_EQ(TDeadline::AfterSeconds(0).PollTimeout(), -1);
  EXPECT_EQ(TDeadline::After(std::chrono::milliseconds::max()).PollTimeout(), -1);
  EXPECT_EQ(TDeadline::After(0ms).PollTimeout(), 0);
  EXPECT_EQ(TDeadline::After(-5ms).PollTimeout(), 0);
  EXPECT_TRUE(TDeadline::After(0ms).HasPassed());
  EXPECT_NEAR(TDeadline::AfterSeconds(100).PollTimeout(), 100'000, 5'000);
  EXPECT_EQ(TDeadline::After(24h * 365).PollTimeout(), std::numeric_limits<int>::max());
}

}  // namespace
}  // namespace vornask
