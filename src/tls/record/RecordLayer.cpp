#include "tls/record/RecordLayer.h"

#include <algorithm>

namespace vornask {

namespace {

constexpr std::size_t kFlushAt = 64 * 1024;
// Some records, so that a transport with much data needs few calls, and one that began before.
constexpr std::size_t kReadAhead = 3 * (MaxRecordText + MaxRecordOverhead);

// How much longer than its text a record may be. RFC 8446, 5.2, and more than any older suite adds.
std::size_t MaxExpansion(TVlSSLProtocol protocol) {
  return protocol == TVlSSLProtocol::spTls13 ? 256 : 1024;
}

}  // namespace

void TRecordLayer::SetProtocol(TVlSSLProtocol protocol) {
  const std::lock_guard guard(writeLock_);
  plain_ = TRecordProtection::Create({.Protocol = protocol});
}

void TRecordLayer::SetLocalKeys(const TRecordKeys& keys) {
  const std::lock_guard guard(writeLock_);
  local_ = TRecordProtection::Create(keys);
  localKeys_ = keys.Protocol;
}

void TRecordLayer::SetRemoteKeys(const TRecordKeys& keys) {
  remote_ = TRecordProtection::Create(keys);
  remoteKeys_ = keys.Protocol;
}

void TRecordLayer::SetMaxSentLength(std::size_t length) {
  const std::lock_guard guard(writeLock_);
  maxSent_ = std::clamp<std::size_t>(length, 1, MaxRecordText);
}

void TRecordLayer::Queue(TVlContentType type, TByteView data) {
  const std::lock_guard guard(writeLock_);
  const bool isPlain = !localKeys_ || (localKeys_ == TVlSSLProtocol::spTls13 &&
                                       type == TVlContentType::ctChangeCipherSpec);
  TRecordProtection& protection = isPlain ? *plain_ : *local_;
  do {
    const TByteView text = data.first(std::min(data.size(), maxSent_));
    data = data.subspan(text.size());
    const std::size_t needed = outgoingEnd_ + text.size() + MaxRecordOverhead;
    if (outgoing_.size() < needed) outgoing_.resize(needed);
    outgoingEnd_ += protection.Protect(type, text, std::span(outgoing_).subspan(outgoingEnd_));
    if (outgoingEnd_ >= kFlushAt) Flush();
  } while (!data.empty());
}

void TRecordLayer::Flush() {
  const std::lock_guard guard(writeLock_);
  if (outgoingEnd_ == 0) return;
  // Forgotten before it is sent: after a failure nobody knows how much of it left.
  const TByteView records = std::span(outgoing_).first(std::exchange(outgoingEnd_, 0));
  send_(records);
}

std::span<std::uint8_t> TRecordLayer::GetSpace() {
  if (incoming_.empty()) incoming_.resize(kReadAhead);
  if (incoming_.size() - incomingEnd_ < MaxRecordText + MaxRecordOverhead) {
    std::copy(incoming_.begin() + incomingBegin_, incoming_.begin() + incomingEnd_,
              incoming_.begin());
    incomingEnd_ -= std::exchange(incomingBegin_, 0);
  }
  return std::span(incoming_).subspan(incomingEnd_);
}

// The length of the whole record. Already the header ends a session that can't be one, lest it
// waits for the rest of what only looks like a long record.
std::size_t TRecordLayer::CheckHeader(TByteView header) const {
  if (TVlLayersHelper::ContentTypeFromCode(header[0]) == TVlContentType::ctUnknown)
    SendAlert(TVlAlertDescription::adUnexpectedMessage, TVlErrorCode::seUnknownMessageType);
  const std::size_t length = header[3] * std::size_t{256} + header[4];
  if (length > GetMaxReceived() + (remoteKeys_ ? MaxExpansion(*remoteKeys_) : 0))
    SendAlert(TVlAlertDescription::adRecordOverflow, TVlErrorCode::seInvalidMessageLength);
  return RecordHeaderSize + length;
}

// Under the keys of TLS 1.3 two records may be plain: the ChangeCipherSpec for old middleboxes
// (RFC 8446, D.4), and the alert of a peer that didn't get as far as its own keys. The latter can
// only end the session with an error; a plain close_notify would let anybody cut the data short.
bool TRecordLayer::IsPlain(TByteView record) const {
  if (remoteKeys_ != TVlSSLProtocol::spTls13) return !remoteKeys_;
  const TVlContentType type = TVlLayersHelper::ContentTypeFromCode(record[0]);
  return type == TVlContentType::ctChangeCipherSpec ||
         (type == TVlContentType::ctAlert && remote_->GetSequence() == 0 &&
          record.size() == RecordHeaderSize + 2 &&
          record[RecordHeaderSize] == WireCode(TVlAlertLevel::alFatal));
}

std::optional<TReceivedRecord> TRecordLayer::ReadRecord() {
  const auto received = std::span(incoming_).subspan(incomingBegin_, incomingEnd_ - incomingBegin_);
  if (received.size() < RecordHeaderSize) return {};
  const std::size_t size = CheckHeader(received.first(RecordHeaderSize));
  if (received.size() < size) return {};
  const std::span<std::uint8_t> record = received.first(size);
  incomingBegin_ += size;

  TReceivedRecord result{};
  const auto text = (IsPlain(record) ? *plainRemote_ : *remote_).Unprotect(result.Type, record);
  if (!text) SendAlert(TVlAlertDescription::adBadRecordMac, TVlErrorCode::seCorruptMessage);
  if (text->size() > GetMaxReceived())
    SendAlert(TVlAlertDescription::adRecordOverflow, TVlErrorCode::seInvalidMessageLength);
  result.Text = *text;
  return result;
}

}  // namespace vornask
