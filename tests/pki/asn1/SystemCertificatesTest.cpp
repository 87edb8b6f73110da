/*
 * Reads the certificates installed on the system with TVlASN1Compiler and compares the result with
 * what libcrypto says about the same certificate. Libcrypto's values are first brought into the
 * forms that the parsed tree returns: times become seconds in UTC, and names become lists of
 * "oid=text". The unchanged tree is then built again and has to give the input octets.
 */
#include <gtest/gtest.h>

#include "../SystemCertificates.h"
#include "foundation/Hex.h"
#include "pki/asn1/VlASN1.h"

namespace vornask {
namespace {

// timegm takes the parts as UTC; mktime would shift them by the zone of the machine.
std::chrono::sys_seconds ToSeconds(const ASN1_TIME* time) {
  std::tm parts{};
  ASN1_TIME_to_tm(time, &parts);
  return std::chrono::sys_seconds(std::chrono::seconds(timegm(&parts)));
}

std::vector<std::string> AttributesOf(const X509_NAME* name) {
  std::vector<std::string> attributes;
  for (int i = 0; i < X509_NAME_entry_count(name); ++i) {
    const X509_NAME_ENTRY* entry = X509_NAME_get_entry(name, i);
    char oid[100];
    // The final 1 asks for the dotted form even where libcrypto knows a name, because GetAsOID is
    // compared with it.
    OBJ_obj2txt(oid, sizeof(oid), X509_NAME_ENTRY_get_object(entry), 1);
    unsigned char* text = nullptr;
    const int size = ASN1_STRING_to_UTF8(&text, X509_NAME_ENTRY_get_data(entry));
    attributes.push_back(
        std::string(oid) + "=" +
        std::string(reinterpret_cast<char*>(text), static_cast<std::size_t>(size)));
    // ASN1_STRING_to_UTF8 allocated this buffer, so it is released once the text has been copied.
    OPENSSL_free(text);
  }
  return attributes;
}

// The tree has two levels, relative names and the attributes within each, while libcrypto lists
// entries flat. Walking both levels in order gives the same sequence.
std::vector<std::string> AttributesOf(const TVlLexemInfo& name) {
  std::vector<std::string> attributes;
  for (std::size_t i = 0; i < name.GetCount(); ++i) {
    const TVlLexemInfo& relative = name.GetItem(i).GetValueByName("Attrs");
    for (std::size_t j = 0; j < relative.GetCount(); ++j)
      attributes.push_back(relative.GetItem(j).GetValueByName("AttrType").GetAsOID() + "=" +
                           relative.GetItem(j).GetValueByName("AttrValue").GetAsString());
  }
  return attributes;
}

TEST(SystemCertificates, ReadAsLibcryptoReadsThemAndAreWrittenBackByteForByte) {
  const auto certificates = SystemCertificates();
  if (certificates.empty()) GTEST_SKIP() << "no certificates in /etc/ssl/certs";
  for (const auto& [file, judge] : certificates) {
    SCOPED_TRACE(file);
    const TBytes der = DerOf(judge.get());
    TVlASN1Compiler compiler;
    ASSERT_TRUE(compiler.ParseData(TVlASN1Description::asn1_CERTIFICATE_DESC, der));
    const TVlLexemInfo& body = compiler.GetValueByName("TBSCertificate");
    const std::unique_ptr<BIGNUM, TFree<BN_free>> serial(
        ASN1_INTEGER_to_BN(X509_get0_serialNumber(judge.get()), nullptr));
    // BN_num_bytes is 0 for the number zero, but an encoded integer has at least one octet, so
    // zero is compared as 00.
    TBytes serialBytes(
        std::max<std::size_t>(1, static_cast<std::size_t>(BN_num_bytes(serial.get()))));
    BN_bn2bin(serial.get(), serialBytes.data());
    EXPECT_EQ(BytesToHex(body.GetValueByName("SerialNumber").GetAsIntegerBytes()),
              BytesToHex(serialBytes));
    EXPECT_EQ(body.GetValueByName("NotBefore").GetAsDateTime(),
              ToSeconds(X509_get0_notBefore(judge.get())));
    EXPECT_EQ(body.GetValueByName("NotAfter").GetAsDateTime(),
              ToSeconds(X509_get0_notAfter(judge.get())));
    EXPECT_EQ(AttributesOf(body.GetValueByName("Issuer")),
              AttributesOf(X509_get_issuer_name(judge.get())));
    EXPECT_EQ(AttributesOf(body.GetValueByName("Subject")),
              AttributesOf(X509_get_subject_name(judge.get())));
    EXPECT_EQ(static_cast<int>(body.GetValueByName("Extensions").GetCount()),
              X509_get_ext_count(judge.get()));
    EXPECT_EQ(BytesToHex(compiler.Build()), BytesToHex(der));
  }
}

}  // namespace
}  // namespace vornask
