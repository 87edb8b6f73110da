#include "foundation/Base64.h"

#include <algorithm>
#include <array>

#include "foundation/Exceptions.h"

namespace vornask {
namespace {

constexpr std::string_view kAlphabet64 =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::string_view kAlphabet32 = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";

// A multiple of three, so that only the last chunk of a stream is padded.
constexpr std::size_t kChunk = 65535;

// An alphabet whose characters stand for `Bits` bits each, in groups of `Group` characters.
template <int Bits, std::size_t Group>
struct TAlphabet {
  static constexpr std::uint8_t kNone = 0xFF;

  std::string_view Characters;
  std::array<std::uint8_t, 256> Values{};

  constexpr explicit TAlphabet(std::string_view characters) : Characters(characters) {
    Values.fill(kNone);
    for (std::size_t i = 0; i < characters.size(); ++i)
      Values[static_cast<std::uint8_t>(characters[i])] = static_cast<std::uint8_t>(i);
  }

  std::string Encode(std::span<const std::uint8_t> bytes) const {
    constexpr std::size_t kGroupBytes = Group * Bits / 8;
    constexpr std::uint32_t kMask = (1u << Bits) - 1;
    std::string text((bytes.size() + kGroupBytes - 1) / kGroupBytes * Group, '=');
    char* out = text.data();
    std::uint32_t bits = 0;
    int count = 0;
    for (const std::uint8_t byte : bytes) {
      bits = bits << 8 | byte;
      for (count += 8; count >= Bits;) *out++ = Characters[bits >> (count -= Bits) & kMask];
    }
    if (count > 0) *out = Characters[bits << (Bits - count) & kMask];
    return text;
  }

  // False at "=". `bits` and `count` hold what no whole byte has taken yet.
  bool Decode(std::string_view text, std::uint32_t& bits, int& count,
              std::vector<std::uint8_t>& bytes) const {
    for (const char c : text) {
      if (c == '=') return false;
      const std::uint8_t value = Values[static_cast<std::uint8_t>(c)];
      if (value == kNone) continue;
      bits = bits << Bits | value;
      count += Bits;
      if (count >= 8) bytes.push_back(static_cast<std::uint8_t>(bits >> (count -= 8)));
    }
    return true;
  }
};

constexpr TAlphabet<6, 4> kBase64(kAlphabet64);
constexpr TAlphabet<5, 8> kBase32(kAlphabet32);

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

std::string_view AsText(std::span<const std::uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace

std::string TBase64::Encode(std::span<const std::uint8_t> bytes) { return kBase64.Encode(bytes); }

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

std::string TBase32::Encode(std::span<const std::uint8_t> bytes) { return kBase32.Encode(bytes); }

std::vector<std::uint8_t> TBase32::Decode(std::string_view text) {
  std::vector<std::uint8_t> bytes;
  std::uint32_t bits = 0;
  int count = 0;
  kBase32.Decode(text, bits, count, bytes);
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
  if (!finished_) finished_ = !kBase64.Decode(piece, bits_, bitCount_, bytes);
  return !finished_;
}

}  // namespace vornask
