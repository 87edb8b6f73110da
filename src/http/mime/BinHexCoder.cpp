/*
 * Packs a file into BinHex text and takes its data out again. Encoding writes header, data and an
 * empty resource part, each with its checksum, escapes the repeat marker and puts the six-bit
 * characters between two colons. Decoding reverses this, with ReadData checking the sums or
 * falling back to an older layout. Both work on the whole file in one call, since lengths and
 * checksums cover complete parts.
 */
#include "http/mime/BinHexCoder.h"

#include <algorithm>

#include "foundation/ByteReader.h"
#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

constexpr TBitAlphabet<6> kCode("!\"#$%&'()*+,-012345689@ABCDEFGHIJKLMNPQRSTUVXYZ[`abcdefhijklmpqr",
                                '=');

constexpr std::uint8_t kRepeat = 0x90;
constexpr std::size_t kMaxName = 255, kBinHexLineSize = 64;
constexpr std::string_view kIntroduction = "(This file must be converted with BinHex 4.0)\r\n";

[[noreturn]] void RaiseIllegal() { throw InvalidDataException("Data contain illegal characters"); }

// The published checksum runs on over its own place, filled with zeros.
std::uint16_t GetChecksum(TByteView part) {
  TBytes bytes(part.begin(), part.end());
  bytes.insert(bytes.end(), {0, 0});
  return TVlBinHex4Coder::ComputeCRC(bytes);
}

void WritePart(TByteWriter& writer, TByteView part) {
  writer.WriteBytes(part);
  writer.Write(GetChecksum(part));
}

// The name is cut to what its one-byte length can hold. For "a.txt" this makes 1 + 5 + 1 + 8 + 2 +
// 4 + 4 = 25 bytes; WritePart adds the checksum.
TBytes MakeHeader(std::string_view name, std::size_t dataSize) {
  TByteWriter header;
  header.WriteVector(1, [&] { header.WriteBytes(AsBytes(name.substr(0, kMaxName))); });
  header.Write<std::uint8_t>(0);           // version
  header.WriteBytes(AsBytes("        "));  // type and creator
  header.Write<std::uint16_t>(0);          // flags
  header.Write(static_cast<std::uint32_t>(dataSize));
  header.Write<std::uint32_t>(0);  // the resource fork
  return std::move(header.Bytes);
}

// Runs aren't shortened. Only the marker itself needs care: 90 becomes 90 00.
TBytes EscapeRepeats(TByteView bytes) {
  TBytes result;
  result.reserve(bytes.size());
  for (const std::uint8_t byte : bytes) {
    result.push_back(byte);
    if (byte == kRepeat) result.push_back(0);
  }
  return result;
}

TBytes ExpandRepeats(TByteView bytes) {
  TBytes result;
  result.reserve(bytes.size());
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    // A marker as the last byte has no count and is kept as it is.
    if (bytes[i] != kRepeat || i + 1 == bytes.size()) {
      result.push_back(bytes[i]);
      continue;
    }
    // The count includes the byte already written: 41 90 05 stands for five 41, so four are added.
    // A run with nothing before it is dropped. The byte is copied, as insert must not get a
    // reference into its own vector.
    const std::uint8_t count = bytes[++i];
    if (count == 0)
      result.push_back(kRepeat);
    else if (!result.empty())
      result.insert(result.end(), count - 1U, std::uint8_t(result.back()));
  }
  return result;
}

