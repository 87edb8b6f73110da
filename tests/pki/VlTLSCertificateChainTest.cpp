#include <gtest/gtest.h>
#include <openssl/x509_vfy.h>

#include <cstring>
#include <ctime>

#include "TestAuthority.h"
#include "foundation/Hex.h"
#include "pki/VlStorage.h"
#include "pki/VlTLSCertificateChain.h"
#include "pki/asn1/ASN1Builder.h"

namespace vornask {
namespace {

using enum TVlCertificateStatus;
using TStatus = TVlCertificateStatusSet;

constexpr const char* kHost = "www.server.example";
constexpr const char* kSAN = "subjectAltName";

struct TFamily {
  std::vector<TMade> Sent;  // the leaf first
  std::vector<TMade> Trusted;
};

int AskLibcrypto(const TFamily& family, const char* host = kHost) {
  const std::unique_ptr<X509_STORE, TFree<X509_STORE_free>> store(X509_STORE_new());
  for (const TMade& root : family.Trusted) X509_STORE_add_cert(store.get(), root.Object.get());
  const std::unique_ptr<STACK_OF(X509), decltype([](STACK_OF(X509) * s) { sk_X509_free(s); })> sent(
      sk_X509_new_null());
  for (const TMade& certificate : family.Sent) sk_X509_push(sent.get(), certificate.Object.get());
  const std::unique_ptr<X509_STORE_CTX, TFree<X509_STORE_CTX_free>> context(X509_STORE_CTX_new());
  X509_STORE_CTX_init(context.get(), store.get(), family.Sent[0].Object.get(), sent.get());
  X509_VERIFY_PARAM* param = X509_STORE_CTX_get0_param(context.get());
  X509_VERIFY_PARAM_set_time(param, kNow.time_since_epoch().count());
  X509_VERIFY_PARAM_set_purpose(param, X509_PURPOSE_SSL_SERVER);
  X509_VERIFY_PARAM_set1_host(param, host, 0);
  X509_verify_cert(context.get());
  return X509_STORE_CTX_get_error(context.get());
}

TStatus Ask(const TFamily& family) {
  TVlMemoryStorage trusted;
  int number = 0;
  for (const TMade& root : family.Trusted)
    trusted.GetCertificates().Add(std::to_string(++number), root.Import());
  std::vector<TCertificatePtr> sent;
  for (const TMade& certificate : family.Sent) sent.push_back(certificate.Import());
  return TVlTLSCertificateChain::CheckChain(
             sent, {.TrustedStorage = &trusted},
             {.Now = kNow, .Purpose = "1.3.6.1.5.5.7.3.1", .HostName = kHost})
      .Status;
}

std::string ToText(TStatus status) {
  std::string text;
  for (int i = 0; i <= static_cast<int>(csInvalidSignature); ++i)
    if (status.Contains(static_cast<TVlCertificateStatus>(i))) text += std::to_string(i) + " ";
  return text;
}

TMade MakeLeaf(const TMade& issuer, TMakeOptions options = {}) {
  options.Issuer = &issuer;
  bool hasNames = false;
  for (const auto& [name, value] : options.Extensions) hasNames = hasNames || name == kSAN;
  if (!hasNames) options.Extensions.emplace_back(kSAN, std::string("DNS:") + kHost);
  return MakeCertificate("server", options);
}

// A root, one issuer below and a leaf.
TFamily MakeFamily(std::vector<std::pair<const char*, std::string>> issuerExtensions,
                   const TMakeOptions& leafOptions = {}) {
  const TMade root = MakeIssuer("Root");
  const TMade issuer = MakeIssuer("Issuer", &root, std::move(issuerExtensions));
  return {{MakeLeaf(issuer, leafOptions), issuer}, {root}};
}

TFamily MakeConstrained(const std::string& constraints, const std::string& names = "",
                        std::vector<std::pair<std::string, std::string>> attributes = {}) {
  TMakeOptions options{.Attributes = std::move(attributes)};
  const std::string host = std::string("DNS:") + kHost;
  options.Extensions.emplace_back(kSAN, names.empty() ? host : host + "," + names);
  return MakeFamily({{"nameConstraints", constraints}}, options);
}

TBytes Wrapped(TBytes content, std::initializer_list<std::uint8_t> tags) {
  for (const std::uint8_t tag : tags) content = TASN1Builder::BuildElement(tag, content);
  return content;
}

constexpr std::uint8_t kSequence = 0x30, kSet = 0x31, kDirectoryName = 0xA4;
constexpr std::uint8_t kPermitted = 0xA0, kExcluded = 0xA1;  // of name constraints

TBytes Organization(std::string_view name) {
  TBytes content = {0x06, 0x03, 0x55, 0x04, 0x0A};  // 2.5.4.10
  const TBytes text = TASN1Builder::BuildElement(0x13, AsBytes(name));
  content.insert(content.end(), text.begin(), text.end());
  return Wrapped(content, {kSequence, kSet, kSequence, kDirectoryName});
}

// 10.0.0.1 and, in constraints, its mask
TFamily MakeAddressInParts(bool isName, bool isConstraint) {
  const TBytes address = {10, 0, 0, 1}, network = {10, 0, 0, 0, 255, 0, 0, 0};
  const auto write = [](const TBytes& content, bool isInParts) {
    return isInParts ? Wrapped(content, {0x04, 0xA7}) : Wrapped(content, {0x87});
  };
  TBytes names = Wrapped({kHost, kHost + std::strlen(kHost)}, {0x82});
  const TBytes name = write(address, isName);
  names.insert(names.end(), name.begin(), name.end());
  const TBytes constraints =
      Wrapped(write(network, isConstraint), {kSequence, kExcluded, kSequence});
  return MakeFamily({{"nameConstraints", "DER:" + BytesToHex(constraints)}},
                    {.Extensions = {{kSAN, "DER:" + BytesToHex(Wrapped(names, {kSequence}))}}});
}

std::string OfOrganization(std::uint8_t tag, std::string_view name) {
  return "DER:" + BytesToHex(Wrapped(Organization(name), {kSequence, tag, kSequence}));
}

// The issuer between is a customer of the root, whose own wishes stand in the certificate.
TFamily MakeByACustomer(std::vector<std::pair<const char*, std::string>> extensions) {
  const TMade root = MakeIssuer("Root");
  const TMade customer =
      MakeCertificate("Customer", {.Issuer = &root, .Extensions = std::move(extensions)});
  return {{MakeLeaf(customer), customer}, {root}};
}

// The obsolete form of basic constraints: {subjectType BIT STRING, pathLenConstraint INTEGER}
constexpr std::pair<const char*, const char*> kOldCA("2.5.29.10", "DER:300403020780"),
    kOldCAWithoutIssuersBelow("2.5.29.10", "DER:300703020780020100");

TFamily MakeCommonNameOnly(const std::string& constraints, const std::string& name) {
  const TMade root = MakeIssuer("Root", nullptr, {{"nameConstraints", constraints}});
  return {{MakeCertificate(name, {.Issuer = &root})}, {root}};
}

struct TCase {
  const char* Name;
  std::function<TFamily()> Make;
  TStatus Expected;
  int Libcrypto;
  const char* Difference = nullptr;  // why we judge otherwise
};

void PrintTo(const TCase& test, std::ostream* out) { *out << test.Name; }

class ChainCheck : public testing::TestWithParam<TCase> {};

TEST_P(ChainCheck, JudgesAsLibcryptoDoes) {
  const TCase& test = GetParam();
  const TFamily family = test.Make();
  const TStatus status = Ask(family);
  const int libcrypto = AskLibcrypto(family);
  EXPECT_EQ(status, test.Expected) << ToText(status);
  EXPECT_EQ(libcrypto, test.Libcrypto) << X509_verify_cert_error_string(libcrypto);
  EXPECT_EQ(status.IsEmpty() != (libcrypto == X509_V_OK), test.Difference != nullptr);
}

const TCase kCases[] = {
    {"Good", [] { return MakeFamily({}); }, {}, X509_V_OK},
    {"Reordered",
     [] {
       TFamily family = MakeFamily({});
       const TMade unrelated = MakeIssuer("Other");
       family.Sent = {family.Sent[0], family.Trusted[0], unrelated, family.Sent[1]};
       return family;
     },
     {},
     X509_V_OK},
    {"WithoutTheIssuerBetween",
     [] {
       TFamily family = MakeFamily({});
       family.Sent.pop_back();
       return family;
     },
     {csUntrustedRoot},
     X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY},
    {"UnderARootThatOnlyThePeerKnows",
     [] {
       TFamily family = MakeFamily({});
       family.Sent.push_back(family.Trusted[0]);
       family.Trusted.clear();
       return family;
     },
     {csUntrustedRoot},
     X509_V_ERR_SELF_SIGNED_CERT_IN_CHAIN},
    {"Expired",
     [] { return MakeFamily({}, {.NotAfter = kNow - 1s}); },
     {csExpired},
     X509_V_ERR_CERT_HAS_EXPIRED},
    {"NotYetValid",
     [] { return MakeFamily({}, {.NotBefore = kNow + 1s}); },
     {csExpired},
     X509_V_ERR_CERT_NOT_YET_VALID},
    {"InItsLastSecond",
     [] { return MakeFamily({}, {.NotAfter = kNow}); },
     {},
     X509_V_ERR_CERT_HAS_EXPIRED,
     "the end belongs to the period (RFC 5280, 4.1.2.5)"},
    {"OfAnotherHost",
     [] {
       return MakeFamily({}, {.Extensions = {{kSAN, "DNS:www.other.example"}}});
     },
     {csInvalidSubjectName},
     X509_V_ERR_HOSTNAME_MISMATCH},
    {"ForClients",
     [] {
       return MakeFamily({}, {.Extensions = {{"extendedKeyUsage", "clientAuth"}}});
     },
     {csInvalidKeyUsage},
     X509_V_ERR_INVALID_PURPOSE},
    {"UnderAnIssuerForClients",
     [] {
       return MakeFamily({{"extendedKeyUsage", "clientAuth"}});
     },
     {csInvalidKeyUsage},
     X509_V_ERR_INVALID_PURPOSE},
    {"ForAnyPurpose",
     [] {
       return MakeFamily({}, {.Extensions = {{"extendedKeyUsage", "anyExtendedKeyUsage"}}});
     },
     {},
     X509_V_ERR_INVALID_PURPOSE,
     "RFC 5280, 4.2.1.12 lets any purpose stand for each"},
    {"ForKeysOnly",
     [] {
       return MakeFamily({}, {.Extensions = {{"keyUsage", "keyEncipherment"}}});
     },
     {csInvalidKeyUsage},
     X509_V_OK,
     "each key exchange that we prefer needs a signature"},
    {"TooLong",
     [] {
       const TMade root = MakeCertificate(
           "Root", {.Extensions = {{"basicConstraints", "critical,CA:true,pathlen:0"}}});
       const TMade issuer = MakeIssuer("Issuer", &root);
       return TFamily{{MakeLeaf(issuer), issuer}, {root}};
     },
     {csInvalidBasicConstraints},
     X509_V_ERR_PATH_LENGTH_EXCEEDED},
    {"LongerOnlyByANewKey",
     [] {
       const TMade root = MakeIssuer("Root");
       const TMade issuer = MakeCertificate(
           "Issuer", {.Issuer = &root, .Extensions = {{"basicConstraints", "CA:true,pathlen:0"}}});
       const TMade renewed = MakeIssuer("Issuer", &issuer);
       return TFamily{{MakeLeaf(renewed), renewed, issuer}, {root}};
     },
     {},
     X509_V_OK},
    {"ByALeaf",
     [] {
       const TMade root = MakeIssuer("Root");
       const TMade leaf = MakeCertificate(
           "Other server", {.Issuer = &root, .Extensions = {{"basicConstraints", "CA:false"}}});
       return TFamily{{MakeLeaf(leaf, {}), leaf}, {root}};
     },
     {csInvalidBasicConstraints},
     X509_V_ERR_INVALID_CA},
    {"ByALeafThatHasTheOldFormToo",
     [] {
       return MakeByACustomer({kOldCA, {"basicConstraints", "CA:false"}});
     },
     {csInvalidBasicConstraints},
     X509_V_ERR_INVALID_CA},
    {"ByALeafThatHasTheOldFormOnly",
     [] { return MakeByACustomer({kOldCA}); },
     {csInvalidBasicConstraints},
     X509_V_ERR_INVALID_CA},
    {"ByALeafWithTwoBasicConstraints",
     [] {
       return MakeByACustomer({{"basicConstraints", "CA:true"}, {"basicConstraints", "CA:false"}});
     },
     {csInvalidBasicConstraints, csUnknownCriticalExtension},
     X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY},
    {"ByALeafWithTwoKeyUsages",
     [] {
       return MakeByACustomer({{"basicConstraints", "CA:true"},
                               {"keyUsage", "keyCertSign"},
                               {"keyUsage", "digitalSignature"}});
     },
     {csInvalidKeyUsage, csUnknownCriticalExtension},
     X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY},
    {"TooLongForTheOldForm",
     [] {
       const TMade root = MakeCertificate(
           "Root", {.Extensions = {{"basicConstraints", "CA:true"}, kOldCAWithoutIssuersBelow}});
       const TMade issuer = MakeIssuer("Issuer", &root);
       return TFamily{{MakeLeaf(issuer), issuer}, {root}};
     },
     {csInvalidBasicConstraints},
     X509_V_OK,
     "the shortest length holds, wherever it stands"},
    {"ForTwoPurposes",
     [] {
       return MakeFamily({}, {.Extensions = {{"extendedKeyUsage", "serverAuth"},
                                             {"extendedKeyUsage", "clientAuth"}}});
     },
     {csUnknownCriticalExtension},
     X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY},
    {"ByAShortKey",
     [] {
       const TMade root = MakeCertificate("Root", {.Extensions = {{"basicConstraints", "CA:true"}},
                                                   .Key = {EVP_RSA_gen(512), EVP_PKEY_free}});
       return TFamily{{MakeLeaf(root)}, {root}};
     },
     {csInsecureSignature},
     X509_V_OK,
     "libcrypto leaves short keys to the security level of a connection"},
    {"ByAnIssuerOfListsOnly",
     [] {
       return MakeFamily({{"keyUsage", "cRLSign"}});
     },
     {csInvalidKeyUsage},
     X509_V_ERR_INVALID_CA},
    {"ByARootOfTheFirstVersion",
     [] {
       const TMade root = MakeCertificate("Old root");
       return TFamily{
           {MakeCertificate(
               "server", {.Issuer = &root, .Extensions = {{kSAN, std::string("DNS:") + kHost}}})},
           {root}};
     },
     {csInvalidBasicConstraints},
     X509_V_OK,
     "who issues certificates must say so, a root too"},
    {"UnknownCriticalExtension",
     [] {
       return MakeFamily({}, {.Extensions = {{"1.2.3.4", "critical,DER:0500"}}});
     },
     {csUnknownCriticalExtension},
     X509_V_ERR_UNHANDLED_CRITICAL_EXTENSION},

    {"HostPermitted",
     [] { return MakeConstrained("critical,permitted;DNS:server.example"); },
     {},
     X509_V_OK},
    {"HostNotPermitted",
     [] { return MakeConstrained("permitted;DNS:ver.example"); },
     {csInvalidBasicConstraints},
     X509_V_ERR_PERMITTED_VIOLATION},
    {"HostExcluded",
     [] { return MakeConstrained("excluded;DNS:example"); },
     {csInvalidBasicConstraints},
     X509_V_ERR_EXCLUDED_VIOLATION},
    {"HostExcludedBehindAStar",
     [] { return MakeConstrained("excluded;DNS:secret.example.org", "DNS:*.example.org"); },
     {csInvalidBasicConstraints},
     X509_V_OK,
     "the certificate would be good for the excluded host"},
    {"AddressPermitted",
     [] { return MakeConstrained("permitted;IP:10.0.0.0/255.0.0.0", "IP:10.1.2.3"); },
     {},
     X509_V_OK},
    {"AddressNotPermitted",
     [] { return MakeConstrained("permitted;IP:10.0.0.0/255.0.0.0", "IP:11.1.2.3"); },
     {csInvalidBasicConstraints},
     X509_V_ERR_PERMITTED_VIOLATION},
    {"AddressInParts",
     [] { return MakeAddressInParts(true, false); },
     {csInvalidBasicConstraints},
     X509_V_ERR_EXCLUDED_VIOLATION},
    {"AddressOfAConstraintInParts",
     [] { return MakeAddressInParts(false, true); },
     {csInvalidBasicConstraints},
     X509_V_ERR_EXCLUDED_VIOLATION},
    {"HostOfAConstraintInParts",
     [] {
       const TBytes example = {'e', 'x', 'a', 'm', 'p', 'l', 'e'};
       return MakeConstrained(
           "DER:" + BytesToHex(Wrapped(example, {0x16, 0xA2, kSequence, kExcluded, kSequence})));
     },
     {csInvalidBasicConstraints},
     X509_V_ERR_EXCLUDED_VIOLATION},
    {"CommonNameIsAnAddress",
     [] { return MakeCommonNameOnly("excluded;IP:0.0.0.0/0.0.0.0", "10.0.0.1"); },
     {csInvalidBasicConstraints, csInvalidSubjectName},
     X509_V_ERR_HOSTNAME_MISMATCH},
    {"CommonNameIsAShortHost",
     [] { return MakeCommonNameOnly("permitted;DNS:partner.example", "crm"); },
     {csInvalidBasicConstraints, csInvalidSubjectName},
     X509_V_ERR_HOSTNAME_MISMATCH},
    {"MailboxPermitted",
     [] { return MakeConstrained("permitted;email:example.org", "email:a@example.org"); },
     {},
     X509_V_OK},
    {"MailboxOfAHostBelow",
     [] { return MakeConstrained("permitted;email:example.org", "email:a@sub.example.org"); },
     {csInvalidBasicConstraints},
     X509_V_ERR_PERMITTED_VIOLATION},
    {"MailboxExcludedInTheSubject",
     [] {
       return MakeConstrained("excluded;email:.example.org", "",
                              {{"emailAddress", "a@sub.example.org"}});
     },
     {csInvalidBasicConstraints},
     X509_V_ERR_EXCLUDED_VIOLATION},
    {"DirectoryPermitted",
     [] {
       return MakeConstrained(OfOrganization(kPermitted, "ACME  Inc"), "", {{"O", "Acme Inc"}});
     },
     {},
     X509_V_OK},
    {"DirectoryNotPermitted",
     [] {
       return MakeConstrained(OfOrganization(kPermitted, "Acme"), "", {{"O", "Acme Inc"}});
     },
     {csInvalidBasicConstraints},
     X509_V_ERR_PERMITTED_VIOLATION},
    {"DirectoryExcluded",
     [] {
       return MakeConstrained(OfOrganization(kExcluded, "Acme Inc"), "", {{"O", "acme inc"}});
     },
     {csInvalidBasicConstraints},
     X509_V_ERR_EXCLUDED_VIOLATION},
    {"OtherKindOfName",
     [] { return MakeConstrained("permitted;URI:example.org", "RID:1.2.3"); },
     {},
     X509_V_OK},
    {"OtherKindOfConstraint",
     [] { return MakeConstrained("permitted;RID:1.2.3", "RID:1.2.3"); },
     {csInvalidBasicConstraints},
     X509_V_ERR_UNSUPPORTED_CONSTRAINT_TYPE},

    {"Forged",
     [] {
       TFamily family = MakeFamily({});
       TMade impostor = family.Sent[1];
       impostor.Key = MakeECKey();
       family.Sent[0] = MakeLeaf(impostor);
       return family;
     },
     {csInvalidSignature},
     X509_V_ERR_CERT_SIGNATURE_FAILURE},
    {"CrossSignedByARootThatIsGone",
     [] {
       const TMade root = MakeIssuer("Root"), oldRoot = MakeIssuer("Old root");
       TMade cross = MakeCertificate("Root", {.Issuer = &oldRoot,
                                              .Extensions = {{"basicConstraints", "CA:true"}},
                                              .NotAfter = kNow - 1s,
                                              .Key = root.Key});
       return TFamily{{MakeLeaf(root), cross, oldRoot}, {root}};
     },
     {},
     X509_V_OK},
    {"TwoRootsOfOneName",
     [] {
       const TMade first = MakeIssuer("Root"), second = MakeIssuer("Root");
       return TFamily{{MakeLeaf(second)}, {first, second}};
     },
     {},
     X509_V_OK},
    {"AlgorithmsDisagree",
     [] {
       TFamily family = MakeFamily({});
       TBytes der = DerOf(family.Sent[0].Object.get());
       // ecdsa-with-SHA256 becomes ecdsa-with-SHA384 where it isn't signed.
       const TBytes oid = {0x2A, 0x86, 0x48, 0xCE, 0x3D, 0x04, 0x03, 0x02};
       const auto outer = std::find_end(der.begin(), der.end(), oid.begin(), oid.end());
       outer[7] = 0x03;
       const unsigned char* position = der.data();
       family.Sent[0].Object = {d2i_X509(nullptr, &position, static_cast<long>(der.size())),
                                X509_free};
       return family;
     },
     {csInvalidSignature},
     X509_V_ERR_CERT_SIGNATURE_FAILURE},
    {"SelfSigned",
     [] {
       return TFamily{
           {MakeCertificate("server", {.Extensions = {{kSAN, std::string("DNS:") + kHost}}})}, {}};
     },
     {csOtherError, csUntrustedRoot},
     X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT},
    {"SelfSignedAndTrusted",
     [] {
       const TMade own =
           MakeCertificate("server", {.Extensions = {{kSAN, std::string("DNS:") + kHost}}});
       return TFamily{{own}, {own}};
     },
     {},
     X509_V_OK},
    {"IssuerSpelledOtherwise",
     [] {
       const TMade root = MakeIssuer("Root");
       TMade upper = root;
       upper.Object = MakeCertificate("ROOT", {.Extensions = {{"basicConstraints", "CA:true"}},
                                               .Key = root.Key})
                          .Object;
       return TFamily{
           {MakeCertificate(
               "server", {.Issuer = &upper, .Extensions = {{kSAN, std::string("DNS:") + kHost}}})},
           {root}};
     },
     {csUntrustedRoot},
     X509_V_OK,
     "issuers copy their name byte for byte, and so we compare it"},

    {"SignedWithMD5",
     [] {
       TMade root = MakeCertificate(
           "Root", {.Extensions = {{"basicConstraints", "CA:true"}}, .Key = MakeRSAKey()});
       return TFamily{{MakeLeaf(root, {.Digest = EVP_md5()})}, {root}};
     },
     {csForbiddenSignature},
     X509_V_OK,
     "libcrypto leaves weak digests to the security level of a connection"},
    {"SignedWithSHA1",
     [] {
       TMade root = MakeIssuer("Root");
       return TFamily{{MakeLeaf(root, {.Digest = EVP_sha1(), .Key = MakeRSAKey()})}, {root}};
     },
     {csInsecureSignature},
     X509_V_OK,
     "libcrypto leaves weak digests to the security level of a connection"},
};

INSTANTIATE_TEST_SUITE_P(, ChainCheck, testing::ValuesIn(kCases),
                         [](const auto& info) { return info.param.Name; });

TEST(TLSCertificateChain, TrustsWhatTheSystemTrusts) {
  const auto certificates = SystemCertificates();
  if (certificates.empty()) GTEST_SKIP() << "the system keeps no trusted certificates";
  for (const auto& [file, certificate] : certificates) {
    const TCertificatePtr root = TVlCertificate::Import(DerOf(certificate.get()));
    const auto result =
        TVlTLSCertificateChain::CheckChain({&root, 1}, {}, {.Now = root->GetNotBefore()});
    EXPECT_FALSE(result.Status.Contains(csUntrustedRoot)) << file;
  }
}

TEST(TLSCertificateChain, EndsInTheNamedAuthorityWhereOneIsNamed) {
  const TFamily family = MakeFamily({});
  const TCertificatePtr leaf = family.Sent[0].Import(), issuer = family.Sent[1].Import(),
                        root = family.Trusted[0].Import();
  TVlMemoryStorage trusted;
  trusted.GetCertificates().Add("root", root);
  const TCertificatePtr sent[] = {leaf, issuer, root};
  const auto check = [&](std::optional<TCertificatePtr> named) {
    return TVlTLSCertificateChain::CheckChain(
        sent, {.CACertificate = named, .TrustedStorage = &trusted}, {.Now = kNow});
  };
  EXPECT_EQ(check({}).Status, TStatus());
  EXPECT_EQ(check(MakeIssuer("Other").Import()).Status, TStatus{csUntrustedRoot});
  EXPECT_EQ(check(nullptr).Status, TStatus{csUntrustedRoot});
  for (const TCertificatePtr& named : sent) {
    const auto result = check(named);
    EXPECT_EQ(result.Status, TStatus());
    EXPECT_EQ(result.Chain.back(), named);
  }
}

// A peer writes both, and could keep us busy for minutes.
TEST(TLSCertificateChain, ComparesManyNamesWithManyConstraints) {
  TBytes names, constraints;
  for (int i = 0; i < 400; ++i) {
    const TBytes name = Organization("a" + std::to_string(i));
    const TBytes constraint = Wrapped(Organization("b" + std::to_string(i)), {kSequence});
    names.insert(names.end(), name.begin(), name.end());
    constraints.insert(constraints.end(), constraint.begin(), constraint.end());
  }
  const auto text = [](const TBytes& der) { return "DER:" + BytesToHex(der); };
  const TMade root = MakeIssuer(
      "Root", nullptr, {{"nameConstraints", text(Wrapped(constraints, {kExcluded, kSequence}))}});
  const TCertificatePtr chain[] = {
      MakeCertificate("server",
                      {.Issuer = &root, .Extensions = {{kSAN, text(Wrapped(names, {kSequence}))}}})
          .Import(),
      root.Import()};
  const std::clock_t start = std::clock();
  EXPECT_EQ(TVlCertificateChain::VerifyChain(chain, true, {.Now = kNow}), TStatus());
  EXPECT_LT(std::clock() - start, 3 * CLOCKS_PER_SEC);
}

TEST(TLSCertificateChain, ReadsManyCriticalExtensionsAndPolicies) {
  TBytes policies;
  for (std::uint8_t i = 0; i < 100; ++i)
    for (std::uint8_t j = 0; j < 100; ++j)
      policies.insert(policies.end(), {0x30, 0x05, 0x06, 0x03, 0x2A, i, j});  // 1.2.i.j
  const std::pair<const char*, std::string> unknown("1.2.3", "critical,DER:05"),
      policy("2.5.29.32", "critical,DER:" + BytesToHex(Wrapped(policies, {kSequence})));
  const TMade root = MakeIssuer("Root", nullptr, {policy});
  TMakeOptions options{.Issuer = &root, .Extensions = {10'000, unknown}};
  options.Extensions.push_back(policy);
  const TCertificatePtr chain[] = {MakeCertificate("server", options).Import(), root.Import()};
  const std::clock_t start = std::clock();
  EXPECT_EQ(TVlCertificateChain::VerifyChain(chain, true, {.Now = kNow}),
            TStatus{csUnknownCriticalExtension});
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

TEST(CertificateChain, JudgesOneCertificateByItsIssuer) {
  const TMade root = MakeIssuer("Root"), other = MakeIssuer("Other");
  const TCertificatePtr leaf = MakeCertificate("server", {.Issuer = &root}).Import();
  const auto verify = [](const TCertificatePtr& certificate, const TCertificatePtr& issuer,
                         std::chrono::sys_seconds now) {
    return TVlCertificateChain::VerifyCertificate(certificate, issuer, {.Now = now});
  };
  EXPECT_EQ(verify(leaf, root.Import(), kNow), TStatus());
  EXPECT_EQ(verify(leaf, root.Import(), kNow + 48h), TStatus{csExpired});
  EXPECT_EQ(verify(leaf, other.Import(), kNow),
            (TStatus{csIssuerNotEqualSubject, csInvalidSignature}));
  EXPECT_EQ(verify(leaf, nullptr, kNow), TStatus{csUntrustedRoot});
  EXPECT_EQ(verify(root.Import(), nullptr, kNow), TStatus());
}

TEST(CertificateChain, ConstrainsTheCommonNameOfAClientThatLooksLikeAHost) {
  const std::pair<const char*, TStatus> cases[] = {
      {"john@example.com", {}},
      {"Example,Inc.", {}},
      {"HOME\\John.O'Neil(7)", {}},
      {"jos\xC3\xA9.mart\xC3\xADn", {}},
      {"host/crm.example.com", {}},
      {"crm.partner.example", {}},
      {"crm.example.com", {csInvalidBasicConstraints}},
      {"10.0.0.1", {csInvalidBasicConstraints}},
  };
  for (const auto& [name, expected] : cases) {
    const TFamily family = MakeCommonNameOnly("permitted;DNS:partner.example", name);
    const TCertificatePtr chain[] = {family.Sent[0].Import(), family.Trusted[0].Import()};
    EXPECT_EQ(TVlCertificateChain::VerifyChain(chain, true, {.Now = kNow}), expected) << name;
    EXPECT_EQ(AskLibcrypto(family, nullptr) == X509_V_OK, expected.IsEmpty()) << name;
  }
}

TEST(TLSCertificateChain, ForgivesALoneCertificateWhatIsAskedForButNotItsName) {
  const TCertificatePtr own = MakeCertificate("server.example", {.NotAfter = kNow - 1s}).Import();
  const TTrustAnchors trust{.TrustSelfSignedCertificate = true};
  const auto check = [&](const char* host) {
    return TVlTLSCertificateChain::CheckChain({&own, 1}, trust, {.Now = kNow, .HostName = host})
        .Status;
  };
  EXPECT_EQ(check("server.example"), TStatus());
  EXPECT_EQ(check("other.example"), TStatus{csInvalidSubjectName});
}

}  // namespace
}  // namespace vornask
