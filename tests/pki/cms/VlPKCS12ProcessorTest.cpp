/*
 * Feeds PKCS#12 files to the processor and checks which keys, certificates, secrets and revocation
 * lists come out, or which error code stops the import. The files come from the openssl program,
 * from the OpenSSL library, from stored test data and from small helpers that put the DER together
 * by hand. These helpers nest from the inside out: bags stand in a Sequence inside a ContentInfo,
 * which stands in a second Sequence and ContentInfo, and File puts the version in front. Tests
 * that run the openssl program skip themselves where it isn't installed. The last test reads a
 * password that stands in front of a file.
 */
#include <openssl/pem.h>
#include <openssl/pkcs12.h>

#include "People.h"
#include "foundation/Hex.h"
#include "pki/VlFileStorage.h"
#include "pki/asn1/ASN1Builder.h"
#include "pki/asn1/ASN1Values.h"
#include "pki/cms/EmbeddedPassword.h"
#include "pki/cms/VlCMSEnvelopedData.h"
#include "pki/cms/VlCMSSignedData.h"
#include "pki/cms/VlPKCS12Processor.h"

namespace vornask {
namespace {

using namespace test;
using enum TVlErrorCode;

TVlPKCS12Processor Import(const TBytes& file, std::string_view password) {
  TVlPKCS12Processor processor;
  processor.ImportFrom(file, password);
  return processor;
}

TEST(VlPKCS12Processor, ReadsFilesOfOpenSSL) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  const TWorkbench bench;
  const TCertificatePtr rsa = ReadPerson("rsa");
  // Each pair is a password and further options for openssl. Both go into the shell command
  // without quotes, so they mustn't hold characters that mean something to the shell. The rows
  // vary the ciphers, drop the MAC, leave the bags unencrypted under a SHA-512 MAC, and try a
  // password that isn't ASCII and an empty one.
  const std::pair<std::string, std::string> cases[] = {
      {"secret", ""},
      {"secret", "-legacy"},
      {"secret", "-legacy -certpbe PBE-SHA1-2DES -keypbe PBE-SHA1-RC4-128"},
      {"secret", "-nomac"},
      {"secret", "-certpbe NONE -keypbe NONE -macalg sha512"},
      {"pässword", ""},
      {"", ""}};
  for (const auto& [password, options] : cases) {
    SCOPED_TRACE(password + " " + options);
    ASSERT_TRUE(bench.Run("openssl pkcs12 -export -out file -name 'Jörg' -in " + PathOf("rsa") +
                          " -certfile " + PathOf("other") + " -passout pass:" + password + " " +
                          options));
    const TVlPKCS12Processor file = Import(bench.Read("file"), password);
    ASSERT_EQ(file.KeyBags.size(), 1U);
    EXPECT_TRUE(file.KeyBags[0].Item->IsEqual(rsa->GetKey()));
    EXPECT_EQ(file.KeyBags[0].FriendlyName, "Jörg");
    ASSERT_EQ(file.CertificateBags.size(), 2U);
    // The order of the file is kept: the certificate of the key first, then the one from
    // -certfile, which has no private key in the file and so mustn't be given one.
    EXPECT_TRUE(file.CertificateBags[0].Item->IsEqual(*rsa));
    EXPECT_FALSE(file.CertificateBags[1].Item->GetKey().GetIsPrivate());
  }
  // This reads the file that the last round of the loop left behind, whose password is empty.
  // Input that isn't PKCS#12 at all, as the PEM file below, has a code of its own.
  EXPECT_EQ(ErrorOf([&] { Import(bench.Read("file"), "wrong"); }), sePKCS12DataBroken);
  EXPECT_EQ(ErrorOf([&] { Import(ReadData("rsa.pem"), ""); }), seWrongPKCS12Context);
}

// Older programs do that where their user gives an empty password, which isn't the same.
TEST(VlPKCS12Processor, ReadsFilesWrittenWithoutAPassword) {
  const TCertificatePtr rsa = ReadPerson("rsa");
  const std::unique_ptr<BIO, decltype(&BIO_free)> pem(BIO_new_file(PathOf("rsa").c_str(), "r"),
                                                      BIO_free);
  EVP_PKEY* const key = PEM_read_bio_PrivateKey(pem.get(), nullptr, nullptr, nullptr);
  // Reading the key has moved the BIO behind it, and the certificate may stand in front, so the
  // second search has to begin at the start again.
  BIO_seek(pem.get(), 0);
  X509* const certificate = PEM_read_bio_X509(pem.get(), nullptr, nullptr, nullptr);
  for (const int cipher : {NID_pbe_WithSHA1And3_Key_TripleDES_CBC, NID_aes_256_cbc}) {
    SCOPED_TRACE(OBJ_nid2sn(cipher));
    // The null password matters here. The key derivation of PKCS#12 turns "" into two zero bytes,
    // its terminator, but a null password into no bytes, so the MAC differs and the import has to
    // try both for "".
    PKCS12* const made =
        PKCS12_create(nullptr, "me", key, certificate, nullptr, cipher, cipher, 0, 0, 0);
    ASSERT_TRUE(made);
    // The first call only returns the length. The second writes the bytes and moves the pointer it
    // gets to their end, so it needs a pointer of its own.
    TBytes file(static_cast<std::size_t>(i2d_PKCS12(made, nullptr)));
    unsigned char* end = file.data();
    i2d_PKCS12(made, &end);
    PKCS12_free(made);
    EXPECT_TRUE(Import(file, "").CertificateBags.at(0).Item->IsEqual(*rsa));
    EXPECT_EQ(ErrorOf([&] { Import(file, "wrong"); }), sePKCS12DataBroken);
  }
  X509_free(certificate);
  EVP_PKEY_free(key);
}

TEST(VlPKCS12Processor, ReadsFilesOfJava) {
  const TVlPKCS12Processor file = Import(ReadData("keytool.p12"), "secret");
  ASSERT_EQ(file.CertificateBags.size(), 2U);
  EXPECT_TRUE(file.CertificateBags[0].Item->IsEqual(*ReadPerson("rsa")));
  EXPECT_EQ(file.CertificateBags[1].FriendlyName, "friend");
  ASSERT_EQ(file.SecretBags.size(), 1U);
  EXPECT_EQ(file.SecretBags[0].FriendlyName, "secret");
}

TEST(VlPKCS12Processor, ImportsIntoAStorageOnce) {
  const TWorkbench bench;
  // Each round opens the same path with a new storage object, so the second finds what the first
  // has left on disk. The counts must stay at one key and two certificates, since items already
  // there aren't added again.
  for (int i = 0; i < 2; ++i) {
    TVlFileStorage storage;
    storage.SetPath(bench.Path("storage"));
    ImportFromPKCS12(storage, ReadData("keytool.p12"), "secret");
    EXPECT_EQ(storage.GetKeys().GetNames(), std::vector<std::string>{"me"});
    EXPECT_EQ(storage.GetCertificates().GetCount(), 2U);
    EXPECT_TRUE(storage.GetCertificates().ItemByName("me")->GetKey().GetIsPrivate());
  }
}

// --- files that no program at hand writes ------------------------------------------------------

TBytes Sequence(std::initializer_list<TBytes> parts, std::uint8_t tag = 0x30) {
  // The parts must be encoded already; they are only joined, and the length comes from the whole.
  // With 0xA0 as the tag the result is the explicit [0] wrapper that a ContentInfo and a bag put
  // around their value.
  TBytes content;
  for (const TBytes& part : parts) content.insert(content.end(), part.begin(), part.end());
  return TASN1Builder::BuildElement(tag, content);
}
TBytes Octets(const TBytes& content) { return TASN1Builder::BuildElement(0x04, content); }
TBytes ObjectId(std::string_view oid) {
  return TVlASN1Value(TVlASN1DataType::dtObjectIdentifier, oid).GetEncodedData();
}
TBytes ContentInfo(const TBytes& content) {
  return Sequence({ObjectId(kDataType), Sequence({Octets(content)}, 0xA0)});
}
// The first part is the INTEGER 3, the version of PKCS#12. No MacData follows, so a file made here
// has no MAC against which a password could be checked.
TBytes File(const TBytes& authSafe) { return Sequence({{0x02, 0x01, 0x03}, authSafe}); }

// The bag has no attributes, thus neither a friendly name nor an identifier that would tie a key
// to its certificate.
TBytes Bag(std::string_view type, const TBytes& value) {
  return Sequence({ObjectId(type), Sequence({value}, 0xA0)});
}
TBytes CertificateBag(const std::string& name) {
  const TBytes der = ReadPerson(name)->Export(TVlCertificateEncoding::cfCER);
  return Bag("1.2.840.113549.1.12.10.1.3",
             Sequence({ObjectId("1.2.840.113549.1.9.22.1"), Sequence({Octets(der)}, 0xA0)}));
}
TBytes KeyBag(const std::string& name) {
  const TWorkbench bench;
  // The bag type wants an unencrypted PrivateKeyInfo, hence -nocrypt and DER. Callers must have
  // checked that openssl is there. ASSERT_TRUE can't be used in a function that returns a value.
  EXPECT_TRUE(bench.Run("openssl pkcs8 -topk8 -nocrypt -outform DER -out key -in " + PathOf(name)));
  return Bag("1.2.840.113549.1.12.10.1.1", bench.Read("key"));
}

TEST(VlPKCS12Processor, ReadsRevocationLists) {
  const TBytes list = ReadData("rsa.crl");
  const TBytes bag =
      Bag("1.2.840.113549.1.12.10.1.4",
          Sequence({ObjectId("1.2.840.113549.1.9.23.1"), Sequence({Octets(list)}, 0xA0)}));
  TVlMemoryStorage storage;
  ImportFromPKCS12(storage, File(ContentInfo(Sequence({ContentInfo(Sequence({bag}))}))), "");
  // Without a friendly name in its bag, the list gets a name made from its kind and a number.
  EXPECT_TRUE(storage.GetCRLs().ItemByName("crl0")->IsEqual(*TVlCRL::Import(list)));
}

TEST(VlPKCS12Processor, PairsByKeyWhatHasNoIdentifier) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  // The certificate of someone else comes first, so that pairing the key by position instead of by
  // its public half would show.
  const TBytes bags = Sequence({CertificateBag("other"), CertificateBag("rsa"), KeyBag("rsa")});
  TVlPKCS12Processor file = Import(File(ContentInfo(Sequence({ContentInfo(bags)}))), "");
  ASSERT_EQ(file.CertificateBags.size(), 2U);
  EXPECT_FALSE(file.CertificateBags[0].Item->GetKey().GetIsPrivate());
  EXPECT_TRUE(file.CertificateBags[1].Item->GetKey().GetIsPrivate());
  // A direct call adds to the bags of the earlier import instead of replacing them: two and one
  // make three.
  file.ParseSafeContents(Sequence({CertificateBag("ec")}), "");
  EXPECT_EQ(file.CertificateBags.size(), 3U);
}

