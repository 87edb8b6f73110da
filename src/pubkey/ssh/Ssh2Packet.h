// The binary packets of SSH 2 (RFC 4253, section 6): a length, padding, and a MAC that covers the
// plain packet or, with encrypt-then-MAC, the encrypted one behind its length in plain.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "crypto/HashAlgorithm.h"
#include "crypto/SymmetricAlgorithm.h"
#include "foundation/Bytes.h"
#include "pubkey/SSHData.h"
#include "pubkey/ssh/DataHandler.h"

namespace vornask {

class TPlainSocket;

// How one direction of a connection is protected; nothing at its start.
struct TSsh2Protection {
  std::shared_ptr<TSymmetricAlgorithm> Cipher;
  std::shared_ptr<THashAlgorithm> Mac;
  bool EncryptThenMac = false;

  std::size_t GetBlockSize() const;
  std::size_t GetMacSize() const { return Mac ? Mac->GetHashSize() : 0; }
  // What stands before the bytes that come in whole blocks.
  std::size_t GetPlainSize() const { return EncryptThenMac ? sizeof(std::uint32_t) : 0; }
  TBytes ComputeMac(std::uint32_t sequenceNumber, TByteView packet) const;
};

// Makes the packets that are sent.
class TSsh2Packet {
 public:
  void SetCipherAndMac(TSsh2Protection protection) { protection_ = std::move(protection); }

  void Build(TByteView payload, std::uint32_t sequenceNumber);
  TByteView GetBytes() const { return bytes_; }  // as they go over the line
  void Send(TPlainSocket& socket) const;

 private:
  TSsh2Protection protection_;
  TBytes bytes_;
};

// Takes the received ones apart, in whatever pieces they come.
class TSsh2DataHandler : public TDataHandler {
 public:
  // From the next packet on; also from OnPacket.
  void SetCipherAndMac(TSsh2Protection protection) { protection_ = std::move(protection); }
  std::uint32_t GetSequenceNumber() const { return sequenceNumber_; }

  // Errors go to OnError, and end it: nothing that follows a damaged packet can be trusted, and all
  // of it is passed over.
  std::size_t ProcessData(TDataPacket& received) override;
  // The payload of the next packet, which lies in `received` until more is added there. Nothing
  // while `needed` more bytes are missing. EVlError for a packet that is damaged.
  std::optional<TByteView> TryParsePacket(TDataPacket& received, std::size_t& needed);

  virtual void OnPacket(TSSHDataReader payload) = 0;

 private:
  bool ReadLength(std::span<std::uint8_t> unread, std::size_t& needed);
  TByteView Open(std::span<std::uint8_t> packet, TByteView mac);

  TSsh2Protection protection_;
  std::uint32_t sequenceNumber_ = 0;
  // Of the packet that is still coming in, its length field included; 0 before that is known. In
  // the classic order, its first block is decrypted by then.
  std::size_t packetSize_ = 0;
  bool isBroken_ = false;
};

}  // namespace vornask
