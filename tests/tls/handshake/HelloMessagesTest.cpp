/*
 * Reads and writes the fixed part of ClientHello and ServerHello, which ends where the extensions
 * begin. The published messages must survive the way there and back unchanged, and damaged ones
 * must end in the right alert. All parsing goes through a reader that raises an alert error when
 * bytes are missing.
 */
#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "tls/handshake/HelloMessages.h"

namespace vornask {
namespace {

// The hellos in section 3 of RFC 8448, up to their extensions.
constexpr std::string_view kClientHello =
    "0303cb34ecb1e78163ba1c38c6dacb196a6dffa21a8d9912ec18a2ef6283024dece7000006130113031302"
    "0100";
constexpr std::string_view kServerHello =
    "0303a6af06a4121860dc5e6e60249cd34c95930c8ac5cb1434dac155772ed3e2692800130100";

TEST(HelloMessages, AreReadAndWrittenAsPublished) {
  const TBytes clientBytes = HexToBytes(kClientHello), serverBytes = HexToBytes(kServerHello);
  TByteReader clientReader(clientBytes, RaiseInvalidMessage);
  TByteReader serverReader(serverBytes, RaiseInvalidMessage);
  const TClientHello client = TClientHello::Read(clientReader);
  const TServerHello server = TServerHello::Read(serverReader);
  // The samples stop before the extensions, so both readers must be at their end: reading the
  // hello must not touch the extension block.
  EXPECT_TRUE(clientReader.AtEnd() && serverReader.AtEnd());
  // Kept in the order sent, with 0x1303 before 0x1302, since the order expresses preference.
  EXPECT_EQ(client.CipherSuites, (std::vector<std::uint16_t>{0x1301, 0x1303, 0x1302}));
  EXPECT_EQ(server.CipherSuite, 0x1301);
  // A retry request has the same layout and is told apart by a fixed random value, which this
  // message does not have.
  EXPECT_FALSE(server.IsHelloRetryRequest());

  TByteWriter clientWriter, serverWriter;
  client.Write(clientWriter);
  server.Write(serverWriter);
  EXPECT_EQ(BytesToHex(clientWriter.Bytes), kClientHello);
  EXPECT_EQ(BytesToHex(serverWriter.Bytes), kServerHello);
}

TEST(HelloMessages, EndFaultsInTheirAlerts) {
  const std::string start = "0303" + std::string(64, '0');  // version and random
  // The session identifier may have at most 32 bytes, so 0x21 is one too many. A suite takes two
  // bytes, so a list of 3 ends in half a suite. The compression methods must include 0, which
  // means none: "0101" offers only method 1 and "00" is an empty list, both well formed but not
  // allowed.
  const struct {
    const char* Fault;
    std::string Hello;
    TVlAlertDescription Alert;
  } cases[] = {
      {"empty", "", TVlAlertDescription::adDecodeError},
      {"half a random", "030300", TVlAlertDescription::adDecodeError},
      {"session identifier of 33 bytes",
       start + "21" + std::string(66, '0') +
           "0002130101"
           "00",
       TVlAlertDescription::adDecodeError},
      {"half a suite",
       start + "00"
               "0003130113"
               "0100",
       TVlAlertDescription::adDecodeError},
      {"DEFLATE only",
       start + "00"
               "00021301"
               "0101",
       TVlAlertDescription::adIllegalParameter},
      {"no compression at all",
       start + "00"
               "00021301"
               "00",
       TVlAlertDescription::adIllegalParameter},
  };
  for (const auto& c : cases) {
    // Kept in a variable because the reader works on these bytes until the end of the pass.
    const TBytes bytes = HexToBytes(c.Hello);
    TByteReader reader(bytes, RaiseInvalidMessage);
    try {
      TClientHello::Read(reader);
      ADD_FAILURE() << c.Fault << " was accepted";
    } catch (const EVlAlertError& error) {
      EXPECT_EQ(error.Alert, c.Alert) << c.Fault;
    }
  }
}

}  // namespace
}  // namespace vornask