TEST(VlPKCS12Processor, TakesAMissingPasswordForAnEmptyOne) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  const TWorkbench bench;
  // The key is encrypted under "", with a scheme whose key derivation tells an empty password from
  // a missing one. Both ways in, a whole file and bare bags, are then given a string_view without
  // data.
  ASSERT_TRUE(
      bench.Run("openssl pkcs8 -topk8 -v1 PBE-SHA1-3DES -passout pass: -outform DER"
                " -out key -in " +
                PathOf("rsa")));
  const TBytes bags = Sequence({Bag("1.2.840.113549.1.12.10.1.2", bench.Read("key"))});
  EXPECT_EQ(Import(File(ContentInfo(Sequence({ContentInfo(bags)}))), {}).KeyBags.size(), 1U);
  TVlPKCS12Processor processor;
  processor.ParseSafeContents(bags, {});
  EXPECT_EQ(processor.KeyBags.size(), 1U);
}

TEST(VlPKCS12Processor, ReadsFilesForACertificate) {
  const TCertificatePtr rsa = ReadPerson("rsa");
  // Built from the inside out: the bags are encrypted for the certificate, the result becomes the
  // only entry of the list of contents, and that list is signed.
  TVlCMSEnvelopedData enveloped;
  enveloped.SetData(Sequence({CertificateBag("ec")}), TVlSymmetricAlgorithm::saAES128_cbc);
  enveloped.Encrypt({rsa});
  TVlCMSSignedData signedData;
  signedData.SetData(Sequence({enveloped.Encode()}));
  signedData.Sign(TVlCMSSignerInfo(rsa));
  const TBytes file = File(signedData.Encode(true));

  TVlPKCS12Processor processor;
  const auto import = [&] { processor.ImportFrom(file, ""); };
  // The layers are opened from the outside, so the signer's certificate is missed first, and the
  // one for decryption only once the signature could be checked.
  EXPECT_EQ(ErrorOf(import), seCertificateSignNotSet);
  processor.CertificateSign = rsa;
  EXPECT_EQ(ErrorOf(import), seCertificateEncNotSet);
  processor.CertificateEnc = rsa;
  import();
  ASSERT_EQ(processor.CertificateBags.size(), 1U);
  EXPECT_EQ(processor.CertificateBags[0].Item->GetSubject(), "ec");
}

