#include "foundation/Base64.h"

#include <algorithm>

#include "foundation/Exceptions.h"

namespace vornask {
namespace {

constexpr TBitAlphabet<5> kBase32Alphabet("ABCDEFGHIJKLMNOPQRSTUVWXYZ234567", '=');

// A multiple of three, so that only the last chunk of a stream is padded.
constexpr std::size_t kChunk = 65535;

// False at "=".
template <int Bits>
bool Decode(const TBitAlphabet<Bits>& alphabet, std::string_view text, TBitCollector<Bits>& bits,
            TBytes& bytes) {
  while (!text.empty()) {
    if (bits.IsAtStart())
      if (const std::size_t count = alphabet.DecodeGroups(text, bytes)) {
        text.remove_prefix(count);
        continue;
      }
    const char c = text.front();
    if (c == alphabet.GetPadding()) return false;
    if (const int value = alphabet.GetValue(c); value != alphabet.kNone) bits.Add(value, bytes);
    text.remove_prefix(1);
  }
  return true;
}

void CheckStreams(const TStream& input, const TStream& output) {
  if (&input == &output) throw Exception("Invalid input arguments");
}

// As much as the buffer holds or the stream still has.
std::span<std::uint8_t> ReadChunk(TStream& input, std::span<std::uint8_t> buffer) {
  std::size_t count = 0;
  while (count < buffer.size()) {
    const std::size_t read = input.Read(buffer.subspan(count));
    if (read == 0) break;
    count += read;
  }
  return buffer.first(count);
}

}  // namespace

std::string TBase64::Encode(std::span<const std::uint8_t> bytes) {
  return kBase64Alphabet.Encode(bytes);
}

std::vector<std::uint8_t> TBase64::Decode(std::string_view text) {
  std::vector<std::uint8_t> bytes;
  bytes.reserve(text.size() * 3 / 4 + 1);
  TBase64Decoder().Decode(text, bytes);
  return bytes;
}

void TBase64::EncodeStream(TStream& input, TStream& output) {
  CheckStreams(input, output);
  std::vector<std::uint8_t> buffer(kChunk);
  for (auto chunk = ReadChunk(input, buffer); !chunk.empty(); chunk = ReadChunk(input, buffer)) {
    const std::string text = Encode(chunk);
    output.WriteBuffer({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  }
}

void TBase64::DecodeStream(TStream& input, TStream& output) {
  CheckStreams(input, output);
  std::vector<std::uint8_t> buffer(kChunk), bytes;
  TBase64Decoder decoder;
  for (bool more = true; more;) {
    const auto chunk = ReadChunk(input, buffer);
    bytes.clear();
    more = decoder.Decode(AsText(chunk), bytes) && !chunk.empty();
    output.WriteBuffer(bytes);
  }
  output.SetSize(output.GetPosition());
}

std::string TBase32::Encode(std::span<const std::uint8_t> bytes) {
  return kBase32Alphabet.Encode(bytes);
}

std::vector<std::uint8_t> TBase32::Decode(std::string_view text) {
  std::vector<std::uint8_t> bytes;
  TBitCollector<5> bits;
  vornask::Decode(kBase32Alphabet, text, bits, bytes);
  return bytes;
}

std::string EncodeBase64Url(std::span<const std::uint8_t> bytes) {
  std::string text = TBase64::Encode(bytes);
  text.resize(text.size() - static_cast<std::size_t>(std::count(text.begin(), text.end(), '=')));
  std::replace(text.begin(), text.end(), '+', '-');
  std::replace(text.begin(), text.end(), '/', '_');
  return text;
}

bool TBase64Decoder::Decode(std::string_view piece, std::vector<std::uint8_t>& bytes) {
  if (!finished_) finished_ = !vornask::Decode(kBase64Alphabet, piece, bits_, bytes);
  return !finished_;
}

}  // namespace vornask
