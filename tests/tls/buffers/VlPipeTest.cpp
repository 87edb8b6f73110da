/*
 * Exercises the memory pool, the byte sequences cut from pipe blocks, and the pipe that joins one
 * writer to one reader. Bytes go in through Write, or through GetMemory, Advance and Flush, and
 * come out of Read or TryRead as a sequence that may span several blocks. A read that hands over
 * data stays open until AdvanceTo says how far it was consumed and looked at. The later tests
 * cover back-pressure, cancellation, completion and a run between two threads.
 */
#include <gtest/gtest.h>

#include <thread>

#include "foundation/OperationExceptions.h"
#include "foundation/VlErrors.h"
#include "tls/buffers/VlPipe.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

// Goes through ToArray because the bytes may lie in several segments, so there is no single range
// to build the string from.
std::string Text(const TVlReadOnlySequence& sequence) {
  const TBytes bytes = sequence.ToArray();
  return {bytes.begin(), bytes.end()};
}

// A request is rounded up to a block size, here 4097 to 16384. The returned block serves the next
// request for its own size, while Rent(1) is given a different one. A request for 65537 bytes is
// not rounded.
TEST(MemoryPool, UsesBlocksOfItsSizesAgain) {
  TVlMemoryPool pool;
  TVlMemoryPiece piece = pool.Rent(4097);
  EXPECT_EQ(piece.Size, 16384u);
  // Taken before the move below, as the piece gives up its block then; the address is only
  // compared, not read.
  const auto* const block = piece.Block.get();
  pool.Return(std::move(piece));
  EXPECT_NE(pool.Rent(1).Block.get(), block);
  EXPECT_EQ(pool.Rent(16384).Block.get(), block);
  EXPECT_EQ(pool.Rent(65537).Size, 65537u);
}

// A sequence of 4096 + 4096 + 8 bytes: a line of dots that ends in "one;two;".
class Sequence : public testing::Test {
 protected:
  // The second write brings 4090 + 8 + 6 = 4104 bytes, so 8200 lie in the pipe and the text starts
  // at 8186. The block border at 8192 falls inside "two". The slice drops the six dots at the end,
  // which lets the tests see whether anything reads beyond it.
  Sequence() {
    pipe_.Writer.Write(AsBytes(std::string(4096, '.')));
    pipe_.Writer.Write(AsBytes(std::string(4090, '.') + "one;two;" + "......"));
    const auto all = pipe_.Reader.TryRead()->Buffer;
    sequence_ = all.Slice(0, 8194);
  }
  // Declared before the sequence, which points into the blocks of this pipe, and so destroyed
  // after it.
  TVlPipe pipe_;
  TVlReadOnlySequence sequence_;
};

TEST_F(Sequence, ShowsItsBytesWhereTheyLie) {
  std::vector<std::size_t> runs;
  TVlSequencePosition position = sequence_.GetStart();
  // TryGet moves the position on with each run. The last run has 2 bytes, not 8, since the slice
  // ends at 8194.
  for (TByteView memory; sequence_.TryGet(position, memory);) runs.push_back(memory.size());
  EXPECT_EQ(runs, (std::vector<std::size_t>{4096, 4096, 2}));
  EXPECT_FALSE(sequence_.GetIsSingleSegment());
  // Starts exactly on a block border, so it must not count an empty rest of the block before.
  EXPECT_TRUE(sequence_.Slice(4096, 10).GetIsSingleSegment());
  // The end itself is a valid start for an empty slice.
  EXPECT_TRUE(sequence_.Slice(8194, 0).GetIsEmpty());
}

TEST_F(Sequence, IsCutAtASeparator) {
  auto rest = sequence_.SliceFrom(8186);
  const auto first = rest.PositionOf(';');
  ASSERT_TRUE(first);
  EXPECT_EQ(Text(rest.SliceTo(0, *first)), "one");
  // One step beyond the separator; without it the rest would begin with ';' and the next search
  // would find the same one again.
  rest = rest.SliceFromPosition(rest.GetPosition(1, *first));
  EXPECT_EQ(Text(rest), "two;");
  EXPECT_EQ(Text(rest.SliceAtPosition(rest.GetStart(), 3)), "two");
  // The ';' comes right behind these three bytes in the same block, so the search has to stop at
  // the end of the slice and not of the block.
  EXPECT_FALSE(rest.Slice(0, 3).PositionOf(';'));
}

