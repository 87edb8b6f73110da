// Peers on the loopback interface.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <string>
#include <thread>

#include "net/VlTCPServer.h"

namespace vornask {

inline void Send(TQXVio& vio, std::string_view text) { vio.Write(AsBytes(text)); }

// So many bytes, fewer only when the connection ends before.
inline std::string Receive(TQXVio& vio, std::size_t count) {
  std::string text(count, '\0');
  std::size_t received = 0;
  while (received < count) {
    const std::size_t more =
        vio.ReadNoWait({reinterpret_cast<std::uint8_t*>(text.data()) + received, count - received});
    if (more == 0) break;
    received += more;
  }
  text.resize(received);
  return text;
}

// Answers with what it gets.
class TEchoServer {
 public:
  TEchoServer() {
    server_.OnProcessConnection = [](TQXVioTcp& vio) {
      for (std::string text; !(text = Receive(vio, 1)).empty();) Send(vio, text);
    };
    server_.Open({.BindAddress = "127.0.0.1"});
  }
  int GetPort() const { return server_.GetPort(); }

 private:
  TVlCustomTCPServer server_;
};

// For a program that can't choose one itself. The system gives away higher ones only: nobody else
// gets it meanwhile.
inline int FindFreePort() {
  for (std::random_device random;;) {
    const int port = 10000 + static_cast<int>(random() % 20000);
    try {
      TQXVioTcp("127.0.0.1", port, TIPVersion::ivIPv4).Bind();
      return port;
    } catch (const SocketException&) {  // taken
    }
  }
}

inline long CountEntries(const char* folder) {
  return std::distance(std::filesystem::directory_iterator(folder), {});
}
inline long CountThreads() {
  // A sanitizer starts a thread of its own together with the first one.
  [[maybe_unused]] static const bool hasStartedOne = (std::thread([] {}).join(), true);
  return CountEntries("/proc/self/task");
}
// The system lists a thread for a moment after it was joined.
inline bool HaveThreadsEnded(long countBefore) {
  const TDeadline deadline = TDeadline::After(std::chrono::seconds(10));
  while (CountThreads() > countBefore && !deadline.HasPassed()) std::this_thread::yield();
  return CountThreads() <= countBefore;
}
inline long CountDescriptors() { return CountEntries("/proc/self/fd"); }

// The message of the exception that the call throws.
template <class Error, class Call>
std::string MessageOf(Call call) {
  try {
    call();
  } catch (const Error& error) {
    return error.what();
  }
  ADD_FAILURE() << "nothing was thrown";
  return {};
}

}  // namespace vornask
