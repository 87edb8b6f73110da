// Talks with other people's programs, if they are there.
#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "../../net/ServerProgram.h"
#include "WebSocketServer.h"
#include "foundation/Event.h"
#include "json/websocket/VlSignalRProtocol.h"
#include "json/websocket/VlWebSocketClient.h"

namespace vornask {
namespace {

using namespace std::chrono_literals;

bool HasNodePackage(const std::string& name) {
  // Node doesn't search its global packages by itself, so their directory, next to the one node
  // runs from, is added to NODE_PATH. A failing require ends node with a status other than 0.
  const std::string command =
      "NODE_PATH=$NODE_PATH:$(dirname $(command -v node))/../lib/node_modules node -e 'require(\"" +
      name + "\")' 2>/dev/null";
  return std::system(command.c_str()) == 0;
}

class TNodeServer {
 public:
  TNodeServer() : program_({"/usr/bin/env", "node", TEST_DATA "/server.js"}, "%d") {
    EXPECT_TRUE(program_.WaitUntilItListens());
  }
  std::string GetUrl(const std::string& action) const {
    return Format("ws://127.0.0.1:%d/%s", program_.GetPort(), action);
  }

 private:
  TServerProgram program_;
};

TEST(WebSocketPeers, NodeServer) {
  if (!HasNodePackage("ws")) GTEST_SKIP() << "npm's ws isn't there";
  const TNodeServer server;

  TVlWebSocketClient echo(server.GetUrl("echo"));
  echo.Connect();
  // The borders of the three length forms: 125 is the last size that fits the second byte, 126 and
  // 65535 the first and last with two length bytes, 65536 the first with eight.
  for (const std::size_t size : {0, 125, 126, 65535, 65536, 3000000}) {
    const std::string text(size, 'x');
    // Only the 3000000 characters get a fragment size: 42 fragments of 70000 and one of 60000.
    echo.SetMaxFragmentSize(size > 1000000 ? 70000 : 0);
    echo.SendText(text);
    // Compared inside EXPECT_TRUE, so that a failure prints the size and not millions of
    // characters.
    EXPECT_TRUE(NextMessage(echo) == text) << size;
  }
  echo.Ping(AsBytes("are you there?"));
  echo.Close(TVlWebSocketCloseStatus::csNormalClosure, "done");
  // The state is read right after Close returns, so Close must have seen the closing through by
  // then.
  EXPECT_EQ(echo.GetState(), TVlWebSocketState::sClosed);
  EXPECT_EQ(echo.GetStatus().CloseDescription, "done");

  TVlWebSocketClient greeted(server.GetUrl("greet"));
  greeted.Connect();
  EXPECT_EQ(NextMessage(greeted), "hello");

  TVlWebSocketClient fragments(server.GetUrl("fragments"));
  fragments.Connect();
  EXPECT_EQ(NextMessage(fragments), "one two three");
  EXPECT_EQ(NextMessage(fragments), "all answered");
}

TEST(WebSocketPeers, NodeServerThatEndsConnections) {
  if (!HasNodePackage("ws")) GTEST_SKIP() << "npm's ws isn't there";
  const TNodeServer server;
  // "none" stands for a close frame without a code, which a client reports as 1005, a number that
  // is itself not sent.
  const std::string codes[] = {"1000", "1001", "1002", "1003", "1007", "1008", "1009",
                               "1010", "1011", "1012", "3000", "4999", "none"};
  std::string answers;
  for (const std::string& code : codes) {
    // Declared before the client, so it outlives the client whose callback sets it.
    TEvent isDisconnected;
    TVlWebSocketClient client(server.GetUrl("close/" + code));
    // Set before Connect, because the server may end the connection at once.
    client.AfterDisconnect = [&] { isDisconnected.SetEvent(); };
    client.Connect();
    ASSERT_TRUE(isDisconnected.WaitFor(20s));
    EXPECT_EQ(client.GetState(), TVlWebSocketState::sClosed);
    EXPECT_EQ(client.GetStatus().CloseCode, code == "none" ? 1005 : std::stoi(code));
    EXPECT_EQ(client.GetStatus().CloseDescription, code == "none" ? "" : "reason");
    // Builds what the server should have got back, "1000: 1000, 1001: 1001" and so on up to "none:
    // 1005".
    answers += (answers.empty() ? "" : ", ") + code + ": " + (code == "none" ? "1005" : code);
  }
  // 13 is the number of entries in codes; the two must change together.
  TVlWebSocketClient farewells(server.GetUrl("farewells/13"));
  farewells.Connect();
  EXPECT_EQ(NextMessage(farewells), answers);

  TVlWebSocketClient killed(server.GetUrl("kill"));
  TVlWebSocketSettings settings = killed.GetSettings();
  settings.WatchDogOptions = {.Enabled = true, .Interval = 0};
  killed.SetSettings(settings);
  std::atomic<int> connections = 0;
  TEvent isEnough;
  killed.AfterConnect = [&] {
    // The third connection sets the event: the first one and two that the watch dog made after the
    // server had killed the one before.
    if (++connections == 3) isEnough.SetEvent();
  };
  killed.Connect();
  EXPECT_TRUE(isEnough.WaitFor(20s));
}

// All that a hub sends to its clients.
TEST(HubPeers, NodeReadsOurMessages) {
  if (!HasNodePackage("@microsoft/signalr")) GTEST_SKIP() << "npm's signalr isn't there";
  // Values that are easy to write wrongly: a character beyond ASCII, a quote and a backslash to
  // escape, a very large double, and 2^53 - 1, the largest integer up to which JavaScript numbers
  // are exact.
  TVlInvocationMessage call("1", "Send",
                            {u"\u20AC \"<\\", 0.1, 1e300, std::int64_t{9007199254740991}, true, {}},
                            false, {"2"});
  call.Headers.Add("Name", "value\t");
  const auto error = TVlCompletionMessage::WithError("1", "no\n");
  const auto result = TVlCompletionMessage::WithResult("1", -1.5);
  const TVlStreamItemMessage item("3", "x");
  const TVlCloseMessage close("bye");
  const std::string file = testing::TempDir() + "vornask_hub_" + std::to_string(::getpid());
  {
    // The block closes the file before node opens it.
    TFileStream output(file, TFileMode::fmCreate);
    for (const TVlHubMessage* message : std::initializer_list<const TVlHubMessage*>{
             &call, &error, &result, &item, &TVlPingMessage::Instance(), &close})
      TVlJsonHubProtocol().WriteMessage(*message, output);
  }
  EXPECT_EQ(std::system(("node " TEST_DATA "/hub.js " + file).c_str()), 0);
  std::filesystem::remove(file);
}

}  // namespace
}  // namespace vornask
