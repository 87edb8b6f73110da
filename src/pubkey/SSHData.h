// The data types of RFC 4251, section 5: in them are written the public keys, private keys and
// packets of SSH, and the records of stored users.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "pubkey/BigInteger.h"

namespace vornask {

// Reads from the front to the back. It refers to the bytes, which must outlive it and its results.
// Whatever needs more than is left throws seUnexpectedEOP and reads nothing; a string whose body is
// cut off has its length read by then.
class TSSHDataReader {
 public:
  explicit TSSHDataReader(TByteView data) : data_(data) {}

  void Reset() { position_ = 0; }
  std::size_t GetPosition() const { return position_; }
  std::size_t Rest() const { return data_.size() - position_; }

  std::uint8_t PeekByte() const;
  std::uint8_t ReadByte();
  std::uint8_t ReadPacketType() { return ReadByte(); }
  bool ReadBool() { return ReadByte() != 0; }
  std::uint16_t ReadUInt16();
  std::uint32_t ReadUInt32();
  std::int32_t ReadInt32() { return static_cast<std::int32_t>(ReadUInt32()); }
  std::int64_t ReadInt64();

  TByteView ReadBytes(std::size_t count);
  TByteView ReadRest() { return ReadBytes(Rest()); }
  TByteView ReadString();
  std::string_view ReadText();  // a string, for names
  // The size of a string that was copied to the start of `target`, which must have room for it.
  std::size_t ReadStringInto(std::span<std::uint8_t> target);
  TBigInteger ReadMPInt();           // never negative: the sign counts as a digit
  TBigInteger ReadBigIntegerBits();  // as in SSH 1, behind the number of its bits

 private:
  template <class T>
  T ReadNumber();

  TByteView data_;
  std::size_t position_ = 0;
};

// What it has written is overwritten at its end: private keys pass through here.
class TSSHDataStream {
 public:
  const TSecretBytes& GetData() const { return data_; }
  TBytes ToBytes() const { return {data_.begin(), data_.end()}; }
  void Clear() { data_.clear(); }

  void WriteByte(std::uint8_t value) { data_.push_back(value); }
  void WritePacketType(std::uint8_t value) { WriteByte(value); }
  void WriteBool(bool value) { WriteByte(value ? 1 : 0); }
  void WriteUInt16(std::uint16_t value) { WriteNumber(value); }
  void WriteUInt32(std::uint32_t value) { WriteNumber(value); }
  void WriteInt32(std::int32_t value) { WriteNumber(static_cast<std::uint32_t>(value)); }
  void WriteInt64(std::int64_t value) { WriteNumber(static_cast<std::uint64_t>(value)); }

  void WriteBuf(TByteView bytes) { data_.insert(data_.end(), bytes.begin(), bytes.end()); }
  void WriteString(TByteView bytes);
  void WriteAString(std::string_view text) { WriteString(AsBytes(text)); }
  void WriteMPInt(const TBigInteger& value) { WriteAsBigEndianMPInt(value.ToBytes()); }
  // With a zero in front when the first bit is set, else the bytes as they are.
  void WriteAsBigEndianMPInt(TByteView bytes);
  void WriteBigIntegerBits(const TBigInteger& value);

 private:
  template <class T>
  void WriteNumber(T value) {
    for (int shift = 8 * (sizeof(T) - 1); shift >= 0; shift -= 8)
      WriteByte(static_cast<std::uint8_t>(value >> shift));
  }
  void WriteLength(std::size_t length);  // ERangeError beyond 32 bits

  TSecretBytes data_;
};

}  // namespace vornask
