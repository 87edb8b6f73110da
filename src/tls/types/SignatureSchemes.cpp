/*
 * Holds the table of signature schemes, handed out whole for offering and searched by wire code
 * for what a peer names.
 */
#include "tls/types/SignatureSchemes.h"

namespace vornask {
namespace {

using enum TVlSSLSignatureScheme;
using enum TVlHashAlgorithm;
using enum TVlAsymmetricAlgorithm;
using enum TVlPaddingMode;
using enum TVlKExNamedGroupType;

// The order of the rows is the order of the offer, so moving one changes the preference. RSAE and
// PSS rows with the same hash sign alike and differ in the key's certificate: pmPKCS1 or pmPSS.
// Empty braces in the last column mean that no curve is tied to the scheme.
constexpr TSignatureSchemeParams kSchemes[] = {
    {ssRSA_PKCS1_SHA256, haSHA2_256, aaRSA, pmPKCS1, pmNone, {}},
    {ssRSA_PKCS1_SHA384, haSHA2_384, aaRSA, pmPKCS1, pmNone, {}},
    {ssRSA_PKCS1_SHA512, haSHA2_512, aaRSA, pmPKCS1, pmNone, {}},
    {ssECDSA_SECP256r1_SHA256, haSHA2_256, aaEC, pmNone, pmNone, kex_secp256r1},
    {ssECDSA_SECP384r1_SHA384, haSHA2_384, aaEC, pmNone, pmNone, kex_secp384r1},
    {ssECDSA_SECP521r1_SHA512, haSHA2_512, aaEC, pmNone, pmNone, kex_secp521r1},
    {ssRSA_PSS_RSAE_SHA256, haSHA2_256, aaRSA, pmPSS, pmPKCS1, {}},
    {ssRSA_PSS_RSAE_SHA384, haSHA2_384, aaRSA, pmPSS, pmPKCS1, {}},
    {ssRSA_PSS_RSAE_SHA512, haSHA2_512, aaRSA, pmPSS, pmPKCS1, {}},
    {ssRSA_PSS_PSS_SHA256, haSHA2_256, aaRSA, pmPSS, pmPSS, {}},
    {ssRSA_PSS_PSS_SHA384, haSHA2_384, aaRSA, pmPSS, pmPSS, {}},
    {ssRSA_PSS_PSS_SHA512, haSHA2_512, aaRSA, pmPSS, pmPSS, {}},
    {ssRSA_PKCS1_SHA1, haSHA1, aaRSA, pmPKCS1, pmNone, {}},
    {ssECDSA_SHA1, haSHA1, aaEC, pmNone, pmNone, {}},
    {ssEd25519, haNone, aaEC, pmNone, pmNone, {}},
};

}  // namespace

std::span<const TSignatureSchemeParams> SignatureSchemeParams() { return kSchemes; }

// Compares the code with the enumerators' values, which are the wire codes. The pointer leads into
// the constant table and stays valid.
const TSignatureSchemeParams* FindSignatureScheme(std::uint16_t code) {
  for (const TSignatureSchemeParams& params : kSchemes) {
    if (static_cast<std::uint16_t>(params.Scheme) == code) return &params;
  }
  return nullptr;
}

}  // namespace vornask
