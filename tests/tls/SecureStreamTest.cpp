#include <gtest/gtest.h>

#include <future>

#include "TestSocket.h"
#include "tls/VlSSLServerConnection.h"

namespace vornask {
namespace {

// Has always something to read. Whoever receives anew is held up until somebody else wants to stop
// the receiving. The next one who stops it finds its thread on the way to the handler, whose event
// then has to wait.
class TLateVio final : public TQXVio {
 public:
  std::size_t ReadNoWait(std::span<std::uint8_t>) override { return 1; }
  void Write(TByteView) override {}
  bool WaitForData(const TDeadline&) override { return true; }
  void SetTimeout(int) override {}
  bool GetConnected() const override { return true; }
  void Close() noexcept override {}
  void SetAsyncReceive(std::function<bool()> onReadable) override {
    if (!onReadable) {
      if (!std::exchange(isStopped_, true)) return stopped_.set_value();
      if (!late_) return;
      events_->Notify(TVlEventCallMode::ecAsynchronous, this,
                      [over = over_] { over.wait_for(std::chrono::seconds(20)); });
      std::exchange(late_, nullptr)();
    } else if (std::exchange(isFirst_, false)) {
      onReadable();
    } else {
      Receiving.set_value();
      stopped_.get_future().wait_for(std::chrono::seconds(20));
      late_ = std::move(onReadable);
    }
  }
  bool IsReceiving() const { return late_ != nullptr; }

  std::promise<void> Receiving;
  std::promise<void> Over;  // lets the events go on

 private:
  const std::shared_ptr<TAsyncEvents> events_ = TAsyncEvents::Shared();
  const std::shared_future<void> over_{Over.get_future()};
  std::promise<void> stopped_;
  std::function<bool()> late_;
  bool isFirst_ = true, isStopped_ = false;
};

TEST(SecureStream, NeverReceivesBehindTheBackOfWhoStopsIt) {
  for (const bool isDestroyed : {false, true}) {
    const auto vio = std::make_shared<TLateVio>();
    auto stream = std::make_unique<TVlSSLServerConnection>(vio);
    stream->SetOnAsyncReceive([] {});
    stream->Connect();
    vio->Receiving.get_future().wait();
    if (isDestroyed)
      stream.reset();
    else
      stream->SetOnAsyncReceive(nullptr);
    EXPECT_FALSE(vio->IsReceiving());
    vio->Over.set_value();  // an event that is still there would run on a freed object now
    std::promise<void> last;
    TAsyncEvents::Shared()->Notify(TVlEventCallMode::ecAsynchronous, &last,
                                   [&] { last.set_value(); });
    last.get_future().wait();
  }
}

}  // namespace
}  // namespace vornask
