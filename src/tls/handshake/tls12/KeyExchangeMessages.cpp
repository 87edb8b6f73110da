/*
 * Writes and reads the public values of a Diffie-Hellman exchange, over prime groups or named
 * curves, and makes the premaster secret from them. A client calls TServerKeyExchange::Read and
 * later WriteClientKeyExchange with the agreement and server value from it; a server calls
 * WriteServerKeyExchange and then ReadClientKeyExchange with one and the same agreement. The suite
 * decides the layout: lengths take one byte for curve points and two for prime groups.
 */
#include "tls/handshake/tls12/KeyExchangeMessages.h"

#include <algorithm>

namespace vornask {
namespace {

using enum TVlAlertDescription;

constexpr std::uint8_t kNamedCurve = 3;

TByteView ReadValue(TByteReader& reader) { return reader.ReadBytes(reader.Read<std::uint16_t>()); }

// For a view this gives a narrower view of the same memory, for an owning type a new copy: 00 00
// A1 05 becomes A1 05. Input of zeros alone becomes empty.
template <class Bytes>
Bytes WithoutLeadingZeros(const Bytes& bytes) {
  return {std::find_if(bytes.begin(), bytes.end(), [](std::uint8_t byte) { return byte != 0; }),
          bytes.end()};
}

TSecretBytes MakePreMasterSecret(const TCipherSuiteParams& suite, const TKeyAgreement& agreement,
                                 TByteView peerValue) {
  // With a curve the secret keeps its fixed length, zeros included. Both ends must do the same, or
  // their master secrets differ.
  TSecretBytes secret = agreement.Agree(peerValue);
  // RFC 5246, 8.1.2: "Leading bytes of Z that contain all zero bits are stripped".
  return suite.IsECDHE() ? secret : WithoutLeadingZeros(secret);
}

void ReadPrimeGroup(TByteReader& reader, int minPrimeBits, TServerKeyExchange& exchange) {
  // Stripped before the size is checked, so that padding doesn't count: 129 bytes with a zero in
  // front are 128, or 1024 bits.
  const TByteView prime = WithoutLeadingZeros(ReadValue(reader));
  const TByteView generator = ReadValue(reader);
  exchange.ServerValue = ReadValue(reader);
  if (prime.size() * 8 < static_cast<std::size_t>(minPrimeBits))
    SendAlert(adInsufficientSecurity, TVlErrorCode::seErrorDiffieHelmanKeyLength);
  exchange.Agreement = TKeyAgreement::Create(prime, generator);
}

void ReadCurve(TByteReader& reader, const TTLSSupportedGroupsExtension* offered,
               TServerKeyExchange& exchange) {
  if (reader.Read<std::uint8_t>() != kNamedCurve)
    SendAlert(adHandshakeFailure, TVlErrorCode::seECurveDomainTypeNotSupported);
  const auto group = CodeToNamedGroup(reader.Read<std::uint16_t>());
  // The test for an unknown code must come first, as the others look into the group. Without an
  // extension of ours no curve is accepted.
  if (!group || IsFiniteFieldGroup(*group) || !offered || !offered->Contains(*group))
    SendAlert(adIllegalParameter, TVlErrorCode::seInvalidEllipticCurveName);
  exchange.ServerValue = reader.ReadBytes(reader.Read<std::uint8_t>());
  exchange.Agreement = TKeyAgreement::Create(*group);
}

}  // namespace

TServerKeyExchange TServerKeyExchange::Read(TByteReader& reader, const TCipherSuiteParams& suite,
                                            const TTLSSupportedGroupsExtension* offered,
                                            int minPrimeBits) {
  TServerKeyExchange exchange;
  const TByteView body = reader.Rest();
  if (suite.IsECDHE())
    ReadCurve(reader, offered, exchange);
  else
    ReadPrimeGroup(reader, minPrimeBits, exchange);
  // Whatever the group reader took is what was signed, and the signature is left in the reader.
  // For P-256 that is 1 + 2 + 1 + 65 = 69 bytes.
  exchange.Parameters = body.first(body.size() - reader.Rest().size());
  return exchange;
}

void WriteServerKeyExchange(TByteWriter& writer, TVlKExNamedGroupType group,
                            const TKeyAgreement& agreement) {
  const auto writeValue = [&](std::size_t lengthSize, TByteView value) {
    writer.WriteVector(lengthSize, [&] { writer.WriteBytes(value); });
  };
  if (IsFiniteFieldGroup(group)) {
    // Prime, generator and public value; the FFDHE groups all have the generator 2.
    writeValue(2, GetFFDHEPrime(group));
    writeValue(2, TBytes{2});
    writeValue(2, agreement.GetPublicValue());
  } else {
    writer.Write(kNamedCurve);
    writer.Write(GetNamedGroupParams(group).Code);
    writeValue(1, agreement.GetPublicValue());
  }
}

TSecretBytes WriteClientKeyExchange(TByteWriter& writer, const TCipherSuiteParams& suite,
                                    const TKeyAgreement& agreement, TByteView serverValue) {
  writer.WriteVector(suite.IsECDHE() ? 1 : 2,
                     [&] { writer.WriteBytes(agreement.GetPublicValue()); });
  return MakePreMasterSecret(suite, agreement, serverValue);
}

TSecretBytes ReadClientKeyExchange(TByteReader& reader, const TCipherSuiteParams& suite,
                                   const TKeyAgreement& agreement) {
  const std::size_t size =
      suite.IsECDHE() ? reader.Read<std::uint8_t>() : reader.Read<std::uint16_t>();
  return MakePreMasterSecret(suite, agreement, reader.ReadBytes(size));
}

}  // namespace vornask
