/*
 * Decrypts private keys under a password, in two forms: PKCS #8 key info, whose scheme is an
 * object identifier with parameters, and PEM blocks with a cipher name in their head. Both derive
 * a key from the password, build a cipher and end in the same Decrypt, which takes off the
 * padding. CreatePBECipher chooses among the derivations of PBES2, PBES1 and PKCS #12 by the
 * identifier. TPasswordRounds stands apart: it reads the same parameters to count the work, and
 * has to be asked first, since nothing in the decryption consults it.
 */
#include "pubkey/PasswordEncryption.h"

#include <openssl/pkcs12.h>

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "crypto/KeyDerivation.h"
#include "crypto/LibCrypto.h"
#include "foundation/Base64.h"
#include "foundation/Hex.h"
#include "foundation/Text.h"
#include "foundation/VlErrors.h"
#include "pki/asn1/ASN1Values.h"
#include "pki/asn1/DerReader.h"
#include "pki/asn1/ObjectIdentifier.h"
#include "pki/asn1/VlASN1.h"

namespace vornask {
namespace {

using enum TVlHashAlgorithm;

// For one derivation. Three at this limit use up the 30 million of a TPasswordRounds. It also fits
// an int, to which PKCS12DeriveKey narrows the number.
constexpr std::int64_t kMostIterations = 10'000'000;

constexpr std::string_view kPBES2 = "1.2.840.113549.1.5.13";
constexpr std::string_view kScrypt = "1.3.6.1.4.1.11591.4.11";

struct TOldScheme {
  std::string_view Oid;
  TVlHashAlgorithm Hash;
  TCipherKind Cipher;
  // In bytes. For PBES1, key and chaining block take 8 + 8 = 16 bytes of the digest: all of MD2
  // and MD5, and the first 16 of SHA-1's 20.
  std::size_t KeySize;
};
// The key and the chaining block are the two halves of one digest.
constexpr TOldScheme kPBES1[] = {{"1.2.840.113549.1.5.1", haMD2, TCipherKind::DES, 8},
                                 {"1.2.840.113549.1.5.3", haMD5, TCipherKind::DES, 8},
                                 {"1.2.840.113549.1.5.4", haMD2, TCipherKind::RC2, 8},
                                 {"1.2.840.113549.1.5.6", haMD5, TCipherKind::RC2, 8},
                                 {"1.2.840.113549.1.5.10", haSHA1, TCipherKind::DES, 8},
                                 {"1.2.840.113549.1.5.11", haSHA1, TCipherKind::RC2, 8}};
constexpr TOldScheme kPKCS12[] = {{"1.2.840.113549.1.12.1.1", haSHA1, TCipherKind::RC4, 16},
                                  {"1.2.840.113549.1.12.1.2", haSHA1, TCipherKind::RC4, 5},
                                  {"1.2.840.113549.1.12.1.3", haSHA1, TCipherKind::TripleDES, 24},
                                  {"1.2.840.113549.1.12.1.4", haSHA1, TCipherKind::TripleDES, 16},
                                  {"1.2.840.113549.1.12.1.5", haSHA1, TCipherKind::RC2, 16},
                                  {"1.2.840.113549.1.12.1.6", haSHA1, TCipherKind::RC2, 5}};
constexpr std::size_t kOldBlockSize = 8;

// Those that PEM blocks name in their head. libcrypto leaves the last four out, and has the others
// only as far as the host's settings allow.
constexpr struct {
  std::string_view Name;
  TCipherKind Cipher;
  std::size_t KeySize;
} kPemCiphers[] = {
    {"AES-128-CBC", TCipherKind::AES, 16}, {"AES-192-CBC", TCipherKind::AES, 24},
    {"AES-256-CBC", TCipherKind::AES, 32}, {"DES-EDE3-CBC", TCipherKind::TripleDES, 24},
    {"DES-CBC", TCipherKind::DES, 8},      {"RC2-CBC", TCipherKind::RC2, 16},
    {"BF-CBC", TCipherKind::Blowfish, 16}, {"CAST5-CBC", TCipherKind::Cast128, 16}};

constexpr std::size_t kPemSaltSize = 8;

// The digests under HMAC
constexpr struct {
  std::string_view Oid;
  TVlHashAlgorithm Hash;
} kPseudoRandomFunctions[] = {{"1.2.840.113549.2.7", haSHA1},
                              {"1.2.840.113549.2.8", haSHA2_224},
                              {"1.2.840.113549.2.9", haSHA2_256},
                              {"1.2.840.113549.2.10", haSHA2_384},
                              {"1.2.840.113549.2.11", haSHA2_512}};

// The result points into the table, which must outlive its use; null when no row has the
// identifier.
template <class TTable>
auto FindOid(const TTable& table, std::string_view oid) {
  const auto row = std::find_if(std::begin(table), std::end(table),
                                [&](const auto& candidate) { return candidate.Oid == oid; });
  return row != std::end(table) ? &*row : nullptr;
}

void CheckIterations(std::int64_t iterations) {
  if (iterations < 1 || iterations > kMostIterations)
    throw EVlError(TVlErrorCode::seWrongDataFormat);
}

TVlASN1Compiler Parse(TVlASN1Description description, TByteView parameters) {
  TVlASN1Compiler compiler;
  if (!compiler.ParseData(description, parameters)) throw EVlError(TVlErrorCode::seWrongDataFormat);
  return compiler;
}

std::unique_ptr<TSymmetricAlgorithm> CreatePBES2Cipher(TByteView parameters,
                                                       std::string_view password) {
  const TVlASN1Compiler compiler = Parse(TVlASN1Description::asn1_PBES2_PARAMS_DESC, parameters);
  // The default of RFC 8018, which DER leaves out of the file.
  TVlHashAlgorithm hash = haSHA1;
  if (const TVlLexemInfo& function = compiler.GetValueByName("PRF"); !function.GetIsNull()) {
    const auto row =
        FindOid(kPseudoRandomFunctions, function.GetValueByName("Algorithm").GetAsOID());
    // Null, as for an unknown scheme, and not an exception: the parameters are well formed.
    if (row == nullptr) return nullptr;
    hash = row->Hash;
  }
  const TVlSymmetricAlgorithm cipher =
      CipherFactory::OidToSymmetricAlgorithm(compiler.GetValueByName("Algo").GetAsOID());
  const std::int64_t iterations = compiler.GetValueByName("Iters").GetAsInteger();
  CheckIterations(iterations);
  const TSecretBytes key = DeriveKeyFromPassword(
      hash, AsBytes(password), compiler.GetValueByName("Salt").GetAsBytes(),
      static_cast<std::uint64_t>(iterations), CipherFactory::GetKeySize(cipher));
  return CipherFactory::CreateCipher(cipher, key, compiler.GetValueByName("IV").GetAsBytes());
}

// PBKDF1 of RFC 8018
std::unique_ptr<TSymmetricAlgorithm> CreatePBES1Cipher(const TOldScheme& scheme, TByteView salt,
                                                       std::int64_t iterations,
                                                       std::string_view password) {
  const auto hash = CipherFactory::CreateHash(scheme.Hash);
  hash->TransformBlock(AsBytes(password));
  TBytes digest = hash->TransformFinalBlock(salt);
  // The digest above counts as the first: with 3 iterations two more follow, each over the one
  // before.
  for (; iterations > 1; --iterations) digest = hash->ComputeHash(digest);
  // Taken after the loop, since each assignment may give `digest` another buffer.
  const TByteView both = digest;
  auto cipher =
      CipherFactory::CreateCipher(scheme.Cipher, TCipherMode::cmCBC, both.first(scheme.KeySize),
                                  both.subspan(scheme.KeySize, kOldBlockSize));
  CleanseMemory(digest.data(), digest.size());
  return cipher;
}

// Key and IV come from two derivations that differ in purpose and size. A stream cipher has no
// chaining block, so RC4 returns before the second.
std::unique_ptr<TSymmetricAlgorithm> CreatePKCS12Cipher(const TOldScheme& scheme, TByteView salt,
                                                        std::int64_t iterations,
                                                        std::string_view password) {
  const auto derive = [&](TKeyPurpose purpose, std::size_t size) {
    return TVlKeyDerivationProcessor::PKCS12DeriveKey(scheme.Hash, password, salt, purpose,
                                                      iterations, size);
  };
  TSecretBytes key = derive(TKeyPurpose::kpCipherKey, scheme.KeySize);
  if (scheme.Cipher == TCipherKind::RC4)
    return CipherFactory::CreateCipher(scheme.Cipher, TCipherMode::cmECB, key, {});
  if (scheme.Cipher == TCipherKind::TripleDES && key.size() == 2 * kOldBlockSize)
    key.insert(key.end(), key.begin(), key.begin() + kOldBlockSize);  // the first key once more
  return CipherFactory::CreateCipher(scheme.Cipher, TCipherMode::cmCBC, key,
                                     derive(TKeyPurpose::kpIV, kOldBlockSize));
}

// `Parameters` and `Data` look into the DER given to the constructor, which must outlive the
// object.
struct TEncryptedKeyInfo {
  std::string Oid;
  TByteView Parameters, Data;

