// What users see of hub messages that are wrong.
#pragma once

#include <string_view>

namespace vornask {

// Texts for the exceptions thrown while hub messages and handshakes are read or built, some of
// them patterns whose %s and %d places Format fills in order, so that a change to their number or
// order must be matched where they are used.
constexpr std::string_view sUnexpectedJsonObjectTokenType =
    "Unexpected JSON token type '%s'. Expected a JSON Object";
constexpr std::string_view sExpectedHandshakeResponse =
    "Expected a handshake response from the server";
constexpr std::string_view sUnexpectedHandshakeResponseToken =
    "Unexpected token '%s' when reading handshake response JSON";
constexpr std::string_view sUnexpectedRequestToken =
    "Unexpected token '%s' when reading handshake request JSON. Message content: %s";
// The space at the end parts it from sMessageContent, which the handshake request appends.
constexpr std::string_view sMissingRequiredProperty = "Missing required property '%s'. ";
constexpr std::string_view sMessageContent = "Message content: %s";
constexpr std::string_view sExpectedErrorOrResult =
    "Expected either \"Error\" or \"Result\" to be provided, but not both";
constexpr std::string_view sUnexpectedJsonEnd = "Unexpected end when reading JSON";
constexpr std::string_view sExpectedPropertyOfType = "Expected '%s' to be of type %s";
// The reader of hub messages adds a line break and the parser's own text.
constexpr std::string_view sErrorReadingJson = "Error reading JSON: ";
constexpr std::string_view sExpectedHeaderOfType = "Expected header '%s' to be of type %s";
constexpr std::string_view sUnsupportedMessageType = "Unsupported message type: %s";
// First the count that came, then the count of the resolved types.
constexpr std::string_view sInvocationProvidesUnexpectedArgument =
    "Invocation provides %d argument(s) but target expects %d";
constexpr std::string_view sErrorBindingArguments =
    "Error binding arguments. Make sure that the types of the provided values match the types of "
    "the hub method being invoked";

}  // namespace vornask
