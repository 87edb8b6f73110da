/*
 * Checks how the verification of a chain judges a certificate by full lists, by lists of changes,
 * and by lists that cover only some reasons or certificates. TTestChain answers its questions from
 * a function of the test: first for the list at hand, then, with `update` set, for a newer one
 * when the first doesn't serve. Each case thus decides what is kept, what the issuer has published
 * since, and which status must come out. Simple cases are also put to libcrypto. The tests at the
 * end read lists directly, for their fields, the search for a serial number and a malformed date.
 */
#include <gtest/gtest.h>
#include <openssl/x509_vfy.h>

#include <cstring>
#include <map>

#include "TestAuthority.h"
#include "foundation/Hex.h"
#include "foundation/VlErrors.h"
#include "pki/Revocation.h"
#include "pki/VlCRL.h"

namespace vornask {
namespace {

using enum TVlCertificateStatus;
using TStatus = TVlCertificateStatusSet;

constexpr const char* kAddress = "http://issuer.example/list.crl";
constexpr const char* kDeltaAddress = "http://issuer.example/delta.crl";
constexpr const char* kPoints = "crlDistributionPoints";
// The extension that makes a list one of changes (RFC 5280, 5.2.4). Its value is the INTEGER 1,
// the number of the full list from which the changes count. It is critical, so that a reader who
// doesn't know it rejects the list instead of taking it for a full one.
constexpr std::pair<const char*, const char*> kChangesOnly("2.5.29.27", "critical,DER:020101");
// Reason codes of an entry (RFC 5280, 5.3.1). The second one ends an earlier revocation instead of
// making one.
constexpr int kKeyCompromise = 1, kRemoveFromCRL = 8;

// A root and a server certificate whose points name the given addresses. Further extensions, such
// as freshestCRL for the address of the changes, come in through the options, but their issuer is
// always replaced by Root. Root has to be complete before the constructor's body signs the leaf
// with it.
struct TTestChain {
  TMade Root = MakeIssuer("Root");
  TMade Leaf;

  explicit TTestChain(TMakeOptions options = {},
                      const std::string& points = std::string("URI:") + kAddress) {
    options.Issuer = &Root;
    options.Extensions.emplace_back(kPoints, points);
    Leaf = MakeCertificate("server", options);
  }

