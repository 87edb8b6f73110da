/*
 * Checks the conversions between wire codes and the library's own types, the choice of a protocol
 * version, and the framing of handshake messages. Input from a peer may hold codes that nobody
 * here knows, so most checks pin down what such codes turn into.
 */
#include <gtest/gtest.h>

#include "tls/types/CipherSuites.h"
#include "tls/types/HandshakeMessage.h"
#include "tls/types/NamedGroups.h"
#include "tls/types/VlSSLTypes.h"

namespace vornask {
namespace {

using enum TVlSSLProtocol;

TEST(VlSSLVersionHelper, ChoosesTheHighestEnabledVersionThatThePeerKnows) {
  // The choice is the highest enabled version that isn't above the requested one. With 1.1 and 1.3
  // enabled and 1.2 requested it falls to 1.1, and with 1.3 alone nothing is left.
  const struct {
    TVlSSLProtocols Enabled;
    TVlSSLProtocol Requested;
    std::optional<TVlSSLProtocol> Chosen;
  } cases[] = {
      {{spTls11, spTls12}, spTls13, spTls12},
      {{spTls11, spTls13}, spTls12, spTls11},
      {{spSsl3}, spTls12, spSsl3},
      {{spTls13}, spTls12, std::nullopt},
      {{}, spTls13, std::nullopt},
  };
  for (const auto& c : cases) {
    TVlSSLProtocol chosen;
    EXPECT_EQ(TVlSSLVersionHelper::ChooseProtocol(c.Enabled, c.Requested, chosen),
              c.Chosen.has_value());
    // chosen is read only after success; without a common version ChooseProtocol returns false,
    // while NegotiateProtocol throws.
    if (c.Chosen) {
      EXPECT_EQ(chosen, *c.Chosen);
    } else {
      EXPECT_THROW(TVlSSLVersionHelper::NegotiateProtocol(c.Enabled, c.Requested), EVlError);
    }
  }
}

TEST(VlSSLVersionHelper, ReadsVersionsThatItDoesNotKnow) {
  // TLS 1.3 is negotiated in an extension, so this field never means more than 1.2. Higher codes
  // are taken as 1.2, those below SSL 3.0 as SSL 3.0, and 1.3 itself is written as 0x0303.
  EXPECT_EQ(TVlSSLVersionHelper::WireVersionToProtocol(0x0304), spTls12);
  EXPECT_EQ(TVlSSLVersionHelper::WireVersionToProtocol(0x0200), spSsl3);
  EXPECT_EQ(TVlSSLVersionHelper::ProtocolToWireVersion(spTls13), 0x0303);
}

TEST(VlLayersHelper, KeepsItsOwnStatesApartFromWhatPeersSend) {
  EXPECT_EQ(TVlLayersHelper::HandshakeTypeFromCode(3), TVlHandshakeType::htNothing);
  EXPECT_EQ(TVlLayersHelper::HandshakeTypeFromCode(204), TVlHandshakeType::htNothing);
  EXPECT_EQ(TVlLayersHelper::HandshakeTypeFromCode(254), TVlHandshakeType::htMessageHash);
  EXPECT_EQ(TVlLayersHelper::ContentTypeFromCode(25), TVlContentType::ctUnknown);
}

TEST(CipherSuites, AreFoundByCodeAndByName) {
  const auto suite = TCipherSuites::CodeToCipherSuite(0xC02F);
  EXPECT_EQ(suite, TVlSSLCipherAlgorithm::caECDHE_RSA_AES_128_GCM_SHA256);
  EXPECT_EQ(TCipherSuites::NameToCipherSuite(TCipherSuites::CipherSuiteToName(suite)), suite);
  // The two lookups fail differently: a code gives caNone, which the caller has to check, and a
  // name throws.
  EXPECT_EQ(TCipherSuites::CodeToCipherSuite(0x0000), TVlSSLCipherAlgorithm::caNone);
  EXPECT_THROW(TCipherSuites::NameToCipherSuite(""), EVlError);
}

TEST(HandshakeMessage, IsReadOnceItIsWhole) {
  THandshakeMessage written(TVlHandshakeType::htFinished);
  written.Writer.Write<std::uint16_t>(0x0102);
  const TByteView bytes = written.GetBytes();
  // One byte of type, three of length, then the body. The length of 2 counts the body without the
  // header.
  EXPECT_EQ(TBytes(bytes.begin(), bytes.end()), (TBytes{20, 0, 0, 2, 1, 2}));

  // Every prefix from 0 to 5 bytes counts as incomplete, including those where the header is
  // already whole.
  for (std::size_t size = 0; size < bytes.size(); ++size)
    EXPECT_FALSE(THandshakeMessage::TryRead(bytes.first(size))) << size;
  TBytes more(bytes.begin(), bytes.end());
  more.push_back(14);  // the next one
  auto read = THandshakeMessage::TryRead(more);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->HandshakeType, TVlHandshakeType::htFinished);
  EXPECT_EQ(read->GetBytes().size(), 6u);
  EXPECT_EQ(read->Reader.Read<std::uint8_t>(), 1);
  try {
    // One byte of the body is left and two are asked for. The 14 that follows in the buffer
    // belongs to the next message and must not be lent out.
    read->Reader.Read<std::uint16_t>();
    FAIL() << "read beyond the message";
  } catch (const EVlAlertError& error) {
    EXPECT_EQ(error.Alert, TVlAlertDescription::adDecodeError);
    EXPECT_EQ(error.ErrorCode, TVlErrorCode::seInvalidMessage);
  }
}

}  // namespace
}  // namespace vornask
