/*
 * Passes bytes from a writer to a reader through a chain of segments, with back pressure. The
 * writer fills memory from GetMemory, counts it with Advance and publishes it with Flush; the
 * reader takes a view of the published bytes and gives it back with AdvanceTo. Both ends share the
 * pipe's lock, segments and progress, whose positions count bytes since the start and keep
 * Consumed <= Examined <= Flushed <= Written. An end waits while its MustWait holds, and the other
 * end wakes it through Resume.
 */
#include "tls/buffers/VlPipe.h"

#include <algorithm>
#include <utility>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"

namespace vornask {
namespace {

constexpr std::string_view sNoResultYet = "Can not GetResult unless awaiter is completed";
constexpr std::string_view sReaderCompleted = "Reading is not allowed after reader was completed";
constexpr std::string_view sWriterCompleted = "Writing is not allowed after writer was completed";

void Require(bool condition, std::string_view message) {
  if (!condition) throw InvalidOperationException(message);
}

// Negative thresholds are replaced by multiples of the segment size: with segments of 4096, pause
// at 262144 and resume at 65536. A zero is kept, and for the pause it means that the writer is
// never held back.
TVlPipeOptions WithThresholds(TVlPipeOptions options) {
  const auto segment = static_cast<std::int64_t>(options.MinimumSegmentSize);
  if (options.PauseWriterThreshold < 0) options.PauseWriterThreshold = segment * 64;
  if (options.ResumeWriterThreshold < 0) options.ResumeWriterThreshold = segment * 16;
  return options;
}

}  // namespace

TVlPipeEnd& TVlPipeEnd::Other() const {
  if (this == &pipe_.Reader) return pipe_.Writer;
  return pipe_.Reader;
}

bool TVlPipeEnd::GetAwaiting() const {
  const std::lock_guard guard(pipe_.lock_);
  return MustWait();
}

bool TVlPipeEnd::GetCompleted() const {
  const std::lock_guard guard(pipe_.lock_);
  return completed_;
}

void TVlPipeEnd::Wait(std::chrono::milliseconds timeout, TVlCancellationToken* token,
                      std::string_view timeoutMessage) {
  if (token) token->ThrowIfCancellationRequested();
  {
    // Made before the lock is taken and destroyed after its release, because CancelPending takes
    // the same lock.
    const TCancellationGuard interrupt(token, [this] { CancelPending(); });
    std::unique_lock guard(pipe_.lock_);
    if (!TDeadline::After(timeout).Wait(ready_, guard, [this] { return !MustWait(); }))
      throw OperationCanceledException(Format(timeoutMessage, timeout.count()));
  }
  if (token && token->IsCancellationRequested()) {
    const std::lock_guard guard(pipe_.lock_);
    // CancelPending has left the flag set. It is cleared before the throw, or the next operation
    // would report a cancellation that was already told.
    canceled_ = false;
    token->ThrowIfCancellationRequested();
  }
}

// Needs the lock held and returns with it released. The continuation runs outside the lock because
// it may call the pipe again, and exchange makes it run once for each registration.
void TVlPipeEnd::Resume(std::unique_lock<std::mutex>& guard) {
  ready_.notify_all();
  const auto continuation = std::exchange(continuation_, nullptr);
  guard.unlock();
  if (continuation) continuation();
}

void TVlPipeEnd::CancelPending() {
  std::unique_lock guard(pipe_.lock_);
  canceled_ = true;
  Resume(guard);
}

void TVlPipeEnd::CallWhenReady(std::function<void()> continuation) {
  std::unique_lock guard(pipe_.lock_);
  continuation_ = std::move(continuation);
  // If there is nothing to wait for, the continuation runs at once, on the calling thread.
  if (!MustWait()) Resume(guard);
}

void TVlPipeEnd::CallWhenOtherCompleted(TCompleted event) {
  if (!event) throw ArgumentException("Event");
  std::unique_lock guard(pipe_.lock_);
  if (!Other().completed_) {
    onOtherCompleted_ = std::move(event);
    return;
  }
  guard.unlock();
  // The event gets no error here: one stored by the earlier Complete stays with that end and is
  // thrown by the next read or flush.
  event(nullptr);
}

void TVlPipeEnd::ThrowErrorOfOther() {
  // Called under the lock. Exchange clears the error, so it is thrown once.
  if (const auto error = std::exchange(Other().error_, nullptr)) std::rethrow_exception(error);
}

void TVlPipeEnd::Complete(std::exception_ptr error) {
  TVlPipeEnd& other = Other();
  std::unique_lock guard(pipe_.lock_);
  completed_ = true;
  // Completing the writer also publishes what was advanced but not flushed, so those bytes aren't
  // lost.
  if (this == &pipe_.Writer) pipe_.progress_.Flushed = pipe_.progress_.Written;
  const auto event = std::exchange(other.onOtherCompleted_, nullptr);
  // The error goes one way only: to the event if there is one, else it is stored for the other end
  // to throw.
  if (!event) error_ = error;
  // The first end to complete leaves the segments, as the other may still be using them; the
  // second clears them.
  if (other.completed_) pipe_.segments_.clear();
  other.Resume(guard);
  if (event) event(error);
}

void TVlPipeEnd::Reset() {
  canceled_ = completed_ = false;
  error_ = nullptr;
  continuation_ = nullptr;
  onOtherCompleted_ = nullptr;
}

std::span<std::uint8_t> TVlPipeWriter::GetMemory(std::size_t sizeHint) {
  const std::lock_guard guard(pipe_.lock_);
  Require(!completed_, sWriterCompleted);
  // Until Flush, this stops FreeConsumedSegments from clearing the segment whose memory the writer
  // is about to fill.
  pipe_.progress_.IsWriting = true;
  auto& segments = pipe_.segments_;
  sizeHint = std::max<std::size_t>(sizeHint, 1);
  // A hint of 0 counts as 1, so the span is never empty. If the last segment has 100 bytes left
  // and 200 are asked for, a new one is added and the 100 stay unused; positions still run on,
  // since it starts at Written.
  if (segments.empty() || segments.back().Writable().size() < sizeHint) {
    TVlBufferSegment* last = segments.empty() ? nullptr : &segments.back();
    segments.emplace_back(
        TVlMemoryPool::Global().Rent(std::max(sizeHint, pipe_.options_.MinimumSegmentSize)),
        pipe_.progress_.Written);
    if (last) last->Next = &segments.back();
  }
  return segments.back().Writable();
}

void TVlPipeWriter::Advance(std::size_t count) {
  const std::lock_guard guard(pipe_.lock_);
  auto& segments = pipe_.segments_;
  // The count can't exceed the room in the last segment, the only one that GetMemory hands out.
  if (count > (segments.empty() ? 0 : segments.back().Writable().size()))
    throw ArgumentException("Count");
  if (count == 0) return;
  segments.back().Length += count;
  // Only Written moves; the reader sees the bytes once Flushed catches up.
  pipe_.progress_.Written += static_cast<std::int64_t>(count);
}

bool TVlPipeWriter::MustWait() const {
  // A completed reader ends the pause, since nobody would examine the bytes that hold the writer
  // back.
  return pipe_.progress_.IsPaused && !canceled_ && !pipe_.Reader.completed_;
}

TVlFlushResult TVlPipeWriter::Flush(std::chrono::milliseconds timeout,
                                    TVlCancellationToken* token) {
  {
    std::unique_lock guard(pipe_.lock_);
    auto& progress = pipe_.progress_;
    progress.IsWriting = false;
    if (progress.Flushed < progress.Written) {
      progress.Flushed = progress.Written;
      const std::int64_t pause = pipe_.options_.PauseWriterThreshold;
      // With a threshold of 65536, 70000 bytes flushed and none examined, the writer pauses; if
      // 10000 have been examined, 60000 remain and it goes on.
      if (pause > 0 && progress.Flushed - progress.Examined >= pause) progress.IsPaused = true;
      pipe_.Reader.Resume(guard);
    }
  }
  // The bytes are published already, so after a timeout or a cancellation here the reader still
  // gets them, and writing them again would send them twice.
  Wait(timeout, token, "The writing timed out after %d milliseconds");
  return GetFlushResult();
}

TVlFlushResult TVlPipeWriter::GetFlushResult() {
  const std::lock_guard guard(pipe_.lock_);
  Require(!MustWait(), sNoResultYet);
  ThrowErrorOfOther();
  return {std::exchange(canceled_, false), pipe_.Reader.completed_};
}

TVlFlushResult TVlPipeWriter::Write(TByteView source, std::chrono::milliseconds timeout,
                                    TVlCancellationToken* token) {
  TVlPipeWriterStream(*this).Write(source);
  return Flush(timeout, token);
}

bool TVlPipeReader::MustWait() const {
  const auto& progress = pipe_.progress_;
  // What counts is the examined position, not the consumed one. A reader that consumed 10 of 50
  // flushed bytes but examined all 50 waits for a 51st.
  return progress.Examined == progress.Flushed && !canceled_ && !completed_ &&
         !pipe_.Writer.completed_;
}

TVlReadResult TVlPipeReader::Read(std::chrono::milliseconds timeout, TVlCancellationToken* token) {
  Wait(timeout, token, "The reading timed out after %d milliseconds");
  return GetReadResult();
}

std::optional<TVlReadResult> TVlPipeReader::TryRead() {
  const std::lock_guard guard(pipe_.lock_);
  Require(!completed_, sReaderCompleted);
  if (MustWait()) return std::nullopt;
  auto& progress = pipe_.progress_;
  Require(progress.Reading != TVlPipe::TProgress::rsReading, "Reading is already in progress");
  // A stored error of the writer comes before any bytes still in the pipe. The reading state
  // hasn't changed yet, so a later call can still fetch them.
  ThrowErrorOfOther();
  const bool canceled = std::exchange(canceled_, false);
  // A cancelled read may be followed by another without AdvanceTo; an ordinary one must be closed
  // by AdvanceTo first.
  progress.Reading = canceled ? TVlPipe::TProgress::rsTentative : TVlPipe::TProgress::rsReading;
  const auto& segments = pipe_.segments_;
  TVlReadOnlySequence buffer({segments.empty() ? nullptr : &segments.front(), progress.Consumed},
                             {segments.empty() ? nullptr : &segments.back(), progress.Flushed});
  return TVlReadResult{canceled, pipe_.Writer.completed_, buffer};
}

TVlReadResult TVlPipeReader::GetReadResult() {
  const auto result = TryRead();
  Require(result.has_value(), sNoResultYet);
  return *result;
}

// Consumed bytes are given up, while those up to examined are kept but don't count as new. All
// checks precede the first change, so a refused call leaves the progress as it was.
void TVlPipeReader::AdvanceTo(TVlSequencePosition consumed, TVlSequencePosition examined) {
  std::unique_lock guard(pipe_.lock_);
  auto& progress = pipe_.progress_;
  Require(!completed_, sReaderCompleted);
  Require(examined >= consumed,
          "The examined position must be greater than or equal to the consumed position");
  Require(examined.Index >= progress.Examined && examined.Index <= progress.Flushed,
          "The examined position cannot be less than the previously examined position");
  Require(consumed.Index >= progress.Consumed,
          "The PipeReader has already advanced past the provided position");
  Require(progress.Reading != TVlPipe::TProgress::rsIdle, "No reading operation to complete");
  progress.Reading = TVlPipe::TProgress::rsIdle;
  progress.Consumed = consumed.Index;
  progress.Examined = examined.Index;
  pipe_.FreeConsumedSegments();
  const std::int64_t unseen = progress.Flushed - progress.Examined;
  // With 70000 flushed and a resume threshold of 16384, examining up to 50000 leaves 20000 unseen
  // and the writer paused; up to 60000 leaves 10000 and wakes it. The test for unseen > 0 lets a
  // threshold of 0 resume once everything is examined.
  if (!progress.IsPaused || (unseen > 0 && unseen >= pipe_.options_.ResumeWriterThreshold)) return;
  progress.IsPaused = false;
  pipe_.Writer.Resume(guard);
}

TVlPipe::TVlPipe(const TVlPipeOptions& options) : options_(WithThresholds(options)) {}

void TVlPipe::FreeConsumedSegments() {
  // The last segment is spared, because the writer may still have room in it. It goes below only
  // when all that was written is consumed and no write is under way.
  while (segments_.size() > 1 && segments_.front().End() <= progress_.Consumed)
    segments_.pop_front();
  if (progress_.Consumed == progress_.Written && !progress_.IsWriting) segments_.clear();
}

void TVlPipe::Reset() {
  const std::lock_guard guard(lock_);
  // With both ends completed the segments are cleared already, so only flags and progress remain
  // to be reset.
  Require(Reader.completed_ && Writer.completed_,
          "Both reader and writer has to be completed to be able to reset the pipe");
  Reader.Reset();
  Writer.Reset();
  progress_ = {};
}

std::size_t TVlPipeWriterStream::Read(std::span<std::uint8_t>) {
  throw Exception("The stream is write-only");
}

std::size_t TVlPipeWriterStream::Write(std::span<const std::uint8_t> source) {
  // Splits the source over as many segments as it needs. Nothing is flushed here, so the reader
  // isn't woken until the caller flushes.
  for (TByteView rest = source; !rest.empty();) {
    const std::span<std::uint8_t> memory = writer_.GetMemory();
    const std::size_t count = std::min(memory.size(), rest.size());
    std::copy_n(rest.begin(), count, memory.begin());
    writer_.Advance(count);
    rest = rest.subspan(count);
  }
  return source.size();
}

TVlDuplexPipePair CreateDuplexPair(const TVlPipeOptions& options) {
  const auto a = std::make_shared<TVlPipe>(options), b = std::make_shared<TVlPipe>(options);
  const auto reader = [](const auto& pipe) {
    // Shares ownership of the whole pipe while pointing at one end, so the pipe lives as long as
    // either end is held.
    return std::shared_ptr<TVlPipeReader>(pipe, &pipe->Reader);
  };
  const auto writer = [](const auto& pipe) {
    return std::shared_ptr<TVlPipeWriter>(pipe, &pipe->Writer);
  };
  // The ends are crossed: what the first side writes into b the second reads from b, and the
  // answers travel through a.
  return {{reader(a), writer(b)}, {reader(b), writer(a)}};
}

}  // namespace vornask
