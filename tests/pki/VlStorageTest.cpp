#include <gtest/gtest.h>

#include <fstream>
#include <future>
#include <thread>

#include "../pubkey/HeapSearch.h"
#include "ErrorOf.h"
#include "TemporaryStorage.h"
#include "TestAuthority.h"
#include "foundation/Stream.h"
#include "foundation/VlErrors.h"
#include "pki/SystemRootStore.h"
#include "pki/VlStorage.h"
#include "pki/VlUser.h"

namespace vornask {
namespace {

using enum TVlErrorCode;
namespace fs = std::filesystem;

std::shared_ptr<const TVlKey> NewKey() {
  return std::make_shared<const TVlKey>(TVlKey::GenerateEC(TVlECName::secp256r1));
}

std::string ReadText(const fs::path& file) {
  std::ifstream stream(file);
  return {std::istreambuf_iterator<char>(stream), {}};
}

TEST(VlStorage, KeepsEachItemInAFile) {
  TTemporaryStorage directory;
  const auto key = NewKey();
  const TMade made = MakeCertificate("server");
  TVlFileStorage& storage = directory.Open("secret");
  storage.GetKeys().Add("own", key);
  storage.GetCertificates().Add("server", made.Import());
  storage.GetCertificates().Rename("server", "renamed");

  TVlFileStorage& again = directory.Open("secret");
  EXPECT_TRUE(again.GetKeys().ItemByName("OWN")->IsEqual(*key));
  EXPECT_TRUE(again.GetCertificates().ItemByName("renamed")->IsEqual(*made.Import()));
  EXPECT_EQ(again.GetCertificates().GetNames(), std::vector<std::string>{"renamed"});
  EXPECT_EQ(fs::status(directory.GetPath() / "own.key").permissions(),
            fs::perms::owner_read | fs::perms::owner_write);
  EXPECT_TRUE(again.GetCertificates().ContainsEqual(*made.Import()));
  EXPECT_FALSE(again.GetKeys().ContainsEqual(*NewKey()));
  EXPECT_EQ(again.GetKeys().IndexOfItem(again.GetKeys().GetItem(0)), 0u);
  EXPECT_EQ(again.GetKeys().IndexOfItem(key), std::nullopt);
  again.GetKeys().Remove("own");
  EXPECT_FALSE(fs::exists(directory.GetPath() / "own.key"));

  EXPECT_EQ(ErrorOf([&] { again.GetCertificates().Add("Renamed", made.Import()); }),
            seDuplicateObjName);
  EXPECT_EQ(ErrorOf([&] { again.GetCertificates().CheckName(""); }), seObjNameMissing);
  EXPECT_EQ(ErrorOf([&] { again.GetCertificates().ItemByName("server"); }), seObjectNotFound);
}

TEST(VlStorage, GivesItsSettingsToAnother) {
  TTemporaryStorage directory;
  TVlFileStorage& storage = directory.Open("secret");
  storage.SetExtension(TItemKind::ikKey, "pem");
  storage.SetAlgorithm(TVlSymmetricAlgorithm::saAES256_cbc);
  storage.SetStoreUserPassword(false);
  storage.GetKeys().Add("own", NewKey());
  storage.SetReadOnly(true);

  TVlFileStorage other;
  EXPECT_EQ(other.GetKeys().GetCount(), 0u);
  storage.AssignTo(other);
  EXPECT_NE(other.GetKeys().ItemByName("own"), nullptr);
  EXPECT_EQ(other.GetItemFileName(TItemKind::ikKey, "own"), directory.GetPath() / "own.pem");
  EXPECT_EQ(other.GetPassword(), "secret");
  EXPECT_EQ(other.GetAlgorithm(), TVlSymmetricAlgorithm::saAES256_cbc);
  EXPECT_FALSE(other.GetStoreUserPassword());
  EXPECT_TRUE(other.GetReadOnly());
}

// Files of others bring names along.
TEST(VlStorage, WritesNowhereElse) {
  TTemporaryStorage directory;
  for (const std::string& name : {std::string("../outside"), std::string("/tmp/outside"),
                                  std::string("a\0b", 3), std::string()})
    EXPECT_TRUE(ErrorOf([&] { directory.Open().GetKeys().Add(name, NewKey()); })) << name;
}

TEST(VlStorage, ReadsAnItemOnlyWhenAskedForIt) {
  TTemporaryStorage directory;
  directory.Open().GetCertificates().Add("good", MakeCertificate("server").Import());
  std::ofstream(directory.GetPath() / "broken.crt") << "no certificate";
  std::ofstream(directory.GetPath() / "empty.crt");
  std::ofstream(directory.GetPath() / "other.CRT") << "whose name isn't one of ours";
  TVlFileStorage& storage = directory.Open();
  EXPECT_EQ(storage.GetCertificates().GetCount(), 3u);
  EXPECT_NE(storage.GetCertificates().FindItem("good"), nullptr);
  EXPECT_EQ(ErrorOf([&] { storage.GetCertificates().FindItem("broken"); }), seWrongCertContext);
  EXPECT_EQ(ErrorOf([&] { storage.GetCertificates().FindItem("empty"); }), seObjectNotFound);
  const auto good = storage.GetCertificates().FindItem("good");
  EXPECT_EQ(storage.FindCertificatesBySubject(good->GetSubjectName()).size(), 1u);
}

TEST(VlStorage, ChangesNothingWhenReadOnlyButGivesACertificateItsKey) {
  TVlMemoryStorage storage;
  storage.SetReadOnly(true);
  EXPECT_EQ(ErrorOf([&] { storage.GetKeys().Add("key", NewKey()); }), seChangingReadOnlyStorage);

  TTemporaryStorage directory;
  const TMade made = MakeCertificate("server");
  directory.Open().GetCertificates().Add("server", made.Import());
  TVlFileStorage& files = directory.Open();
  files.SetReadOnly(true);
  const TCertificatePtr certificate = files.GetCertificates().ItemByName("server");
  const TVlKey key(EVP_PKEY_dup(made.Key.get()));
  files.GetCertificates().SetItem("server", certificate->WithPrivateKey(key));
  EXPECT_TRUE(files.GetCertificates().ItemByName("server")->GetKey().GetIsPrivate());
}

TEST(VlStorage, ChangesThePasswordOfAllItemsOrOfNone) {
  TTemporaryStorage directory;
  const auto key = NewKey();
  directory.Open("old").GetKeys().Add("first", key);
  directory.Open("other").GetKeys().Add("second", NewKey());
  EXPECT_THROW(directory.Open("old").ChangePassword("new"), EVlError);
  EXPECT_TRUE(directory.Open("old").GetKeys().ItemByName("first")->IsEqual(*key));

  directory.Open("old").GetKeys().Remove("second");
  directory.Open("new").GetKeys().Add("second", NewKey());  // as an interrupted change leaves it
  directory.Open("new").GetUsers().Add("berta", std::make_shared<const TVlUser>());
  directory.Open("old").GetUsers().Add("anna", std::make_shared<const TVlUser>());
  directory.Open("old").ChangePassword("new");
  EXPECT_TRUE(directory.Open("new").GetKeys().ItemByName("first")->IsEqual(*key));
  EXPECT_NE(directory.Open("new").GetKeys().ItemByName("second"), nullptr);
  EXPECT_NE(directory.Open("new").GetUsers().ItemByName("anna"), nullptr);
  EXPECT_NE(directory.Open("new").GetUsers().ItemByName("berta"), nullptr);
  EXPECT_THROW(directory.Open("old").GetUsers().ItemByName("anna"), EVlError);

  TVlFileStorage& storage = directory.Open("new");
  fs::create_directory(directory.GetPath() / "anna.usr.old-password");  // where a copy shall go
  EXPECT_THROW(storage.ChangePassword("newer"), EStreamError);
  EXPECT_EQ(storage.GetPassword(), "new");
  EXPECT_TRUE(directory.Open("new").GetKeys().ItemByName("first")->IsEqual(*key));
  EXPECT_EQ(std::distance(fs::directory_iterator(directory.GetPath()), {}), 4);
}

TEST(VlStorage, ChangesThePasswordOfWhatOthersHaveStored) {
  TTemporaryStorage directory;
  TVlFileStorage& storage = directory.Open("old");
  storage.GetKeys().Add("own", NewKey());
  TVlFileStorage second(directory.GetPath().string());
  second.SetPassword("old");
  const auto renewed = NewKey(), added = NewKey();
  second.GetKeys().SetItem("own", renewed);
  second.GetKeys().Add("other", added);
  std::ofstream(directory.GetPath() / "own.key.old") << "a copy of the user's";
  storage.ChangePassword("new");
  EXPECT_TRUE(directory.Open("new").GetKeys().ItemByName("own")->IsEqual(*renewed));
  EXPECT_TRUE(directory.Open("new").GetKeys().ItemByName("other")->IsEqual(*added));
  EXPECT_TRUE(fs::exists(directory.GetPath() / "own.key.old"));
}

TEST(VlStorage, ChangesThePasswordForOneAtATime) {
  TTemporaryStorage directory;
  const std::vector<std::string> names = {"a", "b", "c", "d"};
  for (const std::string& name : names) directory.Open("old").GetKeys().Add(name, NewKey());
  const auto change = [&](const char* newPassword) {
    TVlFileStorage storage(directory.GetPath().string());
    storage.SetPassword("old");
    storage.ChangePassword(newPassword);
  };
  auto one = std::async(std::launch::async, change, "one"),
       other = std::async(std::launch::async, change, "other");
  const bool isOne = !ErrorOf([&] { one.get(); }), isOther = !ErrorOf([&] { other.get(); });
  EXPECT_NE(isOne, isOther);
  TVlFileStorage& storage = directory.Open(isOne ? "one" : "other");
  for (const std::string& name : names) EXPECT_NO_THROW(storage.GetKeys().ItemByName(name)) << name;
}

TEST(VlStorage, RemovesNothingInTheMiddleOfAPasswordChange) {
  TTemporaryStorage directory;
  for (const char* name : {"a", "b", "c", "d"}) directory.Open("old").GetKeys().Add(name, NewKey());
  TVlFileStorage& storage = directory.Open("old");
  auto change = std::async(std::launch::async, [&] { storage.ChangePassword("new"); });
  change.wait_for(std::chrono::milliseconds(20));
  TVlFileStorage(directory.GetPath().string()).GetKeys().Remove("a");
  EXPECT_NO_THROW(change.get());
  TVlFileStorage& changed = directory.Open("new");
  EXPECT_EQ(changed.GetKeys().GetCount(), 3u);

  change = std::async(std::launch::async, [&] { changed.ChangePassword("newer"); });
  change.wait_for(std::chrono::milliseconds(20));
  TVlFileStorage(directory.GetPath().string()).DeleteStorage();
  EXPECT_NO_THROW(change.get());
  EXPECT_FALSE(fs::exists(directory.GetPath()));
}

TEST(VlStorage, EncryptsAKeyThatIsSetAgainUnderANewPassword) {
  TTemporaryStorage directory;
  TVlFileStorage& storage = directory.Open();
  storage.GetKeys().Add("own", NewKey());
  storage.SetPassword("secret");
  storage.GetKeys().SetItem("own", storage.GetKeys().ItemByName("own"));
  EXPECT_TRUE(
      ReadText(directory.GetPath() / "own.key").starts_with("-----BEGIN ENCRYPTED PRIVATE KEY"));
}

TEST(VlStorage, SaysWhatTheFileSystemRefuses) {
  TTemporaryStorage directory;
  const fs::path file = directory.GetPath() / "file";
  std::ofstream(file) << "no directory";
  TVlFileStorage storage(file.string());
  EXPECT_THROW(storage.GetKeys().Add("own", NewKey()), EStreamError);

  TVlFileStorage& other = directory.Open();
  other.GetKeys().Add("own", NewKey());
  fs::remove(directory.GetPath() / "own.key");
  fs::create_directories(directory.GetPath() / "own.key/full");
  EXPECT_THROW(other.GetKeys().Remove("own"), EStreamError);
}

TEST(VlStorage, SaysWhyItHasNoKeyForACertificate) {
  TTemporaryStorage directory;
  const TMade made = MakeCertificate("server");
  const TCertificatePtr certificate = made.Import();
  const auto key = std::make_shared<const TVlKey>(EVP_PKEY_dup(made.Key.get()));
  directory.Open("secret").GetKeys().Add("own", key);
  EXPECT_EQ(ErrorOf([&] { directory.Open("wrong").WithStoredKey(certificate); }), seBadKeyData);
  EXPECT_EQ(ErrorOf([&] { directory.Open().WithStoredKey(certificate); }), sePasswordNotSpecified);

  directory.Open("other").GetKeys().Add("another", NewKey());  // which doesn't matter
  EXPECT_TRUE(directory.Open("secret").WithStoredKey(certificate)->GetKey().GetIsPrivate());
}

TEST(VlStorage, HasACopyOnceItsPasswordIsRight) {
  TTemporaryStorage directory;
  directory.Open("right").GetKeys().Add("own", NewKey());
  TVlFileStorage& storage = directory.Open("wrong");
  EXPECT_EQ(storage.GetReadOnlyCopy(), nullptr);
  storage.SetPassword("right");
  const auto copy = storage.GetReadOnlyCopy();
  EXPECT_NE(copy, nullptr);
  EXPECT_EQ(storage.GetReadOnlyCopy(), copy);
}

TEST(VlStorage, ImportsAllCertificatesOfAText) {
  std::string text;
  for (const char* name : {"one", "two"}) {
    const TBytes pem = MakeCertificate(name).Import()->Export(TVlCertificateEncoding::cfPEM);
    text.append("a comment\n").append(pem.begin(), pem.end());
  }
  const TSecretBytes key = NewKey()->ExportTo(TVlKeyFormat::kfPKCS8, false);
  text.append(key.begin(), key.end());
  TVlMemoryStorage storage;
  storage.ImportCertificates({}, "ca");
  EXPECT_EQ(storage.GetCertificates().GetCount(), 0u);
  storage.ImportCertificates(AsBytes(text), "ca");
  EXPECT_EQ(storage.GetCertificates().ItemByName("ca0")->GetSubject(), "one");
  EXPECT_EQ(storage.GetCertificates().ItemByName("ca1")->GetSubject(), "two");
}

TEST(VlStorage, LetsUsersInByPasswordOrKey) {
  TTemporaryStorage directory;
  const auto key = NewKey();
  const auto add = [&](bool storePassword) {
    TVlUser user;
    user.Authentications = {TVlUserAuthentication::uaPassword, TVlUserAuthentication::uaPublicKey};
    user.SetPassword("Geheim");
    user.Key = *key;
    user.HomePath = "/home/anna";
    user.ExtData = "of the application";
    TVlFileStorage& storage = directory.Open("secret");
    storage.SetStoreUserPassword(storePassword);
    storage.GetUsers().SetItem("anna", std::make_shared<const TVlUser>(user));
  };
  for (const bool storePassword : {true, false}) {
    add(storePassword);
    TVlFileStorage& storage = directory.Open("secret");
    const auto accepts = [&](const char* name, const char* password) {
      TVlSSHClientInfo client;
      client.UserName = name;
      bool accept = true;
      storage.CheckUserPass(client, password, accept);
      return accept && client.HomePath == "/home/anna" && client.ExtData == "of the application";
    };
    EXPECT_TRUE(accepts("anna", "Geheim"));
    EXPECT_FALSE(accepts("anna", "geheim"));
    EXPECT_FALSE(accepts("anna", ""));
    EXPECT_FALSE(accepts("otto", "Geheim"));
    EXPECT_EQ(storage.GetUsers().ItemByName("anna")->GetPassword().empty(), !storePassword);

    TVlSSHClientInfo client;
    client.UserName = "anna";
    bool isOwn = true, isOther = true;
    storage.CheckUserKey(client, *key, isOwn);
    storage.CheckUserKey(client, *NewKey(), isOther);
    EXPECT_TRUE(isOwn);
    EXPECT_FALSE(isOther);
  }
  EXPECT_TRUE(ReadText(directory.GetPath() / "anna.usr").starts_with("CME2"));
  directory.Open("secret").GetUsers().Rename("anna", "berta");
  EXPECT_NE(directory.Open("secret").GetUsers().ItemByName("berta"), nullptr);
  EXPECT_EQ(directory.Open("secret").GetUsers().GetCount(), 1u);
}

TEST(VlStorage, LetsNobodyInWhoseUserCannotBeRead) {
  TTemporaryStorage directory;
  std::ofstream(directory.GetPath() / "anna.usr") << "no user";
  TVlSSHClientInfo client;
  client.UserName = "anna";
  bool byPassword = true, byKey = true;
  EXPECT_THROW(directory.Open().CheckUserPass(client, "Geheim", byPassword), EVlError);
  EXPECT_THROW(directory.Open().CheckUserKey(client, *NewKey(), byKey), EVlError);
  EXPECT_FALSE(byPassword || byKey);
}

TEST(VlStorage, ReplacesWhatAnotherHasStoredOnlyWhenAskedTo) {
  TTemporaryStorage directory;
  TVlFileStorage& storage = directory.Open();
  EXPECT_EQ(storage.GetKeys().GetCount(), 0u);
  storage.GetUsers().Add("anna", std::make_shared<const TVlUser>());
  TVlFileStorage second(directory.GetPath().string());
  const auto key = NewKey(), renewed = NewKey();
  second.GetKeys().Add("own", key);
  EXPECT_EQ(ErrorOf([&] { storage.GetKeys().Add("own", renewed); }), seObjectAlreadyExists);
  second.Invalidate();
  EXPECT_TRUE(second.GetKeys().ItemByName("own")->IsEqual(*key));
  storage.GetKeys().SetItem("own", renewed);
  second.Invalidate();
  EXPECT_TRUE(second.GetKeys().ItemByName("own")->IsEqual(*renewed));
  TVlUser berta;
  berta.HomePath = "/home/berta";
  second.GetUsers().Add("berta", std::make_shared<const TVlUser>(berta));
  EXPECT_EQ(ErrorOf([&] { storage.GetUsers().Rename("anna", "berta"); }), seObjectAlreadyExists);
  EXPECT_EQ(directory.Open().GetUsers().ItemByName("berta")->HomePath, "/home/berta");
  EXPECT_NE(directory.Open().GetUsers().FindItem("anna"), nullptr);
}

// SHA-1 of "correct horse battery staple", as sha1sum has it
constexpr std::string_view kPassword = "correct horse battery staple",
                           kPasswordHash = "abf7aad6438836dbe526aa231abde2d0eef74d42";

TEST(VlUser, KeepsItsPasswordWhenItIsSetAgain) {
  TVlUser user;
  user.Authentications = {TVlUserAuthentication::uaPassword};
  user.SetPassword(kPassword);
  user.SetPassword(user.GetPassword());
  TVlSSHClientInfo client;
  EXPECT_TRUE(user.CheckUserPass(client, kPassword));

  user = TVlUser::ReadUserRecord(user.WriteUserRecord("anna", false), "anna");
  user.SetPassword(user.GetPassword());
  EXPECT_TRUE(user.CheckUserPass(client, kPassword));
  EXPECT_FALSE(user.CheckUserPass(client, ""));
}

TEST(VlUser, LeavesNoPasswordInMemory) {
  {
    TVlUser user;
    user.SetPassword(kPassword);
    const TVlUser copy = user;
    EXPECT_EQ(copy.GetHashPassword(), kPasswordHash);
    user.SetPassword("another");
  }
  EXPECT_EQ(test::CountInHeap(kPassword.substr(kPassword.size() / 2)), 0);
  EXPECT_EQ(test::CountInHeap(kPasswordHash.substr(kPasswordHash.size() / 2)), 0);
}

TEST(VlUser, IsReadFromTheFirstVersionOfItsRecord) {
  const std::string record(
      "\x01"
      "\0\0\0\4anna"
      "\0\1\0"
      "\0\0\0\6Geheim"
      "\0"
      "\0\0",  // left over, and too short for anything
      1 + 8 + 3 + 10 + 1 + 2);
  const TVlUser user = TVlUser::ReadUserRecord(AsBytes(record), "anna");
  TVlSSHClientInfo client;
  EXPECT_TRUE(user.CheckUserPass(client, "Geheim"));
  EXPECT_EQ(user.SSHChannelPermissions, kAllSSHChannelPermissions);
  EXPECT_EQ(ErrorOf([&] { TVlUser::ReadUserRecord(AsBytes(record), "otto"); }), seWrongDataFormat);
}

TEST(VlStorage, ServesManyThreads) {
  TTemporaryStorage directory;
  std::vector<TMade> issuers;
  for (int i = 0; i < 4; ++i) issuers.push_back(MakeIssuer("Root " + std::to_string(i)));
  for (const TMade& issuer : issuers) {
    const TCertificatePtr certificate = issuer.Import();
    directory.Open().GetCertificates().Add(certificate->GetSubject(), certificate);
  }
  TVlFileStorage& storage = directory.Open();
  const auto work = [&](int number) {
    const std::string own = "own" + std::to_string(number);
    for (int round = 0; round < 50; ++round) {
      const TCertificatePtr issuer = issuers[static_cast<std::size_t>(round % 4)].Import();
      const auto found = storage.FindCertificatesBySubject(issuer->GetSubjectName());
      ASSERT_EQ(found.size(), 1u);
      EXPECT_TRUE(found[0]->GetIsSelfSigned());
      EXPECT_GT(found[0]->GetExtensions().GetCount(), 0u);
      SystemRootStore().FindCertificatesBySubject(issuer->GetSubjectName());
      if (round % 10 != 0) continue;
      storage.GetCertificates().SetItem(own, MakeCertificate(own).Import());
      if (round == 20) storage.Invalidate();
      storage.GetCertificates().Remove(own);
    }
  };
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i) threads.emplace_back(work, i);
}

}  // namespace
}  // namespace vornask
