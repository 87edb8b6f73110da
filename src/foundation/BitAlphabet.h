// Bytes as characters that stand for five or six bits each: what Base64, Base32 and their relatives
// share.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <string>
#include <string_view>

#include "foundation/Bytes.h"

namespace vornask {

template <int Bits>
class TBitAlphabet {
 public:
  static constexpr std::size_t kSize = std::size_t{1} << Bits;
  static constexpr int kNone = -1;

  // Takes kSize characters.
  constexpr TBitAlphabet(std::string_view characters, char padding) : padding_(padding) {
    values_.fill(kNone);
    for (std::size_t i = 0; i < kSize; ++i) {
      characters_[i] = characters[i];
      values_[static_cast<std::uint8_t>(characters[i])] = static_cast<std::int8_t>(i);
    }
  }

  constexpr char GetCharacter(std::size_t value) const { return characters_[value]; }
  constexpr int GetValue(char character) const {
    return values_[static_cast<std::uint8_t>(character)];
  }
  constexpr char GetPadding() const { return padding_; }

  // The last group of whole bytes and characters is filled up with the padding.
  std::string Encode(TByteView bytes) const {
    std::string text((bytes.size() + kGroupBytes - 1) / kGroupBytes * kGroupCharacters, padding_);
    char* out = text.data();
    for (; bytes.size() >= kGroupBytes; bytes = bytes.subspan(kGroupBytes)) {
      std::uint64_t bits = 0;
      for (std::size_t i = 0; i < kGroupBytes; ++i) bits = bits << 8 | bytes[i];
      for (std::size_t i = kGroupCharacters; i-- > 0;)
        *out++ = characters_[bits >> (i * Bits) & (kSize - 1)];
    }
    std::uint32_t bits = 0;
    int count = 0;
    for (const std::uint8_t byte : bytes) {
      bits = bits << 8 | byte;
      for (count += 8; count >= Bits;) *out++ = characters_[bits >> (count -= Bits) & (kSize - 1)];
    }
    if (count > 0) *out = characters_[bits << (Bits - count) & (kSize - 1)];
    return text;
  }

  // Appends what the whole groups at the start of the text stand for, and answers how many
  // characters they are: up to the first group that has another character, and never too many for
  // a small buffer.
  std::size_t DecodeGroups(std::string_view text, TBytes& bytes) const {
    std::array<std::uint8_t, 256 * kGroupBytes> buffer;
    const char* next = text.data();
    std::size_t count = 0;
    const std::size_t most = std::min(text.size() / kGroupCharacters * kGroupBytes, buffer.size());
    for (; count < most; count += kGroupBytes, next += kGroupCharacters) {
      std::uint64_t bits = 0;
      int all = 0;
      for (std::size_t i = 0; i < kGroupCharacters; ++i) {
        const int value = GetValue(next[i]);
        all |= value;
        bits = bits << Bits | static_cast<std::uint8_t>(value);
      }
      if (all < 0) break;
      for (std::size_t i = 0; i < kGroupBytes; ++i)
        buffer[count + i] = static_cast<std::uint8_t>(bits >> 8 * (kGroupBytes - 1 - i));
    }
    bytes.insert(bytes.end(), buffer.begin(), buffer.begin() + count);
    return static_cast<std::size_t>(next - text.data());
  }

 private:
  static constexpr std::size_t kGroupBits = std::lcm(8, Bits);
  static constexpr std::size_t kGroupBytes = kGroupBits / 8, kGroupCharacters = kGroupBits / Bits;

  std::array<char, kSize> characters_{};
  char padding_;
  std::array<std::int8_t, 256> values_{};
};

// Puts the bytes together again, wherever the characters are cut.
template <int Bits>
class TBitCollector {
 public:
  void Add(int value, TBytes& bytes) {
    bits_ = bits_ << Bits | static_cast<std::uint32_t>(value);
    count_ += Bits;
    if (count_ < 8) return;
    count_ -= 8;
    bytes.push_back(static_cast<std::uint8_t>(bits_ >> count_));
  }
  // Whether the next character is the first of a group.
  bool IsAtStart() const { return count_ == 0; }
  void DropRest() { count_ = 0; }

 private:
  std::uint32_t bits_ = 0;
  int count_ = 0;
};

inline constexpr TBitAlphabet<6> kBase64Alphabet(
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/", '=');

}  // namespace vornask
