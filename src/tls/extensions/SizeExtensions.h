// How long records may be, and bytes that fill a ClientHello.
#pragma once

#include "tls/extensions/HelloExtension.h"

namespace vornask {

// The values are the codes on the wire, and GetFragmentSize shifts by them, so they have to stay 1
// to 4.
enum class TVlMaxFragmentLengthType : std::uint8_t { mfl_2_9 = 1, mfl_2_10, mfl_2_11, mfl_2_12 };

class TTLSMaxFragmentLengthExtension
    : public TTLSExtensionOf<TTLSMaxFragmentLengthExtension,
                             TTLSExtensionType::etMaxFragmentLength> {
 public:
  TVlMaxFragmentLengthType MaxFragmentLength = TVlMaxFragmentLengthType::mfl_2_9;

  std::size_t GetFragmentSize() const {
    // Each step doubles the size: code 1 gives 256 << 1 = 512 bytes, code 4 gives 4096.
    return std::size_t{256} << static_cast<unsigned>(MaxFragmentLength);
  }
  void WriteBody(TByteWriter& writer, TExtensionPlace) const override {
    writer.Write(static_cast<std::uint8_t>(MaxFragmentLength));
  }
  void ReadBody(TByteReader& reader, TExtensionPlace) override {
    const auto code = reader.Read<std::uint8_t>();
    // Checked before the cast, so that a code from the wire can't make GetFragmentSize shift by 0
    // or by more than 4.
    if (code < 1 || code > 4) RaiseWrongExtensionData();
    MaxFragmentLength = static_cast<TVlMaxFragmentLengthType>(code);
  }
};

// RFC 8449: of the text of a record, in TLS 1.3 with the byte for its true type.
class TTLSRecordSizeLimitExtension
    : public TTLSExtensionOf<TTLSRecordSizeLimitExtension, TTLSExtensionType::etRecordSizeLimit> {
 public:
  std::uint16_t GetRecordSizeLimit() const { return limit_; }
  void SetRecordSizeLimit(std::uint16_t limit) {
    // Values set by a caller and values read both pass here, which keeps limit_ within 64 to
    // 16385. A refused value leaves the old limit in place.
    if (limit < 64 || limit > 16385) RaiseWrongExtensionData();
    limit_ = limit;
  }
  void WriteBody(TByteWriter& writer, TExtensionPlace) const override { writer.Write(limit_); }
  void ReadBody(TByteReader& reader, TExtensionPlace) override {
    SetRecordSizeLimit(reader.Read<std::uint16_t>());
  }

 private:
  // 2^14, the most plaintext that a record holds, without the type byte of TLS 1.3.
  std::uint16_t limit_ = 16384;
};

class TTLSClientHelloPaddingExtension
    : public TTLSExtensionOf<TTLSClientHelloPaddingExtension,
                             TTLSExtensionType::etClientHelloPadding> {
 public:
  std::size_t PaddingLength = 0;

  void WriteBody(TByteWriter& writer, TExtensionPlace) const override {
    writer.WriteBytes(TBytes(PaddingLength));
  }
  // Keeps the count alone; the bytes themselves aren't looked at.
  void ReadBody(TByteReader& reader, TExtensionPlace) override {
    PaddingLength = ReadRest(reader).size();
  }
};

}  // namespace vornask