  // `answer` gets the address and whether a newer list is wanted.
  TStatus Check(const std::function<TBytes(const std::string&, bool)>& answer) const {
    const std::vector<TCertificatePtr> chain = {Leaf.Import(), Root.Import()};
    TChainCheck check{.Now = kNow};
    check.ObtainCRL = [&](const TVlCertificate&, const TVlCertificate*,
                          const TVlGeneralNames& point, bool update) -> TCRLPtr {
      // Only the first address of a point is passed on, so the tests give each point a single one.
      const TBytes list = answer(point[0].Value, update);
      // Empty bytes stand for a source that has no list. They must not reach Import, which would
      // take them for a broken one.
      return list.empty() ? nullptr : TVlCRL::Import(list);
    };
    return TVlCertificateChain::VerifyChain(chain, true, check);
  }
  // Gives the same list to both questions, so asking for a newer one brings nothing new.
  TStatus Check(const TBytes& list) const {
    return Check([&](const std::string&, bool) { return list; });
  }
};

// A second opinion on the leaf and one list. Bytes that can't be read, or none, leave the store
// without a list, and then the check for revocation fails, as it should for a missing list.
bool IsValidForLibcrypto(const TTestChain& chain, const TBytes& list) {
  const std::unique_ptr<X509_STORE, TFree<X509_STORE_free>> store(X509_STORE_new());
  X509_STORE_add_cert(store.get(), chain.Root.Object.get());
  // d2i_X509_CRL moves the pointer that it gets, so it works on a copy.
  const unsigned char* position = list.data();
  const std::unique_ptr<X509_CRL, TFree<X509_CRL_free>> crl(
      d2i_X509_CRL(nullptr, &position, static_cast<long>(list.size())));
  if (crl) X509_STORE_add_crl(store.get(), crl.get());
  const std::unique_ptr<X509_STORE_CTX, TFree<X509_STORE_CTX_free>> context(X509_STORE_CTX_new());
  X509_STORE_CTX_init(context.get(), store.get(), chain.Leaf.Object.get(), nullptr);
  X509_VERIFY_PARAM* param = X509_STORE_CTX_get0_param(context.get());
  // Both certificates and lists are dated around kNow, so libcrypto has to judge them at that time
  // too.
  X509_VERIFY_PARAM_set_time(param, kNow.time_since_epoch().count());
  // This flag asks for the list of the leaf only; no list about the root is needed.
  X509_VERIFY_PARAM_set_flags(param, X509_V_FLAG_CRL_CHECK);
  return X509_verify_cert(context.get()) == 1;
}

TEST(Revocation, IsJudgedByTheListOfTheIssuer) {
  const TTestChain chain;
  const TMade other = MakeCertificate("other", {.Issuer = &chain.Root});
  const TMade impostor = MakeIssuer("Root");
  const auto scope = [&](const char* value) {
    return MakeList(chain.Root, {.Extensions = {{"issuingDistributionPoint", value}}});
  };
  // A list may fail in different ways. An unknown critical extension or a scope that leaves out
  // the certificate makes it invalid, while one for some reasons is sound but leaves the other
  // reasons open, so the answer counts as not found. An entry with the reason kRemoveFromCRL
  // doesn't revoke, even in a full list.
  const struct {
    const char* Name;
    TBytes List;
    TStatus Expected;
  } cases[] = {
      {"empty", MakeList(chain.Root), {}},
      {"another one", MakeList(chain.Root, {.Revoked = {&other}}), {}},
      {"revoked",
       MakeList(chain.Root, {.Revoked = {&other, &chain.Leaf}}),
       {csCertificateIsRevoked}},
      {"with a reason",
       MakeList(chain.Root, {.Revoked = {&chain.Leaf}, .Reason = kKeyCompromise}),
       {csCertificateIsRevoked}},
      {"taken back",
       MakeList(chain.Root, {.Revoked = {&chain.Leaf}, .Reason = kRemoveFromCRL}),
       {}},
      {"missing", {}, {csCRLNotFound}},
      {"expired", MakeList(chain.Root, {.NextUpdate = kNow - 1s}), {csCRLIsNotValid}},
      {"without an end", MakeList(chain.Root, {.NextUpdate = std::nullopt}), {}},
      {"forged", MakeList(impostor), {csInvalidSignature}},
      {"of somebody else",
       MakeList(MakeIssuer("Other")),
       {csCRLIsNotValid, csIssuerNotEqualSubject, csInvalidSignature}},
      {"for issuers", scope("critical,onlyCA:true"), {csCRLIsNotValid}},
      {"for users", scope("critical,onlyuser:true"), {}},
      {"for this point", scope("critical,fullname:URI:http://issuer.example/list.crl"), {}},
      {"for some reasons", scope("critical,onlysomereasons:keyCompromise"), {csCRLNotFound}},
      {"with an unknown meaning",
       MakeList(chain.Root, {.Extensions = {{"1.2.3.4", "critical,DER:0500"}}}),
       {csCRLIsNotValid}},
      {"for another point", scope("critical,fullname:URI:http://other.example"), {csCRLIsNotValid}},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(chain.Check(test.List), test.Expected) << test.Name;
    // Libcrypto only says yes or no, so its yes must match an empty status.
    EXPECT_EQ(IsValidForLibcrypto(chain, test.List), test.Expected.IsEmpty()) << test.Name;
  }
}

TEST(Revocation, AsksAgainForAListThatHasExpired) {
  const TTestChain chain;
  const TBytes old = MakeList(chain.Root, {.Revoked = {&chain.Leaf}, .NextUpdate = kNow - 1s});
  const TBytes fresh = MakeList(chain.Root);
  // The expired list revokes the certificate and the valid one doesn't name it, so an empty status
  // proves that the second question was asked and its answer preferred.
  EXPECT_EQ(chain.Check([&](const std::string&, bool update) { return update ? fresh : old; }),
            TStatus());
}

TEST(Revocation, HoldsByAnOldListUntilANewerOneDiffers) {
  const TTestChain chain;
  constexpr auto kLater = kNow - 12h, kEarlier = kNow - 48h;  // than the old list
  const TBytes old = MakeList(chain.Root, {.Revoked = {&chain.Leaf}, .NextUpdate = kNow - 1s});
  const TStatus revoked = {csCRLIsNotValid, csCertificateIsRevoked};
  // An expired list can still prove a revocation. Only a full list with a later date may lift it:
  // one from 48 hours ago doesn't know of the revocation yet, and one of changes says nothing by
  // its silence about an entry in the full list.
  const struct {
    const char* Name;
    TBytes Newer;
    TStatus Expected;
  } cases[] = {
      {"none", {}, revoked},
      {"from before the revocation", MakeList(chain.Root, {.ThisUpdate = kEarlier}), revoked},
      {"of another kind",
       MakeList(chain.Root, {.Extensions = {kChangesOnly}, .ThisUpdate = kLater}), revoked},
      {"without the certificate", MakeList(chain.Root, {.ThisUpdate = kLater}), {}},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(
        chain.Check([&](const std::string&, bool update) { return update ? test.Newer : old; }),
        test.Expected)
        << test.Name;
  }
  // The reverse doesn't hold: an expired list without the certificate proves nothing, since the
  // revocation may have come later. Without a newer list the result is csCRLNotFound.
  const TBytes harmless = MakeList(chain.Root, {.NextUpdate = kNow - 1s});
  EXPECT_EQ(
      chain.Check([&](const std::string&, bool update) { return update ? TBytes() : harmless; }),
      TStatus{csCRLNotFound});
}

TEST(Revocation, HoldsByTheChangesOfAnOldListUntilANewerOneDiffers) {
  const TTestChain chain({.Extensions = {{"freshestCRL", std::string("URI:") + kDeltaAddress}}});
  const auto old = [&](std::vector<const TMade*> revoked) {
    return MakeList(chain.Root, {.Revoked = revoked, .NextUpdate = kNow - 1s});
  };
  const auto changes = [&](int reason) {
    return MakeList(chain.Root, {.Revoked = {&chain.Leaf},
                                 .Reason = reason,
                                 .Extensions = {kChangesOnly},
                                 .ThisUpdate = kNow - 12h});
  };
  const TBytes good = old({}), bad = old({&chain.Leaf}), revoking = changes(kKeyCompromise),
               freeing = changes(kRemoveFromCRL);
  const TBytes forIssuers =
      MakeList(chain.Root, {.Extensions = {{"issuingDistributionPoint", "critical,onlyCA:true"}},
                            .ThisUpdate = kNow - 6h});
  const TStatus revoked = {csCRLIsNotValid, csCertificateIsRevoked};
  // The full list at hand has expired in each case, while the changes from 12 hours ago are still
  // valid. A revocation in either of them stands until a full list for this kind of certificate,
  // later than both, leaves it out, as the one from 6 hours ago does. Changes that free can't
  // stand in for that list: with `bad` the revocation stays, and with `good` there is no valid
  // full list to build on.
  const struct {
    const char* Name;
    TBytes Old, Changes, Newer;
    TStatus Expected;
  } cases[] = {
      {"none", good, revoking, {}, revoked},
      {"for other certificates", good, revoking, forIssuers, revoked},
      {"without the certificate",
       good,
       revoking,
       MakeList(chain.Root, {.ThisUpdate = kNow - 6h}),
       {}},
      {"none, and changes that free", bad, freeing, {}, revoked},
      {"none, and changes that free whom nobody revoked", good, freeing, {}, {csCRLNotFound}},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(chain.Check([&](const std::string& address, bool update) {
      return address == kDeltaAddress ? test.Changes : update ? test.Newer : test.Old;
    }),
              test.Expected)
        << test.Name;
  }
}

TEST(Revocation, HoldsByAnOldListUntilThatOfAnotherPointDiffers) {
  const TTestChain chain({}, std::string("URI:") + kAddress + ",URI:" + kDeltaAddress);
  const TBytes old = MakeList(chain.Root, {.Revoked = {&chain.Leaf}, .NextUpdate = kNow - 1s});
  // Here kDeltaAddress is simply a second point with a full list. Its list lifts the revocation
  // only if it is later than the expired one of the first point: from 12 hours ago it does, from
  // 48 hours ago it doesn't.
  const auto check = [&](auto otherTime) {
    const TBytes other = MakeList(chain.Root, {.ThisUpdate = otherTime});
    return chain.Check([&](const std::string& address, bool update) {
      return address != kAddress ? other : update ? TBytes() : old;
    });
  };
  EXPECT_EQ(check(kNow - 12h), TStatus());
  EXPECT_EQ(check(kNow - 48h), (TStatus{csCRLIsNotValid, csCertificateIsRevoked}));
}

TEST(Revocation, HoldsByAnOldListUntilNewerOnesDifferForAllReasons) {
  const std::string others = "http://issuer.example/others.crl";
  const TTestChain chain(
      {}, std::string("URI:") + kAddress + ",URI:" + kDeltaAddress + ",URI:" + others);
  const auto forSome = [&](const char* reasons, auto time) {
    return MakeList(chain.Root,
                    {.Extensions = {{"issuingDistributionPoint", reasons}}, .ThisUpdate = time});
  };
  // The two valid lists cover all reasons between them, but that isn't enough. The one for key
  // compromise is from 48 hours ago, before the expired list, and the later one doesn't speak of
  // that reason. The certificate may have been revoked for just this, so the revocation has to
  // stand.
  const std::map<std::string, TBytes> lists = {
      {kAddress, forSome("critical,onlysomereasons:keyCompromise", kNow - 48h)},
      {kDeltaAddress, MakeList(chain.Root, {.Revoked = {&chain.Leaf}, .NextUpdate = kNow - 1s})},
      {others, forSome("critical,DER:30058303073F80", kNow - 12h)}};  // all but that one
  EXPECT_EQ(chain.Check([&](const std::string& address, bool update) {
    return update && address == kDeltaAddress ? TBytes() : lists.at(address);
  }),
            (TStatus{csCRLIsNotValid, csCertificateIsRevoked}));
}

// Lists of the issuer are no secret: whoever answers in its place can send another one.
TEST(Revocation, AsksAgainForAListThatIsNotTheOneWanted) {
  const TTestChain chain;
  // Signed by the issuer and in date, but no full list, so it can't answer the first question. Its
  // signature alone mustn't make it acceptable.
  const TBytes changes = MakeList(chain.Root, {.Extensions = {kChangesOnly}});
  const TBytes full = MakeList(chain.Root, {.Revoked = {&chain.Leaf}});
  EXPECT_EQ(chain.Check([&](const std::string&, bool update) { return update ? full : changes; }),
            TStatus{csCertificateIsRevoked});
  // When the second question brings the changes again, the status tells of an invalid list and not
  // of a missing one.
  EXPECT_EQ(chain.Check(changes), TStatus{csCRLIsNotValid});
}

TEST(Revocation, FollowsTheChangesSinceTheLastFullList) {
  const TTestChain chain({.Extensions = {{"freshestCRL", std::string("URI:") + kDeltaAddress}}});
  // The full list and the changes are both valid here, so the later statement decides: changes can
  // add a revocation that the full list lacks or end one that it has.
  const auto check = [&](bool isListed, int deltaReason, auto deltaTime) {
    const std::map<std::string, TBytes> lists = {
        {kAddress,
         isListed ? MakeList(chain.Root, {.Revoked = {&chain.Leaf}}) : MakeList(chain.Root)},
        {kDeltaAddress,
         MakeList(chain.Root,
                  {.Revoked = {&chain.Leaf}, .Reason = deltaReason, .ThisUpdate = deltaTime})}};
    return chain.Check([&](const std::string& address, bool) { return lists.at(address); });
  };
  EXPECT_EQ(check(false, kKeyCompromise, kNow), TStatus{csCertificateIsRevoked});
  EXPECT_EQ(check(true, kRemoveFromCRL, kNow), TStatus());
  // Changes from before the full list, which somebody may have kept.
  EXPECT_EQ(check(true, kRemoveFromCRL, kNow - 48h), TStatus{csCertificateIsRevoked});
}

// A server that is late with a full list, or silent, would hold up every connection.
TEST(Revocation, AsksForNoFullListBeforeItsTimeWhenTheChangesAreThoseOfALaterOne) {
  const TTestChain chain({.Extensions = {{"freshestCRL", std::string("URI:") + kDeltaAddress}}});
  // The full list has the number 1 and the changes count from number 2, so a later full list must
  // exist. The one at hand is still valid, though, so the two are used together, and a question
  // with `update` set fails the test.
  const TBytes full = MakeList(chain.Root, {.Extensions = {{"2.5.29.20", "DER:020101"}}});
  const TBytes changes = MakeList(
      chain.Root, {.Extensions = {{"2.5.29.27", "critical,DER:020102"}}, .ThisUpdate = kNow - 6h});
  EXPECT_EQ(chain.Check([&](const std::string& address, bool update) {
    EXPECT_FALSE(update) << address;
    return address == kDeltaAddress ? changes : full;
  }),
            TStatus());
}

TEST(Revocation, AsksOnceForTheLaterFullListThatNewChangesCountFrom) {
  const TTestChain chain({.Extensions = {{"freshestCRL", std::string("URI:") + kDeltaAddress}}});
  const auto list = [&](const char* oid, const char* number, TListOptions options) {
    options.Extensions = {{oid, number}};
    return MakeList(chain.Root, options);
  };
  constexpr const char *kNumber = "2.5.29.20", *kBase = "2.5.29.27";
  // The full list has the number 127, and the expired changes that belong to it revoke the
  // certificate. The new changes count from 128 and no longer name it, because the revocation has
  // moved into full list 128. Whoever combines the new changes with list 127 misses it. The number
  // 128 takes two bytes, 00 80, since 80 alone would be negative in DER.
  const std::map<std::string, TBytes> old = {
      {kAddress, list(kNumber, "DER:02017F", {})},
      {kDeltaAddress,
       list(kBase, "critical,DER:02017F", {.Revoked = {&chain.Leaf}, .NextUpdate = kNow - 1s})}};
  const TBytes changes = list(kBase, "critical,DER:02020080", {.ThisUpdate = kNow - 6h});
  const TBytes full =
      list(kNumber, "DER:02020080", {.Revoked = {&chain.Leaf}, .ThisUpdate = kNow - 12h});
  for (const TBytes& published : {full, TBytes()}) {
    std::map<std::string, TBytes> kept = old;
    int questions = 0;
    const auto check = [&] {
      return chain.Check([&](const std::string& address, bool update) {
        if (!update) return kept.at(address);
        ++questions;
        const TBytes& answer = address == kAddress ? published : changes;
        // `kept` behaves like a cache: an answer replaces the list at hand, and a missing answer
        // leaves it in place.
        if (!answer.empty()) kept[address] = answer;
        return answer;
      });
    };
    // If list 128 can't be had, list 127 serves on with the new changes, and neither names the
    // certificate.
    const TStatus expected = published.empty() ? TStatus() : TStatus{csCertificateIsRevoked};
    EXPECT_EQ(check(), expected);
    EXPECT_EQ(check(), expected);
    // The first check asks for newer changes, as the old ones have expired, and then for the full
    // list that these count from. The second check must ask for nothing, even if list 128 never
    // came, or a silent server would delay each connection.
    EXPECT_EQ(questions, 2);
  }
}

// Each of the two points speaks of other reasons.
TEST(Revocation, AsksForTheLaterFullListOfEachPoint) {
  const std::string others = "http://issuer.example/others.crl";
  const std::string otherChanges = "http://issuer.example/changes.crl";
  const TTestChain chain({.Extensions = {{"freshestCRL", "URI:" + std::string(kDeltaAddress) +
                                                             ",URI:" + otherChanges}}},
                         "URI:" + std::string(kAddress) + ",URI:" + others);
  EXPECT_EQ(chain.Check([&](const std::string& address, bool update) {
    // Four addresses: a full list and its changes for key compromise, and the same pair for the
    // other reasons. Lists at hand have the number 1 and newer ones the number 2.
    const bool isFull = address == kAddress || address == others;
    const bool isForOthers = address == others || address == otherChanges;
    TListOptions options{.ThisUpdate = kNow - (update ? 12h : 24h)};
    options.Extensions = {
        {"issuingDistributionPoint",
         isForOthers ? "critical,DER:30058303073F80" : "critical,onlysomereasons:keyCompromise"},
        {isFull ? "2.5.29.20" : "2.5.29.27", update ? "DER:020102" : "DER:020101"}};
    // Only the changes have expired, so they are asked for first. The new ones count from 2, and
    // this is what makes the full lists, still valid, out of date.
    if (!isFull && !update) options.NextUpdate = kNow - 1s;
    // The revocation is only in the newer full list of the second point, so it would be missed if
    // asking again stopped after the first point.
    if (isFull && isForOthers && update) options.Revoked = {&chain.Leaf};
    return MakeList(chain.Root, options);
  }),
            TStatus{csCertificateIsRevoked});
}

TEST(Revocation, IsTakenBackOnlyByTheLatestValidChanges) {
  const TTestChain chain({.Extensions = {{"freshestCRL", std::string("URI:") + kDeltaAddress}}});
  const auto changes = [&](int reason, auto time, auto nextUpdate) {
    return MakeList(
        chain.Root,
        {.Revoked = {&chain.Leaf}, .Reason = reason, .NextUpdate = nextUpdate, .ThisUpdate = time});
  };
  const TBytes none, good = MakeList(chain.Root),
                     bad = MakeList(chain.Root, {.Revoked = {&chain.Leaf}});
  const auto tomorrow = kNow + 24h, justNow = kNow - 1s;
  const TBytes oldRevoking = changes(kKeyCompromise, kNow - 12h, justNow),
               oldFreeing = changes(kRemoveFromCRL, kNow - 12h, justNow);
  // Expired changes may still revoke but not free. Without newer ones, the freeing changes count
  // as not found, and when the same ones come again, as not valid; the entry in the full list
  // holds both times. In the last case valid changes, dated later than the expired ones, do free
  // the certificate.
  const struct {
    const char* Name;
    TBytes Full, Changes, NewerChanges;
    TStatus Expected;
  } cases[] = {
      {"old ones revoke", good, oldRevoking, none, {csCRLIsNotValid, csCertificateIsRevoked}},
      {"old ones don't free", bad, oldFreeing, none, {csCRLNotFound, csCertificateIsRevoked}},
      {"nor when sent again",
       bad,
       oldFreeing,
       oldFreeing,
       {csCRLIsNotValid, csCertificateIsRevoked}},
      {"newer ones do", bad, oldRevoking, changes(kRemoveFromCRL, kNow, tomorrow), {}},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(chain.Check([&](const std::string& address, bool update) {
      return address == kAddress ? test.Full : update ? test.NewerChanges : test.Changes;
    }),
              test.Expected)
        << test.Name;
  }

  // The full list too may say where its changes are.
  constexpr const char* kOwnAddress = "http://issuer.example/own.crl";
  // Now there are two sources of changes: the certificate names kDeltaAddress, and this list names
  // kOwnAddress.
  const TBytes full =
      MakeList(chain.Root, {.Extensions = {{"freshestCRL", std::string("URI:") + kOwnAddress}}});
  const auto check = [&](const TBytes& first, const TBytes& second) {
    const std::map<std::string, TBytes> lists = {
        {kAddress, full}, {kDeltaAddress, first}, {kOwnAddress, second}};
    return chain.Check([&](const std::string& address, bool) { return lists.at(address); });
  };
  const TBytes freed = changes(kRemoveFromCRL, kNow - 12h, tomorrow),
               revokedAgain = changes(kKeyCompromise, kNow - 6h, tomorrow);
  // The revocation from 6 hours ago is later than the release from 12 hours ago. It has to win at
  // either address, so the date decides and not the order in which the sources are asked.
  EXPECT_EQ(check(freed, revokedAgain), TStatus{csCertificateIsRevoked});
  EXPECT_EQ(check(revokedAgain, freed), TStatus{csCertificateIsRevoked});
}

// Else anybody who answers a connection could have us ask servers inside our network.
TEST(Revocation, AsksNobodyAboutAChainThatIsNotTrusted) {
  const TTestChain chain;
  const TCertificatePtr leaf = chain.Leaf.Import();
  TChainCheck check{.Now = kNow};
  // Takes whatever arguments the event has. ADD_FAILURE marks the test as failed but doesn't leave
  // the function, so a null list is still returned.
  check.ObtainCRL = [](const auto&...) -> TCRLPtr {
    ADD_FAILURE() << "asked for a list";
    return nullptr;
  };
  // `false` says that the root isn't trusted. The leaf does name an address, so the untrusted root
  // alone must keep the verification from asking.
  EXPECT_EQ(TVlCertificateChain::VerifyChain({&leaf, 1}, false, check), TStatus{csUntrustedRoot});
}

TEST(VlCRL, TellsWhatIsInIt) {
  const TMade issuer = MakeIssuer("Root");
  // The issuer itself is the second entry, which gives the list two different serial numbers.
  const TMade first = MakeCertificate("first", {.Issuer = &issuer}), second = issuer;
  const TBytes der = MakeList(
      issuer, {.Revoked = {&first, &second}, .Reason = kKeyCompromise, .NextUpdate = kNow});
  const unsigned char* position = der.data();
  const std::unique_ptr<X509_CRL, TFree<X509_CRL_free>> judge(
      d2i_X509_CRL(nullptr, &position, static_cast<long>(der.size())));
  const TCRLPtr list = TVlCRL::Import(der);

  // Libcrypto returns the version as it is encoded, counted from 0, so its 1 is version 2.
  EXPECT_EQ(list->GetVersion(), X509_CRL_get_version(judge.get()) + 1);
  EXPECT_EQ(list->GetIssuer(), "Root");
  const ASN1_BIT_STRING* signature = nullptr;
  X509_CRL_get0_signature(judge.get(), &signature, nullptr);
  EXPECT_EQ(AsText(list->GetSignature()),
            std::string_view(reinterpret_cast<const char*>(signature->data),
                             static_cast<std::size_t>(signature->length)));
  EXPECT_EQ(list->GetSignatureAlgorithm().Algorithm.GetValue(), "1.2.840.10045.4.3.2");

  std::vector<std::string> numbers;
  for (const TVlRevokedCertificate& entry : list->GetRevokedCertificates()) {
    numbers.push_back(entry.GetSerialNumber());
    EXPECT_EQ(entry.GetRevocationDate(), kNow);
    const auto extensions = entry.GetExtensions();
    ASSERT_EQ(extensions.GetCount(), 1u);
    EXPECT_EQ(extensions[0].GetText(), "CRL Reason: Key Compromise");
  }
  // The numbers must come out in the order in which the entries were put in.
  EXPECT_EQ(numbers, (std::vector<std::string>{first.Import()->GetSerialNumber(),
                                               second.Import()->GetSerialNumber()}));
}

// In a list for several issuers, an entry is of the one that was named last, at first of the list's
// own (RFC 5280, 5.3.3).
TEST(VlCRL, TellsEqualSerialNumbersApartByTheirIssuers) {
  const std::string numberAndTime = "020105170D3236303130313030303030305A";
  const auto withReason = [&](const std::string& code) {
    return "3020" + numberAndTime + "300C300A0603551D1504030A01" + code;
  };
  const std::string ofOther =
      "3033" + numberAndTime + "301F301D0603551D1D04163014A4123010310E300C06035504030C056F74686572";
  // Four entries with the serial number 5. The first two name no issuer and so belong to the
  // list's own, the third names "other" and gives no reason, and the fourth names nobody and
  // therefore still belongs to "other".
  const TBytes list = HexToBytes(withReason("01") + withReason("04") + ofOther + withReason("05"));
  const TRevokedEntries entries(list);
  const auto find = [&](const char* issuer) {
    TVlDistinguishedName own, asked;
    own.AddAttribute("2.5.4.3", "own", TVlASN1DataType::dtUTF8String);
    asked.AddAttribute("2.5.4.3", issuer, TVlASN1DataType::dtUTF8String);
    return entries.Find(TBytes{5}, asked, own);
  };
  // The first entry that fits decides: code 1 and not 4 for "own", and for "other" the entry
  // without a reason, not the one with code 5 behind it. A "third" issuer has no entry, although
  // the number occurs four times.
  EXPECT_EQ(find("own"), TVlCRLReason::crKeyCompromise);
  EXPECT_EQ(find("other"), TVlCRLReason::crUnspecified);
  EXPECT_EQ(find("third"), std::nullopt);
}

// SEQUENCE {...} with a length of four bytes
TBytes Wrap(std::uint8_t tag, const TBytes& content) {
  // 0x84 says that four bytes of length follow, highest first. The contents wrapped here are over
  // 25 million bytes, more than three bytes can count (16,777,215), so this is also the shortest
  // form, as DER demands.
  const auto size = static_cast<std::uint32_t>(content.size());
  TBytes element = {tag,
                    0x84,
                    static_cast<std::uint8_t>(size >> 24),
                    static_cast<std::uint8_t>(size >> 16),
                    static_cast<std::uint8_t>(size >> 8),
                    static_cast<std::uint8_t>(size)};
  element.insert(element.end(), content.begin(), content.end());
  return element;
}

TEST(VlCRL, FindsOneSerialNumberAmongAMillionAtOnce) {
  const TMade issuer = MakeIssuer("Root");
  const TMade listed = MakeCertificate("listed", {.Issuer = &issuer});
  const TMade other = MakeCertificate("other", {.Issuer = &issuer});
  const TBytes one = MakeList(issuer, {.Revoked = {&listed}});

  // The entry of the small list, once more behind a million others.
  TDerReader frame(TDerReader(one).Read().Content);
  // The signed part of the list. What `frame` still has after it, the algorithm and the signature,
  // is copied behind the new content below.
  const TDerElement content = frame.Read();
  TBytes start, entries;
  TDerReader fields(content.Content);
  for (int i = 0; i < 5; ++i) {  // version to nextUpdate
    const TByteView field = fields.Read().Encoded;
    start.insert(start.end(), field.begin(), field.end());
  }
  const TByteView entry = fields.Read().Content;
  // An entry has 2 bytes of header and 23 of content: 2 + 6 for the serial number and 2 + 13 for
  // the time.
  constexpr std::size_t kCount = 1'000'000, kSize = 25;
  entries.reserve(kCount * kSize + entry.size());
  entries.resize(kCount * kSize);
  for (std::size_t i = 0; i < kCount; ++i) {
    // One byte more than an entry, for the zero that snprintf appends; memcpy leaves it out.
    char filler[kSize + 1];
    // The six digits themselves are the bytes of the serial number, so entry 42 has the number
    // "000042", and 999999 still fits. The literal is split after \x0D because the digits of the
    // date would otherwise be read as part of the escape.
    std::snprintf(filler, sizeof(filler),
                  "\x30\x17\x02\x06%06zu\x17\x0D"
                  "260101000000Z",
                  i);
    std::memcpy(&entries[i * kSize], filler, kSize);
  }
  // The wanted entry comes last, so a search from the front has to pass all the others.
  entries.insert(entries.end(), entry.begin(), entry.end());
  const TBytes list = Wrap(0x30, entries);
  start.insert(start.end(), list.begin(), list.end());
  TBytes whole = Wrap(0x30, start);
  while (!frame.AtEnd()) {
    const TByteView field = frame.Read().Encoded;
    whole.insert(whole.end(), field.begin(), field.end());
  }
  // The signature no longer fits the content, which doesn't matter here: the test imports and
  // searches the list but never verifies it.
  const TCRLPtr crl = TVlCRL::Import(Wrap(0x30, whole));
  const TCertificatePtr revoked = listed.Import(), valid = other.Import();
  EXPECT_EQ(crl->FindRevocation(*revoked), TVlCRLReason::crUnspecified);

  EXPECT_EQ(std::ranges::distance(crl->GetRevokedCertificates()), kCount + 1);

  // The clock starts after the import and a first search, so work that is done only once isn't
  // measured.
  const auto began = std::chrono::steady_clock::now();
  // The worst case, a number that isn't there. The limit leaves a millisecond for each search,
  // while reading through all the entries would mean 25 million bytes every time.
  for (int i = 0; i < 1000; ++i) EXPECT_FALSE(crl->FindRevocation(*valid));
  EXPECT_LT(std::chrono::steady_clock::now() - began, 1s) << "a thousand questions";
}

TEST(VlCRL, IsNoneWithoutADate) {
  // No algorithm, no name, and an empty time
  const TBytes list = {0x30, 0x0D, 0x30, 0x06, 0x30, 0x00, 0x30, 0x00,
                       0x17, 0x00, 0x30, 0x00, 0x03, 0x01, 0x00};
  try {
    TVlCRL::Import(list);
    FAIL();
  } catch (const EVlError& error) {
    // The empty time has to be reported as a malformed list. Another kind of exception would pass
    // this handler and fail the test.
    EXPECT_EQ(error.ErrorCode, TVlErrorCode::seWrongCRLContext);
  }
}

}  // namespace
}  // namespace vornask
