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

// T(1) = HMAC(info + 1), T(i) = HMAC(T(i - 1) + info + i)
TSecretBytes THkdf::HkdfExpand(TByteView key, TByteView info, std::size_t length) const {
  const auto hmac = CipherFactory::CreateHMAC(hash_, key);
  TSecretBytes result, block;
  for (std::uint8_t counter = 1; result.size() < length; ++counter) {
    hmac->TransformBlock(block);
    hmac->TransformBlock(info);
    const TBytes next = hmac->TransformFinalBlock(std::span(&counter, 1));
    block.assign(next.begin(), next.end());
    result.insert(result.end(), block.begin(), block.end());
  }
  result.resize(length);
  return result;
}

TSecretBytes THkdf::HkdfExpandLabel(TByteView secret, std::string_view label, TByteView context,
                                    std::size_t length) const {
  TByteWriter info;
  info.Write(static_cast<std::uint16_t>(length));
  info.WriteVector(1, [&] {
    info.WriteBytes(AsBytes("tls13 "));
    info.WriteBytes(AsBytes(label));
  });
  info.WriteVector(1, [&] { info.WriteBytes(context); });
  return HkdfExpand(secret, info.Bytes, length);
}

}  // namespace vornask
