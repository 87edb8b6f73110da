// Decrypted data on its way from the thread that reads records to the one that uses the data. One
// thread writes and one reads at a time; the questions, the waits and SetClosed are for everybody.
// Stored bytes are never moved: they lie in a chain of equal blocks.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <limits>
#include <memory>
#include <mutex>
#include <optional>

#include "foundation/Bytes.h"
#include "foundation/Deadline.h"
#include "foundation/Stream.h"
#include "foundation/VlErrors.h"

namespace vornask {

class TReceiveBuffer {
 public:
  explicit TReceiveBuffer(std::size_t blockSize) : blockSize_(blockSize) {}

  void Write(TByteView data);
  // No more data will come. What is there can still be read, and nobody waits for more.
  void SetClosed();

  // What is there, without waiting; 0 when there is nothing.
  std::size_t Read(std::span<std::uint8_t> target);
  std::size_t Skip(std::size_t count);
  std::size_t ReadToStream(TStream& stream);

  std::size_t DataLength() const;
  // seSuccess once so many bytes are there, else seConnectionTimeout or seSocketClosed.
  TVlErrorCode WaitForDataEx(std::size_t count, const TDeadline& deadline);
  bool WaitForData(std::size_t count, const TDeadline& deadline) {
    return WaitForDataEx(count, deadline) == TVlErrorCode::seSuccess;
  }

  // For the reading thread. Indexes count from the next unread byte.
  std::uint8_t PeekByte(std::size_t index) const;  // EVlError seNotEnoughData
  std::optional<std::size_t> IndexOf(std::uint8_t value, std::size_t start = 0) const;

  // Called by the writing thread after each Write. Setting another waits for a call that runs.
  void SetOnDataReceived(std::function<void()> event);

 private:
  using TBlock = std::unique_ptr<std::uint8_t[]>;

  // The bytes from `index` on that lie in one piece; none behind the end. The lock is held.
  std::span<std::uint8_t> Run(std::size_t index) const;
  // Hands the unread bytes to `sink`, piece by piece and without the lock.
  std::size_t Take(std::size_t limit, const std::function<void(TByteView)>& sink);

  const std::size_t blockSize_;
  mutable std::mutex lock_;  // guards what follows, but not the bytes
  std::condition_variable changed_;
  std::deque<TBlock> blocks_;
  std::size_t start_ = 0;   // of the unread bytes in the first block
  std::size_t length_ = 0;  // of the unread bytes
  bool closed_ = false;

  std::recursive_mutex eventLock_;  // held while the event runs, which may set another
  std::function<void()> onDataReceived_;
};

}  // namespace vornask
