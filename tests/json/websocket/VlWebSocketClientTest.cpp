/*
 * Runs the WebSocket client against small servers in the same process, whose talk functions send
 * raw frames and look at what the client sends back. The tests follow a connection from its
 * opening answer through messages, pings and farewells to its end, and then cover connecting
 * again, the heart beat and TLS. Server, client and test work on different threads, so results are
 * shared through events and atomics, or are read only after WaitForTalks has succeeded. Settings
 * have to be changed before Connect, since an open client refuses them.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "WebSocketServer.h"
#include "foundation/OperationExceptions.h"
#include "json/websocket/VlWebSocketClient.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;
using enum TVlWebSocketState;
using enum TVlWebSocketMessageType;
using enum TVlWebSocketCloseStatus;

// First bytes of frames
constexpr int kText = 0x81, kBinary = 0x82, kClose = 0x88, kPing = 0x89, kPong = 0x8A;
// The top bit marks the last frame of a message and the low four bits give its kind, 0 being a
// continuation. So 0x01 starts a text that goes on, 0x00 continues it and 0x80 ends it.
constexpr int kTextStart = 0x01, kMiddle = 0x00, kEnd = 0x80;

std::string ToString(TByteView bytes) { return {bytes.begin(), bytes.end()}; }

// Until the client closes or goes; answers its farewell.
void ReadToEnd(TQXVio& vio) {
  // A Head of 0 stands for the end of the connection, but kMiddle has the same value. This helper
  // therefore suits only clients that send no middle frames while it reads.
  for (TClientFrame frame; (frame = ReadFrame(vio)).Head != 0;)
    if (frame.Head == kClose) return Send(vio, ServerFrame(kClose, frame.Payload));
}

// Gives up after 4000 tries with 5 ms between them, about 20 seconds. The condition runs again and
// again on the calling thread, so it must bear being repeated.
bool WaitFor(const std::function<bool()>& condition) {
  for (int tries = 0; tries < 4000; ++tries) {
    if (condition()) return true;
    std::this_thread::sleep_for(5ms);
  }
  return false;
}

// Works on a copy and sets it back as a whole, so settings that the change does not touch keep
// their values. SetSettings throws while the client is open.
void Change(TVlWebSocketClient& client, const std::function<void(TVlWebSocketSettings&)>& change) {
  TVlWebSocketSettings settings = client.GetSettings();
  change(settings);
  client.SetSettings(settings);
}

// Runs a test without TLS, and over each of its versions.
void OverEachTransport(const TWebSocketServer::TTalk& talk, const std::string& early,
                       const std::function<void(TVlWebSocketClient&, std::string url)>& test) {
  using enum TVlSSLProtocol;
  const std::optional<TVlSSLProtocol> protocols[] = {std::nullopt, spTls12, spTls13};
  for (const auto protocol : protocols) {
    SCOPED_TRACE(!protocol ? "plain" : protocol == spTls12 ? "TLS 1.2" : "TLS 1.3");
    // Server and client are new for each transport. The client is declared later and so is
    // destroyed first, while its server still runs.
    auto server =
        protocol ? TWebSocketServer(talk, early, CurrentSecond()) : TWebSocketServer(talk, early);
    TVlWebSocketClient client;
    Change(client, [&](TVlWebSocketSettings& settings) {
      // Over TLS, Connect would otherwise refuse the server's certificate, as SpeaksOverTls shows.
      settings.SSLOptions.TrustServerCertificate = true;
      if (protocol) settings.SSLOptions.Protocols = {*protocol};
    });
    test(client, server.GetUrl());
  }
}

TEST(WebSocketClient, RefusesAnswersThatOpenNothing) {
  const std::string upgrade = "Upgrade: websocket\r\n", connection = "Connection: Upgrade\r\n";
  // Each answer gets one step further than the one before: status, Upgrade, Connection, then the
  // accept key, so the message tells which check stopped it. The last accept value has the right
  // form but was not computed from the key of this request.
  const struct {
    std::string Status, Headers, Message;
  } cases[] = {
      {"200 OK", "Content-Length: 0\r\n", "WebSocket protocol is not used by the server"},
      {"101 X", connection, "\"Upgrade\" header field is not found"},
      {"101 X", "Upgrade: h2c\r\n" + connection, "\"Upgrade\" header field is incorrect"},
      {"101 X", upgrade, "\"Connection\" header field is not found"},
      {"101 X", upgrade + connection, "\"Sec-WebSocket-Accept\" header field is not found"},
      {"101 X", upgrade + connection + "Sec-WebSocket-Accept: s3pPLMBiTxaQ9kYGzzhZRbK+xOo=\r\n",
       "\"Sec-WebSocket-Accept\" header field is incorrect"},
  };
  for (const auto& [status, headers, message] : cases) {
    THttpServer server("HTTP/1.1 " + status + "\r\n" + headers + "\r\n");
    TVlWebSocketClient client(Format("ws://127.0.0.1:%d/", server.GetPort()));
    EXPECT_EQ(MessageOf<WebSocketException>([&] { client.Connect(); }), message);
    EXPECT_EQ(client.GetState(), sAborted);
    EXPECT_THROW(client.SendText("x"), WebSocketException);
  }
}

TEST(WebSocketClient, TakesOnlyWhatItOffered) {
  THttpServer server([](const std::string& request) {
    // The answer ends with an empty line, so inserting before its last two characters puts the new
    // header after the others and still inside the head.
    std::string answer = TWebSocketServer::Accept(request);
    return answer.insert(answer.size() - 2, "Sec-WebSocket-Protocol: chat\r\n");
  });
  server.OnUpgrade = ReadToEnd;
  TVlWebSocketClient client(Format("ws://127.0.0.1:%d/", server.GetPort()));
  EXPECT_EQ(MessageOf<WebSocketException>([&] { client.Connect(); }),
            "\"Sec-WebSocket-Protocol\" header field is incorrect");
  Change(client, [](TVlWebSocketSettings& settings) {
    settings.Options.SubProtocols = "soap, Chat";
    settings.Options.Origin = "http://example.com";
    settings.Options.Cookies = "a=1; b=2";
  });
  // The first attempt failed because the client had offered no protocol at all. Now "chat" matches
  // the offered "Chat" without regard to case, and the client reports the server's spelling.
  client.Connect();
  EXPECT_EQ(client.GetSubProtocol(), "chat");
  const std::string request = server.GetRequests().back();
  for (const char* line : {"\r\nUpgrade: websocket\r\n", "\r\nOrigin: http://example.com\r\n",
                           "\r\nSec-WebSocket-Protocol: soap, Chat\r\n",
                           "\r\nSec-WebSocket-Version: 13\r\n", "\r\nCookie: a=1;b=2\r\n"})
    EXPECT_NE(request.find(line), std::string::npos) << line << request;
  // Even a change that alters nothing is refused while the connection is open.
  EXPECT_EQ(MessageOf<WebSocketException>([&] { Change(client, [](auto&) {}); }),
            "Changing an option is not allowed when the client is open");
  client.Close();
}

TEST(WebSocketClient, ChecksEveryLineOfWhatTheServerChose) {
  // Extensions may be spread over several lines, which are joined, and one that was not offered
  // spoils the answer even on the second line. Only one protocol may be chosen, so two lines fail
  // although both were offered.
  const struct {
    std::string Lines, Extensions, Error;
  } cases[] = {
      {"Sec-WebSocket-Extensions: zip\r\nSec-WebSocket-Extensions: sign\r\n", "zip, sign", ""},
      {"Sec-WebSocket-Extensions: zip\r\nSec-WebSocket-Extensions: other\r\n", "",
       "\"Sec-WebSocket-Extensions\" header field is incorrect"},
      {"Sec-WebSocket-Protocol: chat\r\nSec-WebSocket-Protocol: soap\r\n", "",
       "\"Sec-WebSocket-Protocol\" header field is incorrect"},
  };
  for (const auto& [lines, extensions, error] : cases) {
    THttpServer server([&](const std::string& request) {
      std::string answer = TWebSocketServer::Accept(request);
      return answer.insert(answer.size() - 2, lines);
    });
    server.OnUpgrade = ReadToEnd;
    TVlWebSocketClient client(Format("ws://127.0.0.1:%d/", server.GetPort()));
    Change(client, [](TVlWebSocketSettings& settings) {
      settings.Options.SubProtocols = "soap, chat";
      settings.Options.Extensions = "zip, sign";
    });
    if (error.empty())
      client.Connect();
    else
      EXPECT_EQ(MessageOf<WebSocketException>([&] { client.Connect(); }), error);
    EXPECT_EQ(client.GetExtensions(), extensions);
  }
}

// The frame can arrive in the same read as the end of the opening answer. Bytes read beyond the
// head must go on to the frame reader, or "early" would be lost.
TEST(WebSocketClient, ReadsWhatComesWithTheOpeningAnswer) {
  OverEachTransport(ReadToEnd, ServerFrame(kText, "early"), [](auto& client, auto url) {
    client.Connect(url);
    EXPECT_EQ(NextMessage(client), "early");
  });
}

// The client is held up before the pings until the server has said the rest and is gone.
TEST(WebSocketClient, HearsOutAServerThatLeavesBehindItsPings) {
  // The leading pong calls the handler, which sets isHeld and stops the client before it reaches
  // the pings. The server then sends its last text and farewell, closes and sets isGone. When the
  // client goes on, its pongs have nobody to go to, yet that must neither raise an error nor keep
  // it from reading what had already been sent.
  TEvent isHeld, isGone;
  const auto talk = [&](TQXVio& vio) {
    isHeld.WaitFor(20s);
    Send(vio, ServerFrame(kText, "last") + ServerFrame(kClose, ClosePayload(4000)));
    vio.Close();
    isGone.SetEvent();
  };
  const std::string ping = ServerFrame(kPing, "");
  OverEachTransport(talk, ServerFrame(kPong, "") + ping + ping + ping, [&](auto& client, auto url) {
    isHeld.ResetEvent();
    isGone.ResetEvent();
    // Called directly, the handler runs within the client's own reading, so waiting in it holds
    // the reading up.
    Change(client, [](auto& settings) { settings.EventsCallMode = TVlEventCallMode::ecDirectly; });
    client.OnControlMessage = [&](TVlWebSocketControlMessageType) {
      isHeld.SetEvent();
      isGone.WaitFor(20s);
    };
    client.OnAsyncError = [](std::exception_ptr) { ADD_FAILURE(); };
    client.Connect(url);
    EXPECT_EQ(NextMessage(client), "last");
    // The farewell was read, so the connection counts as closed and not as aborted, although the
    // server had gone.
    EXPECT_TRUE(WaitFor([&] { return client.GetState() == sClosed; }));
    EXPECT_EQ(client.GetStatus().CloseCode, 4000);
    EXPECT_THROW(client.SendText("late"), WebSocketException);
  });
}

TEST(WebSocketClient, AnswersPingsBetweenTheFramesOfAMessage) {
  TWebSocketServer server([](TQXVio& vio) {
    // The three bytes of the euro sign are split between two frames with a ping in between. The
    // text must be checked across frames, and the ping answered at once without disturbing the
    // message.
    Send(vio, ServerFrame(kTextStart, "\xE2\x82") + ServerFrame(kPing, "p1") +
                  ServerFrame(kMiddle, "\xAC") + ServerFrame(kPing, "") + ServerFrame(kEnd, " 5"));
    EXPECT_EQ(ReadFrame(vio).Payload, "p1");
    EXPECT_EQ(ReadFrame(vio).Head, kPong);
    ReadToEnd(vio);
  });
  TVlWebSocketClient client(server.GetUrl());
  client.Connect();
  EXPECT_EQ(NextMessage(client), "\xE2\x82\xAC 5");
  client.Close();
  EXPECT_TRUE(server.WaitForTalks(1));
}

TEST(WebSocketClient, SendsAMessageInFrames) {
  std::vector<TClientFrame> frames;
  TWebSocketServer server([&](TQXVio& vio) {
    for (int i = 0; i < 5; ++i) frames.push_back(ReadFrame(vio));
    ReadToEnd(vio);
  });
  TVlWebSocketClient client(server.GetUrl());
  client.Connect();
  // The 2500 bytes become frames of 1000, 1000 and 500. The 'b' is the first byte of the second
  // frame, so a cut in the wrong place would show.
  client.SetMaxFragmentSize(1000);
  std::string text(2500, 'a');
  text[1000] = 'b';
  client.Send(AsBytes(text), mtBinary);
  client.Send(AsBytes("x"), mtText, false);
  // The text begun above is still open, so a binary part is refused. Nothing of it may reach the
  // server, whose fifth frame has to be the empty end of the text.
  EXPECT_EQ(MessageOf<WebSocketException>([&] { client.Send({}, mtBinary); }),
            "The MessageType argument is not equal to the previous value");
  client.Send({}, mtText);
  client.Close();
  ASSERT_TRUE(server.WaitForTalks(1));
  const std::pair<int, std::string> expected[] = {{kBinary & 0x7F, text.substr(0, 1000)},
                                                  {kMiddle, text.substr(1000, 1000)},
                                                  {kEnd, text.substr(2000)},
                                                  {kTextStart, "x"},
                                                  {kEnd, ""}};
  for (std::size_t i = 0; i < frames.size(); ++i) {
    EXPECT_EQ(frames[i].Head, expected[i].first) << i;
    EXPECT_EQ(frames[i].Payload, expected[i].second) << i;
  }
}

TEST(WebSocketClient, EndsConnectionsThatBreakTheProtocol) {
  const std::string masked = {static_cast<char>(kText), static_cast<char>(0x80), 0, 0, 0, 0};
  // The codes stand for three kinds of failure: 1002 for broken framing, 1007 for text that is not
  // valid UTF-8 and 1009 for a length the client will not take. ED A0 80 encodes a surrogate,
  // which UTF-8 forbids; E2 82 is a character that the message ends without finishing. The last
  // two frames carry a length of eight bytes, the first announcing 67108865 and the second having
  // its top bit set. Their size is given explicitly because they contain zero bytes.
  const struct {
    std::string Frames, Error;
    int Code;
  } cases[] = {
      {ServerFrame(0x83, ""), "Protocol error: frame type is invalid", 1002},
      {ServerFrame(kEnd, "no start"), "Protocol error: frame type is invalid", 1002},
      {ServerFrame(kTextStart, "") + ServerFrame(kText, ""),
       "Protocol error: frame type is invalid", 1002},
      {ServerFrame(0x09, "part of a ping"), "Protocol error: message length is invalid", 1002},
      {ServerFrame(kPing, std::string(126, 'x')), "Protocol error: message length is invalid",
       1002},
      {masked, "The client detects a masked frame from the server", 1002},
      {ServerFrame(kText, "\xED\xA0\x80"), "Protocol error: message is corrupt", 1007},
      {ServerFrame(kTextStart, "\xE2\x82") + ServerFrame(kEnd, ""),
       "Protocol error: message is corrupt", 1007},
      {std::string("\x82\x7F\x00\x00\x00\x00\x04\x00\x00\x01", 10),
       "Protocol error: message length is invalid", 1009},
      {std::string("\x82\x7F\x80\x00\x00\x00\x00\x00\x00\x01", 10),
       "Protocol error: message length is invalid", 1009},
  };
  for (const auto& [frames, error, code] : cases) {
    int received = 0;
    TWebSocketServer server([&](TQXVio& vio) {
      Send(vio, frames);
      // The code comes with its high byte first: 3 and 234 give 3 * 256 + 234 = 1002.
      const std::string payload = ReadFrame(vio).Payload;
      if (payload.size() == 2)
        received =
            static_cast<unsigned char>(payload[0]) << 8 | static_cast<unsigned char>(payload[1]);
    });
    std::string message;
    TEvent isDone;
    TVlWebSocketClient client(server.GetUrl());
    client.OnAsyncError = [&](std::exception_ptr raised) {
      message = MessageOf<WebSocketException>([&] { std::rethrow_exception(raised); });
      isDone.SetEvent();
    };
    client.Connect();
    // Both waits are needed: the server's thread writes the code it received, and the client's
    // thread writes the message.
    ASSERT_TRUE(server.WaitForTalks(1) && isDone.WaitFor(20s));
    EXPECT_EQ(message, error);
    EXPECT_EQ(received, code) << error;
    EXPECT_TRUE(WaitFor([&] { return client.GetState() == sAborted; }));
    EXPECT_EQ(client.GetCloseStatus(), csAbnormalClosure);
  }
}

TEST(WebSocketClient, AnswersEveryFarewell) {
  // A valid farewell is sent back as it came, even with a code of one's own such as 4000, which
  // has no status here. The codes 1006 and 999 may not be sent, so the answer is 1002, while the
  // status still follows the code received.
  const struct {
    std::string Sent, Answer;
    TVlWebSocketCloseStatus Status;
  } cases[] = {
      {"", "", csEmpty},
      {ClosePayload(1000, "bye"), ClosePayload(1000, "bye"), csNormalClosure},
      {ClosePayload(1001), ClosePayload(1001), csEndpointUnavailable},
      {ClosePayload(1011), ClosePayload(1011), csInternalServerError},
      {ClosePayload(4000, "own"), ClosePayload(4000, "own"), csUnknown},
      {ClosePayload(1006), ClosePayload(1002), csAbnormalClosure},  // never sent
      {ClosePayload(999), ClosePayload(1002), csUnknown},
  };
  for (const auto& [sent, expected, status] : cases) {
    TClientFrame answer;
    TWebSocketServer server([&](TQXVio& vio) {
      Send(vio, ServerFrame(kText, "last") + ServerFrame(kClose, sent));
      answer = ReadFrame(vio);
    });
    TVlWebSocketClient client(server.GetUrl());
    client.Connect();
    ASSERT_TRUE(server.WaitForTalks(1));
    EXPECT_EQ(answer.Head, kClose);
    EXPECT_EQ(answer.Payload, expected);
    EXPECT_TRUE(WaitFor([&] { return client.GetState() == sClosed; }));
    EXPECT_EQ(client.GetCloseStatus(), status);
    // What came before can still be read, the farewell itself too.
    EXPECT_EQ(NextMessage(client), "last");
    EXPECT_EQ(NextMessage(client), sent);
    EXPECT_EQ(MessageOf<WebSocketException>([&] { NextMessage(client); }),
              "There is no enough data to read");
  }
}

TEST(WebSocketClient, ClosesWithItsReason) {
  // A close frame holds at most 125 bytes, two of them for the code, which leaves 123 for the
  // reason. That is exactly 41 euro signs of three bytes. With an "x" in front, 41 would need 124
  // bytes, so the cut goes back to 40 signs and 121 bytes instead of splitting a character.
  const std::string euros = "\xE2\x82\xAC\xE2\x82\xAC\xE2\x82\xAC\xE2\x82\xAC\xE2\x82\xAC";
  std::string longReason;
  for (int i = 0; i < 10; ++i) longReason += euros;
  const struct {
    TVlWebSocketCloseStatus Status;
    std::string Reason, Payload;
  } cases[] = {
      {csNormalClosure, "done", ClosePayload(1000, "done")},
      {csPolicyViolation, "", ClosePayload(1008)},
      {csEmpty, "", ""},
      {csTLSHandshakeError, "", ClosePayload(1002)},
      {csNormalClosure, longReason, ClosePayload(1000, longReason.substr(0, 123))},
      {csNormalClosure, "x" + longReason, ClosePayload(1000, "x" + longReason.substr(0, 120))},
  };
  for (const auto& [status, reason, payload] : cases) {
    TClientFrame received;
    TWebSocketServer server([&](TQXVio& vio) {
      received = ReadFrame(vio);
      Send(vio, ServerFrame(kClose, received.Payload));
    });
    TVlWebSocketClient client(server.GetUrl());
    client.Connect();
    client.Close(status, reason);
    EXPECT_EQ(client.GetState(), sClosed);
    ASSERT_TRUE(server.WaitForTalks(1));
    EXPECT_EQ(received.Payload, payload);
  }
}

TEST(WebSocketClient, WaitsForAFarewellOnlySoLong) {
  TWebSocketServer server([](TQXVio& vio) {
    while (!Receive(vio, 1).empty()) continue;
  });
  TVlWebSocketClient client(server.GetUrl());
  client.Connect();
  // The time limit has a setter that works on an open client, unlike the settings as a whole. With
  // zero, Ping fails because no pong comes; Close does not throw but gives up on the farewell and
  // aborts.
  client.SetReadWriteTimeout(0);
  EXPECT_EQ(MessageOf<WebSocketException>([&] { client.Ping(); }),
            "Timeout expired, server has not responded");
  client.Close();
  EXPECT_EQ(client.GetState(), sAborted);
  EXPECT_EQ(client.GetCloseStatus(), csAbnormalClosure);
}

TEST(WebSocketClient, ClosesFromItsOwnEvents) {
  for (const auto mode : {TVlEventCallMode::ecDirectly, TVlEventCallMode::ecAsynchronous}) {
    TWebSocketServer server(ReadToEnd, ServerFrame(kText, "go"));
    TVlWebSocketClient client(server.GetUrl());
    Change(client, [&](TVlWebSocketSettings& settings) { settings.EventsCallMode = mode; });
    TEvent isDisconnected;
    // Close is called from within the client's own event, where waiting for the thread that runs
    // the handler would never end. Both call modes must get through to an orderly close.
    client.OnMessage = [&](TByteView, TVlWebSocketMessageType type, bool) {
      if (type == mtText) client.Close();
    };
    client.AfterDisconnect = [&] { isDisconnected.SetEvent(); };
    client.Connect();
    ASSERT_TRUE(isDisconnected.WaitFor(20s));
    EXPECT_EQ(client.GetState(), sClosed);
    EXPECT_EQ(client.GetCloseStatus(), csNormalClosure);
  }
}

TEST(WebSocketClient, ClosesThoughTheServerGoesOn) {
  TWebSocketServer server([](TQXVio& vio) {
    // The loop has no end of its own and stops when Send throws on the lost connection. The
    // farewell of the client is never answered, so only its time limit of 1 can end the closing.
    for (;;) Send(vio, ServerFrame(kText, "more"));
  });
  TVlWebSocketClient client(server.GetUrl());
  Change(client, [](TVlWebSocketSettings& settings) {
    settings.EventsCallMode = TVlEventCallMode::ecDirectly;
    settings.Options.ReadWriteTimeout = 1;
  });
  TEvent isDisconnected;
  client.OnMessage = [&](TByteView, TVlWebSocketMessageType, bool) {
    // More messages may arrive while the client is closing, so only the first call, made while it
    // is open, closes it.
    if (client.GetState() == sOpen) client.Close();
  };
  client.AfterDisconnect = [&] { isDisconnected.SetEvent(); };
  client.Connect();
  EXPECT_TRUE(isDisconnected.WaitFor(20s));
}

TEST(WebSocketClient, ConnectsAndAbortsFromAnyThread) {
  TWebSocketServer server(ReadToEnd, ServerFrame(kText, "hello"));
  TVlWebSocketClient client(server.GetUrl());
  std::vector<std::thread> threads;
  std::atomic<int> connections = 0;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&] {
      // The try block is the body of the loop, so a thread whose Abort or Connect failed simply
      // takes another turn. Threads test the count before they raise it, so it can end slightly
      // above 250.
      while (connections < 250) try {
          if (client.GetState() == sOpen) client.Abort();  // which may be this very moment
          client.Connect();
          ++connections;
        } catch (const Exception&) {  // another one was faster
        }
    });
  for (std::thread& thread : threads) thread.join();
  client.Abort();
  client.Connect();
  EXPECT_EQ(NextMessage(client), "hello");
}

TEST(WebSocketClient, ClosesFromAnyThread) {
  TWebSocketServer server([](TQXVio& vio) {
    for (TClientFrame frame; (frame = ReadFrame(vio)).Head != 0;)
      Send(vio, ServerFrame(frame.Head == kPing ? kPong : frame.Head, frame.Payload));
  });
  for (int round = 0; round < 10; ++round) {
    TVlWebSocketClient client(server.GetUrl());
    client.Connect();
    // The loop ends only by an exception. Sending, pinging and receiving must therefore all throw
    // once the client is closed; a call that kept waiting would block the join below.
    const auto useIt = [&](const std::function<void()>& use) {
      return std::thread([use] {
        try {
          for (;;) use();
        } catch (const Exception&) {  // somebody closed it
        }
      });
    };
    std::thread threads[] = {useIt([&] { client.SendText("text"); }), useIt([&] { client.Ping(); }),
                             useIt([&] { NextMessage(client); }), useIt([&] {
                               std::this_thread::sleep_for(2ms);
                               round % 2 == 0 ? client.Close() : client.Abort();
                               throw Exception("done");
                             })};
    for (std::thread& thread : threads) thread.join();
    EXPECT_TRUE(client.GetState() == sClosed || client.GetState() == sAborted);
  }
}

TEST(WebSocketClient, EndsAConnectThatRuns) {
  TEvent isAsked;
  TVlCustomTCPServer silent;
  silent.OnProcessConnection = [&](TQXVioTcp& vio) {
    isAsked.SetEvent();
    while (!Receive(vio, 1).empty()) continue;
  };
  silent.Open({.BindAddress = "127.0.0.1"});
  TVlWebSocketClient client(Format("ws://127.0.0.1:%d/", silent.GetPort()));
  std::thread closer([&] {
    // Waits until the client has reached the server, so that Close meets a Connect still waiting
    // for an answer that never comes.
    isAsked.Wait();
    client.Close();
  });
  EXPECT_THROW(client.Connect(), OperationCanceledException);
  closer.join();
  EXPECT_EQ(client.GetState(), sAborted);
}

TEST(WebSocketClient, ReceivesPartsButNeverOfTwoMessages) {
  TWebSocketServer server(ReadToEnd, ServerFrame(kTextStart, "abc") + ServerFrame(kEnd, "de") +
                                         ServerFrame(kBinary, "f"));
  TVlWebSocketClient client(server.GetUrl());
  TVlWebSocketMessageType type;
  bool isEnd = false;
  EXPECT_THROW(client.Receive({}, type, isEnd), WebSocketException);
  client.Connect();
  // An empty target takes nothing but tells the type of the message that is next.
  EXPECT_EQ(client.Receive({}, type, isEnd), 0u);
  EXPECT_EQ(type, mtText);
  std::string received;
  TBytes target(2);
  // However "abcde" falls into reads of two bytes, the "f" must not fill up the read that ends the
  // text, or the first mark would come after it.
  do {
    const std::size_t count = client.Receive(target, type, isEnd);
    received += ToString(std::span(target).first(count));
    if (isEnd) received += '|';
  } while (type != mtBinary);
  EXPECT_EQ(received, "abcde|f|");
  client.Abort();
}

TEST(WebSocketClient, LetsTheServerWaitForTheApplication) {
  constexpr int kCount = 200;
  const std::string text(100000, 'x');
  std::string pongs;
  // 800 pongs of 125 bytes make 100000 bytes, as much as one of the texts.
  for (int i = 0; i < 800; ++i) pongs += ServerFrame(kPong, text.substr(0, 125));
  enum TWay { kQueue, kOnMessage, kOnControlMessage };
  for (const TWay way : {kQueue, kOnMessage, kOnControlMessage}) {
    const std::string frames = way == kOnControlMessage ? pongs : ServerFrame(kText, text);
    std::atomic<int> sent = 0;
    TWebSocketServer server([&](TQXVio& vio) {
      for (; sent < kCount; ++sent) Send(vio, frames);
      ReadToEnd(vio);
    });
    TVlWebSocketClient client(server.GetUrl());
    Change(client, [](auto& settings) { settings.Options.MaxWaitingSize = 1000000; });
    TEvent mayTake;
    std::atomic<int> taken = 0;
    const auto take = [&](TByteView data) { taken += ToString(data) == text; };
    if (way == kOnMessage)
      client.OnMessage = [&](TByteView data, TVlWebSocketMessageType, bool) {
        mayTake.WaitFor(20s);
        take(data);
      };
    client.OnControlMessage = [&](TVlWebSocketControlMessageType) { mayTake.WaitFor(20s); };
    client.Connect();
    // Starting from -1, the count is compared with that of the turn before, at least 50 ms
    // earlier. Two equal counts above zero mean that the server is stuck in Send, since the client
    // no longer reads. In all, 200 blocks of 100000 bytes are far more than the 1000000 allowed to
    // wait.
    int before = -1;
    EXPECT_TRUE(WaitFor([&] {
      std::this_thread::sleep_for(50ms);
      return std::exchange(before, sent.load()) == sent && sent > 0;
    }));
    EXPECT_LT(sent, kCount);
    mayTake.SetEvent();
    for (int i = 0; i < kCount && way == kQueue; ++i) take(AsBytes(NextMessage(client)));
    EXPECT_TRUE(way == kOnControlMessage || WaitFor([&] { return taken == kCount; }));
    client.Close();
    EXPECT_EQ(client.GetState(), sClosed);
  }
}

TEST(WebSocketClient, CountsWhatTheLastConnectionLeft) {
  TWebSocketServer server([](TQXVio& vio) {
    for (int i = 0; i < 12; ++i) Send(vio, ServerFrame(kText, std::string(60000, 'x')));
  });
  // One connection brings 12 * 60000 = 720000 bytes, which fits into the 1000000 allowed, so the
  // client reads to its end although the handler is held. With the second one, 1440000 would wait.
  // The client must count what the first one left and stop reading until the handler goes on.
  TVlWebSocketClient client(server.GetUrl());
  Change(client, [](auto& settings) { settings.Options.MaxWaitingSize = 1000000; });
  TEvent mayTake;
  client.OnMessage = [&](TByteView, TVlWebSocketMessageType, bool) { mayTake.WaitFor(20s); };
  const auto hasReadAll = [&] { return client.GetStatus().IsInactive(); };
  client.Connect();
  EXPECT_TRUE(WaitFor(hasReadAll));
  client.Connect();
  std::this_thread::sleep_for(200ms);
  EXPECT_FALSE(hasReadAll());
  mayTake.SetEvent();
  EXPECT_TRUE(WaitFor(hasReadAll));
}

TEST(WebSocketClient, ClosesThoughMessagesWait) {
  TWebSocketServer server([](TQXVio& vio) {
    // The message starts and continues but has no last frame, so it can never be handed over
    // whole.
    std::string frames = ServerFrame(kTextStart, "a");
    for (int i = 1; i < 5000; ++i) frames += ServerFrame(kMiddle, "a");
    Send(vio, frames);
    ReadToEnd(vio);
  });
  TVlWebSocketClient client(server.GetUrl());
  Change(client, [](auto& settings) { settings.Options.MaxWaitingSize = 100000; });
  client.Connect();
  // There is no room for all of it: what waits takes far more than its text.
  EXPECT_THROW(NextMessage(client), WebSocketException);
  client.Close();
  EXPECT_EQ(client.GetState(), sClosed);
  TVlWebSocketMessageType type;
  bool isEnd = false;
  TBytes target(5000);
  // The target has room for all 5000 bytes, so the count shows how many parts of one byte were
  // kept. Between 100 and 1000 of them under a limit of 100000 means that a part counts for
  // roughly 100 to 1000 bytes.
  const std::size_t count = client.Receive(target, type, isEnd);
  EXPECT_GT(count, 100u);
  EXPECT_LT(count, 1000u);
}

TEST(WebSocketClient, KeepsItsHeartBeatWhileMessagesWait) {
  constexpr int kCount = 100;
  std::atomic<int> pings = 0;
  TWebSocketServer server([&](TQXVio& vio) {
    for (int i = 0; i < kCount; ++i) Send(vio, ServerFrame(kText, "abc"));
    for (TClientFrame frame; (frame = ReadFrame(vio)).Head == kPing; ++pings)
      Send(vio, ServerFrame(kPong, frame.Payload));
  });
  TVlWebSocketClient client(server.GetUrl());
  Change(client, [](auto& settings) {
    // The limit is soon reached, and the pongs then stand behind messages that nobody has taken.
    // The client must go on sending pings and must not take this silence, which is its own doing,
    // for a dead server.
    settings.Options.MaxWaitingSize = 100;
    settings.HeartBeatOptions = {.Enabled = true, .Interval = 1, .Timeout = 1};
  });
  client.Connect();
  EXPECT_TRUE(WaitFor([&] { return pings == 2 || client.GetState() != sOpen; }));
  for (int i = 0; i < kCount; ++i) ASSERT_EQ(NextMessage(client), "abc");
  EXPECT_EQ(client.GetState(), sOpen);
  client.Abort();
}

// Serves one message to each connection and then is gone.
void SayAndDie(TQXVio& vio) { Send(vio, ServerFrame(kText, "hello")); }

TEST(WebSocketClient, ConnectsAgainInItsEvents) {
  for (const auto mode : {TVlEventCallMode::ecDirectly, TVlEventCallMode::ecAsynchronous}) {
    TWebSocketServer server(SayAndDie);
    std::atomic<int> messages = 0;
    TEvent isEnough;
    TVlWebSocketClient client(server.GetUrl());
    Change(client, [&](TVlWebSocketSettings& settings) { settings.EventsCallMode = mode; });
    client.OnMessage = [&](TByteView, TVlWebSocketMessageType, bool) { ++messages; };
    // Connecting from the event must work in both modes. As a connection brings one message, the
    // fifth stops the chain, and a count of exactly 5 shows that none was lost or given twice.
    client.AfterDisconnect = [&] {
      if (messages < 5)
        client.Connect();
      else
        isEnough.SetEvent();
    };
    client.Connect();
    EXPECT_TRUE(isEnough.WaitFor(20s));
    EXPECT_EQ(messages, 5);
  }
}

TEST(WebSocketClient, WatchDogConnectsAgainUntilItIsClosed) {
  std::atomic<int> connections = 0;
  TWebSocketServer server([&](TQXVio& vio) {
    if (++connections < 4) return SayAndDie(vio);
    ReadToEnd(vio);
  });
  TVlWebSocketClient client(server.GetUrl());
  Change(client, [](TVlWebSocketSettings& settings) {
    settings.WatchDogOptions = {.Enabled = true, .Interval = 0};
  });
  client.Connect();
  // The server counts a connection before the client has finished opening it, so the state is
  // checked as well.
  ASSERT_TRUE(WaitFor([&] { return connections == 4 && client.GetState() == sOpen; }));
  client.Close();
  std::this_thread::sleep_for(50ms);
  EXPECT_EQ(connections, 4);
  EXPECT_EQ(client.GetState(), sClosed);
}

TEST(WebSocketClient, WatchDogGivesUp) {
  auto server = std::make_unique<TWebSocketServer>(ReadToEnd);
  TVlWebSocketClient client(server->GetUrl());
  Change(client, [](TVlWebSocketSettings& settings) {
    settings.WatchDogOptions = {.Enabled = true, .Attempts = 3, .Interval = 0};
  });
  std::atomic<int> errors = 0;
  TEvent hasFailed;
  client.OnAsyncError = [&](std::exception_ptr) { ++errors; };
  client.OnConnectFail = [&] { hasFailed.SetEvent(); };
  client.Connect();
  // Taking the server away breaks the connection and also makes the attempts that follow fail.
  server.reset();
  ASSERT_TRUE(hasFailed.WaitFor(20s));
  EXPECT_EQ(errors, 4);  // the loss, and each attempt
}

TEST(WebSocketClient, GoesAtOnceWhileItConnectsAgain) {
  std::atomic<int> connections = 0;
  TVlCustomTCPServer server;
  server.OnProcessConnection = [&](TQXVioTcp& vio) {
    const std::string request = ReadHead(vio);
    // The first connection ends when this returns, which sets the watch dog to work. The second
    // gets no answer, so the client is destroyed in the middle of an attempt, and its destructor
    // must cancel that instead of waiting for a time limit.
    if (++connections == 1) return Send(vio, TWebSocketServer::Accept(request));
    while (!Receive(vio, 1).empty()) continue;  // never answers
  };
  server.Open({.BindAddress = "127.0.0.1"});
  auto client =
      std::make_unique<TVlWebSocketClient>(Format("ws://127.0.0.1:%d/", server.GetPort()));
  Change(*client, [](TVlWebSocketSettings& settings) {
    settings.WatchDogOptions = {.Enabled = true, .Interval = 0};
  });
  client->Connect();
  ASSERT_TRUE(WaitFor([&] { return connections == 2; }));
  const auto start = std::chrono::steady_clock::now();
  client.reset();
  EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
}

TEST(WebSocketClient, HeartBeatFindsADeadServer) {
  std::atomic<int> pings = 0;
  TWebSocketServer server([&](TQXVio& vio) {
    // Only the first ping is answered, so one good beat passes before the second goes without its
    // pong and the connection is aborted.
    while (ReadFrame(vio).Head == kPing)
      if (++pings == 1) Send(vio, ServerFrame(kPong, ""));
  });
  TVlWebSocketClient client(server.GetUrl());
  Change(client, [](TVlWebSocketSettings& settings) {
    settings.HeartBeatOptions = {.Enabled = true, .Interval = 1, .Timeout = 1};
  });
  TEvent isDisconnected;
  client.AfterDisconnect = [&] { isDisconnected.SetEvent(); };
  client.Connect();
  ASSERT_TRUE(isDisconnected.WaitFor(20s));
  EXPECT_EQ(client.GetState(), sAborted);
  EXPECT_GE(pings, 2);
}

TEST(WebSocketClient, GoesOnThoughAnEventFails) {
  std::atomic<int> connections = 0;
  TWebSocketServer server([&](TQXVio& vio) {
    ++connections;
    while (ReadFrame(vio).Head != 0) continue;  // never answers
  });
  TVlWebSocketClient client(server.GetUrl());
  Change(client, [](TVlWebSocketSettings& settings) {
    settings.EventsCallMode = TVlEventCallMode::ecDirectly;
    settings.HeartBeatOptions = {.Enabled = true, .Interval = 1, .Timeout = 1};
    settings.WatchDogOptions = {.Enabled = true, .Interval = 0};
  });
  // The exception comes between the loss of the first connection and the new attempt. It must not
  // stop the watch dog, nor end the thread that called the event.
  client.AfterDisconnect = [] { throw Exception("AfterDisconnect"); };
  client.Connect();
  // The thread that found the first one dead connects again, and the client goes while it is open.
  EXPECT_TRUE(WaitFor([&] { return connections == 2 && client.GetState() == sOpen; }));
}

TEST(WebSocketClient, SpeaksOverTls) {
  TWebSocketServer server(
      [](TQXVio& vio) { Send(vio, ServerFrame(kText, ReadFrame(vio).Payload)); }, {},
      CurrentSecond());
  TVlWebSocketClient client(server.GetUrl());
  // The client does not know the server's certificate yet, so the first attempt must fail. After
  // that it is given the server's own storage by pointer, which stays valid because the server
  // outlives the client.
  EXPECT_THROW(client.Connect(), EVlError);
  Change(client, [&](TVlWebSocketSettings& settings) {
    settings.SSLOptions.Storage = &server.GetHttp().GetStorage();
    settings.SSLOptions.TrustStorageCertificates = true;
  });
  TEvent isDisconnected;
  client.AfterDisconnect = [&] { isDisconnected.SetEvent(); };
  client.Connect();
  EXPECT_TRUE(client.GetIsSecure());
  client.SendText("secret");
  EXPECT_EQ(NextMessage(client), "secret");
  // The end of the session must reach the client, though it came with the last message.
  EXPECT_TRUE(isDisconnected.WaitFor(20s));
}

}  // namespace
}  // namespace vornask
