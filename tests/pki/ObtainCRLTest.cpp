/*
 * Checks where the provider from MakeCRLProvider gets a revocation list: from a cache, by download
 * from the addresses in the certificate, or at last from the caller. The fixture plays the
 * issuer's server with `published_`, where empty bytes mean that it doesn't answer. Check makes a
 * new provider each time, so only the cache carries a list from one call to the next. Most tests
 * therefore call Check several times, change `published_` in between, and read from the status
 * which list was used.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "TemporaryStorage.h"
#include "TestAuthority.h"
#include "foundation/Hex.h"
#include "pki/ObtainCRL.h"
#include "pki/VlCRL.h"
#include "pki/VlTLSCertificateChain.h"
#include "pki/asn1/ASN1Builder.h"

namespace vornask {
namespace {

using enum TVlCertificateStatus;
using TStatus = TVlCertificateStatusSet;

// An issuer that publishes its list at an address, and a server's certificate that names it.
class ObtainCRL : public testing::Test {
 protected:
  static constexpr const char* kAddress = "http://issuer.example/list.crl";

  // The order of these members matters: the leaf is signed by the root, and the chain and the
  // first list are made from both or one of them. The leaf names an ldap address first, which must
  // never reach Download.
  TMade root_ = MakeIssuer("Root");
  TMade leaf_ = MakeCertificate(
      "server", {.Issuer = &root_,
                 .Extensions = {{"crlDistributionPoints",
                                 "URI:ldap://issuer.example,URI:" + std::string(kAddress)}}});
  std::vector<TCertificatePtr> chain_ = {leaf_.Import(), root_.Import()};
  TTemporaryStorage cache_;
  TBytes published_ = MakeList(root_);
  int downloads_ = 0, limit_ = 0;  // milliseconds that the last one might take

  static std::chrono::sys_seconds Now() { return kNow; }

  // Of a new connection
  TStatus Check(TCRLSources sources = {}) {
    sources.Download = [this](const TDownloadRequest& request) {
      ++downloads_;
      EXPECT_EQ(request.Url, kAddress);
      EXPECT_EQ(request.SizeLimit, 64u << 20);
      // The time that is left at this moment, so it can be a little less than what the provider
      // granted.
      limit_ = request.Deadline.PollTimeout();
      EXPECT_LE(limit_, 15'000);
      if (published_.empty()) throw Exception("no answer");
      return published_;
    };
    sources.Cache = &cache_.Open();
    // The lists are dated relative to kNow, so the provider and the verification must both go by
    // it and not by the system's clock. Deadlines still run in real time.
    sources.Now = Now;
    return TVlCertificateChain::VerifyChain(
        chain_, true, {.Now = kNow, .ObtainCRL = MakeCRLProvider(std::move(sources))});
  }
};

TEST_F(ObtainCRL, DownloadsAListOnceAndKeepsIt) {
  EXPECT_EQ(Check(), TStatus());
  // With the server silent, the second check can succeed only by the kept list.
  published_ = {};
  EXPECT_EQ(Check(), TStatus());
  EXPECT_EQ(downloads_, 1);
}

// Some issuers name the lists of users and of authorities in every certificate.
TEST_F(ObtainCRL, FindsTheKeptListBesideANewerOneForAuthorities) {
  const std::string other = "http://issuer.example/authorities.crl";
  const std::string points = "URI:" + std::string(kAddress) + ",URI:" + other;
  chain_[0] = MakeCertificate("server",
                              {.Issuer = &root_, .Extensions = {{"crlDistributionPoints", points}}})
                  .Import();
  EXPECT_EQ(Check(), TStatus());
  const TBytes list =
      MakeList(root_, {.Extensions = {{"issuingDistributionPoint", "critical,onlyCA:true"}},
                       .ThisUpdate = kNow - 12h});
  // This list is newer but speaks only of authorities. The provider must pass over it and find the
  // older one, which covers a server's certificate, without another download.
  cache_.Open().GetCRLs().Add(GetCacheName(other), TVlCRL::Import(list));
  EXPECT_EQ(Check(), TStatus());
  EXPECT_EQ(downloads_, 1);
}

TEST_F(ObtainCRL, ReplacesAListThatHasExpired) {
  published_ = MakeList(root_, {.NextUpdate = kNow - 1s});
  EXPECT_EQ(Check(), TStatus{csCRLIsNotValid});
  // An expired list in the cache must not keep the provider from downloading. Once the valid one
  // has replaced it, the silent server below does no harm.
  published_ = MakeList(root_, {.Revoked = {&leaf_}});
  EXPECT_EQ(Check(), TStatus{csCertificateIsRevoked});
  published_ = {};
  EXPECT_EQ(Check(), TStatus{csCertificateIsRevoked});
}

// All are the issuer's: whoever answers in its place may have kept them.
TEST_F(ObtainCRL, NeverForgetsARevocationForAnotherList) {
  const TStatus revoked = {csCRLIsNotValid, csCertificateIsRevoked};
  published_ = MakeList(root_, {.Revoked = {&leaf_}, .NextUpdate = kNow - 1s});
  EXPECT_EQ(Check(), revoked);
  const TBytes earlier = MakeList(root_, {.ThisUpdate = kNow - 48h});
  const TBytes changes = MakeList(
      root_, {.Extensions = {{"2.5.29.27", "critical,DER:020101"}}, .ThisUpdate = kNow - 12h});
  // The first is older than the kept list, the second newer but only a list of changes. The older
  // one comes again after the changes, in case these have displaced the kept list, and the silent
  // server at the end shows what the cache still holds.
  for (const TBytes& other : {earlier, changes, earlier, TBytes()}) {
    published_ = other;
    EXPECT_EQ(Check(), revoked);
  }
  // A full list with a later date is what ends the revocation, and the check after it shows that
  // this one is now kept.
  published_ = MakeList(root_, {.ThisUpdate = kNow - 12h});
  EXPECT_EQ(Check(), TStatus());
  published_ = {};
  EXPECT_EQ(Check(), TStatus());
}

TEST_F(ObtainCRL, ReplacesAListFromTheFuture) {
  // Dated a day ahead and without an end, this list would outrank and outlive the real ones if the
  // cache went by its dates alone. The next check must still learn of the revocation.
  published_ = MakeList(root_, {.NextUpdate = std::nullopt, .ThisUpdate = kNow + 24h});
  EXPECT_EQ(Check(), TStatus());
  published_ = MakeList(root_, {.Revoked = {&leaf_}});
  EXPECT_EQ(Check(), TStatus{csCertificateIsRevoked});
}

TEST_F(ObtainCRL, NeverKeepsAListThatTheIssuerDidNotSign) {
  // Another root of the same name, so only the signature tells the lists apart. The result is
  // csCRLNotFound since the provider drops such a list instead of passing it on.
  published_ = MakeList(MakeIssuer("Root"));
  EXPECT_EQ(Check(), TStatus{csCRLNotFound});
  published_ = MakeList(root_);
  EXPECT_EQ(Check(), TStatus());
}

TEST_F(ObtainCRL, AsksTheCallerLast) {
  published_ = {};
  int questions = 0;
  const TVlObtainCRLEvent answer = [&](const auto&...) -> TCRLPtr {
    // The ldap point comes first and causes no download, so this call isn't counted. The one
    // question that counts comes after the download from the second point has failed.
    if (downloads_ == 0) return nullptr;  // the first point has nothing to download
    ++questions;
    return TVlCRL::Import(MakeList(root_, {.Revoked = {&leaf_}}));
  };
  EXPECT_EQ(Check({.OnObtainCRL = answer}), TStatus{csCertificateIsRevoked});
  EXPECT_EQ(questions, 1);
  EXPECT_LE(limit_, 7'500) << "no time is left to use the answer";
}

TEST_F(ObtainCRL, DownloadsNothingAfterTheDeadline) {
  EXPECT_EQ(Check({.Deadline = TDeadline::After(0ms)}), TStatus{csCRLNotFound});
  EXPECT_EQ(downloads_, 0);
}

TEST_F(ObtainCRL, NeedsOneServerOfTwo) {
  const std::string first = "http://first.example", second = "http://second.example";
  const TCertificatePtr leaf =
      MakeCertificate(
          "server", {.Issuer = &root_,
                     .Extensions = {{"crlDistributionPoints", "URI:" + first + ",URI:" + second}}})
          .Import();
  std::vector<std::string> asked;
  const auto check = [&](const std::string& alive, TVlStorage& cache) {
    asked.clear();
    TCRLSources sources{.Deadline = TDeadline::After(10s), .Cache = &cache, .Now = Now};
    sources.Download = [&](const TDownloadRequest& request) {
      asked.push_back(request.Url);
      // The first of two servers may use up only half of the 10 seconds, so that a silent one
      // leaves time for the second.
      EXPECT_LE(request.Deadline.PollTimeout(), request.Url == first ? 5'000 : 10'000);
      if (request.Url != alive) throw Exception("no answer");
      return published_;
    };
    return TVlTLSCertificateChain::CheckChain(
        {&leaf, 1}, {.CACertificate = root_.Import()},
        {.Now = kNow, .ObtainCRL = MakeCRLProvider(std::move(sources))});
  };
  using TAddresses = std::vector<std::string>;
  // One cache for each story: the first server answers, only the second answers, and nobody ever
  // did.
  TVlMemoryStorage cache, newCache, emptyCache;
  EXPECT_EQ(check(first, cache).Status, TStatus());
  EXPECT_EQ(asked, TAddresses{first});
  EXPECT_EQ(check(second, newCache).Status, TStatus());
  EXPECT_EQ(asked, (TAddresses{first, second}));
  EXPECT_EQ(check("", newCache).Status, TStatus());
  EXPECT_EQ(asked, TAddresses()) << "the second one's list is kept";

  const TVlTLSCertificateChain failed = check("", emptyCache);
  EXPECT_EQ(failed.Status, TStatus{csCRLNotFound});
  EXPECT_STREQ(failed.MakeError(failed.Status).what(),
               "The CRL is not found: http://first.example, http://second.example");
}

// One distribution point.
TBytes MakePoint(int firstAddress, int endAddress) {
  TBytes names;
  for (int i = firstAddress; i < endAddress; ++i) {
    const std::string address = "http://" + std::to_string(i) + ".example";
    const TBytes name = TASN1Builder::BuildElement(0x86, AsBytes(address));
    names.insert(names.end(), name.begin(), name.end());
  }
  // Wraps the addresses from the inside out: the full name, the field that holds it, and the
  // SEQUENCE of the point itself.
  for (const std::uint8_t tag : {0xA0, 0xA0, 0x30}) names = TASN1Builder::BuildElement(tag, names);
  return names;
}

TEST_F(ObtainCRL, NeedsOneValidListOfTwo) {
  const std::string first = "http://0.example", second = "http://1.example";
  const TBytes expired = MakeList(root_, {.NextUpdate = kNow - 1s});
  // The same two addresses, once as two points with one address each and once as one point with
  // both. A valid list from either address must do in both forms.
  for (const std::string& points :
       {"URI:" + first + ",URI:" + second,
        "DER:" + BytesToHex(TASN1Builder::BuildElement(0x30, MakePoint(0, 2)))}) {
    SCOPED_TRACE(points);
    chain_[0] = MakeCertificate(
                    "server", {.Issuer = &root_, .Extensions = {{"crlDistributionPoints", points}}})
                    .Import();
    const auto check = [&](const TBytes& firstList, const TBytes& secondList,
                           TVlObtainCRLEvent caller = nullptr) {
      // A new cache for each call, else a valid list from an earlier one would answer for the
      // expired ones.
      TVlMemoryStorage cache;
      TCRLSources sources{.OnObtainCRL = caller, .Cache = &cache, .Now = Now};
      sources.Download = [&](const TDownloadRequest& request) {
        return request.Url == first ? firstList : secondList;
      };
      return TVlCertificateChain::VerifyChain(
          chain_, true, {.Now = kNow, .ObtainCRL = MakeCRLProvider(std::move(sources))});
    };
    EXPECT_EQ(check(expired, published_), TStatus());
    EXPECT_EQ(check(published_, expired), TStatus());
    EXPECT_EQ(check(expired, expired), TStatus{csCRLIsNotValid});
    const auto answer = [&](const auto&...) { return TVlCRL::Import(published_); };
    EXPECT_EQ(check(expired, expired, answer), TStatus());
  }
}

TEST_F(ObtainCRL, AsksThousandsOfAddressesInTime) {
  constexpr int kCount = 3000;
  TBytes different, all = MakePoint(0, kCount);
  for (int i = 0; i < kCount; ++i) {
    const TBytes own = MakePoint(i, i + 1), same = MakePoint(0, 1);
    different.insert(different.end(), own.begin(), own.end());
    // `different` becomes 3000 points with an address each. `all` is one point with 3000
    // addresses, followed by 3000 points that repeat the first of them, so comparing every point
    // with every address would take 9 million steps.
    all.insert(all.end(), same.begin(), same.end());
  }
  for (const TBytes& points : {different, all}) {
    const std::string extension = "DER:" + BytesToHex(TASN1Builder::BuildElement(0x30, points));
    chain_[0] = MakeCertificate("server", {.Issuer = &root_,
                                           .Extensions = {{"crlDistributionPoints", extension}}})
                    .Import();
    TVlMemoryStorage cache;
    const TVlObtainCRLEvent provider = MakeCRLProvider({.Cache = &cache});
    const std::clock_t start = std::clock();
    EXPECT_EQ(TVlCertificateChain::VerifyChain(chain_, true, {.Now = kNow, .ObtainCRL = provider}),
              TStatus{csCRLNotFound});
    // `clock` counts processor time, so this limits the work and not the waiting.
    EXPECT_LT(std::clock() - start, 8 * CLOCKS_PER_SEC);
  }
}

TEST_F(ObtainCRL, RenewsTheCopyOfAStorageThatHasOne) {
  TVlMemoryStorage storage;
  const std::string name = GetCacheName(kAddress);
  EXPECT_EQ(Check({.Storage = &storage}), TStatus());
  // A list that the storage didn't have goes to the cache alone.
  EXPECT_EQ(storage.GetCRLs().GetCount(), 0u);

  // Without this the kept list would answer, and nothing would be downloaded to renew the
  // storage's expired copy.
  cache_.Open().GetCRLs().Clear();
  storage.GetCRLs().Add(name, TVlCRL::Import(MakeList(root_, {.NextUpdate = kNow - 1s})));
  EXPECT_EQ(Check({.Storage = &storage}), TStatus());
  EXPECT_EQ(storage.GetCRLs().FindItem(name)->GetNextUpdate(), kNow + 24h);
}

}  // namespace
}  // namespace vornask
