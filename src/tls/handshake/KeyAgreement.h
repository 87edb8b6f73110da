// One end's half of a Diffie-Hellman exchange, over a curve or a prime: a key pair for one
// handshake.
#pragma once

#include <memory>

#include "crypto/Secret.h"
#include "foundation/Bytes.h"
#include "tls/types/NamedGroups.h"

namespace vornask {

class TKeyAgreement {
 public:
  static std::unique_ptr<TKeyAgreement> Create(TVlKExNamedGroupType group);
  // In the group that a server describes itself, below TLS 1.3.
  static std::unique_ptr<TKeyAgreement> Create(TByteView prime, TByteView generator);
  virtual ~TKeyAgreement() = default;

  virtual TBytes GetPublicValue() const = 0;  // in the full length of the group
  // The shared secret, in the full length of the group too. illegal_parameter for a value that is
  // no element of the group, or would give the secret away.
  virtual TSecretBytes Agree(TByteView peerValue) const = 0;
};

}  // namespace vornask
