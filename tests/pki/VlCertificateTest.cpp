/*
 * Checks how TVlCertificate reads, refuses and compares certificates, with libcrypto as the
 * reference. The input is DER from the system's store, or a self-signed certificate made on the
 * spot, sometimes altered through libcrypto and encoded again. It goes through Import, and the
 * tests then compare the getters' results, or the error code that ErrorOf catches. The helpers in
 * front bring libcrypto's times and serial numbers into the form that our getters return. The
 * tests share no state and can run in any order.
 */
#include <gtest/gtest.h>
#include <openssl/x509v3.h>

#include "ErrorOf.h"
#include "SystemCertificates.h"
#include "foundation/VlErrors.h"
#include "pki/VlCertificate.h"
#include "pubkey/SelfSignedCertificate.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlErrorCode;

// The parts are in UTC, so timegm has to read them; mktime would take them for local time and
// shift the result by the zone.
std::chrono::sys_seconds ToSeconds(const ASN1_TIME* time) {
  std::tm parts{};
  ASN1_TIME_to_tm(time, &parts);
  return std::chrono::sys_seconds(std::chrono::seconds(timegm(&parts)));
}

// Writes two upper-case digits per byte, highest byte first, so that 1001 becomes "03E9". The
// array holds the two digits and the terminating zero.
std::string HexSerialOf(const X509* certificate) {
  const ASN1_INTEGER* serial = X509_get0_serialNumber(certificate);
  std::string text;
  char pair[3];
  for (int i = 0; i < serial->length; ++i) {
    std::snprintf(pair, sizeof(pair), "%02X", serial->data[i]);
    text += pair;
  }
  return text;
}

// DER puts a zero in front of a number whose highest bit is set; we show it, libcrypto doesn't.
std::string WithoutLeadingZero(const std::string& serial) {
  // "00C5" becomes "C5", while a lone "00" is the number zero and stays.
  return serial.size() > 2 && serial.starts_with("00") ? serial.substr(2) : serial;
}

std::unique_ptr<ASN1_STRING, TFree<ASN1_STRING_free>> MakeIA5String(const std::string& text) {
  std::unique_ptr<ASN1_STRING, TFree<ASN1_STRING_free>> string(
      ASN1_STRING_type_new(V_ASN1_IA5STRING));
  ASN1_STRING_set(string.get(), text.data(), static_cast<int>(text.size()));
  return string;
}

