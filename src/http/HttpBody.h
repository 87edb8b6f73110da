// The body of an answer as it comes off the connection, without its framing.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "foundation/ValueStringList.h"
#include "http/VlSecureConnection.h"

namespace vornask {

class THttpBody {
 public:
  enum class TFraming : std::uint8_t { Length, Chunked, UntilClose };

  // The length counts for a body that has one. Trailing headers are added to `headers`.
  THttpBody(TVlSecureConnection& connection, TStrValueStringList& headers, TFraming framing,
            std::int64_t length = 0)
      : connection_(connection), headers_(headers), framing_(framing), left_(length) {}

  // One read at most; 0 at the end. A body that is cut short or wrongly framed throws
  // HttpException, and so does each read after that.
  std::size_t Read(std::span<std::uint8_t> target);
  bool IsComplete() const { return isComplete_ || (framing_ == TFraming::Length && left_ == 0); }
  // Of a body that ends with its connection, nobody can say.
  std::optional<std::int64_t> GetLeft() const {
    return framing_ == TFraming::Length ? std::optional(left_) : std::nullopt;
  }
  bool IsChunked() const { return framing_ == TFraming::Chunked; }

 private:
  void ReadChunkHead();
  void ReadChunkEnd();

  TVlSecureConnection& connection_;
  TStrValueStringList& headers_;
  const TFraming framing_;
  std::int64_t left_;  // of the body or the chunk
  bool isComplete_ = false;
  bool isBroken_ = false;
};

// Adds the header lines up to an empty one, which may take so many bytes.
void ReadHeaders(TVlSecureConnection& connection, std::size_t& limit, TStrValueStringList& headers);

// Digits only, as both forms of a length must be; nothing if it is none.
std::optional<std::int64_t> ParseLength(std::string_view text, int base);

}  // namespace vornask
