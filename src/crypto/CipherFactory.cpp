/*
 * Translates algorithm values into sizes, names, object identifiers and SSH names, and such texts
 * back into values, from constant tables. A value is the index of its row: RowOf and TextOf go
 * from value to row, while ValueOf searches a column and returns the row's index as the value.
 * CreateCipher uses the same cipher table to split a value into kind and mode for the overload
 * that takes those.
 */
#include "crypto/CipherFactory.h"

#include <algorithm>
#include <iterator>

#include "foundation/Text.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// Each table has a row for each value, in order.
struct THashRow {
  std::size_t Size;
  std::string_view Name, Oid;
};
// The position decides: SHA224 stands fifth because its value is 4. The empty identifier in the
// first row makes HashAlgorithmToOid throw for haNone.
constexpr THashRow kHashes[] = {
    {0, "NONE", ""},
    {20, "SHA1", "1.3.14.3.2.26"},
    {32, "SHA256", "2.16.840.1.101.3.4.2.1"},
    {64, "SHA512", "2.16.840.1.101.3.4.2.3"},
    {28, "SHA224", "2.16.840.1.101.3.4.2.4"},
    {48, "SHA384", "2.16.840.1.101.3.4.2.2"},
    {16, "MD5", "1.2.840.113549.2.5"},
    {16, "MD4", "1.2.840.113549.2.4"},
    {16, "MD2", "1.2.840.113549.2.2"},
};
// Catches a missing or surplus row up to haMD2, but not two rows that changed places. A value
// added behind haMD2 has to be named here instead.
static_assert(std::size(kHashes) == static_cast<std::size_t>(TVlHashAlgorithm::haMD2) + 1);

// Sizes are in bytes. An empty Oid marks a cipher that has no identifier here: TextOf throws for
// it and ValueOf never finds it.
struct TCipherRow {
  TCipherKind Kind;
  TCipherMode Mode;
  std::size_t KeySize, BlockSize;
  std::string_view SSHName, Oid;
};
constexpr TCipherRow kCiphers[] = {
    {TCipherKind::AES, TCipherMode::cmCTR, 32, 16, "aes256-ctr", ""},
    {TCipherKind::AES, TCipherMode::cmCTR, 24, 16, "aes192-ctr", ""},
    {TCipherKind::AES, TCipherMode::cmCTR, 16, 16, "aes128-ctr", ""},
    {TCipherKind::Blowfish, TCipherMode::cmCTR, 16, 8, "blowfish-ctr", ""},
    {TCipherKind::AES, TCipherMode::cmCBC, 32, 16, "aes256-cbc", "2.16.840.1.101.3.4.1.42"},
    {TCipherKind::AES, TCipherMode::cmCBC, 24, 16, "aes192-cbc", "2.16.840.1.101.3.4.1.22"},
    {TCipherKind::AES, TCipherMode::cmCBC, 16, 16, "aes128-cbc", "2.16.840.1.101.3.4.1.2"},
    {TCipherKind::Blowfish, TCipherMode::cmCBC, 16, 8, "blowfish-cbc", ""},
    {TCipherKind::Cast128, TCipherMode::cmCBC, 16, 8, "cast128-cbc", ""},
    {TCipherKind::TripleDES, TCipherMode::cmCBC, 24, 8, "3des-cbc", "1.2.840.113549.3.7"},
};
static_assert(std::size(kCiphers) ==
              static_cast<std::size_t>(TVlSymmetricAlgorithm::saTripleDES_cbc) + 1);

struct TSignatureRow {
  TVlHashAlgorithm Hash;
  std::string_view Oid;
};
// 1.2.840.113549.1.1.11 is found at index 8, which becomes the signature value;
// SignatureAlgorithmToHashAlgorithm then reads haSHA2_256 from the same row. The rows follow the
// values, not the numbers in the identifiers.
constexpr TSignatureRow kSignatures[] = {
    {TVlHashAlgorithm::haNone, ""},
    {TVlHashAlgorithm::haNone, "1.2.840.113549.1.1.1"},
    {TVlHashAlgorithm::haNone, "1.2.840.113549.1.1.10"},
    {TVlHashAlgorithm::haMD2, "1.2.840.113549.1.1.2"},
    {TVlHashAlgorithm::haMD4, "1.2.840.113549.1.1.3"},
    {TVlHashAlgorithm::haMD5, "1.2.840.113549.1.1.4"},
    {TVlHashAlgorithm::haSHA1, "1.2.840.113549.1.1.5"},
    {TVlHashAlgorithm::haSHA2_224, "1.2.840.113549.1.1.14"},
    {TVlHashAlgorithm::haSHA2_256, "1.2.840.113549.1.1.11"},
    {TVlHashAlgorithm::haSHA2_384, "1.2.840.113549.1.1.12"},
    {TVlHashAlgorithm::haSHA2_512, "1.2.840.113549.1.1.13"},
    {TVlHashAlgorithm::haNone, "1.2.840.10040.4.1"},
    {TVlHashAlgorithm::haSHA1, "1.2.840.10040.4.3"},
    {TVlHashAlgorithm::haSHA2_224, "2.16.840.1.101.3.4.3.1"},
    {TVlHashAlgorithm::haSHA2_256, "2.16.840.1.101.3.4.3.2"},
    {TVlHashAlgorithm::haNone, "1.2.840.10045.4.1"},
    {TVlHashAlgorithm::haNone, "1.2.840.10045.4.3.1"},
    {TVlHashAlgorithm::haNone, "1.2.840.10045.4.3.2"},
    {TVlHashAlgorithm::haNone, "1.2.840.10045.4.3.3"},
    {TVlHashAlgorithm::haNone, "1.2.840.10045.4.3.4"},
};
static_assert(std::size(kSignatures) ==
              static_cast<std::size_t>(TVlSignatureAlgorithm::saECDSA_SHA512) + 1);

