// Digests and MACs; MD5+SHA-1 and the MACs of SSL 3.0 derive from it in tls.
#pragma once

#include <cstddef>
#include <memory>

#include "foundation/Bytes.h"

namespace vornask {

class THashAlgorithm {
 public:
  virtual ~THashAlgorithm() = default;
  virtual std::size_t GetHashSize() const = 0;
  virtual void Initialize() = 0;
  virtual void TransformBlock(TByteView data) = 0;
  virtual TBytes TransformFinalBlock(TByteView data) = 0;  // then starts anew
  virtual std::unique_ptr<THashAlgorithm> Clone()
      const = 0;  // for the digest of a transcript so far
  TBytes ComputeHash(TByteView data);
};

}  // namespace vornask
