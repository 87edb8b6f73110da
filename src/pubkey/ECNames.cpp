/*
 * Translates between curve ids and libcrypto's names through a single table, searched row by row
 * in both directions, so what one function gives the other takes back.
 */
#include "pubkey/ECNames.h"

#include "foundation/VlErrors.h"

namespace vornask {
namespace {

using enum TVlECName;
// Not each name is that of the id: secp192r1 and secp256r1 go by prime192v1 and prime256v1 here.
constexpr struct {
  TVlECName Curve;
  const char* Name;
} kCurves[] = {{x25519, "X25519"},       {secp160r1, "secp160r1"},  {secp160r2, "secp160r2"},
               {secp160k1, "secp160k1"}, {secp192r1, "prime192v1"}, {secp192k1, "secp192k1"},
               {secp224r1, "secp224r1"}, {secp224k1, "secp224k1"},  {secp256r1, "prime256v1"},
               {secp256k1, "secp256k1"}, {secp384r1, "secp384r1"},  {secp521r1, "secp521r1"},
               {sect163r1, "sect163r1"}, {sect163r2, "sect163r2"},  {sect163k1, "sect163k1"},
               {sect193r1, "sect193r1"}, {sect193r2, "sect193r2"},  {sect233r1, "sect233r1"},
               {sect233k1, "sect233k1"}, {sect239k1, "sect239k1"},  {sect283r1, "sect283r1"},
               {sect283k1, "sect283k1"}, {sect409r1, "sect409r1"},  {sect409k1, "sect409k1"},
               {sect571r1, "sect571r1"}, {sect571k1, "sect571k1"},  {ed25519, "ED25519"}};

}  // namespace

const char* ECNameToLibCrypto(TVlECName curve) {
  for (const auto& row : kCurves)
    if (row.Curve == curve) return row.Name;
  throw EVlError(TVlErrorCode::seUnknownEllipticCurveId);
}

std::optional<TVlECName> ECNameFromLibCrypto(std::string_view name) {
  // Compares the text exactly, case included: "prime256v1" gives secp256r1, while "secp256r1"
  // finds no row and gives nullopt.
  for (const auto& row : kCurves)
    if (row.Name == name) return row.Curve;
  return std::nullopt;
}

}  // namespace vornask
