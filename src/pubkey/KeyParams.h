// How a key is used, given with every call: keys are shared, so nothing of this is stored in them.
#pragma once

#include "crypto/Algorithms.h"
#include "foundation/Bytes.h"

namespace vornask {

// Both are read from and written as the DER parameters of an AlgorithmIdentifier (RFC 4055).
// Reading throws EVlError: seInvalidInputArgs without bytes, seWrongDataFormat, seUnknownMGFId for
// another mask generation than MGF1, seUnknownHashAlgorithm.
struct TVlOAEPParams {  // the label is always empty, one that was read is passed over
  TVlHashAlgorithm HashAlgorithm = TVlHashAlgorithm::haSHA1;
  TVlHashAlgorithm MaskGenHashAlgorithm = TVlHashAlgorithm::haSHA1;

  static TVlOAEPParams Decode(TByteView der);
  TBytes Encode() const;
  bool operator==(const TVlOAEPParams&) const = default;
};

struct TVlPSSParams {
  TVlHashAlgorithm HashAlgorithm = TVlHashAlgorithm::haSHA1;
  TVlHashAlgorithm MaskGenHashAlgorithm = TVlHashAlgorithm::haSHA1;
  int SaltLength = 20;
  int TrailerField = 0;  // as it was read, and is written again; 0: absent

  static TVlPSSParams Decode(TByteView der);
  TBytes Encode() const;
  bool operator==(const TVlPSSParams&) const = default;
};

struct TSignatureParams {
  // With haNone, RSA pads the data itself: the two digests of TLS 1.0 and 1.1 are signed so.
  TVlHashAlgorithm Hash = TVlHashAlgorithm::haNone;
  // RSA takes pmPKCS1 and pmPSS. Other keys don't look at it: certificates give them pmNone, CMS
  // gives them pmPKCS1.
  TVlPaddingMode Padding = TVlPaddingMode::pmPKCS1;
  TVlPSSParams PSS = {};  // its HashAlgorithm doesn't count here, `Hash` does
};

}  // namespace vornask
