#include "tls/extensions/ExtensionTable.h"

#include <algorithm>
#include <iterator>

#include "tls/extensions/FlagExtensions.h"
#include "tls/extensions/GreaseExtension.h"
#include "tls/extensions/KeyExchangeExtensions.h"
#include "tls/extensions/NameExtensions.h"
#include "tls/extensions/ResumptionExtensions.h"
#include "tls/extensions/SignatureAlgorithmsExtension.h"
#include "tls/extensions/SizeExtensions.h"
#include "tls/extensions/VersionExtensions.h"

namespace vornask {
namespace {

using enum TExtensionPlace;

template <class Extension>
constexpr TExtensionRow Row(std::string_view className, TExtensionPlaces places) {
  return {Extension::kType, className,
          []() -> std::unique_ptr<TTLSHelloExtension> { return std::make_unique<Extension>(); },
          places};
}
#define VL_EXTENSION(Extension, ...) Row<Extension>(#Extension, {__VA_ARGS__})

// The messages are those of RFC 8446, 4.2; below TLS 1.3 all answers stand in the ServerHello.
constexpr TExtensionRow kExtensions[] = {
    VL_EXTENSION(TTLSServerNameExtension, ClientHello, EncryptedExtensions),
    VL_EXTENSION(TTLSMaxFragmentLengthExtension, ClientHello, EncryptedExtensions),
    VL_EXTENSION(TTLSRecordSizeLimitExtension, ClientHello, EncryptedExtensions),
    VL_EXTENSION(TTLSExtendedMasterSecretExtension, ClientHello),
    VL_EXTENSION(TTLSSessionTicketExtension, ClientHello),
    VL_EXTENSION(TTLSSignatureAlgorithmsExtension, ClientHello, CertificateRequest),
    VL_EXTENSION(TTLSCertificateStatusRequestExtension, ClientHello, CertificateRequest),
    VL_EXTENSION(TTLSSignedCertificateTimestampExtension, ClientHello, CertificateRequest),
    VL_EXTENSION(TTLSApplicationLayerProtocolNegotiationExtension, ClientHello,
                 EncryptedExtensions),
    VL_EXTENSION(TTLSChannelIdExtension, ClientHello, EncryptedExtensions),
    VL_EXTENSION(TTLSSupportedGroupsExtension, ClientHello, EncryptedExtensions),
    VL_EXTENSION(TTLSEllipticCurvePointFormatsExtension, ClientHello),
    VL_EXTENSION(TTLSRenegotiationIndicationExtension, ClientHello),
    VL_EXTENSION(TTLSClientHelloPaddingExtension, ClientHello),
    VL_EXTENSION(TTLSSupportedVersionsExtension, ClientHello, ServerHello, HelloRetryRequest),
    VL_EXTENSION(TTLSPskKeyExchangeModesExtension, ClientHello),
    VL_EXTENSION(TTLSPreSharedKeyExtension, ClientHello, ServerHello),
    VL_EXTENSION(TTLSEarlyDataExtension, ClientHello, EncryptedExtensions, NewSessionTicket),
    VL_EXTENSION(TTLSCookieExtension, ClientHello, HelloRetryRequest),
    VL_EXTENSION(TTLSSignatureAlgorithmsCertExtension, ClientHello, CertificateRequest),
    VL_EXTENSION(TTLSKeyShareExtension, ClientHello, ServerHello, HelloRetryRequest),
    VL_EXTENSION(TTLSPostHandshakeAuthExtension, ClientHello),
    VL_EXTENSION(TTLSGreaseExtension, ClientHello, CertificateRequest, NewSessionTicket),
    VL_EXTENSION(TTLSUnknownExtension, ClientHello, EncryptedExtensions, CertificateRequest,
                 NewSessionTicket),
};
#undef VL_EXTENSION

}  // namespace

const TExtensionRow& GetExtensionRow(TTLSExtensionType type) {
  const auto found = std::find_if(std::begin(kExtensions), std::end(kExtensions),
                                  [&](const TExtensionRow& row) { return row.Type == type; });
  return found == std::end(kExtensions) ? *std::rbegin(kExtensions) : *found;
}

const TExtensionRow& FindExtensionRow(std::uint16_t code) {
  return GetExtensionRow(IsGreaseCode(code) ? TTLSExtensionType::etGrease
                                            : static_cast<TTLSExtensionType>(code));
}

}  // namespace vornask
