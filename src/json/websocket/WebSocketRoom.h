// How much of what a server sends may wait for the application. Beyond that nothing more is read,
// so that the server has to wait in its turn. For all threads. What earlier connections of the same
// client have left takes room from the next one.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <memory>
#include <mutex>
#include <utility>

namespace vornask {

class TWebSocketRoom : public std::enable_shared_from_this<TWebSocketRoom> {
 public:
  struct TWaiting {  // of all connections
    std::mutex Lock;
    std::condition_variable Changed;
    std::size_t Size = 0;
  };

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

  TWebSocketRoom(std::size_t maxSize, std::shared_ptr<TWaiting> waiting)
      : maxSize_(maxSize), waiting_(std::move(waiting)) {}

  bool IsFull() const;
  TStayPtr Enter(std::size_t size) { return std::make_shared<TStay>(shared_from_this(), size); }
  // Returns once there is room for more. False: somebody waits for the end of the connection
  // instead, and what comes before that has to be dropped.
  bool Wait();
  void StopWaiting();

 private:
  const std::size_t maxSize_;
  const std::shared_ptr<TWaiting> waiting_;  // its lock guards what follows, too
  bool isEnding_ = false;
  bool isLeftOut_ = false;  // what follows something that was dropped is, too
};

}  // namespace vornask
