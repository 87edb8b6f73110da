// Three bytes as four characters of an alphabet of 64: what Base64 and its relatives share.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "foundation/Bytes.h"

namespace vornask {

class TSixBitCode {
 public:
  static constexpr int kNone = -1;
  static constexpr std::size_t kSize = 64;

  constexpr TSixBitCode(std::string_view alphabet, char padding) : padding_(padding) {
    values_.fill(kNone);
    for (std::size_t i = 0; i < kSize; ++i) {
      alphabet_[i] = alphabet[i];
      values_[static_cast<std::uint8_t>(alphabet[i])] = static_cast<std::int8_t>(i);
    }
  }

  constexpr std::uint8_t GetCharacter(std::size_t value) const { return alphabet_[value]; }
  constexpr int GetValue(std::uint8_t character) const { return values_[character]; }
  constexpr std::uint8_t GetPadding() const { return padding_; }

  void Encode(TByteView input, TBytes& output) const;  // the last group padded

 private:
  std::array<std::uint8_t, kSize> alphabet_{};
  std::uint8_t padding_;
  std::array<std::int8_t, 256> values_{};
};

// Puts the bits back together, however the characters arrive.
class TSixBitCollector {
 public:
  void Add(int value, TBytes& output) {
    bits_ = bits_ << 6 | static_cast<std::uint32_t>(value);
    count_ += 6;
    if (count_ < 8) return;
    count_ -= 8;
    output.push_back(static_cast<std::uint8_t>(bits_ >> count_));
  }
  void DropRest() { count_ = 0; }

 private:
  std::uint32_t bits_ = 0;
  int count_ = 0;
};

extern const TSixBitCode kBase64Code;

}  // namespace vornask
