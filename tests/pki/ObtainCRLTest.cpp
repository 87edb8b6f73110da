#include <gtest/gtest.h>

#include "TemporaryStorage.h"
#include "TestAuthority.h"
#include "pki/ObtainCRL.h"
#include "pki/VlCRL.h"

namespace vornask {
namespace {

using enum TVlCertificateStatus;
using TStatus = TVlCertificateStatusSet;

// An issuer that publishes its list at an address, and a server's certificate that names it.
class ObtainCRL : public testing::Test {
 protected:
  static constexpr const char* kAddress = "http://issuer.example/list.crl";

  TMade root_ = MakeIssuer("Root");
  TMade leaf_ = MakeCertificate(
      "server", {.Issuer = &root_,
                 .Extensions = {{"crlDistributionPoints",
                                 "URI:ldap://issuer.example,URI:" + std::string(kAddress)}}});
  std::vector<TCertificatePtr> chain_ = {leaf_.Import(), root_.Import()};
  TTemporaryStorage cache_;
  TBytes published_ = MakeList(root_);
  int downloads_ = 0;

  // Of a new connection
  TStatus Check(TCRLSources sources = {}) {
    sources.Download = [this](const TDownloadRequest& request) {
      ++downloads_;
      EXPECT_EQ(request.Url, kAddress);
      EXPECT_EQ(request.SizeLimit, 64u << 20);
      EXPECT_LE(request.Deadline.PollTimeout(), 15'000);
      if (published_.empty()) throw Exception("no answer");
      return published_;
    };
    sources.Cache = &cache_.Open();
    return TVlCertificateChain::VerifyChain(
        chain_, true, {.Now = kNow, .ObtainCRL = MakeCRLProvider(std::move(sources))});
  }
};

TEST_F(ObtainCRL, DownloadsAListOnceAndKeepsIt) {
  EXPECT_EQ(Check(), TStatus());
  published_ = {};
  EXPECT_EQ(Check(), TStatus());
  EXPECT_EQ(downloads_, 1);
}

TEST_F(ObtainCRL, ReplacesAListThatHasExpired) {
  published_ = MakeList(root_, {.NextUpdate = kNow - 1s});
  EXPECT_EQ(Check(), TStatus{csCRLIsNotValid});
  published_ = MakeList(root_, {.Revoked = {&leaf_}});
  EXPECT_EQ(Check(), TStatus{csCertificateIsRevoked});
  published_ = {};
  EXPECT_EQ(Check(), TStatus{csCertificateIsRevoked});
}

TEST_F(ObtainCRL, NeverKeepsAListThatTheIssuerDidNotSign) {
  published_ = MakeList(MakeIssuer("Root"));
  EXPECT_EQ(Check(), TStatus{csCRLNotFound});
  published_ = MakeList(root_);
  EXPECT_EQ(Check(), TStatus());
}

TEST_F(ObtainCRL, AsksTheCallerLast) {
  published_ = {};
  int questions = 0;
  const TVlObtainCRLEvent answer = [&](const auto&...) {
    ++questions;
    return TVlCRL::Import(MakeList(root_, {.Revoked = {&leaf_}}));
  };
  EXPECT_EQ(Check({.OnObtainCRL = answer}), TStatus{csCertificateIsRevoked});
  EXPECT_EQ(questions, 1);
}

TEST_F(ObtainCRL, DownloadsNothingAfterTheDeadline) {
  EXPECT_EQ(Check({.Deadline = TDeadline::After(0ms)}), TStatus{csCRLNotFound});
  EXPECT_EQ(downloads_, 0);
}

TEST_F(ObtainCRL, RenewsTheCopyOfAStorageThatHasOne) {
  TVlMemoryStorage storage;
  const std::string name = GetCacheName(kAddress);
  EXPECT_EQ(Check({.Storage = &storage}), TStatus());
  EXPECT_EQ(storage.GetCRLs().GetCount(), 0u);

  cache_.Open().GetCRLs().Clear();
  storage.GetCRLs().Add(name, TVlCRL::Import(MakeList(root_, {.NextUpdate = kNow - 1s})));
  EXPECT_EQ(Check({.Storage = &storage}), TStatus());
  EXPECT_EQ(storage.GetCRLs().FindItem(name)->GetNextUpdate(), kNow + 24h);
}

}  // namespace
}  // namespace vornask
