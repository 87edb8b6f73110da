/*
 * Turns the list that a peer shows into a chain which the session accepts, or ends the handshake
 * with an alert. The list is imported, the key of its leaf is tested, the chain is checked against
 * the trust anchors, and the owner's handler may then change the errors found; whatever is left is
 * fatal. An empty list goes straight to the owner, and only on a server. AskOwnerAgain repeats the
 * owner's step for a chain that an earlier session kept, and changes the handler in the options so
 * that his answer can serve again.
 */
#include "tls/handshake/RemoteCertificate.h"

#include <algorithm>
#include <chrono>
#include <utility>
#include <vector>

namespace vornask {

namespace {

using enum TVlAlertDescription;
using enum TVlCertificateStatus;

// The owner has the last word, also where no certificate is there to judge.
TVlCertificateStatusSet AskOwner(const TVlSecurityOptions& options,
                                 const TVlTLSCertificateChain& checked) {
  // The handler edits this copy. What the check itself found stays in `checked`.
  TVlCertificateStatusSet errors = checked.Status;
  if (options.OnRemoteCertificateValidation)
    options.OnRemoteCertificateValidation(checked.GetLeaf(), checked.Chain, errors);
  // The callers take any member that is left as a refusal, so the mark of a good chain must go.
  errors.Remove(csValid);
  return errors;
}

TVlTLSCertificateChain AcceptMissingCertificate(const TVlSecurityOptions& options,
                                                TVlSSLProtocol protocol) {
  if (!options.IsServer) SendAlert(adDecodeError, TVlErrorCode::sePeerCertificateNotReceived);
  // The error makes the set non-empty: without a handler a client that shows nothing is refused,
  // and a handler must remove csOtherError to let it in.
  const TVlTLSCertificateChain nothing = {.Status = {csOtherError}, .Chain = {}};
  if (!AskOwner(options, nothing).IsEmpty())
    SendAlert(protocol == TVlSSLProtocol::spTls13 ? adCertificateRequired : adHandshakeFailure,
              TVlErrorCode::seCertificateNotValid);
  return nothing;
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
  if (key.GetIsShort()) SendAlert(adInsufficientSecurity, TVlErrorCode::seErrorPublicKeyLength);
}

TVlTLSCertificateChain CheckChain(std::span<const TCertificatePtr> chain,
                                  const TVlSecurityOptions& options) {
  // A server wants a certificate for client authentication (3.2), a client one for server
  // authentication (3.1).
  const TChainCheck check = {
      .Now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()),
      .Purpose = options.IsServer ? "1.3.6.1.5.5.7.3.2" : "1.3.6.1.5.5.7.3.1",
      .HostName = options.IsServer ? "" : options.HostName,
      .ObtainCRL = options.OnObtainCRL};
  TVlTLSCertificateChain result = TVlTLSCertificateChain::CheckChain(chain, options.Trust, check);
  // Who doesn't know whose certificate he wants would take that of any trusted host.
  if (!options.IsServer && options.HostName.empty()) result.Status.Add(csInvalidSubjectName);
  // Runs after the check and takes away just the errors listed for a switch, so a wrong host name
  // still reaches the owner.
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

bool IsCheckNeeded(const TVlSecurityOptions& options) {
  return !options.TrustRemoteCertificate &&
         (!options.OnRemoteCertificateCheckNeeded || options.OnRemoteCertificateCheckNeeded());
}

TVlTLSCertificateChain JudgeChain(std::span<const TCertificatePtr> chain,
                                  const TVlSecurityOptions& options) {
  // Stands before IsCheckNeeded, so a DSA key or a short one is refused even where the certificate
  // is trusted whatever it is.
  CheckKey(chain.front()->GetKey());
  if (!IsCheckNeeded(options)) return {.Status = {}, .Chain = {chain.front()}};
  TVlTLSCertificateChain checked = CheckChain(chain, options);
  const auto errors = AskOwner(options, checked);
  if (!errors.IsEmpty()) throw EVlAlertError(adBadCertificate, checked.MakeError(errors));
  // The status still holds the errors that the owner forgave. AskOwnerAgain shows them to him
  // again and compares them later.
  return checked;
}

// Compares the certificates and not the pointers, since Import makes new objects for each
// handshake.
bool IsSame(const TCertificatePtr& a, const TCertificatePtr& b) { return a->IsEqual(*b); }

}  // namespace

TVlTLSCertificateChain AcceptRemoteCertificate(std::span<const TByteView> encoded,
                                               const TVlSecurityOptions& options,
                                               TVlSSLProtocol protocol) {
  if (encoded.empty()) return AcceptMissingCertificate(options, protocol);
  try {
    return JudgeChain(Import(encoded), options);
  } catch (const EVlAlertError&) {
    // Keeps an alert chosen further down, such as adInsufficientSecurity, which the next handler
    // would turn into adBadCertificate.
    throw;
  } catch (const EVlError& error) {  // keys and extensions are read only when they are asked for
    throw EVlAlertError(adBadCertificate, error);
  }
}

bool AskOwnerAgain(const TVlTLSCertificateChain& known, TVlSecurityOptions& options) {
  if (known.Chain.empty() || !IsCheckNeeded(options)) return true;
  // Only what ran out between known.Time and now counts. If the session saw the chain at 10:00 and
  // it is 12:00, an end at 11:00 gives false, while one at 9:00 was already judged then.
  const auto now = std::chrono::system_clock::now();
  for (const TCertificatePtr& certificate : known.Chain)
    if (certificate->GetNotAfter() >= known.Time && certificate->GetNotAfter() < now) return false;
  auto& owner = options.OnRemoteCertificateValidation;
  if (!owner) return true;
  TVlCertificateStatusSet answer;
  try {
    answer = AskOwner(options, known);
  } catch (const std::exception&) {  // the server may show another certificate by now
    return false;
  }
  // The new handler holds a copy of the old one, so it can still ask the owner. It is put in place
  // after a refusal too, so that he isn't asked twice about the same chain.
  owner = [owner, known, answer, isNew = true](const TCertificatePtr& leaf, auto chain,
                                               TVlCertificateStatusSet& errors) mutable {
    // The first call uses the answer up, even if the errors or the chain differ and the owner is
    // asked after all.
    if (std::exchange(isNew, false) && errors == known.Status &&
        std::ranges::equal(chain, known.Chain, IsSame))
      errors = answer;
    else
      owner(leaf, chain, errors);
  };
  return answer.IsEmpty();
}

}  // namespace vornask
