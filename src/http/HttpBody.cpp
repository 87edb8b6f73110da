/*
 * Reads a message body from a connection and removes its framing, be it a fixed length, chunks or
 * the end of the connection. left_ counts the bytes up to the next boundary, and for chunks the
 * lines around the data are consumed there, so that callers see content only. Trailers end up
 * among the headers of the answer.
 */
#include "http/HttpBody.h"

#include <algorithm>
#include <charconv>

#include "foundation/Text.h"
#include "http/HttpStatus.h"
#include "http/VlHttpParser.h"

namespace vornask {
namespace {

constexpr std::size_t kMaxChunkHead = 16384;
constexpr std::size_t kMaxTrailer = 65536;

[[noreturn]] void RaiseWrongLength() {
  throw HttpException(0, "Protocol error: message length is invalid");
}

}  // namespace

std::optional<std::int64_t> ParseLength(std::string_view text, int base) {
  std::int64_t length = 0;
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, length, base);
  // from_chars accepts a minus sign, so that is refused separately. "+5", "0x1F", an empty text
  // and a number too large for 64 bits fail the other two tests.
  if (text.starts_with('-') || error != std::errc() || stop != end) return std::nullopt;
  return length;
}

void ReadHeaders(TVlSecureConnection& connection, std::size_t& limit,
                 TStrValueStringList& headers) {
  for (std::string line; !(line = connection.ReadLine(limit)).empty();) {
    std::string name, value;
    TVlHttpParser::SplitHeaderLine(line, name, value);
    headers.Add(Trim(name), value);
  }
}

std::size_t THttpBody::Read(std::span<std::uint8_t> target) {
  if (IsComplete() || target.empty()) return 0;
  if (isBroken_) RaiseWrongLength();
  // Set before anything can throw, so that a failed read can't be resumed in the middle of a
  // frame.
  isBroken_ = true;  // unless all goes well
  if (framing_ == TFraming::Chunked && left_ == 0) ReadChunkHead();
  std::size_t count = 0;
  if (!isComplete_) {
    // Keeps the read from running into the next chunk's head or the next message.
    if (framing_ != TFraming::UntilClose && target.size() > static_cast<std::uint64_t>(left_))
      target = target.first(static_cast<std::size_t>(left_));
    count = connection_.ReadNoWait(target);
    if (framing_ == TFraming::UntilClose) {
      isComplete_ = count == 0;
    } else {
      if (count == 0) RaiseWrongLength();
      left_ -= static_cast<std::int64_t>(count);
      if (framing_ == TFraming::Chunked && left_ == 0) ReadChunkEnd();
    }
  }
  isBroken_ = false;
  return count;
}

void THttpBody::ReadChunkHead() {
  std::size_t limit = kMaxChunkHead;
  const std::string line = connection_.ReadLine(limit);
  // Extensions behind a semicolon are ignored: "1A;x=y" is 26 bytes.
  const auto size = ParseLength(Trim(std::string_view(line).substr(0, line.find(';'))), 16);
  if (!size) RaiseWrongLength();
  left_ = *size;
  // A chunk of size zero is the last one; only trailers follow it.
  if (left_ > 0) return;
  limit = kMaxTrailer;
  ReadHeaders(connection_, limit, headers_);
  isComplete_ = true;
}

void THttpBody::ReadChunkEnd() {
  std::size_t limit = kMaxChunkHead;
  if (!connection_.ReadLine(limit).empty())
    throw HttpException(0, "Protocol error: message is invalid");
}

}  // namespace vornask
