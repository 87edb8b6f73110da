// Builds the chain of a TLS peer, out of what it sent and what is trusted, and judges it.
#pragma once

#include <chrono>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "foundation/Handler.h"
#include "pki/VlCertificateChain.h"

namespace vornask {

class TVlStorage;

struct TTrustAnchors {
  // Who names an authority trusts that one alone, and nobody if it is null: its name isn't known.
  std::optional<TCertificatePtr> CACertificate = {};
  TVlStorage* TrustedStorage = nullptr;     // beside the system's root store
  bool TrustSelfSignedCertificate = false;  // a lone one will do; the host name still counts
};

struct TVlTLSCertificateChain {
  // Empty: nothing is wrong. The caller drops what its options ignore.
  TVlCertificateStatusSet Status;
  std::vector<TCertificatePtr> Chain;  // the leaf first, a trusted root included
  std::string MissingCRLs = {};        // the addresses behind csCRLNotFound
  std::chrono::sys_seconds Time = {};  // of the check

  TCertificatePtr GetLeaf() const { return Chain.empty() ? nullptr : Chain.front(); }
  // What to throw for those `errors` that are left of the status.
  EVlError MakeError(TVlCertificateStatusSet errors) const;

  // `received` starts with the peer's own certificate; the others may come in any order, and some
  // may be missing or of no use. seCertificateNotExists when there is none.
  //
  // Trusted are the named certificate, whatever it is, or else the self-signed ones from the places
  // above. Others from there lengthen a chain, but don't end it. Of all chains the one with the
  // least fault counts; revocation lists are asked for only when it ends in a trusted certificate.
  static TVlTLSCertificateChain CheckChain(std::span<const TCertificatePtr> received,
                                           const TTrustAnchors& trust, const TChainCheck& check);
};

// The owner of a connection has the last word: what it takes out of `errors` is forgiven. Who
// trusts an authority in `chain` takes out csUntrustedRoot alone: others may say that it never
// signed.
using TVlRemoteCertificateValidationEvent =
    THandler<void(const TCertificatePtr& certificate, std::span<const TCertificatePtr> chain,
                  TVlCertificateStatusSet& errors)>;

}  // namespace vornask
