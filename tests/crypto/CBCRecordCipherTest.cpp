/*
 * Checks the cipher for TLS records in CBC mode against a second, plain way of writing them.
 * TRecordWriter appends the MAC, pads and encrypts, and a TCBCRecordCipher with the same keys must
 * open the result; another test lets the cipher open what it sealed itself. In TLS 1.0 the CBC
 * state runs on from one record to the next, so records must be opened in the order of their
 * writing, and a test of a single record starts with a fresh writer and a fresh reader.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "crypto/CipherFactory.h"
#include "crypto/SymmetricAlgorithm.h"

namespace vornask {
namespace {

// Sizes are in bytes. Version is the number TLS uses on the wire, 0x0301 for TLS 1.0 up to 0x0303
// for TLS 1.2.
struct TSuite {
  TCipherKind Kind;
  std::size_t KeySize, BlockSize;
  TVlHashAlgorithm Mac;
  std::uint16_t Version;
};

// Every version with every MAC and every cipher: 3 * 4 * 4 = 48 suites.
std::vector<TSuite> AllSuites() {
  using enum TVlHashAlgorithm;
  std::vector<TSuite> suites;
  for (const std::uint16_t version : {0x0301, 0x0302, 0x0303})
    for (const auto mac : {haMD5, haSHA1, haSHA2_256, haSHA2_384})
      for (const TSuite& cipher : {TSuite{TCipherKind::AES, 16, 16, mac, version},
                                   {TCipherKind::AES, 32, 16, mac, version},
                                   {TCipherKind::TripleDES, 24, 8, mac, version},
                                   {TCipherKind::DES, 8, 8, mac, version}})
        suites.push_back(cipher);
  return suites;
}

// Writes records byte by byte as RFC 5246, 6.2.3.2 describes them, good ones and bad ones.
class TRecordWriter {
 public:
  // Key(), IV() and MacKey() read suite_, so suite_ must stay declared before cipher_ and mac_.
  explicit TRecordWriter(const TSuite& suite)
      : suite_(suite),
        cipher_(CipherFactory::CreateCipher(suite.Kind, TCipherMode::cmCBC, Key(), IV())),
        mac_(CipherFactory::CreateHMAC(suite.Mac, MacKey())) {}

  TBytes Key() const {
    TBytes key(suite_.KeySize);
    for (std::size_t i = 0; i < key.size(); ++i) key[i] = static_cast<std::uint8_t>(i * 5 + 1);
    return key;
  }
  // As long as the digest, for instance 20 bytes for SHA-1.
  TBytes MacKey() const { return TBytes(CipherFactory::GetHashSize(suite_.Mac), 3); }
  TBytes IV() const { return TBytes(suite_.BlockSize, 4); }
  // What the MAC covers before the length: eight bytes of sequence number, the content type and
  // two bytes of version. It is the same for each record and suite here, and the reader is given
  // the same bytes.
  TBytes Covered() const { return {0, 0, 0, 0, 0, 0, 0, 1, 23, 3, 1}; }
  TCBCRecordCipher RecordCipher() const {
    return {suite_.Kind, suite_.Mac, suite_.Version, Key(), MacKey(), IV()};
  }

  // The text with its MAC and without padding.
  TBytes Authenticate(TByteView text) const {
    // The length of the text follows with its high byte first: 16384 becomes 0x40, 0x00.
    TBytes covered = Covered();
    covered.push_back(static_cast<std::uint8_t>(text.size() >> 8));
    covered.push_back(static_cast<std::uint8_t>(text.size()));
    mac_->TransformBlock(covered);
    // Ending the MAC also resets it, so mac_ can serve the next record.
    const TBytes code = mac_->TransformFinalBlock(text);
    TBytes result(text.begin(), text.end());
    result.insert(result.end(), code.begin(), code.end());
    return result;
  }
  TBytes Write(TBytes content, std::size_t moreBlocks = 0) const {
    // At least one byte is added, and a whole block if the content already ends on a block. 40
    // bytes with blocks of 16 get 16 - 8 = 8 bytes, each holding 7, the count without the length
    // byte itself.
    const std::size_t padding =
        suite_.BlockSize - content.size() % suite_.BlockSize + moreBlocks * suite_.BlockSize;
    content.resize(content.size() + padding, static_cast<std::uint8_t>(padding - 1));
    return Encrypt(content);
  }
  TBytes Encrypt(TBytes content) const {
    // The extra block is encrypted with the rest, and what comes out is the IV for the content
    // behind it. The reader drops this block, so its plain value doesn't matter.
    if (suite_.Version > 0x0301) content.insert(content.begin(), suite_.BlockSize, 0xEE);
    cipher_->Encrypt(content);
    return content;
  }

 private:
  TSuite suite_;
  std::unique_ptr<TSymmetricAlgorithm> cipher_;
  std::unique_ptr<THashAlgorithm> mac_;
};

TEST(CBCRecordCipher, OpensRecordsInTheirOrder) {
  for (const TSuite& suite : AllSuites()) {
    const TRecordWriter writer(suite);
    TCBCRecordCipher reader = writer.RecordCipher();
    // One reader opens all sizes in turn, which fails if it loses its CBC state between records.
    // 16384 is the longest text a TLS record may hold.
    for (const std::size_t size : {0, 1, 15, 16, 100, 16384}) {
      const TBytes text(size, 0x41);
      // Six more blocks at one size check padding that is longer than it needs to be.
      TBytes record = writer.Write(writer.Authenticate(text), size == 100 ? 6 : 0);
      const auto opened = reader.Open(writer.Covered(), record);
      ASSERT_TRUE(opened);
      EXPECT_TRUE(std::ranges::equal(*opened, text));
    }
  }
}

TEST(CBCRecordCipher, SealsWhatItOpens) {
  for (const TSuite& suite : AllSuites()) {
    const TRecordWriter writer(suite);
    TCBCRecordCipher sealer = writer.RecordCipher(), opener = writer.RecordCipher();
    for (const std::size_t size : {0, 1, 15, 16, 100, 16384}) {
      const TBytes text(size, 0x42);
      // The overhead is room for the worst case; Seal returns the length that the record really
      // has.
      TBytes record(size + sealer.GetOverhead());
      record.resize(sealer.Seal(writer.Covered(), text, record));
      const auto opened = opener.Open(writer.Covered(), record);
      ASSERT_TRUE(opened);
      EXPECT_TRUE(std::ranges::equal(*opened, text));
    }
  }
}

TEST(CBCRecordCipher, OpensNothingForged) {
  for (const TSuite& suite : AllSuites()) {
    const TRecordWriter writer(suite);
    // Each try gets a new reader and its own copies, so no earlier try can influence it.
    const auto opens = [&](TBytes record, TBytes covered) {
      return writer.RecordCipher().Open(covered, record).has_value();
    };
    const TBytes content = writer.Authenticate(TBytes(20, 0x43));
    // A new writer starts from IV() as the new reader does. A second record from the same writer
    // would continue the first one's chain.
    const TBytes good = TRecordWriter(suite).Write(content);
    ASSERT_TRUE(opens(good, writer.Covered()));

    TBytes otherSequence = writer.Covered();
    // The last byte of the sequence number, 1 becoming 0.
    otherSequence[7] ^= 1;
    EXPECT_FALSE(opens(good, otherSequence));
    // In TLS 1.1 and above the first block is the IV.
    for (std::size_t i = 0; i < good.size(); ++i) {
      // Takes in the IV, text, MAC and padding; a changed padding byte must be refused although
      // the text is intact.
      TBytes changed = good;
      changed[i] ^= 1;
      EXPECT_FALSE(opens(changed, writer.Covered())) << i;
    }
    for (std::size_t size = 0; size < good.size(); ++size)
      EXPECT_FALSE(opens(TBytes(good.begin(), good.begin() + size), writer.Covered()));

    // Padding whose bytes differ, and padding that is longer than the record.
    TBytes padded = content;
    // With SHA-1 and blocks of 16, the content has 40 bytes and grows to (2 + 3) * 16 = 80, so 40
    // bytes of padding hold the value 39.
    padded.resize((content.size() / suite.BlockSize + 3) * suite.BlockSize);
    const auto padding = static_cast<std::uint8_t>(padded.size() - content.size() - 1);
    std::fill(padded.begin() + content.size(), padded.end(), padding);
    ASSERT_TRUE(opens(TRecordWriter(suite).Encrypt(padded), writer.Covered()));
    // The padding byte farthest from the length byte, found only if all of them are compared.
    padded[content.size()] ^= 1;
    EXPECT_FALSE(opens(TRecordWriter(suite).Encrypt(padded), writer.Covered()));
    // 0xFF asks for 256 bytes of padding, more than any of these records has.
    EXPECT_FALSE(
        opens(TRecordWriter(suite).Encrypt(TBytes(padded.size(), 0xFF)), writer.Covered()));
  }
}

}  // namespace
}  // namespace vornask