struct TAsymmetricRow {
  std::string_view Name, SSHName;
};
// EC has a single SSH name, the one with nistp256, so ecdsa-sha2-nistp384 isn't found and throws.
constexpr TAsymmetricRow kAsymmetrics[] = {
    {"DSA", "ssh-dss"}, {"RSA", "ssh-rsa"}, {"EC", "ecdsa-sha2-nistp256"}};

// A struct around a single text, so that these lists too fit the member pointers that TextOf and
// ValueOf take.
struct TSSHRow {
  std::string_view SSHName;
};
// These lists, like kAsymmetrics, have no static_assert: a value added to their enum needs its row
// here at the same index, or RowOf throws for it.
constexpr TSSHRow kHMACs[] = {{"hmac-sha1"}, {"hmac-sha2-256"}, {"hmac-sha2-512"}, {"hmac-md5"}},
                  kKeyExchanges[] = {
                      {"diffie-hellman-group1-sha1"},
                      {"diffie-hellman-group14-sha1"},
                      {"diffie-hellman-group14-sha256"},
                      {"diffie-hellman-group-exchange-sha1"},
                      {"diffie-hellman-group-exchange-sha256"},
                      {"ecdh-sha2-nistp256"},
                      {"ecdh-sha2-nistp384"},
                      {"ecdh-sha2-nistp521"},
                      {"curve25519-sha256"},
};

// Cast to an unsigned index, a negative value becomes a huge one, so the one comparison guards
// both ends. The reference points into a constant table and stays valid for the whole run, as do
// the texts taken from it.
template <class Row, std::size_t Count, class Enum>
const Row& RowOf(const Row (&table)[Count], Enum value, TVlErrorCode error) {
  const auto index = static_cast<std::size_t>(value);
  if (index >= Count) throw EVlError(error);
  return table[index];
}

// The text in `column` for a value; a value that has none is an error.
template <class Row, std::size_t Count, class Enum>
std::string_view TextOf(const Row (&table)[Count], std::string_view Row::*column, Enum value,
                        TVlErrorCode error) {
  // The same error covers a value outside the table and a row whose column is empty.
  const std::string_view text = RowOf(table, value, error).*column;
  if (text.empty()) throw EVlError(error);
  return text;
}

// The inverse of RowOf: the distance of the first matching row from the start becomes the value,
// which holds just as long as rows and values keep the same order. Enum comes first because
// callers must name it, while the other parameters are deduced.
template <class Enum, class Row, std::size_t Count>
Enum ValueOf(const Row (&table)[Count], std::string_view Row::*column, std::string_view text,
             TVlErrorCode error) {
  const auto row = std::find_if(std::begin(table), std::end(table), [&](const Row& candidate) {
    // Without the test for empty text, an empty identifier would match the first row that has
    // none: in kCiphers that is aes256-ctr.
    return !text.empty() && SameTextAscii(candidate.*column, text);
  });
  if (row == std::end(table)) throw EVlError(error);
  return static_cast<Enum>(row - std::begin(table));
}

}  // namespace

std::unique_ptr<TSymmetricAlgorithm> CipherFactory::CreateCipher(TVlSymmetricAlgorithm cipher,
                                                                 TByteView key, TByteView iv) {
  // The row gives kind and mode; how long the key is, the next overload learns from the key
  // itself.
  const auto& row = RowOf(kCiphers, cipher, TVlErrorCode::seInvalidCipherAlgorithm);
  return CreateCipher(row.Kind, row.Mode, key, iv);
}

std::size_t CipherFactory::GetHashSize(TVlHashAlgorithm hash) {
  return RowOf(kHashes, hash, TVlErrorCode::seInvalidHashAlgorithm).Size;
}
std::size_t CipherFactory::GetKeySize(TVlSymmetricAlgorithm cipher) {
  return RowOf(kCiphers, cipher, TVlErrorCode::seInvalidCipherAlgorithm).KeySize;
}
std::size_t CipherFactory::GetBlockSize(TVlSymmetricAlgorithm cipher) {
  return RowOf(kCiphers, cipher, TVlErrorCode::seInvalidCipherAlgorithm).BlockSize;
}

std::string_view CipherFactory::HashAlgorithmToName(TVlHashAlgorithm hash) {
  return RowOf(kHashes, hash, TVlErrorCode::seInvalidHashAlgorithm).Name;
}
std::string_view CipherFactory::AsymmetricAlgorithmToName(TVlAsymmetricAlgorithm algorithm) {
  return RowOf(kAsymmetrics, algorithm, TVlErrorCode::seInvalidPublicKeyAlgorithm).Name;
}

