/*
 * Holds the extensions of a server's answer against the client's own hello and then sets the
 * record lengths that both agreed on. CheckAnswer has to pass for the whole list first: the later
 * steps look up the matching extension of the hello and use it without a test for null. A fault
 * leaves by an exception.
 */
#include "tls/handshake/ServerAnswers.h"

#include <algorithm>
#include <string>

#include "tls/extensions/ExtensionTable.h"
#include "tls/extensions/NameExtensions.h"
#include "tls/extensions/SizeExtensions.h"

namespace vornask {
namespace {

using enum TVlAlertDescription;
using enum TTLSExtensionType;

// Compares codes and not types, because extensions without a class share etUnknown and one would
// pass for another.
bool IsOffered(const TTLSHelloExtension& answer, const TTLSHelloExtensions& hello) {
  return std::any_of(hello.begin(), hello.end(), [&](const auto& offered) {
    return offered->GetExtensionCode() == answer.GetExtensionCode();
  });
}

bool BelongsIntoAnswer(TTLSExtensionType type, TExtensionPlace place, TVlSSLProtocol protocol) {
  // TLS 1.3 spreads the answers over several messages, so the table decides by place. Below it the
  // place isn't looked at, and only three types that a client alone may send are refused.
  if (protocol == TVlSSLProtocol::spTls13) return GetExtensionRow(type).Places.Contains(place);
  return type != etSignatureAlgorithms && type != etSignatureAlgorithmsCert &&
         type != etPostHandshakeAuth;
}

void CheckAnswer(const TTLSHelloExtension& answer, const TTLSHelloExtensions& hello,
                 TExtensionPlace place, TVlSSLProtocol protocol) {
  const TTLSExtensionType type = answer.GetExtensionType();
  // A cookie is the server's own idea, to be sent back.
  const bool isCookie = type == etCookie && place == TExtensionPlace::HelloRetryRequest;
  if (!isCookie && !IsOffered(answer, hello)) {
    // An unknown type has no class to name, so the error gives its number.
    throw EVlAlertError(adUnsupportedExtension,
                        type == etUnknown
                            ? EVlError::CreateFmt(TVlErrorCode::seUnknownExtensionClass,
                                                  std::to_string(answer.GetExtensionCode()))
                            : EVlError::CreateFmt(TVlErrorCode::seUnsupportedExtension,
                                                  GetExtensionRow(type).ClassName));
  }
  // The answer was asked for, or is a cookie, but stands in the wrong message. That is an illegal
  // parameter, while an answer without a question is an unsupported extension.
  if (!BelongsIntoAnswer(type, place, protocol))
    throw EVlAlertError(
        adIllegalParameter,
        EVlError::CreateFmt(TVlErrorCode::seUnsupportedExtension, GetExtensionRow(type).ClassName));
}

// RFC 7301, 3.1 and 3.2: exactly one name, and one of ours.
void CheckProtocolName(const TTLSHelloExtensions& answers, const TTLSHelloExtensions& hello) {
  using TNames = TTLSApplicationLayerProtocolNegotiationExtension;
  const auto* const answer = answers.Find<TNames>();
  if (!answer) return;
  const std::vector<std::string>& offered = hello.Find<TNames>()->ProtocolNames;
  // The size is tested first, so that there is a name to look for. After an offer of h2 and
  // http/1.1, h2 alone passes; an empty list, both names, or h3 fail.
  if (answer->ProtocolNames.size() != 1 ||
      std::ranges::find(offered, answer->ProtocolNames[0]) == offered.end())
    RaiseWrongExtensionData();
}

void AcceptRecordSizes(THandshakeLayer& layer, const TTLSHelloExtensions& answers,
                       TVlSSLProtocol protocol) {
  const TTLSHelloExtensions& hello = layer.Options.ClientHelloExtensions;
  const auto* fragment = answers.Find<TTLSMaxFragmentLengthExtension>();
  const auto* limit = answers.Find<TTLSRecordSizeLimitExtension>();
  if (fragment) {
    const auto* offered = hello.Find<TTLSMaxFragmentLengthExtension>();
    // RFC 8449, 5: a server takes one of the two.
    if (limit || fragment->MaxFragmentLength != offered->MaxFragmentLength)
      RaiseWrongExtensionData();
    // One length holds for both directions, since the server could only repeat what the hello
    // asked for.
    layer.RecordLayer.SetMaxSentLength(fragment->GetFragmentSize());
    layer.RecordLayer.SetMaxReceivedLength(fragment->GetFragmentSize());
  }
  if (limit) {
    // TLS 1.3 counts the byte for the type of the record too.
    const std::size_t typeSize = protocol == TVlSSLProtocol::spTls13 ? 1 : 0;
    // A limit of 1000 leaves 999 bytes of text in TLS 1.3 and 1000 below it; MaxRecordText caps a
    // larger one.
    const auto getTextSize = [&](const TTLSRecordSizeLimitExtension& extension) {
      return std::min(MaxRecordText, extension.GetRecordSizeLimit() - typeSize);
    };
    // Here the directions may differ: the server's limit bounds what we send, and the one in our
    // hello bounds what we receive.
    layer.RecordLayer.SetMaxSentLength(getTextSize(*limit));
    layer.RecordLayer.SetMaxReceivedLength(
        getTextSize(*hello.Find<TTLSRecordSizeLimitExtension>()));
  }
}

}  // namespace

void AcceptServerAnswers(THandshakeLayer& layer, const TTLSHelloExtensions& answers,
                         TExtensionPlace place, TVlSSLProtocol protocol) {
  for (const auto& answer : answers)
    CheckAnswer(*answer, layer.Options.ClientHelloExtensions, place, protocol);
  CheckProtocolName(answers, layer.Options.ClientHelloExtensions);
  // Comes last, so that refused answers leave the record layer as it was.
  AcceptRecordSizes(layer, answers, protocol);
}

}  // namespace vornask
