/*
 * Translates between wire codes and the engine's enumerations, and chooses protocol versions.
 * Unknown record and handshake codes become a marker value instead of an error, which leaves the
 * reaction to the caller. The version functions rely on TVlSSLProtocol ascending from spSsl3 as 0
 * without gaps.
 */
#include "tls/types/VlSSLTypes.h"

namespace vornask {

TVlContentType TVlLayersHelper::ContentTypeFromCode(std::uint8_t code) {
  // The known codes run from 20 to 24 without a gap, so two comparisons are enough.
  const bool isKnown = code >= WireCode(TVlContentType::ctChangeCipherSpec) &&
                       code <= WireCode(TVlContentType::ctHeartBeat);
  return isKnown ? static_cast<TVlContentType>(code) : TVlContentType::ctUnknown;
}

TVlHandshakeType TVlLayersHelper::HandshakeTypeFromCode(std::uint8_t code) {
  // The codes have gaps, and the enumeration also holds internal states. Those are left out on
  // purpose of the list below: a received 203 becomes htNothing, not htShuttedDown.
  switch (const auto type = static_cast<TVlHandshakeType>(code)) {
    case TVlHandshakeType::htHelloRequest:
    case TVlHandshakeType::htClientHello:
    case TVlHandshakeType::htServerHello:
    case TVlHandshakeType::htNewSessionTicket:
    case TVlHandshakeType::htEndOfEarlyData:
    case TVlHandshakeType::htEncryptedExtensions:
    case TVlHandshakeType::htCertificate:
    case TVlHandshakeType::htServerKeyExchange:
    case TVlHandshakeType::htCertificateRequest:
    case TVlHandshakeType::htServerHelloDone:
    case TVlHandshakeType::htCertificateVerify:
    case TVlHandshakeType::htClientKeyExchange:
    case TVlHandshakeType::htFinished:
    case TVlHandshakeType::htCertificateStatus:
    case TVlHandshakeType::htKeyUpdate:
    case TVlHandshakeType::htMessageHash:
      return type;
    default:
      return TVlHandshakeType::htNothing;
  }
}

void SendAlert(TVlAlertDescription alert, TVlErrorCode code) { throw EVlAlertError(alert, code); }

bool TVlSSLVersionHelper::ChooseProtocol(TVlSSLProtocols enabled, TVlSSLProtocol requested,
                                         TVlSSLProtocol& chosen) {
  // Counts down in an int, which can go below zero and end the loop. With spTls1 and spTls12
  // enabled and spTls11 requested, it tries 2, then 1, and chooses spTls1. When nothing fits,
  // chosen is left at spSsl3 and means nothing.
  for (int version = static_cast<int>(requested); version >= 0; --version) {
    chosen = static_cast<TVlSSLProtocol>(version);
    if (enabled.Contains(chosen)) return true;
  }
  return false;
}

TVlSSLProtocol TVlSSLVersionHelper::NegotiateProtocol(TVlSSLProtocols enabled,
                                                      TVlSSLProtocol requested) {
  TVlSSLProtocol chosen;
  if (!ChooseProtocol(enabled, requested, chosen))
    throw EVlError(TVlErrorCode::seNotAgreeOnProtocol);
  return chosen;
}

TVlSSLProtocol TVlSSLVersionHelper::WireVersionToProtocol(std::uint16_t version) {
  // Higher numbers count as TLS 1.2 too, so 0x0304 doesn't give spTls13 here.
  if (version >= 0x0303) return TVlSSLProtocol::spTls12;
  if (version == 0x0302) return TVlSSLProtocol::spTls11;
  if (version == 0x0301) return TVlSSLProtocol::spTls1;
  return TVlSSLProtocol::spSsl3;
}

std::uint16_t TVlSSLVersionHelper::ProtocolToWireVersion(TVlSSLProtocol protocol) {
  if (protocol == TVlSSLProtocol::spTls13) protocol = TVlSSLProtocol::spTls12;
  // The enumerator's value is the low byte: spTls11 is 2 and gives 0x0302.
  return static_cast<std::uint16_t>(0x0300 + static_cast<int>(protocol));
}

TVlSSLProtocol TVlSSLVersionHelper::LowestProtocol(TVlSSLProtocols enabled) {
  // The list must stay in ascending order, since the first enabled version is returned.
  for (const TVlSSLProtocol protocol :
       {TVlSSLProtocol::spSsl3, TVlSSLProtocol::spTls1, TVlSSLProtocol::spTls11,
        TVlSSLProtocol::spTls12, TVlSSLProtocol::spTls13}) {
    if (enabled.Contains(protocol)) return protocol;
  }
  return TVlSSLProtocol::spSsl3;
}

TVlSSLProtocol TVlSSLVersionHelper::HighestProtocol(TVlSSLProtocols enabled) {
  TVlSSLProtocol chosen;
  // An empty set also gives spSsl3, so the result alone doesn't show that this version is enabled.
  return ChooseProtocol(enabled, TVlSSLProtocol::spTls13, chosen) ? chosen : TVlSSLProtocol::spSsl3;
}

// The extern declarations in the header give these constants external linkage; constexpr alone
// would keep them within this file.
constexpr std::array<std::uint8_t, 32> kHelloRetryRequestRandom = {
    0xCF, 0x21, 0xAD, 0x74, 0xE5, 0x9A, 0x61, 0x11, 0xBE, 0x1D, 0x8C, 0x02, 0x1E, 0x65, 0xB8, 0x91,
    0xC2, 0xA2, 0x11, 0x16, 0x7A, 0xBB, 0x8C, 0x5E, 0x07, 0x9E, 0x09, 0xE2, 0xC8, 0xA8, 0x33, 0x9C};
constexpr std::array<std::uint8_t, 8> kDowngradeToTls12 = {'D', 'O', 'W', 'N', 'G', 'R', 'D', 1};
constexpr std::array<std::uint8_t, 8> kDowngradeBelowTls12 = {'D', 'O', 'W', 'N', 'G', 'R', 'D', 0};

}  // namespace vornask