TVlHashAlgorithm CipherFactory::OidToHashAlgorithm(std::string_view oid) {
  // Answered before the search, because ValueOf throws for empty text. The way back differs:
  // HashAlgorithmToOid throws for haNone.
  if (oid.empty()) return TVlHashAlgorithm::haNone;
  return ValueOf<TVlHashAlgorithm>(kHashes, &THashRow::Oid, oid,
                                   TVlErrorCode::seUnknownHashAlgorithm);
}
std::string_view CipherFactory::HashAlgorithmToOid(TVlHashAlgorithm hash) {
  return TextOf(kHashes, &THashRow::Oid, hash, TVlErrorCode::seUnknownHashAlgorithm);
}
TVlSignatureAlgorithm CipherFactory::OidToSignatureAlgorithm(std::string_view oid) {
  if (oid.empty()) return TVlSignatureAlgorithm::saUnknown;
  return ValueOf<TVlSignatureAlgorithm>(kSignatures, &TSignatureRow::Oid, oid,
                                        TVlErrorCode::seUnknownSignatureAlgorithm);
}
std::string_view CipherFactory::SignatureAlgorithmToOid(TVlSignatureAlgorithm algorithm) {
  return TextOf(kSignatures, &TSignatureRow::Oid, algorithm,
                TVlErrorCode::seUnknownSignatureAlgorithm);
}
// An empty identifier goes on to ValueOf and throws, unlike with hashes and signatures, which have
// a value for it.
TVlSymmetricAlgorithm CipherFactory::OidToSymmetricAlgorithm(std::string_view oid) {
  return ValueOf<TVlSymmetricAlgorithm>(kCiphers, &TCipherRow::Oid, oid,
                                        TVlErrorCode::seCipherNotSupported);
}
std::string_view CipherFactory::SymmetricAlgorithmToOid(TVlSymmetricAlgorithm cipher) {
  return TextOf(kCiphers, &TCipherRow::Oid, cipher, TVlErrorCode::seCipherNotSupported);
}
// Reads with RowOf, so haNone is a plain answer here and not an error; just a value outside the
// table throws.
TVlHashAlgorithm CipherFactory::SignatureAlgorithmToHashAlgorithm(TVlSignatureAlgorithm algorithm) {
  return RowOf(kSignatures, algorithm, TVlErrorCode::seUnknownSignatureAlgorithm).Hash;
}

std::string_view CipherFactory::SymmetricAlgorithmToSSHName(TVlSymmetricAlgorithm cipher) {
  return TextOf(kCiphers, &TCipherRow::SSHName, cipher, TVlErrorCode::seInvalidCipherAlgorithm);
}
TVlSymmetricAlgorithm CipherFactory::SSHNameToSymmetricAlgorithm(std::string_view name) {
  return ValueOf<TVlSymmetricAlgorithm>(kCiphers, &TCipherRow::SSHName, name,
                                        TVlErrorCode::seInvalidCipherAlgorithm);
}
std::string_view CipherFactory::HMACAlgorithmToSSHName(TVlHMACAlgorithm mac) {
  return TextOf(kHMACs, &TSSHRow::SSHName, mac, TVlErrorCode::seInvalidHashAlgorithm);
}
TVlHMACAlgorithm CipherFactory::SSHNameToHMACAlgorithm(std::string_view name) {
  return ValueOf<TVlHMACAlgorithm>(kHMACs, &TSSHRow::SSHName, name,
                                   TVlErrorCode::seInvalidHashAlgorithm);
}
std::string_view CipherFactory::KeyExchangeAlgorithmToSSHName(TVlKeyExchangeAlgorithm exchange) {
  return TextOf(kKeyExchanges, &TSSHRow::SSHName, exchange,
                TVlErrorCode::seInvalidKeyExchangeAlgorithm);
}
// curve25519-sha256 stands at index 8 and so becomes the value 8; a name that isn't listed throws.
TVlKeyExchangeAlgorithm CipherFactory::SSHNameToKeyExchangeAlgorithm(std::string_view name) {
  return ValueOf<TVlKeyExchangeAlgorithm>(kKeyExchanges, &TSSHRow::SSHName, name,
                                          TVlErrorCode::seInvalidKeyExchangeAlgorithm);
}
std::string_view CipherFactory::AsymmetricAlgorithmToSSHName(TVlAsymmetricAlgorithm algorithm) {
  return TextOf(kAsymmetrics, &TAsymmetricRow::SSHName, algorithm,
                TVlErrorCode::seInvalidPublicKeyAlgorithm);
}
TVlAsymmetricAlgorithm CipherFactory::SSHNameToAsymmetricAlgorithm(std::string_view name) {
  return ValueOf<TVlAsymmetricAlgorithm>(kAsymmetrics, &TAsymmetricRow::SSHName, name,
                                         TVlErrorCode::seInvalidPublicKeyAlgorithm);
}

}  // namespace vornask
