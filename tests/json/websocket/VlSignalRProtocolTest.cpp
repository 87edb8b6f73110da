/*
 * Checks how SignalR messages in JSON are read from a buffer and written back. Text goes into a
 * pipe, whose reader gives a sequence; the protocol takes records off the front of that sequence
 * and asks a binder for the types of the arguments. A record ends with the byte 0x1E, and until
 * that has come a parse yields nothing. The handshake opens a connection and has a parser of its
 * own.
 */
#include <gtest/gtest.h>

#include <map>

#include "../../net/LocalPeers.h"
#include "foundation/OperationExceptions.h"
#include "json/websocket/VlSignalRProtocol.h"

namespace vornask {
namespace {

using enum TVarType;

// Messages that another program has written, the first one a handshake.
std::string ReadRecords() {
  const auto bytes = ReadWholeFile(TEST_DATA "/hub.txt");
  return {bytes.begin(), bytes.end()};
}

class TBinder : public IVlInvocationBinder {
 public:
  std::map<std::string, TExtTypeInfoArray> Methods = {
      {"Send", {{varString}, {varInteger}, {varDouble}, {varBoolean}, {varString}}},
      {"Count", {{varInteger}}},
  };
  bool AsArray = false;

  bool ResolveArgumentTypes(const std::string& target, TExtTypeInfoArray& types,
                            bool& asArray) override {
    asArray = AsArray;
    // A target that is not in the map gets an empty entry here and the answer false, as a method
    // listed without parameters would.
    types = Methods[target];
    return !types.empty();
  }
  TExtTypeInfo ResolveResultType(const std::string&) override { return {varString}; }
  TExtTypeInfo ResolveItemType(const std::string&) override { return {varString}; }
};

// A buffer as a connection fills it.
class TBuffer {
 public:
  // The text is written whole before the same thread reads it, so the writer must not be made to
  // wait for a reader. The pipe stays a member to live beside the sequence read from it.
  explicit TBuffer(const std::string& text) {
    pipe_.Writer.Write(AsBytes(text));
    Sequence = pipe_.Reader.Read().Buffer;
  }

  TVlReadOnlySequence Sequence;

