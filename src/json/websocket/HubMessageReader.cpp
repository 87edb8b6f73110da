/*
 * Turns the text of one record into a message in two steps. First the members are gathered in
 * whatever order they come, with arguments, item and result kept as parsed JSON, because their
 * types hang on a target or an invocation id that may stand further back in the text. Then the
 * type picks a maker, which asks the binder for those types, converts the values and checks what
 * that kind of message requires. The headers are added at the end, to messages that have a place
 * for them.
 */
#include "json/websocket/HubMessageReader.h"

#include <unordered_map>

#include "foundation/Format.h"
#include "foundation/OperationExceptions.h"
#include "foundation/Text.h"
#include "json/websocket/SignalRConsts.h"

namespace vornask {
namespace {

// The members as found, before they are checked against the type. -1 and empty texts stand for
// absent, so an explicit empty "target" counts as missing too.
struct TMembers {
  int Type = -1;
  std::string InvocationId, Target, Error;
  std::vector<std::string> StreamIds;
  TJSONValuePtr Arguments, Item, Result;  // null when absent
  TStrValueStringList Headers;
};

void ReadHeaders(TJSONTextReader& reader, TStrValueStringList& headers) {
  headers.Clear();
  std::unordered_map<std::string, int> places;  // the list would search itself for every name
  std::string name;
  for (TJSONTag tag; reader.ReadMember(name, tag);) {
    if (tag != TJSONTag::jtString)
      throw InvalidDataException(
          Format(sExpectedHeaderOfType, name, TJsonUtils::GetTokenName(TJSONTag::jtString)));
    // The count before Add is the index that a new name gets. Names that differ just in ASCII case
    // share one entry: "Trace": "a" and then "trace": "b" leave one header, "Trace" with "b".
    const auto [place, isNew] = places.emplace(LowerAscii(name), headers.GetCount());
    if (isNew)
      headers.Add(name, reader.ReadString());
    else
      headers.SetValueFromIndex(place->second, reader.ReadString());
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
    // Item and result may be JSON of any kind, but BindArguments counts and indexes the arguments,
    // so they must be an array.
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
    // The tag has been read but the value hasn't; without the skip the next ReadMember would start
    // in the middle of it.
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
  // These checks stay outside the try, so that their message with the counts isn't replaced by the
  // general one below. With asArray the two together demand one argument and one type.
  CheckCount(arguments.GetCount(), types.size(), types);
  if (asArray) CheckCount(arguments.GetCount(), 1, types);
  // With asArray the one argument is unwrapped: [[1,2,3]] gives three variants, all converted by
  // types[0], whereas [1,2,3] without it takes types[0] to types[2].
  const TJSONValue* values = asArray ? &arguments.GetItem(0) : &arguments;
  TVariantArray result;
  try {
    // Declared outside the if because it owns the tree that values points into until the loop is
    // done.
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

// Binding comes before the checks for required members. What goes wrong in it, say [1] for a
// target with two parameters, becomes a message that carries the exception, while a missing member
// throws. When the binder returns false, the arguments stay empty.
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
  // Checked here so that it fails as InvalidDataException; the constructor would throw
  // ArgumentException for an empty target.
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

// Without an item the binder isn't asked, and a check below throws. A failed lookup or conversion
// becomes a failure message under the invocation id instead.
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

// Here the checks come first and nothing is caught: what the binder or the conversion throws goes
// on to the caller of ReadHubMessage.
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
      // Throws, so the return after it isn't reached.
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

}  // namespace

std::unique_ptr<TVlHubMessage> ReadHubMessage(std::string_view text, IVlInvocationBinder& binder) {
  TMembers members = ReadMembers(text);
  // Copied before the members are moved away. A null message, a ping, a close or a stream binding
  // failure fails the cast below and goes without headers.
  const TStrValueStringList headers(members.Headers);
  auto message = MakeMessage(std::move(members), binder);
  if (auto* const invocation = dynamic_cast<TVlHubInvocationMessage*>(message.get()))
    invocation->Headers.Assign(headers);
  return message;
}

}  // namespace vornask
