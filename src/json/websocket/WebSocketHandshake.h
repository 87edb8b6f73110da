// The way from an address to an open WebSocket: an HTTP request that asks the server to change to
// the other protocol (RFC 6455, 4).
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/CancellationToken.h"
#include "http/VlHttp.h"
#include "net/AsyncEvents.h"

namespace vornask {

struct TVlWebSocketClientOptions {
  TIPVersion IPVersion = TIPVersion::ivIPv4;
  // Seconds for each wait. The client's own waits for a message or an answer end at once with 0,
  // and never with a negative value; the connection's never do with either.
  int ReadWriteTimeout = 30;
  TVlNetworkCredential Credentials = {};
  std::string Origin = {};
  std::string SubProtocols = {};  // offered, with commas
  std::string Extensions = {};    // likewise; the application sees what they do to messages
  std::string Cookies = {};       // "name=value; name=value"
  std::string UserAgent = {};
  std::vector<TStrValueStringList::TItem> RequestHeaders = {};
  std::uint32_t MaxFragmentSize = 0;  // of the frames of a message; 0: each part is one frame
  std::size_t MaxReceivedFrameSize = 64 << 20;  // a larger one ends the connection
  // Memory for messages and events that the application hasn't taken yet. Beyond it nothing more is
  // read, pings and their answers included, until it does. The heart-beat goes on meanwhile,
  // without answers.
  std::size_t MaxWaitingSize = 256 << 20;
};

struct TVlHeartBeatOptions {
  bool Enabled = false;
  int Interval = 15;  // seconds between pings
  int Timeout = 120;  // seconds without an answer after which the connection is given up
};

struct TVlWatchDogOptions {
  bool Enabled = false;
  int Attempts = 0;  // to connect again after a loss; 0: without limit
  int Interval =
      -1;  // seconds before each of them; -1: short ones at first, by chance, then longer
};

struct TVlWebSocketSettings {
  std::string RequestUri = {};  // "wss://example.com/path"
  TVlWebSocketClientOptions Options = {};
  TVlWebProxy Proxy = {};
  TVlSSLClientOptions SSLOptions = {};
  TVlHeartBeatOptions HeartBeatOptions = {};
  TVlWatchDogOptions WatchDogOptions = {};
  TVlEventCallMode EventsCallMode = TVlEventCallMode::ecAsynchronous;
};

struct TWebSocketUpgrade {
  std::unique_ptr<TVlSecureConnection> Connection;
  std::string SubProtocol, Extensions;  // what the server chose
  TStrValueStringList ResponseHeaders;
};

// Also throws what the request does.
TWebSocketUpgrade OpenWebSocket(const TVlWebSocketSettings& settings, TVlCancellationToken* token);

}  // namespace vornask
