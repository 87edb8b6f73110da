// The enumerations with their codes, and tables of suites, groups, schemes, extensions.
#pragma once

#include <cstdint>

#include "foundation/VlErrors.h"

namespace vornask {

enum class TVlSSLProtocol : std::uint8_t { spSsl3, spTls1, spTls11, spTls12, spTls13 };
enum class TVlSSLCipherAlgorithm : std::uint8_t;  // caNone, then the 46 suites
enum class TVlContentType : std::uint8_t;
enum class TVlHandshakeType : std::uint8_t;
enum class TVlAlertDescription : std::uint8_t;
class EVlAlertError : public EVlError {
 public:
  EVlAlertError(TVlAlertDescription alert, TVlErrorCode code) : EVlError(code), Alert(alert) {}
  TVlAlertDescription Alert;
};
[[noreturn]] void SendAlert(TVlAlertDescription alert,
                            TVlErrorCode code);  // throws it; the controller sends
struct TVlSSLSessionInfo;   // a value; shares the peer's certificate and knows how it was checked
struct TVlSecurityOptions;  // a value; one for each connection, extension lists included
class THandshakeMessage;    // a type with a TByteWriter or a TByteReader,: writer and reader
class TTLSHelloExtensions;

}  // namespace vornask
