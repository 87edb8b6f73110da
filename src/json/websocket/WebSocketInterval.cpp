/*
 * Does one step of the watch over a client and returns when the next is due: pings while a
 * connection is open, attempts to connect while it is lost, no deadline when neither is wanted.
 * Execute looks at the client and chooses the step. Steps that may have changed the client's state
 * end by calling it again, so that the deadline fits the new state. nextPing_ and series_ carry
 * the timing from call to call and are dropped once their state has ended.
 */
#include "json/websocket/WebSocketInterval.h"

#include <algorithm>
#include <array>
#include <utility>

#include "crypto/Secret.h"
#include "json/websocket/VlWebSocketClient.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestPause = 120s;

std::chrono::milliseconds GetFirstPause(const TVlWatchDogOptions& options) {
  if (options.Interval >= 0) return std::chrono::seconds(options.Interval);
  // By chance, so that a server that comes back isn't run over by all its clients at once.
  std::array<std::uint8_t, 4> random;
  TVlRandom::Random(random);
  // From 1 to 5000 milliseconds.
  return std::chrono::milliseconds(Marshal::Read<std::uint32_t>(random) % 5000 + 1);
}

}  // namespace

TDeadline TVlWSConnectionIntervalThread::Execute() {
  const auto [heartBeat, watchDog, openConnection, isLost] = client_.GetWatchedState();
  // The next connection then starts with a full interval, and the next loss with all its attempts.
  if (!openConnection) nextPing_.reset();
  if (!isLost) series_.reset();
  if (openConnection && heartBeat.Enabled) return KeepAlive(heartBeat, *openConnection);
  if (isLost && watchDog.Enabled) return Reconnect(watchDog);
  return TDeadline::Never();
}

TDeadline TVlWSConnectionIntervalThread::KeepAlive(const TVlHeartBeatOptions& options,
                                                   TWebSocketConnection& connection) {
  if (connection.GetAnswerDue().HasPassed()) {
    client_.Fail(connection, TVlWebSocketCloseStatus::csAbnormalClosure);
    return Execute();
  }
  const bool isDue = nextPing_ && nextPing_->HasPassed();
  // The first call only sets the time, so the first ping comes one interval after it. At least a
  // second lies between pings, even with an interval of 0.
  if (!nextPing_ || isDue)
    nextPing_ = TDeadline::After(std::chrono::seconds(std::max(options.Interval, 1)));
  if (isDue) SendPing(options, connection);
  // After SendPing, which may have set the time for the answer: with an interval of 15 and a
  // timeout of 5 seconds, the answer is due first.
  return TDeadline::Earlier(*nextPing_, connection.GetAnswerDue());
}

void TVlWSConnectionIntervalThread::SendPing(const TVlHeartBeatOptions& options,
                                             TWebSocketConnection& connection) {
  std::exception_ptr error;
  try {
    connection.SendHeartBeat(std::chrono::seconds(std::max(options.Timeout, 1)));
  } catch (const std::exception&) {
    error = std::current_exception();
  }
  if (error) client_.HandleAsyncError(std::move(error));
}

TDeadline TVlWSConnectionIntervalThread::Reconnect(const TVlWatchDogOptions& options) {
  // The first call after a loss fixes the time of the first attempt; later calls before that time
  // just return it.
  if (!series_) {
    const auto pause = GetFirstPause(options);
    series_ = {options.Attempts, pause, TDeadline::After(pause)};
  }
  if (!series_->Next.HasPassed()) return series_->Next;
  std::exception_ptr error;
  try {
    client_.Reconnect();
  } catch (const std::exception&) {
    error = std::current_exception();
  }
  return error ? AfterFailure(options, std::move(error)) : Execute();
}

TDeadline TVlWSConnectionIntervalThread::AfterFailure(const TVlWatchDogOptions& options,
                                                      std::exception_ptr error) {
  // Somebody may have closed the client meanwhile, or connected it himself.
  if (!client_.GetWatchedState().IsLost) return Execute();
  client_.HandleAsyncError(std::move(error));
  // With 3 attempts the third failure brings the count to 0 and gives up. With 0 attempts nothing
  // is counted.
  if (options.Attempts > 0 && --series_->AttemptsLeft == 0) {
    client_.GiveUp();
    return Execute();
  }
  auto& [attemptsLeft, pause, next] = *series_;
  // A fixed interval stays as it is. A pause by chance grows by half, say from 4 seconds to 6 and
  // then 9, until it has reached 120 seconds or more; as the last step starts below that, it ends
  // below 180.
  if (options.Interval < 0 && pause < kLongestPause) pause += pause / 2;
  return next = TDeadline::After(pause);
}

}  // namespace vornask
