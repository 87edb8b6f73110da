// The messages that a SignalR hub and its clients exchange. TVlHubProtocol writes and reads them.
//
// A message is handed over whole: the objects among its values belong to one thread at a time.
#pragma once

#include <cstdint>
#include <exception>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/Handler.h"
#include "foundation/ValueStringList.h"
#include "foundation/Variant.h"

namespace vornask {

using TVariantArray = TVariant::Array;

class TVlHubMessage {
 public:
  virtual ~TVlHubMessage() = default;
  virtual std::string_view GetClassName() const = 0;
};

// What belongs to one call of a method of the hub.
class TVlHubInvocationMessage : public TVlHubMessage {
 public:
  TStrValueStringList Headers;
  std::string InvocationId;  // empty for a call that wants no answer

 protected:
  explicit TVlHubInvocationMessage(std::string invocationId)
      : InvocationId(std::move(invocationId)) {}
};

class TVlHubMethodInvocationMessage : public TVlHubInvocationMessage {
 public:
  std::string Target;  // the method
  TVariantArray Arguments;
  bool ArgumentsAsArray;               // all of them are one argument, an array
  std::vector<std::string> StreamIds;  // of streams that the caller sends

 protected:
  // ArgumentException for an empty target.
  TVlHubMethodInvocationMessage(std::string invocationId, std::string target,
                                TVariantArray arguments, bool argumentsAsArray,
                                std::vector<std::string> streamIds);
  std::string Describe(std::string_view pattern) const;
};

class TVlInvocationMessage final : public TVlHubMethodInvocationMessage {
 public:
  TVlInvocationMessage(std::string invocationId, std::string target, TVariantArray arguments,
                       bool argumentsAsArray = false, std::vector<std::string> streamIds = {})
      : TVlHubMethodInvocationMessage(std::move(invocationId), std::move(target),
                                      std::move(arguments), argumentsAsArray,
                                      std::move(streamIds)) {}
  std::string_view GetClassName() const override { return "TVlInvocationMessage"; }
  std::string AsString() const;
};

// The answer is a stream of items.
class TVlStreamInvocationMessage final : public TVlHubMethodInvocationMessage {
 public:
  TVlStreamInvocationMessage(std::string invocationId, std::string target, TVariantArray arguments,
                             std::vector<std::string> streamIds = {})
      : TVlHubMethodInvocationMessage(std::move(invocationId), std::move(target),
                                      std::move(arguments), false, std::move(streamIds)) {}
  std::string_view GetClassName() const override { return "TVlStreamInvocationMessage"; }
  std::string AsString() const;
};

class TVlStreamItemMessage final : public TVlHubInvocationMessage {
 public:
  TVlStreamItemMessage(std::string invocationId, TVariant item)
      : TVlHubInvocationMessage(std::move(invocationId)), Item(std::move(item)) {}
  std::string_view GetClassName() const override { return "TVlStreamItemMessage"; }
  std::string AsString() const;

  TVariant Item;
};

class TVlCompletionMessage final : public TVlHubInvocationMessage {
 public:
  // ArgumentException for an error with a result.
  TVlCompletionMessage(std::string invocationId, std::string error, TVariant result,
                       bool hasResult);
  static TVlCompletionMessage WithError(std::string invocationId, std::string error) {
    return {std::move(invocationId), std::move(error), {}, false};
  }
  static TVlCompletionMessage WithResult(std::string invocationId, TVariant result) {
    return {std::move(invocationId), {}, std::move(result), true};
  }
  static TVlCompletionMessage Empty(std::string invocationId) {
    return {std::move(invocationId), {}, {}, false};
  }
  std::string_view GetClassName() const override { return "TVlCompletionMessage"; }
  std::string AsString() const;

  std::string Error;
  bool HasResult;
  TVariant Result;
};

class TVlCancelInvocationMessage final : public TVlHubInvocationMessage {
 public:
  explicit TVlCancelInvocationMessage(std::string invocationId)
      : TVlHubInvocationMessage(std::move(invocationId)) {}
  std::string_view GetClassName() const override { return "TVlCancelInvocationMessage"; }
};

// A call whose arguments aren't those of the method: its caller can still be answered.
class TVlInvocationBindingFailureMessage final : public TVlHubInvocationMessage {
 public:
  TVlInvocationBindingFailureMessage(std::string invocationId, std::string target,
                                     std::exception_ptr failure)
      : TVlHubInvocationMessage(std::move(invocationId)),
        Target(std::move(target)),
        BindingFailure(std::move(failure)) {}
  std::string_view GetClassName() const override { return "TVlInvocationBindingFailureMessage"; }

  std::string Target;
  std::exception_ptr BindingFailure;
};

class TVlStreamBindingFailureMessage final : public TVlHubMessage {
 public:
  TVlStreamBindingFailureMessage(std::string id, std::exception_ptr failure)
      : Id(std::move(id)), BindingFailure(std::move(failure)) {}
  std::string_view GetClassName() const override { return "TVlStreamBindingFailureMessage"; }

  std::string Id;
  std::exception_ptr BindingFailure;
};

class TVlHandshakeRequestMessage final : public TVlHubMessage {
 public:
  TVlHandshakeRequestMessage(std::string protocol, std::int32_t version)
      : Protocol(std::move(protocol)), Version(version) {}
  std::string_view GetClassName() const override { return "TVlHandshakeRequestMessage"; }

  std::string Protocol;
  std::int32_t Version;
};

class TVlHandshakeResponseMessage final : public TVlHubMessage {
 public:
  TVlHandshakeResponseMessage(std::int32_t minorVersion, std::string error)
      : Error(std::move(error)), MinorVersion(minorVersion) {}
  std::string_view GetClassName() const override { return "TVlHandshakeResponseMessage"; }

  std::string Error;  // empty: the protocol is accepted
  std::int32_t MinorVersion;
};

class TVlCloseMessage final : public TVlHubMessage {
 public:
  explicit TVlCloseMessage(std::string error) : Error(std::move(error)) {}
  std::string_view GetClassName() const override { return "TVlCloseMessage"; }

  std::string Error;
};

class TVlPingMessage final : public TVlHubMessage {
 public:
  static const TVlPingMessage& Instance();  // one is like the other
  std::string_view GetClassName() const override { return "TVlPingMessage"; }
};

// Whom the results of one call go to. What the handlers throw is lost.
class TVlInvocationCaller {
 public:
  THandler<void(const TVariant&item)> OnWriteItem, OnComplete;
  THandler<void(std::exception_ptr)> OnFail;

  void DoWriteItem(const TVariant& item) const;
  void DoComplete(const TVariant& item) const;
  void DoFail(std::exception_ptr error) const;
};

}  // namespace vornask
