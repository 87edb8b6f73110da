// A socket of the operating system and the waits for it. Whoever uses one holds a reference, so
// that its number is given back only after the last operation.
#pragma once

#include <string_view>

#include "net/QXVio.h"

namespace vornask {

// The texts of the transport's errors. The detail is the system's text and code.
constexpr std::string_view sSocketNotConnected = "Socket not connected";
constexpr std::string_view sPortChangeWhileOpen = "Cannot change port for the active connection";
constexpr std::string_view sWritingFailed = "Error on data writing to the connection";
constexpr std::string_view sReadingFailed = "Error on data reading from the connection";
constexpr std::string_view sWaitingFailed = "Error on data waiting from the connection";
constexpr std::string_view sAcceptingFailed = "Error on accepting of incoming connection attempt";
constexpr std::string_view sListeningFailed = "Error on listening for incoming connection";
constexpr std::string_view sBindingFailed = "Error on binding to the local address";
constexpr std::string_view sConnectingFailed = "Error on opening the connection";
constexpr std::string_view sResolvingFailed = "Error on looking up the host name";

SocketException SocketError(std::string_view action, int errorCode);

class TSocket {
 public:
  explicit TSocket(int descriptor) : descriptor_(descriptor) {}  // takes it over
  ~TSocket();
  TSocket(const TSocket&) = delete;
  TSocket& operator=(const TSocket&) = delete;

  // A TCP socket that never blocks and isn't inherited by other programs.
  static std::shared_ptr<TSocket> Open(int family);

  int Descriptor() const { return descriptor_; }
  // Until one of the poll(2) events, or an end or error of the connection; false: the time is over.
  bool Wait(short events, const TDeadline& deadline) const;
  // Both wait until something can be transferred; 0 received bytes are the end.
  std::size_t Receive(std::span<std::uint8_t> target, const TDeadline& deadline) const;
  std::size_t Send(TByteView data, const TDeadline& deadline) const;
  void SkipReceived() const;  // what is there, without waiting
  void SetOption(int level, int option, int value) const;

 private:
  const int descriptor_;
};

}  // namespace vornask
