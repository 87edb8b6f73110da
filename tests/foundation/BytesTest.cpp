#include <gtest/gtest.h>

#include "foundation/Bytes.h"
#include "foundation/Hex.h"

namespace vornask {
namespace {

TEST(Bytes, ValuesLieInMachineOrder) {
  // Python: struct.pack("<i", 1), struct.pack("<d", 1.5), struct.pack("<h", -2)
  EXPECT_EQ(BitConverter::GetBytes(std::int32_t{1}), (TBytes{1, 0, 0, 0}));
  EXPECT_EQ(BitConverter::GetBytes(1.5), (TBytes{0, 0, 0, 0, 0, 0, 0xF8, 0x3F}));
  const TBytes bytes = {9, 0xFE, 0xFF};
  EXPECT_EQ(Marshal::Read<std::int16_t>(bytes, 1), -2);
  EXPECT_EQ(Marshal::Read<std::uint16_t>(bytes, 1), 0xFFFE);
}

TEST(Bytes, NumbersAreTheirBits) {
  // Python: struct.pack("<d", 1.0), struct.pack("<f", -2.5); the ten bytes of 1 are 2^63 and the
  // exponent 0x3FFF.
  EXPECT_EQ(BitConverter::DoubleToInt64Bits(1.0), 0x3FF0000000000000);
  EXPECT_EQ(BitConverter::Int64BitsToDouble(0x3FF0000000000000), 1.0);
  EXPECT_EQ(BitConverter::Int32BitsToSingle(BitConverter::SingleToInt32Bits(-2.5F)), -2.5F);
  EXPECT_EQ(static_cast<std::uint32_t>(BitConverter::SingleToInt32Bits(-2.5F)), 0xC0200000U);
  const TBytes one = {0, 0, 0, 0, 0, 0, 0, 0x80, 0xFF, 0x3F};
  EXPECT_EQ(BitConverter::ExtendedToBytes(1.0L), one);
  EXPECT_EQ(BitConverter::BytesToExtended(one), 1.0L);
  EXPECT_THROW(BitConverter::BytesToExtended(TBytes(9)), ERangeError);
  EXPECT_EQ(SwapBytes(std::uint32_t{0x01020304}), 0x04030201U);
  EXPECT_EQ(SwapBytes(std::uint16_t{0x0102}), 0x0201);
  EXPECT_TRUE(ByteInArray(0xFF, one));
  EXPECT_FALSE(ByteInArray(1, one));
}

TEST(Bytes, NothingOutsideIsReadOrWritten) {
  TBytes bytes = {1, 2, 3, 4};
  EXPECT_THROW(Marshal::Read<std::int32_t>(bytes, 1), ERangeError);
  EXPECT_THROW(Marshal::Read<std::uint8_t>(bytes, SIZE_MAX), ERangeError);
  EXPECT_THROW(Marshal::Write<std::int64_t>(bytes, 0, 0), ERangeError);
  EXPECT_THROW(Buffer::BlockCopy(bytes, 2, bytes, 0, SIZE_MAX), ERangeError);
  EXPECT_THROW(Buffer::BlockCopy(bytes, 0, bytes, 3, 2), ERangeError);
  EXPECT_EQ(bytes, (TBytes{1, 2, 3, 4}));
}

TEST(Bytes, CopiesBetweenOverlappingRanges) {
  TBytes bytes = {1, 2, 3, 4, 5};
  Buffer::BlockCopy(bytes, 0, bytes, 1, 4);
  EXPECT_EQ(bytes, (TBytes{1, 1, 2, 3, 4}));
}

TEST(Bytes, SwapsThoseOfWholeWords) {
  TBytes bytes = {1, 2, 3, 4, 5};
  SwapWordBytes(bytes);
  EXPECT_EQ(bytes, (TBytes{2, 1, 4, 3, 5}));
}

TEST(Hex, WritesTwoDigitsAByte) {
  const TBytes bytes = {0x01, 0xAB, 0x00};
  EXPECT_EQ(BytesToHex(bytes), "01ab00");
  EXPECT_EQ(BinToHex(bytes), "01AB00");
  EXPECT_EQ(BytesToHexWithSeparator(bytes, ":-"), "01:ab:00");
  EXPECT_EQ(BytesToHexWithSeparator({}, ":"), "");
  EXPECT_THROW(BytesToHexWithSeparator(bytes, ""), Exception);
}

TEST(Hex, ReadsLeniently) {
  EXPECT_EQ(HexToBytes("0aFf"), (TBytes{0x0A, 0xFF}));
  EXPECT_EQ(HexToBytes("0A1"), (TBytes{0x00, 0xA1}));
  EXPECT_EQ(HexToBytes("0Ag1"), (TBytes{0x0A, 0x00}));
  EXPECT_EQ(HexToBytes("0AG1"), (TBytes{0x0A, 0x01}));
  EXPECT_EQ(HexToBytes(""), TBytes{});

  TBytes target(2, 0x77);
  EXPECT_EQ(HexToBin("0102030405", target), 2u);
  EXPECT_EQ(target, (TBytes{1, 2}));
  EXPECT_EQ(HexToBin("05 6", target), 1u);
  EXPECT_EQ(target, (TBytes{5, 2}));
}

}  // namespace
}  // namespace vornask
