// Algorithms as certificates and messages name them: an identifier and its parameters.
#pragma once

#include "foundation/Bytes.h"
#include "pki/asn1/VlASN1.h"
#include "pki/certificate/VlOId.h"
#include "pubkey/KeyParams.h"

namespace vornask {

struct TVlASN1AlgorithmIdentifier {
  TVlOId Algorithm;
  TBytes Parameters;  // in DER; empty: absent, which differs from NULL

  static TVlASN1AlgorithmIdentifier RSAEncryption();
  // Of a field with "Algorithm" and "Parameters", which Write fills.
  static TVlASN1AlgorithmIdentifier Parse(const TVlLexemInfo& node);
  void Write(TVlLexemInfo& node) const;

  bool operator==(const TVlASN1AlgorithmIdentifier&) const = default;
};

// How a signature with this algorithm is made and checked. With pmPSS the parameters name the
// digest. seUnknownHashAlgorithm for an algorithm that isn't known.
TSignatureParams SignatureParamsOf(const TVlASN1AlgorithmIdentifier& algorithm);

}  // namespace vornask
