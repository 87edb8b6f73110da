/*
 * Checks signed messages against the openssl program and then against altered mails, contents and
 * attributes. SetData, Sign and Encode make a message, with or without the content inside; Decode
 * or DecodeStream reads it, and Verify looks for the signature of the given certificate and throws
 * if it is missing or wrong. Several tests wrap a genuine signature for one order in a mail that
 * shows another, and expect it to be refused. Two more bound the processor time of decoding with
 * thousands of signers.
 */
#include <algorithm>
#include <ctime>

#include "People.h"
#include "pki/asn1/ASN1Builder.h"
#include "pki/cms/VlCMSSignedData.h"

namespace vornask {
namespace {

using namespace test;
using enum TVlErrorCode;
using enum TVlCMSIncludedAttribute;
using enum TVlCMSSubjectIdentifierType;

const std::string kOrder = "Pay 100 to the bearer";

TVlCMSSignedData DecodeSigned(const TBytes& message) {
  TVlCMSSignedData data;
  data.Decode(TVlCMSData::DecodeBytes(message));
  return data;
}

TVlCMSSignedData SignedBy(const TVlCMSSignerInfo& signer) {
  TVlCMSSignedData data;
  data.SetData(Bytes(kOrder));
  data.Sign(signer);
  return data;
}

TEST(VlCMSSignedData, IsVerifiedByOpenSSL) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  // Makes a signer and applies one change to it, so that each entry of the table below differs
  // from the default in a single point.
  const auto with = [](const char* name, const auto& change) {
    TVlCMSSignerInfo signer(ReadPerson(name));
    change(signer);
    return signer;
  };
  const auto asItIs = [](TVlCMSSignerInfo&) {};
  // The empty attribute set makes the signature cover the content directly. The entry that starts
  // as rsa and then takes the ec certificate checks that the signature algorithm follows the
  // certificate.
  const TVlCMSSignerInfo signers[] = {
      with("rsa", asItIs),
      with("ec", asItIs),
      with("rsa", [](auto& signer) { signer.SetIncludedAttributes({}); }),
      with("rsa", [](auto& signer) { signer.SetIncludedAttributes({ciaSigningTime}); }),
      with("rsa",
           [](auto& signer) {
             signer.SetSignatureAlgorithm(TVlSignatureAlgorithm::saRSA_PSS_Encryption);
           }),
      with("ec", [](auto& signer) { signer.SetDigestAlgorithm(TVlHashAlgorithm::haSHA2_512); }),
      with("rsa", [](auto& signer) { signer.SetCertificate(ReadPerson("ec")); }),
      TVlCMSSignerInfo(ReadPerson("rsa"), sitSubjectKeyIdentifier),
  };
  const TWorkbench bench;
  bench.Write("text", Bytes(kOrder));
  // Alternates, so that signers 0, 2, 4 and 6 carry the text and 1, 3, 5 and 7 are checked against
  // the file beside them.
  bool isDetached = false;
  for (const TVlCMSSignerInfo& signer : signers) {
    SCOPED_TRACE(testing::Message() << "signer " << &signer - signers);
    TVlCMSSignedData data = SignedBy(signer);
    data.Encoding = TVlCMSEncoding::cePEM;
    bench.Write("message", data.Encode(!isDetached));
    // -noverify leaves out the check of the certificate chain; the signature and the digest are
    // still checked.
    EXPECT_TRUE(
        bench.Run("openssl cms -verify -binary -noverify -no-CApath -no-CAfile -inform PEM"
                  " -in message -out found" +
                  std::string(isDetached ? " -content text" : "") + " && cmp text found"));
    isDetached = !isDetached;
  }
}

// Some verifiers encode the attributes anew before they check the signature, in the order of DER.
TEST(VlCMSSignedData, SortsTheSignedAttributes) {
  const TVlCMSSignedData data = SignedBy(TVlCMSSignerInfo(ReadPerson("rsa")));
  const TVlPKCS7Attributes& attributes = data.GetSignatures().front().SignedAttributes;
  EXPECT_EQ(attributes.size(), 3U);
  // The encodings are compared byte by byte, which is the order DER demands for the elements of a
  // SET.
  EXPECT_TRUE(std::ranges::is_sorted(attributes, {}, &TVlPKCS7Attribute::Encode));
}

TEST(VlCMSSignedData, VerifiesWhatOpenSSLSigned) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  const TWorkbench bench;
  bench.Write("text", Bytes(kOrder));
  const TCertificatePtr rsa = ReadPerson("rsa"), ec = ReadPerson("ec");
  for (const std::string options :
       {"-outform DER", "-outform PEM", "-outform SMIME", "-outform SMIME -crlfeol",
        "-outform DER -stream", "-outform DER -noattr", "-outform DER -md sha384",
        "-outform DER -nosmimecap -nocerts -keyid", "-outform DER -keyopt rsa_padding_mode:pss"}) {
    SCOPED_TRACE(options);
    ASSERT_TRUE(bench.Run("openssl cms -sign -binary -nodetach -in text -out message -signer " +
                          PathOf("ec") + " -signer " + PathOf("rsa") + " " + options));
    const TVlCMSSignedData data = DecodeSigned(bench.Read("message"));
    EXPECT_EQ(data.GetSignatures().size(), 2U);
    EXPECT_EQ(data.GetContentInfo().GetData(), Bytes(kOrder));
    // The certificate comes from the caller, so this also works for the -nocerts message, which
    // carries none.
    data.Verify(*rsa);
    data.Verify(*ec);
    // The parameters of a capability are absent or a small number, such as a key length: 128 takes
    // the two content bytes 00 80. With -noattr or -nosmimecap there is nothing to go through.
    for (const TVlASN1Attribute& capability : data.GetSignatures().front().SMIMEAttributes)
      EXPECT_LT(capability.Value.GetContent().size(), 3U) << capability.OId.GetValue();
    EXPECT_EQ(ErrorOf([&] { data.Verify(*ReadPerson("other")); }), seRecipientInfoNotFound);

    TVlCMSSignedData extended = data;
    extended.Encoding = TVlCMSEncoding::ceDER;
    // Unsigned attributes lie outside the signature, so adding one to a decoded message and
    // encoding it without signing anew must leave it valid.
    extended.GetSignatures().front().UnsignedAttributes = {
        {TVlOId("1.2.3.4"), {TVlASN1Value(TVlASN1DataType::dtUTF8String, "seen")}}};
    bench.Write("extended", extended.Encode(true));
    // Both certificates are handed over in a file, since openssl would find none in the -nocerts
    // message.
    EXPECT_TRUE(bench.Run("cat " + PathOf("ec") + " " + PathOf("rsa") +
                          " >people && openssl cms -verify -binary -noverify -inform DER"
                          " -in extended -out found -certfile people && cmp text found"));

    TMemoryStream stream(TVlCMSData::DecodeBytes(bench.Read("message")));
    TVlCMSSignedData streamed;
    streamed.DecodeStream(stream);
    streamed.Verify(*rsa);
    // Verify has already read the content from the stream; it must still be readable afterwards.
    EXPECT_EQ(streamed.GetContentInfo().GetData(), Bytes(kOrder));
  }
}

