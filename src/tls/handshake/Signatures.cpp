/*
 * Lists, chooses, makes and checks the signatures of handshake messages. A scheme has to suit both
 * the protocol version and the key, and the same tests serve for our own choice and for what a
 * peer sends. A signer calls ChooseSignatureScheme first and hands the result to
 * WriteSchemeSignature, which tests nothing itself.
 */
#include "tls/handshake/Signatures.h"

#include "crypto/CipherFactory.h"

namespace vornask {

namespace {

TSignatureParams MakeParams(const TSignatureSchemeParams& scheme) {
  return {.Hash = scheme.Hash,
          .Padding = scheme.Padding,
          // RFC 8446, 4.2.3: the salt is as long as the digest.
          .PSS = {.HashAlgorithm = scheme.Hash,
                  .MaskGenHashAlgorithm = scheme.Hash,
                  .SaltLength = static_cast<int>(CipherFactory::GetHashSize(scheme.Hash))}};
}

bool FitsRSA(const TSignatureSchemeParams& scheme, const TVlKey& key) {
  // A key that is restricted to PSS goes only with schemes whose certificates are PSS too, and an
  // ordinary RSA key only with the others.
  if (key.GetIsPSSOnly() != (scheme.CertificatePadding == TVlPaddingMode::pmPSS)) return false;
  // PSS needs room for the salt and the digest (RFC 8017, 9.1.1): SHA-512 is too much for 1024
  // bits.
  const std::size_t hashSize = CipherFactory::GetHashSize(scheme.Hash);
  // The encoded block has the key's bits less one, rounded up to bytes, and must hold digest, salt
  // and two bytes more. SHA-512 needs 8 * 130 - 7 = 1033 bits, but a key of 1024 offers 1023;
  // SHA-256 needs only 521.
  return scheme.Padding != TVlPaddingMode::pmPSS ||
         static_cast<std::size_t>(key.GetBitCount() - 1) >= 8 * (2 * hashSize + 2) - 7;
}

bool FitsCurve(const TSignatureSchemeParams& scheme, const TVlKey& key, TVlSSLProtocol protocol) {
  const auto curve = key.GetECName();
  const bool isEdwards = curve == TVlECName::ed25519;
  // Ed25519 goes with its own scheme and nothing else, in either direction.
  if (isEdwards != (scheme.Scheme == TVlSSLSignatureScheme::ssEd25519)) return false;
  // Only TLS 1.3 ties an ECDSA scheme to a curve. A P-384 key may sign with ecdsa_secp256r1_sha256
  // in TLS 1.2, but not in 1.3, where a scheme without a curve doesn't fit at all.
  return isEdwards || protocol != TVlSSLProtocol::spTls13 ||
         (scheme.Curve && NamedGroupToECName(*scheme.Curve) == curve);
}

// RFC 8446, 4.2.3: neither SHA-1 nor PKCS #1 signs a handshake there. We don't sign with SHA-1 in
// TLS 1.2 either.
bool FitsVersion(const TSignatureSchemeParams& scheme, TVlSSLProtocol protocol) {
  return scheme.Hash != TVlHashAlgorithm::haSHA1 &&
         (protocol != TVlSSLProtocol::spTls13 || scheme.Padding != TVlPaddingMode::pmPKCS1);
}

bool FitsKey(const TSignatureSchemeParams& scheme, const TVlKey& key, TVlSSLProtocol protocol) {
  // Comes first, as the tests below ask for things that only a key of the right kind has.
  if (scheme.KeyAlgorithm != key.GetAlgorithm()) return false;
  return scheme.KeyAlgorithm == TVlAsymmetricAlgorithm::aaRSA ? FitsRSA(scheme, key)
                                                              : FitsCurve(scheme, key, protocol);
}

}  // namespace

void WriteSignatureSchemes(TByteWriter& writer) {
  writer.WriteVector(2, [&] {
    for (const TSignatureSchemeParams& scheme : SignatureSchemeParams()) {
      // TLS 1.3 has PKCS #1 in certificates only, but there it must be listed too.
      if (scheme.Hash != TVlHashAlgorithm::haSHA1)
        writer.Write(static_cast<std::uint16_t>(scheme.Scheme));
    }
  });
}

std::vector<TVlSSLSignatureScheme> ReadSignatureSchemes(TByteReader& reader) {
  std::vector<TVlSSLSignatureScheme> schemes;
  // Codes that we don't know are passed over, since a peer may list newer ones. The order of the
  // peer is kept.
  for (TByteReader codes = reader.ReadPart(reader.Read<std::uint16_t>()); !codes.AtEnd();) {
    const auto* scheme = FindSignatureScheme(codes.Read<std::uint16_t>());
    if (scheme != nullptr) schemes.push_back(scheme->Scheme);
  }
  return schemes;
}

const TSignatureSchemeParams* ChooseSignatureScheme(const TVlKey& key,
                                                    std::span<const TVlSSLSignatureScheme> accepted,
                                                    TVlSSLProtocol protocol) {
  // The first accepted scheme that fits is taken, so the order of the list decides and not the
  // strength of the scheme.
  for (const TVlSSLSignatureScheme code : accepted) {
    const auto* scheme = FindSignatureScheme(static_cast<std::uint16_t>(code));
    if (scheme != nullptr && FitsVersion(*scheme, protocol) && FitsKey(*scheme, key, protocol))
      return scheme;
  }
  // The caller has to deal with null: the key may suit nothing that the peer accepts.
  return nullptr;
}

void WriteSchemeSignature(THandshakeMessage& message, const TSignatureSchemeParams& scheme,
                          TByteView text, const TVlKey& own) {
  message.Writer.Write(static_cast<std::uint16_t>(scheme.Scheme));
  message.Writer.WriteVector(
      2, [&] { message.Writer.WriteBytes(own.Sign(text, MakeParams(scheme))); });
}

void ReadSchemeSignature(THandshakeMessage& message, TByteView text, const TVlKey& peer,
                         TVlSSLProtocol protocol, bool takesSHA1) {
  using enum TVlAlertDescription;
  const auto* scheme = FindSignatureScheme(message.Reader.Read<std::uint16_t>());
  // Both fields are read before either is judged, so a message that is cut short fails as such.
  const TByteView signature = message.Reader.ReadBytes(message.Reader.Read<std::uint16_t>());
  if (signature.empty()) RaiseInvalidMessage();
  // Must precede the tests below, which use the scheme.
  if (scheme == nullptr) SendAlert(adDecryptError, TVlErrorCode::seInvalidSignatureSchemeAlgorithm);
  // takesSHA1 waives the rule for SHA-1 alone: PKCS #1 with SHA-256 is still refused in TLS 1.3.
  // The key has to fit in any case.
  if (!FitsVersion(*scheme, protocol) && !(takesSHA1 && scheme->Hash == TVlHashAlgorithm::haSHA1))
    SendAlert(adInsufficientSecurity,
              TVlErrorCode::seCertificateNotCorrespondToRequiredSignatureAlgorithms);
  if (!FitsKey(*scheme, peer, protocol))
    SendAlert(adDecryptError,
              TVlErrorCode::seCertificateNotCorrespondToRequiredSignatureAlgorithms);
  // Uses the parameters that signing uses, so the salt must have the length of the digest here
  // too.
  if (!peer.VerifySign(text, signature, MakeParams(*scheme)))
    SendAlert(adDecryptError, TVlErrorCode::seHashVerificationNotCorrespond);
}

}  // namespace vornask
