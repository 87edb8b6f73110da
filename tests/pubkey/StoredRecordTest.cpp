/*
 * Checks two layers that kept keys pass through: a key record, which turns a TVlKey into bytes,
 * and a stored record, which wraps bytes in a line of text, encrypted if there is a password.
 * Fixed records pin down the form, and round trips cover other ciphers, lengths and kinds of key.
 * The last test joins both layers and lets TVlKey::ImportFrom read the result.
 */
#include <gtest/gtest.h>

#include <string>

#include "KeyFiles.h"
#include "foundation/VlErrors.h"
#include "pubkey/KeyRecord.h"
#include "pubkey/StoredRecord.h"

namespace vornask {
namespace {

using enum TVlSymmetricAlgorithm;

TSecretBytes Secret(std::string_view text) { return {text.begin(), text.end()}; }

// The records were made with Python's hashlib, and encrypted ones by
//   openssl enc -des-ede3-cbc -nopad -iv 0 -K sha1("password"), with zeros behind it
TEST(StoredRecord, ReadsEveryVersion) {
  const struct {
    const char *Record, *Password;
  } cases[] = {{"CMP1c2l4dGVlbiBsZXR0ZXJzISL7bZaA45ZNF+rvlmwhrl6c/rLg\n", ""},
               {"CMK6b4k9gNErcsCoNEJ9BLPiNCL2mQeX75JXZ+mpiopylg9a/xYa\n", ""},
               {"CMB8tI7BzBllk6xKzA5/nl+wpa2LAID7IJMUEoRyLTQpe0USc0n4\n", "password"},
               {"CMH3pE9MwOvun8wQvA8/xy+xzvF6iGqH72ZCH+cndcmxtk6g/xAo\n", "password"},
               {"CMK6b4k9gNErcsCoNEJ9BLPiNCL2mQeX75JXZ+mpiopylg9a/xYa\n", "password"}};
  // The last case gives a password for a record that isn't encrypted, which must not hinder its
  // reading.
  for (const auto& c : cases)
    EXPECT_EQ(ReadStoredRecord(AsBytes(c.Record), saTripleDES_cbc, c.Password),
              Secret("sixteen letters!"))
        << c.Record;
  const TBytes written =
      WriteStoredRecord(AsBytes("sixteen letters!"), saTripleDES_cbc, "password");
  // cases[3] is the encrypted record of version 2, so the index has to follow when cases are added
  // before it. Text can be compared only because the same payload and password give the same
  // record each time.
  EXPECT_EQ(std::string(written.begin(), written.end()), cases[3].Record);
}

TEST(StoredRecord, KeepsPayloadsOfAnyLengthInEveryCipher) {
  for (const auto cipher : {saAES256_ctr, saAES192_cbc, saBlowfish_cbc, saCast128_cbc}) {
    // Blocks have 8 bytes in Blowfish and CAST-128 and 16 in AES: 5 is less than a block, and 100
    // is a multiple of neither.
    for (const std::size_t size : {5u, 8u, 16u, 100u}) {
      const TSecretBytes payload(size, 0x5A);
      const TBytes record = WriteStoredRecord(payload, cipher, "password");
      EXPECT_EQ(ReadStoredRecord(record, cipher, "password"), payload);
      EXPECT_THROW(ReadStoredRecord(record, cipher, "other"), EVlError);
      EXPECT_THROW(ReadStoredRecord(record, cipher, ""), EVlError);
    }
  }
}

TEST(StoredRecord, IsRefusedWhenItIsNotIntact) {
  for (const std::string record : {"CMP2", "CMP3AAAA", "CMP2AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA",
                                   "CMP2AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA"})
    EXPECT_THROW(ReadStoredRecord(AsBytes(record), saTripleDES_cbc, ""), EVlError) << record;
}

TEST(KeyRecord, HoldsKeysOfEveryKind) {
  for (const char* file : {"rsa.pem", "dsa.pem", "ec.pem", "ed25519.pem", "rsa-public.pem"}) {
    SCOPED_TRACE(file);
    const TVlKey key = test::ReadKey(file);
    const TSecretBytes record = WriteKeyRecord(key);
    const TVlKey again = ReadKeyRecord(record);
    EXPECT_TRUE(again.IsEqual(key));
    // IsEqual also holds between a private key and its public half, so it wouldn't show that the
    // private part was lost.
    EXPECT_EQ(again.GetIsPrivate(), key.GetIsPrivate());
    // Storages kept keys in this form once.
    const TBytes stored = WriteStoredRecord(record, saAES256_cbc, "password");
    EXPECT_TRUE(TVlKey::ImportFrom(stored, "password", saAES256_cbc).IsEqual(key));
  }
  EXPECT_THROW(ReadKeyRecord(TBytes{2, 0, 0}), EVlError);
}

}  // namespace
}  // namespace vornask