// A reader of a mail in parts sees only what stands behind the first boundary.
TEST(VlCMSSignedData, CountsOnlyWhereAMailShowsIt) {
  TVlCMSSignedData old = SignedBy(TVlCMSSignerInfo(ReadPerson("rsa")));
  old.Encoding = TVlCMSEncoding::ceSMIME;
  const TBytes message = old.Encode(true);
  // Builds a mail that can be read in two ways: as a signed message for "Pay 100", or as parts
  // with the boundary b, where the reader sees "Pay 900". It counts as signed when the fields
  // clearly declare the first.
  const auto read = [&](const std::string& fields) {
    const std::string mail = "MIME-Version: 1.0\r\n" + fields + "\r\n" +
                             std::string(AsText(message)) + "--b\r\n\r\nPay 900\r\n--b--\r\n";
    return ErrorOf([&] { DecodeSigned(Bytes(mail)).Verify(*ReadPerson("rsa")); });
  };
  // Field names and types are compared without regard to case, and a field may go on in an
  // indented line.
  for (const std::string fields :
       {"Content-Type: application/pkcs7-mime; smime-type=signed-data\r\nSubject: order\r\n",
        "content-type:\r\n\tApplication/X-PKCS7-MIME;\r\n name=\"smime.p7m\"\r\n"})
    EXPECT_EQ(read(fields), std::nullopt) << fields;
  const std::string type = "Content-Type: application/pkcs7-mime\r\n";
  // Each of these could make a mail program show the other part: a blank before the colon, a type
  // that merely starts like the right one, and a lone carriage return that some take for the end
  // of a line.
  for (const std::string fields :
       {"Content-Type: multipart/mixed; boundary=b\r\n",
        "CONTENT-TYPE :\r\n multipart/mixed; boundary=b\r\n",
        "Content-Type: application/pkcs7-mime/x\r\n",
        "Subject: order\rContent-Type: multipart/mixed; boundary=b\r\n"}) {
    // Where a type is given twice, programs differ in whether the first or the last one counts, so
    // both orders are refused.
    EXPECT_EQ(read(type + fields), seWrongDataFormat) << fields;
    EXPECT_EQ(read(fields + type), seWrongDataFormat) << fields;
  }
}

