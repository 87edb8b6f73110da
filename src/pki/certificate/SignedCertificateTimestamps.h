// The promises of public logs to include a certificate (RFC 6962). They are shown, not checked.
#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "crypto/Algorithms.h"
#include "pki/certificate/VlExtensions.h"

namespace vornask {

struct TVlSignedCertificateTimestamp {
  int Version = 0;  // 0 is v1; of later ones nothing else is known
  TBytes LogID;
  std::chrono::sys_time<std::chrono::milliseconds> Timestamp;
  TVlHashAlgorithm HashAlgorithm = TVlHashAlgorithm::haNone;
  TVlAsymmetricAlgorithm SignatureAlgorithm = TVlAsymmetricAlgorithm::aaDSA;
  TBytes Signature;

  std::string GetText() const;  // with the time on the local clock
};

class TVlCertSignedCertificateTimestampListExtension
    : public TExtension<TVlCertSignedCertificateTimestampListExtension> {
 public:
  std::vector<TVlSignedCertificateTimestamp> Timestamps;

  void Decode() override;
  std::string GetText() const override;
};

}  // namespace vornask
