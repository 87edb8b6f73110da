/*
 * Asks IsForHost and libcrypto about the same certificates and hosts and expects equal answers. An
 * address in the common name has a test with fixed answers, because libcrypto looks for addresses
 * only among the alternative names.
 */
#include <gtest/gtest.h>

#include "TestAuthority.h"
#include "pki/HostName.h"

namespace vornask {
namespace {

bool AskLibcrypto(const TMade& certificate, const std::string& host) {
  X509* object = certificate.Object.get();
  constexpr int kNoAddress = -2;
  const int isAddress = X509_check_ip_asc(object, host.c_str(), 0);
  if (isAddress != kNoAddress) return isAddress == 1;
  return X509_check_host(object, host.c_str(), host.size(), X509_CHECK_FLAG_NO_PARTIAL_WILDCARDS,
                         nullptr) == 1;
}

TEST(HostName, IsFoundInACertificateAsLibcryptoFindsIt) {
  const struct {
    const char* CommonName;
    const char* Names;
    std::vector<const char*> Hosts;
  } cases[] = {
      {"cn.example.org",
       "DNS:www.example.org,DNS:*.example.com,DNS:*.org,DNS:a*.example.net,IP:127.0.0.1,IP:::1",
       {"www.example.org", "WWW.Example.ORG", "cn.example.org", "www.example.com", "example.com",
        "a.b.example.com", "example.org", "ab.example.net", "a*.example.net", "127.0.0.1",
        "127.0.0.2", "::1", "0:0::1", "::2"}},
      {"www.example.org", "email:a@example.org", {"www.example.org", "example.org"}},
      {"*.example.org", "IP:127.0.0.1", {"www.example.org", "127.0.0.1"}},
      {"", "DNS:127.0.0.1", {"127.0.0.1", "example.org"}},
  };
  for (const auto& test : cases) {
    const TMade made =
        MakeCertificate(test.CommonName, {.Extensions = {{"subjectAltName", test.Names}}});
    for (const char* host : test.Hosts)
      EXPECT_EQ(IsForHost(*made.Import(), host), AskLibcrypto(made, host)) << host;
  }
}

// Small servers are often reached by an address that only their common name tells.
TEST(HostName, MayBeAnAddressInTheCommonName) {
  EXPECT_TRUE(IsForHost(*MakeCertificate("10.0.0.1").Import(), "10.0.0.1"));
  EXPECT_FALSE(IsForHost(*MakeCertificate("*.0.0.1").Import(), "10.0.0.1"));
}

}  // namespace
}  // namespace vornask