// Its reader sees the body as it stands, and some take a line that is no field for its start.
TEST(VlCMSSignedData, IsAllThatAMailWithoutATypeHolds) {
  TVlCMSSignedData data = SignedBy(TVlCMSSignerInfo(ReadPerson("rsa")));
  data.Encoding = TVlCMSEncoding::ceSMIME;
  const TBytes encoded = data.Encode(true);
  const std::string message(AsText(encoded));
  const std::string order = "Pay 900\r\n", type = "Content-Type: application/pkcs7-mime\r\n";
  const auto read = [&](const std::string& fields, const std::string& body) {
    const std::string mail = "MIME-Version: 1.0\r\n" + fields + "\r\n" + body;
    return ErrorOf([&] { DecodeSigned(Bytes(mail)).Verify(*ReadPerson("rsa")); });
  };
  // None of these declares a type: the words stand in a value or in a longer field name. Bare line
  // feeds, folded lines and bytes beyond ASCII are accepted in fields, as are blanks and empty
  // lines around the body.
  for (const std::string fields :
       {"", "Subject: Content-Type: text/plain\r\n", "Content-Type-Old: text/plain\r\n",
        "Content-Transfer-Encoding: base64\nSubject: na\xC3\xAFve,\n folded\n"})
    EXPECT_EQ(read(fields, "\r\n" + message + " \r\n\r\n"), std::nullopt) << fields;

  // Cuts off the closing "=" signs and line ends, so that the letters appended below run on as
  // base64. They must be noticed as data behind the end of the message.
  const std::string open = message.substr(0, message.find_last_not_of("=\n") + 1);
  // Any visible text before or behind the message is refused, because the reader would take it for
  // signed.
  for (const std::string& body : {order + message, message + order, message + "--\r\n" + order,
                                  "\xD0\x96 " + message, open + "Pay900ToEve"})
    EXPECT_EQ(read("", body), seWrongDataFormat) << body;
  // A line without a colon, a blank inside a field name, a lone carriage return or a zero byte
  // spoils the head, even when the right type stands there too.
  for (const std::string& fields :
       {order, order + type, "Pay 900: Eve\r\n" + type, "\rAttention: pay 900\r\n" + type,
        "Subject: order\r" + type, "Content- " + type, "Subject: " + std::string(1, '\0') + type})
    EXPECT_EQ(read(fields, message), seWrongDataFormat) << fields;
}

TEST(VlCMSSignedData, ProvesContentThatTravelsBesideIt) {
  const TCertificatePtr signer = ReadPerson("rsa");
  for (const bool hasAttributes : {true, false}) {
    TVlCMSSignerInfo info(signer);
    if (!hasAttributes) info.SetIncludedAttributes({});
    const TVlCMSSignedData data = DecodeSigned(SignedBy(info).Encode(false));
    EXPECT_FALSE(data.GetContentInfo().GetIsPresent());
    const TVlCMSSignature& signature = data.FindSignature(*signer);
    // The message holds no content, so the caller has to supply it.
    signature.Verify(*signer, TVlCMSContentInfo(Bytes(kOrder)));
    // With attributes the digest of the content is compared with the one in them, so a changed
    // text fails there. Without them the signature covers the content itself and is what fails.
    EXPECT_EQ(ErrorOf([&] { signature.Verify(*signer, TVlCMSContentInfo(Bytes("Pay 900"))); }),
              hasAttributes ? seInvalidMessageDigest : seInvalidSignature);
  }
}

