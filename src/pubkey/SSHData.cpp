#include "pubkey/SSHData.h"

#include <algorithm>
#include <limits>

#include "foundation/VlErrors.h"

namespace vornask {
namespace {

[[noreturn]] void ThrowUnexpectedEnd() { throw EVlError(TVlErrorCode::seUnexpectedEOP); }

}  // namespace

std::uint8_t TSSHDataReader::PeekByte() const {
  if (Rest() == 0) ThrowUnexpectedEnd();
  return data_[position_];
}

TByteView TSSHDataReader::ReadBytes(std::size_t count) {
  if (count > Rest()) ThrowUnexpectedEnd();
  position_ += count;
  return data_.subspan(position_ - count, count);
}

template <class T>
T TSSHDataReader::ReadNumber() {
  T value = 0;
  for (const std::uint8_t byte : ReadBytes(sizeof(T))) value = static_cast<T>(value << 8 | byte);
  return value;
}

std::uint8_t TSSHDataReader::ReadByte() { return ReadNumber<std::uint8_t>(); }
std::uint16_t TSSHDataReader::ReadUInt16() { return ReadNumber<std::uint16_t>(); }
std::uint32_t TSSHDataReader::ReadUInt32() { return ReadNumber<std::uint32_t>(); }
std::int64_t TSSHDataReader::ReadInt64() {
  return static_cast<std::int64_t>(ReadNumber<std::uint64_t>());
}

TByteView TSSHDataReader::ReadString() { return ReadBytes(ReadUInt32()); }

std::string_view TSSHDataReader::ReadText() { return AsText(ReadString()); }

std::size_t TSSHDataReader::ReadStringInto(std::span<std::uint8_t> target) {
  const std::size_t size = ReadUInt32();
  if (size > target.size()) ThrowUnexpectedEnd();
  const TByteView bytes = ReadBytes(size);
  std::copy(bytes.begin(), bytes.end(), target.begin());
  return size;
}

TBigInteger TSSHDataReader::ReadMPInt() { return TBigInteger::CreateFromBytes(ReadString()); }

TBigInteger TSSHDataReader::ReadBigIntegerBits() {
  const std::uint64_t bits = ReadUInt32();
  return TBigInteger::CreateFromBytes(ReadBytes((bits + 7) / 8));
}

void TSSHDataStream::WriteLength(std::size_t length) {
  if (length > std::numeric_limits<std::int32_t>::max()) throw ERangeError("Invalid range");
  WriteUInt32(static_cast<std::uint32_t>(length));
}

void TSSHDataStream::WriteString(TByteView bytes) {
  WriteLength(bytes.size());
  WriteBuf(bytes);
}

void TSSHDataStream::WriteAsBigEndianMPInt(TByteView bytes) {
  const bool looksNegative = !bytes.empty() && bytes.front() >= 0x80;
  WriteLength(bytes.size() + (looksNegative ? 1 : 0));
  if (looksNegative) WriteByte(0);
  WriteBuf(bytes);
}

void TSSHDataStream::WriteBigIntegerBits(const TBigInteger& value) {
  WriteUInt32(static_cast<std::uint32_t>(value.BitCount()));
  WriteBuf(value.ToBytes());
}

}  // namespace vornask
