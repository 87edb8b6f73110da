// Key agreement and signatures on Curve25519: X25519 of RFC 7748 and Ed25519 of RFC 8032. Whatever
// depends on a private key takes the same time for all keys. Every thread may call everything.
#pragma once

#include "crypto/Field25519.h"
#include "crypto/Secret.h"
#include "foundation/Bytes.h"

namespace vornask {

// The scalar as it was drawn; u is the peer's public key, or 9 to make the own one. 32 zeros come
// out for a peer that chose a point of small order: who agrees on a secret refuses them.
TSecretArray<32> X25519ScalarMult(T32ByteView scalar, T32ByteView u);

using TEd25519Signature = std::array<std::uint8_t, 64>;

T32Bytes Ed25519PublicKey(T32ByteView privateKey);
// Works the public key out by itself: two signatures of one message under different public keys
// would give the private key away.
TEd25519Signature Ed25519Sign(TByteView message, T32ByteView privateKey);
bool Ed25519Verify(TByteView message, TByteView signature, T32ByteView publicKey);

}  // namespace vornask
