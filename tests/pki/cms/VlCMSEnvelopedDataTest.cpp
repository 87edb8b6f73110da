/*
 * Checks enveloped messages in both directions against the openssl program, and then the behaviour
 * that openssl can't show. A message is made by SetData or SetDataStream, one Encrypt for each
 * recipient, and Encode; it is read by Decode or DecodeStream followed by Decrypt or
 * DecryptToStream. Errors are compared by code through ErrorOf, which yields nullopt when nothing
 * is thrown. The tests that need the program skip themselves where it isn't installed.
 */
#include <algorithm>
#include <set>

#include "People.h"
#include "pki/cms/VlCMSEnvelopedData.h"

namespace vornask {
namespace {

using namespace test;
using enum TVlErrorCode;
using enum TVlSymmetricAlgorithm;
using enum TVlCMSEncoding;
using enum TVlCMSSubjectIdentifierType;

constexpr std::size_t kChunkSize = TVlCMSContentInfo::kChunkSize;

// The i / 256 term shifts the pattern by one for each 256 bytes: byte 0 is 0 and byte 256 is 1.
// Blocks that are swapped, lost or repeated therefore show up in a comparison.
TBytes SomeBytes(std::size_t size) {
  TBytes bytes(size);
  for (std::size_t i = 0; i < size; ++i) bytes[i] = static_cast<std::uint8_t>(i * 31 + i / 256);
  return bytes;
}

TVlCMSEnvelopedData Decode(const TBytes& message) {
  TVlCMSEnvelopedData data;
  data.Decode(TVlCMSData::DecodeBytes(message));
  return data;
}

TBytes Enveloped(const TBytes& text, TVlSymmetricAlgorithm algorithm = saAES256_cbc) {
  TVlCMSEnvelopedData data;
  data.SetData(text, algorithm);
  data.Encrypt({ReadPerson("rsa")});
  return data.Encode();
}

TEST(VlCMSEnvelopedData, IsOpenedByOpenSSL) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  const TWorkbench bench;
  // Around the ends of the chunks in which streams are read.
  const std::pair<TVlSymmetricAlgorithm, std::size_t> cases[] = {
      {saTripleDES_cbc, 0},           {saAES128_cbc, 16},         {saAES192_cbc, 1},
      {saAES256_cbc, kChunkSize - 1}, {saAES256_cbc, kChunkSize}, {saAES256_cbc, kChunkSize + 1}};
  for (const auto& [algorithm, size] : cases) {
    SCOPED_TRACE(size);
    bench.Write("text", SomeBytes(size));
    TFileStream text(bench.Path("text"), TFileMode::fmOpenRead);
    TVlCMSEnvelopedData data;
    data.SetDataStream(text, algorithm);
    data.Encrypt({ReadPerson("rsa")});
    data.Encrypt({ReadPerson("other"), sitSubjectKeyIdentifier});
    // The first recipient is named again. That must not add a second entry, hence the count of 2
    // below.
    data.Encrypt({ReadPerson("rsa")});
    EXPECT_EQ(data.GetRecipientInfos().GetCount(), 2U);
    data.Encoding = cePEM;
    bench.Write("message", data.Encode());
    // Both recipients get their turn as reader: sizes 0 and 16 are opened by rsa, size 1 by other.
    // This proves that the later Encrypt shares the content key of the first.
    const std::string reader = size % 2 == 0 ? "rsa" : "other";
    EXPECT_TRUE(
        bench.Run("openssl cms -decrypt -binary -inform PEM -in message -out found -recip " +
                  PathOf(reader) + " && cmp text found"));
  }
}

TEST(VlCMSEnvelopedData, OpensWhatOpenSSLEnveloped) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  const TWorkbench bench;
  const TBytes text = SomeBytes(100'000);
  bench.Write("text", text);
  // With -stream openssl writes lengths as indefinite, and -keyid names recipients by key
  // identifier. The last set adds a password recipient and a symmetric key recipient, which the
  // reader must pass over.
  for (const std::string options :
       {"-outform DER -des3", "-outform PEM -aes128", "-outform SMIME -aes192",
        "-outform DER -aes256 -stream", "-outform SMIME -aes256 -stream -keyid",
        "-outform DER -aes256 -pwri_password secret -secretkeyid 0102 -secretkey "
        "000102030405060708090a0b0c0d0e0f"}) {
    SCOPED_TRACE(options);
    ASSERT_TRUE(bench.Run("openssl cms -encrypt -binary -in text -out message " + options + " " +
                          PathOf("ec") + " " + PathOf("rsa")));
    const TCertificatePtr reader = ReadPerson("rsa");
    EXPECT_EQ(Decode(bench.Read("message")).Decrypt(*reader), text);

    // Over the message itself, as large ones are opened.
    TMemoryStream stream(TVlCMSData::DecodeBytes(bench.Read("message")));
    TVlCMSEnvelopedData data;
    data.DecodeStream(stream);
    // Source and target are the same stream. The text is written from position 0, while the
    // encrypted content starts behind the message's head and is no shorter, so writing stays
    // behind reading. What is left of the message must be cut off at the end, or the comparison
    // below fails.
    stream.Seek(0, TSeekOrigin::soBeginning);
    data.DecryptToStream(*reader, stream);
    EXPECT_TRUE(std::ranges::equal(stream.Bytes(), text));

    // The key agreement is for somebody whose key can't be used.
    EXPECT_EQ(ErrorOf([&] { data.Decrypt(*ReadPerson("ec")); }), seRecipientInfoNotFound);
  }
}

TEST(VlCMSEnvelopedData, KeepsTheRecipientsOfOtherKinds) {
  if (!HasProgram("openssl")) GTEST_SKIP() << "openssl isn't installed";
  const TWorkbench bench;
  bench.Write("text", Bytes("text"));
  ASSERT_TRUE(
      bench.Run("openssl cms -encrypt -aes256 -in text -outform DER -out message -keyid"
                " -pwri_password secret -secretkeyid 0102 -secretkey"
                " 000102030405060708090a0b0c0d0e0f " +
                PathOf("ec") + " " + PathOf("rsa")));
  const TBytes message = bench.Read("message");
  const TVlCMSEnvelopedData data = Decode(message);
  std::set<TVlCMSRecipientInfoType> kinds;
  for (const auto& info : data.GetRecipientInfos()) {
    // An entry that was read must be written again with the very same bytes, even if its kind
    // can't be used for decryption.
    const TBytes encoded = info->Encode();
    EXPECT_FALSE(std::ranges::search(message, encoded).empty())
        << static_cast<int>(info->GetRecipientInfoType());
    kinds.insert(info->GetRecipientInfoType());
  }
  // One kind for each of key transport (rsa), key agreement (ec), password and symmetric key.
  EXPECT_EQ(kinds.size(), 4U);
}

TEST(VlCMSOriginatorIdentifierOrKey, NamesACertificateAsRecipientsDo) {
  using enum TVlCMSOriginatorIdentifierOrKeyType;
  using enum TVlCMSSubjectIdentifierType;
  const TCertificatePtr ec = ReadPerson("ec");
  EXPECT_EQ(TVlCMSOriginatorIdentifierOrKey(*ec).Encode(), TVlCMSSubjectIdentifier(*ec).Encode());
  EXPECT_EQ(TVlCMSOriginatorIdentifierOrKey(*ec, oitSubjectKeyIdentifier).Encode(),
            TVlCMSSubjectIdentifier(*ec, sitSubjectKeyIdentifier).Encode());
  // A certificate can be named by issuer and serial number or by key identifier; asking for the
  // bare public key form here is an argument error.
  EXPECT_EQ(ErrorOf([&] { TVlCMSOriginatorIdentifierOrKey(*ec, oitPublicKeyInfo); }),
            seInvalidInputArgs);
}

// A message whose encrypted key is another one.
TBytes WithKey(TBytes message, const TBytes& encryptedKey) {
  const TVlCMSEnvelopedData data = Decode(message);
  // The new key is copied over the old one in place, so both must have the same length; otherwise
  // the length fields around it would no longer fit. The message must also hold the key as raw
  // bytes, as DER does, for the search to find it.
  const auto found = std::ranges::search(message, data.GetRecipientInfos()[0].EncryptedKey);
  std::ranges::copy(encryptedKey, found.begin());
  return message;
}

TEST(VlCMSEnvelopedData, DoesNotTellWhatIsWrongWithAKey) {
  const TCertificatePtr reader = ReadPerson("rsa");
  const TBytes message = Enveloped(SomeBytes(kChunkSize + 1));
  const TVlKey& key = reader->GetKey();
  // The keys fail at different points: the first doesn't unpad, the second unpads to 16 bytes
  // where AES-256 needs 32, and the third has the right length but belongs to another message. The
  // caller must not be able to tell these apart.
  const TBytes wrongKeys[] = {
      TBytes(256, 1),                                    // no padding
      key.Encrypt(TBytes(16), TVlPaddingMode::pmPKCS2),  // a key for another cipher
      key.Encrypt(TBytes(32), TVlPaddingMode::pmPKCS2)};
  for (const TBytes& wrongKey : wrongKeys) {
    const TVlCMSEnvelopedData data = Decode(WithKey(message, wrongKey));
    TMemoryStream target;
    const auto error = ErrorOf([&] { data.DecryptToStream(*reader, target); });
    // One spoilt content in 256 ends as a sound one does.
    EXPECT_TRUE(!error || *error == seIPCorruptData);
    // The content is a byte longer than a chunk, so the first chunk has been written before the
    // padding at the end is checked. A bad key thus shows no earlier than spoilt content does.
    EXPECT_GE(target.GetSize(), static_cast<std::int64_t>(kChunkSize));
  }
}

TEST(VlCMSEnvelopedData, RefusesCutOffContent) {
  const TCertificatePtr reader = ReadPerson("rsa");
  const TVlCMSEnvelopedData whole = Decode(Enveloped(SomeBytes(40)));
  // Puts a message together field by field around the first size bytes of the encrypted content.
  // The recipient entry and the algorithm, which carries the initialization vector, come from the
  // whole message, so that the length is the one thing that differs.
  const auto errorWith = [&](std::size_t size) {
    TBytes content = whole.GetContentInfo().GetData();
    content.resize(size);
    // The key transport of one message and the content of another.
    TVlASN1Compiler message;
    message.Parse(TVlASN1Description::asn1_ENVELOPED_DATA_DESC);
    message.GetValueByName("ContentType").SetAsOID(kEnvelopedDataType);
    message.GetValueByName("Version").SetAsInteger(0);
    TVlLexemInfo& recipients = message.GetValueByName("RecipientInfos");
    // The list is empty after Parse, so it needs its count before item 0 can be filled.
    recipients.SetCount(1);
    recipients.GetItem(0).SetEncodedData(whole.GetRecipientInfos()[0].Encode());
    TVlLexemInfo& info = message.GetValueByName("EncryptedContentInfo");
    info.GetValueByName("ContentType").SetAsOID(kDataType);
    whole.GetContentEncryptionAlgorithm().Write(info.GetValueByName("ContentEncryptionAlgorithm"));
    info.GetValueByName("EncryptedContent").SetAsBytes(content);
    const TVlCMSEnvelopedData data = Decode(message.Build());
    return ErrorOf([&] { data.Decrypt(*reader); });
  };
  // 40 bytes are padded to 48, so 48 is the whole content and shows that the hand-built message is
  // sound. 47 isn't a multiple of the block of 16, and 0 lacks even the block that padding always
  // adds.
  EXPECT_EQ(errorWith(48), std::nullopt);
  EXPECT_EQ(errorWith(47), seIPCorruptData);
  EXPECT_EQ(errorWith(0), seIPCorruptData);
}

TEST(VlCMSEnvelopedData, UsesEachKeyForOneMessage) {
  const TCertificatePtr reader = ReadPerson("rsa");
  TVlCMSEnvelopedData data;
  data.SetData(Bytes("text"), saAES128_cbc);
  EXPECT_EQ(ErrorOf([&] { data.Encode(); }), seDataNotEncrypted);
  // An EC certificate can't take a transported key. The failed call must leave the object
  // unencrypted, which the next Encode confirms.
  EXPECT_EQ(ErrorOf([&] { data.Encrypt({ReadPerson("ec")}); }), seECCannotEncrypt);
  EXPECT_EQ(ErrorOf([&] { data.Encode(); }), seDataNotEncrypted);
  for (int i = 0; i < 2; ++i) {
    data.Encrypt({reader});
    EXPECT_EQ(Decode(data.Encode()).Decrypt(*reader), Bytes("text"));
    // Encode uses up the encryption but not the text: a second Encode is refused until Encrypt is
    // called again, and the second round does that without a new SetData.
    EXPECT_EQ(ErrorOf([&] { data.Encode(); }), seDataNotEncrypted);
  }
  EXPECT_EQ(ErrorOf([&] { data.SetData({}, saAES256_ctr); }), seCipherNotSupported);
}

}  // namespace
}  // namespace vornask
