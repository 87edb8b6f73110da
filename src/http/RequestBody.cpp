/*
 * Writes a request body to the connection, either from the bytes held by the request or as chunks
 * from its stream or callback. Each piece of content passes through SendData, which asks
 * BeforeSendData first and then advances sent_; chunk sizes and line ends bypass both. So sent_
 * counts content alone and can be compared with ContentLength.
 */
#include "http/RequestBody.h"

#include <algorithm>

#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

constexpr std::size_t kDefaultChunkSize = 16384;

class TBodySender {
 public:
  TBodySender(TVlHttpWebRequest& request, TVlSecureConnection& connection)
      : request_(request), connection_(connection) {}

  void SendBuffer() {
    TByteView rest = request_.ContentLength < 0 ? TByteView() : request_.GetBodyBytes();
    while (!rest.empty()) {
      // Without a block size, everything goes out at once. With one of 16, 40 bytes go as 16, 16
      // and 8.
      const std::size_t count = std::min(rest.size(), GetBlockSize(rest.size()));
      SendData(rest.first(count));
      rest = rest.subspan(count);
    }
  }

  void SendChunks() {
    while (request_.ContentLength < 0 || sent_ < request_.ContentLength) {
      const TByteView chunk =
          request_.RequestStream ? ReadChunk() : request_.OnGetNextChunkData(request_);
      // An empty chunk would be written as the end mark, which has to come just once, behind the
      // loop.
      if (chunk.empty()) break;
      SendText(ToHex(chunk.size()) + "\r\n");
      SendData(chunk);
      SendText("\r\n");
    }
    SendText("0\r\n\r\n");
  }

 private:
  std::size_t GetBlockSize(std::size_t otherwise) const {
    return request_.SendBlockSize > 0 ? static_cast<std::size_t>(request_.SendBlockSize)
                                      : otherwise;
  }

  TByteView ReadChunk() {
    buffer_.resize(GetBlockSize(kDefaultChunkSize));
    std::span<std::uint8_t> target(buffer_);
    // The loop in SendChunks has checked that something is left, so the difference is positive
    // here.
    if (request_.ContentLength >= 0)
      target = target.first(static_cast<std::size_t>(std::min<std::int64_t>(
          request_.ContentLength - sent_, static_cast<std::int64_t>(target.size()))));
    // The view points into buffer_ and holds until the next call resizes or refills it.
    return target.first(request_.RequestStream->Read(target));
  }

  void SendData(TByteView data) {
    bool cancel = false;
    request_.BeforeSendData(sent_, request_.ContentLength, cancel);
    // Earlier pieces are already out by then, so the message on the connection stays incomplete.
    if (cancel) throw OperationCanceledException("Data sending canceled");
    connection_.Write(data);
    sent_ += static_cast<std::int64_t>(data.size());
  }

  void SendText(std::string_view text) { connection_.Write(AsBytes(text)); }

  static std::string ToHex(std::size_t number) {
    std::string digits;
    // Digits are put in front, lowest first: 26 gives "A", then "1A". Zero would give an empty
    // text, but SendChunks stops before that.
    for (; number > 0; number /= 16) digits.insert(digits.begin(), "0123456789ABCDEF"[number % 16]);
    return digits;
  }

  TVlHttpWebRequest& request_;
  TVlSecureConnection& connection_;
  std::int64_t sent_ = 0;
  TBytes buffer_;
};

}  // namespace

void SendRequestBody(TVlHttpWebRequest& request, TVlSecureConnection& connection) {
  if (!HasRequestBody(request.Method)) return;
  TBodySender sender(request, connection);
  if (request.SendChunked)
    sender.SendChunks();
  else
    sender.SendBuffer();
}

}  // namespace vornask