TEST(VlPKCS12Processor, WantsASignatureOrAPasswordWhereASignerIsKnown) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  const TWorkbench bench;
  // The options follow the password directly, so they must bring their own leading space.
  const auto import = [&](const std::string& password, const std::string& options) {
    EXPECT_TRUE(bench.Run("openssl pkcs12 -export -out file -in " + PathOf("rsa") +
                          " -passout pass:" + password + options));
    TVlPKCS12Processor processor;
    processor.CertificateSign = ReadPerson("rsa");
    return ErrorOf([&] { processor.ImportFrom(bench.Read("file"), password); });
  };
  EXPECT_EQ(import("secret", ""), std::nullopt);
  EXPECT_EQ(import("secret", " -nomac"), seSignatureNotFound);
  // Where a signer is expected, a MAC can stand in for the signature only if its password isn't
  // empty.
  EXPECT_EQ(import("", ""), seSignatureNotFound);
}

// EncryptedPrivateKeyInfo with PBES2, PBKDF2 and AES-256
TBytes EncryptedKey(std::int64_t rounds) {
  const TBytes iterations = TASN1Builder::BuildElement(0x02, TVlASN1Writer::WriteInteger(rounds));
  const TBytes derivation =
      Sequence({ObjectId("1.2.840.113549.1.5.12"), Sequence({Octets(TBytes(8)), iterations})});
  const TBytes cipher = Sequence({ObjectId("2.16.840.1.101.3.4.1.42"), Octets(TBytes(16))});
  // The 64 zero bytes are four AES blocks in place of a real encrypted key, so decryption yields
  // nothing usable and a count of rounds within the limit ends in seBadKeyData.
  return Sequence({Sequence({ObjectId("1.2.840.113549.1.5.13"), Sequence({derivation, cipher})}),
                   Octets(TBytes(64))});
}

