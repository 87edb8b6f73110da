/*
 * Turns errors into alerts for the peer: an error that carries an alert keeps it, other errors of
 * the library go by their code, and exceptions of foreign types become an internal error. The
 * level follows from the alert alone, and whatever isn't listed as a warning is fatal.
 */
#include "tls/Alerts.h"

namespace vornask {

using enum TVlAlertDescription;

TVlAlertLevel GetAlertLevel(TVlAlertDescription alert) {
  switch (alert) {
    case adCloseNotify:
    case adUserCanceled:
    case adNoRenegotiation:
      return TVlAlertLevel::alWarning;
    default:
      return TVlAlertLevel::alFatal;
  }
}

TVlAlertDescription GetAlertFor(const std::exception& error) {
  if (const auto* alert = dynamic_cast<const EVlAlertError*>(&error)) return alert->Alert;
  const auto* known = dynamic_cast<const EVlError*>(&error);
  if (known == nullptr) return adInternalError;
  switch (known->ErrorCode) {
    case TVlErrorCode::seInvalidMessage:
      return adDecodeError;
    case TVlErrorCode::seNotAgreeOnProtocol:
      return adProtocolVersion;
    case TVlErrorCode::seInternalError:
      return adInternalError;
    default:
      return adHandshakeFailure;
  }
}

}  // namespace vornask
