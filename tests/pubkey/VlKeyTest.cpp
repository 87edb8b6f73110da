/*
 * Tests TVlKey with key files and signatures from the test data, with values published in RFCs,
 * and with files that openssl and puttygen write while a test runs. A private key that was read is
 * mostly compared with its public half, so a wrong decryption can't pass unnoticed. Failures are
 * told apart by their error code, through ExpectError. Tests that need another program are skipped
 * where it isn't installed. One test changes OpenSSL's defaults for the whole process and has to
 * put them back before it ends.
 */
#include <gtest/gtest.h>
#include <openssl/evp.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <map>
#include <tuple>

#include "../foundation/HexLines.h"
#include "Workbench.h"
#include "foundation/Base64.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pubkey/Pem.h"
#include "pubkey/VlKey.h"

namespace vornask {
namespace {

using enum TVlHashAlgorithm;
using enum TVlPaddingMode;
using test::ReadKey;

// Passes only if the action throws an EVlError with this very code. An exception of another type
// isn't caught here; it leaves the test, and GoogleTest reports it as a failure.
template <class TAction>
void ExpectError(TVlErrorCode code, const TAction& action) {
  try {
    action();
    ADD_FAILURE() << "Nothing was thrown for " << VlErrorMessage(code);
  } catch (const EVlError& error) {
    EXPECT_EQ(error.ErrorCode, code) << error.what();
  }
}

TEST(VlKey, ReadsEveryFormOfAKeyFile) {
  const struct {
    // SameAs may name a public key even where File holds a private one, since IsEqual compares the
    // public halves. That is why IsPrivate is checked on its own.
    const char *File, *SameAs;
    bool IsPrivate;
  } cases[] = {{"rsa.pem", "rsa-public.pem", true},
               {"rsa-pkcs1.pem", "rsa-public.pem", true},
               {"rsa-pkcs1-public.pem", "rsa-public.pem", false},
               {"rsa-pkcs1-public.der", "rsa-public.pem", false},
               {"rsa-pbes2.pem", "rsa-public.pem", true},
               {"rsa-pbes2-des3.der", "rsa-public.pem", true},
               {"rsa-pkcs1-aes128.pem", "rsa-public.pem", true},
               {"ec.pem", "ec-public.pem", true},
               {"ec-pkcs8.pem", "ec-public.pem", true},
               {"rsa-openssh.pem", "rsa-public.pem", true},
               {"rsa-rfc4716.pub", "rsa-public.pem", false},
               {"rsa-3des.ssh2", "rsa-public.pem", true},
               {"rsa-version3.ppk", "rsa-public.pem", true},
               {"rsa-argon2.ppk", "rsa-public.pem", true},
               {"ec-openssh-aes256.pem", "ec-public.pem", true},
               {"ec-openssh-gcm.pem", "ec-public.pem", true},
               {"ec-openssh-chacha20.pem", "ec-public.pem", true},
               {"ed25519-aes256.ppk", "ed25519-openssh.pem.pub", true},
               {"ed25519-openssh.pem", "ed25519-openssh.pem.pub", true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.File);
    // The same password goes to files that aren't encrypted, such as rsa.pem, which must be read
    // in spite of it.
    const TVlKey key = ReadKey(c.File, "s3cret");
    EXPECT_TRUE(key.IsEqual(ReadKey(c.SameAs)));
    EXPECT_EQ(key.GetIsPrivate(), c.IsPrivate);
  }
  EXPECT_FALSE(ReadKey("rsa.pem").IsEqual(ReadKey("rsa-pss.pem")));
  EXPECT_FALSE(ReadKey("rsa.pem").IsEqual(ReadKey("ec.pem")));
}

TEST(VlKey, ReadsFilesUnderOldCiphers) {
  const TVlKey publicKey = ReadKey("ec-public.pem");
  // A case consists of a name, shown on failure, and the whole file in hex.
  for (const auto& fields : test::ReadCases("old_ciphers.txt")) {
    SCOPED_TRACE(fields[0]);
    const TBytes file = HexToBytes(fields[1]);
    EXPECT_TRUE(TVlKey::ImportFrom(file, "s3cret").IsEqual(publicKey));
    ExpectError(TVlErrorCode::seBadKeyData, [&] { TVlKey::ImportFrom(file, "wrong"); });
    // A missing password has another code than a wrong one, so that a caller can tell when to ask
    // for one.
    ExpectError(TVlErrorCode::sePasswordNotSpecified, [&] { TVlKey::ImportFrom(file); });
  }
}

TEST(VlKey, WorksWhateverTheHostAllowsItself) {
  // From here on, an algorithm fetched from OpenSSL's default context would have to come from a
  // provider called "none", so none is found. Reading, writing, signing and verifying must
  // therefore not depend on the defaults of the host program.
  ASSERT_EQ(EVP_set_default_properties(nullptr, "provider=none"), 1);
  for (const char* file : {"rsa-pbes2.pem", "rsa-pkcs1-aes128.pem", "ec.pem", "ed25519.pem"}) {
    SCOPED_TRACE(file);
    // An exception that left the test here would skip the last line, and the changed default would
    // stay for the tests that follow in the same process.
    EXPECT_NO_THROW({
      const TVlKey key = ReadKey(file, "s3cret");
      const TSecretBytes written = key.ExportTo(TVlKeyFormat::kfPKCS8enc, false, "other");
      const TSignatureParams params = {haSHA2_256};
      EXPECT_TRUE(
          TVlKey::ImportFrom(written, "other").VerifySign({}, key.Sign({}, params), params));
    });
  }
  EXPECT_EQ(EVP_set_default_properties(nullptr, ""), 1);
}

// The key of RFC 8032, 7.1, test 3; make_old_keys.py wrote the files.
TEST(VlKey, ReadsOldEd25519Files) {
  const TVlKey publicKey = TVlKey::ImportECPublicKey(
      TVlECName::ed25519,
      HexToBytes("fc51cd8e6218a1a38da47ed00230f0580816ed13ba3303ac5deb911548908025"));
  for (const char* file : {"ed25519-old.der", "ed25519-old-pbes2.der"}) {
    const TVlKey key = ReadKey(file, "s3cret");
    EXPECT_TRUE(key.IsEqual(publicKey) && key.GetIsPrivate()) << file;
  }
  ExpectError(TVlErrorCode::seBadKeyData, [] { ReadKey("ed25519-old-pbes2.der", "wrong"); });
}

TEST(VlKey, SaysWhyAFileCannotBeRead) {
  ExpectError(TVlErrorCode::sePasswordNotSpecified, [] { ReadKey("rsa-pbes2.pem"); });
  ExpectError(TVlErrorCode::sePasswordNotSpecified, [] { ReadKey("rsa-pkcs1-aes128.pem"); });
  ExpectError(TVlErrorCode::seBadKeyData, [] { ReadKey("rsa-pbes2.pem", "wrong"); });
  for (const char* file : {"rsa-3des.ssh2", "ec-openssh-aes256.pem", "ec-openssh-gcm.pem",
                           "ec-openssh-chacha20.pem", "ed25519-aes256.ppk", "rsa-argon2.ppk"}) {
    ExpectError(TVlErrorCode::sePasswordNotSpecified, [&] { ReadKey(file); });
    ExpectError(TVlErrorCode::seBadKeyData, [&] { ReadKey(file, "wrong"); });
  }
  ExpectError(TVlErrorCode::seWrongDataFormat, [] { ReadKey("signatures.txt"); });
  ExpectError(TVlErrorCode::seWrongDataFormat, [] { TVlKey::ImportFrom({}); });
  // Not after minutes.
  ExpectError(TVlErrorCode::seWrongDataFormat, [] { TVlKey::ImportFrom(TBytes(1 << 20)); });
}

TEST(VlKey, FindsAKeyBehindWhatElseAFileHolds) {
  const TBytes pem = test::ReadData("ec.pem");  // the curve has a block of its own
  const std::string key(pem.begin(), pem.end());
  // A certificate; the curve once more, as older programs write it in DER
  const std::string block = WritePEMBlock("CERTIFICATE", HexToBytes("3003020100")),
                    curve = "\x06\x08\x2a\x86\x48\xce\x3d\x03\x01\x07";
  // The DER form of the same key, to be put behind the object identifier of its curve: 06 08 and
  // eight bytes. A reader that took the first DER value for the key would fail. The identifier
  // contains no zero byte, so building a string from the literal doesn't cut it short.
  const TBytes der = TBase64::Decode(ExtractPEMBlock(key, "EC PRIVATE KEY")->Body);
  for (const std::string& file : {"Bag Attributes\n" + block + block + "Key\n" + key,
                                  curve + std::string(der.begin(), der.end())})
    EXPECT_TRUE(TVlKey::ImportFrom(AsBytes(file)).IsEqual(ReadKey("ec-public.pem")));
}

TEST(VlKey, LimitsTheRoundsThatAFileAsksFor) {
  if (!test::HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  const test::TWorkbench bench;
  bench.Write("key", test::ReadData("ec.pem"));
  // Encrypts the key with the given options and returns the new file. A failed command is reported
  // but doesn't stop the test; the next call overwrites the file.
  const auto encrypt = [&](const std::string& options) {
    EXPECT_TRUE(
        bench.Run("openssl pkcs8 -topk8 -in key -out file -passout pass:s3cret " + options));
    return bench.Read("file");
  };
  const TVlKey publicKey = ReadKey("ec-public.pem");
  // Costs and schemes that are in real use must stay readable; a limit set below 600000 rounds
  // would break the first of them.
  for (const char* options : {"-iter 600000", "-scrypt", "-v1 PBE-SHA1-3DES", "-v2 camellia128"})
    EXPECT_TRUE(TVlKey::ImportFrom(encrypt(options), "s3cret").IsEqual(publicKey)) << options;

  // N and p of scrypt, raised so that their product takes minutes.
  TBytes costly = encrypt("-scrypt -scrypt_N 256 -scrypt_r 1 -scrypt_p 256 -outform DER");
  // DER integers: 02 02 0100 is N = 256, 02 01 01 is r = 1, and 02 02 begins p. The replacement
  // has one byte more than the pattern, so it also overwrites the high byte of p: N becomes 0x4000
  // = 16384 and p, from 0x0100, becomes 0x7F00 = 32512. No length changes, so the file remains
  // well-formed DER.
  const TBytes numbers = HexToBytes("020201000201010202"),
               raised = HexToBytes("0202400002010102027F");
  const auto found = std::search(costly.begin(), costly.end(), numbers.begin(), numbers.end());
  ASSERT_NE(found, costly.end());
  std::copy(raised.begin(), raised.end(), found);
  const auto start = std::chrono::steady_clock::now();
  // The same costly key as bare DER, as PEM, and as PEM behind a line that belongs to the older
  // way of encrypting PEM. The limit has to hold on whichever path the reader takes.
  for (const std::string& file :
       {std::string(costly.begin(), costly.end()), WritePEMBlock("ENCRYPTED PRIVATE KEY", costly),
        "DEK-Info: \n" + WritePEMBlock("ENCRYPTED PRIVATE KEY", costly)})
    ExpectError(TVlErrorCode::seBadKeyData, [&] { TVlKey::ImportFrom(AsBytes(file), "s3cret"); });
  // The bound covers all three attempts, so a single one that really ran the derivation would
  // exceed it.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST(VlKey, LimitsTheCostsOfPuttyFiles) {
  const TBytes bytes = test::ReadData("rsa-argon2.ppk");
  const std::string file(bytes.begin(), bytes.end());
  using enum TVlErrorCode;
  // Costs that are too high and a derivation that isn't known count as unsupported, while values
  // with which Argon2 can't work at all count as a wrong format.
  const std::tuple<const char*, const char*, TVlErrorCode> cases[] = {
      {"Argon2-Memory: ", "2000000", seUnsupportedKeyEncryption},
      {"Argon2-Passes: ", "1000000", seUnsupportedKeyEncryption},
      {"Key-Derivation: ", "Argon3", seUnsupportedKeyEncryption},
      {"Argon2-Memory: ", "7", seWrongDataFormat},  // less than a lane needs
      {"Argon2-Passes: ", "0", seWrongDataFormat},
      {"Argon2-Passes: ", "-1", seWrongDataFormat},
      {"Argon2-Parallelism: ", "0", seWrongDataFormat}};
  for (const auto& [name, value, code] : cases) {
    std::string changed = file;
    // Only the value is replaced, from behind the name to the end of its line. The name has to
    // occur in the file: otherwise find gives npos, the sum wraps round to a small number, and
    // some other text is changed.
    const std::size_t start = changed.find(name) + std::strlen(name);
    changed.replace(start, changed.find('\n', start) - start, value);
    ExpectError(code, [&] { TVlKey::ImportFrom(AsBytes(changed), "s3cret"); });
  }
}

TEST(VlKey, ReadsEveryKeyDerivationOfPuttygen) {
  if (!test::HasProgram("puttygen")) GTEST_SKIP() << "puttygen isn't installed";
  const test::TWorkbench bench;
  bench.Write("key", test::ReadData("rsa-version3.ppk"));
  bench.Write("password", AsBytes("s3cret"));
  for (const std::string type : {"argon2id", "argon2i", "argon2d"}) {
    // --new-passphrase names a file that holds the passphrase, so puttygen doesn't ask for it; Run
    // gives it no input to read an answer from.
    ASSERT_TRUE(
        bench.Run("puttygen key -P -o file --new-passphrase password --ppk-param "
                  "memory=1000,passes=2,parallelism=3,kdf=" +
                  type));
    EXPECT_TRUE(TVlKey::ImportFrom(bench.Read("file"), "s3cret").IsEqual(ReadKey("rsa-public.pem")))
        << type;
  }
}

TEST(VlKey, DescribesItself) {
  const struct {
    const char* File;
    TVlAsymmetricAlgorithm Algorithm;
    std::optional<TVlECName> Curve;
    // OpenSSL counts 253 bits for X25519 but 256 for Ed25519, though a public key has 32 bytes in
    // both.
    int BitCount;
    // A key restricted to PSS still has the algorithm aaRSA, and only this flag sets it apart.
    bool IsPSSOnly;
  } cases[] = {{"rsa.pem", TVlAsymmetricAlgorithm::aaRSA, {}, 2048, false},
               {"rsa-pss.pem", TVlAsymmetricAlgorithm::aaRSA, {}, 2048, true},
               {"dsa.pem", TVlAsymmetricAlgorithm::aaDSA, {}, 2048, false},
               {"ec.pem", TVlAsymmetricAlgorithm::aaEC, TVlECName::secp256r1, 256, false},
               {"ed25519.pem", TVlAsymmetricAlgorithm::aaEC, TVlECName::ed25519, 256, false},
               {"x25519.pem", TVlAsymmetricAlgorithm::aaEC, TVlECName::x25519, 253, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.File);
    const TVlKey key = ReadKey(c.File);
    EXPECT_EQ(key.GetAlgorithm(), c.Algorithm);
    EXPECT_EQ(key.GetECName(), c.Curve);
    EXPECT_EQ(key.GetBitCount(), c.BitCount);
    EXPECT_EQ(key.GetIsPSSOnly(), c.IsPSSOnly);
    EXPECT_TRUE(key.GetIsPrivate());
  }
}

TEST(VlKey, SignsAndVerifiesAsOpenSSLDoes) {
  const std::map<std::string, TVlHashAlgorithm> hashes = {
      {"-", haNone},          {"md5", haMD5},         {"sha1", haSHA1},      {"sha224", haSHA2_224},
      {"sha256", haSHA2_256}, {"sha384", haSHA2_384}, {"sha512", haSHA2_512}};
  const std::map<std::string, TVlPaddingMode> paddings = {
      {"pkcs1", pmPKCS1}, {"pss", pmPSS}, {"none", pmNone}};
  const TByteView message = AsBytes("message");

  // Fields are the key file, the digest, the padding, the digest of the PSS mask, the salt length
  // and the signature in hex. The names must be in the maps above, since at() throws for others.
  for (const auto& fields : test::ReadCases("signatures.txt")) {
    SCOPED_TRACE(fields[0] + " " + fields[1] + " " + fields[2]);
    const TVlKey key = ReadKey(fields[0]);
    TSignatureParams params = {hashes.at(fields[1]), paddings.at(fields[2])};
    params.PSS.MaskGenHashAlgorithm = hashes.at(fields[3]);
    params.PSS.SaltLength = std::stoi(fields[4]);
    TBytes signature = HexToBytes(fields[5]);

    EXPECT_TRUE(key.VerifySign(message, signature, params));
    EXPECT_TRUE(key.VerifySign(message, key.Sign(message, params), params));
    // PKCS #1 v1.5 signatures contain nothing random, so ours must match the stored one byte for
    // byte. PSS draws a new salt each time, and there only verifying can tell.
    if (params.Padding == pmPKCS1) {
      EXPECT_EQ(key.Sign(message, params), signature);
    }
    EXPECT_FALSE(key.VerifySign(AsBytes("massage"), signature, params));
    params.PSS.SaltLength++;
    // A salt length that is off by one must spoil a PSS signature, and must make no difference to
    // the other paddings, which have no salt.
    EXPECT_EQ(key.VerifySign(message, signature, params), params.Padding != pmPSS);
    // The right length has to be back before the next check, or a PSS signature would fail for its
    // salt and not for the changed bit.
    params.PSS.SaltLength--;
    signature.back() ^= 1;
    EXPECT_FALSE(key.VerifySign(message, signature, params));
    EXPECT_FALSE(key.VerifySign(message, {}, params));
  }
}

TEST(VlKey, TakesNoRSASignatureThatIsShorterThanTheKey) {
  const TVlKey key = ReadKey("rsa.pem");
  TBytes message(2), signature;
  do {  // one of 256 starts with a zero, without which it is the same number
    // The two bytes count up, with a carry from the first into the second, so 65535 further
    // messages are there to be tried; about 256 are needed on average.
    if (++message[0] == 0) ++message[1];
    signature = key.Sign(message, {haSHA2_256});
  } while (signature.front() != 0);
  EXPECT_TRUE(key.VerifySign(message, signature, {haSHA2_256}));
  // For this key of 2048 bits a signature has 256 bytes. The remaining 255 stand for the same
  // number, so only a check of the length can refuse them.
  signature.erase(signature.begin());
  EXPECT_FALSE(key.VerifySign(message, signature, {haSHA2_256}));
}

TEST(VlKey, VerifiesOnEveryCurve) {
  // The lines of curves.txt must be in the order of the enumerators that follow x25519: the first
  // line is compared with x25519 + 1, the next with x25519 + 2. A change to that order in
  // TVlECName has to be made in the file too.
  int curve = static_cast<int>(TVlECName::x25519);
  for (const auto& fields : test::ReadCases("curves.txt")) {
    SCOPED_TRACE(fields[0]);
    const TVlKey key = TVlKey::ImportPublicKeyInfo(HexToBytes(fields[1]));
    EXPECT_EQ(static_cast<int>(*key.GetECName()), ++curve);
    const TBytes signature = HexToBytes(fields[2]);
    EXPECT_TRUE(key.VerifySign(AsBytes("message"), signature, {haSHA2_256, pmNone}));
    EXPECT_FALSE(key.VerifySign(AsBytes("message"), signature, {haSHA1, pmNone}));
    // Without a digest, only the start of a message would be covered.
    EXPECT_FALSE(key.VerifySign(AsBytes("message"), signature, {haNone, pmNone}));
  }
}

// RFC 6979, A.2.5, with "sample" and SHA-256; RFC 8032, 7.1, test 3.
TEST(VlKey, VerifiesPublishedSignatures) {
  const TVlKey p256 = TVlKey::ImportECPublicKey(
      TVlECName::secp256r1,
      HexToBytes("0460fed4ba255a9d31c961eb74c6356d68c049b8923b61fa6ce669622e60f29fb6"
                 "7903fe1008b8bc99a41ae9e95628bc64f2f1b20c2d7e9f5177a3c294d4462299"));
  // The signature is a DER sequence of r and s. Both begin with a bit that is set, so a zero byte
  // goes before each to keep it positive, which makes 33 bytes. With tag and length that is 2 * 35
  // = 70, the 0x46 in the second byte.
  EXPECT_TRUE(p256.VerifySign(
      AsBytes("sample"),
      HexToBytes("3046022100efd48b2aacb6a8fd1140dd9cd45e81d69d2c877b56aaf991c34d0ea84eaf3716"
                 "022100f7cb1c942d657c41d436c7a1b6e29f65f3e900dbb9aff4064dc4ab2f843acda8"),
      {haSHA2_256}));

  const TVlKey ed25519 = TVlKey::ImportECPublicKey(
      TVlECName::ed25519,
      HexToBytes("fc51cd8e6218a1a38da47ed00230f0580816ed13ba3303ac5deb911548908025"));
  EXPECT_TRUE(ed25519.VerifySign(
      HexToBytes("af82"),
      HexToBytes("6291d657deec24024827e69c3abe01a30ce548a284743a445e3680d7db5ac3ac"
                 "18ff9b538d16f290ae67f760984dc6594a7c15e9716ed28dc027beceea1ec40a"),
      {}));
}

TEST(VlKey, SignsWhatItIsGivenWithoutADigest) {
  const TVlKey rsa = ReadKey("rsa.pem");
  // An MD5 digest of 16 bytes and a SHA-1 digest of 20 make the 36. They are signed as they are,
  // with no name of a digest, so a check that expects SHA-1 must fail.
  const TBytes twoDigests(36, 0xA5);  // as TLS 1.0 signs them
  const TBytes signature = rsa.SignHash(twoDigests, {haNone});
  EXPECT_TRUE(rsa.VerifyHashSign(twoDigests, signature, {haNone}));
  EXPECT_FALSE(rsa.VerifyHashSign(twoDigests, signature, {haSHA1}));

  const TVlKey ed25519 = ReadKey("ed25519.pem");
  const TBytes message = {1, 2, 3};
  // The digest in the parameters doesn't matter for Ed25519: what was signed with the defaults is
  // verified although SHA-512 is named.
  EXPECT_TRUE(ed25519.VerifySign(message, ed25519.Sign(message, {}), {haSHA2_512}));
  // Ed25519 has to process the message itself, so a digest made beforehand is refused.
  ExpectError(TVlErrorCode::sePreHashTypeNotSupported, [&] { ed25519.SignHash(message, {}); });
}

TEST(VlKey, RefusesWhatTheKeyIsNotFor) {
  const TVlKey rsa = ReadKey("rsa.pem"), ec = ReadKey("ec.pem"), pss = ReadKey("rsa-pss.pem");
  const TBytes data(32);
  ExpectError(TVlErrorCode::seCannotSignData,
              [&] { ReadKey("rsa-public.pem").Sign(data, {haSHA1}); });
  ExpectError(TVlErrorCode::seImproperPaddingMode, [&] { rsa.Sign(data, {haSHA1, pmNone}); });
  ExpectError(TVlErrorCode::seErrorSigningData, [&] { pss.Sign(data, {haSHA2_256, pmPKCS1}); });
  // The data has 32 bytes, but a SHA-1 digest has 20.
  ExpectError(TVlErrorCode::seInvalidInputArgs, [&] { ec.SignHash(data, {haSHA1}); });
  ExpectError(TVlErrorCode::seECCannotEncrypt, [&] { ec.Encrypt(data, pmPKCS1); });
  ExpectError(TVlErrorCode::seDSACannotEncrypt, [&] { ReadKey("dsa.pem").Decrypt(data, pmPKCS1); });
  ExpectError(TVlErrorCode::seCannotDecryptData,
              [&] { ReadKey("rsa-public.pem").Decrypt(data, pmPKCS1); });
  // The padding that makes Sign throw above only makes VerifySign return false.
  EXPECT_FALSE(rsa.VerifySign(data, rsa.Sign(data, {haSHA1}), {haSHA1, pmNone}));
}

TEST(VlKey, DecryptsWhatItsPublicHalfEncrypted) {
  const TVlKey key = ReadKey("rsa.pem"), publicKey = ReadKey("rsa-public.pem");
  const TBytes data = {1, 2, 3};
  // Copies the result from TSecretBytes into TBytes, so that it can be compared with the data.
  const auto decrypt = [&](TByteView encrypted, TVlPaddingMode padding, const TVlOAEPParams& oaep) {
    const TSecretBytes result = key.Decrypt(encrypted, padding, oaep);
    return TBytes(result.begin(), result.end());
  };
  EXPECT_EQ(decrypt(publicKey.Encrypt(data, pmPKCS1), pmPKCS1, {}), data);
  const TVlOAEPParams sha256 = {haSHA2_256, haSHA1};
  EXPECT_EQ(decrypt(publicKey.Encrypt(data, pmOAEP, sha256), pmOAEP, sha256), data);
  // The parameters of OAEP aren't stored with the data; decrypting with others than those used for
  // encrypting must fail.
  ExpectError(TVlErrorCode::seIPCorruptData,
              [&] { decrypt(publicKey.Encrypt(data, pmOAEP, sha256), pmOAEP, {}); });
}

TEST(VlKey, AnswersAWrongPremasterSecretWithARandomOne) {
  const TVlKey key = ReadKey("rsa.pem");
  // A premaster secret of TLS has 48 bytes and begins with the protocol version, here 3 and 3,
  // which matches the 0x0303 passed below.
  TBytes secret(48, 7);
  secret[0] = 3;
  secret[1] = 3;
  const auto decrypt = [&](TByteView data) {
    const TSecretBytes result = key.DecryptPreMaster(data, 0x0303);
    return TBytes(result.begin(), result.end());
  };
  EXPECT_EQ(decrypt(key.Encrypt(secret, pmPKCS1)), secret);

  TBytes otherVersion = secret;
  otherVersion[1] = 1;
  // In turn: a wrong version, one byte too few, data of the key's size that was never encrypted,
  // and data too short for the key.
  const TBytes encrypted[] = {key.Encrypt(otherVersion, pmPKCS1),
                              key.Encrypt(TBytes(47, 3), pmPKCS1), TBytes(256, 1), TBytes(10)};
  for (const TBytes& wrong : encrypted) {
    const TBytes first = decrypt(wrong);
    EXPECT_EQ(first.size(), 48u);
    EXPECT_NE(first, otherVersion);
    // The failure isn't reported. The caller gets 48 bytes as after a success, and a second call
    // with the same data must give different ones, which shows that they aren't fixed or derived
    // from the input.
    EXPECT_NE(first, decrypt(wrong));
  }
}

TEST(VlKey, AgreesOnEveryCurve) {
  for (int i = 0; i < static_cast<int>(TVlECName::ed25519); ++i) {
    SCOPED_TRACE(i);
    const auto curve = static_cast<TVlECName>(i);
    const TVlKey ours = TVlKey::GenerateEC(curve), theirs = TVlKey::GenerateEC(curve);
    // Each side knows only the public point of the other. A point on P-256 has 65 bytes, a leading
    // 04 and two coordinates, so the secret must have (65 - 1) / 2 = 32. A point of x25519 is a
    // single coordinate with no leading byte, hence its own size.
    const TSecretBytes secret =
        ours.Agree(TVlKey::ImportECPublicKey(curve, theirs.GetPublicPoint()));
    EXPECT_EQ(secret, theirs.Agree(TVlKey::ImportECPublicKey(curve, ours.GetPublicPoint())));
    // Padded to the size of the field, as the point is.
    EXPECT_EQ(secret.size(),
              curve == TVlECName::x25519 ? 32 : (ours.GetPublicPoint().size() - 1) / 2);
  }
}

// RFC 7748, 6.1: Bob's key and Alice's public half.
TEST(VlKey, AgreesAsPublished) {
  // The first 16 bytes are the PKCS #8 frame: a sequence of 0x2e = 46 bytes, version 0, the
  // identifier of X25519, and two nested octet strings, the inner of which announces the 0x20 = 32
  // bytes of the key.
  const TBytes file = HexToBytes(
      "302e020100300506032b656e04220420"
      "5dab087e624a8a4b79e17f8b83800ee66f3bb1292618b6fd1c2f8b27ff88e0eb");
  const TVlKey alice = TVlKey::ImportECPublicKey(
      TVlECName::x25519,
      HexToBytes("8520f0098930a754748b7ddcb43ef75a0dbf3a0d26381af4eba4a98eaa9b4e6a"));
  EXPECT_EQ(BytesToHex(TVlKey::ImportFrom(file).Agree(alice)),
            "4a5d9d5ba4ce2de1728e3bf480350f25e07e21c947d19e3376f09b3c1e161742");
}

TEST(VlKey, RefusesPointsThatBetrayTheKey) {
  TBytes point = TVlKey::GenerateEC(TVlECName::secp256r1).GetPublicPoint();
  // The last byte belongs to y; with one bit changed, the point has the right length but isn't on
  // the curve.
  point.back() ^= 1;
  const struct {
    TVlECName Curve;
    TBytes Point;
  } cases[] = {{TVlECName::secp256r1, point},
               {TVlECName::secp256r1, {0}},  // the point at infinity
               {TVlECName::secp256r1, {}},
               {TVlECName::secp384r1, TVlKey::GenerateEC(TVlECName::secp256r1).GetPublicPoint()},
               {TVlECName::x25519, TBytes(31, 9)}};
  for (const auto& c : cases)
    ExpectError(TVlErrorCode::seBadKeyData, [&] { TVlKey::ImportECPublicKey(c.Curve, c.Point); });

  const TVlKey x25519 = TVlKey::GenerateEC(TVlECName::x25519);
  // This point has the right length and is imported without an error, so the refusal has to come
  // from Agree. The secret would be zero with whatever key it is used.
  const TVlKey zero = TVlKey::ImportECPublicKey(TVlECName::x25519, TBytes(32));
  ExpectError(TVlErrorCode::seBadKeyData, [&] { x25519.Agree(zero); });
  ExpectError(TVlErrorCode::seBadKeyData,
              [&] { x25519.Agree(TVlKey::GenerateEC(TVlECName::secp256r1)); });
}

}  // namespace
}  // namespace vornask
