#include "pubkey/SSHKeyBlob.h"

#include <algorithm>
#include <array>

#include "foundation/VlErrors.h"
#include "pubkey/KeyNumbers.h"

namespace vornask {
namespace {

constexpr std::string_view kRSA = "ssh-rsa", kDSA = "ssh-dss", kEd25519 = "ssh-ed25519",
                           kECDSA = "ecdsa-sha2-";

constexpr struct {
  TVlECName Curve;
  std::string_view Name;
} kCurves[] = {{TVlECName::secp256r1, "nistp256"},
               {TVlECName::secp384r1, "nistp384"},
               {TVlECName::secp521r1, "nistp521"}};

constexpr std::size_t kEd25519KeySize = 32;

std::string_view CurveName(TVlECName curve) {
  for (const auto& row : kCurves)
    if (row.Curve == curve) return row.Name;
  throw EVlError(TVlErrorCode::seNotCompatibleFormatWithECKey);
}

TVlECName ReadCurve(TSSHDataReader& reader) {
  const std::string_view name = reader.ReadText();
  for (const auto& row : kCurves)
    if (row.Name == name) return row.Curve;
  throw EVlError(TVlErrorCode::seUnknownEllipticCurveId);
}

void WriteECPoint(TSSHDataStream& stream, const TECNumbers& numbers) {
  if (numbers.Curve != TVlECName::ed25519) stream.WriteAString(CurveName(numbers.Curve));
  stream.WriteString(numbers.Point);
}

// Writes the numbers of a key behind its type, in the order of either form.
struct TPublicWriter {
  TSSHDataStream& Stream;

  void operator()(const TRSANumbers& key) const {
    for (const auto* number : {&key.PublicExponent, &key.Modulus}) Stream.WriteMPInt(*number);
  }
  void operator()(const TDSANumbers& key) const {
    for (const auto* number : {&key.P, &key.Q, &key.G, &key.PublicValue})
      Stream.WriteMPInt(*number);
  }
  void operator()(const TECNumbers& key) const { WriteECPoint(Stream, key); }
};

struct TPrivateWriter {
  TSSHDataStream& Stream;

  void operator()(const TRSANumbers& key) const {
    for (const auto* number : {&key.Modulus, &key.PublicExponent, &key.PrivateExponent,
                               &key.Coefficient, &key.Prime1, &key.Prime2})
      Stream.WriteMPInt(*number);
  }
  void operator()(const TDSANumbers& key) const {
    TPublicWriter{Stream}(key);
    Stream.WriteMPInt(key.PrivateValue);
  }
  void operator()(const TECNumbers& key) const {
    WriteECPoint(Stream, key);
    if (key.Curve != TVlECName::ed25519) return Stream.WriteAsBigEndianMPInt(key.PrivateValue);
    TSecretBytes both = key.PrivateValue;
    both.insert(both.end(), key.Point.begin(), key.Point.end());
    Stream.WriteString(both);
  }
};

TRSANumbers ReadPublicRSA(TSSHDataReader& reader) {
  TRSANumbers key;
  for (auto* number : {&key.PublicExponent, &key.Modulus}) *number = reader.ReadMPInt();
  return key;
}

TRSANumbers ReadPrivateRSA(TSSHDataReader& reader) {
  TRSANumbers key;
  for (auto* number : {&key.Modulus, &key.PublicExponent, &key.PrivateExponent, &key.Coefficient,
                       &key.Prime1, &key.Prime2})
    *number = reader.ReadMPInt();
  return key;
}

TDSANumbers ReadDSA(TSSHDataReader& reader, bool isPrivate) {
  TDSANumbers key;
  for (auto* number : {&key.P, &key.Q, &key.G, &key.PublicValue}) *number = reader.ReadMPInt();
  if (isPrivate) key.PrivateValue = reader.ReadMPInt();
  return key;
}

TECNumbers ReadEC(TSSHDataReader& reader, bool isPrivate, bool isEd25519) {
  TECNumbers key = {isEd25519 ? TVlECName::ed25519 : ReadCurve(reader), {}, {}};
  const TByteView point = reader.ReadString();
  key.Point.assign(point.begin(), point.end());
  if (!isPrivate) return key;
  TByteView value = reader.ReadString();
  if (isEd25519) {  // followed by the public half again
    if (value.size() != 2 * kEd25519KeySize) throw EVlError(TVlErrorCode::seBadKeyData);
    value = value.first(kEd25519KeySize);
  }
  key.PrivateValue.assign(value.begin(), value.end());
  return key;
}

TVlKey ReadKey(TSSHDataReader& reader, bool isPrivate) {
  const std::string_view type = reader.ReadText();
  if (type == kRSA) return MakeKey(isPrivate ? ReadPrivateRSA(reader) : ReadPublicRSA(reader));
  if (type == kDSA) return MakeKey(ReadDSA(reader, isPrivate));
  if (type == kEd25519 || type.starts_with(kECDSA))
    return MakeKey(ReadEC(reader, isPrivate, type == kEd25519));
  throw EVlError(TVlErrorCode::seBadKeyAlgorithm);
}

}  // namespace

std::string SSHKeyType(const TVlKey& key) {
  switch (key.GetAlgorithm()) {
    case TVlAsymmetricAlgorithm::aaRSA:
      return std::string(kRSA);
    case TVlAsymmetricAlgorithm::aaDSA:
      return std::string(kDSA);
    default:
      break;
  }
  if (key.GetECName() == TVlECName::ed25519) return std::string(kEd25519);
  return std::string(kECDSA).append(CurveName(*key.GetECName()));
}

void WriteSSHPublicKey(TSSHDataStream& stream, const TVlKey& key) {
  stream.WriteAString(SSHKeyType(key));
  std::visit(TPublicWriter{stream}, GetKeyNumbers(key));
}

TVlKey ReadSSHPublicKey(TSSHDataReader& reader) { return ReadKey(reader, false); }

void WriteSSHPrivateKey(TSSHDataStream& stream, const TVlKey& key) {
  stream.WriteAString(SSHKeyType(key));
  std::visit(TPrivateWriter{stream}, GetPrivateKeyNumbers(key));
}

TVlKey ReadSSHPrivateKey(TSSHDataReader& reader) { return ReadKey(reader, true); }

}  // namespace vornask
