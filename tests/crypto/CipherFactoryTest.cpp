/*
 * Checks the tables that translate between algorithms and their object identifiers and names.
 * libcrypto's own object table acts as the independent judge: each identifier is turned into its
 * short name there and compared with a literal, then translated back to the algorithm it came
 * from. Unknown input is tested through ErrorOf, which turns the thrown EVlError into a code that
 * can be compared.
 */
#include <gtest/gtest.h>
#include <openssl/objects.h>

#include <string>

#include "crypto/CipherFactory.h"
#include "foundation/VlErrors.h"

namespace vornask {
namespace {

// What libcrypto calls the identifier.
std::string NameOf(std::string_view oid) {
  // An identifier that libcrypto doesn't know becomes NID_undef, whose name matches no expected
  // one, so the test fails without a crash. The copy into a std::string supplies the terminating
  // zero that a string_view need not have.
  return OBJ_nid2sn(OBJ_txt2nid(std::string(oid).c_str()));
}

TEST(CipherFactory, KnowsTheIdentifiersOfAlgorithms) {
  using enum TVlHashAlgorithm;
  // The explicit std::pair in the first entry fixes the element type for the braces that follow.
  for (const auto& [hash, name] : {std::pair(haSHA1, "SHA1"),
                                   {haSHA2_256, "SHA256"},
                                   {haSHA2_512, "SHA512"},
                                   {haSHA2_224, "SHA224"},
                                   {haSHA2_384, "SHA384"},
                                   {haMD5, "MD5"},
                                   {haMD4, "MD4"},
                                   {haMD2, "MD2"}}) {
    const std::string_view oid = CipherFactory::HashAlgorithmToOid(hash);
    EXPECT_EQ(NameOf(oid), name);
    EXPECT_EQ(CipherFactory::OidToHashAlgorithm(oid), hash);
    EXPECT_EQ(CipherFactory::HashAlgorithmToName(hash), name);
  }

  using enum TVlSignatureAlgorithm;
  // Hash is what SignatureAlgorithmToHashAlgorithm must return. The RSA and DSA signatures with a
  // hash yield it, while the bare key algorithms, RSASSA-PSS and the ECDSA entries yield haNone.
  const struct {
    TVlSignatureAlgorithm Algorithm;
    const char* Name;
    TVlHashAlgorithm Hash;
  } signatures[] = {
      {saRSA_Encryption, "rsaEncryption", haNone},
      {saRSA_PSS_Encryption, "RSASSA-PSS", haNone},
      {saRSA_MD2, "RSA-MD2", haMD2},
      {saRSA_MD4, "RSA-MD4", haMD4},
      {saRSA_MD5, "RSA-MD5", haMD5},
      {saRSA_SHA1, "RSA-SHA1", haSHA1},
      {saRSA_SHA224, "RSA-SHA224", haSHA2_224},
      {saRSA_SHA256, "RSA-SHA256", haSHA2_256},
      {saRSA_SHA384, "RSA-SHA384", haSHA2_384},
      {saRSA_SHA512, "RSA-SHA512", haSHA2_512},
      {saDSA_Encryption, "DSA", haNone},
      {saDSA_SHA1, "DSA-SHA1", haSHA1},
      {saDSA_SHA224, "dsa_with_SHA224", haSHA2_224},
      {saDSA_SHA256, "dsa_with_SHA256", haSHA2_256},
      {saECDSA_SHA1, "ecdsa-with-SHA1", haNone},
      {saECDSA_SHA224, "ecdsa-with-SHA224", haNone},
      {saECDSA_SHA256, "ecdsa-with-SHA256", haNone},
      {saECDSA_SHA384, "ecdsa-with-SHA384", haNone},
      {saECDSA_SHA512, "ecdsa-with-SHA512", haNone},
  };
  for (const auto& signature : signatures) {
    // The name proves the identifier right; the way back proves that no other algorithm claims it
    // first.
    const std::string_view oid = CipherFactory::SignatureAlgorithmToOid(signature.Algorithm);
    EXPECT_EQ(NameOf(oid), signature.Name);
    EXPECT_EQ(CipherFactory::OidToSignatureAlgorithm(oid), signature.Algorithm);
    EXPECT_EQ(CipherFactory::SignatureAlgorithmToHashAlgorithm(signature.Algorithm),
              signature.Hash);
  }

  using enum TVlSymmetricAlgorithm;
  for (const auto& [cipher, name] : {std::pair(saAES256_cbc, "AES-256-CBC"),
                                     {saAES192_cbc, "AES-192-CBC"},
                                     {saAES128_cbc, "AES-128-CBC"},
                                     {saTripleDES_cbc, "DES-EDE3-CBC"}}) {
    const std::string_view oid = CipherFactory::SymmetricAlgorithmToOid(cipher);
    EXPECT_EQ(NameOf(oid), name);
    EXPECT_EQ(CipherFactory::OidToSymmetricAlgorithm(oid), cipher);
  }
}

// Returns seSuccess if nothing was thrown, so a call that fails to refuse shows up as a wrong
// code. Exceptions of other types pass through and fail the test.
template <class Call>
TVlErrorCode ErrorOf(Call call) {
  try {
    call();
  } catch (const EVlError& error) {
    return error.ErrorCode;
  }
  return TVlErrorCode::seSuccess;
}

TEST(CipherFactory, RefusesWhatItDoesNotKnowWithTheErrorOfItsKind) {
  using enum TVlErrorCode;
  using F = CipherFactory;
  // These two lookups answer with a neutral value and don't throw, so callers have to expect
  // haNone and saUnknown as results.
  EXPECT_EQ(F::OidToHashAlgorithm(""), TVlHashAlgorithm::haNone);
  EXPECT_EQ(F::OidToSignatureAlgorithm(""), TVlSignatureAlgorithm::saUnknown);
  // "1.2" is a well-formed identifier, but it names no algorithm.
  EXPECT_EQ(ErrorOf([] { F::OidToHashAlgorithm("1.2"); }), seUnknownHashAlgorithm);
  EXPECT_EQ(ErrorOf([] { F::HashAlgorithmToOid(TVlHashAlgorithm::haNone); }),
            seUnknownHashAlgorithm);
  EXPECT_EQ(ErrorOf([] { F::OidToSignatureAlgorithm("1.2"); }), seUnknownSignatureAlgorithm);
  EXPECT_EQ(ErrorOf([] { F::OidToSymmetricAlgorithm(""); }), seCipherNotSupported);
  // This cipher has an SSH name, as the last check shows, but is refused when its identifier is
  // asked for.
  EXPECT_EQ(ErrorOf([] { F::SymmetricAlgorithmToOid(TVlSymmetricAlgorithm::saAES256_ctr); }),
            seCipherNotSupported);
  // Ciphers have two errors: the identifier lookups report seCipherNotSupported, while GetKeySize
  // and the SSH names report seInvalidCipherAlgorithm.
  EXPECT_EQ(ErrorOf([] { F::GetKeySize(static_cast<TVlSymmetricAlgorithm>(10)); }),
            seInvalidCipherAlgorithm);
  EXPECT_EQ(ErrorOf([] { F::SSHNameToSymmetricAlgorithm("none"); }), seInvalidCipherAlgorithm);
  EXPECT_EQ(ErrorOf([] { F::SSHNameToKeyExchangeAlgorithm("none"); }),
            seInvalidKeyExchangeAlgorithm);
  EXPECT_EQ(ErrorOf([] { F::SSHNameToAsymmetricAlgorithm("none"); }), seInvalidPublicKeyAlgorithm);
  EXPECT_EQ(F::SSHNameToSymmetricAlgorithm("aes256-ctr"), TVlSymmetricAlgorithm::saAES256_ctr);
}

}  // namespace
}  // namespace vornask
