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

std::size_t GetRecordSize(TByteView header) {
  return RecordHeaderSize + header[3] * std::size_t{256} + header[4];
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
    ReserveOutgoing(outgoingEnd_ + text.size() + MaxRecordOverhead);
    outgoingEnd_ += protection.Protect(
        type, text, {outgoing_.get() + outgoingEnd_, outgoingSize_ - outgoingEnd_});
    if (outgoingEnd_ >= kFlushAt) Flush();
  } while (!data.empty());
}

void TRecordLayer::ReserveOutgoing(std::size_t size) {
  if (size <= outgoingSize_) return;
  outgoingSize_ = std::max(size, 2 * outgoingSize_);
  auto larger = std::make_unique_for_overwrite<std::uint8_t[]>(outgoingSize_);
  std::copy_n(outgoing_.get(), outgoingEnd_, larger.get());
  outgoing_ = std::move(larger);
}

void TRecordLayer::Flush() {
  const std::lock_guard guard(writeLock_);
  if (outgoingEnd_ == 0) return;
  // Forgotten before it is sent: after a failure nobody knows how much of it left.
  send_({outgoing_.get(), std::exchange(outgoingEnd_, 0)});
}

std::span<std::uint8_t> TRecordLayer::GetSpace() {
  if (!incoming_) incoming_ = std::make_unique_for_overwrite<std::uint8_t[]>(kReadAhead);
  if (kReadAhead - incomingEnd_ < MaxRecordText + MaxRecordOverhead) {
    const auto received = GetReceived();
    std::copy(received.begin(), received.end(), incoming_.get());
    incomingEnd_ -= std::exchange(incomingBegin_, 0);
  }
  const std::span space(incoming_.get() + incomingEnd_, kReadAhead - incomingEnd_);
  if (readsAhead_) return space;
  const TByteView begun = GetReceived();
  const std::size_t size =
      begun.size() < RecordHeaderSize ? RecordHeaderSize : GetRecordSize(begun);
  return space.first(size - begun.size());
}

// The length of the whole record. Already the header ends a session that can't be one, lest it
// waits for the rest of what only looks like a long record.
std::size_t TRecordLayer::CheckHeader(TByteView header) const {
  if (TVlLayersHelper::ContentTypeFromCode(header[0]) == TVlContentType::ctUnknown)
    SendAlert(TVlAlertDescription::adUnexpectedMessage, TVlErrorCode::seUnknownMessageType);
  const std::size_t size = GetRecordSize(header);
  const auto keys = earlyDataLeft_ > 0 ? TVlSSLProtocol::spTls13 : remoteKeys_;
  if (size > RecordHeaderSize + GetMaxReceived() + (keys ? MaxExpansion(*keys) : 0))
    SendAlert(TVlAlertDescription::adRecordOverflow, TVlErrorCode::seInvalidMessageLength);
  return size;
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
          record[RecordHeaderSize] == WireCode(TVlAlertLevel::alFatal) &&
          record[RecordHeaderSize + 1] != WireCode(TVlAlertDescription::adCloseNotify));
}

// Empty until all of it is there.
std::span<std::uint8_t> TRecordLayer::TakeRecord() {
  const auto received = GetReceived();
  if (received.size() < RecordHeaderSize) return {};
  const std::size_t size = CheckHeader(received.first(RecordHeaderSize));
  if (received.size() < size) return {};
  incomingBegin_ += size;
  return received.first(size);
}

bool TRecordLayer::TrySkip(TByteView record, bool isReadable) {
  if (earlyDataLeft_ < record.size() ||
      TVlLayersHelper::ContentTypeFromCode(record[0]) != TVlContentType::ctApplicationData)
    return false;
  // Without keys, a second hello is under way.
  const bool isSkipped = !remoteKeys_ || !isReadable;
  earlyDataLeft_ -= isSkipped ? record.size() : earlyDataLeft_;
  return isSkipped;
}

std::optional<TReceivedRecord> TRecordLayer::ReadRecord() {
  while (true) {
    const std::span<std::uint8_t> record = TakeRecord();
    if (record.empty()) return {};
    TReceivedRecord result{};
    const auto text = (IsPlain(record) ? *plainRemote_ : *remote_).Unprotect(result.Type, record);
    if (TrySkip(record, text.has_value())) continue;
    if (!text) SendAlert(TVlAlertDescription::adBadRecordMac, TVlErrorCode::seCorruptMessage);
    if (text->size() > GetMaxReceived())
      SendAlert(TVlAlertDescription::adRecordOverflow, TVlErrorCode::seInvalidMessageLength);
    result.Text = *text;
    return result;
  }
}

}  // namespace vornask
