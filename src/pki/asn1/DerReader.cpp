#include "pki/asn1/DerReader.h"

#include "foundation/ByteReader.h"
#include "pki/asn1/ASN1Errors.h"

namespace vornask {

TElementHeader TElementHeader::Parse(TByteView bytes) {
  constexpr std::uint8_t kNumberBits = 0x1F;  // all set: the number follows in octets of its own
  constexpr std::uint8_t kLongForm = 0x80;
  if (bytes.size() < 2 || (bytes[0] & kNumberBits) == kNumberBits) RaiseFormat();
  if (bytes[1] < kLongForm) return {bytes[0], 2, bytes[1]};
  if (bytes[1] == kLongForm) return {bytes[0], 2, std::nullopt};

  const std::size_t count = bytes[1] & ~kLongForm;
  if (count > sizeof(std::int64_t) || count > bytes.size() - 2) RaiseFormat();
  std::uint64_t length = 0;
  for (const std::uint8_t byte : bytes.subspan(2, count)) length = length << 8 | byte;
  if (length > INT64_MAX) RaiseFormat();
  return {bytes[0], static_cast<std::uint8_t>(2 + count), static_cast<std::int64_t>(length)};
}

TDerElement TDerReader::Read() {
  const TElementHeader header = TElementHeader::Parse(rest_);
  if (!header.Length) RaiseFormat();
  TByteReader reader(rest_, RaiseFormat);
  reader.ReadBytes(header.Size);
  const TByteView content = reader.ReadBytes(static_cast<std::size_t>(*header.Length));
  const TByteView encoded = rest_.first(header.Size + content.size());
  rest_ = reader.Rest();
  return {header.Tag, content, encoded};
}

std::optional<TDerElement> TDerReader::ReadIf(std::uint8_t tag) {
  if (AtEnd() || rest_.front() != tag) return std::nullopt;
  return Read();
}

}  // namespace vornask