// Bytes 0 to 9 and 30 onwards do exist in the blocks, but not in this part, so its own bounds must
// be checked and not those of the memory.
TEST_F(Sequence, RefusesWhatLiesOutside) {
  const auto part = sequence_.Slice(10, 20);
  EXPECT_THROW(part.Slice(0, 21), ArgumentException);
  EXPECT_THROW(part.SliceFrom(-1), ArgumentException);
  EXPECT_THROW(part.SliceFromPosition(sequence_.GetStart()), ArgumentException);
  EXPECT_THROW(part.SliceBetween(part.GetEnd(), part.GetStart()), ArgumentException);
}

// The slice ends behind "one", so from 8186 a target of 10 bytes gets only 3, and then 0 for the
// end. Seeking to the length 8189 is allowed, one further is not.
TEST_F(Sequence, IsReadAsAStream) {
  TVlReadOnlyStream stream(sequence_.Slice(0, 8189));
  EXPECT_EQ(stream.Seek(8186, TSeekOrigin::soBeginning), 8186);
  TBytes target(10);
  EXPECT_EQ(stream.Read(target), 3u);
  EXPECT_EQ(target[0], 'o');
  EXPECT_EQ(stream.Read(target), 0u);
  EXPECT_EQ(stream.Seek(0, TSeekOrigin::soEnd), 8189);
  EXPECT_THROW(stream.Seek(8190, TSeekOrigin::soBeginning), EVlError);
  EXPECT_THROW(stream.Write(target), Exception);
}

TEST(Pipe, HandsOverOnlyWhatIsFlushed) {
  TVlPipe pipe;
  EXPECT_FALSE(pipe.Reader.TryRead());
  const auto memory = pipe.Writer.GetMemory(5000);
  ASSERT_GE(memory.size(), 5000u);
  memory[0] = 'a';
  // The limit is the memory handed out, which may be more than the 5000 asked for. The refused
  // call changes nothing, so the next Advance still works.
  EXPECT_THROW(pipe.Writer.Advance(memory.size() + 1), ArgumentException);
  pipe.Writer.Advance(1);
  EXPECT_FALSE(pipe.Reader.TryRead());
  pipe.Writer.Flush();
  auto result = pipe.Reader.TryRead();
  ASSERT_TRUE(result);
  EXPECT_EQ(Text(result->Buffer), "a");
  // The first read is still open, since no AdvanceTo has followed it.
  EXPECT_THROW(pipe.Reader.TryRead(), InvalidOperationException);

  // Looked at, but left there: it comes again with the next bytes.
  pipe.Reader.AdvanceTo(result->Buffer.GetStart(), result->Buffer.GetEnd());
  EXPECT_FALSE(pipe.Reader.TryRead());
  // Write flushes by itself, so the reader sees the byte without a call of Flush.
  pipe.Writer.Write(AsBytes("b"));
  result = pipe.Reader.TryRead();
  EXPECT_EQ(Text(result->Buffer), "ab");
  pipe.Reader.AdvanceTo(result->Buffer.GetEnd());
  EXPECT_THROW(pipe.Reader.AdvanceTo(result->Buffer.GetStart()), InvalidOperationException);
}

TEST(Pipe, MemoryBeingFilledOutlivesAReaderThatConsumesAll) {
  TVlPipe pipe;
  pipe.Writer.Write(AsBytes("a"));
  const auto memory = pipe.Writer.GetMemory();
  // Consumes every byte that was flushed while the writer still holds memory behind them. That
  // block must not go back to the pool yet, or the 'b' would be lost.
  pipe.Reader.AdvanceTo(pipe.Reader.TryRead()->Buffer.GetEnd());
  memory[0] = 'b';
  pipe.Writer.Advance(1);
  pipe.Writer.Flush();
  EXPECT_EQ(Text(pipe.Reader.TryRead()->Buffer), "b");
}

