#include "tls/ServerSelection.h"

#include <algorithm>

#include "tls/extensions/VersionExtensions.h"

namespace vornask {

namespace {

using enum TVlAlertDescription;

bool IsAllowed(TVlSSLCipherAlgorithm suite, const TVlSecurityOptions& options,
               TVlSSLProtocol protocol) {
  return TCipherSuites::Get(suite).Protocols.Contains(protocol) &&
         std::ranges::find(options.CipherSuites, suite) != options.CipherSuites.end();
}

bool FitsKey(const TCipherSuiteParams& suite, const TVlKey& key) {
  const bool isRSA = key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaRSA;
  switch (suite.KeyExchange) {
    case TKeyExchange::kxRSA:
      return isRSA && !key.GetIsPSSOnly();  // such a key must not decrypt
    case TKeyExchange::kxDHE_RSA:
    case TKeyExchange::kxECDHE_RSA:
      return isRSA;
    case TKeyExchange::kxECDHE_ECDSA:
      return key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaEC;
    case TKeyExchange::kxTls13:
      return true;
    default:  // suites without a certificate are for clients that name them
      return false;
  }
}

}  // namespace

TVlSSLProtocol SelectProtocol(const TClientHello& hello, const TVlSecurityOptions& options) {
  const auto* versions = options.ClientHelloExtensions.Find<TTLSSupportedVersionsExtension>();
  TVlSSLProtocol protocol{};
  const bool hasOne =
      versions ? TVlSSLVersionHelper::ChooseProtocol(options.Protocols & versions->Versions,
                                                     TVlSSLProtocol::spTls13, protocol)
               : hello.Version >= 0x0300 &&
                     TVlSSLVersionHelper::ChooseProtocol(
                         options.Protocols,
                         TVlSSLVersionHelper::WireVersionToProtocol(hello.Version), protocol);
  if (!hasOne) SendAlert(adProtocolVersion, TVlErrorCode::seNotAgreeOnProtocol);
  return protocol;
}

bool IsSuiteUsable(TVlSSLCipherAlgorithm suite, const TClientHello& hello,
                   const TVlSecurityOptions& options, TVlSSLProtocol protocol) {
  return IsAllowed(suite, options, protocol) &&
         std::ranges::count(hello.CipherSuites, TCipherSuites::Get(suite).Code) != 0;
}

TVlSSLCipherAlgorithm SelectCipherSuite(const TClientHello& hello,
                                        const TVlSecurityOptions& options, TVlSSLProtocol protocol,
                                        const TVlKey& key) {
  for (const std::uint16_t code : hello.CipherSuites) {
    const TVlSSLCipherAlgorithm suite = TCipherSuites::CodeToCipherSuite(code);
    const TCipherSuiteParams& params = TCipherSuites::Get(suite);
    if (IsAllowed(suite, options, protocol) && FitsKey(params, key) &&
        (!params.IsECDHE() || SelectGroup(params, options)))
      return suite;
  }
  SendAlert(adHandshakeFailure, TVlErrorCode::seVerifyEncAlgFailed);
}

std::optional<TVlKExNamedGroupType> SelectGroup(const TCipherSuiteParams& suite,
                                                const TVlSecurityOptions& options) {
  if (!suite.IsDHE() && !suite.IsECDHE()) return {};
  if (const auto* offered = options.ClientHelloExtensions.Find<TTLSSupportedGroupsExtension>()) {
    for (const TVlKExNamedGroupType group : offered->GetGroups()) {
      if (IsFiniteFieldGroup(group) == suite.IsDHE() &&
          options.SupportedKExNamedGroups.Contains(group))
        return group;
    }
  }
  // Older clients know no groups by name, but take any prime.
  if (suite.IsDHE()) return TVlKExNamedGroupType::kex_ffDHE2048;
  return {};
}

TTLSKeyShareExtension::TEntry SelectKeyShare(const TVlSecurityOptions& options) {
  const TTLSHelloExtensions& hello = options.ClientHelloExtensions;
  const auto* shares = hello.Find<TTLSKeyShareExtension>();
  const auto* groups = hello.Find<TTLSSupportedGroupsExtension>();
  if (!shares || !groups) SendAlert(adMissingExtension, TVlErrorCode::seMissingExtension);
  for (const auto& share : shares->Entries) {
    if (options.SupportedKExNamedGroups.Contains(share.Group)) return share;
  }
  for (const TVlKExNamedGroupType group : groups->GetGroups()) {
    if (options.SupportedKExNamedGroups.Contains(group)) return {group, {}};
  }
  SendAlert(adHandshakeFailure, TVlErrorCode::seVerifyKeyExAlgFailed);
}

}  // namespace vornask
