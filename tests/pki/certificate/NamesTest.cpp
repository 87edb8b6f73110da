/*
 * Holds names, PKCS#7 attributes and signature algorithm identifiers against known encodings.
 * Subject names go from OpenSSL's DER through Decode and back through Encode, and must come out
 * byte for byte the same. The other tests build small values in memory and pin down how they
 * compare, how they are looked up and what makes them throw.
 */
#include <gtest/gtest.h>

#include "../SystemCertificates.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pki/certificate/VlASN1AlgorithmIdentifier.h"
#include "pki/certificate/VlGeneralNames.h"

namespace vornask {
namespace {

using enum TVlASN1DataType;

TEST(DistinguishedNames, AreWrittenAsTheyWereRead) {
  for (const auto& [file, judge] : SystemCertificates()) {
    // The pointer must be null, so that i2d_X509_NAME allocates the buffer itself; that buffer is
    // copied into der and then has to go back through OPENSSL_free.
    unsigned char* encoded = nullptr;
    const int size = i2d_X509_NAME(X509_get_subject_name(judge.get()), &encoded);
    const TBytes der(encoded, encoded + size);
    OPENSSL_free(encoded);
    TVlDistinguishedName name;
    ASSERT_TRUE(name.Decode(der));
    EXPECT_EQ(BytesToHex(name.Encode()), BytesToHex(der)) << file;
  }
  EXPECT_EQ(BytesToHex(TVlDistinguishedName().Encode()), "3000");
}

TEST(DistinguishedNames, CompareValuesExactlyAndOnlyLevelsInOrder) {
  TVlDistinguishedName name;
  name.AddAttribute("2.5.4.6", "DE", dtPrintableString);
  name.AddAttribute("2.5.4.3", "server1", dtUTF8String);
  // AddAttribute opens a new level each time, so a level with two attributes has to be filled
  // directly. In the text, "; " parts levels and ", " parts the attributes of one level.
  name.Levels[1].Attributes.push_back({TVlOId("2.5.4.11"), TVlASN1Value(dtUTF8String, "Unit")});
  EXPECT_EQ(name.GetText(), "C=DE; CN=server1, OU=Unit");
  EXPECT_EQ(name.GetAttributeByOid("ou"), "Unit");
  EXPECT_EQ(name.GetAttributeByOid("2.5.4.3"), "server1");
  EXPECT_THROW(name.GetAttributeByOid("O"), EVlError);
  EXPECT_EQ(name.GetAttributeCount(), 3U);
  // Indexes run on across the levels: C is 0, CN is 1 and OU, the second attribute of the second
  // level, is 2.
  EXPECT_EQ(name.IndexOf("OU"), 2U);
  EXPECT_EQ(name.GetAttribute(2).Value.GetAsString(), "Unit");
  EXPECT_THROW(name.GetAttribute(3), ERangeError);

  TVlDistinguishedName other = name;
  std::swap(other.Levels[1].Attributes[0], other.Levels[1].Attributes[1]);
  EXPECT_EQ(name, other);
  std::swap(other.Levels[0], other.Levels[1]);
  EXPECT_NE(name, other);
  other = name;
  // The text stays "DE", but the string type changes from PrintableString to UTF8String, which is
  // enough to make the names differ.
  other.Levels[0].Attributes[0].Value = TVlASN1Value(dtUTF8String, "DE");
  EXPECT_NE(name, other);

  // 0500 is an ASN.1 NULL, not a sequence. Decode reports that by returning false and leaves the
  // two levels as they were.
  EXPECT_FALSE(other.Decode(HexToBytes("0500")));
  EXPECT_EQ(other.Levels.size(), 2U);
}

TEST(GeneralNames, CompareByValueInEitherCase) {
  const TVlGeneralName host{"DNSName", "server1", {}}, url{"URL", "SERVER1", {}};
  EXPECT_EQ(host, url);
  TVlGeneralNames names;
  names.Add(host);
  EXPECT_EQ(names.FindByKind("dnsname"), &names[0]);
  EXPECT_FALSE(names.ContainsDirectoryName({}));
}

TEST(Attributes, AreWrittenInTheirOrder) {
  const TBytes data = HexToBytes("2a864886f70d010701");
  const TVlPKCS7Attribute attribute{TVlOId("1.2.840.113549.1.9.3"),
                                    {TVlASN1Value(dtObjectIdentifier, data)}};
  // The lengths add up: 11 bytes of type and 13 bytes of value set make 24, or 0x18. Two such
  // attributes of 26 bytes give 52, the 0x34 of the set below, where the duplicate is kept.
  const std::string encoded = "301806092a864886f70d010903310b06092a864886f70d010701";
  EXPECT_EQ(BytesToHex(attribute.Encode()), encoded);
  const TBytes set = EncodePKCS7Attributes({attribute, attribute});
  EXPECT_EQ(BytesToHex(set), "3134" + encoded + encoded);
  TVlASN1Compiler compiler;
  ASSERT_TRUE(compiler.ParseData(TVlASN1Description::asn1_ATTRIBUTES_DESC, set));
  EXPECT_EQ(ParsePKCS7Attributes(compiler.GetRoot()), (TVlPKCS7Attributes{attribute, attribute}));
}

TEST(AlgorithmIdentifiers, TellHowASignatureIsMade) {
  const auto paramsOf = [](std::string oid, std::string_view parameters) {
    return SignatureParamsOf({TVlOId(std::move(oid)), HexToBytes(parameters)});
  };
  EXPECT_EQ(paramsOf("1.2.840.113549.1.1.11", "0500").Padding, TVlPaddingMode::pmPKCS1);
  EXPECT_EQ(paramsOf("1.2.840.10045.4.3.3", "").Hash, TVlHashAlgorithm::haSHA2_384);
  // This identifier names the RSA key type without a hash, and the next one is PSS without its
  // parameters, so neither tells how to verify.
  EXPECT_THROW(paramsOf("1.2.840.113549.1.1.1", "0500"), EVlError);
  EXPECT_THROW(paramsOf("1.2.840.113549.1.1.10", ""), EVlError);

  // Written by `openssl req -sha256 -sigopt rsa_padding_mode:pss`
  const TSignatureParams pss = paramsOf(
      "1.2.840.113549.1.1.10",
      "3034a00f300d06096086480165030402010500a11c301a06092a864886f70d010108300d06096086480165030402"
      "010500a203020120");
  EXPECT_EQ(pss.Padding, TVlPaddingMode::pmPSS);
  EXPECT_EQ(pss.Hash, TVlHashAlgorithm::haSHA2_256);
  EXPECT_EQ(pss.PSS.MaskGenHashAlgorithm, TVlHashAlgorithm::haSHA2_256);
  EXPECT_EQ(pss.PSS.SaltLength, 32);
}

}  // namespace
}  // namespace vornask
