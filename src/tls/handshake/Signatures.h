// Signatures of TLS 1.2 and 1.3, which name their scheme.
#pragma once

#include <span>

#include "foundation/Bytes.h"
#include "pubkey/VlKey.h"
#include "tls/types/HandshakeMessage.h"
#include "tls/types/SignatureSchemes.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {

// Those that we accept, as a vector of their codes.
void WriteSignatureSchemes(TByteWriter& writer);
// What a peer accepts; codes that we don't know are left out.
std::vector<TVlSSLSignatureScheme> ReadSignatureSchemes(TByteReader& reader);

// The first scheme of the peer's that the key can sign with; null when there is none.
const TSignatureSchemeParams* ChooseSignatureScheme(const TVlKey& key,
                                                    std::span<const TVlSSLSignatureScheme> accepted,
                                                    TVlSSLProtocol protocol);

// The scheme and the signature of the text.
void WriteSchemeSignature(THandshakeMessage& message, const TSignatureSchemeParams& scheme,
                          TByteView text, const TVlKey& own);
// Ends with an alert unless it is the key's, by a scheme that fits it and the version. SHA-1 is for
// old servers, which prove their key exchange with it in TLS 1.2.
void ReadSchemeSignature(THandshakeMessage& message, TByteView text, const TVlKey& peer,
                         TVlSSLProtocol protocol, bool takesSHA1 = false);

}  // namespace vornask
