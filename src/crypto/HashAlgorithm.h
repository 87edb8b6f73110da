// Digests and MACs, made by CipherFactory. One object works for one thread at a time: feed it with
// TransformBlock, end with TransformFinalBlock, and use it again.
#pragma once

#include <cstddef>
#include <memory>

#include "foundation/Bytes.h"

namespace vornask {

class THashAlgorithm {
 public:
  virtual ~THashAlgorithm() = default;
  virtual std::size_t GetHashSize() const = 0;
  virtual void Initialize() = 0;  // forgets what it was fed with, not its key
  virtual void TransformBlock(TByteView data) = 0;
  virtual TBytes TransformFinalBlock(TByteView data) = 0;  // then starts anew
  // With what it was fed with so far: the digest of a transcript that goes on.
  virtual std::unique_ptr<THashAlgorithm> Clone() const = 0;
  TBytes ComputeHash(TByteView data);  // of these bytes alone
};

}  // namespace vornask
