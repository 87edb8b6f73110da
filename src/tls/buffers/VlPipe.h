// A pipe in memory: one thread writes into its blocks in place, another reads them in place.
//
// The writer asks for memory, fills it, advances and flushes; only what is flushed reaches the
// reader. The reader reads, uses the bytes and says how far it consumed and how far it looked: the
// next read waits for more than it has seen. A writer that is too far ahead waits in Flush.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include "foundation/CancellationToken.h"
#include "tls/buffers/VlReadOnlySequence.h"

namespace vornask {

struct TVlPipeOptions {
  std::size_t MinimumSegmentSize = 4096;
  // Unseen bytes at which a flush waits, and below which it goes on. 0: it never waits; -1: 64 and
  // 16 segments.
  std::int64_t PauseWriterThreshold = -1;
  std::int64_t ResumeWriterThreshold = -1;
};

struct TVlFlushResult {
  bool IsCanceled = false;
  bool IsCompleted = false;  // the reader reads no more
};
struct TVlReadResult {
  bool IsCanceled = false;
  bool IsCompleted = false;  // the writer writes no more
  TVlReadOnlySequence Buffer;
};

class TVlPipe;
constexpr auto kNoTimeout = std::chrono::milliseconds::max();

// What both ends have in common. Waits throw OperationCanceledException when their time is over or
// the token is cancelled. The calls that a user leaves here come from the other end's thread.
class TVlPipeEnd {
 public:
  TVlPipeEnd(const TVlPipeEnd&) = delete;
  TVlPipeEnd& operator=(const TVlPipeEnd&) = delete;

  // Whether this end would have to wait now: there is nothing new to read, or too much is unread.
  bool GetAwaiting() const;
  bool GetCompleted() const;

  // Nothing more from this end. An error reaches the other one: its call for that, or else its next
  // result throws it.
  void Complete(std::exception_ptr error = nullptr);

 protected:
  using TCompleted = std::function<void(std::exception_ptr)>;

  explicit TVlPipeEnd(TVlPipe& pipe) : pipe_(pipe) {}
  ~TVlPipeEnd() = default;

  virtual bool MustWait() const = 0;  // the lock is held
  TVlPipeEnd& Other() const;
  void Wait(std::chrono::milliseconds timeout, TVlCancellationToken* token,
            std::string_view timeoutMessage);
  void CancelPending();
  void CallWhenReady(std::function<void()> continuation);
  void CallWhenOtherCompleted(TCompleted event);
  // Ends the waits of this end. Gives the lock back.
  void Resume(std::unique_lock<std::mutex>& guard);
  void ThrowErrorOfOther();
  void Reset();

  friend class TVlPipe;
  friend class TVlPipeReader;
  friend class TVlPipeWriter;
  TVlPipe& pipe_;
  std::condition_variable ready_;
  bool canceled_ = false;
  bool completed_ = false;
  std::exception_ptr error_;
  std::function<void()> continuation_;
  TCompleted onOtherCompleted_;
};

class TVlPipeWriter : public TVlPipeEnd {
 public:
  // Room for at least so many bytes, and for one; until the next call but Advance.
  std::span<std::uint8_t> GetMemory(std::size_t sizeHint = 0);
  void Advance(std::size_t count);
  TVlFlushResult Flush(std::chrono::milliseconds timeout = kNoTimeout,
                       TVlCancellationToken* token = nullptr);
  // Copies the bytes and flushes.
  TVlFlushResult Write(TByteView source, std::chrono::milliseconds timeout = kNoTimeout,
                       TVlCancellationToken* token = nullptr);
  void CancelPendingFlush() { CancelPending(); }

  // For who doesn't want to wait: flush with a time-out of 0, then take the result in this call.
  void OnFlushCompleted(std::function<void()> continuation) {
    CallWhenReady(std::move(continuation));
  }
  TVlFlushResult GetFlushResult();
  void OnReaderCompleted(TCompleted event) { CallWhenOtherCompleted(std::move(event)); }

 private:
  friend class TVlPipe;
  using TVlPipeEnd::TVlPipeEnd;
  bool MustWait() const override;
};

class TVlPipeReader : public TVlPipeEnd {
 public:
  // All that was flushed and not consumed. Each result needs an AdvanceTo before the next one,
  // unless it was cancelled.
  TVlReadResult Read(std::chrono::milliseconds timeout = kNoTimeout,
                     TVlCancellationToken* token = nullptr);
  std::optional<TVlReadResult> TryRead();
  void AdvanceTo(TVlSequencePosition consumed) { AdvanceTo(consumed, consumed); }
  void AdvanceTo(TVlSequencePosition consumed, TVlSequencePosition examined);
  void CancelPendingRead() { CancelPending(); }

  void OnReadCompleted(std::function<void()> continuation) {
    CallWhenReady(std::move(continuation));
  }
  TVlReadResult GetReadResult();
  void OnWriterCompleted(TCompleted event) { CallWhenOtherCompleted(std::move(event)); }

 private:
  friend class TVlPipe;
  using TVlPipeEnd::TVlPipeEnd;
  bool MustWait() const override;
};

class TVlPipe {
 public:
  explicit TVlPipe(const TVlPipeOptions& options = {});

  TVlPipeReader Reader{*this};
  TVlPipeWriter Writer{*this};

  // Makes it as new, once both ends are completed.
  void Reset();

 private:
  friend class TVlPipeEnd;
  friend class TVlPipeReader;
  friend class TVlPipeWriter;

  // Indexes in the stream of bytes: consumed <= examined <= flushed <= written.
  struct TProgress {
    std::int64_t Consumed = 0;
    std::int64_t Examined = 0;
    std::int64_t Flushed = 0;
    std::int64_t Written = 0;
    bool IsWriting = false;  // somebody may be filling the last segment
    bool IsPaused = false;
    enum { rsIdle, rsTentative, rsReading } Reading = rsIdle;
  };

  void FreeConsumedSegments();

  const TVlPipeOptions options_;
  std::mutex lock_;  // guards all but the bytes
  TProgress progress_;
  std::deque<TVlBufferSegment> segments_;  // never moves them
};

// Appends to a pipe; its user flushes.
class TVlPipeWriterStream : public TStream {
 public:
  explicit TVlPipeWriterStream(TVlPipeWriter& writer) : writer_(writer) {}

  std::size_t Read(std::span<std::uint8_t> target) override;  // always throws
  std::size_t Write(std::span<const std::uint8_t> source) override;
  std::int64_t Seek(std::int64_t, TSeekOrigin) override { return 0; }
  void SetSize(std::int64_t) override {}

 private:
  TVlPipeWriter& writer_;
};

// One end of a connection in memory: what is written here is read at the other end.
struct TVlDuplexPipe {
  std::shared_ptr<TVlPipeReader> Reader;
  std::shared_ptr<TVlPipeWriter> Writer;
};
struct TVlDuplexPipePair {
  TVlDuplexPipe First, Second;
};
TVlDuplexPipePair CreateDuplexPair(const TVlPipeOptions& options = {});

}  // namespace vornask