  explicit TEncryptedKeyInfo(TByteView der) {
    // EncryptedPrivateKeyInfo ::= SEQUENCE {
    TDerReader info(TDerReader(der).Read().Content);
    //   encryptionAlgorithm SEQUENCE {algorithm OBJECT IDENTIFIER, parameters ANY},
    TDerReader algorithm(info.Read().Content);
    Oid = DecodeOID(algorithm.Read().Content);
    // With tag and length, as the parsers of the parameters open the SEQUENCE themselves.
    Parameters = algorithm.Read().Encoded;
    //   encryptedData OCTET STRING}
    Data = info.Read().Content;
  }
};

// Empty when the last block doesn't end as PKCS #7 fills it up.
TSecretBytes Decrypt(TSymmetricAlgorithm& cipher, TByteView data) {
  const std::size_t blockSize = cipher.GetBlockSize();
  if (data.size() % blockSize != 0) return {};
  TSecretBytes text(data.begin(), data.end());
  cipher.Decrypt(text);
  // A stream cipher, whose text isn't filled up.
  if (blockSize == 1) return text;
  const std::size_t count = text.empty() ? 0 : text.back();
  if (count == 0 || count > blockSize) return {};
  const auto start = text.end() - static_cast<std::ptrdiff_t>(count);
  if (std::count(start, text.end(), count) != static_cast<std::ptrdiff_t>(count)) return {};
  text.erase(start, text.end());
  return text;
}

}  // namespace

// The same password and salt give different bytes for each purpose, whose enum value goes into the
// digest as RFC 7292's ID byte and so must stay as it is. libcrypto takes the password as UTF-8.
// The iterations are checked first because they are narrowed to int.
TSecretBytes TVlKeyDerivationProcessor::PKCS12DeriveKey(TVlHashAlgorithm hash,
                                                        std::string_view password, TByteView salt,
                                                        TKeyPurpose purpose,
                                                        std::int64_t iterations, std::size_t size) {
  CheckIterations(iterations);
  TSecretBytes key(size);
  TBytes saltCopy(salt.begin(), salt.end());  // libcrypto doesn't promise to leave it alone
  CheckLibCrypto(PKCS12_key_gen_utf8_ex(password.data(), static_cast<int>(password.size()),
                                        saltCopy.data(), static_cast<int>(saltCopy.size()),
                                        static_cast<int>(purpose), static_cast<int>(iterations),
                                        static_cast<int>(size), key.data(), LibCryptoDigest(hash),
                                        LibCryptoContext(), nullptr) == 1);
  return key;
}

std::unique_ptr<TSymmetricAlgorithm> TVlKeyDerivationProcessor::CreatePBECipher(
    std::string_view oid, TByteView parameters, std::string_view password) {
  if (oid == kPBES2) return CreatePBES2Cipher(parameters, password);
  const TOldScheme *pbes1 = FindOid(kPBES1, oid), *pkcs12 = FindOid(kPKCS12, oid);
  if (pbes1 == nullptr && pkcs12 == nullptr) return nullptr;
  const TVlASN1Compiler compiler = Parse(TVlASN1Description::asn1_PBES1_PARAMS_DESC, parameters);
  const TBytes salt = compiler.GetValueByName("Salt").GetAsBytes();
  const std::int64_t iterations = compiler.GetValueByName("Iters").GetAsInteger();
  CheckIterations(iterations);
  return pbes1 != nullptr ? CreatePBES1Cipher(*pbes1, salt, iterations, password)
                          : CreatePKCS12Cipher(*pkcs12, salt, iterations, password);
}

// A refusal leaves the budget as it is: after Take(20'000'000) 10 million are left, a second such
// call is refused, and one for 5 million still passes. Numbers below 1 are refused, since a
// negative one would add to the budget.
bool TPasswordRounds::Take(std::int64_t rounds) {
  if (rounds < 1 || rounds > left_) return false;
  left_ -= rounds;
  return true;
}

// Walks the parameters by position: salt first, then the number or numbers that make the work.
// PBES2 wraps its derivation in an AlgorithmIdentifier of its own, so `reader` moves on to the
// parameters within it, and `function` takes its identifier.
bool TPasswordRounds::TakeFor(std::string_view oid, TByteView parameters) try {
  TDerReader reader(TDerReader(parameters).Read().Content);
  std::string function(oid);
  if (oid == kPBES2) {
    // keyDerivationFunc AlgorithmIdentifier
    TDerReader derivation(reader.Read().Content);
    function = DecodeOID(derivation.Read().Content);
    reader = TDerReader(derivation.Read().Content);
  }
  reader.Read();  // the salt
  // scrypt has three numbers, whose product is its work.
  std::int64_t rounds = 1;
  for (int count = function == kScrypt ? 3 : 1; count > 0; --count) {
    const std::int64_t number =
        TVlASN1Reader::ReadInteger(TVlASN1DataType::dtInteger, reader.Read().Content);
    // Divides before it multiplies, so the product can't overflow or pass the budget. For scrypt
    // with 16384, 8 and 1 and 30 million left, the second number may be up to 1831, and 131072 is
    // taken in the end.
    if (number < 1 || number > left_ / rounds) return false;
    rounds *= number;
  }
  return Take(rounds);
} catch (const EVlError&) {
  return false;
}

// To be called before DecryptKeyInfo with the same DER. Each successful call takes from the budget
// again.
bool TPasswordRounds::TakeForKeyInfo(TByteView der) try {
  const TEncryptedKeyInfo info(der);
  return TakeFor(info.Oid, info.Parameters);
} catch (const EVlError&) {
  return false;
}

TSecretBytes DecryptKeyInfo(TByteView der, std::string_view password) {
  try {
    const TEncryptedKeyInfo info(der);
    const auto cipher =
        TVlKeyDerivationProcessor::CreatePBECipher(info.Oid, info.Parameters, password);
    return cipher ? Decrypt(*cipher, info.Data) : TSecretBytes();
  } catch (const EVlError&) {
    return {};
  }
}

TSecretBytes DecryptPemKey(std::string_view text, std::string_view password) {
  // Cuts off the text up to `end` and drops `end` itself; when it is missing, the whole rest is
  // the part and nothing remains.
  const auto take = [&text](std::string_view end) {
    const std::string_view part = text.substr(0, text.find(end));
    text.remove_prefix(std::min(part.size() + end.size(), text.size()));
    return part;
  };
  // DEK-Info: DES-CBC,0123456789ABCDEF
  take(kPemCipherMark);
  const std::string_view name = take(",");
  const TBytes iv = HexToBytes(Trim(take("\n")));
  const TBytes data = TBase64::Decode(take("-----END"));
  const auto scheme = std::find_if(std::begin(kPemCiphers), std::end(kPemCiphers),
                                   [&](const auto& row) { return row.Name == name; });
  // The vector serves as salt, too, with its first 8 bytes, even where the cipher takes 16.
  if (scheme == std::end(kPemCiphers) || iv.size() < kPemSaltSize) return {};

  // Each digest covers the one before it, the password and the salt.
  const auto md5 = CipherFactory::CreateHash(haMD5);
  TSecretBytes key;
  // AES-256 takes two MD5 digests of 16 bytes; 3DES takes two as well and drops the last 8 of the
  // 32.
  while (key.size() < scheme->KeySize) {
    md5->TransformBlock(AsBytes(password));
    const TBytes digest = md5->TransformFinalBlock(TByteView(iv).first(kPemSaltSize));
    key.insert(key.end(), digest.begin(), digest.end());
    // Starts the next digest with this one. After the last round it is left unused.
    md5->TransformBlock(digest);
  }
  key.resize(scheme->KeySize);
  return Decrypt(*CipherFactory::CreateCipher(scheme->Cipher, TCipherMode::cmCBC, key, iv), data);
}

}  // namespace vornask
