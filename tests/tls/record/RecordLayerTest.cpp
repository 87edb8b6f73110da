/*
 * Passes data from one TRecordLayer to another through a buffer in memory and checks what arrives
 * or which alert ends the reading. TPair joins the two: Send appends records to Wire, Deliver puts
 * bytes into the receiver, and ReadRecord then gives a record, nothing yet, or an exception. Tests
 * alter, cut or repeat the bytes in between. The parameterised tests repeat this for stream, block
 * and AEAD suites from SSL 3.0 to TLS 1.3.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "tls/record/RecordLayer.h"
#include "tls/types/HandshakeMessage.h"

namespace vornask {
namespace {

using enum TVlSSLProtocol;
using enum TVlSSLCipherAlgorithm;
using enum TVlContentType;

TBytes MakeText(std::size_t size) {
  TBytes text(size);
  // Counts 1, 2, 3 and wraps from 255 to 0, so text that was shifted or joined wrongly doesn't
  // compare equal.
  std::iota(text.begin(), text.end(), std::uint8_t{1});
  return text;
}

TRecordKeys MakeKeys(TVlSSLProtocol protocol, TVlSSLCipherAlgorithm cipher) {
  const TCipherSuiteParams& suite = TCipherSuites::Get(cipher);
  return {.Protocol = protocol,
          .CipherAlgorithm = cipher,
          .MacKey = TSecretBytes(suite.MacSize, 1),
          .Key = TSecretBytes(suite.KeySize, 2),
          .IV = TSecretBytes(suite.IVSize, 3)};
}

// What one record layer sends reaches another, unless a test changes it on the way.
class TPair {
 public:
  explicit TPair(const TRecordKeys& keys) {
    // Keys are set for one direction only: what the sender protects with is what the receiver
    // expects from its peer.
    Sender.SetLocalKeys(keys);
    Receiver.SetRemoteKeys(keys);
  }
  // Without keys both layers work with plain records, as at the start of a handshake.
  TPair() = default;

  void Send(TVlContentType type, TByteView text) {
    Sender.Queue(type, text);
    Sender.Flush();
  }
  // The bytes must fit into the space the receiver has free. Wire is left as it was, so a test can
  // deliver it twice, and one that goes on sending has to empty it first.
  void Deliver(TByteView bytes) {
    const auto space = Receiver.GetSpace();
    std::copy(bytes.begin(), bytes.end(), space.begin());
    Receiver.AddReceived(bytes.size());
  }

  TBytes Wire;
  // The callback captures this, so a TPair must stay where it was built; a copy would still write
  // to the Wire of the first.
  TRecordLayer Sender{
      [this](TByteView bytes) { Wire.insert(Wire.end(), bytes.begin(), bytes.end()); }};
  TRecordLayer Receiver{[](TByteView) {}};
};

TVlAlertDescription ExpectAlert(TRecordLayer& layer) {
  try {
    layer.ReadRecord();
  } catch (const EVlAlertError& error) {
    return error.Alert;
  }
  // Stands for no alert at all, whether a record came or more bytes are needed. No test expects
  // close_notify from this function, so the value can't be mistaken for a result.
  return TVlAlertDescription::adCloseNotify;
}

struct TSuiteCase {
  TVlSSLProtocol Protocol;
  TVlSSLCipherAlgorithm Cipher;
};

class RecordProtection : public testing::TestWithParam<TSuiteCase> {
 protected:
  const TRecordKeys keys_ = MakeKeys(GetParam().Protocol, GetParam().Cipher);
};

TEST_P(RecordProtection, CarriesTextsOfEverySizeInOrder) {
  TPair pair(keys_);
  // The sizes lie around the 16-byte AES block, where padding changes length, and end at 16384,
  // the most a record may carry. One pair serves them all, so sequence numbers and cipher state
  // must stay in step too.
  for (const std::size_t size : {0, 1, 15, 16, 17, 300, 16384}) {
    pair.Send(ctApplicationData, MakeText(size));
    pair.Deliver(std::exchange(pair.Wire, {}));
    const auto record = pair.Receiver.ReadRecord();
    ASSERT_TRUE(record) << size;
    EXPECT_EQ(record->Type, ctApplicationData);
    EXPECT_EQ(TBytes(record->Text.begin(), record->Text.end()), MakeText(size));
  }
}

// Every byte of a record but for the version and the length, whatever it is: type, nonce, text,
// MAC, padding or tag.
TEST_P(RecordProtection, RefusesEveryChangedByte) {
  for (std::size_t position = 0;; ++position) {
    // Jumps from the type at 0 over the version and length at 1 to 4. Another length would make
    // the receiver wait for more bytes or cut the record differently.
    if (position == 1) position = RecordHeaderSize;
    TPair pair(keys_);
    pair.Send(ctApplicationData, MakeText(20));
    // The length of a protected record depends on the suite and is known only after sending, so
    // the loop ends here.
    if (position == pair.Wire.size()) break;
    // Flipping the lowest bit makes type 23 into 22, which is still a valid type, so the refusal
    // has to come from the integrity check.
    pair.Wire[position] ^= position == 0 ? 1 : 0x80;
    pair.Deliver(pair.Wire);
    EXPECT_EQ(ExpectAlert(pair.Receiver), TVlAlertDescription::adBadRecordMac) << position;
  }
}

TEST_P(RecordProtection, RefusesRecordsThatAreCutRepeatedOrMissing) {
  for (std::size_t size = 0; size < 40; ++size) {
    TPair pair(keys_);
    pair.Send(ctApplicationData, MakeText(40));
    pair.Wire.resize(RecordHeaderSize + size);
    // The length in the header is rewritten to match the cut. Otherwise the receiver would take
    // the record for incomplete and wait, and no alert would come.
    pair.Wire[3] = 0;
    pair.Wire[4] = static_cast<std::uint8_t>(size);
    pair.Deliver(pair.Wire);
    EXPECT_EQ(ExpectAlert(pair.Receiver), TVlAlertDescription::adBadRecordMac) << size;
  }
  TPair pair(keys_);
  pair.Send(ctApplicationData, MakeText(5));
  pair.Deliver(pair.Wire);
  // The same bytes again: the first copy is good, but the receiver then expects sequence number 1
  // and the second was protected under 0.
  pair.Deliver(pair.Wire);
  EXPECT_TRUE(pair.Receiver.ReadRecord());
  EXPECT_EQ(ExpectAlert(pair.Receiver), TVlAlertDescription::adBadRecordMac);
}

INSTANTIATE_TEST_SUITE_P(All, RecordProtection,
                         testing::Values(TSuiteCase{spSsl3, caRSA_RC4_128_MD5},
                                         TSuiteCase{spSsl3, caRSA_DES_56_CBC_SHA},
                                         TSuiteCase{spTls1, caRSA_RC4_128_SHA},
                                         TSuiteCase{spTls1, caRSA_AES_128_CBC_SHA},
                                         TSuiteCase{spTls11, caRSA_3DES_168_CBC_SHA},
                                         TSuiteCase{spTls12, caECDHE_RSA_AES_256_CBC_SHA384},
                                         TSuiteCase{spTls12, caRSA_AES_128_GCM_SHA256},
                                         TSuiteCase{spTls12, caECDHE_RSA_CHACHA20_POLY1305_SHA256},
                                         TSuiteCase{spTls13, caAES_256_GCM_SHA384},
                                         TSuiteCase{spTls13, caCHACHA20_POLY1305_SHA256}),
                         [](const auto& info) {
                           // Test names must be unique and hold only letters, digits and
                           // underscores. The version alone would repeat, as several suites share
                           // one.
                           return std::to_string(static_cast<int>(info.param.Protocol)) + "_" +
                                  std::string(TCipherSuites::CipherSuiteToName(info.param.Cipher));
                         });

// RFC 5288, 3: the part of the nonce that is sent never repeats.
TEST(RecordProtectionNonce, CountsUpFromARandomStart) {
  TPair pair(MakeKeys(spTls12, caRSA_AES_128_GCM_SHA256));
  pair.Send(ctApplicationData, {});
  pair.Send(ctApplicationData, {});
  // Both records are empty and so equally long, which makes half of Wire one record.
  const std::size_t size = pair.Wire.size() / 2;
  const auto nonce = [&](std::size_t record) {
    return TByteReader(std::span(pair.Wire).subspan(record * size + RecordHeaderSize, 8),
                       RaiseInvalidMessage)
        .Read<std::uint64_t>();
  };
  // The sum is unsigned, so it also holds if the random start is the highest value and the next
  // nonce wraps to 0.
  EXPECT_EQ(nonce(1), nonce(0) + 1);
}

TEST(RecordLayer, CutsLongDataIntoRecordsAndFindsThemInAStream) {
  TPair pair;
  pair.Send(ctHandshake, MakeText(40000));
  std::vector<std::size_t> sizes;
  for (const std::uint8_t byte : pair.Wire) {  // a byte at a time
    pair.Deliver({&byte, 1});
    // ReadRecord gives nothing until the last byte of a record is in. The 40000 bytes come out as
    // 16384 + 16384 + 7232.
    if (const auto record = pair.Receiver.ReadRecord()) sizes.push_back(record->Text.size());
  }
  EXPECT_EQ(sizes, (std::vector<std::size_t>{16384, 16384, 7232}));
}

// RFC 8449, 4. A server's certificates come before there are keys, in records as long as it likes.
TEST(RecordLayer, LimitsOnlyProtectedRecords) {
  TPair pair;
  pair.Receiver.SetMaxReceivedLength(512);
  pair.Send(ctHandshake, MakeText(2000));
  pair.Deliver(std::exchange(pair.Wire, {}));
  EXPECT_EQ(pair.Receiver.ReadRecord()->Text.size(), 2000);

  const TRecordKeys keys = MakeKeys(spTls12, caRSA_AES_128_GCM_SHA256);
  pair.Sender.SetLocalKeys(keys);
  pair.Receiver.SetRemoteKeys(keys);
  // One byte above the limit of 512. The sender was never told of the limit and sends the text as
  // one record.
  pair.Send(ctApplicationData, MakeText(513));
  pair.Deliver(pair.Wire);
  EXPECT_EQ(ExpectAlert(pair.Receiver), TVlAlertDescription::adRecordOverflow);
}

TEST(RecordLayer, EndsWithTheAlertThatFitsTheHeader) {
  // The length 0x4001 is 16385, one more than a plain record may hold. In the second case the
  // first byte is no content type.
  struct {
    const char* Name;
    TBytes Header;
    TVlAlertDescription Alert;
  } const cases[] = {
      {"too long before there are keys",
       {22, 3, 1, 0x40, 1},
       TVlAlertDescription::adRecordOverflow},
      {"no record at all", {'G', 'E', 'T', ' ', '/'}, TVlAlertDescription::adUnexpectedMessage},
  };
  for (const auto& [name, header, alert] : cases) {
    TPair pair;
    // Only the five header bytes arrive, so the alert must come without waiting for a body.
    pair.Deliver(header);
    EXPECT_EQ(ExpectAlert(pair.Receiver), alert) << name;
  }
  TPair pair(MakeKeys(spTls13, caAES_128_GCM_SHA256));
  // The length 0x4101 is 16641, one above the 16640 allowed.
  pair.Deliver(TBytes{23, 3, 3, 0x41, 1});  // RFC 8446, 5.2: up to 16384 + 256
  EXPECT_EQ(ExpectAlert(pair.Receiver), TVlAlertDescription::adRecordOverflow);
}

TEST(RecordLayer, TakesNoPlainRecordUnderKeysButThoseOfTls13) {
  const TRecordKeys keys = MakeKeys(spTls13, caAES_128_GCM_SHA256);
  // Five header bytes, then the body: the alert is level 2, fatal, with description 40,
  // handshake_failure.
  const TBytes changeCipherSpec = {20, 3, 3, 0, 1, 1}, fatal = {21, 3, 3, 0, 2, 2, 40};
  // From anybody who wants to cut the data short. The level says nothing there.
  for (const TBytes& closeNotify : {TBytes{21, 3, 3, 0, 2, 1, 0}, TBytes{21, 3, 3, 0, 2, 2, 0}}) {
    TPair pair(keys);
    pair.Deliver(changeCipherSpec);
    EXPECT_EQ(pair.Receiver.ReadRecord()->Type, ctChangeCipherSpec);
    pair.Deliver(fatal);  // from a peer that didn't get as far as its keys
    EXPECT_EQ(pair.Receiver.ReadRecord()->Type, ctAlert);
    pair.Deliver(closeNotify);
    EXPECT_EQ(ExpectAlert(pair.Receiver), TVlAlertDescription::adBadRecordMac);
  }

  // Before TLS 1.3 every record after the keys are set has to be protected, so the alert accepted
  // above is refused here.
  TPair old(MakeKeys(spTls12, caRSA_AES_128_GCM_SHA256));
  old.Deliver(fatal);
  EXPECT_EQ(ExpectAlert(old.Receiver), TVlAlertDescription::adBadRecordMac);
}

}  // namespace
}  // namespace vornask
