// What the modes of operation build on: a cipher that turns whole blocks, each by itself.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace vornask {

class TBlockCipher {
 public:
  virtual ~TBlockCipher() = default;
  virtual std::size_t GetBlockSize() const = 0;
  virtual void EncryptBlocks(std::span<std::uint8_t> blocks) = 0;
  virtual void DecryptBlocks(std::span<std::uint8_t> blocks) = 0;
};

}  // namespace vornask