TEST(VlCMSSignedData, RefusesAttributesThatDoNotCoverTheContent) {
  const TCertificatePtr signer = ReadPerson("rsa");
  const TVlCMSContentInfo content(Bytes(kOrder));
  // Changes a good signature and then signs its attributes again, so that the signature value is
  // right and an error can come only from what the attributes say.
  const auto errorAfter = [&](const auto& change) {
    TVlCMSSignature signature(TVlCMSSignerInfo(signer), content);
    change(signature);
    // As somebody with the key would sign them.
    signature.SignatureValue = signer->GetKey().Sign(
        EncodePKCS7Attributes(signature.SignedAttributes), {TVlHashAlgorithm::haSHA2_256});
    return ErrorOf([&] { signature.Verify(*signer, content); });
  };
  // With no change the new signature verifies, which shows that the errors below come from the
  // changes.
  EXPECT_EQ(errorAfter([](auto&) {}), std::nullopt);
  // An empty digest removes the attribute, while 32 bytes have the length of a SHA-256 digest but
  // not its value. A wrong content type is reported like a wrong digest.
  EXPECT_EQ(errorAfter([](auto& signature) { signature.SetMessageDigest({}); }),
            seMessageDigestNotExists);
  EXPECT_EQ(errorAfter([](auto& signature) { signature.SetMessageDigest(TBytes(32)); }),
            seInvalidMessageDigest);
  EXPECT_EQ(errorAfter([](auto& signature) { signature.SetContentType(kSignedDataType); }),
            seInvalidMessageDigest);

  // Here the attribute is changed without signing again, so the signature value itself no longer
  // fits.
  TVlCMSSignature forged(TVlCMSSignerInfo(signer), content);
  forged.SetSigningTime(std::chrono::sys_days(std::chrono::January / 1 / 2030));
  EXPECT_EQ(ErrorOf([&] { forged.Verify(*signer, content); }), seInvalidSignature);
}

TEST(VlCMSSignedData, FindsTheCertificatesOfManySigners) {
  constexpr std::size_t kCount = 5000;
  const TCertificatePtr signer = ReadPerson("ec");
  for (const auto type : {sitIssuerAndSerialNumber, sitSubjectKeyIdentifier}) {
    TVlCMSSignedData data = SignedBy(TVlCMSSignerInfo(signer, type));
    data.GetSignatures().resize(kCount, data.GetSignatures().front());
    // The other certificates go in front, so the matching one comes last. Comparing each signature
    // with each certificate would take about 5000 * 5000, or 25 million, steps.
    data.Certificates.insert(data.Certificates.begin(), kCount, ReadPerson("rsa"));
    const TBytes message = data.Encode(true);
    const std::clock_t start = std::clock();
    data.Decode(message);
    // std::clock counts the processor time of this process, so waiting for other programs doesn't
    // add to it.
    EXPECT_LT(std::clock() - start, 12 * CLOCKS_PER_SEC);
    EXPECT_TRUE(std::ranges::all_of(data.GetSignatures(), [&](const TVlCMSSignature& signature) {
      return signature.Certificate && signature.Certificate->GetSubject() == "ec";
    }));
  }
}

