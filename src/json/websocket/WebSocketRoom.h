// How much of what a server sends may wait for the application. Beyond that nothing more is read,
// so that the server has to wait in its turn. For all threads.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <memory>
#include <mutex>

namespace vornask {

class TWebSocketRoom : public std::enable_shared_from_this<TWebSocketRoom> {
 public:
  // What waits holds one, and with it its place.
  class TStay {
   public:
    TStay(std::shared_ptr<TWebSocketRoom> room, std::size_t size);
    ~TStay();
    TStay(const TStay&) = delete;
    TStay& operator=(const TStay&) = delete;

    bool IsRoomFull() const { return room_->IsFull(); }

   private:
    const std::shared_ptr<TWebSocketRoom> room_;
    const std::size_t size_;
  };
  using TStayPtr = std::shared_ptr<const TStay>;

  explicit TWebSocketRoom(std::size_t maxSize) : maxSize_(maxSize) {}

  bool IsFull() const;
  TStayPtr Enter(std::size_t size) { return std::make_shared<TStay>(shared_from_this(), size); }
  // Returns once there is room for more. False: somebody waits for the end of the connection
  // instead, and what comes before that has to be dropped.
  bool Wait();
  void StopWaiting();

 private:
  const std::size_t maxSize_;
  mutable std::mutex lock_;
  std::condition_variable changed_;
  std::size_t size_ = 0;
  bool isEnding_ = false;
  bool isLeftOut_ = false;  // what follows something that was dropped is, too
};

}  // namespace vornask