// Valid for one day from a fixed start, so that the clock has no part in the result.
TBytes SelfSigned(const TVlKey& key, const std::string& name) {
  const std::chrono::sys_seconds start(1'790'000'000s);
  return MakeSelfSignedCertificate(key, name, start, start + 24h);
}

TEST(VlCertificate, ReadsWhatTheSystemTrustsAsLibcryptoDoes) {
  const auto certificates = SystemCertificates();
  if (certificates.empty()) GTEST_SKIP() << "the system keeps no trusted certificates";
  for (const auto& [file, expected] : certificates) {
    SCOPED_TRACE(file);
    const TCertificatePtr certificate = TVlCertificate::Import(DerOf(expected.get()));
    // libcrypto returns the version as encoded, counted from zero, and we count from one: 2 there
    // is 3 here.
    EXPECT_EQ(certificate->GetVersion(), X509_get_version(expected.get()) + 1);
    EXPECT_EQ(WithoutLeadingZero(certificate->GetSerialNumber()), HexSerialOf(expected.get()));
    EXPECT_EQ(certificate->GetNotBefore(), ToSeconds(X509_get0_notBefore(expected.get())));
    EXPECT_EQ(certificate->GetNotAfter(), ToSeconds(X509_get0_notAfter(expected.get())));
    // The 1 makes libcrypto verify the signature too, and not just compare names and key
    // identifiers.
    EXPECT_EQ(certificate->GetIsSelfSigned(), X509_self_signed(expected.get(), 1) == 1);
    EXPECT_EQ(certificate->GetExtensions().GetCount(),
              static_cast<std::size_t>(X509_get_ext_count(expected.get())));
    TBytes digest(EVP_MAX_MD_SIZE);
    unsigned size = 0;
    X509_digest(expected.get(), EVP_sha256(), digest.data(), &size);
    // The buffer has room for the longest digest, but SHA-256 fills only 32 bytes; without the cut
    // the comparison would fail on the rest.
    digest.resize(size);
    EXPECT_EQ(certificate->GetFingerprint(TVlHashAlgorithm::haSHA2_256), digest);
  }
}

TEST(VlCertificate, RefusesAVersionThatIsNone) {
  const TBytes der = SelfSigned(TVlKey::GenerateEC(TVlECName::secp256r1), "a");
  const unsigned char* next = der.data();
  const std::unique_ptr<X509, decltype(&X509_free)> certificate(
      d2i_X509(nullptr, &next, static_cast<long>(der.size())), X509_free);
  // The largest 32-bit int. As our version is one more than the encoded one, simply adding one
  // would overflow here.
  X509_set_version(certificate.get(), 0x7FFFFFFF);
  i2d_re_X509_tbs(certificate.get(), nullptr);  // else it is written as it was read
  EXPECT_EQ(ErrorOf([&] { TVlCertificate::Import(DerOf(certificate.get())); }), seWrongCertContext);
}

// Import has to skip foreign text before a PEM block and report through its second argument how
// far it read, so that a caller can go through a chain.
TEST(VlCertificate, FindsOneAfterTheOtherInAText) {
  const TVlKey key = TVlKey::GenerateEC(TVlECName::secp256r1);
  const auto pem = [&](const std::string& name) {
    const TBytes text =
        TVlCertificate::Import(SelfSigned(key, name))->Export(TVlCertificateEncoding::cfPEM);
    return std::string(text.begin(), text.end());
  };
  const std::string text = "0 s:CN = first\n" + pem("first") + "and\n" + pem("second");
  std::size_t used = 0;
  EXPECT_EQ(TVlCertificate::Import(AsBytes(text), &used)->GetSubject(), "first");
  // Starts where the first reading ended; from the beginning, Import would find "first" again.
  const TByteView rest = AsBytes(text).subspan(used);
  EXPECT_EQ(TVlCertificate::Import(rest, &used)->GetSubject(), "second");

  // 200 characters hold the opening line and some of the content, but not the closing line. A
  // block that begins and doesn't end gets an error of its own, unlike input without a certificate
  // below.
  const std::string cutOff = pem("third").substr(0, 200);
  EXPECT_EQ(ErrorOf([&] { TVlCertificate::Import(AsBytes(cutOff)); }),
            seUnexpectedEndStorageContent);
  EXPECT_EQ(ErrorOf([] { TVlCertificate::Import({}); }), seWrongCertContext);
  EXPECT_EQ(ErrorOf([] { TVlCertificate::Import(AsBytes("no certificate")); }), seWrongCertContext);
}

// Whoever has a certificate signed may choose some of its texts, such as a comment.
TEST(VlCertificate, IsNotReplacedByOneThatItQuotes) {
  const TVlKey key = TVlKey::GenerateEC(TVlECName::secp256r1);
  const TBytes other =
      TVlCertificate::Import(SelfSigned(key, "other"))->Export(TVlCertificateEncoding::cfPEM);
  const TBytes der = SelfSigned(key, "quoting");
  // Decoding moves this pointer forward, so der itself is left as it was.
  const unsigned char* position = der.data();
  const TX509Ptr quoting(d2i_X509(nullptr, &position, static_cast<long>(der.size())));
  const std::string comment(other.begin(), other.end());
  // The comment is stored as plain characters, so the whole PEM block of "other" stands readable
  // inside the DER of "quoting".
  ASSERT_EQ(1, X509_add1_ext_i2d(quoting.get(), NID_netscape_comment, MakeIA5String(comment).get(),
                                 0, X509V3_ADD_DEFAULT));
  i2d_re_X509_tbs(quoting.get(), nullptr);  // else the old encoding would be written
  // A search for a PEM block before trying DER would return "other" here. The signature no longer
  // fits the changed content, so this also relies on Import not verifying it.
  EXPECT_EQ(TVlCertificate::Import(DerOf(quoting.get()))->GetSubject(), "quoting");
}

TEST(VlCertificate, TakesOnlyItsOwnPrivateKey) {
  const TVlKey key = TVlKey::GenerateEC(TVlECName::secp256r1);
  const TCertificatePtr certificate = TVlCertificate::Import(SelfSigned(key, "server"));
  EXPECT_FALSE(certificate->GetKey().GetIsPrivate());
  // The other key is on the same curve, so only comparing the key itself can tell that it doesn't
  // belong.
  EXPECT_EQ(ErrorOf([&] { certificate->WithPrivateKey(TVlKey::GenerateEC(TVlECName::secp256r1)); }),
            seCertKeyCannotBeChanged);
  // This key does match the certificate, but has no private half.
  EXPECT_EQ(ErrorOf([&] { certificate->WithPrivateKey(certificate->GetKey()); }),
            seCertKeyCannotBeChanged);

  const TCertificatePtr own = certificate->WithPrivateKey(key);
  EXPECT_TRUE(own->GetKey().GetIsPrivate());
  // Both have the same content, so IsEqual must also take into account whether there is a private
  // key. The next line shows that two separate objects with the same key are equal.
  EXPECT_FALSE(own->IsEqual(*certificate));
  EXPECT_TRUE(own->IsEqual(*own->WithPrivateKey(key)));
}

TEST(VlCertificate, IsCalledByTheNameThatSaysMost) {
  // Adds the attributes in the order given, so that the cases below can put the one expected to
  // win last.
  const auto name = [](std::initializer_list<std::pair<const char*, const char*>> attributes) {
    TVlDistinguishedName name;
    for (const auto& [oid, text] : attributes)
      name.AddAttribute(oid, text, TVlASN1DataType::dtUTF8String);
    return GetShortName(name);
  };
  // The common name wins over the organization, although it comes second.
  EXPECT_EQ(name({{"2.5.4.10", "Company"}, {"2.5.4.3", "Server"}}), "Server");
  EXPECT_EQ(name({{"2.5.4.6", "DE"}, {"1.2.840.113549.1.9.1", "a@b.example"}}), "a@b.example");
  EXPECT_EQ(name({{"2.5.4.6", "DE"}}), "DE");
  // A name without attributes gives an empty text and no error.
  EXPECT_EQ(name({}), "");
}

}  // namespace
}  // namespace vornask
