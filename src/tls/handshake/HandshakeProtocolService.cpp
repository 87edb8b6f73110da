/*
 * Holds the transcript and master secret for the version services, and gives them the plain
 * certificate list that a version may override. Messages are appended whole, and a change of
 * version moves both on.
 */
#include "tls/handshake/HandshakeProtocolService.h"

#include <utility>

namespace vornask {

void THandshakeProtocolService::ContinueFrom(THandshakeProtocolService& previous) {
  // Exchanged rather than copied, so the service that is given up keeps neither.
  transcript_ = std::exchange(previous.transcript_, {});
  masterSecret_ = std::exchange(previous.masterSecret_, {});
}

void THandshakeProtocolService::AddToTranscript(TByteView message) {
  transcript_.insert(transcript_.end(), message.begin(), message.end());
}

void THandshakeProtocolService::ClearSecrets() {
  transcript_ = {};
  masterSecret_ = {};
}

// What a version without key updates answers to one.
void THandshakeProtocolService::UpdateTrafficSecret(bool) {
  SendAlert(TVlAlertDescription::adUnexpectedMessage, TVlErrorCode::seUnexpectedPacketType);
}

void THandshakeProtocolService::WriteCertificate(THandshakeMessage& message,
                                                 std::span<const TByteView> chain) {
  // Lengths are nested: one certificate of 500 bytes gives 00 01 F7, then 00 01 F4, then its
  // bytes.
  message.Writer.WriteVector(3, [&] {
    for (const TByteView certificate : chain)
      message.Writer.WriteVector(3, [&] { message.Writer.WriteBytes(certificate); });
  });
}

std::vector<TByteView> THandshakeProtocolService::ReadCertificate(THandshakeMessage& message) {
  std::vector<TByteView> chain;
  TByteReader list = message.Reader.ReadPart(message.Reader.Read<std::uint32_t, 3>());
  while (!list.AtEnd()) chain.push_back(list.ReadBytes(list.Read<std::uint32_t, 3>()));
  return chain;
}

}  // namespace vornask