TEST(Pipe, AWriterTooFarAheadWaitsForTheReader) {
  TVlPipe pipe({.MinimumSegmentSize = 4096, .PauseWriterThreshold = 4, .ResumeWriterThreshold = 2});
  pipe.Writer.Write(AsBytes("abc"));
  // Three bytes are below the threshold of 4, the fourth reaches it, and the wait for the reader
  // runs out after 1 ms. The flush stays pending, so its result cannot be fetched yet.
  EXPECT_THROW(pipe.Writer.Write(AsBytes("d"), 1ms), OperationCanceledException);
  EXPECT_THROW(pipe.Writer.GetFlushResult(), InvalidOperationException);
  EXPECT_TRUE(pipe.Writer.GetAwaiting());
  EXPECT_FALSE(pipe.Reader.GetAwaiting());
  std::thread reader([&] {
    const auto buffer = pipe.Reader.Read().Buffer;
    // Leaves at most one byte of the four, which is below the 2 at which the writer may go on; the
    // Flush in the main thread returns then.
    pipe.Reader.AdvanceTo(buffer.GetPosition(3));
  });
  EXPECT_FALSE(pipe.Writer.Flush().IsCompleted);
  reader.join();

  TVlPipe unlimited(
      {.MinimumSegmentSize = 4096, .PauseWriterThreshold = 0, .ResumeWriterThreshold = 0});
  // A threshold of 0 means no limit: a million bytes pass even with no time to wait.
  unlimited.Writer.Write(TBytes(1'000'000), 0ms);
}

TEST(Pipe, WaitsEndWhenTheyAreCancelled) {
  TVlPipe pipe;
  EXPECT_THROW(pipe.Reader.Read(1ms), OperationCanceledException);
  // Nobody is waiting yet, so the cancellation has to be kept for the next Read.
  pipe.Reader.CancelPendingRead();
  EXPECT_TRUE(pipe.Reader.Read().IsCanceled);
  TVlCancellationToken token;
  std::thread other([&] { token.Cancel(); });
  // The token may be cancelled before the wait begins or during it, and either way Read must end.
  EXPECT_THROW(pipe.Reader.Read(kNoTimeout, &token), OperationCanceledException);
  other.join();
  EXPECT_FALSE(pipe.Reader.TryRead());
}

TEST(Pipe, TheEndOfOneSideReachesTheOther) {
  TVlPipe pipe;
  bool readable = false;
  // Runs inside the Write below, on the same thread, so a plain bool is enough.
  pipe.Reader.OnReadCompleted([&] { readable = true; });
  pipe.Writer.Write(AsBytes("a"));
  EXPECT_TRUE(readable);
  pipe.Writer.Complete(std::make_exception_ptr(InvalidDataException("broken")));
  // The writer's error is thrown once; the next Read still delivers the byte written before it.
  EXPECT_THROW(pipe.Reader.Read(), InvalidDataException);
  const auto last = pipe.Reader.Read();
  EXPECT_TRUE(last.IsCompleted);
  EXPECT_EQ(Text(last.Buffer), "a");
  // Both sides must be complete before the pipe can be used again, and the reader is not.
  EXPECT_THROW(pipe.Reset(), InvalidOperationException);

  bool told = false;
  pipe.Writer.OnReaderCompleted([&](const std::exception_ptr& error) { told = error == nullptr; });
  pipe.Reader.Complete();
  EXPECT_TRUE(told);
  EXPECT_TRUE(pipe.Reader.GetCompleted());
  pipe.Reset();
  EXPECT_FALSE(pipe.Reader.GetCompleted());
  EXPECT_TRUE(pipe.Reader.GetAwaiting());
  pipe.Writer.Write(AsBytes("b"));
  EXPECT_EQ(Text(pipe.Reader.Read().Buffer), "b");
}

TEST(Pipe, ADuplexPairCarriesBytesBetweenThreads) {
  const auto [client, server] = CreateDuplexPair();
  std::string sent;
  // About 1.09 million bytes of running numbers, so that a lost or swapped piece changes the text.
  for (int i = 0; i < 200'000; ++i) sent += std::to_string(i);
  std::thread writer([&, &client = client] {
    for (std::size_t at = 0; at < sent.size(); at += 1000)
      client.Writer->Write(AsBytes(std::string_view(sent).substr(at, 1000)));
    client.Writer->Complete();
  });
  std::string received;
  for (bool completed = false; !completed;) {
    const auto result = server.Reader->Read();
    completed = result.IsCompleted;
    // The last result can carry bytes as well as the completion, so they are added before the loop
    // ends.
    received += Text(result.Buffer);
    server.Reader->AdvanceTo(result.Buffer.GetEnd());
  }
  writer.join();
  EXPECT_TRUE(received == sent);
}

}  // namespace
}  // namespace vornask