 private:
  TVlPipe pipe_{{.PauseWriterThreshold = 0}};
};

// Callers pass a bare record, as the separator is added here. The buffer ends with the call, so
// the message returned must not refer to it.
std::unique_ptr<TVlHubMessage> Parse(const std::string& text, IVlInvocationBinder& binder) {
  TBuffer buffer(text + '\x1E');
  return TVlJsonHubProtocol().TryParseMessage(buffer.Sequence, binder);
}

std::string Write(const TVlHubMessage& message) {
  const TBytes bytes = TVlJsonHubProtocol().GetMessageBytes(message);
  return {bytes.begin(), bytes.end()};
}

TEST(HubProtocol, ReadsAndWritesMessagesLikeOthers) {
  const std::string records = ReadRecords();
  std::string all;
  for (int i = 0; i < 20; ++i) all += records;  // more than one block of the buffer holds
  TBuffer buffer(all + "{\"type\":6}");
  TVlPipe output{{.PauseWriterThreshold = 0}};
  TBinder binder;
  for (int i = 0; i < 20; ++i) {
    // A parse moves the start of the sequence past the record it took, so the handshake and the
    // twelve messages after it come from the same variable.
    const auto handshake = TVlHandshakeProtocol::TryParseRequestMessage(buffer.Sequence);
    ASSERT_TRUE(handshake);
    EXPECT_EQ(handshake->Protocol, "json");
    TVlHandshakeProtocol::WriteRequestMessage(*handshake, output.Writer);
    for (int message = 0; message < 12; ++message) {
      const auto read = TVlJsonHubProtocol().TryParseMessage(buffer.Sequence, binder);
      ASSERT_TRUE(read) << message;
      TVlPipeWriterStream stream(output.Writer);
      TVlJsonHubProtocol().WriteMessage(*read, stream);
    }
  }
  // The last one has no end yet.
  EXPECT_FALSE(TVlJsonHubProtocol().TryParseMessage(buffer.Sequence, binder));
  // Without a separator nothing may be consumed: the 10 characters of {"type":6} are still there
  // for later input to complete.
  EXPECT_EQ(buffer.Sequence.GetLength(), 10);
  output.Writer.Flush();
  const TBytes written = output.Reader.Read().Buffer.ToArray();
  EXPECT_EQ(std::string(written.begin(), written.end()), all);
}

TEST(HubProtocol, ConvertsValuesAsTheBinderSays) {
  TBinder binder;
  // The arguments stand before the target, so their types are unknown when the parser meets them
  // and they must be kept until the target is read. Then 5 stays an integer, 2 becomes the double
  // 2.0 and null is accepted for a string. The unknown property is passed over with its value.
  const auto message = Parse(
      R"({"arguments":["a\u003cb",5,2,false,null],"target":"Send","more":[{}],"type":1})", binder);
  const auto* const call = dynamic_cast<const TVlInvocationMessage*>(message.get());
  ASSERT_TRUE(call);
  EXPECT_EQ(call->Arguments, (TVariantArray{"a<b", 5, 2.0, false, TVariant::Null()}));
  EXPECT_EQ(call->AsString(),
            "InvocationMessage { InvocationId: \"\", Target: \"Send\", Arguments: [ a<b, 5, 2, "
            "False, <null> ], StreamIds: [  ] }");

  // Now the single JSON argument [1,2,3] is spread into three arguments. Write has no binder to
  // ask, so the message itself must remember that they belong in an inner array.
  binder.AsArray = true;
  const auto counted = Parse(R"({"type":1,"target":"Count","arguments":[[1,2,3]]})", binder);
  const auto* const count = dynamic_cast<const TVlInvocationMessage*>(counted.get());
  ASSERT_TRUE(count);
  EXPECT_EQ(count->Arguments, (TVariantArray{1, 2, 3}));
  EXPECT_EQ(Write(*count), "{\"type\":1,\"target\":\"Count\",\"arguments\":[[1,2,3]]}\x1E");
}

TEST(HubProtocol, TellsWhatIsWrongWithAMessage) {
  TBinder binder;
  // The error texts are compared whole, down to the space at the end of some. A record cut short
  // fails as JSON because Parse ends it with a separator; without one the parser would wait for
  // more.
  const std::pair<std::string, std::string> cases[] = {
      {"{}", "Missing required property 'type'. "},
      {"", "Unexpected end when reading JSON"},
      {R"({"type":6)", "Unexpected end when reading JSON"},
      {"[6]", "Unexpected JSON token type 'jtArray'. Expected a JSON Object"},
      {R"({"type":"6"})", "Expected 'type' to be of type jtNumber"},
      {R"({"type":6,]})", "Error reading JSON: \r\nInvalid Object"},
      {R"({"type":1,"target":"Send"})", "Missing required property 'arguments'. "},
      {R"({"type":1,"arguments":[]})", "Missing required property 'target'. "},
      {R"({"type":1,"arguments":{}})", "Expected 'arguments' to be of type jtArray"},
      {R"({"type":4,"target":"Count","arguments":[1]})",
       "Missing required property 'invocationId'. "},
      {R"({"type":2,"invocationId":"1"})", "Missing required property 'item'. "},
      {R"({"type":3,"invocationId":"1","error":"x","result":"y"})",
       "Expected either \"Error\" or \"Result\" to be provided, but not both"},
      {R"({"type":5,"headers":{"a":5},"invocationId":"1"})",
       "Expected header 'a' to be of type jtString"},
  };
  for (const auto& [text, message] : cases)
    EXPECT_EQ(MessageOf<InvalidDataException>([&] { Parse(text, binder); }), message) << text;
  // Unlike a missing type, type 8 is no error: the parser gives a null message.
  EXPECT_FALSE(Parse(R"({"type":8,"sequenceId":1})", binder));
  EXPECT_EQ(MessageOf<InvalidOperationException>([] { Write(TVlHandshakeRequestMessage("", 1)); }),
            "Unsupported message type: TVlHandshakeRequestMessage");
}

// Quickly, too: a search for each of them would take minutes.
TEST(HubProtocol, ReadsManyHeaders) {
  constexpr int kCount = 100000;
  std::string text = R"({"type":5,"invocationId":"1","headers":{)";
  for (int i = 0; i < kCount; ++i) text += Format("\"h%d\":\"\",", i);
  TBinder binder;
  // H7 differs from h7 only in case, so it replaces that value and the count stays at 100000
  // instead of growing by one.
  const auto message = Parse(text + R"("H7":"last"}})", binder);
  const auto& headers = dynamic_cast<const TVlHubInvocationMessage&>(*message).Headers;
  EXPECT_EQ(headers.GetCount(), kCount);
  EXPECT_EQ(headers.GetValue("h7"), "last");
}

TEST(HubProtocol, KeepsCallsThatDoNotFitForTheirAnswer) {
  TBinder binder;
  const std::pair<std::string, std::string> cases[] = {
      {"[1,2]", "Invocation provides 2 argument(s) but target expects 1"},
      {"[\"one\"]",
       "Error binding arguments. Make sure that the types of the provided values match the types "
       "of the hub method being invoked"},
  };
  for (const auto& [arguments, message] : cases) {
    // Arguments that do not fit must not make the parser throw. The call comes back as a failure
    // that holds its invocation id and the exception, so it can still be answered.
    const auto read = Parse(
        R"({"type":1,"invocationId":"5","target":"Count","arguments":)" + arguments + "}", binder);
    const auto* const failure = dynamic_cast<const TVlInvocationBindingFailureMessage*>(read.get());
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->InvocationId, "5");
    EXPECT_EQ(
        MessageOf<InvalidDataException>([&] { std::rethrow_exception(failure->BindingFailure); }),
        message);
  }
}

TEST(HubHandshake, ReadsTheServersAnswer) {
  const auto parse = [](const std::string& text) {
    TBuffer buffer(text);
    return TVlHandshakeProtocol::TryParseResponseMessage(buffer.Sequence);
  };
  // Without the separator the answer is incomplete and gives nothing; with it, the same two
  // characters are a full answer that reports no error.
  EXPECT_FALSE(parse("{}"));
  EXPECT_EQ(parse("{}\x1E")->Error, "");
  const auto refusal = parse("{\"error\":\"no \\u0022json\\u0022\",\"minorVersion\":2}\x1E");
  EXPECT_EQ(refusal->Error, "no \"json\"");
  EXPECT_EQ(refusal->MinorVersion, 2);
  const std::pair<std::string, std::string> cases[] = {
      {"{\"type\":6}\x1E", "Expected a handshake response from the server"},
      {"{]}\x1E", "Unexpected token 'jtArrayEnd' when reading handshake response JSON"},
  };
  for (const auto& [text, message] : cases)
    EXPECT_EQ(MessageOf<InvalidDataException>([&] { parse(text); }), message);
  TBuffer request("{\"protocol\":\"json\"}\x1E");
  EXPECT_EQ(MessageOf<InvalidDataException>(
                [&] { TVlHandshakeProtocol::TryParseRequestMessage(request.Sequence); }),
            "Missing required property 'version'. Message content: {\"protocol\":\"json\"}");
}

}  // namespace
}  // namespace vornask
