/*
 * Checks and describes messages, and passes the results of a call to its handlers. The
 * constructors move their parameters into the members first and then test the members. The
 * AsString methods fill one pattern for their kind of message, with ToText for the values. The Do
 * methods of the caller go through Call, so that a handler's exception doesn't reach the hub.
 */
#include "json/websocket/VlSignalRMessages.h"

#include "foundation/Format.h"
#include "foundation/JoinTexts.h"
#include "foundation/OperationExceptions.h"
#include "json/websocket/SignalRConsts.h"

namespace vornask {
namespace {

// Keeps a null apart from an empty text in the descriptions.
std::string ToText(const TVariant& value) {
  return value.IsEmptyOrNull() ? "<null>" : value.ToText();
}

template <class Handler, class Argument>
void Call(const Handler& handler, const Argument& argument) {
  try {
    handler(argument);
  } catch (const std::exception&) {  // the hub has no use for it
  }
}

}  // namespace

TVlHubMethodInvocationMessage::TVlHubMethodInvocationMessage(std::string invocationId,
                                                             std::string target,
                                                             TVariantArray arguments,
                                                             bool argumentsAsArray,
                                                             std::vector<std::string> streamIds)
    : TVlHubInvocationMessage(std::move(invocationId)),
      Target(std::move(target)),
      Arguments(std::move(arguments)),
      ArgumentsAsArray(argumentsAsArray),
      StreamIds(std::move(streamIds)) {
  // Tests the member, because the parameter has been moved from.
  if (Target.empty()) throw ArgumentException("Target");
}

// The pattern needs four %s, in the order invocation id, target, arguments, stream ids. Arguments
// 1 and null come out as 1, <null>.
std::string TVlHubMethodInvocationMessage::Describe(std::string_view pattern) const {
  return Format(pattern, InvocationId, Target, JoinTexts(Arguments, ", ", ToText),
                JoinTexts(StreamIds, ", ", [](std::string_view id) { return id; }));
}

std::string TVlInvocationMessage::AsString() const {
  return Describe(
      "InvocationMessage { InvocationId: \"%s\", Target: \"%s\", Arguments: [ %s ], StreamIds: [ "
      "%s ] }");
}

std::string TVlStreamInvocationMessage::AsString() const {
  return Describe(
      "StreamInvocation { InvocationId: \"%s\", Target: \"%s\", Arguments: [ %s ], StreamIds: [ %s "
      "] }");
}

std::string TVlStreamItemMessage::AsString() const {
  return Format("StreamItem { InvocationId: \"%s\", Item: %s }", InvocationId, ToText(Item));
}

TVlCompletionMessage::TVlCompletionMessage(std::string invocationId, std::string error,
                                           TVariant result, bool hasResult)
    : TVlHubInvocationMessage(std::move(invocationId)),
      Error(std::move(error)),
      HasResult(hasResult),
      Result(std::move(result)) {
  // HasResult decides and not the value, so a null result beside an error is refused too.
  if (!Error.empty() && HasResult) throw ArgumentException(sExpectedErrorOrResult);
}

std::string TVlCompletionMessage::AsString() const {
  // An error x gives Error: "x", and a result 5 gives Error: <null>, Result: 5. Without either,
  // the result part is left out.
  return Format("Completion { InvocationId: \"%s\", Error: %s%s }", InvocationId,
                Error.empty() ? "<null>" : '"' + Error + '"',
                HasResult ? ", Result: " + ToText(Result) : std::string());
}

// Made at the first call and not deleted, so the reference stays good even while other statics are
// being destroyed.
const TVlPingMessage& TVlPingMessage::Instance() {
  static const TVlPingMessage& instance = *new TVlPingMessage;
  return instance;
}

void TVlInvocationCaller::DoWriteItem(const TVariant& item) const { Call(OnWriteItem, item); }
void TVlInvocationCaller::DoComplete(const TVariant& item) const { Call(OnComplete, item); }
void TVlInvocationCaller::DoFail(std::exception_ptr error) const { Call(OnFail, error); }

}  // namespace vornask
