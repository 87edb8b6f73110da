#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <mutex>

#include "TestSocket.h"
#include "tls/VlSSLServerConnection.h"

namespace vornask {
namespace {

// Has always something to read.
class TEndlessVio : public TQXVio {
 public:
  std::size_t ReadNoWait(std::span<std::uint8_t>) override { return 1; }
  void Write(TByteView) override {}
  bool WaitForData(const TDeadline&) override { return true; }
  void SetTimeout(int) override {}
  bool GetConnected() const override { return true; }
  void Close() noexcept override {}
};

// Whoever receives anew is held up until somebody else wants to stop the receiving. The next one
// who stops it finds its thread on the way to the handler, whose event then has to wait.
class TLateVio final : public TEndlessVio {
 public:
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

// Counts who receives, and tells when somebody stops it.
class TCountingVio final : public TEndlessVio {
 public:
  void SetAsyncReceive(std::function<bool()> onReadable) override {
    if (!onReadable) return std::call_once(once_, [this] { Stopped.set_value(); });
    if (++Receivers == 1) onReadable();
  }

  std::atomic<int> Receivers = 0;
  std::promise<void> Stopped;

 private:
  std::once_flag once_;
};

TEST(SecureStream, LetsNoHandlerRenewItselfWhileItIsStopped) {
  const auto vio = std::make_shared<TCountingVio>();
  std::promise<void> running;
  TVlSSLServerConnection stream(vio);
  stream.SetOnAsyncReceive([&] {
    running.set_value();
    vio->Stopped.get_future().wait();
    stream.SetOnAsyncReceive([] {});
  });
  stream.Connect();
  running.get_future().wait();
  stream.SetOnAsyncReceive(nullptr);
  EXPECT_EQ(vio->Receivers, 1);
}

// Has nothing to read yet.
class TSilentVio final : public TEndlessVio {
 public:
  bool WaitForData(const TDeadline&) override { return false; }
  void SetAsyncReceive(std::function<bool()> onReadable) override {
    if (onReadable) GoesOn = onReadable();
  }
  bool GoesOn = false;
};

TEST(SecureStream, GoesOnReceivingWhenTheFirstCallBringsNothing) {
  const auto vio = std::make_shared<TSilentVio>();
  TVlSSLServerConnection stream(vio);
  stream.SetOnAsyncReceive([] {});
  stream.Connect();
  EXPECT_TRUE(vio->GoesOn);
}

// Has a byte to read, or its end alone, or an error.
class TShortVio final : public TEndlessVio {
 public:
  enum TContent { Byte, End, Error };
  explicit TShortVio(TContent content) : content_(content) {}

  std::size_t ReadNoWait(std::span<std::uint8_t>) override {
    isRead_ = true;
    if (content_ == Error) throw SocketException("broken");
    return content_ == Byte ? 1 : 0;
  }
  bool WaitForData(const TDeadline&) override { return content_ != Byte || !isRead_; }
  bool GetConnected() const override { return content_ != Error || !isRead_; }
  void SetAsyncReceive(std::function<bool()> onReadable) override {
    if (onReadable) onReadable();
  }

 private:
  const TContent content_;
  bool isRead_ = false;
};

// Each start of the events, by the first handler and behind it, finds the same.
TEST(SecureStream, TellsNothingTwice) {
  for (const auto content : {TShortVio::Byte, TShortVio::End, TShortVio::Error}) {
    int calls = 0;
    TVlSSLServerConnection stream(std::make_shared<TShortVio>(content));
    stream.SetOnAsyncReceive([&] {
      stream.SetOnAsyncReceive([&] {
        ++calls;
        std::uint8_t byte = 0;
        stream.ReadNoWait({&byte, 1});
      });
    });
    stream.Connect();
    for (int i = 0; i < 2; ++i) {  // both handlers
      std::promise<void> last;
      TAsyncEvents::Shared()->Notify(TVlEventCallMode::ecAsynchronous, &last,
                                     [&] { last.set_value(); });
      last.get_future().wait();
    }
    EXPECT_EQ(calls, 1) << content;
  }
}

}  // namespace
}  // namespace vornask
