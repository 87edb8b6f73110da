/*
 * Checks a buffer that stores received bytes in blocks of a given size and gives them back in
 * order. Readers can wait with a deadline for a number of bytes, and a handler is told of writes.
 * Closing ends waits that can no longer be met, but the bytes already there stay readable.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <thread>

#include "tls/buffers/VlReceiveBuffer.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlErrorCode;

// Counts up from 0 and starts again after 255.
TBytes Numbered(std::size_t count) {
  TBytes bytes(count);
  std::iota(bytes.begin(), bytes.end(), std::uint8_t{0});
  return bytes;
}

// Eleven bytes fill blocks of 4, 4 and 3. Reading 3 and skipping 2 leaves 5 to 10, so offsets
// count from the 5: the 9 is at 4 and offset 6 is outside.
TEST(ReceiveBuffer, GivesBackWhatWasWrittenAcrossBlocks) {
  TReceiveBuffer buffer(4);
  buffer.Write(Numbered(11));
  TBytes target(3);
  EXPECT_EQ(buffer.Read(target), 3u);
  EXPECT_EQ(target, (TBytes{0, 1, 2}));
  EXPECT_EQ(buffer.Skip(2), 2u);

  EXPECT_EQ(buffer.DataLength(), 6u);
  EXPECT_EQ(buffer.PeekByte(5), 10);
  EXPECT_THROW(buffer.PeekByte(6), EVlError);
  EXPECT_EQ(buffer.IndexOf(9), 4u);
  EXPECT_EQ(buffer.IndexOf(9, 5), std::nullopt);
  EXPECT_EQ(buffer.IndexOf(9, 100), std::nullopt);

  TMemoryStream stream;
  EXPECT_EQ(buffer.ReadToStream(stream), 6u);
  EXPECT_EQ(TBytes(stream.Bytes().begin(), stream.Bytes().end()), (TBytes{5, 6, 7, 8, 9, 10}));
  EXPECT_EQ(buffer.Read(target), 0u);
}

TEST(ReceiveBuffer, WaitsUntilEnoughIsThereOrNothingWillCome) {
  TReceiveBuffer buffer(4);
  buffer.Write(Numbered(3));
  // Enough is there already, so even a deadline without any time succeeds.
  EXPECT_EQ(buffer.WaitForDataEx(3, TDeadline::After(0ms)), seSuccess);
  EXPECT_EQ(buffer.WaitForDataEx(4, TDeadline::After(1ms)), seConnectionTimeout);
  std::thread writer([&] { buffer.Write(Numbered(3)); });
  EXPECT_EQ(buffer.WaitForDataEx(6, TDeadline::Never()), seSuccess);
  writer.join();
  std::thread closer([&] { buffer.SetClosed(); });
  EXPECT_EQ(buffer.WaitForDataEx(7, TDeadline::Never()), seSocketClosed);
  closer.join();
  // Six bytes are left after closing, so a wait for six still succeeds; only more than that fails.
  EXPECT_TRUE(buffer.WaitForData(6, TDeadline::Never()));
}

TEST(ReceiveBuffer, TellsOfEachWriteWithData) {
  TReceiveBuffer buffer(4);
  int first = 0, second = 0;
  buffer.SetOnDataReceived([&] {
    ++first;
    // The handler replaces itself while it runs, so it must neither be destroyed under its own
    // feet nor be called while a lock is held that the setter needs.
    buffer.SetOnDataReceived([&] { ++second; });
  });
  buffer.Write({});
  EXPECT_EQ(first, 0);
  buffer.Write(Numbered(1));
  // Nine bytes take more than two blocks of 4, yet the handler is called once.
  buffer.Write(Numbered(9));
  EXPECT_EQ(first, 1);
  EXPECT_EQ(second, 1);
}

TEST(ReceiveBuffer, OneThreadWritesWhileAnotherReads) {
  TReceiveBuffer buffer(64);
  const TBytes sent = Numbered(100'000);
  std::thread writer([&] {
    // Pieces of 1 to 150 bytes, below and above the block size of 64; the min cuts the last one to
    // what is left.
    for (std::size_t at = 0, size = 1; at < sent.size(); at += size, size = size % 150 + 1)
      buffer.Write(TByteView(sent).subspan(at, std::min(size, sent.size() - at)));
    buffer.SetClosed();
  });
  TBytes received, piece(100);
  // Turns false only when the buffer is closed and empty, so nothing written before SetClosed is
  // missed.
  while (buffer.WaitForData(1, TDeadline::Never())) {
    const std::size_t count = buffer.Read(piece);
    received.insert(received.end(), piece.begin(), piece.begin() + static_cast<long>(count));
  }
  writer.join();
  EXPECT_EQ(received, sent);
}

}  // namespace
}  // namespace vornask