TEST(VlPKCS12Processor, LimitsTheRoundsOfAFile) {
  constexpr std::int64_t kHours = 2'000'000'000;
  const auto import = [](std::string_view type, std::int64_t rounds) {
    const TBytes bags = Sequence({Bag(type, EncryptedKey(rounds))});
    return ErrorOf([&] { Import(File(ContentInfo(Sequence({ContentInfo(bags)}))), ""); });
  };
  constexpr std::string_view kPlain = "1.2.840.113549.1.12.10.1.1",
                             kShrouded = "1.2.840.113549.1.12.10.1.2";
  EXPECT_EQ(import(kShrouded, 2048), seBadKeyData) << "the password is wrong";
  // The code differs from that of a wrong password: the count is refused before any key is derived
  // from it.
  EXPECT_EQ(import(kShrouded, kHours), seWrongPKCS12Context);
  EXPECT_EQ(import(kPlain, 2048), seWrongPKCS12Context) << "its rounds would go uncounted";

  TPasswordRounds rounds;
  // The counts add up: 20,000,000 and 9,000,000 leave 1,000,000 of 30,000,000. One more than that
  // is refused and not counted, so exactly the rest can still be taken.
  EXPECT_TRUE(rounds.Take(20'000'000) && rounds.TakeForKeyInfo(EncryptedKey(9'000'000)));
  EXPECT_FALSE(rounds.TakeForKeyInfo(EncryptedKey(1'000'001)));
  EXPECT_TRUE(rounds.TakeForKeyInfo(EncryptedKey(1'000'000)));
}

TEST(VlPKCS12Processor, LimitsBagsWithinBags) {
  const auto nested = [](int depth) {
    TBytes bags = Sequence({CertificateBag("ec")});
    // Each turn wraps all bags so far in one bag of the nested kind. Three levels must still be
    // read, while twenty are refused.
    for (; depth > 0; --depth) bags = Sequence({Bag("1.2.840.113549.1.12.10.1.6", bags)});
    return File(ContentInfo(Sequence({ContentInfo(bags)})));
  };
  EXPECT_EQ(Import(nested(3), "").CertificateBags.size(), 1U);
  EXPECT_EQ(ErrorOf([&] { Import(nested(20), ""); }), seWrongPKCS12Context);
}

// Encrypted by "openssl enc" with -aes-128-cbc -nopad and with -des-cbc.
TEST(EmbeddedPassword, StandsInFrontOfAFile) {
  const auto read = [](const TBytes& start, const std::string& rest) {
    TBytes bytes = HexToBytes("A1F84E3700000006000000");
    bytes.insert(bytes.end(), start.begin(), start.end());
    bytes.insert(bytes.end(), rest.begin(), rest.end());
    TMemoryStream stream(bytes);
    return ReadEmbeddedPassword(stream);
  };
  const TBytes aes =
      HexToBytes("2106000102030405060708090a0b0c0d0e0f735bad7c3d6bd1254ace74ae2c169dd6");
  // This form is passed on as hex digits in text, not as bytes. The 17 letters of its password are
  // padded to 24 bytes, which makes 48 digits behind the first 16.
  const std::string des = "0123456789abcdef6d4f408916cae849786213b2761da1a6fe4c03231ce02728";
  EXPECT_EQ(read(aes, "file"), "sixteen letters!");
  EXPECT_EQ(read(Bytes("A5"), des + "file"), "a longer password");
  // A password with no file behind it is refused.
  EXPECT_EQ(ErrorOf([&] { read(aes, ""); }), sePKCS12DataBroken);
  EXPECT_EQ(ErrorOf([&] { read(Bytes("A6"), des + "file"); }), sePKCS12DataBroken);
}

}  // namespace
}  // namespace vornask
