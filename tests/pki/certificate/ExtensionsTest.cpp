/*
 * Checks how certificate and revocation list extensions are decoded and shown as text. Whole
 * certificates go through TVlASN1Compiler into TVlExtensions, which is then searched by type or by
 * identifier; single values go straight to TVlCertificateExtension::Create. Libcrypto confirms the
 * decoded fields for the certificates of the system, whereas the texts are compared with fixed
 * strings, down to their line breaks.
 */
#include <gtest/gtest.h>
#include <openssl/x509v3.h>

#include "../../foundation/LocalZone.h"
#include "../SystemCertificates.h"
#include "foundation/Hex.h"
#include "pki/certificate/CRLExtensions.h"
#include "pki/certificate/CertificateExtensions.h"
#include "pki/certificate/SignedCertificateTimestamps.h"

namespace vornask {
namespace {

// The encoding and the tree are gone when this returns, so the result must not refer to either.
// EXPECT_TRUE is used because the ASSERT macros need a function that returns void.
TVlExtensions ExtensionsOf(const X509* certificate) {
  const TBytes der = DerOf(certificate);
  TVlASN1Compiler compiler;
  EXPECT_TRUE(compiler.ParseData(TVlASN1Description::asn1_CERTIFICATE_DESC, der));
  return TVlExtensions::Parse(compiler.GetValueByName("Extensions"));
}

TEST(Extensions, OfTheSystemsCertificatesSayWhatLibcryptoReads) {
  for (const auto& [file, judge] : SystemCertificates()) {
    SCOPED_TRACE(file);
    const TVlExtensions extensions = ExtensionsOf(judge.get());
    const auto* constraints = extensions.Find<TVlCertBasicConstraintsExtension>();
    // A certificate without this extension counts as no CA on both sides.
    EXPECT_EQ(constraints && constraints->CA,
              (X509_get_extension_flags(judge.get()) & EXFLAG_CA) != 0);
    // Libcrypto returns -1 when there is no path length, so a missing extension and a missing
    // limit are both mapped to it.
    EXPECT_EQ(constraints ? constraints->PathLenConstraint.value_or(-1) : -1,
              X509_get_pathlen(judge.get()));

    const auto* usage = extensions.Find<TVlCertKeyUsageExtension>();
    const std::uint32_t judged = X509_get_key_usage(judge.get());
    // UINT32_MAX is libcrypto's answer when the extension is absent, and all its bits are set.
    // Testing single bits makes sense only after this case has been ruled out.
    EXPECT_EQ(usage != nullptr, judged != UINT32_MAX);
    if (usage) {
      EXPECT_EQ(usage->KeyUsage.Contains(TVlKeyUsageFlag::kfKeyCertSign),
                (judged & KU_KEY_CERT_SIGN) != 0);
      EXPECT_EQ(usage->KeyUsage.Contains(TVlKeyUsageFlag::kfCRLSign), (judged & KU_CRL_SIGN) != 0);
      EXPECT_EQ(usage->KeyUsage.Contains(TVlKeyUsageFlag::kfDigitalSignature),
                (judged & KU_DIGITAL_SIGNATURE) != 0);
    }

    const ASN1_OCTET_STRING* id = X509_get0_subject_key_id(judge.get());
    const auto* keyId = extensions.Find<TVlCertSubjectKeyIdExtension>();
    // This has to be an ASSERT, because keyId is dereferenced below on the strength of id alone.
    ASSERT_EQ(keyId != nullptr, id != nullptr);
    if (id) {
      const TByteView bytes(ASN1_STRING_get0_data(id),
                            static_cast<std::size_t>(ASN1_STRING_length(id)));
      EXPECT_EQ(keyId->KeyIdentifier, BytesToHex(bytes));
    }
  }
}

// One of each kind, written by `openssl req`, and the texts that people see.
TEST(Extensions, ShowWhatTheyHold) {
  const TX509Ptr certificate = ReadCertificate(TEST_DATA "/extensions.pem");
  const TVlExtensions extensions = ExtensionsOf(certificate.get());
  const struct {
    const char *oid, *text;
  } cases[] = {
      {"2.5.29.19", "Subject Type=CA; Path Length Constraint=0"},
      {"2.5.29.15", "Digital Signature, Certificate Signing, Decipher Only"},
      {"2.5.29.37",
       "Server Authentication (1.3.6.1.5.5.7.3.1), Client Authentication (1.3.6.1.5.5.7.3.2), "
       "1.2.3.4 (1.2.3.4)"},
      {"2.5.29.14", "8477ba492a0047fa24d9adc88b4d6109526183b3"},
      {"2.5.29.35",
       "KeyID=8477ba492a0047fa24d9adc88b4d6109526183b3; \r\nCertificate Issuer: \r\n"
       "Directory Address: C=DE; O=Sample, Org; OU=Unit, CN=server1; E=admin@sample.test; \r\n"
       "Certificate SerialNumber=0080AB"},
      {"2.5.29.17",
       "DNSName=a.sample.test; DNSName=*.sample.test; IPAddress=7f 00 00 01; "
       "Rfc822Name=x@sample.test; URL=http://sample.test/; RegisteredID=1.2.3.4; "
       "Directory Address: C=DE; CN=dir; OtherName: 1.2.3.4=\f\x02me"},
      {"2.5.29.18", "URL=http://issuer.test/"},
      {"1.3.6.1.5.5.7.1.1",
       "[1]Authority Info Access \r\nAccess Method=OCSP (1.3.6.1.5.5.7.48.1); \r\n"
       "Alternative Name: URL=http://ocsp.test/; \r\n"
       "[2]Authority Info Access \r\nAccess Method=CA Issuers (1.3.6.1.5.5.7.48.2); \r\n"
       "Alternative Name: URL=http://ca.test/ca.cer"},
      {"1.3.6.1.5.5.7.1.11",
       "[1]Subject Info Access \r\nAccess Method=CA Repository (1.3.6.1.5.5.7.48.5); \r\n"
       "Alternative Name: URL=http://repo.test/"},
      {"2.5.29.32",
       "[1]Certificate Policy: \r\nPolicy Identifier=1.2.3.4; \r\n"
       "[2]Certificate Policy: \r\nPolicy Identifier=1.3.5.8; \r\n"
       "[2,1]Policy Qualifier Info: \r\nPolicy Qualifier Id=Policy Qualifier CPS; "
       "Qualifier: http://cps.test/; \r\n"
       "[2,2]Policy Qualifier Info: \r\nPolicy Qualifier Id=Policy Qualifier User Notice; "
       "Qualifier: Organization=Sample Org; Explicit Text=Read this"},
      {"2.5.29.33", "Issuer Domain Policy=1.2.3.4, Subject Domain Policy=1.2.3.5"},
      {"2.5.29.31",
       "[1]CRL Distribution Point \r\nDistribution Point Name: \r\nURL=http://crl.test/a.crl; "
       "URL=http://crl.test/b.crl; \r\nCRL Reasons=Key Compromise, CA Compromise; \r\n"
       "[2]CRL Distribution Point \r\nDistribution Point Name: \r\nRelative Name: CN=list; \r\n"
       "CRL Issuer: \r\nDirectory Address: C=DE; CN=dir"},
      {"2.5.29.46",
       "[1]CRL Distribution Point \r\nDistribution Point Name: \r\nURL=http://delta.test/"},
      {"1.2.3.99", "0500"},
  };
  // An extension added to the certificate needs a row in the table as well, or this count fails.
  EXPECT_EQ(extensions.GetCount(), std::size(cases) + 1);  // and the time stamps
  for (const auto& c : cases) {
    const TVlCertificateExtension* extension = extensions.FindByOid(c.oid);
    ASSERT_TRUE(extension) << c.oid;
    EXPECT_EQ(extension->GetText(), c.text);
  }
  EXPECT_TRUE(extensions.FindByOid("1.2.3.99")->Critical);
  EXPECT_FALSE(extensions.FindByOid("2.5.29.17")->Critical);
  EXPECT_EQ(extensions.Find<TVlCertAlternativeNameExtension>(), nullptr);

  const auto& timestamps =
      extensions.Find<TVlCertSignedCertificateTimestampListExtension>()->Timestamps;
  ASSERT_EQ(timestamps.size(), 2U);
  EXPECT_EQ(timestamps[0].LogID.size(), 32U);
  // The time is counted in milliseconds; the same instant in seconds would be 1'700'000'000.
  EXPECT_EQ(timestamps[0].Timestamp.time_since_epoch().count(), 1'700'000'000'000);
  EXPECT_EQ(timestamps[0].HashAlgorithm, TVlHashAlgorithm::haSHA2_256);
  EXPECT_EQ(timestamps[0].SignatureAlgorithm, TVlAsymmetricAlgorithm::aaEC);
  EXPECT_EQ(timestamps[0].Signature, (TBytes{0xAA, 0xBB}));
  EXPECT_EQ(timestamps[1].Version, 1);
  // The text gives local time, so the test needs a fixed zone. Both instants are noon in UTC:
  // January comes out as 13:00 and July as 14:00, which shows that the offset is taken from the
  // date of the time stamp and not from the current one.
  const TLocalZone zone(kCentralEurope);
  TVlSignedCertificateTimestamp timestamp;
  for (const auto& [seconds, text] : {std::pair(1'705'320'000, "\r\n2024-01-15 13:00:00\r\n"),
                                      std::pair(1'721'044'800, "\r\n2024-07-15 14:00:00\r\n")}) {
    timestamp.Timestamp = std::chrono::sys_seconds(std::chrono::seconds(seconds));
    EXPECT_NE(timestamp.GetText().find(text), std::string::npos) << timestamp.GetText();
  }
}

TEST(Extensions, OfRevocationListsAndOldFormsShowWhatTheyHold) {
  // A null text marks a value that must be refused. In the distribution point, 07 80 80 is a bit
  // string with 7 unused bits, which leaves bits 0 to 8; 0 and 8 are set, and only 8 has a reason
  // to show. The refused variant adds 8400, a truth value without an octet. Reason 7 is not
  // assigned and reads as unspecified. The first time stamp list holds an entry of length 0; in
  // the second, the entry claims an octet that lies beyond the list's own length of 2.
  const struct {
    const char *oid, *value, *text;
  } cases[] = {
      {"2.5.29.19", "3000", "Subject Type=End Entity; Path Length Constraint=None"},
      {"2.5.29.10",
       "30040302"
       "0780",
       "Subject Type=CA; Path Length Constraint=None"},
      {"2.5.29.15", "030100", ""},
      {"2.5.29.1",
       "3018"
       "80020102"
       "a112"
       "3010310e300c06035504030c05"
       "6f6c64"
       "4341",
       "KeyID=0102; \r\nCertificate Issuer: \r\nCN=oldCA"},
      {"2.5.29.9", "3023301006082b06010505070904310413024445300f06082b060105050709033103130146",
       "1.3.6.1.5.5.7.9.4: DE; \r\n1.3.6.1.5.5.7.9.3: F"},
      {"2.5.29.20", "020200ff", "CRL Number: 00FF"},
      {"2.5.29.27", "020105", "Base CRL Number: 05"},
      {"2.5.29.21", "0a0101", "CRL Reason: Key Compromise"},
      {"2.5.29.21", "0a0108", "CRL Reason: Remove From CRL"},
      {"2.5.29.21", "0a0107", "CRL Reason: Unspecified"},
      {"2.5.29.24",
       "180f"
       "32303236313232353132333435365a",
       "Invalidity Date: 2026-12-25 12:34:56"},
      {"2.5.29.29",
       "3006"
       "82046e616d65",
       "Certificate Issuer: \r\nDNSName=name"},
      {"2.5.29.28",
       "300a"
       "8201ff"
       "8303078080"
       "8400",
       nullptr},
      {"2.5.29.28",
       "3008"
       "8201ff"
       "8303078080",
       "Issuing CRL Distribution Point \r\nOnly Contains User Certs=False; \r\n"
       "Only Contains CA Certs=True; \r\nOnly Some Reasons=AA Compromise; \r\n"
       "Indirect CRL=False; \r\nOnly Contains Attribute Certs=False"},
      {"2.5.29.15", "040100", nullptr},
      {"2.5.29.32",
       "3010300e"
       "06022a03"
       "3008"
       "3006"
       "06022a04"
       "1600",
       nullptr},
      {"1.3.6.1.4.1.11129.2.4.2",
       "0404"
       "00020000",
       nullptr},
      {"1.3.6.1.4.1.11129.2.4.2",
       "0405"
       "0002000100",
       nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.oid) + " " + c.value);
    // Creation is wrapped so that the macros below can run it. The refused values have to fail in
    // Create itself, before a text is asked for, so decoding can't be put off until GetText.
    const auto create = [&] {
      return TVlCertificateExtension::Create(c.oid, false, HexToBytes(c.value));
    };
    if (c.text)
      EXPECT_EQ(create()->GetText(), c.text);
    else
      EXPECT_THROW(create(), EVlError);
  }
}

}  // namespace
}  // namespace vornask
