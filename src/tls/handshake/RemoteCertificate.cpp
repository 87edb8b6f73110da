#include "tls/handshake/RemoteCertificate.h"

#include <chrono>
#include <vector>

namespace vornask {

namespace {

using enum TVlAlertDescription;
using enum TVlCertificateStatus;

// The owner has the last word, also where no certificate is there to judge.
TVlCertificateStatusSet AskOwner(const TVlSecurityOptions& options, const TCertificatePtr& leaf,
                                 std::span<const TCertificatePtr> chain,
                                 TVlCertificateStatusSet errors) {
  if (options.OnRemoteCertificateValidation)
    options.OnRemoteCertificateValidation(leaf, chain, errors);
  errors.Remove(csValid);
  return errors;
}

TCertificatePtr AcceptMissingCertificate(const TVlSecurityOptions& options,
                                         TVlSSLProtocol protocol) {
  if (!options.IsServer) SendAlert(adDecodeError, TVlErrorCode::sePeerCertificateNotReceived);
  if (!AskOwner(options, nullptr, {}, {csOtherError}).IsEmpty())
    SendAlert(protocol == TVlSSLProtocol::spTls13 ? adCertificateRequired : adHandshakeFailure,
              TVlErrorCode::seCertificateNotValid);
  return nullptr;
}

std::vector<TCertificatePtr> Import(std::span<const TByteView> encoded) {
  std::vector<TCertificatePtr> chain;
  try {
    for (const TByteView certificate : encoded)
      chain.push_back(TVlCertificate::Import(certificate));
  } catch (const EVlError&) {
    SendAlert(adDecodeError, TVlErrorCode::seInvalidMessage);
  }
  return chain;
}

void CheckKey(const TVlKey& key) {
  if (key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaDSA)
    SendAlert(adHandshakeFailure, TVlErrorCode::seInvalidPublicKeyAlgorithm);
  if (key.GetAlgorithm() == TVlAsymmetricAlgorithm::aaRSA && key.GetBitCount() < 1024)
    SendAlert(adInsufficientSecurity, TVlErrorCode::seErrorPublicKeyLength);
}

TVlTLSCertificateChain CheckChain(std::span<const TCertificatePtr> chain,
                                  const TVlSecurityOptions& options) {
  const TChainCheck check = {
      .Now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()),
      .Purpose = options.IsServer ? "1.3.6.1.5.5.7.3.2" : "1.3.6.1.5.5.7.3.1",
      .HostName = options.IsServer ? "" : options.HostName,
      .ObtainCRL = options.OnObtainCRL};
  TVlTLSCertificateChain result = TVlTLSCertificateChain::CheckChain(chain, options.Trust, check);
  // Who doesn't know whose certificate he wants would take that of any trusted host.
  if (!options.IsServer && options.HostName.empty()) result.Status.Add(csInvalidSubjectName);
  const auto ignore = [&](bool wanted, std::initializer_list<TVlCertificateStatus> forgiven) {
    for (const TVlCertificateStatus status : forgiven) {
      if (wanted) result.Status.Remove(status);
    }
  };
  ignore(options.IgnoreRemoteCertificateValidity, {csOtherError, csExpired});
  ignore(options.IgnoreRemoteCertificateConstraints,
         {csInvalidBasicConstraints, csInvalidKeyUsage});
  ignore(options.IgnoreRemoteCertificateInsecurity, {csInsecureSignature});
  return result;
}

TCertificatePtr JudgeChain(std::span<const TCertificatePtr> chain,
                           const TVlSecurityOptions& options) {
  CheckKey(chain.front()->GetKey());
  if (options.TrustRemoteCertificate ||
      (options.OnRemoteCertificateCheckNeeded && !options.OnRemoteCertificateCheckNeeded()))
    return chain.front();
  const TVlTLSCertificateChain checked = CheckChain(chain, options);
  const auto errors = AskOwner(options, chain.front(), chain, checked.Status);
  if (!errors.IsEmpty()) throw EVlAlertError(adBadCertificate, checked.MakeError(errors));
  return chain.front();
}

}  // namespace

TCertificatePtr AcceptRemoteCertificate(std::span<const TByteView> encoded,
                                        const TVlSecurityOptions& options,
                                        TVlSSLProtocol protocol) {
  if (encoded.empty()) return AcceptMissingCertificate(options, protocol);
  try {
    return JudgeChain(Import(encoded), options);
  } catch (const EVlAlertError&) {
    throw;
  } catch (const EVlError& error) {  // keys and extensions are read only when they are asked for
    throw EVlAlertError(adBadCertificate, error);
  }
}

}  // namespace vornask
