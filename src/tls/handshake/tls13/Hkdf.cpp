/*
 * Builds the labelled expansion of TLS 1.3 on top of plain HKDF, with hash and HMAC helpers for
 * one algorithm.
 */
#include "tls/handshake/tls13/Hkdf.h"

#include "crypto/CipherFactory.h"
#include "foundation/ByteReader.h"

namespace vornask {

std::size_t THkdf::GetHashSize() const { return CipherFactory::GetHashSize(hash_); }

TBytes THkdf::Hash(TByteView data) const {
  return CipherFactory::CreateHash(hash_)->ComputeHash(data);
}

TSecretBytes THkdf::Hmac(TByteView key, TByteView data) const {
  const TBytes mac = CipherFactory::CreateHMAC(hash_, key)->ComputeHash(data);
  return {mac.begin(), mac.end()};
}

TSecretBytes THkdf::HkdfExpandLabel(TByteView secret, std::string_view label, TByteView context,
                                    std::size_t length) const {
  // Packs length, label and context: for "key" with no context and 16 bytes this gives 00 10, 09,
  // "tls13 key", 00, which is 13 bytes.
  TByteWriter info;
  info.Write(static_cast<std::uint16_t>(length));
  info.WriteVector(1, [&] {
    info.WriteBytes(AsBytes("tls13 "));
    info.WriteBytes(AsBytes(label));
  });
  info.WriteVector(1, [&] { info.WriteBytes(context); });
  return ExpandKey(hash_, secret, info.Bytes, length);
}

}  // namespace vornask
