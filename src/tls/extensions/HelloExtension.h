// The extensions of hello messages: what all of them have in common, and the messages in which they
// stand, on which the form of many of them depends.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/ByteReader.h"
#include "foundation/EnumSet.h"
#include "foundation/VlPersistent.h"
#include "tls/types/HandshakeMessage.h"

namespace vornask {

enum class TTLSExtensionType : std::uint16_t {  // the values are the codes on the wire
  etServerName = 0x0000,
  etMaxFragmentLength = 0x0001,
  etCertificateStatusRequest = 0x0005,
  etSupportedGroups = 0x000A,
  etEllipticCurvePointFormats = 0x000B,
  etSignatureAlgorithms = 0x000D,
  etApplicationLayerProtocolNegotiation = 0x0010,
  etSignedCertificateTimestamp = 0x0012,
  etClientHelloPadding = 0x0015,
  etExtendedMasterSecret = 0x0017,
  etRecordSizeLimit = 0x001C,
  etSessionTicket = 0x0023,
  etPreSharedKey = 0x0029,
  etEarlyData = 0x002A,
  etSupportedVersions = 0x002B,
  etCookie = 0x002C,
  etPskKeyExchangeModes = 0x002D,
  etPostHandshakeAuth = 0x0031,
  etSignatureAlgorithmsCert = 0x0032,
  etKeyShare = 0x0033,
  etTLSChannelId = 0x7550,
  etGrease = 0x7A7A,  // and the other codes of RFC 8701
  etRenegotiationIndication = 0xFF01,
  etUnknown = 0xFFFF  // keeps the code that it was read with
};

enum class TExtensionPlace : std::uint8_t {
  ClientHello,
  ServerHello,
  HelloRetryRequest,
  EncryptedExtensions,
  CertificateRequest,
  NewSessionTicket
};
using TExtensionPlaces = TEnumSet<TExtensionPlace>;

class TTLSHelloExtension : public TVlPersistent {
 public:
  virtual TTLSExtensionType GetExtensionType() const = 0;
  virtual std::uint16_t GetExtensionCode() const {
    return static_cast<std::uint16_t>(GetExtensionType());
  }
  // False for one that has nothing to say in this message and is left out.
  virtual bool GetIsNeeded(TExtensionPlace) const { return true; }
  // The data without type and length. What is read ends with the data; the list refuses what a
  // reader leaves over.
  virtual void WriteBody(TByteWriter& writer, TExtensionPlace place) const = 0;
  virtual void ReadBody(TByteReader& reader, TExtensionPlace place) = 0;
};

template <class Derived, TTLSExtensionType Type>
class TTLSExtensionOf : public TVlPersistentValue<Derived, TTLSHelloExtension> {
 public:
  static constexpr TTLSExtensionType kType = Type;
  TTLSExtensionType GetExtensionType() const override { return Type; }
};

// The data say what their standard doesn't allow: illegal_parameter.
[[noreturn]] inline void RaiseWrongExtensionData() {
  SendAlert(TVlAlertDescription::adIllegalParameter, TVlErrorCode::seWrongExtensionData);
}

inline TByteReader ReadVector8(TByteReader& reader) {
  return reader.ReadPart(reader.Read<std::uint8_t>());
}
inline TByteReader ReadVector16(TByteReader& reader) {
  return reader.ReadPart(reader.Read<std::uint16_t>());
}
inline TBytes ReadRest(TByteReader& reader) {
  const TByteView bytes = reader.ReadBytes(reader.Rest().size());
  return {bytes.begin(), bytes.end()};
}

}  // namespace vornask
