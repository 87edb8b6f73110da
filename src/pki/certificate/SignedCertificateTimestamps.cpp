/*
 * Reads the timestamps that logs have signed for a certificate, and writes them as text. The
 * extension's value holds an octet string, and this a list in the encoding of TLS, with a length
 * before each part that can vary. Decode cuts the list into parts and gives each to ReadTimestamp
 * in a reader of its own, so that reading one can't run into the next.
 */
#include "pki/certificate/SignedCertificateTimestamps.h"

#include <array>

#include "crypto/CipherFactory.h"
#include "foundation/ByteReader.h"
#include "foundation/Hex.h"
#include "foundation/TimeZone.h"
#include "pki/asn1/ASN1Values.h"

namespace vornask {
namespace {

[[noreturn]] void RaiseData() { throw EVlError(TVlErrorCode::seWrongExtensionData); }

TBytes Copy(TByteView bytes) { return TBytes(bytes.begin(), bytes.end()); }

// The codes of RFC 5246, 7.4.1.4.1
TVlHashAlgorithm HashOfCode(std::uint8_t code) {
  using enum TVlHashAlgorithm;
  // The index is the code: 4 gives haSHA2_256, and 7 or more haNone.
  constexpr std::array kHashes = {haNone,     haMD5,      haSHA1,    haSHA2_224,
                                  haSHA2_256, haSHA2_384, haSHA2_512};
  return code < kHashes.size() ? kHashes[code] : haNone;
}
TVlAsymmetricAlgorithm SignatureOfCode(std::uint8_t code) {
  using enum TVlAsymmetricAlgorithm;
  return code == 2 ? aaDSA : code == 3 ? aaEC : aaRSA;
}

TVlSignedCertificateTimestamp ReadTimestamp(TByteReader reader) {
  constexpr std::size_t kLogIDSize = 32;
  TVlSignedCertificateTimestamp timestamp;
  timestamp.Version = reader.Read<std::uint8_t>();
  // Only version 0 has the layout below. The others keep just their number, and the list goes on
  // behind them, as its reader has already passed this part.
  if (timestamp.Version != 0) return timestamp;
  timestamp.LogID = Copy(reader.ReadBytes(kLogIDSize));
  timestamp.Timestamp += std::chrono::milliseconds(reader.Read<std::uint64_t>());
  reader.ReadBytes(reader.Read<std::uint16_t>());  // extensions, of which there are none
  timestamp.HashAlgorithm = HashOfCode(reader.Read<std::uint8_t>());
  timestamp.SignatureAlgorithm = SignatureOfCode(reader.Read<std::uint8_t>());
  timestamp.Signature = Copy(reader.ReadBytes(reader.Read<std::uint16_t>()));
  if (timestamp.Signature.empty()) RaiseData();
  return timestamp;
}

}  // namespace

std::string TVlSignedCertificateTimestamp::GetText() const {
  const auto time = std::chrono::floor<std::chrono::seconds>(Timestamp);
  // The offset is asked for the time of the timestamp, not for now, as it may change with summer
  // time.
  const auto local =
      time + std::chrono::seconds(GetUtcOffsetSeconds(time.time_since_epoch().count()));
  // The first version is coded as 0 and shown as v1.
  std::string text = "v" + std::to_string(Version + 1) + "\r\n";
  text += BytesToHex(LogID) + "\r\n" + TimeToText(local) + "\r\n";
  text.append(CipherFactory::HashAlgorithmToName(HashAlgorithm)).append("\r\n");
  text.append(CipherFactory::AsymmetricAlgorithmToName(SignatureAlgorithm)).append("\r\n");
  return text + BytesToHex(Signature) + "\r\n";
}

void TVlCertSignedCertificateTimestampListExtension::Decode() {
  // Must outlive the readers, which work on its bytes.
  const TBytes content =
      DecodeValue(TVlASN1Description::asn1_SIGNED_CERTIFICATE_TIMESTAMP_LIST_DESC)
          .GetRoot()
          .GetAsBytes();
  TByteReader reader(content, RaiseData);
  TByteReader list = reader.ReadPart(reader.Read<std::uint16_t>());
  // The list must fill the value to its end, and an empty one is refused too.
  reader.ExpectEnd();
  if (list.AtEnd()) RaiseData();
  while (!list.AtEnd())
    Timestamps.push_back(ReadTimestamp(list.ReadPart(list.Read<std::uint16_t>())));
}

std::string TVlCertSignedCertificateTimestampListExtension::GetText() const {
  std::string text;
  for (const TVlSignedCertificateTimestamp& timestamp : Timestamps)
    text += timestamp.GetText() + "\r\n";
  return text;
}

}  // namespace vornask
