// The SignalR hub protocol: its messages as bytes. Which types the values of a message have, the
// application knows; it tells by an IVlInvocationBinder.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/EnumSet.h"
#include "json/SerializedObject.h"
#include "json/websocket/HubRecords.h"

namespace vornask {

class HubException : public Exception {  // for applications: what a hub method fails with
 public:
  using Exception::Exception;
};

enum class TVlTransferFormat : std::uint8_t { tfBinary, tfText };
using TVlTransferFormats = TEnumSet<TVlTransferFormat>;
struct TVlTransferFormatHelper {
  static std::string_view ToText(TVlTransferFormat format) {
    return format == TVlTransferFormat::tfBinary ? "Binary" : "Text";
  }
};

struct TExtTypeInfo {
  TVarType Type = TVarType::varEmpty;
  const TObjectClass* Class = nullptr;  // of objects
};
using TExtTypeInfoArray = std::vector<TExtTypeInfo>;

class IVlInvocationBinder {
 public:
  virtual ~IVlInvocationBinder() = default;
  // The parameters of a method; `asArray`: it has one, an array of the first type. False when there
  // is no such method.
  virtual bool ResolveArgumentTypes(const std::string& target, TExtTypeInfoArray& types,
                                    bool& asArray) = 0;
  virtual TExtTypeInfo ResolveResultType(const std::string& invocationId) = 0;
  virtual TExtTypeInfo ResolveItemType(const std::string& invocationId) = 0;
};

class TVlHubProtocol {
 public:
  virtual ~TVlHubProtocol() = default;

  const std::string Name;
  const std::int32_t Version;
  const TVlTransferFormat TransferFormat;

  // Takes the first message off the input. Null when none is complete, and for one of a kind that
  // the protocol doesn't know: then the input is shorter, and the next one may follow. What is no
  // message throws InvalidDataException.
  virtual std::unique_ptr<TVlHubMessage> TryParseMessage(TVlReadOnlySequence& input,
                                                         IVlInvocationBinder& binder) = 0;
  // InvalidOperationException for one that isn't sent this way.
  virtual void WriteMessage(const TVlHubMessage& message, TStream& output) = 0;
  virtual TBytes GetMessageBytes(const TVlHubMessage& message) = 0;
  virtual bool IsVersionSupported(std::int32_t version) const = 0;

 protected:
  TVlHubProtocol(std::string name, std::int32_t version, TVlTransferFormat format)
      : Name(std::move(name)), Version(version), TransferFormat(format) {}
};

class TVlJsonHubProtocol final : public TVlHubProtocol {
 public:
  TVlJsonHubProtocol() : TVlHubProtocol("json", 1, TVlTransferFormat::tfText) {}

  std::unique_ptr<TVlHubMessage> TryParseMessage(TVlReadOnlySequence& input,
                                                 IVlInvocationBinder& binder) override;
  void WriteMessage(const TVlHubMessage& message, TStream& output) override;
  TBytes GetMessageBytes(const TVlHubMessage& message) override;
  bool IsVersionSupported(std::int32_t version) const override { return version == Version; }
};

}  // namespace vornask
