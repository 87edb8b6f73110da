/*
 * Writes values in the binary forms of SSH, compares the bytes, and reads them back in the same
 * order. A second test cuts the input short and checks both the error and where the reader stands
 * afterwards.
 */
#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pubkey/SSHData.h"

namespace vornask {
namespace {

// The examples of RFC 4251, section 5, and those of SSH 1's numbers.
TEST(SSHData, HasTheFormsOfTheRfc) {
  const struct {
    // MPInt counts bytes and puts a zero in front where the top bit is set, as 80 would otherwise
    // be negative: length 2, then 0080. Bits counts bits and needs no such zero: 80 has 8 of them,
    // and the longer number has 60, or 3c.
    const char *Number, *MPInt, *Bits;
  } cases[] = {{"", "00000000", "00000000"},
               {"09a378f9b2e332a7", "0000000809a378f9b2e332a7", "0000003c09a378f9b2e332a7"},
               {"80", "000000020080", "0000000880"}};
  for (const auto& c : cases) {
    const TBigInteger number = TBigInteger::CreateFromBytes(HexToBytes(c.Number));
    TSSHDataStream stream;
    stream.WriteMPInt(number);
    EXPECT_EQ(BytesToHex(stream.GetData()), c.MPInt);
    EXPECT_EQ(TSSHDataReader(stream.GetData()).ReadMPInt(), number);
    stream.Clear();
    stream.WriteBigIntegerBits(number);
    EXPECT_EQ(BytesToHex(stream.GetData()), c.Bits);
    EXPECT_EQ(TSSHDataReader(stream.GetData()).ReadBigIntegerBits(), number);
  }
  TSSHDataStream stream;
  stream.WriteBool(true);
  stream.WriteUInt16(0x0102);
  stream.WriteUInt32(699921578);
  stream.WriteInt32(-2);
  stream.WriteInt64(-3);
  stream.WriteAString("testing");
  EXPECT_EQ(BytesToHex(stream.GetData()),
            "01010229b7f4aafffffffefffffffffffffffd0000000774657374696e67");
  TSSHDataReader reader(stream.GetData());
  EXPECT_TRUE(reader.ReadBool());
  EXPECT_EQ(reader.ReadUInt16(), 0x0102);
  EXPECT_EQ(reader.ReadUInt32(), 699921578u);
  EXPECT_EQ(reader.ReadInt32(), -2);
  EXPECT_EQ(reader.ReadInt64(), -3);
  EXPECT_EQ(reader.ReadText(), "testing");
  EXPECT_TRUE(reader.ReadRest().empty());
}

TEST(SSHData, StaysWhereItIsWhenBytesAreMissing) {
  // A value of fixed width leaves the reader at 0. For a string the four bytes of its length are
  // already read, so it stays at 4.
  const auto expectEnd = [](const char* hex, auto read, std::size_t position) {
    const TBytes bytes = HexToBytes(hex);
    TSSHDataReader reader(bytes);
    try {
      read(reader);
      ADD_FAILURE() << hex;
    } catch (const EVlError& error) {
      EXPECT_EQ(error.ErrorCode, TVlErrorCode::seUnexpectedEOP);
    }
    EXPECT_EQ(reader.GetPosition(), position);
  };
  std::array<std::uint8_t, 2> target;
  expectEnd(
      "010203", [](auto& reader) { reader.ReadUInt32(); }, 0);
  expectEnd(
      "", [](auto& reader) { reader.PeekByte(); }, 0);
  expectEnd(
      "000000050102", [](auto& reader) { reader.ReadString(); }, 4);
  expectEnd(
      "ffffffff0102", [](auto& reader) { reader.ReadString(); }, 4);
  // Rounding ffffffff bits up to bytes would wrap around to 0 in 32 bits and read nothing without
  // an error.
  expectEnd(
      "ffffffff0102", [](auto& reader) { reader.ReadBigIntegerBits(); }, 4);
  // All three bytes are there, but the target holds two.
  expectEnd(
      "00000003010203", [&](auto& reader) { reader.ReadStringInto(target); }, 4);
}

}  // namespace
}  // namespace vornask
