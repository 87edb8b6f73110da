#include "json/websocket/VlSignalRProtocol.h"

#include <algorithm>
#include <iterator>

#include "foundation/Encoding.h"
#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "json/JSONTextWriter.h"
#include "json/websocket/SignalRConsts.h"

namespace vornask {
namespace {

// As the member "type" tells them, from 1 on.
enum TMessageType {
  hmInvocation = 1,
  hmStreamItem,
  hmCompletion,
  hmStreamInvocation,
  hmCancelInvocation,
  hmPing,
  hmClose
};
constexpr std::string_view kClassNames[] = {
    "TVlInvocationMessage",
    "TVlStreamItemMessage",
    "TVlCompletionMessage",
    "TVlStreamInvocationMessage",
    "TVlCancelInvocationMessage",
    "TVlPingMessage",
    "TVlCloseMessage",
};

struct TMembers {
  int Type = -1;
  std::string InvocationId, Target, Error;
  std::vector<std::string> StreamIds;
  TJSONValuePtr Arguments, Item, Result;  // null when absent
  TStrValueStringList Headers;
};

void ReadHeaders(TJSONTextReader& reader, TStrValueStringList& headers) {
  std::string name;
  for (TJSONTag tag; reader.ReadMember(name, tag);) {
    if (tag != TJSONTag::jtString)
      throw InvalidDataException(
          Format(sExpectedHeaderOfType, name, TJsonUtils::GetTokenName(TJSONTag::jtString)));
    headers.SetValue(name, reader.ReadString());
  }
}

void ReadMember(TMembers& members, TJSONTextReader& reader, const std::string& name, TJSONTag tag) {
  constexpr std::pair<std::string_view, std::string TMembers::*> kTexts[] = {
      {"invocationId", &TMembers::InvocationId},
      {"target", &TMembers::Target},
      {"error", &TMembers::Error},
  };
  constexpr std::pair<std::string_view, TJSONValuePtr TMembers::*> kValues[] = {
      {"arguments", &TMembers::Arguments},
      {"item", &TMembers::Item},
      {"result", &TMembers::Result},
  };
  for (const auto& [known, text] : kTexts) {
    if (name != known) continue;
    members.*text = TJsonUtils::ReadAsString(reader, tag, name);
    return;
  }
  for (const auto& [known, value] : kValues) {
    if (name != known) continue;
    if (value == &TMembers::Arguments) TJsonUtils::CheckTag(tag, TJSONTag::jtArray, name);
    members.*value = DeserializeFromReader(reader, tag);
    return;
  }
  if (name == "type") {
    members.Type = TJsonUtils::ReadAsInt32(reader, tag, name);
  } else if (name == "streamIds") {
    TJsonUtils::CheckTag(tag, TJSONTag::jtArray, name);
    while (reader.ReadElement(tag))
      members.StreamIds.push_back(TJsonUtils::ReadAsString(reader, tag, name));
  } else if (name == "headers") {
    TJsonUtils::CheckTag(tag, TJSONTag::jtObject, name);
    ReadHeaders(reader, members.Headers);
  } else {
    reader.SkipValue(tag);
  }
}

TMembers ReadMembers(std::string_view text) {
  TMembers members;
  TJsonUtils::ReadObject(
      text,
      [&](TJSONTextReader& reader, const std::string& name, TJSONTag tag) {
        ReadMember(members, reader, name, tag);
      },
      [](const JSONException& error, std::string_view) {
        throw InvalidDataException(std::string(sErrorReadingJson) + "\r\n" + error.what());
      });
  return members;
}

void Require(bool isThere, std::string_view name) {
  if (!isThere) throw InvalidDataException(Format(sMissingRequiredProperty, name));
}

void CheckCount(std::size_t count, std::size_t expected, const TExtTypeInfoArray& types) {
  if (count != expected)
    throw InvalidDataException(Format(sInvocationProvidesUnexpectedArgument, count, types.size()));
}

TVariantArray BindArguments(const TJSONValue& arguments, const TExtTypeInfoArray& types,
                            bool asArray) {
  CheckCount(arguments.GetCount(), types.size(), types);
  if (asArray) CheckCount(arguments.GetCount(), 1, types);
  const TJSONValue* values = asArray ? &arguments.GetItem(0) : &arguments;
  TVariantArray result;
  try {
    TJSONValuePtr parsed;  // some send the array as a text
    if (values->GetTag() != TJSONTag::jtArray)
      values = (parsed = DeserializeText(values->AsString())).get();
    if (values->GetTag() != TJSONTag::jtArray) throw InvalidDataException(sErrorBindingArguments);
    for (std::size_t i = 0; i < values->GetCount(); ++i) {
      const TExtTypeInfo& type = types[asArray ? 0 : i];
      result.push_back(JSONValueToVariant(values->GetItem(i), type.Type, type.Class));
    }
  } catch (const Exception&) {
    throw InvalidDataException(sErrorBindingArguments);
  }
  return result;
}

std::unique_ptr<TVlHubMessage> MakeMethodInvocation(TMembers members, IVlInvocationBinder& binder) {
  TVariantArray arguments;
  bool asArray = false;
  try {
    TExtTypeInfoArray types;
    if (members.Arguments && binder.ResolveArgumentTypes(members.Target, types, asArray))
      arguments = BindArguments(*members.Arguments, types, asArray);
  } catch (const std::exception&) {
    return std::make_unique<TVlInvocationBindingFailureMessage>(
        std::move(members.InvocationId), std::move(members.Target), std::current_exception());
  }
  const bool isStream = members.Type == hmStreamInvocation;
  if (isStream) Require(!members.InvocationId.empty(), "invocationId");
  Require(!members.Target.empty(), "target");
  Require(members.Arguments != nullptr, "arguments");
  if (isStream)
    return std::make_unique<TVlStreamInvocationMessage>(
        std::move(members.InvocationId), std::move(members.Target), std::move(arguments),
        std::move(members.StreamIds));
  return std::make_unique<TVlInvocationMessage>(std::move(members.InvocationId),
                                                std::move(members.Target), std::move(arguments),
                                                asArray, std::move(members.StreamIds));
}

std::unique_ptr<TVlHubMessage> MakeStreamItem(TMembers members, IVlInvocationBinder& binder) {
  TVariant item;
  try {
    if (members.Item) {
      const TExtTypeInfo type = binder.ResolveItemType(members.InvocationId);
      item = JSONValueToVariant(*members.Item, type.Type, type.Class);
    }
  } catch (const std::exception&) {
    return std::make_unique<TVlStreamBindingFailureMessage>(std::move(members.InvocationId),
                                                            std::current_exception());
  }
  Require(!members.InvocationId.empty(), "invocationId");
  Require(members.Item != nullptr, "item");
  return std::make_unique<TVlStreamItemMessage>(std::move(members.InvocationId), std::move(item));
}

std::unique_ptr<TVlHubMessage> MakeCompletion(TMembers members, IVlInvocationBinder& binder) {
  const bool hasResult = members.Result != nullptr;
  Require(!members.InvocationId.empty(), "invocationId");
  if (!members.Error.empty() && hasResult) throw InvalidDataException(sExpectedErrorOrResult);
  TVariant result;
  if (hasResult) {
    const TExtTypeInfo type = binder.ResolveResultType(members.InvocationId);
    result = JSONValueToVariant(*members.Result, type.Type, type.Class);
  }
  return std::make_unique<TVlCompletionMessage>(
      std::move(members.InvocationId), std::move(members.Error), std::move(result), hasResult);
}

std::unique_ptr<TVlHubMessage> MakeMessage(TMembers members, IVlInvocationBinder& binder) {
  switch (members.Type) {
    case -1:
      Require(false, "type");
      return nullptr;
    case hmInvocation:
    case hmStreamInvocation:
      return MakeMethodInvocation(std::move(members), binder);
    case hmStreamItem:
      return MakeStreamItem(std::move(members), binder);
    case hmCompletion:
      return MakeCompletion(std::move(members), binder);
    case hmCancelInvocation:
      Require(!members.InvocationId.empty(), "invocationId");
      return std::make_unique<TVlCancelInvocationMessage>(std::move(members.InvocationId));
    case hmPing:
      return std::make_unique<TVlPingMessage>();
    case hmClose:
      return std::make_unique<TVlCloseMessage>(std::move(members.Error));
    default:
      return nullptr;
  }
}

void WriteText(TJSONTextWriter& json, std::string_view name, const std::string& text) {
  if (text.empty()) return;
  json.WriteName(name);
  json.WriteString(text);
}

void WriteHeaders(TJSONTextWriter& json, const TStrValueStringList& headers) {
  if (headers.GetCount() == 0) return;
  json.WriteName("headers");
  json.WriteObjectBegin();
  for (const auto& [name, value] : headers) {
    json.WriteName(name);
    json.WriteString(value);
  }
  json.WriteObjectEnd();
}

void WriteMethodInvocation(TJSONTextWriter& json, const TVlHubMethodInvocationMessage& message) {
  WriteText(json, "target", message.Target);
  json.WriteName("arguments");
  json.WriteArrayBegin();
  if (message.ArgumentsAsArray) json.WriteArrayBegin();
  for (const TVariant& argument : message.Arguments) WriteVariant(json, argument);
  if (message.ArgumentsAsArray) json.WriteArrayEnd();
  json.WriteArrayEnd();
  if (message.StreamIds.empty()) return;
  json.WriteName("streamIds");
  json.WriteArrayBegin();
  for (const std::string& id : message.StreamIds) json.WriteString(id);
  json.WriteArrayEnd();
}

void WriteMessageObject(TJSONTextWriter& json, const TVlHubMessage& message) {
  const auto found =
      std::find(std::begin(kClassNames), std::end(kClassNames), message.GetClassName());
  if (found == std::end(kClassNames))
    throw InvalidOperationException(Format(sUnsupportedMessageType, message.GetClassName()));
  json.WriteObjectBegin();
  json.WriteName("type");
  json.WriteInt32(static_cast<std::int32_t>(found - std::begin(kClassNames)) + 1);
  if (const auto* const invocation = dynamic_cast<const TVlHubInvocationMessage*>(&message)) {
    WriteHeaders(json, invocation->Headers);
    WriteText(json, "invocationId", invocation->InvocationId);
  }
  if (const auto* const call = dynamic_cast<const TVlHubMethodInvocationMessage*>(&message)) {
    WriteMethodInvocation(json, *call);
  } else if (const auto* const item = dynamic_cast<const TVlStreamItemMessage*>(&message)) {
    json.WriteName("item");
    WriteVariant(json, item->Item);
  } else if (const auto* const completion = dynamic_cast<const TVlCompletionMessage*>(&message)) {
    WriteText(json, "error", completion->Error);
    if (completion->Error.empty() && completion->HasResult) {
      json.WriteName("result");
      WriteVariant(json, completion->Result);
    }
  } else if (const auto* const close = dynamic_cast<const TVlCloseMessage*>(&message)) {
    WriteText(json, "error", close->Error);
  }
  json.WriteObjectEnd();
}

}  // namespace

std::unique_ptr<TVlHubMessage> TVlJsonHubProtocol::TryParseMessage(TVlReadOnlySequence& input,
                                                                   IVlInvocationBinder& binder) {
  std::string text;
  if (!TVlTextMessageParser::TryTakeText(input, text)) return nullptr;
  TMembers members = ReadMembers(text);
  TStrValueStringList headers(members.Headers);
  auto message = MakeMessage(std::move(members), binder);
  if (auto* const invocation = dynamic_cast<TVlHubInvocationMessage*>(message.get()))
    invocation->Headers.Assign(headers);
  return message;
}

void TVlJsonHubProtocol::WriteMessage(const TVlHubMessage& message, TStream& output) {
  TJSONTextWriter json;
  WriteMessageObject(json, message);
  output.WriteBuffer(AsBytes(json.GetAsString()));
  TVlTextMessageFormatter::WriteRecordSeparator(output);
}

TBytes TVlJsonHubProtocol::GetMessageBytes(const TVlHubMessage& message) {
  TMemoryStream stream;
  WriteMessage(message, stream);
  return {stream.Bytes().begin(), stream.Bytes().end()};
}

}  // namespace vornask