TEST(VlCMSSignedData, TellsManyIssuersApartThatHaveTheSameValues) {
  const TCertificatePtr person = ReadPerson("ec");
  TVlCMSSignedData data = SignedBy(TVlCMSSignerInfo(person));
  TVlCMSSignature signature = data.GetSignatures().front();
  data.GetSignatures().clear();
  TVlASN1Compiler certificate;
  ASSERT_TRUE(
      certificate.ParseData(TVlASN1Description::asn1_CERTIFICATE_DESC, person->GetRawData()));
  // Must start in ascending order: next_permutation then goes through all 7! = 5040 orders and
  // reports false when it wraps round to the first.
  std::string types = "3456789";
  do {
    // A reference into the signature, so refilling the levels also changes the issuer that the
    // signature pushed below looks for.
    TVlDistinguishedName& issuer = signature.Sid.Issuer;
    issuer.Levels.clear();
    for (const char type : types)
      issuer.AddAttribute(std::string("2.5.4.") + type, "x", TVlASN1DataType::dtUTF8String);
    // The certificate's own signature no longer fits after this, but Import just reads it. The
    // serial number stays the same throughout, so the order of the attribute types in the issuer
    // is all that tells these certificates apart.
    certificate.GetValueByName("Issuer").SetEncodedData(issuer.Encode());
    data.Certificates.push_back(TVlCertificate::Import(certificate.Build()));
    data.GetSignatures().push_back(signature);
  } while (std::ranges::next_permutation(types).found);
  const TBytes message = data.Encode(true);
  const std::clock_t start = std::clock();
  data.Decode(message);
  EXPECT_LT(std::clock() - start, 20 * CLOCKS_PER_SEC);
  EXPECT_TRUE(std::ranges::all_of(data.GetSignatures(), [](const TVlCMSSignature& found) {
    // Having some certificate isn't enough; it must be the one whose issuer has the same types in
    // the same order.
    return found.Certificate && found.Certificate->GetIssuerName() == found.Sid.Issuer;
  }));
}

// Joins the encoded parts and puts the tag and the length before them; the parts must already be
// complete elements or plain content.
TBytes Element(std::uint8_t tag, std::initializer_list<TBytes> parts) {
  TBytes content;
  for (const TBytes& part : parts) content.insert(content.end(), part.begin(), part.end());
  return TASN1Builder::BuildElement(tag, content);
}

TEST(VlCMSSignedData, MayCarryALongRevocationList) {
  const auto oid = [](std::string_view value) {
    return TVlASN1Value(TVlASN1DataType::dtObjectIdentifier, value).GetEncodedData();
  };
  const TBytes number = {0x02, 0x01, 0x01}, time = Element(0x17, {Bytes("260101000000Z")}),
               entry = Element(0x30, {number, time}), algorithm = Element(0x30, {oid("1.2.3")});
  TBytes entries;
  // An entry takes 20 bytes: 3 for the number, 15 for the time and 2 for its own head. The list
  // thus grows to 6 million bytes in 300,000 elements.
  for (int i = 0; i < 300'000; ++i) entries.insert(entries.end(), entry.begin(), entry.end());
  const TBytes list =
      Element(0x30, {Element(0x30, {algorithm, Element(0x30, {}), time, Element(0x30, {entries})}),
                     algorithm,
                     {0x03, 0x01, 0x00}});
  // A signed message with no signers, no digest algorithms and no content, which is there to carry
  // the list in its field for revocation lists.
  const TBytes content = Element(0x30, {number, Element(0x31, {}), Element(0x30, {oid(kDataType)}),
                                        Element(0xA1, {list}), Element(0x31, {})});
  TVlCMSSignedData data;
  EXPECT_EQ(ErrorOf([&] {
              data.Decode(Element(0x30, {oid(kSignedDataType), Element(0xA0, {content})}));
            }),
            std::nullopt);
}

TEST(VlCMSSignedData, RefusesWhatItCannotRead) {
  TVlCMSSignedData data;
  EXPECT_EQ(ErrorOf([&] { data.Encode(true); }), seDataNotSigned);
  EXPECT_EQ(ErrorOf([&] { data.Sign(TVlCMSSignerInfo(ReadPerson("rsa"))); }),
            seContentDataNotFound);
  // There is still no content either, so the missing certificate is noticed first.
  EXPECT_EQ(ErrorOf([&] { data.Sign(TVlCMSSignerInfo()); }), seCertificateNotExists);

  TBytes message = SignedBy(TVlCMSSignerInfo(ReadPerson("rsa"))).Encode(true);
  // The outer length now promises one byte more than there is.
  message.pop_back();
  EXPECT_EQ(ErrorOf([&] { DecodeSigned(message); }), seWrongDataFormat);
  // Read as DER, this is a sequence of 0x30 = 48 bytes with 38 left to fill it.
  EXPECT_EQ(ErrorOf([&] { DecodeSigned(TBytes(40, 0x30)); }), seWrongDataFormat);
}

}  // namespace
}  // namespace vornask
