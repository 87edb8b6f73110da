// The vocabulary of the TLS engine: versions, record and message types, alerts, each with its code
// on the wire, and the error that says which alert to send. Cipher suites, groups and signature
// schemes have tables of their own beside this file.
#pragma once

#include <array>
#include <cstdint>

#include "foundation/Bytes.h"
#include "foundation/EnumSet.h"
#include "foundation/VlErrors.h"

namespace vornask {

enum class TVlSSLProtocol : std::uint8_t { spSsl3, spTls1, spTls11, spTls12, spTls13 };
using TVlSSLProtocols = TEnumSet<TVlSSLProtocol>;

enum class TVlSSLConnectionEnd : std::uint8_t { ceClient, ceServer };

enum class TVlExtendedMasterSecretMode : std::uint8_t { emsmDisable, emsmAllow, emsmRequire };

enum class TVlContentType : std::uint8_t {
  ctUnknown = 0,
  ctChangeCipherSpec = 20,
  ctAlert = 21,
  ctHandshake = 22,
  ctApplicationData = 23,
  ctHeartBeat = 24
};

enum class TVlHandshakeType : std::uint8_t {
  htHelloRequest = 0,
  htClientHello = 1,
  htServerHello = 2,
  htNewSessionTicket = 4,
  htEndOfEarlyData = 5,
  htEncryptedExtensions = 8,
  htCertificate = 11,
  htServerKeyExchange = 12,
  htCertificateRequest = 13,
  htServerHelloDone = 14,
  htCertificateVerify = 15,
  htClientKeyExchange = 16,
  htFinished = 20,
  htCertificateStatus = 22,
  htKeyUpdate = 24,
  htMessageHash = 254,  // RFC 8446, 4.4.1: stands for the first ClientHello after a retry request
  // States of a handshake layer, which never go on the wire.
  htShuttdownSent = 201,
  htShuttdownRecv = 202,
  htShuttedDown = 203,
  htChangeCipherSpec = 204,
  htNothing = 255
};

enum class TVlAlertLevel : std::uint8_t { alWarning = 1, alFatal = 2 };

enum class TVlAlertDescription : std::uint8_t {
  adCloseNotify = 0,
  adUnexpectedMessage = 10,
  adBadRecordMac = 20,
  adDecryptionFailed = 21,
  adRecordOverflow = 22,
  adDecompressionFailure = 30,
  adHandshakeFailure = 40,
  adBadCertificate = 42,
  adUnsupportedCertificate = 43,
  adCertificateRevoked = 44,
  adCertificateExpired = 45,
  adCertificateUnknown = 46,
  adIllegalParameter = 47,
  adUnknownCa = 48,
  adAccessDenied = 49,
  adDecodeError = 50,
  adDecryptError = 51,
  adExportRestriction = 60,
  adProtocolVersion = 70,
  adInsufficientSecurity = 71,
  adInternalError = 80,
  adInappropriateFallback = 86,
  adUserCanceled = 90,
  adNoRenegotiation = 100,
  adMissingExtension = 109,
  adUnsupportedExtension = 110,
  adUnrecognizedName = 112,
  adBadCertificateStatusResponse = 113,
  adUnknownPskIdentity = 115,
  adCertificateRequired = 116,
  adNoApplicationProtocol = 120
};

enum class TVlKeyUpdateRequest : std::uint8_t { kurUpdateNotRequested, kurUpdateRequested };

// The code that stands on the wire for an enumerator of this file.
template <class Enum>
constexpr std::uint8_t WireCode(Enum value) {
  return static_cast<std::uint8_t>(value);
}

struct TVlLayersHelper {
  static TVlContentType ContentTypeFromCode(std::uint8_t code);      // ctUnknown for other codes
  static TVlHandshakeType HandshakeTypeFromCode(std::uint8_t code);  // htNothing for other codes
};

// Ends a session with an alert. Whoever finds a fault throws it; the controller alone catches it,
// sends the alert and closes.
class EVlAlertError : public EVlError {
 public:
  EVlAlertError(TVlAlertDescription alert, TVlErrorCode code) : EVlError(code), Alert(alert) {}
  EVlAlertError(TVlAlertDescription alert, const EVlError& error) : EVlError(error), Alert(alert) {}
  TVlAlertDescription Alert;
};
[[noreturn]] void SendAlert(TVlAlertDescription alert, TVlErrorCode code);

struct TVlSSLVersionHelper {
  // The highest enabled version that isn't above the requested one.
  static bool ChooseProtocol(TVlSSLProtocols enabled, TVlSSLProtocol requested,
                             TVlSSLProtocol& chosen);
  // As before; seNotAgreeOnProtocol when there is none.
  static TVlSSLProtocol NegotiateProtocol(TVlSSLProtocols enabled, TVlSSLProtocol requested);
  // TLS 1.3 has the number of TLS 1.2 here; supported_versions tells them apart.
  static TVlSSLProtocol WireVersionToProtocol(std::uint16_t version);
  static std::uint16_t ProtocolToWireVersion(TVlSSLProtocol protocol);
  static TVlSSLProtocol LowestProtocol(TVlSSLProtocols enabled);  // spSsl3 for an empty set
  static TVlSSLProtocol HighestProtocol(TVlSSLProtocols enabled);
};

// RFC 8446, 4.1.3: the random of a ServerHello that is a HelloRetryRequest, and what a server that
// could speak a newer version writes into the last 8 bytes of its random.
extern const std::array<std::uint8_t, 32> kHelloRetryRequestRandom;
extern const std::array<std::uint8_t, 8> kDowngradeToTls12;
extern const std::array<std::uint8_t, 8> kDowngradeBelowTls12;

}  // namespace vornask
