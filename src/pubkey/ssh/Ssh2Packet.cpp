/*
 * Frames payloads into SSH 2 packets for sending and takes received bytes apart again. Build pads,
 * authenticates and encrypts one payload into a buffer that Send writes out. On the way in,
 * ProcessData calls TryParsePacket until a packet is incomplete; ReadLength settles the size, then
 * Open verifies, decrypts and strips the padding. The size found is kept between calls, because in
 * the classic order the first block is decrypted in place and must not be decrypted again.
 */
#include "pubkey/ssh/Ssh2Packet.h"

#include <algorithm>
#include <array>

#include "crypto/Secret.h"
#include "foundation/ByteReader.h"
#include "foundation/VlErrors.h"
#include "pubkey/ssh/PlainSocket.h"

namespace vornask {
namespace {

constexpr std::size_t kLengthSize = 4, kHeadSize = 5;  // with the length of the padding
// The block size of 8 holds without a cipher too, and for ciphers that report a smaller one.
constexpr std::size_t kLeastBlockSize = 8, kLeastPadding = 4;

// Big-endian, so 300 becomes 0, 0, 1, 44. Bits above the 32nd are dropped, which the callers'
// values never reach.
std::array<std::uint8_t, kLengthSize> ToBytes(std::size_t number) {
  return {static_cast<std::uint8_t>(number >> 24), static_cast<std::uint8_t>(number >> 16),
          static_cast<std::uint8_t>(number >> 8), static_cast<std::uint8_t>(number)};
}

}  // namespace

std::size_t TSsh2Protection::GetBlockSize() const {
  return Cipher ? std::max(Cipher->GetBlockSize(), kLeastBlockSize) : kLeastBlockSize;
}

// The MAC runs over the sequence number, then the packet. Without a Mac the result is empty, so
// nothing is appended or compared.
TBytes TSsh2Protection::ComputeMac(std::uint32_t sequenceNumber, TByteView packet) const {
  if (!Mac) return {};
  Mac->Initialize();
  Mac->TransformBlock(ToBytes(sequenceNumber));
  return Mac->TransformFinalBlock(packet);
}

void TSsh2Packet::Build(TByteView payload, std::uint32_t sequenceNumber) {
  const std::size_t blockSize = protection_.GetBlockSize(), plainSize = protection_.GetPlainSize();
  // With blocks of 8 and 10 bytes of payload, 15 % 8 leaves 7, so padding is 1, raised to 9: 24
  // bytes in all. With encrypt-then-MAC the length field doesn't count: 11 % 8 is 3, padding 5,
  // and 16 of the 20 bytes are encrypted.
  std::size_t padding = blockSize - (kHeadSize - plainSize + payload.size()) % blockSize;
  if (padding < kLeastPadding) padding += blockSize;
  const std::size_t size = kHeadSize + payload.size() + padding;
  if (size - kLengthSize > kMaxSshPacketSize)
    throw EVlError::CreateFmt(TVlErrorCode::seInvalidPacketSize, size - kLengthSize);

  bytes_.clear();
  bytes_.reserve(size + protection_.GetMacSize());
  const auto length = ToBytes(size - kLengthSize);
  bytes_.insert(bytes_.end(), length.begin(), length.end());
  bytes_.push_back(static_cast<std::uint8_t>(padding));
  bytes_.insert(bytes_.end(), payload.begin(), payload.end());
  bytes_.resize(size);
  TVlRandom::Random(std::span(bytes_).last(padding));

  TBytes mac;
  // The classic MAC needs the plain bytes, so it comes before Encrypt; the other covers the
  // encrypted ones, so it comes after.
  if (!protection_.EncryptThenMac) mac = protection_.ComputeMac(sequenceNumber, bytes_);
  if (protection_.Cipher) protection_.Cipher->Encrypt(std::span(bytes_).subspan(plainSize));
  if (protection_.EncryptThenMac) mac = protection_.ComputeMac(sequenceNumber, bytes_);
  bytes_.insert(bytes_.end(), mac.begin(), mac.end());
}

void TSsh2Packet::Send(TPlainSocket& socket) const { socket.Send(bytes_); }

std::size_t TSsh2DataHandler::ProcessData(TDataPacket& received) {
  std::size_t needed = 0;
  if (isBroken_) {
    received.Take(received.GetUnread().size());
    return 0;
  }
  try {
    while (const auto payload = TryParsePacket(received, needed))
      OnPacket(TSSHDataReader(*payload));
  } catch (const EVlError& error) {
    // Also reached when OnPacket throws an EVlError. What is left in the buffer is dropped by the
    // next call.
    isBroken_ = true;
    OnError(error);
    return 0;
  }
  return needed;
}

std::optional<TByteView> TSsh2DataHandler::TryParsePacket(TDataPacket& received,
                                                          std::size_t& needed) {
  needed = 0;
  const std::span<std::uint8_t> unread = received.GetUnread();
  // A packetSize_ other than 0 means an earlier call read the length, so ReadLength must not run
  // again.
  if (unread.empty() || (packetSize_ == 0 && !ReadLength(unread, needed))) return std::nullopt;
  const std::size_t whole = packetSize_ + protection_.GetMacSize();
  if (unread.size() < whole) {
    needed = whole - unread.size();
    return std::nullopt;
  }
  const TByteView payload =
      Open(unread.first(packetSize_), unread.subspan(packetSize_, whole - packetSize_));
  received.Take(whole);
  packetSize_ = 0;
  // Only after Open, whose MAC check uses the number of this packet. It runs on when the
  // protection changes.
  ++sequenceNumber_;
  return payload;
}

// False while too little of the packet is there to know.
bool TSsh2DataHandler::ReadLength(std::span<std::uint8_t> unread, std::size_t& needed) {
  const std::size_t blockSize = protection_.GetBlockSize(), plainSize = protection_.GetPlainSize();
  const bool isHidden = protection_.Cipher && !protection_.EncryptThenMac;
  const std::size_t firstSize = isHidden ? blockSize : kLengthSize;
  if (unread.size() < firstSize) {
    needed = firstSize - unread.size();
    return false;
  }
  if (isHidden) protection_.Cipher->Decrypt(unread.first(firstSize));
  const std::size_t length = TSSHDataReader(unread).ReadUInt32();
  const std::size_t size = length + kLengthSize;
  const bool isInBlocks = size >= plainSize + blockSize && (size - plainSize) % blockSize == 0;
  // A length of at least 1 gives 5 bytes or more, so Open can read the padding length and subtract
  // the head.
  if (length == 0 || length > kMaxSshPacketSize || (protection_.Cipher && !isInBlocks))
    throw EVlError::CreateFmt(TVlErrorCode::seInvalidPacketSize, length);
  packetSize_ = size;
  return true;
}

TByteView TSsh2DataHandler::Open(std::span<std::uint8_t> packet, TByteView mac) {
  const auto checkMac = [&] {
    if (!EqualSecrets(protection_.ComputeMac(sequenceNumber_, packet), mac))
      throw EVlError(TVlErrorCode::seHashVerificationNotCorrespond);
  };
  if (protection_.EncryptThenMac) checkMac();
  // Skips what is plain by now: the length field, or the first block that ReadLength decrypted.
  if (protection_.Cipher)
    protection_.Cipher->Decrypt(packet.subspan(
        protection_.EncryptThenMac ? protection_.GetPlainSize() : protection_.GetBlockSize()));
  if (!protection_.EncryptThenMac) checkMac();

  const std::size_t padding = packet[kLengthSize], content = packet.size() - kHeadSize;
  // More padding than content would make the subtraction below wrap around. Equal sizes give an
  // empty payload.
  if (padding < kLeastPadding || padding > content)
    throw EVlError::CreateFmt(TVlErrorCode::seInvalidPaddingSize, padding);
  return packet.subspan(kHeadSize, content - padding);
}

}  // namespace vornask
