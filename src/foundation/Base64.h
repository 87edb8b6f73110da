// The text forms of bytes from RFC 4648: Base64, its URL-safe form, and Base32.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/BitAlphabet.h"
#include "foundation/Bytes.h"
#include "foundation/Stream.h"

namespace vornask {

// Encoders write no line breaks and pad with "=". Decoders take whatever they get: characters
// outside the alphabet are skipped, "=" ends the text, and an unfinished last group yields its
// whole bytes.
class TBase64 {
 public:
  static std::string Encode(std::span<const std::uint8_t> bytes);
  static std::vector<std::uint8_t> Decode(std::string_view text);
  static std::string EncodeRange(std::span<const std::uint8_t> bytes, std::size_t offset,
                                 std::size_t count) {
    return Encode(CheckedRange(bytes, offset, count));
  }
  static std::vector<std::uint8_t> DecodeRange(std::string_view text, std::size_t offset,
                                               std::size_t count) {
    return Decode(CheckedRange(text, offset, count));
  }

  // From the position of the input to its end, written at the position of the output; after
  // decoding the output ends there. The two must be different streams.
  static void EncodeStream(TStream& input, TStream& output);
  static void DecodeStream(TStream& input, TStream& output);
};

// Only upper-case letters belong to this alphabet.
class TBase32 {
 public:
  static std::string Encode(std::span<const std::uint8_t> bytes);
  static std::vector<std::uint8_t> Decode(std::string_view text);
};

// Base64 with "-" and "_" for "+" and "/" and without padding.
std::string EncodeBase64Url(std::span<const std::uint8_t> bytes);

// Decodes Base64 that arrives in pieces, wherever they are cut.
class TBase64Decoder {
 public:
  // Appends what the piece completes. False once "=" has ended the text.
  bool Decode(std::string_view piece, std::vector<std::uint8_t>& bytes);

 private:
  TBitCollector<6> bits_;
  bool finished_ = false;
};

}  // namespace vornask
