/*
 * Reads and builds WebSocket frames in memory, without a connection. One stream of six frames goes
 * to a reader in pieces of several sizes and must give the same frames each time. Then frames with
 * payloads at the borders between the length forms are built and their headers compared.
 */
#include <gtest/gtest.h>

#include "foundation/Hex.h"
#include "json/websocket/WebSocketFrame.h"

namespace vornask {
namespace {

using enum TVlWebSocketFrameType;

std::string ToString(const TBytes& bytes) { return {bytes.begin(), bytes.end()}; }

// The examples of RFC 6455, 5.7, a ping between the parts of a message included.
TEST(WebSocketFrame, IsFoundHoweverTheBytesAreCut) {
  TBytes bytes = HexToBytes(
      "810548656C6C6F"
      "010348656C"
      "890548656C6C6F"
      "80026C6F"
      "827E0100");
  bytes.resize(bytes.size() + 256);
  // 0x30000 is 196608, or 3 * 65536, in the eight-byte length form; the zeros that the next resize
  // appends are its payload.
  const TBytes head = HexToBytes("827F0000000000030000");
  bytes.insert(bytes.end(), head.begin(), head.end());
  bytes.resize(bytes.size() + 3 * 65536);

  for (const std::size_t size : {1, 2, 3, 7, 1000, 100000}) {
    TWebSocketFrameReader reader(3 * 65536);
    std::vector<TWebSocketFrame> frames;
    for (TByteView rest = bytes; !rest.empty();) {
      TByteView piece = rest.first(std::min(size, rest.size()));
      rest = rest.subspan(piece.size());
      // One piece may end several frames, hence the loop: with 100000 the first piece holds five
      // whole frames and the start of the sixth.
      for (TWebSocketFrame frame; reader.Read(piece, frame);) frames.push_back(std::move(frame));
    }
    ASSERT_EQ(frames.size(), 6u);
    EXPECT_EQ(ToString(frames[0].Payload), "Hello");
    EXPECT_EQ(ToString(frames[1].Payload), "Hel");
    EXPECT_FALSE(frames[1].IsFinal);
    EXPECT_EQ(frames[2].Type, ftPing);
    EXPECT_EQ(ToString(frames[3].Payload), "lo");
    // The frame's own opcode is 0, a continuation, so the reader has to remember the type of "Hel"
    // past the ping.
    EXPECT_EQ(frames[3].Type, ftText);
    EXPECT_EQ(frames[4].Payload, TBytes(256));
    EXPECT_EQ(frames[5].Payload, TBytes(3 * 65536));
    EXPECT_EQ(frames[5].Payload.capacity(), frames[5].Payload.size());  // what waits is counted
  }
}

TEST(WebSocketFrame, BeginsWithTheShortestLength) {
  const std::pair<std::size_t, const char*> cases[] = {{0, "8280"},
                                                       {125, "82FD"},
                                                       {126, "82FE007E"},
                                                       {65535, "82FEFFFF"},
                                                       {65536, "82FF0000000000010000"}};
  for (const auto& [size, head] : cases) {
    TBytes frame;
    BuildFrame(frame, TBytes(size), ftBinary, true);
    const TBytes expected = HexToBytes(head);
    // The 4 bytes are the masking key, announced by the top bit of the second byte: 0xFD is 0x80 +
    // 125.
    EXPECT_EQ(frame.size(), expected.size() + 4 + size);
    EXPECT_TRUE(std::equal(expected.begin(), expected.end(), frame.begin())) << size;
  }
}

}  // namespace
}  // namespace vornask
