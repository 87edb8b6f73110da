// The signature schemes of TLS 1.2 and 1.3: which key signs with which digest and padding.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "crypto/Algorithms.h"
#include "tls/types/NamedGroups.h"

namespace vornask {

enum class TVlSSLSignatureScheme : std::uint16_t {  // the values are the codes on the wire
  ssRSA_PKCS1_SHA256 = 0x0401,
  ssRSA_PKCS1_SHA384 = 0x0501,
  ssRSA_PKCS1_SHA512 = 0x0601,
  ssECDSA_SECP256r1_SHA256 = 0x0403,
  ssECDSA_SECP384r1_SHA384 = 0x0503,
  ssECDSA_SECP521r1_SHA512 = 0x0603,
  ssRSA_PSS_RSAE_SHA256 = 0x0804,
  ssRSA_PSS_RSAE_SHA384 = 0x0805,
  ssRSA_PSS_RSAE_SHA512 = 0x0806,
  ssRSA_PSS_PSS_SHA256 = 0x0809,
  ssRSA_PSS_PSS_SHA384 = 0x080A,
  ssRSA_PSS_PSS_SHA512 = 0x080B,
  ssRSA_PKCS1_SHA1 = 0x0201,
  ssECDSA_SHA1 = 0x0203,
  ssEd25519 = 0x0807
};

struct TSignatureSchemeParams {
  TVlSSLSignatureScheme Scheme;
  TVlHashAlgorithm Hash;  // haNone: the key takes the whole text
  TVlAsymmetricAlgorithm KeyAlgorithm;
  TVlPaddingMode Padding;             // of the signature
  TVlPaddingMode CertificatePadding;  // what the key is for by its own identifier; pmNone: any
  // The curve that TLS 1.3 ties the scheme to; TLS 1.2 takes any for ECDSA.
  std::optional<TVlKExNamedGroupType> Curve;
};

// In the order in which they are offered.
std::span<const TSignatureSchemeParams> SignatureSchemeParams();
// Null for a code that isn't in the table.
const TSignatureSchemeParams* FindSignatureScheme(std::uint16_t code);

}  // namespace vornask