TBytes ReadData(TByteView packed) {
  const TBytes bytes = ExpandRepeats(packed);
  TByteReader reader(bytes, RaiseIllegal);
  const std::size_t nameSize = reader.Read<std::uint8_t>();
  const std::size_t fixedSize = 1 + 4 + 4 + 2;
  reader.ReadBytes(nameSize + fixedSize);
  const auto dataSize = reader.Read<std::uint32_t>();
  reader.Read<std::uint32_t>();
  // All that was read so far, from the length of the name on: what the header's checksum covers.
  const TByteView header(bytes.data(), bytes.size() - reader.Rest().size());
  // A mismatch isn't an error yet; it selects the older layout below. The resource part is never
  // read.
  if (reader.Read<std::uint16_t>() == GetChecksum(header)) {
    const TByteView data = reader.ReadBytes(dataSize);
    if (reader.Read<std::uint16_t>() != GetChecksum(data)) RaiseIllegal();
    return {data.begin(), data.end()};
  }
  // Files of earlier versions have the length in the other byte order, counted with the escapes,
  // and only the data is escaped.
  TByteReader old(packed, RaiseIllegal);
  old.ReadBytes(1 + nameSize + fixedSize);
  const std::size_t oldSize = old.ReadLittleEndian<std::uint32_t>();
  // Skips the resource length and the checksum; neither is checked in this layout. A data length
  // beyond the end is cut to what is there.
  old.ReadBytes(4 + 2);
  return ExpandRepeats(old.Rest().first(std::min(oldSize, old.Rest().size())));
}

}  // namespace

TVlBinHex4Coder::TVlBinHex4Coder() : TVlCustomBase64Coder(kCode) {}

// Message bits enter at the low end, so the last 16 take effect only when zeros push them through,
// as GetChecksum does. For 01 00 00 the single bit reaches 0x8000 after 15 zeros, and the 16th
// turns it into 0x1021.
std::uint16_t TVlBinHex4Coder::ComputeCRC(TByteView bytes) {
  constexpr std::uint16_t kPolynomial = 0x1021;
  std::uint16_t value = 0;
  for (const std::uint8_t byte : bytes) {
    for (int bit = 7; bit >= 0; --bit) {
      const bool isSet = (value & 0x8000) != 0;
      value = static_cast<std::uint16_t>(value << 1 | (byte >> bit & 1));
      if (isSet) value ^= kPolynomial;
    }
  }
  return value;
}

void TVlBinHex4Coder::EncodeBlock(TByteView input, TBytes& output) {
  if (FileName.empty()) throw ArgumentException("FileName");
  TByteWriter file;
  WritePart(file, MakeHeader(FileName, input.size()));
  WritePart(file, input);
  WritePart(file, {});

  TBytes text{':'};
  // Checksums are escaped too, because the decoder expands everything before it checks.
  AppendEncoded(EscapeRepeats(file.Bytes), text);
  while (text.back() == static_cast<std::uint8_t>(code_.GetPadding())) text.pop_back();
  text.push_back(':');
  Append(output, kIntroduction);
  // The colons count towards the 64 characters of a line.
  for (TByteView rest = text; !rest.empty();) {
    const TByteView line = rest.first(std::min(rest.size(), kBinHexLineSize));
    output.insert(output.end(), line.begin(), line.end());
    Append(output, "\r\n");
    rest = rest.subspan(line.size());
  }
}

std::size_t TVlBinHex4Coder::DecodeBlock(TByteView input, bool& isLast, TBytes& output) {
  // Consumes nothing until the input is complete.
  if (!isLast) return 0;
  // Whatever precedes the first colon is skipped; the introduction contains none.
  const auto start = std::find(input.begin(), input.end(), ':');
  if (start == input.end()) throw InvalidDataException("Missing a starting colon");
  const auto end = std::find(start + 1, input.end(), ':');
  if (end == input.end()) throw InvalidDataException("Missing a terminating colon");
  TBitCollector<6> bits;
  TBytes packed;
  for (const std::uint8_t character : TByteView(start + 1, end))
    if (const int value = code_.GetValue(static_cast<char>(character)); value != TCode::kNone)
      bits.Add(value, packed);
  // Two colons with nothing between them give no data and no error.
  if (!packed.empty()) {
    const TBytes data = ReadData(packed);
    output.insert(output.end(), data.begin(), data.end());
  }
  return input.size();
}

}  // namespace vornask
